// A random stream that is deleted with its scope, and what tests draw from it.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <utility>
#include <vector>

#include "ozr_generators.h"

namespace test {

/// What saving a stream writes.
inline std::vector<char> saved(const rsgStreamState* stream) {
  // The library writes without being told the room there is, so the size must come from the same
  // stream.
  std::vector<char> bytes(static_cast<size_t>(__rsgGetStreamSize(stream)));
  EXPECT_EQ(__rsgSaveStreamM(stream, bytes.data()), 0);
  return bytes;
}

// Owns one library stream. Failures are not reported here but left in `status`, which tests
// compare themselves.
class Stream {
 public:
  explicit Stream(int32_t id, const std::vector<uint32_t>& parameters = {}) {
    status =
        __rsgNewStreamEx(&handle, id, static_cast<int32_t>(parameters.size()), parameters.data());
  }
  // Takes the handle and leaves null, which the destructor skips.
  Stream(Stream&& other) : status(other.status), handle(std::exchange(other.handle, nullptr)) {}
  // Swapping hands the old stream to `other`, whose destructor deletes it.
  Stream& operator=(Stream&& other) {
    std::swap(status, other.status);
    std::swap(handle, other.handle);
    return *this;
  }
  ~Stream() {
    if (handle != nullptr) __rsgDeleteStream(&handle);
  }

  Stream copy() const {
    Stream result(nullptr);
    result.status = __rsgCopyStream(&result.handle, handle);
    return result;
  }

  static Stream loaded(const std::vector<char>& bytes) {
    // Starts from an address that is no stream: if a failed load left it there, the destructor
    // would try to delete it.
    Stream result(not_loaded);
    result.status = __rsgLoadStreamM(&result.handle, bytes.data());
    return result;
  }
  static Stream loaded(const char* file) {
    Stream result(not_loaded);
    result.status = __rsgLoadStreamF(&result.handle, file, -1);
    return result;
  }

  // Lends the handle to library calls; ownership stays here.
  operator rsgStreamState*() const { return handle; }

  int32_t status = 0;

 private:
  /// What loading must replace, also when it fails.
  static inline rsgStreamState* const not_loaded = reinterpret_cast<rsgStreamState*>(1);

  explicit Stream(rsgStreamState* begin) : handle(begin) {}
  rsgStreamState* handle = nullptr;
};

}  // namespace test

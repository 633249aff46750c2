// A random stream that is deleted with its scope, and what tests draw from it.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "ozr_random.h"

namespace test {

class Stream {
 public:
  explicit Stream(int32_t id, const std::vector<uint32_t>& parameters = {}) {
    status =
        __rsgNewStreamEx(&handle, id, static_cast<int32_t>(parameters.size()), parameters.data());
  }
  Stream(Stream&& other) : status(other.status), handle(std::exchange(other.handle, nullptr)) {}
  Stream& operator=(Stream&& other) {
    std::swap(status, other.status);
    std::swap(handle, other.handle);
    return *this;
  }
  ~Stream() {
    if (handle != nullptr) __rsgDeleteStream(&handle);
  }

  Stream copy() const {
    Stream result;
    result.status = __rsgCopyStream(&result.handle, handle);
    return result;
  }

  /// What comes back when the stream is saved and loaded.
  Stream reloaded() const {
    std::vector<char> bytes(static_cast<size_t>(__rsgGetStreamSize(handle)));
    Stream result;
    result.status = __rsgSaveStreamM(handle, bytes.data());
    if (result.status == 0) result.status = __rsgLoadStreamM(&result.handle, bytes.data());
    return result;
  }

  operator rsgStreamState*() const { return handle; }

  int32_t status = 0;

 private:
  Stream() = default;
  rsgStreamState* handle = nullptr;
};

}  // namespace test

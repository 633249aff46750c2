// A block of scratch memory that goes back at the end of its scope, on every path.
#pragma once

#include <cstdint>

#include "frame/bindings.h"

namespace ozr {

template <class T>
class Scratch {
 public:
  Scratch() = default;
  explicit Scratch(int64_t count) { allocate(count); }
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;
  ~Scratch() { release(data_); }

  /// Takes room for count elements in place of what was held; false when there is no memory.
  bool allocate(int64_t count) {
    release(data_);
    data_ = ozr::allocate<T>(count);
    return data_ != nullptr;
  }

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  T& operator[](int64_t i) const { return data_[i]; }

 private:
  T* data_ = nullptr;
};

/// Scratch memory for calls that mostly need little: up to `room` elements lie on the stack.
template <class T, int64_t room>
class NearScratch {
 public:
  /// Memory for count elements, or null.
  T* take(int64_t count) {
    if (count <= room) return near_;
    return far_.allocate(count) ? far_.get() : nullptr;
  }

 private:
  T near_[room];
  Scratch<T> far_;
};

}  // namespace ozr

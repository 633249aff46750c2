// Gathering elements into a dense array and scattering them back: by a stride, by an array of
// indices, or where a mask is set. Elements are copied bit for bit, in ascending order, so that the
// last one stays where several go to one place.
//
// One kernel serves 32-bit and 64-bit integers. With the former the upper halves of the count and
// of the stride are undefined.
#include <cstring>

#include "vector_math/control/function_record.h"

namespace ozr {
namespace {

constexpr int32_t flag_of_int32 = 1;

int64_t widened(int64_t value, int32_t flag) {
  return flag == flag_of_int32 ? static_cast<int32_t>(value) : value;
}

/// Arrays need no alignment.
template <class T>
void copy(const T* from, T* to) {
  std::memcpy(to, from, sizeof(T));
}

/// Calls use(n, at), where at(i) is the i-th of the integers.
template <class Use>
void with_integers(int64_t n, const void* integers, int32_t flag, Use use) {
  const auto as = [=](auto type, int64_t count) {
    use(count, [=](int64_t i) {
      auto value = type;
      std::memcpy(&value, static_cast<const char*>(integers) + i * int64_t{sizeof value},
                  sizeof value);
      return int64_t{value};
    });
  };
  if (flag == flag_of_int32)
    as(int32_t{}, widened(n, flag));
  else
    as(int64_t{}, n);
}

template <class T>
void copy_all(int64_t n, const T* from, T* to) {
  if (n > 0) std::memmove(to, from, static_cast<size_t>(n) * sizeof(T));
}

/// Calls copy_one(i) for i from 0 to n - 1, in fours: to count each address from the one before
/// takes longer than the copies.
template <class CopyOne>
void in_fours(int64_t n, CopyOne copy_one) {
  int64_t i = 0;
  for (; n - i >= 4; i += 4) {
#pragma GCC unroll 4
    for (int k = 0; k < 4; ++k) copy_one(i + k);
  }
  for (; i < n; ++i) copy_one(i);
}

template <class T>
void pack_by_stride(int64_t n, const T* a, int64_t stride, T* y, int32_t flag) {
  n = widened(n, flag), stride = widened(stride, flag);
  if (stride == 1) return copy_all(n, a, y);
  in_fours(n, [=](int64_t i) { copy(a + i * stride, y + i); });
}

template <class T>
void pack_by_index(int64_t n, const T* a, const void* indices, T* y, int32_t flag) {
  with_integers(n, indices, flag, [=](int64_t n, auto index) {
    in_fours(n, [=](int64_t i) { copy(a + index(i), y + i); });
  });
}

/// Calls use(i) for i from 0 to n - 1, but passes over fours without any mask.
template <class Mask, class Use>
void where_marked(int64_t n, Mask mask, Use use) {
  int64_t i = 0;
  for (; n - i >= 4; i += 4) {
    if ((mask(i) | mask(i + 1) | mask(i + 2) | mask(i + 3)) == 0) continue;
#pragma GCC unroll 4
    for (int k = 0; k < 4; ++k) use(i + k);
  }
  for (; i < n; ++i) use(i);
}

/// Every element is stored, without a branch: the next one with a mask takes the place of one
/// without, and the last element has a mask.
template <class T>
void pack_by_mask(int64_t n, const T* a, const void* masks, T* y, int32_t flag) {
  with_integers(n, masks, flag, [=](int64_t n, auto mask) {
    while (n > 0 && mask(n - 1) == 0) --n;
    T* to = y;
    where_marked(n, mask, [&](int64_t i) {
      copy(a + i, to);
      to += mask(i) != 0;
    });
  });
}

template <class T>
void unpack_by_stride(int64_t n, const T* a, T* y, int64_t stride, int32_t flag) {
  n = widened(n, flag), stride = widened(stride, flag);
  if (stride == 1) return copy_all(n, a, y);
  in_fours(n, [=](int64_t i) { copy(a + i, y + i * stride); });
}

template <class T>
void unpack_by_index(int64_t n, const T* a, T* y, const void* indices, int32_t flag) {
  with_integers(n, indices, flag, [=](int64_t n, auto index) {
    in_fours(n, [=](int64_t i) { copy(a + i, y + index(i)); });
  });
}

template <class T>
void unpack_by_mask(int64_t n, const T* a, T* y, const void* masks, int32_t flag) {
  with_integers(n, masks, flag, [=](int64_t n, auto mask) {
    const T* from = a;
    where_marked(n, mask, [&](int64_t i) {
      if (mask(i) != 0) copy(from++, y + i);
    });
  });
}

}  // namespace

#define OZR_PACKING_OF(P)                                        \
  OZR_ONE_KERNEL_FUNCTION(P, PackI, pack_by_stride, 1111.0f)     \
  OZR_ONE_KERNEL_FUNCTION(P, PackV, pack_by_index, 1111.0f)      \
  OZR_ONE_KERNEL_FUNCTION(P, PackM, pack_by_mask, 1111.0f)       \
  OZR_ONE_KERNEL_FUNCTION(P, UnpackI, unpack_by_stride, 1111.0f) \
  OZR_ONE_KERNEL_FUNCTION(P, UnpackV, unpack_by_index, 1111.0f)  \
  OZR_ONE_KERNEL_FUNCTION(P, UnpackM, unpack_by_mask, 1111.0f)

OZR_PACKING_OF(s)
OZR_PACKING_OF(d)
OZR_PACKING_OF(c)
OZR_PACKING_OF(z)

}  // namespace ozr

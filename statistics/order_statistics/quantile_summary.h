// A summary of a stream of numbers of known length, from which quantiles can be estimated.
//
// The newest numbers wait until they fill a block. A full block is sorted, every second number of
// it is kept, and the rest goes up the levels as a carry goes through a binary counter: where a
// level holds a list already, the two are merged and every second entry is kept again. Each entry
// knows the ranks between which its value lies among all numbers that its list stands for.
//
// Level l (from 0) holds a list where bit l of the number of blocks that went up is set. A single
// full block waits until the next number comes: perhaps nobody asks for more than its numbers.
#pragma once

#include <algorithm>
#include <cstdint>

#include "statistics/order_statistics/radix_sort.h"

namespace ozr {

template <class T>
struct RankedValue {
  T value;
  int64_t low, high;  // ranks, counted from 1
};

template <class T>
struct RankedList {
  RankedValue<T>* entries;
  int64_t count;
};

/// Merges two sorted lists into `merged`, which has room for both. Of equal values, those of
/// `level` come first. An entry's lowest rank grows by that of its predecessor in the other list;
/// its highest rank grows by what precedes its successor there.
template <class T>
RankedList<T> merge(RankedList<T> level, RankedList<T> running, RankedValue<T>* merged) {
  int64_t i = 0, j = 0;
  while (i < level.count || j < running.count) {
    const bool from_level =
        j == running.count ||
        (i < level.count && !(level.entries[i].value > running.entries[j].value));
    const RankedList<T>& other = from_level ? running : level;
    const int64_t next = from_level ? j : i;
    RankedValue<T>& entry = merged[i + j];
    entry = from_level ? level.entries[i++] : running.entries[j++];
    if (next > 0) entry.low += other.entries[next - 1].low;
    if (next < other.count)
      entry.high += other.entries[next].high - 1;
    else if (other.count > 0)
      entry.high += other.entries[other.count - 1].high;
  }
  return {merged, i + j};
}

/// How many numbers a block has, and how many levels there are above the blocks.
struct SummaryShape {
  int64_t block, levels;
  int64_t kept() const { return block / 2; }
  int64_t blocks_above(int64_t seen) const { return seen == block ? 0 : seen / block; }
};

template <class T>
struct Summary {
  SummaryShape shape;
  RankedValue<T>*lists, *carry, *merged;
  T *waiting, *sorting;

  static int64_t bytes(const SummaryShape& shape) {
    return (shape.levels + 3) * shape.kept() * int64_t{sizeof(RankedValue<T>)} +
           2 * shape.block * int64_t{sizeof(T)};
  }
  Summary(const SummaryShape& summary_shape, void* memory) : shape(summary_shape) {
    lists = static_cast<RankedValue<T>*>(memory);
    carry = lists + shape.levels * shape.kept();
    merged = carry + shape.kept();
    waiting = reinterpret_cast<T*>(merged + 2 * shape.kept());
    sorting = waiting + shape.block;
  }

  RankedList<T> level(int64_t l) const { return {lists + l * shape.kept(), shape.kept()}; }

  /// Adds count numbers; `seen` ones are there.
  void add(int64_t seen, const T* x, int64_t stride, int64_t count) const {
    int64_t blocks = shape.blocks_above(seen), place = seen - blocks * shape.block;
    for (int64_t i = 0; i < count;) {
      if (place == shape.block) carry_block(blocks++), place = 0;
      const int64_t end = std::min(i + shape.block - place, count);
      for (; i < end; ++i) waiting[place++] = x[i * stride];
    }
    if (place == shape.block && blocks > 0) carry_block(blocks);
  }

  /// Hands the lists for the `seen` numbers to add_list; they stay until more numbers come.
  template <class AddList>
  void each_list(int64_t seen, AddList add_list) const {
    const int64_t blocks = shape.blocks_above(seen), count = seen - blocks * shape.block;
    if (count == shape.block) return add_list(compress_waiting());
    if (count > 0) {
      radix_sort(waiting, sorting, count);
      for (int64_t k = 0; k < count; ++k) merged[k] = {waiting[k], k + 1, k + 1};
      add_list(RankedList<T>{merged, count});
    }
    for (int64_t l = 0; blocks >> l != 0; ++l)
      if ((blocks >> l & 1) != 0) add_list(level(l));
  }

 private:
  RankedList<T> compress_waiting() const {
    radix_sort(waiting, sorting, shape.block);
    for (int64_t k = 0; k < shape.kept(); ++k) carry[k] = {waiting[2 * k], 2 * k + 1, 2 * k + 1};
    return {carry, shape.kept()};
  }
  void carry_block(int64_t blocks) const {
    compress_waiting();
    int64_t l = 0;
    for (; (blocks >> l & 1) != 0; ++l) {
      merge(level(l), {carry, shape.kept()}, merged);
      for (int64_t k = 0; k < shape.kept(); ++k) carry[k] = merged[2 * k];
    }
    std::copy_n(carry, shape.kept(), level(l).entries);
  }
};

}  // namespace ozr

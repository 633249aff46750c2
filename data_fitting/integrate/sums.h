// Integrals over runs of pieces: the parts at the two limits and the whole pieces between. These
// are summed anew for every pair of limits, in an order that is kept. Where many pairs cover
// the same pieces, the integral of each is taken only once.
//
// Where data hints say that the left limits gather around one breakpoint and the right ones around
// another, the pieces between these are summed only once, and each integral adds its own pieces at
// either end. Nothing is taken off again: that would lose all digits, or leave a NaN, where values
// outside the interval are huge or infinite.
#pragma once

#include <cstdlib>

#include "data_fitting/integrate/piece_integrals.h"
#include "frame/scratch.h"

namespace ozr {

/// The whole pieces of a function, with their integrals taken from a list.
template <class Pieces>
struct ListedWholes {
  using Whole = decltype(std::declval<Pieces>().whole(0));
  const Pieces& pieces;
  const Whole* integral;

  Whole whole(int64_t p) const { return integral[p]; }
  template <class T>
  T add_whole(T sum, int64_t p) const {
    if constexpr (Pieces::ordering.power_by_power) return pieces.add_whole(sum, p);
    return static_cast<T>(sum + integral[p]);
  }
};

/// Adds `count` whole pieces to the value, from the first one on.
template <Sums sums, class T, class Pieces>
T add_pieces(const Pieces& pieces, T value, int64_t first, int64_t count) {
  int64_t i = 0;
  if (sums.count > 1 && count >= sums.group) {
    T part[sums.count] = {value};
    for (; i + sums.group <= count; i += sums.group)
#pragma GCC unroll 8  // keeps the sums in registers
      for (int k = 0; k < sums.group; ++k) {
        T& sum = part[k % sums.count];
        const int64_t p = first + i + k;
        sum = sums.count == 2 && k == 0 ? pieces.add_whole(sum, p)
                                        : static_cast<T>(sum + pieces.whole(p));
      }
    for (int half = sums.count / 2; half > 0; half /= 2)
      for (int k = 0; k < half; ++k) part[k] += part[k + half];
    value = part[0];
  }
  for (; i < count; ++i) value = pieces.add_whole(value, first + i);
  return value;
}

/// Adds the integral from a in piece pa to b in piece pb. A piece below pa belongs to a limit that
/// is no number, or was found by a search that went wrong.
template <Run run, class T, class Pieces, class Wholes>
T add_integral(const Pieces& pieces, const Wholes& wholes, T value, T a, int64_t pa, T b,
               int64_t pb) {
  if (pa >= pb) [[likely]]
    return value + pieces.between(pa, a, b);
  value += pieces.to_end(pa, a);
  value = add_pieces<Pieces::ordering.sums[run]>(wholes, value, pa + 1, pb - pa - 1);
  return static_cast<T>(value + pieces.from_start(pb, b));
}
template <Run run, class T, class Pieces>
T add_integral(const Pieces& pieces, T value, T a, int64_t pa, T b, int64_t pb) {
  return add_integral<run>(pieces, pieces, value, a, pa, b, pb);
}

/// The integrals of all whole pieces, function after function.
template <class Pieces>
class WholePieces {
  using Whole = typename ListedWholes<Pieces>::Whole;

 public:
  /// Nothing is taken when there is no memory.
  void take(Pieces& pieces, int64_t functions) {
    const int64_t count = pieces.last + 1;
    Whole* integral = list_ = memory_.take(count * functions);
    if (integral == nullptr) return;
    for (int64_t f = 0; f < functions; ++f) {
      pieces.choose(f);
      for (int64_t p = 0; p < count; ++p) *integral++ = pieces.whole(p);
    }
  }
  bool taken() const { return list_ != nullptr; }
  ListedWholes<Pieces> of_function(int64_t f, const Pieces& pieces) const {
    return {pieces, list_ + f * (pieces.last + 1)};
  }

 private:
  Whole* list_ = nullptr;
  NearScratch<Whole, 512> memory_;
};

/// The pieces from `first` to before `end`, and their sums.
template <class T>
class Span {
 public:
  /// Finds the span between the breakpoints of both hints and sums it for every function. False
  /// when there is no memory.
  bool prepare(const TaskView<T>& task, DFSplineKind kind, int64_t functions, const T* left_hint,
               const T* right_hint) {
    if (!find(task.nx, left_hint, right_hint)) return true;
    sums_ = memory_.take(functions);
    if (sums_ == nullptr) return false;
    runs_ = run_memory_.take(functions * (end_ - first_ + 1));
    with_polynomials<false>(task, kind, [&](auto pieces) {
      const auto sum = [&](int64_t first, int64_t end) {
        return add_integral<plain_run>(pieces, T(0), pieces.cells.breakpoint(first), first,
                                       pieces.cells.breakpoint(end), end);
      };
      for (int64_t f = 0; f < functions; ++f) {
        pieces.choose(f);
        const T inner = runs_ != nullptr ? sum_from_middle(pieces, f) : sum(first_, end_);
        sums_[f] = {inner, sum(first_ - 1, first_) + sum(end_, end_ + 1) + inner};
      }
    });
    return true;
  }
  bool empty() const { return sums_ == nullptr; }

  /// The integral of function f from a in piece pa to b in piece pb.
  template <class Pieces>
  T integral(const Pieces& pieces, int64_t f, T a, int64_t pa, T b, int64_t pb) const;

 private:
  struct FunctionSums {
    T inner, outer;  // of the span, and with one more piece at each end
  };

  /// It pays from four pieces on.
  bool find(int64_t nx, const T* left_hint, const T* right_hint) {
    if (left_hint == nullptr || right_hint == nullptr || left_hint[1] != 1 || right_hint[1] != 1)
      return false;
    const T low = smaller(left_hint[4], right_hint[4]), high = larger(left_hint[4], right_hint[4]);
    if (!(low >= 0 && high <= static_cast<T>(nx) && high - low > 3)) return false;
    first_ = low > 1 ? static_cast<int64_t>(low) : 2;
    end_ = std::min(static_cast<int64_t>(high), nx - 2) - 1;
    middle_ = first_ + (end_ - first_) / 2;
    return end_ - first_ > 2;
  }

  /// The sum of the pieces between the middle and breakpoint k, for intervals that begin or end
  /// within the span.
  double& run(int64_t f, int64_t k) const { return runs_[f * (end_ - first_ + 1) + k - first_]; }

  /// Fills these sums, both ways side by side since each addition waits for the one before it, and
  /// returns that of the whole span.
  template <class Pieces>
  T sum_from_middle(const Pieces& pieces, int64_t f) const {
    double below = 0, above = run(f, middle_) = 0;
    for (int64_t k = 1; k <= middle_ - first_; ++k) {
      run(f, middle_ - k) = below += pieces.whole(middle_ - k);
      run(f, middle_ + k) = above += pieces.whole(middle_ + k - 1);
    }
    if (2 * middle_ < first_ + end_) run(f, end_) = above += pieces.whole(end_ - 1);
    return static_cast<T>(below + above);
  }

  int64_t first_ = 0, middle_ = 0, end_ = 0;
  FunctionSums* sums_ = nullptr;
  double* runs_ = nullptr;  // null where there is no memory for them
  NearScratch<FunctionSums, 16> memory_;
  NearScratch<double, 128> run_memory_;
};

template <class T>
template <class Pieces>
T Span<T>::integral(const Pieces& pieces, int64_t f, T a, int64_t pa, T b, int64_t pb) const {
  const bool covers = pa < first_ && pb >= end_, wide = pa < first_ - 1 && pb > end_;
  const bool has_runs = runs_ != nullptr && pa < middle_ && pb >= middle_ &&
                        std::abs(pa - first_) + std::abs(pb - end_) <= end_ - first_;
  if (!covers && !has_runs) return add_integral<beside_span>(pieces, T(0), a, pa, b, pb);

  const int64_t first = std::max(pa + 1, first_) - wide, end = std::min(pb, end_) + wide;
  const T between = wide     ? sums_[f].outer
                    : covers ? sums_[f].inner
                             : static_cast<T>(run(f, first) + run(f, end));
  constexpr Sums order = Pieces::ordering.sums[around_span];
  const T before = add_pieces<order>(pieces, pieces.to_end(pa, a), pa + 1, first - pa - 1);
  return add_pieces<order>(pieces, before + between, end, pb - end) + pieces.from_start(pb, b);
}

}  // namespace ozr

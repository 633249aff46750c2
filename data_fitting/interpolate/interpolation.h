// A call of the interpolation: what it asks for, and the work on one block of its sites.
#pragma once

#include "data_fitting/evaluation.h"
#include "data_fitting/interpolate/derivatives.h"
#include "data_fitting/search/search_methods.h"
#include "frame/scratch.h"
#include "numeric/loops.h"

namespace ozr {

/// The derivatives that are wanted; that of order 0 is the value, which is wanted when none is.
class Orders {
 public:
  Orders(int64_t count, const void* entries, bool wide)
      : entries_(entries), last_(-1), count_(0), wide_(wide) {
    for (int64_t k = 0; k < count; ++k)
      if (entry(k)) last_ = k, ++count_;
    value_only_ = count_ == 0 || (count_ == 1 && last_ == 0);
    if (value_only_) last_ = 0, count_ = 1;
  }
  int64_t count() const { return count_; }
  bool value_only() const { return value_only_; }
  /// Whether they are those from the value on, without a gap.
  bool first_only() const { return last_ == count_ - 1; }
  /// Calls use(k, slot) for every wanted order; its results take the slot-th place of a site.
  template <class Use>
  void each(Use use) const {
    if (value_only_) return use(0, 0);
    for (int64_t k = 0, slot = 0; k <= last_; ++k)
      if (entry(k)) use(k, slot++);
  }

 private:
  bool entry(int64_t k) const {
    return wide_ ? static_cast<const int64_t*>(entries_)[k] != 0
                 : static_cast<const int32_t*>(entries_)[k] != 0;
  }
  const void* entries_;
  int64_t last_, count_;
  bool wide_, value_only_;
};

/// Where results go: the distances between functions, sites and slots.
struct Layout {
  int64_t function, site, slot;

  static Layout by_slot(int64_t sites, int64_t slots) { return {slots * sites, 1, sites}; }
  static Layout by_site(int64_t sites, int64_t slots) { return {slots * sites, slots, 1}; }
};

/// Records are built in their place and read field by field: a copy of fields that were written
/// just before waits for the memory.
template <class T>
struct Interpolation {
  const TaskView<T>& task;
  DFSplineKind kind;
  Sites<T> sites;
  const CellSearch<T>& search;
  const Orders& orders;
  T* r;
  const Layout& layout;
  void* cell;  // null when the cells aren't wanted
  const CallersSplines<DFInterpCallback>& user;
  bool all_or_none;   // of a block's results, when something fails
  bool finds_pieces;  // at once: among the inner breakpoints, the cells are the pieces
};

constexpr int64_t block_sites = 64;

/// Coefficients of a function that take more memory than the near caches have.
constexpr size_t far_bytes = 1 << 20;

/// Sites that are treated alike: a whole block, or those on one side of the partition.
template <class T>
struct SiteGroup {
  int64_t count;
  const T* site;
  int64_t* cell;
  int64_t* piece;  // of functions given by values, the breakpoint
  T* distance;     // from the breakpoint of the piece to the site
  T* r;
  const Layout* layout;

  T* results_from(int64_t f, int64_t i, int64_t slot) const {
    return r + f * layout->function + i * layout->site + slot * layout->slot;
  }
};

/// Result `slot` of function f at every site of the group is compute(i). Inlined: to hand the
/// closure over through memory takes longer than a few results.
template <class T, class Compute>
[[gnu::always_inline]] inline void store_results(const SiteGroup<T>& group, int64_t f, int64_t slot,
                                                 Compute compute) {
  const int64_t count = group.count, stride = group.layout->site;
  T* r = group.results_from(f, 0, slot);
  for (int64_t i = 0; i < count; ++i, r += stride) *r = compute(i);
}

/// The breakpoint on which a site lies, or -1. On a uniform partition it may miss it by rounding.
template <class T>
int64_t matching_breakpoint(const Interpolation<T>& in, int64_t cell, T s) {
  const int64_t k = cell - 1;
  if (!in.task.uniform) {
    // Searches that go on from a guess may leave a site on a breakpoint in the cell before it.
    if (k >= 0 && s == in.task.x[k]) return k;
    return cell < in.task.nx && s == in.task.x[cell] ? cell : -1;
  }
  if (cell == 0) return -1;
  constexpr T tolerance = sizeof(T) == sizeof(double) ? T(0x1p-40) : T(0x1p-12);
  const auto distance = [&](T i) {
    const T d = s - i * in.task.step - in.task.x[0];
    return d < 0 ? -d : d;
  };
  const T index = static_cast<T>(k);
  if (distance(index) <= tolerance) return k;
  return cell < in.task.nx && distance(index + 1) < tolerance ? cell : -1;
}

/// From cells to pieces. Sites outside the partition belong to the first and the last piece.
///
/// Distances are taken here, before the first result is stored, which may be where the sites stand.
template <class T>
int32_t find_pieces(const Interpolation<T>& in, const SiteGroup<T>& group) {
  const int64_t count = group.count, last_piece = in.task.nx - (uses_values(in.kind) ? 1 : 2);
  const T *const site = group.site, *const x = in.task.x;
  const int64_t* const cell = group.cell;
  int64_t* const piece = group.piece;
  T* const distance = group.distance;
  const auto place = [=](auto breakpoint) {
    for (int64_t i = 0; i < count; ++i) {
      const int64_t k = std::min(cell[i] - (cell[i] > 0), last_piece);
      piece[i] = k, distance[i] = site[i] - breakpoint(k);
    }
  };
  if (in.task.uniform)
    place([step = in.task.step, first = x[0]](int64_t k) {
      return static_cast<T>(k) * step + first;
    });
  else
    place([x](int64_t k) { return x[k]; });

  if (in.kind == DFSplineKind::quadratic_with_knots) {
    const Knots<T> knots(in.task);
    for (int64_t i = 0; i < count; ++i) {
      piece[i] += site[i] >= knots[piece[i] + 1];
      distance[i] = site[i] - in.task.breakpoint(piece[i]);
    }
  }
  if (in.kind == DFSplineKind::look_up) {
    for (int64_t i = 0; i < count; ++i) {
      piece[i] = matching_breakpoint(in, cell[i], site[i]);
      if (piece[i] < 0) return DF_NOT_A_BREAKPOINT;
    }
  }
  return DF_OK;
}

/// The same without cells.
template <class T>
void find_pieces_at_once(const Interpolation<T>& in, const SiteGroup<T>& group,
                         SearchState& state) {
  const int64_t count = group.count;
  const T *const site = group.site, *const x = in.task.x;
  int64_t* const piece = group.piece;
  T* const distance = group.distance;
  if (!in.task.uniform) {
    plain_cells(in.search, count, site, state, piece);
    for (int64_t i = 0; i < count; ++i) distance[i] = site[i] - x[piece[i]];
    return;
  }
  const T first = x[0], step = in.task.step, inverse_step = in.search.parameter;
  const T last_piece = static_cast<T>(in.task.nx - 2);
  for_elements<T>(count, [=](auto pack, int64_t i) {
    using V = decltype(pack);
    const V s = load<V>(site + i), place = larger((s - first) * inverse_step, V{});
    const V whole = store_cells(smaller(place, all_lanes<V>(last_piece)), piece + i);
    store(s - (whole * step + first), distance + i);
  });
}

template <class T>
int32_t evaluate_values(const Interpolation<T>& in, const SiteGroup<T>& group) {
  if (in.kind == DFSplineKind::look_up) {
    if (in.orders.count() != 1) return DF_ONE_ORDER_ONLY;
    if (!in.orders.value_only()) return DF_VALUE_ONLY;
  }
  // Continuous from the left, a step ends with its breakpoint.
  if (in.kind == DFSplineKind::steps_from_left)
    for (int64_t i = 0; i < group.count; ++i) {
      int64_t& b = group.piece[i];
      b -= b > 0 && group.site[i] == in.task.breakpoint(b);
    }
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const FunctionValues<T> y = in.task.values(f);
    in.orders.each([&](int64_t k, int64_t slot) {
      store_results(group, f, slot, [&](int64_t i) -> T { return k == 0 ? y[group.piece[i]] : 0; });
    });
  }
  return DF_OK;
}

template <class T>
void evaluate_polynomials(const Interpolation<T>& in, const SiteGroup<T>& group) {
  const int64_t terms = in.task.record.s_order;
  for (int64_t f = 0; f < in.task.functions; ++f)
    in.orders.each([&](int64_t k, int64_t slot) {
      store_results(group, f, slot, [&](int64_t i) {
        return derivative_of_any(terms, k, group.distance[i],
                                 in.task.coefficients(f) + group.piece[i] * terms);
      });
    });
}

/// The first orders, all in one pass: the coefficients are read once.
template <int terms, int... orders, class T>
void evaluate_first_orders(std::integer_sequence<int, orders...>, const SiteGroup<T>& group,
                           int64_t f, const T* c) {
  const int64_t count = group.count, site = group.layout->site, slot = group.layout->slot;
  const int64_t* const piece = group.piece;
  const T* const t = group.distance;
  T* r = group.results_from(f, 0, 0);
#pragma GCC unroll 2  // or the time depends on where the loop comes to stand
  for (int64_t i = 0; i < count; ++i, r += site) {
    const T* const own = c + piece[i] * terms;
    const T distance = t[i];
    ((r[orders * slot] = derivative<terms, orders>(distance, own)), ...);
  }
}

template <int terms, class T>
void evaluate_pieces(const Interpolation<T>& in, const SiteGroup<T>& group) {
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const T* const c = in.task.coefficients(f);
    // What lies beyond the near caches arrives sooner when it is asked for all at once.
    if (in.task.nx * terms * sizeof(T) > far_bytes)
      for (int64_t i = 0; i < group.count; ++i) __builtin_prefetch(c + group.piece[i] * terms);
    const auto evaluate = [&](auto orders) { evaluate_first_orders<terms>(orders, group, f, c); };
    switch (in.orders.first_only() ? in.orders.count() : 0) {
      case 1:
        evaluate(std::make_integer_sequence<int, 1>());
        break;
      case 2:
        evaluate(std::make_integer_sequence<int, 2>());
        break;
      case 3:
        evaluate(std::make_integer_sequence<int, 3>());
        break;
      default:
        in.orders.each([&](int64_t k, int64_t slot) {
          with_order(k, [&](auto order) {
            store_results(group, f, slot, [&](int64_t i) {
              return derivative<terms, order>(group.distance[i], c + group.piece[i] * terms);
            });
          });
        });
    }
  }
}

/// The same for sites that all belong to one piece: packs of them at once.
template <int terms, class T>
void evaluate_one_piece(const Interpolation<T>& in, const SiteGroup<T>& group, int64_t piece) {
  using V = PackOf<T>;
  const int64_t count = group.count;
  T* const t = group.distance;
  const T left = in.task.breakpoint(piece);
  for_elements<T>(count, [&](auto pack, int64_t i) {
    store(load<decltype(pack)>(group.site + i) - left, t + i);
  });
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const T* const c = in.task.coefficients(f) + piece * terms;
    in.orders.each([&](int64_t k, int64_t slot) {
      with_order(k, [&](auto order) {
        const int64_t stride = group.layout->site;
        T* const r = group.results_from(f, 0, slot);
        int64_t i = 0;
        for (; stride == 1 && i <= count - lanes_of<V>; i += lanes_of<V>)
          store(derivative<terms, order>(load<V>(t + i), c), r + i);
        for (; i < count; ++i) r[i * stride] = derivative<terms, order>(t[i], c);
      });
    });
  }
}

/// Calls use with the number of coefficients, for splines of few of them.
template <class Use>
bool with_terms(DFSplineKind kind, Use use) {
  switch (kind) {
    case DFSplineKind::linear:
      return use(std::integral_constant<int, 2>()), true;
    case DFSplineKind::quadratic:
    case DFSplineKind::quadratic_with_knots:
      return use(std::integral_constant<int, 3>()), true;
    case DFSplineKind::cubic:
      return use(std::integral_constant<int, 4>()), true;
    default:
      return false;
  }
}

template <class T>
int32_t evaluate(const Interpolation<T>& in, const SiteGroup<T>& group) {
  if (with_terms(in.kind, [&](auto terms) { evaluate_pieces<terms>(in, group); })) return DF_OK;
  if (uses_values(in.kind)) return evaluate_values(in, group);
  evaluate_polynomials(in, group);
  return DF_OK;
}

/// Hands over the cells of a block, when they are wanted; place tells where each site stands in it.
/// Of a search that has failed, tasks of doubles get what the callback wrote, and those of floats
/// 0.
template <class T>
void hand_over_cells(const Interpolation<T>& in, int64_t first, int64_t count, const int64_t* cell,
                     int32_t status, const int64_t* place = nullptr) {
  if (in.cell == nullptr) return;
  const bool lost = status < 0 && sizeof(T) == sizeof(float);
  for (int64_t i = 0; i < count; ++i) {
    const int64_t at = first + (place == nullptr ? i : place[i]), k = lost ? 0 : cell[i];
    if ((in.task.record.flags & 1) != 0)
      static_cast<int64_t*>(in.cell)[at] = k;
    else
      static_cast<int32_t*>(in.cell)[at] = static_cast<int32_t>(std::min<int64_t>(k, INT32_MAX));
  }
}

}  // namespace ozr

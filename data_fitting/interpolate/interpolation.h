// A call of the interpolation: what it asks for, and the work on one block of its sites.
#pragma once

#include "data_fitting/evaluation.h"
#include "data_fitting/interpolate/pieces.h"
#include "frame/scratch.h"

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

/// Where results go: each function, site and slot has its distance.
template <class T>
struct Results {
  T* r;
  int64_t function, site, slot;
  int64_t first = 0;  // the site whose results stand first

  static Results by_slot(T* r, int64_t sites, int64_t slots) {
    return {r, slots * sites, 1, sites};
  }
  static Results by_site(T* r, int64_t sites, int64_t slots) {
    return {r, slots * sites, slots, 1};
  }
  T& at(int64_t f, int64_t i, int64_t k) const {
    return r[f * function + (i - first) * site + k * slot];
  }
};

template <class T>
struct Interpolation {
  const TaskView<T>& task;
  SplineKind kind;
  Sites<T> sites;
  const CellSearch<T>& search;
  Orders orders;
  Results<T> results;
  void* cell;  // null when the cells aren't wanted
  const CallersSplines<DFInterpCallback>& user;
  bool all_or_none = false;  // of a block's results, when a callback fails
};

constexpr int64_t block_sites = 64;

/// Sites of a block that are treated alike: the block as it is, or a choice of its sites.
template <class T>
struct SiteGroup {
  int64_t count = 0;
  int64_t first = 0;  // the place of the first site in the whole call, of sites as they are
  const T* site = chosen;
  bool is_choice = true;
  int64_t place[block_sites];  // of chosen sites
  T chosen[block_sites];
  int64_t cell[block_sites];
  int64_t piece[block_sites];  // of functions given by values, the breakpoint

  SiteGroup() = default;
  SiteGroup(const SiteGroup&) = delete;
  void add(int64_t i, T s) { place[count] = i, chosen[count++] = s; }
  int64_t place_of(int64_t i) const { return is_choice ? place[i] : first + i; }
};

/// Result `slot` of function f at every site of the group is compute(i).
template <class T, class Compute>
void store_results(const Interpolation<T>& in, const SiteGroup<T>& group, int64_t f, int64_t slot,
                   Compute compute) {
  if (group.is_choice) {
    for (int64_t i = 0; i < group.count; ++i) in.results.at(f, group.place[i], slot) = compute(i);
    return;
  }
  if (group.count == 0) return;
  const int64_t stride = in.results.site;
  T* const r = &in.results.at(f, group.first, slot);
  for (int64_t i = 0; i < group.count; ++i) r[i * stride] = compute(i);
}

/// The breakpoint on which a site lies, or -1. On a uniform partition it may miss it by rounding.
template <class T>
int64_t matching_breakpoint(const Interpolation<T>& in, int64_t cell, T s) {
  if (cell == 0) return -1;
  const int64_t k = cell - 1;
  if (!in.task.uniform) {
    if (s == in.task.x[k]) return k;
    return cell < in.task.nx && s == in.task.x[cell] ? cell : -1;
  }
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
template <class T>
int32_t find_pieces(const Interpolation<T>& in, SiteGroup<T>& group) {
  const int64_t nx = in.task.nx;
  const int64_t last_piece = uses_values(in.kind) ? nx - 1 : nx - 2;
  for (int64_t i = 0; i < group.count; ++i)
    group.piece[i] = std::clamp<int64_t>(group.cell[i] - 1, 0, last_piece);
  if (in.kind == SplineKind::quadratic_with_knots) {
    const Knots<T> knots(in.task);
    for (int64_t i = 0; i < group.count; ++i)
      group.piece[i] += group.site[i] >= knots[group.piece[i] + 1];
  }
  if (in.kind == SplineKind::look_up) {
    for (int64_t i = 0; i < group.count; ++i) {
      group.piece[i] = matching_breakpoint(in, group.cell[i], group.site[i]);
      if (group.piece[i] < 0) return DF_NOT_A_BREAKPOINT;
    }
  }
  return DF_OK;
}

template <class T>
int32_t evaluate_values(const Interpolation<T>& in, const SiteGroup<T>& group) {
  if (in.kind == SplineKind::look_up) {
    if (in.orders.count() != 1) return DF_ONE_ORDER_ONLY;
    if (!in.orders.value_only()) return DF_VALUE_ONLY;
  }
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const FunctionValues<T> y = in.task.values(f);
    in.orders.each([&](int64_t k, int64_t slot) {
      store_results(in, group, f, slot, [&](int64_t i) -> T {
        int64_t b = group.piece[i];
        // Continuous from the left, a step ends with its breakpoint.
        if (in.kind == SplineKind::steps_from_left && b > 0 &&
            group.site[i] == in.task.breakpoint(b))
          --b;
        return k == 0 ? y[b] : 0;
      });
    });
  }
  return DF_OK;
}

template <class T>
void evaluate_polynomials(const Interpolation<T>& in, const SiteGroup<T>& group) {
  const int64_t terms = in.task.record.s_order;
  for (int64_t f = 0; f < in.task.functions; ++f)
    in.orders.each([&](int64_t k, int64_t slot) {
      store_results(in, group, f, slot, [&](int64_t i) {
        const T* const c = in.task.coefficients(f) + group.piece[i] * terms;
        return derivative_of_any(terms, k, group.site[i] - in.task.breakpoint(group.piece[i]), c);
      });
    });
}

template <int terms, class T>
void evaluate_pieces(const Interpolation<T>& in, const SiteGroup<T>& group) {
  T t[block_sites];
  with_cells(in.task, [&](const auto& cells) {
    for (int64_t i = 0; i < group.count; ++i)
      t[i] = group.site[i] - cells.breakpoint(group.piece[i]);
  });
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const T* const c = in.task.coefficients(f);
    in.orders.each([&](int64_t k, int64_t slot) {
      with_order(k, [&](auto order) {
        store_results(in, group, f, slot, [&](int64_t i) {
          return derivative<terms, order>(t[i], c + group.piece[i] * terms);
        });
      });
    });
  }
}

/// The same for sites that all belong to one piece: packs of them at once.
template <int terms, class T>
void evaluate_one_piece(const Interpolation<T>& in, int64_t first, int64_t count, int64_t piece) {
  using V = PackOf<T>;
  const T* const site = in.sites.given + first;
  const T left = in.task.breakpoint(piece);
  for (int64_t f = 0; f < in.task.functions; ++f) {
    const T* const c = in.task.coefficients(f) + piece * terms;
    in.orders.each([&](int64_t k, int64_t slot) {
      with_order(k, [&](auto order) {
        const int64_t stride = in.results.site;
        T* const r = &in.results.at(f, first, slot);
        int64_t i = 0;
        for (; stride == 1 && i <= count - lanes_of<V>; i += lanes_of<V>)
          store(derivative<terms, order>(load<V>(site + i) - left, c), r + i);
        for (; i < count; ++i) r[i * stride] = derivative<terms, order>(site[i] - left, c);
      });
    });
  }
}

/// Calls use with the number of coefficients, for splines of few of them.
template <class Use>
bool with_terms(SplineKind kind, Use use) {
  switch (kind) {
    case SplineKind::linear:
      return use(std::integral_constant<int, 2>()), true;
    case SplineKind::quadratic:
    case SplineKind::quadratic_with_knots:
      return use(std::integral_constant<int, 3>()), true;
    case SplineKind::cubic:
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

/// The results of a few sites, in memory of their own until they are copied to their places.
template <class T>
struct OwnResults {
  int64_t sites, count;
  NearScratch<T, 1024> memory;
  Results<T> results;

  OwnResults(const Interpolation<T>& in, int64_t sites) : sites(sites) {
    const int64_t slots = in.orders.count();
    const bool is_too_much = __builtin_mul_overflow(sites * slots, in.task.functions, &count);
    results = Results<T>::by_site(is_too_much ? nullptr : memory.take(count), sites, slots);
  }
  template <class Place>
  void copy(const Interpolation<T>& in, Place place) const {
    for (int64_t f = 0; f < in.task.functions; ++f)
      for (int64_t i = 0; i < sites; ++i)
        for (int64_t k = 0; k < in.orders.count(); ++k)
          in.results.at(f, place(i), k) = results.at(f, i, k);
  }
};

/// One call for all sites of the group and all functions. Results that the callback doesn't write
/// are 0; whatever it answers, they are taken over.
template <class T>
int32_t ask_user(const Interpolation<T>& in, const SiteGroup<T>& group,
                 const CallersSplines<DFInterpCallback>::Part& user) {
  OwnResults<T> own(in, group.count);
  if (own.results.r == nullptr) return DF_NO_MEMORY;
  std::fill_n(own.results.r, own.count, T(0));
  const int64_t count = group.count;  // a callback that writes to it changes this copy only
  const int32_t status = user.callback(&count, group.piece, group.site, own.results.r, user.params);
  own.copy(in, [&](int64_t i) { return group.place_of(i); });
  return status;
}

template <class T>
void store_cell(const Interpolation<T>& in, int64_t i, int64_t cell) {
  if ((in.task.record.flags & 1) != 0)
    static_cast<int64_t*>(in.cell)[i] = cell;
  else
    static_cast<int32_t*>(in.cell)[i] = static_cast<int32_t>(std::min<int64_t>(cell, INT32_MAX));
}

template <class T>
int32_t search_group(const Interpolation<T>& in, SiteGroup<T>& group, int64_t& sorted_from) {
  return find_cells(in.search, group.count, group.site, sorted_from, group.cell);
}
template <class T>
void store_cells(const Interpolation<T>& in, const SiteGroup<T>& group) {
  for (int64_t i = 0; in.cell != nullptr && i < group.count; ++i)
    store_cell(in, group.place_of(i), group.cell[i]);
}

/// Sites in groups: left of the partition, inside, and right of it.
template <class T>
int32_t interpolate_with_user(const Interpolation<T>& in, int64_t first, int64_t count,
                              int64_t& sorted_from) {
  using enum CallersSplines<DFInterpCallback>::Side;
  std::array<SiteGroup<T>, 3> groups;
  const T last = in.task.last_breakpoint();
  // Among sorted doubles a site on the last breakpoint counts as right of the partition.
  const bool last_is_right = sizeof(T) == sizeof(double) && in.search.method == sorted_search;
  for (int64_t i = first; i < first + count; ++i) {
    const T s = in.sites[i];
    const bool is_right = last_is_right ? !(s < last) : s > last;
    groups[s < in.task.x[0] ? left : is_right ? right : inside].add(i, s);
  }
  std::fill_n(groups[left].cell, groups[left].count, 0);
  std::fill_n(groups[right].cell, groups[right].count, in.task.nx);

  int32_t status = DF_OK;
  for (const int side : {left, inside, right}) {
    SiteGroup<T>& group = groups[side];
    if (side == inside) {
      if (group.count > 0) status = search_group(in, group, sorted_from);
      if (status < 0) return status;
      for (const SiteGroup<T>& each : groups) store_cells(in, each);
    }
    if (group.count == 0) continue;
    const auto& user = in.user[side];
    status = find_pieces(in, group);
    if (status < 0) return status;
    const bool is_step = uses_values(in.kind) && in.kind != SplineKind::look_up;
    if (side == right && is_step && user.callback)
      std::fill_n(group.piece, group.count, in.task.nx - 2);
    status = user.callback ? ask_user(in, group, user) : evaluate(in, group);
    if (status < 0) return status;
  }
  return status;
}

/// The same for a caller who gets all results of these sites or, when a callback fails, none.
template <class T>
int32_t interpolate_aside(const Interpolation<T>& in, int64_t first, int64_t count,
                          int64_t& sorted_from) {
  OwnResults<T> own(in, count);
  if (own.results.r == nullptr) return DF_NO_MEMORY;
  Interpolation<T> aside = in;
  aside.results = own.results;
  aside.results.first = first;
  const int32_t status = interpolate_with_user(aside, first, count, sorted_from);
  if (status >= 0) own.copy(in, [=](int64_t i) { return first + i; });
  return status;
}

/// The sites from `first` on, at most a block. sorted_from is where a sorted search goes on. The
/// status is the last one of what was called, or the first negative one.
template <class T>
int32_t interpolate_block(const Interpolation<T>& in, int64_t first, int64_t count,
                          int64_t& sorted_from) {
  if (in.user.any())
    return in.all_or_none ? interpolate_aside(in, first, count, sorted_from)
                          : interpolate_with_user(in, first, count, sorted_from);

  SiteGroup<T> group;
  group.count = count, group.first = first, group.is_choice = false;
  group.site = in.sites.run(first, count, group.chosen);

  if (count > 0 && in.search.method == sorted_search && !in.sites.spread &&
      in.kind != SplineKind::quadratic_with_knots) {
    // Sorted sites are often so close that one cell holds all of them.
    int64_t cell;
    find_cells(in.search, 1, group.site, sorted_from, &cell);
    if (cell == in.task.nx || group.site[count - 1] < in.task.x[cell]) {
      const int64_t piece = std::clamp<int64_t>(cell - 1, 0, in.task.nx - 2);
      const auto evaluate_all = [&](auto terms) {
        evaluate_one_piece<terms>(in, first, count, piece);
      };
      if (with_terms(in.kind, evaluate_all)) {
        std::fill_n(group.cell, count, cell);
        store_cells(in, group);
        return DF_OK;
      }
    }
  }
  int32_t status = search_group(in, group, sorted_from);
  if (status < 0) return status;
  store_cells(in, group);
  status = find_pieces(in, group);
  return status < 0 ? status : evaluate(in, group);
}

}  // namespace ozr

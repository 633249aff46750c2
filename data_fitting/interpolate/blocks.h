// Blocks of sites: by the task's spline alone, or side by side where the caller has splines of his
// own.
#pragma once

#include "data_fitting/interpolate/interpolation.h"

namespace ozr {

/// The sites of one side: by the caller's callback or, without one, by the task's spline.
template <class T>
int32_t interpolate_side(const Interpolation<T>& in, int side, const SiteGroup<T>& group) {
  const int32_t status = find_pieces(in, group);
  if (status < 0) return status;
  const auto& [callback, params] = in.user[side];
  if (callback == nullptr) return evaluate(in, group);
  // Steps have a value for the last breakpoint too, but no piece begins there. Callbacks of floats
  // meet it inside the partition all the same.
  const bool is_step = uses_values(in.kind) && in.kind != DFSplineKind::look_up;
  if (is_step && (side == CallersSplines<DFInterpCallback>::right || sizeof(T) == sizeof(double)))
    for (int64_t i = 0; i < group.count; ++i)
      group.piece[i] = std::min(group.piece[i], in.task.nx - 2);
  const int64_t count = group.count;  // a callback that writes to it changes this copy only
  return callback(&count, group.piece, group.site, group.r, params);
}

/// A block whose sites are put in order: those left of the partition, inside, and right of it.
/// Their results wait in one place, side after side.
template <class T>
struct BlockBySide {
  T site[block_sites];
  int64_t place[block_sites];  // of each site in the block
  std::array<Layout, 3> layout;
  std::array<SiteGroup<T>, 3> group;
};

template <class T>
void sort_by_side(const Interpolation<T>& in, const SiteGroup<T>& block, T* waiting,
                  BlockBySide<T>& sides) {
  using enum CallersSplines<DFInterpCallback>::Side;
  const int64_t slots = in.orders.count();
  const T last = in.task.last_breakpoint();
  // Among sorted doubles a site on the last breakpoint counts as right of the partition.
  const bool last_is_right = sizeof(T) == sizeof(double) && in.search.method == sorted_search;
  int side_of[block_sites];
  std::array<int64_t, 3> count = {};
  for (int64_t i = 0; i < block.count; ++i) {
    const T s = block.site[i];
    const bool is_right = last_is_right ? !(s < last) : s > last;
    ++count[side_of[i] = s < in.task.x[0] ? left : is_right ? right : inside];
  }
  std::array<int64_t, 3> next = {0, count[left], count[left] + count[inside]};
  for (const int side : {left, inside, right}) {
    const int64_t from = next[side];
    sides.layout[side] = Layout::by_site(count[side], slots);
    sides.group[side] = {count[side],           sides.site + from,
                         block.cell + from,     block.piece + from,
                         block.distance + from, waiting + from * slots * in.task.functions,
                         &sides.layout[side]};
  }
  for (int64_t i = 0; i < block.count; ++i) {
    const int64_t at = next[side_of[i]]++;
    sides.place[at] = i, sides.site[at] = block.site[i];
  }
  std::fill_n(sides.group[left].cell, count[left], 0);
  std::fill_n(sides.group[right].cell, count[right], in.task.nx);
}

/// Left, inside, right, up to the first that fails. The cells are searched when the inside's turn
/// comes.
template <class T>
int32_t interpolate_sides(const Interpolation<T>& in, int64_t first, int64_t count,
                          const int64_t* cell, const BlockBySide<T>& sides, SearchState& state) {
  using enum CallersSplines<DFInterpCallback>::Side;
  int32_t status = DF_OK;
  for (int side = left; side <= right && status >= 0; ++side) {
    const SiteGroup<T>& group = sides.group[side];
    if (side == inside) {
      if (group.count > 0)
        status = find_cells(in.search, group.count, group.site, state, group.cell);
      if (status < 0) break;
      hand_over_cells(in, first, count, cell, status, sides.place);
    }
    if (group.count > 0) status = interpolate_side(in, side, group);
  }
  return status;
}

template <class T>
void hand_back(const BlockBySide<T>& sides, int64_t functions, int64_t slots,
               const SiteGroup<T>& block) {
  const int64_t* to = sides.place;
  for (const SiteGroup<T>& group : sides.group) {
    for (int64_t f = 0; f < functions; ++f)
      for (int64_t k = 0; k < slots; ++k)
        for (int64_t i = 0; i < group.count; ++i)
          *block.results_from(f, to[i], k) = *group.results_from(f, i, k);
    to += group.count;
  }
}

/// For callers with callbacks. Results are 0 where nobody writes them. When something fails, they
/// are handed over as they are, or not at all.
template <class T>
int32_t interpolate_with_callbacks(const Interpolation<T>& in, int64_t first,
                                   const SiteGroup<T>& block, SearchState& state) {
  const int64_t slots = in.orders.count(), functions = in.task.functions;
  int64_t all;
  if (__builtin_mul_overflow(block.count * slots, functions, &all)) return DF_NO_MEMORY;
  NearScratch<T, 1024> memory;
  T* const waiting = memory.take(all);
  if (waiting == nullptr) return DF_NO_MEMORY;
  std::fill_n(waiting, all, T(0));

  BlockBySide<T> sides;
  sort_by_side(in, block, waiting, sides);
  const int32_t status = interpolate_sides(in, first, block.count, block.cell, sides, state);
  if (status >= 0 || !in.all_or_none) hand_back(sides, functions, slots, block);
  return status;
}

/// Whether all of them are below the bound. A NaN is not.
template <class T>
bool all_below(int64_t n, const T* x, T bound) {
  unsigned others = 0;
  for_elements<T>(n, [&](auto pack, int64_t i) {
    using V = decltype(pack);
    others |= lane_bits(negated(load<V>(x + i) < all_lanes<V>(bound)));
  });
  return others == 0;
}

/// Sorted sites are often so close that one piece holds all of them. False when they are not.
template <class T>
bool interpolate_in_one_piece(const Interpolation<T>& in, int64_t first, const SiteGroup<T>& block,
                              SearchState& state) {
  if (in.search.method != sorted_search || block.count <= 0 ||
      in.kind == DFSplineKind::quadratic_with_knots)
    return false;
  find_cells(in.search, 1, block.site, state, block.cell);
  const int64_t cell = state.sorted_from;
  if (cell < in.search.nx && !all_below(block.count, block.site, in.search.x[cell])) return false;
  const int64_t piece = in.finds_pieces ? cell : std::clamp<int64_t>(cell - 1, 0, in.task.nx - 2);
  if (!with_terms(in.kind, [&](auto terms) { evaluate_one_piece<terms>(in, block, piece); }))
    return false;
  if (in.cell != nullptr) {
    std::fill_n(block.cell, block.count, cell);
    hand_over_cells(in, first, block.count, block.cell, DF_OK);
  }
  return true;
}

/// The sites from `first` on, at most a block. The status is the last one of what was called, or
/// the first negative one.
template <class T>
int32_t interpolate_block(const Interpolation<T>& in, int64_t first, int64_t count,
                          SearchState& state) {
  T room[block_sites], distance[block_sites];
  int64_t cell[block_sites], piece[block_sites];
  const SiteGroup<T> block = {.count = count,
                              .site = in.sites.run(first, count, room),
                              .cell = cell,
                              .piece = piece,
                              .distance = distance,
                              .r = in.r + first * in.layout.site,
                              .layout = &in.layout};
  if (in.user.any()) return interpolate_with_callbacks(in, first, block, state);
  if (interpolate_in_one_piece(in, first, block, state)) return DF_OK;
  if (in.finds_pieces) {
    find_pieces_at_once(in, block, state);
    return evaluate(in, block);
  }

  int32_t status = find_cells(in.search, count, block.site, state, cell);
  hand_over_cells(in, first, count, cell, status);
  if (status < 0) return status;
  status = find_pieces(in, block);
  if (status >= 0) status = evaluate(in, block);
  // A look-up that fails leaves zeros for its first function where it writes site by site.
  if (status < 0 && !in.all_or_none) std::fill_n(block.r, count * in.orders.count(), T(0));
  return status;
}

}  // namespace ozr

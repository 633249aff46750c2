// The search methods. Each writes the cells of a run of sites: for a site s the number of
// breakpoints x[0] to x[nx - 1] that are not greater than s.
//
// A float or double becomes an index only after it was brought into range, since sites may lie
// anywhere and need not be numbers.
#pragma once

#include <algorithm>
#include <utility>

#include "data_fitting/search/bins.h"
#include "data_fitting/search/cell_search.h"
#include "numeric/loops.h"

namespace ozr {

/// t truncated, and brought into 0 to last; NaN gives 0.
template <class T>
int64_t index_within(T t, int64_t last) {
  t = t > 0 ? t : 0;
  // Integers are compared, since a float may be unable to hold last.
  return t < T(0x1p63) ? std::min(static_cast<int64_t>(t), last) : last;
}

/// The cell of s by the model x[i] = first + i / inverse_step; 0 when s is not a number.
template <class T>
int64_t uniform_cell(T first, T inverse_step, int64_t nx, T s) {
  const int64_t cell = index_within((s - first) * inverse_step, nx - 1) + 1;
  return first <= s ? cell : 0;
}

/// The cell of s, found from cell k by going up or down one breakpoint at a time.
template <class T>
int64_t walk_up(int64_t nx, const T* x, int64_t k, T s) {
  while (k < nx && !(x[k] > s)) ++k;
  return k;
}
template <class T>
int64_t walk_down(const T* x, int64_t k, T s) {
  while (k > 0 && x[k - 1] > s) --k;
  return k;
}

/// As walks from k, but a site between x[k - 1] and x[k], both included, stays in k.
template <class T>
int64_t correct_cell(int64_t nx, const T* x, int64_t k, T s) {
  if (k < nx && s > x[k]) return walk_up(nx, x, k, s);
  return walk_down(x, k, s);
}

/// Cuts numbers from -1 to below 2^31 toward 0, stores them as cells counted from `first`, and
/// returns them as numbers. To add `first` before the cut may round up to the next cell.
inline Double2 store_cells(Double2 x, int64_t* cell, int32_t first = 0) {
  const __m128i two = _mm_cvttpd_epi32(x), cells = _mm_add_epi32(two, _mm_set1_epi32(first));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(cell),
                   _mm_unpacklo_epi32(cells, _mm_setzero_si128()));
  return _mm_cvtepi32_pd(two);
}
inline Double2 store_cells(Double2 x, int32_t* cell, int32_t first = 0) {
  const __m128i two = _mm_cvttpd_epi32(x);
  _mm_storel_epi64(reinterpret_cast<__m128i*>(cell), _mm_add_epi32(two, _mm_set1_epi32(first)));
  return _mm_cvtepi32_pd(two);
}
inline Float4 store_cells(Float4 x, int64_t* cell, int32_t first = 0) {
  const __m128i four = _mm_cvttps_epi32(x), cells = _mm_add_epi32(four, _mm_set1_epi32(first));
  const __m128i zero = _mm_setzero_si128();
  _mm_storeu_si128(reinterpret_cast<__m128i*>(cell), _mm_unpacklo_epi32(cells, zero));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(cell + 2), _mm_unpackhi_epi32(cells, zero));
  return _mm_cvtepi32_ps(four);
}
inline Float4 store_cells(Float4 x, int32_t* cell, int32_t first = 0) {
  const __m128i four = _mm_cvttps_epi32(x);
  _mm_storeu_si128(reinterpret_cast<__m128i*>(cell), _mm_add_epi32(four, _mm_set1_epi32(first)));
  return _mm_cvtepi32_ps(four);
}
template <class T, class Cell>
T store_cells(T x, Cell* cell) {
  const int32_t one = truncate(x);
  *cell = one;
  return static_cast<T>(one);
}

/// The most breakpoints whose cells a T and 32 bits can hold.
template <class T>
constexpr int64_t most_in_packs = sizeof(T) == sizeof(double) ? INT32_MAX : 1 << 24;

template <class T, class Cell>
void uniform_cells(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell) {
  const T first = search.x[0], inverse_step = search.parameter;
  const int64_t nx = search.nx;
  // As uniform_cell, where T holds every cell.
  using V = PackOf<T>;
  const V last = all_lanes<V>(static_cast<T>(nx - 1));
  int64_t i = 0;
  for (; nx < most_in_packs<T> && i + lanes_of<V> <= n; i += lanes_of<V>) {
    const V s = load<V>(site + i);
    const V place = smaller(larger((s - first) * inverse_step, V{}), last);
    store_cells(select(all_lanes<V>(first) <= s, place, all_lanes<V>(-1)), cell + i, 1);
  }
  for (; i < n; ++i) cell[i] = static_cast<Cell>(uniform_cell(first, inverse_step, nx, site[i]));
}

/// Guesses the cell from the mean width of the cells. A site that equals the upper breakpoint of
/// the guessed cell stays there.
template <class T, class Cell>
void quasi_uniform_cells(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell) {
  constexpr int64_t run = 256;
  const auto [nx, x] = std::pair(search.nx, search.x);
  for (; n > 0; n -= run, site += run, cell += run) {
    const int64_t count = std::min(n, run);
    uniform_cells(search, count, site, cell);
    for (int64_t i = 0; i < count; ++i)
      if (cell[i] != 0) cell[i] = static_cast<Cell>(correct_cell<T>(nx, x, cell[i], site[i]));
  }
}

/// The cells of some sites that lie in cells from `first` to `first` + n. All take the same steps,
/// which depend on n alone: half of the branches on a site would be foreseen wrongly.
template <int sites, class T, class Cell>
[[gnu::always_inline]] inline void halve(int64_t first, int64_t n, const T* x, const T* site,
                                         Cell* cell) {
  const T* base[sites];
  for (int i = 0; i < sites; ++i) base[i] = x + first;
  for (int64_t half; n > 1; n -= half) {
    half = n / 2;
#pragma GCC unroll 8
    for (int i = 0; i < sites; ++i)
      base[i] += half & -static_cast<int64_t>(base[i][half - 1] <= site[i]);
  }
  for (int i = 0; i < sites; ++i) cell[i] = static_cast<Cell>(base[i] - x + (*base[i] <= site[i]));
}

/// The cells of some packs of sites, each compared with all breakpoints from `first` to `last`. A
/// breakpoint is read once for all packs; their numbers are constants, so that counts stay in
/// registers.
template <class V, int... pack, class Cell>
[[gnu::always_inline]] inline void compare_packs(std::integer_sequence<int, pack...>, int64_t first,
                                                 int64_t last, const RealOf<V>* x,
                                                 const RealOf<V>* site, Cell* cell) {
  constexpr int lanes = lanes_of<V>;
  const V s[] = {load<V>(site + pack * lanes)...};
  BitsOf<V> count[sizeof...(pack)] = {};
#pragma GCC unroll 2  // or the time depends on where the loop comes to stand
  for (int64_t k = first; k < last; ++k) {
    const V breakpoint = all_lanes<V>(x[k]);
    ((count[pack] += ones_where<V>(breakpoint <= s[pack])), ...);
  }
  const auto write = [first](BitsOf<V> counts, Cell* to) {
    if constexpr (lanes == 1)
      *to = static_cast<Cell>(first + static_cast<int64_t>(counts));
    else
      for (int lane = 0; lane < lanes; ++lane)
        to[lane] = static_cast<Cell>(first + static_cast<int64_t>(counts[lane]));
  };
  (write(count[pack], cell + pack * lanes), ...);
}

/// The cells of n sites that lie in cells from `first` to `last`: few breakpoints are all compared
/// with every site, more are halved.
template <class T, class Cell>
void cells_between(int64_t first, int64_t last, const T* x, int64_t n, const T* site, Cell* cell) {
  if (last - first > 20 * lanes_of<PackOf<T>>) {
    constexpr int64_t together = 8;  // each step waits for the memory
    int64_t i = 0;
    for (; i + together <= n; i += together)
      halve<together>(first, last - first, x, site + i, cell + i);
    for (; i < n; ++i) halve<1>(first, last - first, x, site + i, cell + i);
    return;
  }
  constexpr int64_t together = 4 * lanes_of<PackOf<T>>;
  int64_t i = 0;
  for (; i + together <= n; i += together)
    compare_packs<PackOf<T>>(std::make_integer_sequence<int, 4>(), first, last, x, site + i,
                             cell + i);
  for_elements<T>(n - i, [=](auto pack, int64_t k) {
    compare_packs<decltype(pack)>(std::integer_sequence<int, 0>(), first, last, x, site + i + k,
                                  cell + i + k);
  });
}

/// As walk_up. Once it is far, the steps double.
template <class T>
int64_t leap_up(int64_t nx, const T* x, int64_t k, T s) {
  constexpr int64_t near = 8;
  const int64_t end = std::min(k + near, nx);
  k = walk_up(end, x, k, s);
  if (k < end || k == nx) return k;
  int64_t step = near;
  for (; step < nx - k && !(x[k + step] > s); step *= 2) k += step;
  const auto greater = [](T site, T breakpoint) { return breakpoint > site; };
  return std::upper_bound(x + k, x + std::min(k + step, nx), s, greater) - x;
}

/// The cell of s, looked for from cell k on in steps that double.
template <class T>
int64_t cell_near(int64_t nx, const T* x, int64_t k, T s) {
  int64_t low = k, high = k, step = 1;
  for (; low > 0 && x[low - 1] > s; step *= 2)
    high = low - 1, low = std::max<int64_t>(low - step, 0);
  for (; high < nx && !(x[high] > s); step *= 2) low = high + 1, high = std::min(high + step, nx);
  return low == high ? low : std::upper_bound(x + low, x + high, s) - x;
}

/// Whether no number is less than the one before. Not where a NaN is among several.
template <class T>
bool ascending(int64_t n, const T* x) {
  using V = PackOf<T>;
  // Asked at the end: the loop is short enough then to fit in a line of code wherever it stands.
  MaskOf<V> rising = V{} == V{};
  int64_t i = 0;
  for (; i + lanes_of<V> < n; i += lanes_of<V>) rising &= load<V>(x + i) <= load<V>(x + i + 1);
  bool all = every_lane(rising);
  for (; i + 1 < n; ++i) all &= x[i] <= x[i + 1];
  return all;
}

/// Many ascending sites lie so close together that their order helps; a few are searched for as any
/// others.
inline bool order_helps(int64_t nx, int64_t n) { return n > 64 && n > nx / 4; }

/// Ascending sites: goes on from cell p, never back, and returns the last cell. What is not a
/// number gets cell nx, and doesn't count for those behind it.
template <class T, class Cell>
int64_t sorted_cells(const CellSearch<T>& search, int64_t p, int64_t n, const T* site, Cell* cell) {
  const auto [nx, x] = std::pair(search.nx, search.x);
  p = std::max<int64_t>(p, 0);
  constexpr int64_t run = 64;
  for (; n > 1; n -= run, site += run, cell += run) {
    const int64_t count = std::min(n, run);
    if (!ascending(count, site)) break;
    const int64_t last = leap_up(nx, x, p, site[count - 1]);
    cells_between(p, last, x, count, site, cell);
    p = last;
  }
  for (int64_t i = 0; i < n; ++i) {
    const int64_t found = leap_up(nx, x, p, site[i]);
    cell[i] = static_cast<Cell>(found);
    p = site[i] == site[i] ? found : p;
  }
  return p;
}

/// Sites that gather around one breakpoint: walks from there.
template <class T, class Cell>
void peak_cells(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell) {
  const auto [nx, x] = std::pair(search.nx, search.x);
  const int64_t peak = index_within(search.parameter, nx);
  for (int64_t i = 0; i < n; ++i) {
    const bool above = peak < nx && site[i] >= x[peak];
    cell[i] =
        static_cast<Cell>(above ? walk_up(nx, x, peak, site[i]) : walk_down(x, peak, site[i]));
  }
}

/// Compares each site with a few breakpoints around its guessed place. False when that has missed
/// too many cells.
template <class T, class Cell>
bool cells_by_guess(const CellSearch<T>& search, int64_t n, const T* site, Cell* cell) {
  using V = PackOf<T>;
  constexpr int64_t around = 8;
  const auto [nx, x] = std::pair(search.nx, search.x);
  const int64_t last_bin = bin_count(nx) - 1;
  int64_t misses = 0;
  for (int64_t i = 0; i < n; ++i) {
    const int64_t guess =
        guess_by_bins(*search.bins, last_bin, (site[i] - x[0]) * search.parameter);
    const int64_t first = std::clamp<int64_t>(guess - around / 2, 0, nx - around);
    BitsOf<V> counts{};
#pragma GCC unroll 4
    for (int64_t k = 0; k < around; k += lanes_of<V>)
      counts += ones_where<V>(load<V>(x + first + k) <= all_lanes<V>(site[i]));
    int64_t count = 0;
    for (int lane = 0; lane < lanes_of<V>; ++lane) count += counts[lane];
    cell[i] = static_cast<Cell>(first + count);
    if (count % around == 0 && first != (count == 0 ? 0 : nx - around)) {
      if (++misses > n / 8) return false;
      cell[i] = static_cast<Cell>(cell_near(nx, x, first + count, site[i]));
    }
  }
  return true;
}

/// Where guesses miss, halves the breakpoints around the site's bin, for a group at once. The bins
/// may belong to an earlier partition of the task; then the found cell does not hold the site, and
/// the search goes on from there. Nobody guesses again once a few runs in a row have missed.
template <class T, class Cell>
void cells_by_bins(const CellSearch<T>& search, int64_t n, const T* site, SearchState& state,
                   Cell* cell) {
  constexpr int64_t group = 16, most_misses = 8;
  const auto [nx, x] = std::pair(search.nx, search.x);
  const int64_t last = nx - 1, last_bin = bin_count(nx) - 1;
  bool guesses = state.misses < most_misses;
  for (; n > 0; n -= group, site += group, cell += group) {
    const int64_t count = std::min(n, group);
    if (guesses && (guesses = cells_by_guess(search, count, site, cell))) continue;
    int64_t low[group], width[group], widest = 0;
    for (int64_t i = 0; i < count; ++i) {
      const T bin = (site[i] - x[0]) * search.parameter;
      const auto [lower, upper] = search.bins->bin[index_within(bin, last_bin)];
      low[i] = static_cast<int64_t>(std::min<uint64_t>(lower, last - 1));
      width[i] =
          std::max<int64_t>(static_cast<int64_t>(std::min<uint64_t>(upper, last)) - low[i], 0);
      widest = std::max(widest, width[i]);
    }
    for (; widest > 1; widest -= widest / 2)
      for (int64_t i = 0; i < count; ++i) {
        const int64_t half = width[i] / 2;
        low[i] += x[low[i] + half] <= site[i] ? half : 0;
        width[i] -= half;
      }
    for (int64_t i = 0; i < count; ++i) {
      const T s = site[i];
      const int64_t found = low[i] + 1;
      const bool holds = (x[low[i]] <= s) & (s < x[found]);
      cell[i] = static_cast<Cell>(holds ? found : s == s ? cell_near(nx, x, found, s) : 0);
    }
  }
  state.misses = guesses ? 0 : state.misses + 1;
}

/// Any partition, by what is fastest for so many breakpoints. The search of a single site branches:
/// the next one is often nearby, and the processor foresees the same way.
template <class T, class Cell>
void hybrid_cells(const CellSearch<T>& search, int64_t n, const T* site, SearchState& state,
                  Cell* cell) {
  if (n == 1 && search.nx <= 256) {
    *cell = static_cast<Cell>(std::upper_bound(search.x, search.x + search.nx, *site) - search.x);
    return;
  }
  if (search.nx <= (n < 32 ? 32 : 256)) return cells_between(0, search.nx, search.x, n, site, cell);
  cells_by_bins(search, n, site, state, cell);
}

/// Any method but those with a callback.
template <class T, class Cell>
void plain_cells(const CellSearch<T>& search, int64_t n, const T* site, SearchState& state,
                 Cell* cell) {
  switch (search.method) {
    case uniform_search:
      return uniform_cells(search, n, site, cell);
    case quasi_uniform_search:
      return quasi_uniform_cells(search, n, site, cell);
    case sorted_search:
      state.sorted_from = sorted_cells(search, state.sorted_from, n, site, cell);
      return;
    case peak_search:
      return peak_cells(search, n, site, cell);
    default:
      return hybrid_cells(search, n, site, state, cell);
  }
}

}  // namespace ozr

// With W the weight before an observation x of weight w, m the mean and d = x - m, one pass is
//   m  += w/(W+w) d                              (as x w/(W+w) + m W/(W+w))
//   M2 += wW/(W+w) d^2
//   M3 += wW(W-w)/(W+w)^2 d^3 - 3 w/(W+w) d M2
//   M4 += wW(W^2-Ww+w^2)/(W+w)^3 d^4 + 6 (w/(W+w))^2 d^2 M2 - 4 w/(W+w) d M3
//   C  += wW/(W+w) d d^T
// which keeps all digits however far the mean is from 0. Every product and sum is rounded on its
// own and in the order written. Several packs of variables go side by side, so that none waits for
// its own last sum, and their moments stay in registers: the short loops are unrolled because they
// would not otherwise.
#include "statistics/moments/moment_kernels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "numeric/loops.h"

namespace ozr {

// ---- The formulas ----
//
// They take some values X at a time, and moments V. Of several variables these are packs, and X is
// one observation of each. Of a single variable, V is a number and X a pack of observations: only
// what one observation hands on to the next goes step by step.

constexpr bool keeps(uint8_t kept, int moment) { return (kept >> moment & 1) != 0; }

/// What the formulas need of some observations beside their values: the weights, and for one pass
/// the rest.
template <class T>
struct Coefficients {
  /// So many observations that a page of each variable is read through: to come back to it for the
  /// next few takes up to twice the time.
  static constexpr int64_t most = 4096 / sizeof(double);
  const T* w;  // read where there are weights

  T r[most], f[most], g[most];                         // 1/(W+w), W/(W+w), wW/(W+w)
  T a3[most], a4[most], b3[most], b4[most], e4[most];  // of the third and fourth sum, as above
  T own_weights[most];
};

/// Those of one pass, of the observations i that V covers, of weight w after others of weight W.
template <bool weighted, bool fourth_order, class V, class T>
static inline void take_coefficients(V W, V w, int64_t i, Coefficients<T>& c) {
  const V r = 1 / (W + w), q = weighted ? w * r : r;
  store(r, c.r + i), store(V(W * r), c.f + i);
  if constexpr (weighted) store(V(q * W), c.g + i);
  if constexpr (fourth_order) {
    store(V(((q * r) * W) * (W - w)), c.a3 + i);
    store(V((((r * r) * q) * W) * ((0 - ((W - w) * w)) + (W * W))), c.a4 + i);
    store(V(-3 * q), c.b3 + i), store(V((6 * q) * q), c.b4 + i), store(V(-4 * q), c.e4 + i);
  }
}

/// The same where all weights together are so small or large that the square of 1/(W+w) or of W
/// leaves the range: their ratios take the place of the weights.
template <class T>
static void take_coefficients_by_ratios(T W, int64_t i, Coefficients<T>& c) {
  const T w = c.own_weights[i], q = w / (W + w), f = W / (W + w);
  c.own_weights[i] = q, c.r[i] = 1, c.f[i] = f, c.g[i] = q * W;
  c.a3[i] = q * f * (W - w), c.a4[i] = c.g[i] * (f * f - f * q + q * q);
  c.b3[i] = -3 * q, c.b4[i] = 6 * q * q, c.e4[i] = -4 * q;
}

/// Observation k of the values x.
template <class V, class X>
static inline V observation(X x, int k) {
  if constexpr (std::is_same_v<V, X>)
    return x;
  else
    return x[k];
}

/// Hands a moment from one observation to the next. Returns what each of them found.
template <class X, class V, class Step>
[[gnu::always_inline]] static inline X hand_on(V& moment, Step step) {
  X found = all_lanes<X>(0);
#pragma GCC unroll 4
  for (int k = 0; k < lanes_of<X> / lanes_of<V>; ++k) {
    if constexpr (std::is_same_v<V, X>)
      found = moment;
    else
      found[k] = moment;
    moment = step(moment, k);
  }
  return found;
}

/// Adds the terms of each observation in turn.
template <class V, class X, class... More>
[[gnu::always_inline]] static inline X add(V& sum, X term, More... more) {
  return hand_on<X>(sum, [=](V s, int k) {
    return ((s + observation<V>(term, k)) + ... + observation<V>(more, k));
  });
}

/// The coefficients of the values X, which are of observation i and perhaps some after it.
template <class X, class V>
static inline X coefficients_of(const RealOf<V>* all, int64_t i) {
  if constexpr (lanes_of<V> == 1)
    return load<X>(all + i);
  else
    return all_lanes<X>(all[i]);
}

/// Folds the values x into the mean and the averages or sums of powers. Returns their distances
/// from the means that they find, or from the one that is given.
template <MomentMethod method, uint8_t kept, bool weighted, class X, class V>
[[gnu::always_inline]] static inline X fold_powers(V (&s)[moment_count], X x,
                                                   Coefficients<RealOf<V>>& c, int64_t i) {
  constexpr bool one_pass = method == MomentMethod::one_pass;
  const auto take = [&](V& moment, X power) {
    if constexpr (!one_pass) return add(moment, power);
    const X part = power * coefficients_of<X, V>(c.r, i);
    return hand_on<X>(moment,
                      [&](V m, int k) { return observation<V>(part, k) + (m * c.f[i + k]); });
  };
  X power = x, d = x;
  if constexpr (weighted) power = x * coefficients_of<X, V>(c.w, i);
  if constexpr (method == MomentMethod::known_mean)
    d = x - s[mean];
  else
    d = x - take(s[mean], power);
#pragma GCC unroll 3
  for (int k = raw_2; k <= raw_4; ++k)
    if (keeps(kept, k)) power = power * x, take(s[k], power);
  return d;
}

/// Folds distances from the mean into the central sums.
template <MomentMethod method, uint8_t kept, bool weighted, class X, class V>
[[gnu::always_inline]] static inline void fold_distances(V (&s)[moment_count], X d,
                                                         Coefficients<RealOf<V>>& c, int64_t i) {
  const auto of = [i](const RealOf<V>* all) { return coefficients_of<X, V>(all, i); };
  if constexpr (method == MomentMethod::one_pass && keeps(kept, central_2)) {
    const X d2 = d * d, M2 = add(s[central_2], d2 * of(weighted ? c.g : c.f));
    if constexpr (keeps(kept, central_4)) {
      const X M3 = add(s[central_3], (d2 * d) * of(c.a3), (M2 * d) * of(c.b3));
      add(s[central_4], (d2 * d2) * of(c.a4), (M2 * d2) * of(c.b4), (M3 * d) * of(c.e4));
    }
  }
  if constexpr (method == MomentMethod::known_mean) {
    X power = d;
    if constexpr (weighted) power = d * of(c.w);
#pragma GCC unroll 3
    for (int k = central_2; k <= central_4; ++k)
      if (keeps(kept, k)) power = power * d, add(s[k], power);
  }
}

/// Adds the products of the variables in some packs V with `rows` others to the lower triangle.
template <class V, int packs, int rows, class T>
static void multiply(int64_t count, int64_t row, int64_t column, int64_t p, const T* g,
                     const Moments<T>& moments) {
  constexpr int lanes = lanes_of<V>;
  V c[rows][packs];
  T* const corner = moments.cross + row * p + column;
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j)
#pragma GCC unroll 2
    for (int k = 0; k < packs; ++k) c[j][k] = load<V>(corner + j * p + k * lanes);
  for (int64_t i = 0; i < count; ++i) {
    const T* const d = moments.distances + i * p;
#pragma GCC unroll 2
    for (int k = 0; k < packs; ++k) {
      const V scaled = load<V>(d + column + k * lanes) * g[i];
#pragma GCC unroll 4
      for (int j = 0; j < rows; ++j) c[j][k] = (scaled * d[row + j]) + c[j][k];
    }
  }
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j)
#pragma GCC unroll 2
    for (int k = 0; k < packs; ++k) store(c[j][k], corner + j * p + k * lanes);
}

/// The same with all variables from the first of the packs on.
template <class V, int packs, class T>
static void multiply_columns(int64_t count, int64_t column, int64_t p, const T* g,
                             const Moments<T>& moments) {
  int64_t row = column;
  for (; row + 4 <= p; row += 4) multiply<V, packs, 4>(count, row, column, p, g, moments);
  for (; row < p; ++row) multiply<V, packs, 1>(count, row, column, p, g, moments);
}

/// Adds the products of the distances in some observations to the lower triangle.
template <class T>
static void multiply_distances(int64_t count, int64_t p, const T* g, const Moments<T>& moments) {
  using Pack = PackOf<T>;
  int64_t column = 0;
  for (; column + 2 * lanes_of<Pack> <= p; column += 2 * lanes_of<Pack>)
    multiply_columns<Pack, 2>(count, column, p, g, moments);
  for_elements<T>(p - column, [&]<class V>(V, int64_t k) {
    multiply_columns<V, 1>(count, column + k, p, g, moments);
  });
}

// ---- The values ----

/// Exchanges rows and columns.
static inline void transpose(Double2 (&x)[2]) {
  const Double2 low = _mm_unpacklo_pd(x[0], x[1]);
  x[1] = _mm_unpackhi_pd(x[0], x[1]), x[0] = low;
}
static inline void transpose(Float4 (&x)[4]) {
  __m128 a = x[0], b = x[1], c = x[2], d = x[3];
  _MM_TRANSPOSE4_PS(a, b, c, d);
  x[0] = a, x[1] = b, x[2] = c, x[3] = d;
}

template <class T>
static bool in_rows(const Observations<T>& data) {
  return data.by_observation() && data.chosen == nullptr;
}

/// Some variables whose values stand together for each observation: a pack is read at once.
template <class T>
struct ValueRows {
  using Pack = PackOf<T>;
  static constexpr int at_once = 1;
  const T* x;
  int64_t stride;

  void read(int64_t i, int64_t variable, Pack (&rows)[1]) const {
    rows[0] = load<Pack>(x + i * stride + variable);
  }
};

/// Some variables whose observations stand together for each of them: squares are turned around.
template <class T>
struct ValueColumns {
  using Pack = PackOf<T>;
  static constexpr int at_once = lanes_of<Pack>;
  const T* const* x;

  void read(int64_t i, int64_t variable, Pack (&rows)[at_once]) const {
#pragma GCC unroll 4
    for (int k = 0; k < at_once; ++k) rows[k] = load<Pack>(x[variable + k] + i);
    transpose(rows);
  }
};

/// The same for two or three floats, of which the last is repeated: what stands behind them is read
/// too, and dropped.
struct FewInRows {
  static constexpr int at_once = 1;
  const float* x;
  int64_t stride, variables;

  void read(int64_t i, int64_t, Float4 (&rows)[1]) const {
    const __m128 four = load<Float4>(x + i * stride);
    rows[0] = variables == 2 ? _mm_shuffle_ps(four, four, _MM_SHUFFLE(1, 1, 1, 0))
                             : _mm_shuffle_ps(four, four, _MM_SHUFFLE(2, 2, 1, 0));
  }
};

// ---- The kernels ----

/// Long rows go through fold_rows, a few at a time for all variables. Else variables take turns, as
/// many at once as the registers hold: fold_next chooses the loop by where their values stand. With
/// one loop less, some shapes take two to four times as long.
template <class T, MomentMethod method, int level, bool weighted, bool cross>
struct Kernel {
  static constexpr uint8_t kept = kept_moments[static_cast<int>(method)][level];
  static constexpr bool one_pass = method == MomentMethod::one_pass;
  using Pack = PackOf<T>;
  static constexpr int lanes = lanes_of<Pack>;
  /// So many packs of variables find room in the registers with their moments.
  static constexpr int most_packs =
      cross ? 2 : std::clamp(12 / std::popcount(kept | 1u << mean), 2, 4);

  template <class V>
  static void read_moments(const Moments<T>& moments, int64_t variable, V (&s)[moment_count]) {
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept | 1 << mean, k)) s[k] = load<V>(moments.of[k] + variable);
  }
  template <class V>
  static void write_moments(const V (&s)[moment_count], int64_t variable,
                            const Moments<T>& moments) {
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept, k)) store(s[k], moments.of[k] + variable);
  }

  /// Folds the observations from i to end - 1 of `width` variables. The last pack ends with them,
  /// so it may begin within the one before: what both hold comes out the same.
  template <int packs, class Values>
  [[gnu::noinline]] static void fold_packs(const Values& values, int64_t i, int64_t end,
                                           int64_t variable, int64_t width, int64_t p,
                                           Coefficients<T>& coefficients,
                                           const Moments<T>& moments) {
    const auto place = [width](int k) {
      return k < packs - 1 ? int64_t{k} * lanes : width - lanes;
    };
    const auto fold = [&](Pack(&s)[moment_count], Pack x, int64_t row, int k)
        __attribute__((always_inline)) {
      const Pack d = fold_powers<method, kept, weighted>(s, x, coefficients, row);
      fold_distances<method, kept, weighted>(s, d, coefficients, row);
      if constexpr (cross) store(d, moments.distances + row * p + variable + place(k));
    };
    Pack s[packs][moment_count];
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k) read_moments(moments, variable + place(k), s[k]);
    constexpr int at_once = Values::at_once;
    for (; i < end; i += at_once) {
#pragma GCC unroll 4
      for (int k = 0; k < packs; ++k) {
        Pack rows[at_once];
        values.read(i, place(k), rows);
#pragma GCC unroll 4
        for (int j = 0; j < at_once; ++j) fold(s[k], rows[j], i + j, k);
      }
    }
#pragma GCC unroll 4
    for (int k = 0; k < packs; ++k) write_moments(s[k], variable + place(k), moments);
  }

  /// The same for one variable, whose observations stand together.
  static void fold_single(const T* x, int64_t i, int64_t end, int64_t variable, int64_t p,
                          Coefficients<T>& coefficients, const Moments<T>& moments) {
    T s[moment_count];
    read_moments(moments, variable, s);
    const auto distance = [&]<class X>(X) __attribute__((always_inline)) {
      const X d = fold_powers<method, kept, weighted>(s, load<X>(x + i), coefficients, i);
      if constexpr (cross)
        for (int lane = 0; lane < lanes_of<X>; ++lane)
          moments.distances[(i + lane) * p + variable] = lane_of(d, lane);
      return d;
    };
    // The central sums go a step behind the mean, so that neither waits for the other.
    if constexpr (one_pass)
      if (i + lanes <= end) {
        Pack d = distance(Pack());
        for (i += lanes; i + lanes <= end; i += lanes) {
          const Pack next = distance(Pack());
          fold_distances<method, kept, weighted>(s, d, coefficients, i - lanes);
          d = next;
        }
        fold_distances<method, kept, weighted>(s, d, coefficients, i - lanes);
      }
    for (; i < end; ++i) fold_distances<method, kept, weighted>(s, distance(T()), coefficients, i);
    write_moments(s, variable, moments);
  }

  /// Calls fold_packs for as many packs as `width` variables take, up to `most`.
  template <int most = most_packs, class Values>
  static void fold_some(const Values& values, int64_t i, int64_t end, int64_t variable,
                        int64_t width, int64_t p, Coefficients<T>& coefficients,
                        const Moments<T>& moments) {
    if constexpr (most > 1)
      if (width <= (most - 1) * lanes)
        return fold_some<most - 1>(values, i, end, variable, width, p, coefficients, moments);
    fold_packs<most>(values, i, end, variable, width, p, coefficients, moments);
  }

  /// Folds some observations of all variables, whose values stand together in long rows.
  template <int rows>
  static void fold_rows(const T* x, int64_t stride, int64_t i, int64_t p,
                        Coefficients<T>& coefficients, const Moments<T>& all_moments) {
    const Moments<T> moments = all_moments;  // else its addresses are read again for every pack
    // Rows that come from memory must be asked for a few thousand bytes before.
    constexpr int64_t bytes_ahead = 16384;
    const int64_t rows_ahead = bytes_ahead / (stride * int64_t{sizeof(T)});
    const T* const ahead = x + std::clamp<int64_t>(rows_ahead, rows, 16) * stride;
    for_elements<T>(p, [&]<class V>(V, int64_t variable) {
      if (variable % (4 * lanes) == 0)  // four packs fill a cache line
        for (int k = 0; k < rows; ++k) __builtin_prefetch(ahead + k * stride + variable);
      V s[moment_count];
      read_moments(moments, variable, s);
#pragma GCC unroll 4
      for (int64_t row = i; row < i + rows; ++row) {
        const V value = load<V>(x + (row - i) * stride + variable);
        const V d = fold_powers<method, kept, weighted>(s, value, coefficients, row);
        fold_distances<method, kept, weighted>(s, d, coefficients, row);
        if constexpr (cross) store(d, moments.distances + row * p + variable);
      }
      write_moments(s, variable, moments);
    });
  }

  /// Folds `count` observations of one variable, which are put together a few at a time.
  static void fold_apart(const T* x, int64_t stride, int64_t count, int64_t variable, int64_t p,
                         Coefficients<T>& coefficients, const Moments<T>& moments) {
    T room[moment_tile];
    for (int64_t i = 0, end; i < count; i = end) {
      end = std::min(i + moment_tile, count);
      for (int64_t k = i; k < end; ++k) room[k - i] = x[k * stride];
      fold_single(room - i, i, end, variable, p, coefficients, moments);
    }
  }

  /// Folds `count` observations of some variables, up to most_packs packs, wherever they stand. Two
  /// or three floats, which fill no pack, repeat the last.
  static void fold_together(const Observations<T>& data, int64_t first, int64_t count,
                            int64_t variable, int64_t together, Coefficients<T>& coefficients,
                            const Moments<T>& all_moments) {
    const int64_t p = data.variables, stride = data.observation_stride;
    const int64_t width = std::max<int64_t>(together, lanes);
    const T* x[most_packs * lanes];
    for (int64_t k = 0; k < width; ++k) x[k] = data.at(variable + std::min(k, together - 1), first);
    Moments<T> moments = all_moments;
    T repeated[moment_count][lanes];
    for (int k = 0; k < moment_count && together < width; ++k) {
      if (!keeps(kept | 1 << mean, k)) continue;
      for (int64_t v = 0; v < width; ++v) repeated[k][v] = moments.of[k][std::min(v, together - 1)];
      moments.of[k] = repeated[k];
    }
    int64_t i = 0;
    if (stride == 1 && count >= lanes)
      fold_some(ValueColumns<T>{x}, 0, i = count / lanes * lanes, variable, width, p, coefficients,
                moments);
    if constexpr (std::is_same_v<T, float>)  // behind the last row, nothing may stand
      if (together < width && in_rows(data))
        fold_packs<1>(FewInRows{x[0], stride, p}, 0, i = count - 1, 0, width, p, coefficients,
                      moments);
    T room[most_packs * lanes * moment_tile];
    for (int64_t end; i < count; i = end) {
      end = std::min(i + moment_tile, count);
      for (int64_t k = 0; k < width; ++k)
        for (int64_t j = i; j < end; ++j) room[(j - i) * width + k] = x[k][j * stride];
      fold_some(ValueRows<T>{room - i * width, width}, i, end, variable, width, p, coefficients,
                moments);
    }
    for (int k = 0; k < moment_count && together < width; ++k)
      if (keeps(kept, k)) std::copy_n(repeated[k], together, all_moments.of[k]);
  }

  /// Folds `count` observations of the next variables, as many as go side by side. Returns their
  /// number.
  static int64_t fold_next(const Observations<T>& data, int64_t first, int64_t count,
                           int64_t variable, Coefficients<T>& coefficients,
                           const Moments<T>& moments) {
    const int64_t p = data.variables, stride = data.observation_stride;
    const T* const x = data.at(variable, first);
    if (p == 1 || (cross && p < lanes)) {
      stride == 1 ? fold_single(x, 0, count, variable, p, coefficients, moments)
                  : fold_apart(x, stride, count, variable, p, coefficients, moments);
      return 1;
    }
    int64_t together = std::min<int64_t>(p - variable, most_packs * lanes);
    // What is left must fill a pack of its own.
    if (const int64_t rest = p - variable - together; rest > 0 && rest < lanes) together -= lanes;
    if (in_rows(data) && p >= lanes)
      fold_some(ValueRows<T>{x, stride}, 0, count, variable, together, p, coefficients, moments);
    else
      fold_together(data, first, count, variable, together, coefficients, moments);
    return together;
  }

  /// Adds the weights of some observations, or their number, to the moments, and takes what the
  /// formulas need.
  static void take_weights(const Observations<T>& data, int64_t first, int64_t count,
                           Moments<T>& moments, Coefficients<T>& c) {
    constexpr bool fourth_order = keeps(kept, central_4);
    T W = moments.weight, W2 = moments.squared_weight;
    if constexpr (weighted) {
      T before[one_pass ? c.most : 1];
      c.w = data.weights + first;
      for (int64_t i = 0; i < count; ++i) {
        const T w = c.w[i];
        if (one_pass) before[i] = W, c.own_weights[i] = w;
        W = W + w, W2 = W2 + w * w;
      }
      if constexpr (one_pass) {
        for_elements<T>(count, [&]<class V>(V, int64_t i) {
          take_coefficients<true, fourth_order>(load<V>(before + i), load<V>(c.own_weights + i), i,
                                                c);
        });
        // Only weights whose sum begins below 1e-19 or ends above 1e19 come here; in doubles 1e-154
        // and 1e154.
        const T least = std::sqrt(std::numeric_limits<T>::min());
        const auto sum = [&](int64_t i) { return std::fabs(before[i] + c.own_weights[i]); };
        for (int64_t i = 0; i < count && sum(i) < least; ++i)
          take_coefficients_by_ratios(before[i], i, c);
        for (int64_t i = count - 1; i >= 0 && sum(i) > 1 / least; --i)
          take_coefficients_by_ratios(before[i], i, c);
        c.w = c.own_weights;
      }
    } else {
      if constexpr (one_pass)
        for_elements<T>(count, [&]<class V>(V, int64_t i) {
          V number = all_lanes<V>(0);
          for (int k = 0; k < lanes_of<V>; ++k) set_lane(number, k, static_cast<T>(k));
          take_coefficients<false, fourth_order>(V(W + (number + static_cast<T>(i))),
                                                 all_lanes<V>(1), i, c);
        });
      W += static_cast<T>(count), W2 += static_cast<T>(count);
    }
    moments.weight = W, moments.squared_weight = W2;
  }

  /// Turns the averages into sums, or back.
  static void scale(int64_t p, T factor, const Moments<T>& moments) {
#pragma GCC unroll 4
    for (int k = mean; k <= raw_4; ++k)
      if (keeps(kept, k))
        for (int64_t v = 0; v < p; ++v) moments.of[k][v] *= factor;
  }

  static void fold(const Observations<T>& data, int64_t first, int64_t end, Moments<T>& moments) {
    const int64_t p = data.variables, row_bytes = p * static_cast<int64_t>(sizeof(T));
    if (!one_pass && moments.weight > 0) scale(p, moments.weight, moments);
    if (weighted)
      while (first < end && data.weights[first] == 0) ++first;
    const bool by_rows = in_rows(data) && row_bytes > 512;
    // Rows that are longer than what one loop takes of them stay in the cache for the next loops. A
    // single variable would have to wait for the coefficients of many observations.
    const bool in_tiles =
        cross || (one_pass && p == 1) || (data.by_observation() && row_bytes > 128 && !by_rows);
    const int64_t most = in_tiles ? moment_tile : one_pass ? Coefficients<T>::most : end;
    Coefficients<T> coefficients;
    for (int64_t count; first < end; first += count) {
      count = std::min(most, end - first);
      take_weights(data, first, count, moments, coefficients);
      if (by_rows) {
        const int64_t stride = data.observation_stride;
        int64_t i = 0;
        for (; i + 4 <= count; i += 4)
          fold_rows<4>(data.at(0, first + i), stride, i, p, coefficients, moments);
        for (; i < count; ++i)
          fold_rows<1>(data.at(0, first + i), stride, i, p, coefficients, moments);
      } else {
        for (int64_t variable = 0; variable < p;)
          variable += fold_next(data, first, count, variable, coefficients, moments);
      }
      if (cross) multiply_distances(count, p, weighted ? coefficients.g : coefficients.f, moments);
    }
    if (!one_pass && moments.weight > 0) scale(p, 1 / moments.weight, moments);
  }
};

/// By level, without and with weights.
template <class T, MomentMethod method, bool cross = false>
constexpr MomentKernel<T>* kernels[levels][2] = {
    {Kernel<T, method, 0, false, cross>::fold, Kernel<T, method, 0, true, cross>::fold},
    {Kernel<T, method, 1, false, cross>::fold, Kernel<T, method, 1, true, cross>::fold},
    {Kernel<T, method, 2, false, cross>::fold, Kernel<T, method, 2, true, cross>::fold},
    {Kernel<T, method, 3, false, cross>::fold, Kernel<T, method, 3, true, cross>::fold}};

template <class T>
MomentKernel<T>* moment_kernel(MomentMethod method, uint8_t needed_moments, bool weighted,
                               bool cross_products) {
  using enum MomentMethod;
  int level = 0;
  while ((needed_moments & ~kept_moments[static_cast<int>(method)][level]) != 0) ++level;
  if (cross_products) return kernels<T, one_pass, true>[level][weighted];
  if (method == one_pass) return kernels<T, one_pass>[level][weighted];
  return (method == fast ? kernels<T, fast> : kernels<T, known_mean>)[level][weighted];
}

template MomentKernel<double>* moment_kernel(MomentMethod, uint8_t, bool, bool);
template MomentKernel<float>* moment_kernel(MomentMethod, uint8_t, bool, bool);

}  // namespace ozr

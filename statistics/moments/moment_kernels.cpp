// With W the weight before an observation x of weight w, m the mean and d = x - m, one pass is
//   m  += w/(W+w) d                              (as x w/(W+w) + m W/(W+w))
//   M2 += wW/(W+w) d^2
//   M3 += wW(W-w)/(W+w)^2 d^3 - 3 w/(W+w) d M2
//   M4 += wW(W^2-Ww+w^2)/(W+w)^3 d^4 + 6 (w/(W+w))^2 d^2 M2 - 4 w/(W+w) d M3
//   C  += wW/(W+w) d d^T
// which keeps all digits however far the mean is from 0. Every product and sum is rounded on its
// own and in the order written. The variables go side by side in packs, a few observations at a
// time, so that the moments stay in registers; the short loops are unrolled because they would not
// otherwise.
#include "statistics/moments/moment_kernels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "numeric/loops.h"

namespace ozr {

// ---- Variables side by side ----

/// Two packs that are computed on side by side: one alone would wait for its own last sum.
template <class Pack>
struct Twin {
  Pack a, b;
  using Real = RealOf<Pack>;

  friend Twin operator+(Twin x, Twin y) { return {x.a + y.a, x.b + y.b}; }
  friend Twin operator-(Twin x, Twin y) { return {x.a - y.a, x.b - y.b}; }
  friend Twin operator*(Twin x, Twin y) { return {x.a * y.a, x.b * y.b}; }
  friend Twin operator*(Twin x, Real y) { return {x.a * y, x.b * y}; }
};
template <class Pack>
struct PackTraits<Twin<Pack>> {
  using Real = RealOf<Pack>;
  using Bits = void;
  using Mask = void;
  static constexpr int lanes = 2 * lanes_of<Pack>;
};

/// Calls step(V(), v) for V from the widest kind down to single numbers, which cover the variables
/// v from 0 to p - 1.
template <class Widest, class Step>
static inline void for_variables(int64_t p, Step step) {
  using T = RealOf<Widest>;
  using Pack = PackOf<T>;
  int64_t v = 0;
  const auto cover = [&]<class V>(V) {
    for (; v + lanes_of<V> <= p; v += lanes_of<V>) step(V(), v);
  };
  cover(Widest());
  if constexpr (lanes_of < Widest >> 2 * lanes_of<Pack>) cover(Twin<Pack>());
  cover(Pack());
  if constexpr (lanes_of < Pack >> 2) cover(Twin<T>());
  cover(T());
}

/// The values of a few variables, observation by observation, as the kernels read them.
template <class T>
struct ValueRows {
  const T* x;
  int64_t stride;
};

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

/// Those of `lanes` variables from `variable` on: as they stand in the matrix, or copied to `room`.
template <int lanes, class T>
static ValueRows<T> take_rows(const Observations<T>& data, int64_t variable, int64_t first,
                              int64_t count, T* room) {
  const T* const x = data.at(variable, first);
  if (lanes == 1 ||
      (data.variable_stride == 1 && data.at(variable + lanes - 1, first) == x + lanes - 1))
    return {x, data.observation_stride};
  using Pack = PackOf<T>;
  constexpr int side = lanes_of<Pack>;
  if constexpr (lanes < side) {
    const T* const next = data.at(variable + 1, first);
    for (int64_t i = 0; i < count; ++i) {
      room[2 * i] = x[i * data.observation_stride];
      room[2 * i + 1] = next[i * data.observation_stride];
    }
    return {room, lanes};
  }
  for (int lane = 0; lane < lanes; lane += side) {
    const T* from[side];
#pragma GCC unroll 4
    for (int k = 0; k < side; ++k) from[k] = data.at(variable + lane + k, first);
    int64_t i = 0;
    if (data.observation_stride == 1) {
      for (; i + side <= count; i += side) {
        Pack square[side];
#pragma GCC unroll 4
        for (int k = 0; k < side; ++k) square[k] = load<Pack>(from[k] + i);
        transpose(square);
#pragma GCC unroll 4
        for (int k = 0; k < side; ++k) store(square[k], room + (i + k) * lanes + lane);
      }
    }
    for (; i < count; ++i) {
      Pack row;
#pragma GCC unroll 4
      for (int k = 0; k < side; ++k) row[k] = from[k][i * data.observation_stride];
      store(row, room + i * lanes + lane);
    }
  }
  return {room, lanes};
}

template <class V>
struct Memory {
  using T = RealOf<V>;
  static V read(const T* from) { return load<V>(from); }
  static void write(V x, T* to) { store(x, to); }
};
template <class Pack>
struct Memory<Twin<Pack>> {
  using T = RealOf<Pack>;
  using One = Memory<Pack>;
  static constexpr int lanes = lanes_of<Pack>;
  static Twin<Pack> read(const T* from) { return {One::read(from), One::read(from + lanes)}; }
  static void write(Twin<Pack> x, T* to) { One::write(x.a, to), One::write(x.b, to + lanes); }
};

// ---- The formulas ----

constexpr bool keeps(uint8_t kept, int moment) { return (kept >> moment & 1) != 0; }

/// What the formulas need of some observations beside their values: the weights, and for one pass
/// the rest, whose arrays are long enough for a page of each variable.
template <class T>
struct Coefficients {
  static constexpr int64_t most = 4096 / sizeof(double);
  const T* w;  // read where there are weights

  T r[most], f[most], g[most];                         // 1/(W+w), W/(W+w), wW/(W+w)
  T a3[most], a4[most], b3[most], b4[most], e4[most];  // of the third and fourth sum, as above
  T own_weights[most];
};

/// Those of one pass, of the observations i that V covers. `before` holds W for each.
template <class V, bool fourth_order, class T>
static void take_coefficients(const T* before, int64_t i, Coefficients<T>& c) {
  const V W = load<V>(before + i), w = load<V>(c.own_weights + i);
  const V r = 1 / (W + w), f = W * r, q = w * r;
  store(r, c.r + i), store(f, c.f + i), store(V(q * W), c.g + i);
  if constexpr (fourth_order) {
    store(V(((q * r) * W) * (W - w)), c.a3 + i);
    store(V((((r * r) * q) * W) * ((0 - ((W - w) * w)) + (W * W))), c.a4 + i);
    store(V(-3 * q), c.b3 + i), store(V((6 * q) * q), c.b4 + i), store(V(-4 * q), c.e4 + i);
  }
}

/// The same where all weights together are so small that 1/(W+w) or its square is infinite: weights
/// count by their ratios, which larger ones have too.
template <class T>
static void take_small_coefficients(T W, int64_t i, Coefficients<T>& c) {
  constexpr T scale = 0x1p100;
  const T w = c.own_weights[i], r = 1 / (W * scale + w * scale);
  const T q = w * scale * r, f = W * scale * r;
  c.own_weights[i] = w * scale, c.r[i] = r, c.f[i] = f, c.g[i] = q * W;
  c.a3[i] = q * f * (W - w), c.a4[i] = c.g[i] * (f * f - f * q + q * q);
  c.b3[i] = -3 * q, c.b4[i] = 6 * q * q, c.e4[i] = -4 * q;
}

/// Folds observation i, of the values x, into the moments s.
template <MomentMethod method, uint8_t kept, bool weighted, class V>
static inline void fold_values(V (&s)[moment_count], V x, const Coefficients<RealOf<V>>& c,
                               int64_t i) {
  if constexpr (method == MomentMethod::one_pass) {
    const V d = x - s[mean], d2 = d * d;
    if constexpr (keeps(kept, central_4)) {
      s[central_4] = ((s[central_3] * d) * c.e4[i]) +
                     (((s[central_2] * d2) * c.b4[i]) + (((d2 * d2) * c.a4[i]) + s[central_4]));
      s[central_3] = ((s[central_2] * d) * c.b3[i]) + (((d2 * d) * c.a3[i]) + s[central_3]);
    }
    if constexpr (keeps(kept, central_2)) s[central_2] = (d2 * c.g[i]) + s[central_2];
  }
  if constexpr (method == MomentMethod::known_mean) {
    const V d = x - s[mean];
    V power = weighted ? d * c.w[i] : d;
#pragma GCC unroll 3
    for (int k = central_2; k <= central_4; ++k)
      if (keeps(kept, k)) power = power * d, s[k] = s[k] + power;
  }
  V power = weighted ? x * c.w[i] : x;
#pragma GCC unroll 4
  for (int k = mean; k <= raw_4; ++k, power = power * x) {
    if (!keeps(kept, k)) continue;
    if constexpr (method == MomentMethod::one_pass)
      s[k] = (power * c.r[i]) + (s[k] * c.f[i]);
    else
      s[k] = s[k] + power;
  }
}

/// Adds the products of the variables in a pack with `rows` others to the lower triangle.
template <class V, int rows, class T>
static void multiply(int64_t count, int64_t row, int64_t column, int64_t p,
                     const Coefficients<T>& coefficients, const Moments<T>& moments) {
  V c[rows];
  T* const corner = moments.cross + row * p + column;
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j) c[j] = Memory<V>::read(corner + j * p);
  for (int64_t i = 0; i < count; ++i) {
    const T* const d = moments.distances + i * p;
    const V scaled = Memory<V>::read(d + column) * coefficients.g[i];
#pragma GCC unroll 4
    for (int j = 0; j < rows; ++j) c[j] = (scaled * d[row + j]) + c[j];
  }
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j) Memory<V>::write(c[j], corner + j * p);
}

/// Adds the products of the distances in some observations to the lower triangle.
template <class T>
static void multiply_distances(int64_t count, int64_t p, const Coefficients<T>& coefficients,
                               const Moments<T>& moments) {
  for_variables<Twin<PackOf<T>>>(p, [&]<class V>(V, int64_t column) {
    int64_t row = column;
    for (; row + 4 <= p; row += 4) multiply<V, 4>(count, row, column, p, coefficients, moments);
    for (; row < p; ++row) multiply<V, 1>(count, row, column, p, coefficients, moments);
  });
}

// ---- The kernels ----

template <class T, MomentMethod method, int level, bool weighted, bool cross>
struct Kernel {
  static constexpr uint8_t kept = kept_moments[static_cast<int>(method)][level];
  static constexpr bool one_pass = method == MomentMethod::one_pass;
  /// Where the moments are two, the registers hold those of twice as many variables.
  using Two = Twin<PackOf<T>>;
  using Widest = std::conditional_t<std::popcount(kept) <= 2, Twin<Two>, Two>;

  template <class V>
  static void read_moments(const Moments<T>& moments, int64_t variable, V (&s)[moment_count]) {
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept | 1 << mean, k)) s[k] = Memory<V>::read(moments.of[k] + variable);
  }
  template <class V>
  static void write_moments(const V (&s)[moment_count], int64_t variable,
                            const Moments<T>& moments) {
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept, k)) Memory<V>::write(s[k], moments.of[k] + variable);
  }

  /// Folds `count` observations of the variables in a pack.
  template <class V>
  static void fold_variables(const Observations<T>& data, int64_t first, int64_t count,
                             int64_t variable, const Coefficients<T>& coefficients,
                             const Moments<T>& moments) {
    V s[moment_count];
    read_moments(moments, variable, s);
    T room[lanes_of<V> * moment_tile];
    for (int64_t i = 0, end; i < count; i = end) {
      end = std::min(i + moment_tile, count);
      const auto [x, stride] = take_rows<lanes_of<V>>(data, variable, first + i, end - i, room);
      for (int64_t k = i; k < end; ++k) {
        const V value = Memory<V>::read(x + (k - i) * stride);
        if (cross)
          Memory<V>::write(value - s[mean], moments.distances + k * data.variables + variable);
        fold_values<method, kept, weighted>(s, value, coefficients, k);
      }
    }
    write_moments(s, variable, moments);
  }

  /// Folds one observation whose values stand together.
  static void fold_row(const T* x, int64_t p, int64_t i, const Coefficients<T>& coefficients,
                       const Moments<T>& moments) {
    for_variables<Twin<PackOf<T>>>(p, [&]<class V>(V, int64_t variable) {
      V s[moment_count];
      read_moments(moments, variable, s);
      const V value = Memory<V>::read(x + variable);
      if (cross) Memory<V>::write(value - s[mean], moments.distances + i * p + variable);
      fold_values<method, kept, weighted>(s, value, coefficients, i);
      write_moments(s, variable, moments);
    });
  }

  /// Adds the weights of some observations, or their number, to the moments, and takes what the
  /// formulas need.
  static void take_weights(const Observations<T>& data, int64_t first, int64_t count,
                           Moments<T>& moments, Coefficients<T>& c) {
    T before[one_pass ? c.most : 1];
    T W = moments.weight, W2 = moments.squared_weight;
    if constexpr (weighted) {
      c.w = data.weights + first;
      for (int64_t i = 0; i < count; ++i) {
        const T w = c.w[i];
        if (one_pass) before[i] = W, c.own_weights[i] = w;
        W = W + w, W2 = W2 + w * w;
      }
    } else {
      for (int64_t i = 0; one_pass && i < count; ++i)
        before[i] = W + static_cast<T>(i), c.own_weights[i] = 1;
      W += static_cast<T>(count), W2 += static_cast<T>(count);
    }
    moments.weight = W, moments.squared_weight = W2;
    if constexpr (one_pass) {
      constexpr bool fourth_order = keeps(kept, central_4);
      for_elements<T>(
          count, [&]<class V>(V, int64_t i) { take_coefficients<V, fourth_order>(before, i, c); });
      // True of no weights but those that begin below 1e-19, or 1e-154 in doubles.
      const T least = std::sqrt(std::numeric_limits<T>::min());
      for (int64_t i = 0; i < count && before[i] + c.own_weights[i] < least; ++i)
        take_small_coefficients(before[i], i, c);
      c.w = c.own_weights;
    }
  }

  /// Turns the averages into sums, or back.
  static void scale(int64_t p, T factor, const Moments<T>& moments) {
    for (int k = mean; k <= raw_4; ++k)
      if (keeps(kept, k))
        for (int64_t v = 0; v < p; ++v) moments.of[k][v] *= factor;
  }

  static void fold(const Observations<T>& data, int64_t first, int64_t end, Moments<T>& moments) {
    const int64_t p = data.variables;
    if (!one_pass && moments.weight > 0) scale(p, moments.weight, moments);
    if (weighted)
      while (first < end && data.weights[first] == 0) ++first;
    // Memory is read in its own order. Long rows are read one by one, unless there are many
    // moments, which would be read and written for longer than the values: then a page of rows at a
    // time.
    const int64_t row_bytes = p * static_cast<int64_t>(sizeof(T));
    const bool long_rows = data.by_observation() && row_bytes > 128;
    const bool by_row = long_rows && !keeps(kept, raw_4) && data.chosen == nullptr;
    int64_t most = cross ? moment_tile : one_pass ? Coefficients<T>::most : end;
    if (long_rows && !by_row) most = std::clamp<int64_t>(8192 / row_bytes, 4, moment_tile);
    Coefficients<T> coefficients;
    for (int64_t count; first < end; first += count) {
      count = std::min(most, end - first);
      take_weights(data, first, count, moments, coefficients);
      if (by_row)
        for (int64_t i = 0; i < count; ++i)
          fold_row(data.at(0, first + i), p, i, coefficients, moments);
      else
        for_variables<Widest>(p, [&]<class V>(V, int64_t variable) {
          // Where each variable stands elsewhere, the next ones are asked for before the processor
          // can foresee them. The loop stays here: compilers drop calls of functions that only
          // prefetch.
          constexpr int64_t lanes = lanes_of<V>, line = 64 / sizeof(T);
          for (int64_t v = variable + lanes; !long_rows && v < std::min(variable + 2 * lanes, p);
               ++v)
            for (int k = 0; k < 8; ++k) __builtin_prefetch(data.at(v, first) + k * line);
          fold_variables<V>(data, first, count, variable, coefficients, moments);
        });
      if (cross) multiply_distances(count, p, coefficients, moments);
    }
    if (!one_pass && moments.weight > 0) scale(p, 1 / moments.weight, moments);
  }
};

template <class T, MomentMethod method, bool weighted, bool cross = false>
constexpr MomentKernel<T>* kernels[levels] = {
    Kernel<T, method, 0, weighted, cross>::fold, Kernel<T, method, 1, weighted, cross>::fold,
    Kernel<T, method, 2, weighted, cross>::fold, Kernel<T, method, 3, weighted, cross>::fold};

template <class T>
MomentKernel<T>* moment_kernel(MomentMethod method, uint8_t needed_moments, bool weighted,
                               bool cross_products) {
  using enum MomentMethod;
  int level = 0;
  while ((needed_moments & ~kept_moments[static_cast<int>(method)][level]) != 0) ++level;
  if (cross_products)
    return (weighted ? kernels<T, one_pass, true, true> : kernels<T, one_pass, false, true>)[level];
  if (method == one_pass)
    return (weighted ? kernels<T, one_pass, true> : kernels<T, one_pass, false>)[level];
  if (method == fast) return (weighted ? kernels<T, fast, true> : kernels<T, fast, false>)[level];
  return (weighted ? kernels<T, known_mean, true> : kernels<T, known_mean, false>)[level];
}

template MomentKernel<double>* moment_kernel(MomentMethod, uint8_t, bool, bool);
template MomentKernel<float>* moment_kernel(MomentMethod, uint8_t, bool, bool);

}  // namespace ozr

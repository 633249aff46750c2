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
#include <array>
#include <cmath>
#include <limits>
#include <utility>

#include "numeric/loops.h"

namespace ozr {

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

/// Calls step(V(), v) for twins, packs and numbers V that cover the variables v from 0 to p - 1.
template <class T, class Step>
static inline void for_variables(int64_t p, Step step) {
  using Widest = Twin<PackOf<T>>;
  int64_t v = 0;
  for (; v + lanes_of<Widest> <= p; v += lanes_of<Widest>) step(Widest(), v);
  for_elements<T>(p - v, [&]<class V>(V, int64_t i) { step(V(), v + i); });
}

/// What the formulas need of one observation beside its values.
template <class T>
struct Coefficients {
  T w, r, f, g;          // w, 1/(W+w), W/(W+w), wW/(W+w)
  T a3, a4, b3, b4, e4;  // the factors of the third and the fourth central sum, as above
};

template <class T, bool fourth_order>
static Coefficients<T> one_pass_coefficients(T W, T w) {
  Coefficients<T> c;
  c.w = w;
  c.r = 1 / (W + w), c.f = W * c.r;
  const T q = w * c.r;
  c.g = q * W;
  if constexpr (fourth_order) {
    c.a3 = ((q * c.r) * W) * (W - w);
    c.a4 = (((c.r * c.r) * q) * W) * ((0 - ((W - w) * w)) + (W * W));
    // The cube of r may leave the range of T though the factor doesn't.
    if (!(std::fabs(c.a4) <= std::numeric_limits<T>::max()))
      c.a4 = c.g * ((c.f * c.f - c.f * q) + q * q);
    c.b3 = -3 * q, c.b4 = (6 * q) * q, c.e4 = -4 * q;
  }
  return c;
}

constexpr bool keeps(uint8_t kept, int moment) { return (kept >> moment & 1) != 0; }

/// Folds one observation x into the moments s.
template <MomentMethod method, uint8_t kept, bool weighted, class V>
static inline void fold_values(V (&s)[moment_count], V x, const Coefficients<RealOf<V>>& c) {
  if constexpr (method == MomentMethod::one_pass) {
    const V d = x - s[mean], d2 = d * d;
    if constexpr (keeps(kept, central_4)) {
      s[central_4] = ((s[central_3] * d) * c.e4) +
                     (((s[central_2] * d2) * c.b4) + (((d2 * d2) * c.a4) + s[central_4]));
      s[central_3] = ((s[central_2] * d) * c.b3) + (((d2 * d) * c.a3) + s[central_3]);
    }
    if constexpr (keeps(kept, central_2)) s[central_2] = (d2 * c.g) + s[central_2];
  }
  if constexpr (method == MomentMethod::known_mean) {
    const V d = x - s[mean];
    V power = weighted ? d * c.w : d;
#pragma GCC unroll 3
    for (int k = central_2; k <= central_4; ++k)
      if (keeps(kept, k)) power = power * d, s[k] = s[k] + power;
  }
  V power = weighted ? x * c.w : x;
#pragma GCC unroll 4
  for (int k = mean; k <= raw_4; ++k, power = power * x) {
    if (!keeps(kept, k)) continue;
    if constexpr (method == MomentMethod::one_pass)
      s[k] = (power * c.r) + (s[k] * c.f);
    else
      s[k] = s[k] + power;
  }
}

template <class V>
struct Memory {
  using T = RealOf<V>;
  static V read(const T* from) { return load<V>(from); }
  /// The values of as many variables as V has lanes, from the one at x on.
  static V gather(const T* x, int64_t stride) {
    if constexpr (lanes_of<V> == 1) return *x;
    if constexpr (lanes_of<V> == 2) return V{x[0], x[stride]};
    if constexpr (lanes_of<V> == 4) return V{x[0], x[stride], x[2 * stride], x[3 * stride]};
  }
  static void write(V x, T* to) { store(x, to); }
};
template <class Pack>
struct Memory<Twin<Pack>> {
  using T = RealOf<Pack>;
  using One = Memory<Pack>;
  static constexpr int lanes = lanes_of<Pack>;
  static Twin<Pack> read(const T* from) { return {One::read(from), One::read(from + lanes)}; }
  static Twin<Pack> gather(const T* x, int64_t stride) {
    return {One::gather(x, stride), One::gather(x + lanes * stride, stride)};
  }
  static void write(Twin<Pack> x, T* to) { One::write(x.a, to), One::write(x.b, to + lanes); }
};

/// Adds the products of the variables in a pack with `rows` others to the lower triangle.
template <class V, int rows, class T>
static void multiply(int64_t count, int64_t row, int64_t column, int64_t p,
                     const Coefficients<T>* coefficients, const Moments<T>& moments) {
  V c[rows];
  T* const corner = moments.cross + row * p + column;
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j) c[j] = Memory<V>::read(corner + j * p);
  for (int64_t i = 0; i < count; ++i) {
    const T* const d = moments.distances + i * p;
    const V scaled = Memory<V>::read(d + column) * coefficients[i].g;
#pragma GCC unroll 4
    for (int j = 0; j < rows; ++j) c[j] = (scaled * d[row + j]) + c[j];
  }
#pragma GCC unroll 4
  for (int j = 0; j < rows; ++j) Memory<V>::write(c[j], corner + j * p);
}

/// Adds the products of the distances in some observations to the lower triangle.
template <class T>
static void multiply_distances(int64_t count, int64_t p, const Coefficients<T>* coefficients,
                               const Moments<T>& moments) {
  for_variables<T>(p, [&]<class V>(V, int64_t column) {
    int64_t row = column;
    for (; row + 4 <= p; row += 4) multiply<V, 4>(count, row, column, p, coefficients, moments);
    for (; row < p; ++row) multiply<V, 1>(count, row, column, p, coefficients, moments);
  });
}

/// What tells the kernels apart, and the place of each in their table.
struct Variant {
  MomentMethod method;
  int level;
  bool by_observation, weighted;
  bool cross;  // in one pass only

  static constexpr int count = 3 * 4 * 8;
  constexpr int place() const {
    return ((static_cast<int>(method) * 4 + level) * 2 + by_observation) * 4 + weighted * 2 + cross;
  }
  static constexpr Variant at(int place) {
    const MomentMethod method{place / 32};
    return {method, place / 8 % 4, place / 4 % 2 != 0, place / 2 % 2 != 0,
            place % 2 != 0 && method == MomentMethod::one_pass};
  }
};

template <class T, Variant variant>
struct Kernel {
  static constexpr MomentMethod method = variant.method;
  static constexpr uint8_t kept = kept_moments[static_cast<int>(method)][variant.level];
  static constexpr bool by_observation = variant.by_observation, weighted = variant.weighted,
                        cross = variant.cross;

  /// Where the values of a variable stand together, long tiles spare changes of page.
  static constexpr int64_t longest_tile = by_observation || cross ? moment_tile : 4 * moment_tile;

  /// Folds `count` observations of the variables in a pack.
  template <class V>
  static void fold_variables(const Observations<T>& data, int64_t first, int64_t count,
                             int64_t variable, const Coefficients<T>* coefficients,
                             const Moments<T>& moments) {
    V s[moment_count];
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept | 1 << mean, k)) s[k] = Memory<V>::read(moments.of[k] + variable);
    for (int64_t i = 0; i < count; ++i) {
      const T* const from = data.at(variable, first + i);
      const V x =
          by_observation ? Memory<V>::read(from) : Memory<V>::gather(from, data.variable_stride);
      if (cross) Memory<V>::write(x - s[mean], moments.distances + i * data.variables + variable);
      fold_values<method, kept, weighted>(s, x, coefficients[i]);
    }
#pragma GCC unroll 7
    for (int k = 0; k < moment_count; ++k)
      if (keeps(kept, k)) Memory<V>::write(s[k], moments.of[k] + variable);
  }

  static void fold_tile(const Observations<T>& data, int64_t first, int64_t count,
                        Moments<T>& moments) {
    Coefficients<T> coefficients[longest_tile];
    for (int64_t i = 0; i < count; ++i) {
      const T w = weighted ? data.weights[first + i] : 1;
      if constexpr (method == MomentMethod::one_pass)
        coefficients[i] = one_pass_coefficients<T, keeps(kept, central_4)>(moments.weight, w);
      else
        coefficients[i].w = w;
      moments.weight = moments.weight + w;
      moments.squared_weight = moments.squared_weight + w * w;
    }
    for_variables<T>(data.variables, [&]<class V>(V, int64_t variable) {
      fold_variables<V>(data, first, count, variable, coefficients, moments);
    });
    if (cross) multiply_distances(count, data.variables, coefficients, moments);
  }

  /// Turns the averages into sums, or back.
  static void scale(int64_t p, T factor, const Moments<T>& moments) {
    for (int k = mean; k <= raw_4; ++k)
      if (keeps(kept, k))
        for (int64_t v = 0; v < p; ++v) moments.of[k][v] *= factor;
  }

  static void fold(const Observations<T>& data, int64_t first, int64_t end, Moments<T>& moments) {
    constexpr bool sums = method != MomentMethod::one_pass;
    if (sums && moments.weight > 0) scale(data.variables, moments.weight, moments);
    if (weighted)
      while (first < end &&
             (data.weights[first] == 0 || (!sums && 1 / (moments.weight + data.weights[first]) ==
                                                        std::numeric_limits<T>::infinity())))
        ++first;
    // Processors foresee what is read in its order, which a tile of many variables is not: its
    // values are asked for one tile ahead. Where whole rows stand together, a tile is a page long.
    // The loop stays here: compilers drop calls of functions that only prefetch.
    const int64_t row_bytes = data.variables * static_cast<int64_t>(sizeof(T));
    const bool many_variables = row_bytes > 128;
    const int64_t tile = many_variables && by_observation && !cross
                             ? std::clamp<int64_t>(4096 / row_bytes, 4, moment_tile)
                         : many_variables ? longest_tile
                                          : moment_tile;
    const int64_t stretches = !many_variables ? 0 : by_observation ? 1 : data.variables;
    constexpr int64_t line = 64 / sizeof(T);
    for (int64_t next; first < end; first = next) {
      next = std::min(first + tile, end);
      const int64_t after = std::min(next + tile, end);
      for (int64_t v = 0; v < stretches; ++v)
        for (const T* x = data.at(v, next); x < data.at(v, after); x += line)
          __builtin_prefetch(x, 0, by_observation ? 3 : 2);
      fold_tile(data, first, next - first, moments);
    }
    if (sums && moments.weight > 0) scale(data.variables, 1 / moments.weight, moments);
  }
};

template <class T, int... place>
static constexpr std::array<MomentKernel<T>*, Variant::count> kernels_of(
    std::integer_sequence<int, place...>) {
  return {&Kernel<T, Variant::at(place)>::fold...};
}

template <class T>
MomentKernel<T>* moment_kernel(MomentMethod method, uint8_t needed_moments, bool cross_products,
                               const Observations<T>& observations) {
  static constexpr auto kernels = kernels_of<T>(std::make_integer_sequence<int, Variant::count>());
  int level = 0;
  while ((needed_moments & ~kept_moments[static_cast<int>(method)][level]) != 0) ++level;
  const Variant variant{method, level, observations.by_observation(),
                        observations.weights != nullptr, cross_products};
  return kernels[variant.place()];
}

template MomentKernel<double>* moment_kernel(MomentMethod, uint8_t, bool,
                                             const Observations<double>&);
template MomentKernel<float>* moment_kernel(MomentMethod, uint8_t, bool,
                                            const Observations<float>&);

}  // namespace ozr

// Gaussian numbers: a + sigma z, z being normal. Method 0 takes the first number of each pair of
// the Box-Muller transform, method 1 both. Method 2 inverts the distribution function: sqrt(2)
// erfinv(u) for u between -1 and 1.
#include "random/distributions/gaussian.h"

#include "random/distributions/box_muller.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

/// ln u1 and sin t of a pair of doubles in one pass. Counted in half turns, t loses no digits.
struct LogAndSine {
  using Real = double;
  static constexpr Environment environment = {.sse = SseRegister::plain};

  // The mask returned marks the lanes whose u1 lies outside the normal positive range, such as 0
  // or a subnormal number; their logarithm isn't valid yet, but their sine is.
  template <class V>
  static MaskOf<V> ordinary(V u1, V u2, V& log, V& sine) {
    const V half_turns = u2 + u2;
    // Taking off the nearest whole number of half turns leaves t between -pi/2 and pi/2, and each
    // half turn taken off changes the sign of the sine. For u2 = 0.6 there are 1.2 half turns, so
    // n = 1, t = 0.2 pi, and the sine 0.588 becomes -0.588.
    const Rounded<V> n = nearest_integer(half_turns);
    const V t = (half_turns - n.value) * 3.141592653589793;
    // The shift moves the lowest bit of n into the sign position, so only an odd n flips the sine.
    sine = flip_sign(fast_sine(t), n.integer << 63);
    log = natural_log(u1);
    return outside(u1, std::numeric_limits<double>::min(), std::numeric_limits<double>::max());
  }
  static void special(double u1, double u2, double& log, double& sine) {
    // This gives the sine again; the logarithm it writes is replaced by that of the library
    // routine on the next line.
    ordinary(u1, u2, log, sine);
    VectorMath<double>::block(VectorMath<double>::ln, 1, &u1, &log);
  }
};

void logs_and_sines(GuardedMath& math, int32_t n, const double* pairs, double* log, double* sine) {
  // A single pair is done in place if u1 is ordinary and rounding is to nearest. Otherwise run()
  // computes both results anew.
  if (n == 1 && !LogAndSine::ordinary(pairs[0], pairs[1], *log, *sine) && rounds_to_nearest())
    return;
  math.run(
      [=] { kernel<LogAndSine>(n, reinterpret_cast<const ozrComplexDouble*>(pairs), log, sine); });
}
void logs_and_sines(GuardedMath& math, int32_t n, const float* pairs, float* log, float* sine) {
  using Math = VectorMath<float>;
  float u[block_size];  // an error callback knows the logarithm of 0 by its argument
  // The array for the sines holds u2 first and is then turned into angles and sines in place.
  split_pairs(n, pairs, u, sine);
  transform(n, sine, sine, [](auto x) { return x * two_pi<float>; });
  math.block(Math::sin, n, sine, sine);
  math.block(Math::ln, n, u, log);
}

template <class Real>
int32_t one_of_pair(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real sigma) {
  GuardedMath math(replace_inverse_error_function<Real>);
  if (n < 1) return 0;
  return by_blocks(n, [=, &math](int32_t first, int32_t count) {
    // Each result uses up two uniform numbers, hence the double length of pairs.
    Real pairs[2 * block_size], log[block_size], sine[block_size];
    const int32_t status = draw(stream, 2 * count, pairs);
    if (status < 0) return status;
    logs_and_sines(math, count, pairs, log, sine);
    transform(count, log, sine, r + first,
              [=](auto x, auto s) { return radius_from(x) * sigma * s + a; });
    return status;
  });
}

/// The uniform numbers of a pair whose cosine is still to come; none when u1 is -1.
template <class Real>
struct HalfUsedPair {
  Real u1 = -1, u2 = -1;
};

// Called with the sine and later with the cosine for the same pair, this gives its two normal
// numbers, still without a and sigma.
template <class Real, class Function>
Real half_of_pair(GuardedMath& math, const HalfUsedPair<Real>& pair, Function sine_or_cosine) {
  Real wave = pair.u2 * two_pi<Real>, radius;
  math.block(sine_or_cosine, 1, &wave, &wave);
  compute_radii(math, 1, &pair.u1, &radius);
  return radius * wave;
}

// The order is a cosine left from an earlier call, then whole pairs, then the sine of a new pair
// if one place remains. With a cosine waiting, n = 4 takes that one, one whole pair and one sine,
// and leaves a new cosine behind.
template <class Real>
int32_t both_of_pair(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real sigma) {
  GuardedMath math(replace_inverse_error_function<Real>);
  using Math = VectorMath<Real>;
  constexpr bool is_double = sizeof(Real) == sizeof(double);
  HalfUsedPair<Real>* half_used;
  int32_t status =
      find_or_add(stream, is_double ? gaussian_pair_double : gaussian_pair_single, half_used);
  if (status < 0 || n < 1) return status;

  Real* next = r;
  Real* const end = r + n;
  // The saved pair is cleared as soon as it is used, so that a draw failing further down can't
  // make the next call use it twice.
  if (half_used->u1 != -1) *next++ = half_of_pair(math, *half_used, Math::cos);
  *half_used = {};

  Real pairs[block_size];
  while (end - next >= 2) {
    // Here count is in pairs, and half a block of them fills the buffer of uniform numbers.
    const int32_t count = std::min<int64_t>((end - next) / 2, block_size / 2);
    status = draw(stream, 2 * count, pairs);
    if (status < 0) return status;
    normal_pairs(math, count, pairs, next);
    next += 2 * count;
  }
  if (next < end) {
    // Both uniform numbers are kept, since the next call needs u1 for the radius and u2 for the
    // cosine.
    status = draw(stream, 2, pairs);
    if (status < 0) return status;
    *half_used = {pairs[0], pairs[1]};
    *next = half_of_pair(math, *half_used, Math::sin);
  }
  // Scaling comes last and covers the carried number too, which thus gets the a and sigma of this
  // call, not of the one that drew it.
  transform(n, r, r, [=](auto x) { return x * sigma + a; });
  return status;
}

template <class Real>
int32_t by_inversion(int32_t, rsgStreamState* stream, int32_t n, Real* r, Real a, Real sigma) {
  // draw_by_inversion() relies on its caller for this guard, which must live until it returns.
  GuardedMath math(replace_inverse_error_function<Real>);
  return draw_by_inversion(math, stream, n, r, a, sigma);
}

template <class Real>
int32_t gaussian(int32_t method, rsgStreamState* stream, int32_t n, Real* r, Real a, Real sigma) {
  switch (method) {
    case RSG_BOX_MULLER:
      return draw_from<one_of_pair<Real>>(method, stream, n, r, a, sigma);
    case RSG_BOX_MULLER_PAIRS:
      return draw_from<both_of_pair<Real>>(method, stream, n, r, a, sigma);
    case RSG_INVERSION:
      if (n == 2) return draw_few<by_inversion<Real>, 2>(method, stream, r, a, sigma);
      return draw_from<by_inversion<Real>>(method, stream, n, r, a, sigma);
  }
  // An unknown method is refused before the stream is touched.
  return RSG_BAD_ARGUMENT;
}

}  // namespace
}  // namespace ozr

int32_t _rsgdRngGaussian(int32_t method, rsgStreamState* stream, int32_t n, double* r, double a,
                         double sigma) {
  return ozr::gaussian(method, stream, n, r, a, sigma);
}
int32_t _rsgsRngGaussian(int32_t method, rsgStreamState* stream, int32_t n, float* r, float a,
                         float sigma) {
  return ozr::gaussian(method, stream, n, r, a, sigma);
}

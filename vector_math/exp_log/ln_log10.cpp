// ln x and log10 x for doubles and floats.
//
// Doubles: x = 2^k m, and the ten leading fraction bits of m choose r_j near 1/m from a table.
//
//   log x = k log 2 - log r_j + log(1 + q),   q = r_j m - 1,   |q| < 2^-9.9
//
// The high-accuracy levels keep q exact in two parts and scale r_j by a short number c near log e,
// so that the leading term of log(1 + q/c) is q itself. From the middle of a binade on, ln counts m
// down from the next power of two: no digits are lost where x comes near 1 from below.
//
// Floats: x = 2^k m with m from 2/3 to 4/3 and a polynomial in f = m - 1, but for log10 at high
// accuracy, which takes the way of the doubles with r near 111/m from the processor's estimate.
//
// Zeros, negative and subnormal numbers, infinities and NaNs are finished one by one.
//
// Largest errors measured, in units in the last place; of the fastest level, relative:
//   dLn: 0.58 at 0x1.ffe01fb71d81bp-1, fastest 2^-21.6 at 0x1.003fed46cfe1bp+0
//   sLn: low 4 at 0x1.c3fd74p-1, high 0.97 at 0x1.556f9p+0, fastest 2^-10.5 at 0x1.55557p+0
//   dLog10: 0.58 at 0x1.ffdba50f6e04p-1, fastest 2^-21.6 at 0x1.003fed46cfe1bp+0
//   sLog10: low 2.6 at 0x1.555cb4p+0, high 0.76 at 0x1.00908ap+0, fastest 2^-14.0 at
//     0x1.55557p+0
#include <limits>

#include "vector_math/control/function_record.h"
#include "vector_math/control/kernel.h"
#include "vector_math/exp_log/log_tables.h"
#include "vector_math/exp_log/natural_log.h"

namespace ozr {
namespace {

/// The logarithm of any number, from that of positive ones.
template <class Real, class Log>
int32_t log_of_any(Real x, Real& r, Log log_of_positive) {
  // A double NaN passes through bit for bit, a float one as arithmetic passes it on.
  if (is_nan(x)) return r = std::is_same_v<Real, float> ? quieted(x) : x, EFN_STATUS_OK;
  if (x == infinity<Real>) return r = infinity<Real>, EFN_STATUS_OK;
  if (x == 0) return r = -infinity<Real>, EFN_STATUS_SING;
  if (x < 0) return r = default_nan<Real>, EFN_STATUS_ERRDOM;
  return r = log_of_positive(x), EFN_STATUS_OK;
}

// ---- Doubles ----

struct Ln : ShortLn {
  static constexpr const char* name = "vdLn";
  static constexpr bool counts_down = true;
  static constexpr auto& parts_table = ln_parts_512;
  static constexpr double log2_high = ln_2_high<double>, log2_low = ln_2_low<double>;
  static constexpr double log_of_scale = 36.04365338911715;  // 52 ln 2
  static constexpr double c = 1;
  static constexpr uint64_t cleared = 0xFFFFFFFF;  // of m, so that its product with r_j is exact

  /// ln(1 + q) - q.
  template <class V>
  static V tail(V q) {
    constexpr double c2 = -0.49999999999995254, c3 = 0.3333333333332741, c4 = -0.2500001988694339,
                     c5 = 0.2000001934420511;
    return (((c5 * q + c4) * q + c3) * q + c2) * q * q;
  }
};

struct Log10 {
  static constexpr const char* name = "vdLog10";
  static constexpr bool counts_down = false;
  static constexpr auto& fast_table = log10_fast_512;
  static constexpr auto& parts_table = log10_parts_512;
  static constexpr double fast_log2 = 0.3010299956639812;
  static constexpr double log2_high = 0.30102999566395283, log2_low = 2.8363394551044964e-14;
  static constexpr double log_of_scale = 15.653559774527022;  // 52 log10 2
  static constexpr double c = 0.43359375;
  static constexpr uint64_t cleared = 0x7FFFFFFF;

  template <class V>
  static V short_series(V q) {
    constexpr double c1 = 0.4342944819032518;
    return c1 * q + q * q * (-0.5 * c1);
  }
  /// log10(1 + q/c) - q.
  template <class V>
  static V tail(V q) {
    constexpr double d1 = 0.0016161024074997105, d2 = -1.1550167667400704, d3 = 1.7758816353479039,
                     d4 = -3.0717977023883023, d5 = 5.667606256268926;
    return ((((d5 * q + d4) * q + d3) * q + d2) * q + d1) * q;
  }
};

template <class Base>
struct Fast : Base {
  static constexpr Environment environment = {.sse = SseRegister::untouched};

  template <class V, class... Less>
  static V log(V x, Less... less) {
    return short_log<Base>(x, less...);
  }
};

template <class Base>
struct High : Base {
  template <class V, class... Less>
  static V log(V x, Less... less) {
    const auto [m, k, j] = split_binade<Base::counts_down>(x);
    const auto [r, high, low] = look_up<V>(Base::parts_table, j);
    const V m_high = from_bits<V>(bits(m) & ~Base::cleared);
    const V a = m_high * r - Base::c;  // exact
    const V b = (m - m_high) * r;
    const V logs_low = k * Base::log2_low + low;
    // Next to 1 the logarithms cancel, and b counts in the leading sum.
    const auto near_one = logs_low == 0.0;
    const V sum = (a + (k * Base::log2_high + high)) + select<V>(near_one, b, V{});
    const V rest = (Base::tail(a + b) + logs_low) + zero_where(near_one, b);
    return (rest - ... - less) + sum;
  }
};

template <class Level>
struct DoubleLog : Level {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = Level::log(x);
    return outside(x, std::numeric_limits<double>::min(), std::numeric_limits<double>::max());
  }

  static int32_t special(double x, double& r) {
    double scaled = x, less = 0;
    if (is_subnormal(x)) {
      // By way of an integer: the registers may read a subnormal number as zero.
      const auto places = static_cast<double>(static_cast<int64_t>(bits(magnitude(x))));
      scaled = with_sign_of(x, places * 0x1p-1022);
      less = Level::log_of_scale;
    }
    return log_of_any(scaled, r, [=](double y) { return Level::log(y, less); });
  }
};

// ---- Floats ----

struct FloatLn {
  static constexpr const char* name = "vsLn";
  static float log_of_subnormal(float x) { return static_cast<float>(natural_log(double{x})); }
};

struct FloatLnFast : FloatLn {
  template <class V>
  static V log(V x) {
    const auto [f, k] = centre(x);
    constexpr float c2 = -0.5f, c3 = 0.3528456687927246f, c4 = -0.267846941947937f;
    const V p = ((c4 * f + c3) * f + c2) * f * f + f;
    return k * ln_2<V> + p;
  }
};

struct FloatLnLow : FloatLn {
  template <class V>
  static V log(V x) {
    return low_log(x);
  }
};

struct FloatLnHigh : FloatLn {
  template <class V>
  static V log(V x) {
    const auto [f, k] = centre(x);
    const V p = horner(f, -0.12891685962677002f, 0.1398443728685379f, -0.12184260785579681f,
                       0.140058696269989f, -0.16680487990379333f, 0.20010405778884888f,
                       -0.24999797344207764f, 0.3333321511745453f, -0.5f) *
                    f * f +
                f;
    return k * ln_2_high<V> + (k * ln_2_low<V> + p);
  }
};

constexpr float log10_2_high = 0.30103302001953125f, log10_2_low = -3.0243536457419395e-06f;

struct FloatLog10 {
  static constexpr const char* name = "vsLog10";

  /// The way of the high-accuracy doubles in float arithmetic.
  static float log_of_subnormal(float x) {
    constexpr float scale = 111.1796875f;  // 256 log10 e
    const auto [m, exponent] = decompose(whole_number<float>(bits(x)), -149);
    const auto [r, high, low] = look_up<float>(log10_parts_64f, bits(m + 131073.0f) & 127);
    const float m_high = round_by_adding(m, 8192.0f).value;
    const float a = m_high * r - scale, b_low = r * (m - m_high), q = a + b_low;
    const float tail =
        horner(q, -2.3224415050503274e-18f, 2.9552632775589757e-16f, -3.8324849343336284e-14f,
               5.1131325735920274e-12f, -7.105956378872236e-10f, 1.0533840111293102e-07f,
               -1.7567235772730783e-05f, -0.99609375f);
    return ((exponent * 0.30078125f + high) + a) +
           (a * tail + (((exponent * 0.00024874566588550806f + low) + tail * b_low) + b_low));
  }
};

struct FloatLog10Fast : FloatLog10 {
  template <class V>
  static V log(V x) {
    const auto [f, k] = centre(x);
    return k * 0.3010300099849701f + f * horner(f, 0.10046606510877609f, -0.11959350854158401f,
                                                0.14403435587882996f, -0.21683171391487122f,
                                                0.43430083990097046f);
  }
};

struct FloatLog10Low : FloatLog10 {
  template <class V>
  static V log(V x) {
    constexpr float c1 = 0.4342944920063019f, c2 = -0.21714694797992706f, c3 = 0.1447635442018509f,
                    c4 = -0.10860848426818848f, c5 = 0.08693616092205048f,
                    c6 = -0.07127981632947922f, c7 = 0.06038197502493858f,
                    c8 = -0.06689538806676865f, c9 = 0.06269016861915588f;
    const auto [f, k] = centre(x);
    const V ff = f * f;
    const V z = (((c9 * f + c8) * ff + (c7 * f + c6)) * ff + (c5 * f + c4)) * ff + (c3 * f + c2);
    return k * log10_2_high + ((z * f + c1) * f + k * log10_2_low);
  }
};

struct FloatLog10High : FloatLog10 {
  template <class V>
  static V log(V x) {
    constexpr float c = 0.43359375f;
    // m 2^-9, and the biased exponent.
    const V m = significand(x, 0x1p-9f);
    const V exponent = whole_number<V>(bits(x) >> 23);
    const V r = nearest_integer(c * reciprocal_estimate(m)).value;
    const auto [high, low] =
        look_up<V>(log10_parts_integer, (bits(r) >> 16) - (bits(111.0f) >> 16));
    const V m_high = from_bits<V>(bits(m) & 0xFFFFFF00);
    const V q = (m_high * r - c) + (m - m_high) * r;
    const V tail = horner(q, 1.7759097814559937f, -1.1550259590148926f, 0.00161610241048038f) * q;
    const V whole = exponent * log10_2_high + high;  // exact
    const V sum = whole + q;
    const V sum_error = q - (sum - whole);
    return ((tail + (exponent * log10_2_low + low)) + sum_error) + sum;
  }
};

template <class Level>
struct FloatLog : Level {
  template <class V>
  static MaskOf<V> ordinary(V x, V& r) {
    r = Level::log(x);
    return outside(x, std::numeric_limits<float>::min(), std::numeric_limits<float>::max());
  }

  /// With flushed arguments a subnormal number counts as zero here.
  static int32_t special(float x, float& r) { return log_of_any(x, r, Level::log_of_subnormal); }
};

}  // namespace

OZR_VECTOR_FUNCTION(d, Ln, kernel<DoubleLog<High<Ln>>>, kernel<DoubleLog<High<Ln>>>,
                    kernel<DoubleLog<Fast<Ln>>>, 17.7f, 17.7f, 10.85f)
OZR_VECTOR_FUNCTION(s, Ln, kernel<FloatLog<FloatLnLow>>, kernel<FloatLog<FloatLnHigh>>,
                    kernel<FloatLog<FloatLnFast>>, 7.65f, 9.75f, 5.0f)
OZR_VECTOR_FUNCTION(d, Log10, kernel<DoubleLog<High<Log10>>>, kernel<DoubleLog<High<Log10>>>,
                    kernel<DoubleLog<Fast<Log10>>>, 18.89f, 18.89f, 11.5f)
OZR_VECTOR_FUNCTION(s, Log10, kernel<FloatLog<FloatLog10Low>>, kernel<FloatLog<FloatLog10High>>,
                    kernel<FloatLog<FloatLog10Fast>>, 7.69f, 9.86f, 5.4f)

}  // namespace ozr

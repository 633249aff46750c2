// Exact numbers from exact uniform ones, and what all distribution generators have in common.
#include <gtest/gtest.h>

#include <array>
#include <cerrno>
#include <cfenv>
#include <cmath>
#include <cstring>
#include <functional>
#include <string>
#include <tuple>

#include "ozr_vector_math.h"
#include "support/fed_stream.h"

namespace {

using test::Stream;
using Doubles = std::vector<double>;

/// A generator with its parameters fixed, and with others.
struct Generator {
  std::string name;
  size_t size;  // of a number
  std::function<int32_t(rsgStreamState*, int32_t n, void*r)> draw, draw_other;
  bool rounds = false;  // whether numbers that begin or end a call may differ in their last bits
};

template <class T, class... P>
Generator generator(const std::string& name,
                    int32_t (*entry)(int32_t, rsgStreamState*, int32_t, T*, P...),
                    std::type_identity_t<std::tuple<P...>> parameters,
                    std::type_identity_t<std::tuple<P...>> others, int32_t method = 0,
                    bool rounds = false) {
  const auto with = [=](const std::tuple<P...>& chosen) {
    return [=](rsgStreamState* stream, int32_t n, void* r) {
      return std::apply([&](P... p) { return entry(method, stream, n, static_cast<T*>(r), p...); },
                        chosen);
    };
  };
  return {name + ", method " + std::to_string(method), sizeof(T), with(parameters), with(others),
          rounds};
}

#define BOTH(NAME, ...)                                    \
  generator("double " #NAME, _rsgdRng##NAME, __VA_ARGS__), \
      generator("float " #NAME, _rsgsRng##NAME, __VA_ARGS__)
const Generator generators[] = {
    BOTH(Uniform, {-1, 2}, {0, 1}),
    BOTH(Gaussian, {1, 2}, {0, 1}),
    BOTH(Gaussian, {1, 2}, {0, 1}, 1, true),
    BOTH(Gaussian, {1, 2}, {0, 1}, 2),
    BOTH(Lognormal, {0, 1, 2, 3}, {0, 2, 0, 1}, 0, true),
    BOTH(Exponential, {1, 2}, {0, 1}),
    BOTH(Laplace, {1, 2}, {0, 1}),
    BOTH(Cauchy, {1, 2}, {0, 1}),
    BOTH(Gumbel, {1, 2}, {0, 1}),
    BOTH(Rayleigh, {1, 2}, {0, 1}),
    BOTH(Weibull, {3, 1, 2}, {2, 0, 1}),
    BOTH(Weibull, {2.5, 1, 2}, {2, 0, 1}),
    BOTH(Gamma, {3, 1, 2}, {2, 0, 1}),
    BOTH(Gamma, {0.8, 1, 2}, {2, 0, 1}),
    BOTH(Gamma, {0.4, 1, 2}, {0.8, 0, 1}),
    BOTH(Beta, {0.3, 0.4, 1, 2}, {2, 2, 0, 1}),
    BOTH(Beta, {0.01, 0.02, 1, 2}, {2, 2, 0, 1}),
    BOTH(Beta, {0.9, 0.9, 1, 2}, {2, 2, 0, 1}),
    BOTH(Beta, {2, 0.5, 1, 2}, {2, 2, 0, 1}),
    BOTH(Beta, {2, 3, 1, 2}, {1, 2, 0, 1}),
    generator("integers", _rsgiRngUniform, {-5, 5}, {0, 9}),
    generator("bits", _rsgiRngUniformBits32, {}, {}),
    generator("Bernoulli", _rsgiRngBernoulli, {0.3}, {0.4}),
    generator("geometric", _rsgiRngGeometric, {0.3}, {0.4}),
    // A set-up serves neither others of its kind, of which one parameter differs, nor another kind.
    generator("binomial", _rsgiRngBinomial, {50, 0.3}, {50, 0.4}),
    generator("binomial", _rsgiRngBinomial, {50, 0.3}, {40, 0.3}),
    generator("binomial", _rsgiRngBinomial, {500, 0.7}, {50, 0.7}),
    generator("hypergeometric", _rsgiRngHypergeometric, {100, 30, 40}, {90, 30, 40}),
    generator("hypergeometric", _rsgiRngHypergeometric, {100, 20, 30}, {100, 20, 40}),
    generator("hypergeometric", _rsgiRngHypergeometric, {1000, 300, 400}, {100, 30, 40}),
    // The table of probabilities reaches below 0.
    generator("hypergeometric", _rsgiRngHypergeometric, {3000, 998, 199}, {3000, 900, 199}),
    generator("negative binomial", _rsgiRngNegbinomial, {2.5, 0.2}, {3.5, 0.2}),
    generator("negative binomial", _rsgiRngNegbinomial, {500, 0.3}, {2.5, 0.2}),
    generator("negative binomial", _rsgiRngNegbinomial, {1.1, 0.003}, {1.1, 0.6}),
    generator("Poisson", _rsgiRngPoisson, {5}, {6}),
    generator("Poisson", _rsgiRngPoisson, {50}, {5}),
    generator("Poisson", _rsgiRngPoisson, {500.1}, {50}),
    generator("Poisson", _rsgiRngPoisson, {50}, {5}, 1),
};

TEST(Distributions, DontDependOnTheSplitIntoCalls) {
  for (const Generator& g : generators) {
    SCOPED_TRACE(g.name);
    Stream whole(RSG_MT19937, {1}), parts(RSG_MT19937, {1});
    std::vector<char> expected(3000 * g.size), got(3000 * g.size);
    ASSERT_EQ(g.draw(whole, 3000, expected.data()), 0);
    size_t done = 0;
    for (const int32_t n : {1, 7, 1023, 1960, 1, 1, 1, 1, 1, 1, 1, 1, 1}) {
      // Neither an empty request with other parameters nor copying, saving and loading disturb what
      // the stream keeps.
      char none;
      ASSERT_EQ(g.draw_other(parts, 0, &none), 0);
      ASSERT_EQ(g.draw(parts, n, got.data() + done * g.size), 0);
      done += n;
      parts = Stream::loaded(test::saved(parts.copy()));
    }
    if (!g.rounds) {
      EXPECT_EQ(expected, got);
    } else if (g.size == sizeof(double)) {
      for (int i = 0; i < 3000; ++i)
        ASSERT_NEAR(reinterpret_cast<double*>(got.data())[i],
                    reinterpret_cast<double*>(expected.data())[i], 1e-5);
    }
    uint32_t next[2] = {};
    _rsgiRngUniformBits32(0, whole, 1, next);
    _rsgiRngUniformBits32(0, parts, 1, next + 1);
    EXPECT_EQ(next[0], next[1]);
  }
}

TEST(Distributions, NegativeCountsWriteNothing) {
  for (const Generator& g : generators) {
    for (const int32_t n : {-1, INT32_MIN}) {
      const std::vector<char> before(64, 7);
      std::vector<char> r = before;
      EXPECT_EQ(g.draw(Stream(RSG_MT19937), n, r.data()), 0) << g.name;
      EXPECT_EQ(r, before) << g.name;
    }
  }
}

TEST(Distributions, LeaveTheThreadAsItWas) {
  static int errors_heard;
  errors_heard = 0;
  efnErrorCallBack* const callback = [](efnErrorContext*) { return ++errors_heard, 0; };
  _efnSetMode(EFN_LA | EFN_ERRMODE_DEFAULT | EFN_FLUSH_ON);
  _efnSetErrorCallBack(callback);
  const uint32_t mode = _efnGetMode();
  for (const Generator& g : generators) {
    SCOPED_TRACE(g.name);
    if (g.name.starts_with("bits")) continue;
    std::feclearexcept(FE_ALL_EXCEPT);
    // An exception would end the test.
    feenableexcept(FE_DIVBYZERO | FE_INVALID | FE_OVERFLOW | FE_UNDERFLOW);
    errno = 77;
    // Zeros reach every logarithm of a uniform number, be it drawn alone, in pairs or among others.
    const Doubles uniform = {0, 0.25, 0.5, 0, 0.6, 0.7, 0.3, 0.1, 0.8, 0.9};
    const auto draw_by = [&](int32_t count) {
      std::vector<char> r(100 * g.size);
      const Stream stream = test::fed_stream(uniform);
      for (int32_t i = 0; i < 100; i += count) EXPECT_EQ(g.draw(stream, count, &r[i * g.size]), 0);
      return r;
    };
    const auto r = draw_by(100), singles = draw_by(1), pairs = draw_by(2);
    fedisableexcept(FE_ALL_EXCEPT);
    EXPECT_TRUE(g.rounds || (singles == r && pairs == r));
    EXPECT_EQ(errno, 77);
    EXPECT_EQ(std::fetestexcept(FE_DIVBYZERO | FE_OVERFLOW | FE_INVALID), 0);
    EXPECT_EQ(_efnGetMode(), mode);
    EXPECT_EQ(_efnGetErrorCallBack(), callback);
  }
  EXPECT_EQ(errors_heard, 0);
  _efnSetErrorCallBack(nullptr);
  _efnSetMode(EFN_HA | EFN_ERRMODE_DEFAULT | EFN_FLUSH_OFF);
}

TEST(Distributions, KnownNumbers) {
  struct Case {
    std::string name;
    Doubles uniform;
    std::function<int32_t(rsgStreamState*, int32_t n, double* r)> draw;
    Doubles expected;  // drawn one by one
    size_t used;       // uniform numbers
  };
  const auto reals = [](auto entry, int32_t method, auto... p) {
    return [=](rsgStreamState* s, int32_t n, double* r) { return entry(method, s, n, r, p...); };
  };
  const auto integers = [](auto entry, auto... p) {
    return [=](rsgStreamState* s, int32_t n, double* r) {
      std::vector<int32_t> whole(n);
      const int32_t status = entry(0, s, n, whole.data(), p...);
      std::copy(whole.begin(), whole.end(), r);
      return status;
    };
  };
  const Case cases[] = {
      {"Gaussian 0", {0, .25}, reals(_rsgdRngGaussian, 0, 0., 1.), {38.586009690595922}, 2},
      {"Gaussian 1",
       {.5, .0625},
       reals(_rsgdRngGaussian, 1, 0., 1.),
       {0.4505753087172795, 1.0877850211757004},
       2},
      {"Gaussian 2", {0}, reals(_rsgdRngGaussian, 2, 0., 1.), {-8.2923610758135951}, 1},
      {"exponential",
       {.25, 0},
       reals(_rsgdRngExponential, 0, 0., 1.),
       {1.3862943611198906, 744.4400719213812},
       2},
      {"Weibull", {.25}, reals(_rsgdRngWeibull, 0, 2., 0., 1.), {1.1774100225154747}, 1},
      {"Rayleigh", {.25}, reals(_rsgdRngRayleigh, 0, 0., 1.), {1.1774100225154747}, 1},
      {"Gumbel", {.25}, reals(_rsgdRngGumbel, 0, 0., 1.), {0.32663425997828098}, 1},
      {"Laplace",
       {.25, .5, .25, .6},
       reals(_rsgdRngLaplace, 0, 0., 1.),
       {1.3862943611198906, -1.3862943611198906},
       4},
      {"gamma 2",
       {.5, .3, .0625, .6},
       reals(_rsgdRngGamma, 0, 2., 0., 1.),
       {2.3186538952078089, 3.5023432576571294},
       4},
      {"gamma .5", {.25, .5}, reals(_rsgdRngGamma, 0, .5, 0., 1.), {.0625}, 2},
      {"gamma .8", {.1, .9, .5, .5}, reals(_rsgdRngGamma, 0, .8, 0., 1.), {.632458197972176}, 4},
      {"beta", {.9, .9, .5, .5}, reals(_rsgdRngBeta, 0, 2., 3., 0., 1.), {.4}, 4},
      // Rounding can deliver the upper end itself.
      {"integers", {.1, .2, .99, 1}, integers(_rsgiRngUniform, -3, 2), {-3, -2, 1, 1}, 4},
      {"an empty interval", {.5}, integers(_rsgiRngUniform, 3, 3), {3}, 1},
      {"Bernoulli", {.2, .3, .4, 1}, integers(_rsgiRngBernoulli, .35), {1, 1, 0, 0}, 4},
      {"sure Bernoulli", {0, 1}, integers(_rsgiRngBernoulli, 1.), {1, 1}, 2},
      {"geometric", {.6, .5, .49, 0}, integers(_rsgiRngGeometric, .5), {0, 1, 1, 149}, 4},
      {"binomial", {.6496, .6497, 1 - 0x1p-53}, integers(_rsgiRngBinomial, 10, .3), {3, 4, 10}, 3},
      {"turned binomial", {.6496, .6497}, integers(_rsgiRngBinomial, 10, .7), {7, 6}, 2},
      {"many trials", {1 - 1e-9}, integers(_rsgiRngBinomial, 2000000000, 5.75e-9), {37}, 1},
      {"no trials", {.5}, integers(_rsgiRngBinomial, 0, 0.), {0}, 1},
      {"no probability", {.5}, integers(_rsgiRngBinomial, 100, NAN), {INT32_MIN}, 2},
      {"no success", {1}, integers(_rsgiRngBinomial, 100, 0.), {0}, 1},
      {"hypergeometric",
       {.0510, .0511, 1},
       integers(_rsgiRngHypergeometric, 20, 5, 8),
       {0, 1, 5},
       3},
      {"all marked", {.5}, integers(_rsgiRngHypergeometric, 20, 5, 20), {5}, 0},
      {"Poisson", {.4231, .4232}, integers(_rsgiRngPoisson, 3.), {2, 3}, 2},
      {"Poisson", {.5}, integers(_rsgiRngPoisson, 0.), {0}, 1},
      {"negative binomial", {.1011, .1012}, integers(_rsgiRngNegbinomial, 2.5, .4), {0, 1}, 2},
      {"beyond all integers", {.999}, integers(_rsgiRngNegbinomial, 1e-3, 1e-12), {INT32_MAX}, 1},
      // Far out, where u = 1 - (1 - p)^(k + 1).
      {"long tail, negative binomial",
       {.5, .999, .00006, 1 - 0x1p-53},
       integers(_rsgiRngNegbinomial, 1., 1e-6),
       {693146, 6907751, 60, 37429929},
       4},
      // A zero where the tails take a logarithm gives nothing, the next pair a common number.
      {"zero, Poisson", {.953, 0, .3, .5}, integers(_rsgiRngPoisson, 30.), {31}, 4},
      {"zero, hypergeometric",
       {.953, 0, .3, .5},
       integers(_rsgiRngHypergeometric, 400000, 15000, 100000),
       {3725},
       4},
      {"zero, negative binomial",
       {.956, 0, .3, .5},
       integers(_rsgiRngNegbinomial, 500, .3),
       {1158},
       4},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const Stream stream = test::fed_stream(c.uniform);
    for (const double expected : c.expected) {
      double r = -1;
      EXPECT_EQ(c.draw(stream, 1, &r), 0);
      EXPECT_NEAR(r, expected, 1e-7 * std::fabs(expected));
    }
    EXPECT_EQ(test::fed_count, c.used);
  }
}

/// A failure leaves the numbers accepted so far, and what was rejected last doesn't follow them.
TEST(Distributions, LeaveTheRestWhenDrawsFail) {
  const struct {
    Generator distribution;
    int32_t accepted;
  } cases[] = {
      {generator("Poisson", _rsgiRngPoisson, {30}, {30}), 31},
      {generator("hypergeometric", _rsgiRngHypergeometric, {400000, 15000, 100000}, {1, 1, 1}),
       3725},
      {generator("negative binomial", _rsgiRngNegbinomial, {500, .3}, {1, .3}), 1158},
  };
  for (const auto& [distribution, accepted] : cases) {
    const Stream stream = test::fed_stream({.3, .5, .956, 0});
    test::fed_most = 4;
    std::vector<int32_t> r(3, -7);
    EXPECT_EQ(distribution.draw(stream, 2, r.data()), -1) << distribution.name;
    EXPECT_EQ(r, (std::vector{accepted, -7, -7})) << distribution.name;
  }
}

/// Single numbers far into a sequence, where a test against the probabilities was close.
TEST(Distributions, CloseDecisions) {
  const struct {
    double a, p;
    int32_t place, number;
  } cases[] = {{500, 0.01, 2995, 53935}, {500, 0.5, 27400, 603}, {50, 0.1, 62272, 452}};
  for (const auto& [a, p, place, number] : cases) {
    std::vector<int32_t> r(place + 1);
    EXPECT_EQ(_rsgiRngNegbinomial(0, Stream(RSG_MT19937, {11}), place + 1, r.data(), a, p), 0);
    EXPECT_EQ(r[place], number) << "negative binomial " << a << " " << p;
  }
}

/// Single numbers of changing parameters come without a set-up. A call for no numbers makes one.
TEST(Distributions, DontDependOnSetUps) {
  std::vector<Generator> all(std::begin(generators), std::end(generators));
  // Nobody checks parameters. These have no probability of 0, or one that no sum grows from.
  all.push_back(generator("binomial", _rsgiRngBinomial, {-50, 0.3}, {-1, -28}));
  all.push_back(generator("negative binomial", _rsgiRngNegbinomial, {-20, 1e30}, {5, 0.5}));
  for (const Generator& g : all) {
    const Stream unprepared(RSG_MT19937, {7}), prepared(RSG_MT19937, {7});
    for (int i = 0; i < 10000; ++i) {
      const auto& draw = i % 2 == 0 ? g.draw : g.draw_other;
      int64_t got = 0, expected = 0;
      ASSERT_EQ(draw(unprepared, 1, &got), 0);
      ASSERT_EQ(draw(prepared, 0, &expected), 0);
      ASSERT_EQ(draw(prepared, 1, &expected), 0);
      ASSERT_EQ(got, expected) << g.name << " " << i;
    }
  }
  // Parameters that round alike share the set-up of those that came first, until others come.
  const Stream unprepared(RSG_MT19937, {7}), prepared(RSG_MT19937, {7});
  for (int i = 0; i < 4000; ++i) {
    const double p = std::array{.3, .6, .3 + 2e-8, .3}[i % 4];
    int32_t got, expected;
    ASSERT_EQ(_rsgiRngBinomial(0, unprepared, 1, &got, 100000000, p), 0);
    ASSERT_EQ(_rsgiRngBinomial(0, prepared, 0, &expected, 100000000, p), 0);
    ASSERT_EQ(_rsgiRngBinomial(0, prepared, 1, &expected, 100000000, p), 0);
    ASSERT_EQ(got, expected) << i;
  }
  // But not where the probabilities of a failure differ.
  int32_t got[100], expected[100];
  const Stream used(RSG_MT19937, {7});
  ASSERT_EQ(_rsgiRngBinomial(0, used, 0, got, 2000000000, 1 - 3.1e-8), 0);
  ASSERT_EQ(_rsgiRngBinomial(0, used, 100, got, 2000000000, 1 - 8.5e-8), 0);
  ASSERT_EQ(_rsgiRngBinomial(0, Stream(RSG_MT19937, {7}), 100, expected, 2000000000, 1 - 8.5e-8),
            0);
  EXPECT_EQ(std::memcmp(got, expected, sizeof got), 0);
  // Next to sums of probabilities a table decides after all.
  const Stream stream = test::fed_stream({.5, .75 - 1e-9, .5, .75, .5, .75 + 1e-9, .5, 1});
  for (const int32_t expected : {0, 1, 1, 1}) {
    int32_t r;
    EXPECT_EQ(_rsgiRngBinomial(0, stream, 1, &r, 3, .125), 0);
    EXPECT_EQ(_rsgiRngBinomial(0, stream, 1, &r, 1, .25), 0);
    EXPECT_EQ(r, expected);
  }
}

/// What saved streams hold: the logarithm of factorials that add up to l, where l counts as a
/// float.
TEST(Distributions, HypergeometricSetUpRoundsThePopulation) {
  const Stream stream(RSG_MT19937);
  const int32_t l = 2000000011, s = 1000000, m = 900000001, mode = 450000;
  int32_t r;
  ASSERT_EQ(_rsgiRngHypergeometric(0, stream, 1, &r, l, s, m), 0);
  double stored, expected = double(l) - float(l);
  std::memcpy(&stored, static_cast<char*>(__rsgSearchChunk(stream, 6)) + 80, sizeof stored);
  for (const double j : {mode, m - mode, s - mode, l - m - s + mode})
    expected += std::lgamma(j + 1);
  EXPECT_NEAR(stored, expected, 0.01);
}

TEST(Distributions, RefuseUnknownMethodsAndNaNs) {
  const Stream stream = test::fed_stream({0.5});
  double r = -1;
  int32_t whole = -1;
  EXPECT_EQ(_rsgdRngGaussian(3, stream, 1, &r, 0, 1), -3);
  EXPECT_EQ(_rsgdRngGaussian(RSG_METHOD_CLAMP, stream, 1, &r, 0, 1), -3);
  EXPECT_EQ(_rsgiRngPoisson(2, stream, 1, &whole, 5), -3);
  EXPECT_EQ(_rsgiRngPoisson(0, stream, 1, &whole, NAN), -3);
  EXPECT_EQ(_rsgiRngNegbinomial(0, stream, 1, &whole, NAN, 0.5), -3);
  // No integer reaches such a mean.
  EXPECT_EQ(_rsgiRngPoisson(0, stream, 1, &whole, 0x1p31), -3);
  EXPECT_EQ(_rsgiRngNegbinomial(0, stream, 1, &whole, 0x1p31, 0.5), -3);
  EXPECT_EQ(r, -1);
  EXPECT_EQ(whole, -1);
  EXPECT_EQ(test::fed_count, 0u);
}

TEST(Distributions, GiveUpWhereNothingIsAccepted) {
  const Stream stream(RSG_MT19937);
  double r[100];
  EXPECT_EQ(_rsgdRngGamma(0, stream, 100, r, NAN, 0, 1), -3);
  // A damaged stream can repeat numbers that are always rejected.
  EXPECT_EQ(_rsgdRngGamma(0, test::fed_stream({1e-10, 0.5, 0.625, 0.5}), 100, r, 1.01, 0, 1), -3);
  EXPECT_EQ(_rsgdRngBeta(0, stream, 100, r, 1e-300, 1e-300, 0, 1), -3);
  // More than the whole population.
  int32_t marked[100];
  EXPECT_EQ(_rsgiRngHypergeometric(0, stream, 100, marked, -2100628867, 2147483607, 5), -3);
  EXPECT_EQ(_rsgiRngHypergeometric(0, stream, 100, marked, 10, 5, 11), -3);
}

TEST(Distributions, WordsOfRandomBits) {
  std::vector<uint32_t> raw(40), words(10), parts(10);
  std::vector<uint64_t> long_words(5);
  for (const int32_t id : {RSG_MT19937, RSG_MCG59, RSG_SFMT19937}) {
    SCOPED_TRACE(id);
    ASSERT_EQ(_rsgiRngUniformBits(0, Stream(id, {7}), 10, raw.data()), 0);
    ASSERT_EQ(_rsgiRngUniformBits32(0, Stream(id, {7}), 10, words.data()), 0);
    for (int i = 0; i < 10; ++i) {
      // The words of 59 bits give their upper ones.
      const uint64_t top = (raw[2 * i] | uint64_t{raw[2 * i + 1]} << 32) >> 27;
      EXPECT_EQ(words[i], id == RSG_MCG59 ? top : raw[i]);
    }
    const Stream stream(id, {7}), long_stream(id, {7});
    int32_t done = 0, long_done = 0;
    for (const int32_t n : {1, 1, 0, 5, 3})
      done += _rsgiRngUniformBits32(0, stream, n, &parts[done]) == 0 ? n : 100;
    for (const int32_t n : {3, 1, 1})
      long_done += _rsgiRngUniformBits64(0, long_stream, n, &long_words[long_done]) == 0 ? n : 100;
    EXPECT_EQ(parts, words);
    EXPECT_EQ(std::memcmp(long_words.data(), words.data(), 40), 0);
  }
  constexpr int32_t others[] = {0,      RSG_MCG31M1, RSG_R250, RSG_MRG32K3A,
                                RSG_WH, RSG_SOBOL,   277,      278};
  for (const int32_t id : others) {
    EXPECT_EQ(_rsgiRngUniformBits32(0, Stream(id), 10, words.data()), -1014);
    EXPECT_EQ(_rsgiRngUniformBits64(0, Stream(id), 5, long_words.data()), -1014);
  }
}

TEST(Distributions, ClampUniformNumbers) {
  const Stream stream = test::fed_stream({-0.5, 0.5, 1.5, NAN});
  double r[4];
  EXPECT_EQ(_rsgdRngUniform(RSG_METHOD_CLAMP, stream, 4, r, 2, 4), 0);
  EXPECT_EQ(r[0], 2);
  EXPECT_EQ(r[1], 3);
  EXPECT_EQ(r[2], 4);
  EXPECT_TRUE(std::isnan(r[3]));
}

/// x = mean + L z for the standard numbers z of an equal stream.
template <class Real, class Standard, class Vectors>
void check_vectors(Standard standard, Vectors vectors) {
  for (const int32_t d : {1, 2, 10, 11}) {
    std::vector<Real> factor(d * d), packed, diagonal(d), mean(d);
    for (int32_t j = 0; j < d; ++j) {
      mean[j] = j;
      for (int32_t k = 0; k <= j; ++k) factor[j * d + k] = Real(1) / (j + 2 * k + 1);
      for (int32_t k = j + 1; k < d; ++k) factor[j * d + k] = NAN;  // never read
      diagonal[j] = factor[j * d + j];
    }
    for (int32_t k = 0; k < d; ++k)
      for (int32_t j = k; j < d; ++j) packed.push_back(factor[j * d + k]);
    const Real* factors[] = {factor.data(), packed.data(), diagonal.data()};
    for (int32_t storage = 0; storage < 3; ++storage) {
      const int32_t n = 50;
      std::vector<Real> z(n * d), x(n * d);
      ASSERT_EQ(standard(2, Stream(RSG_MT19937), n * d, z.data(), 0, 1), 0);
      const Stream stream(RSG_MT19937);  // gives the first ones one by one
      for (int32_t i = 0, count = 1; i < n; i += count) {
        if (i == 20) count = n - i;
        ASSERT_EQ(vectors(2, stream, count, &x[i * d], d, storage, mean.data(), factors[storage]),
                  0);
      }
      for (int32_t i = 0; i < n; ++i) {
        for (int32_t j = 0; j < d; ++j) {
          double sum = mean[j];
          for (int32_t k = storage == 2 ? j : 0; k <= j; ++k)
            sum += double(factor[j * d + k]) * z[i * d + k];
          ASSERT_NEAR(x[i * d + j], sum, 1e-5) << d << " dimensions, storage " << storage;
        }
      }
    }
  }
}

TEST(Distributions, VectorsHaveTheirCovariance) {
  check_vectors<double>(_rsgdRngGaussian, _rsgdRngGaussianMV);
  check_vectors<float>(_rsgsRngGaussian, _rsgsRngGaussianMV);
}

}  // namespace

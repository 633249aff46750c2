// Whether the numbers have their distributions, with fixed seeds: at least one set of parameters
// for each way that a generator takes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>

#include "support/random_stream.h"

namespace {

using test::Stream;

// ---- Distribution functions ----

/// The regularised incomplete gamma function P(a, x).
double gamma_share(double a, double x) {
  if (x <= 0) return 0;
  // For a = 1000 the power and the gamma function overflow a double, so their logarithms are
  // combined first.
  const double front = std::exp(a * std::log(x) - x - std::lgamma(a + 1));
  // Below a + 1 each factor x / k is less than 1 and the terms shrink steadily. For a = x = 1 they
  // sum to 1 + 1/2 + 1/6 + ... = 1.718, and front = 0.368 makes that 0.632, which is 1 - 1/e. From
  // a + 1 on, a continued fraction gives the share above x instead.
  if (x < a + 1) {
    double term = 1, sum = 1;
    for (double k = a + 1; term > 1e-16 * sum; ++k) sum += term *= x / k;
    return front * sum;
  }
  double fraction = 0;  // evaluated from its far end
  for (int i = 500; i > 0; --i) fraction = i * (a - i) / (x + 2 * i + 1 - a + fraction);
  return 1 - front * a / (x + 1 - a + fraction);
}

/// The regularised incomplete beta function.
double beta_share(double p, double q, double x) {
  if (x <= 0 || x >= 1) return x > 0;
  // The fraction converges quickly only up to this bound, so larger x are mirrored. The mirrored
  // call doesn't mirror again: for p = 4, q = 0.7 and x = 0.9 the bound is 0.75, and then 0.1 is
  // compared with 0.25.
  if (x > (p + 1) / (p + q + 2)) return 1 - beta_share(q, p, 1 - x);
  double fraction = 0;
  for (int m = 200; m > 0; --m) {
    // Each round takes in two coefficients, the even one and then the odd one before it, from the
    // far end inwards.
    fraction = m * (q - m) * x / ((p + 2 * m - 1) * (p + 2 * m)) / (1 + fraction);
    fraction =
        -(p + m - 1) * (p + q + m - 1) * x / ((p + 2 * m - 2) * (p + 2 * m - 1)) / (1 + fraction);
  }
  const double front = std::lgamma(p + q) - std::lgamma(p) - std::lgamma(q);
  return std::exp(front + p * std::log(x) + q * std::log1p(-x)) / p / (1 + fraction);
}

// erfc keeps its relative precision far below 0, where 1 + erf would cancel.
double normal_share(double x) { return 0.5 * std::erfc(-x / std::sqrt(2.0)); }

// Logarithm of the binomial coefficient, finite even where the coefficient itself is too large for
// a double. The gamma function lets n be fractional, as negative_binomial needs.
double ln_choices(double n, double k) {
  return std::lgamma(n + 1) - std::lgamma(k + 1) - std::lgamma(n - k + 1);
}

/// A name with its parameters.
template <class... P>
std::string described(std::string name, P... parameters) {
  ((name += ", " + std::to_string(parameters)), ...);
  return name;
}

// ---- Continuous distributions ----

struct Continuous {
  std::string name;
  std::function<int32_t(rsgStreamState*, int32_t, double*)> draw_doubles;
  std::function<int32_t(rsgStreamState*, int32_t, float*)> draw_floats;
  std::function<double(double)> share;  // of the numbers up to x
};

// Binds method and parameters to the double and the float entry, so that one share judges both.
// The parameters don't reach share: the caller must pass one that fits them. The lambdas hold
// copies, as they outlive this call.
template <class Double, class Float, class Share, class... P>
Continuous continuous(const char* name, Double doubles, Float floats, int32_t method, Share share,
                      P... p) {
  return {described(name, method, p...),
          [=](auto stream, int32_t n, double* r) { return doubles(method, stream, n, r, p...); },
          [=](auto stream, int32_t n, float* r) { return floats(method, stream, n, r, p...); },
          share};
}
// Fills the first three parameters of continuous(): ENTRIES(Gamma) becomes "Gamma", _rsgdRngGamma,
// _rsgsRngGamma.
#define ENTRIES(NAME) #NAME, _rsgdRng##NAME, _rsgsRng##NAME

/// The distance of Kolmogorov and Smirnov, scaled by the root of the count.
template <class Real, class Draw>
double distance(const Draw& draw, const std::function<double(double)>& share) {
  constexpr int32_t n = 100000;
  std::vector<Real> r(n);
  EXPECT_EQ(draw(Stream(RSG_MT19937, {1}), n, r.data()), 0);
  std::sort(r.begin(), r.end());
  double largest = 0;
  // Both f and i / n only rise, so a skipped gap exceeds the visited ones by at most 10 / n, which
  // is 0.03 after scaling.
  for (int32_t i = 0; i < n; i += 10) {  // in between it can't grow by much
    const double f = share(r[i]);
    // At r[i] the share found jumps from i / n to (i + 1) / n, so the gap is measured on both
    // sides of the step.
    largest = std::max({largest, f - double(i) / n, double(i + 1) / n - f});
  }
  return largest * std::sqrt(n);
}

TEST(DistributionFits, Continuous) {
  // Displacement 1 and scale 2 throughout; t is what they are applied to.
  const auto standard = [](auto share) { return [=](double x) { return share((x - 1) / 2); }; };
  const auto normal = standard(normal_share);
  // The last two numbers of a case are displacement and scale; the bounds 1 and 3 of Uniform come
  // to the same, as (x - 1) / 2 then runs from 0 to 1. What stands before them, as 3 and 0.5 for
  // Lognormal, is written into the share a second time, and both places must change together.
  std::vector<Continuous> cases = {
      continuous(ENTRIES(Uniform), 0, standard([](double t) { return t; }), 1, 3),
      continuous(ENTRIES(Gaussian), 0, normal, 1, 2),
      continuous(ENTRIES(Gaussian), 1, normal, 1, 2),
      continuous(ENTRIES(Gaussian), 2, normal, 1, 2),
      continuous(ENTRIES(Lognormal), 0,
                 standard([](double t) { return normal_share((std::log(t) - 3) / 0.5); }), 3, 0.5,
                 1, 2),
      continuous(ENTRIES(Exponential), 0, standard([](double t) { return 1 - std::exp(-t); }), 1,
                 2),
      continuous(ENTRIES(Laplace), 0,
                 standard([](double t) { return t < 0 ? std::exp(t) / 2 : 1 - std::exp(-t) / 2; }),
                 1, 2),
      continuous(ENTRIES(Cauchy), 0, standard([](double t) { return 0.5 + std::atan(t) / M_PI; }),
                 1, 2),
      continuous(ENTRIES(Gumbel), 0, standard([](double t) { return 1 - std::exp(-std::exp(t)); }),
                 1, 2),
      continuous(ENTRIES(Rayleigh), 0, standard([](double t) { return 1 - std::exp(-t * t); }), 1,
                 2),
      continuous(ENTRIES(Weibull), 0, standard([](double t) { return 1 - std::exp(-t * t * t); }),
                 3, 1, 2),
  };
  // What was prepared for 0.99 would spoil 0.61, and that for {0.5, 4} would spoil {4, 0.7}.
  for (const double alpha : {0.3, 0.59, 0.99, 0.61, 1.0, 1.01, 4.0, 1000.0}) {
    const auto share = [=](double x) { return gamma_share(alpha, x); };
    cases.push_back(continuous(ENTRIES(Gamma), 0, share, alpha, 0, 1));
  }
  const double shapes[][2] = {{0.5, 0.4}, {0.9, 0.8}, {0.5, 4},   {4, 0.7},   {2, 3},   {30, 20},
                              {1, 3},     {3, 1},     {1e4, 1e6}, {0.5, 1e7}, {1, 1e9}, {2, 1e11}};
  for (const auto [p, q] : shapes) {
    const auto share = [p = p, q = q](double x) { return beta_share(p, q, x); };
    cases.push_back(continuous(ENTRIES(Beta), 0, share, p, q, 0, 1));
  }
  // One distance in a thousand lies above 1.95.
  for (const Continuous& c : cases) {
    EXPECT_LT(distance<double>(c.draw_doubles, c.share), 1.95) << c.name;
    EXPECT_LT(distance<float>(c.draw_floats, c.share), 1.95) << c.name << ", single precision";
  }
}

// beta_share can't judge these shapes: the logarithms of its gamma functions reach 1.3e16, where
// doubles lie 2 apart. Mean and variance are compared instead, with p / (p + q) = 0.25 and 0.25 *
// 0.75 / (p + q). For 100000 numbers their standard errors are about 0.003 and 0.0045, well within
// the tolerances.
TEST(DistributionFits, BetaOfTwoHugeShapes) {
  constexpr int32_t n = 100000;
  constexpr double p = 1e14, q = 3e14;
  std::vector<double> r(n);
  ASSERT_EQ(_rsgdRngBeta(0, Stream(RSG_MT19937, {1}), n, r.data(), p, q, 0, 1), 0);
  double sum = 0, squares = 0;
  for (const double x : r) {
    const double deviation = (x - 0.25) / std::sqrt(0.25 * 0.75 / (p + q));
    sum += deviation;
    squares += deviation * deviation;
  }
  EXPECT_NEAR(sum / n, 0, 0.01);
  EXPECT_NEAR(squares / n, 1, 0.02);
}

// ---- Discrete distributions ----

struct Discrete {
  std::string name;
  std::function<int32_t(rsgStreamState*, int32_t, int32_t*)> draw;
  std::function<double(double)> ln_probability;
};

template <class Entry, class Probability, class... P>
Discrete discrete(const char* name, Entry entry, Probability ln_probability, P... p) {
  return {described(name, p...),
          [=](auto stream, int32_t n, int32_t* r) { return entry(0, stream, n, r, p...); },
          ln_probability};
}

Discrete binomial(int32_t trials, double p) {
  const auto probability = [=](double k) {
    return ln_choices(trials, k) + k * std::log(p) + (trials - k) * std::log1p(-p);
  };
  return discrete("binomial", _rsgiRngBinomial, probability, trials, p);
}

// Of l things m are marked and s are drawn; k is how many marked ones are among those drawn.
Discrete hypergeometric(int32_t l, int32_t s, int32_t m) {
  const auto probability = [=](double k) {
    return ln_choices(m, k) + ln_choices(l - m, s - k) - ln_choices(l, s);
  };
  return discrete("hypergeometric", _rsgiRngHypergeometric, probability, l, s, m);
}

Discrete poisson(double mean) {
  const auto probability = [=](double k) { return k * std::log(mean) - mean - std::lgamma(k + 1); };
  return discrete("Poisson", _rsgiRngPoisson, probability, mean);
}

// The number of failures before success number a. As a may be fractional, the coefficient is in
// effect gamma(a + k) / (k! gamma(a)).
Discrete negative_binomial(double a, double p) {
  const auto probability = [=](double k) {
    return ln_choices(a + k - 1, k) + a * std::log(p) + k * std::log1p(-p);
  };
  return discrete("negative binomial", _rsgiRngNegbinomial, probability, a, p);
}

/// How many standard deviations chi-square lies above its mean.
double surplus_of_chi_square(const Discrete& c) {
  constexpr int32_t n = 300000;
  std::vector<int32_t> r(n);
  EXPECT_EQ(c.draw(Stream(RSG_MT19937, {1}), n, r.data()), 0);
  const auto [low, high] = std::minmax_element(r.begin(), r.end());
  std::vector<int32_t> count(*high - *low + 1);
  for (const int32_t x : r) ++count[x - *low];

  double chi_square = 0, expected = 0, found = 0, all = 0;
  int32_t classes = 0;
  for (int32_t k = *low; k <= *high; ++k) {
    expected += n * std::exp(c.ln_probability(k));
    found += count[k - *low];
    // Neighbouring values are merged until a class expects at least 100 numbers, since chi-square
    // is unreliable for small classes. A remainder below 100 at the upper end is dropped.
    if (expected < 100) continue;
    chi_square += (found - expected) * (found - expected) / expected;
    ++classes;
    all += expected;
    expected = found = 0;
  }
  // The classes must cover nearly the whole distribution: the dropped remainder is below 100 /
  // 300000 = 0.0003. Numbers that miss part of the range, or probabilities that don't add up to 1,
  // fail here.
  EXPECT_NEAR(all / n, 1, 1e-3) << c.name;
  // Chi-square has about the mean classes and the variance 2 * classes: 70 from 50 classes gives
  // (70 - 50) / 10 = 2.
  return (chi_square - classes) / std::sqrt(2.0 * classes);
}

TEST(DistributionFits, Discrete) {
  // The probability of "uniform" ignores its argument, so a drawn 7 would go unnoticed there; the
  // eighth value would raise the expected total to 8 / 7 of n, which the check of the total
  // catches. The small hypergeometric cases are reflections of one another: 60 = 90 - 30 and 50 =
  // 90 - 40.
  std::vector<Discrete> cases = {
      discrete(
          "uniform", _rsgiRngUniform, [](double) { return -std::log(7); }, 0, 7),
      discrete(
          "Bernoulli", _rsgiRngBernoulli, [](double k) { return std::log(k == 1 ? 0.3 : 0.7); },
          0.3),
      discrete(
          "geometric", _rsgiRngGeometric,
          [](double k) { return std::log(0.1) + k * std::log(0.9); }, 0.1),
      binomial(10, 0.3),
      binomial(10, 0.7),
      binomial(2000, 0.3),
      binomial(2000, 0.7),
      binomial(1000000, 0.5),
      binomial(20000000, 1e-5),
      hypergeometric(90, 30, 40),
      hypergeometric(90, 60, 40),
      hypergeometric(90, 30, 50),
      hypergeometric(90, 60, 50),
      hypergeometric(1000, 300, 400),
      hypergeometric(60000, 20000, 30000),
      hypergeometric(1 << 30, 1 << 20, 1 << 25),
      negative_binomial(2.5, 0.4),
      negative_binomial(0.5, 0.002),
      negative_binomial(1.2, 0.003),
      negative_binomial(500, 0.3),
      negative_binomial(3.5, 0.01),
      negative_binomial(2.05, 0.01),
      negative_binomial(1.1, 0.0005),
      negative_binomial(1e6, 0.5),
  };
  for (const double mean : {0.5, 3.0, 26.9, 27.0, 90.0, 150.0, 65000.0, 70000.0})
    cases.push_back(poisson(mean));
  for (const Discrete& c : cases) EXPECT_LT(surplus_of_chi_square(c), 4) << c.name;
}

/// Means far above the resolution of floats must neither narrow nor widen the distribution, nor
/// leave out numbers.
TEST(DistributionFits, VarianceOfLargeNumbers) {
  struct Case {
    Discrete distribution;
    double mean, variance;
  };
  const Case cases[] = {
      {poisson(1e8), 1e8, 1e8},
      {negative_binomial(1e8, 0.5), 1e8, 2e8},
      {binomial(1 << 30, 0.25), 0x1p28, 0x1p28 * 0.75},
      {hypergeometric(1 << 30, 1 << 29, 1 << 29), 0x1p28, 0x1p26},
  };
  for (const Case& c : cases) {
    constexpr int32_t n = 1000000;
    std::vector<int32_t> r(n);
    EXPECT_EQ(c.distribution.draw(Stream(RSG_MT19937, {3}), n, r.data()), 0);
    double sum = 0, squares = 0, odd = 0;
    for (const int32_t x : r) {
      // Near 1e8 floats lie 8 apart, so numbers rounded to float on their way would all be even.
      // The share of odd ones shows this where mean and variance hardly would.
      odd += x % 2;
      sum += x - c.mean;
      squares += (x - c.mean) * (x - c.mean);
    }
    EXPECT_NEAR(sum / n / std::sqrt(c.variance), 0, 0.004) << c.distribution.name;
    EXPECT_NEAR(squares / n / c.variance, 1, 0.005) << c.distribution.name;
    EXPECT_NEAR(odd / n, 0.5, 0.002) << c.distribution.name;
  }
}

/// Numbers made from normal ones nearly always are the quantiles that belong to these.
TEST(DistributionFits, PoissonFromNormal) {
  constexpr int32_t n = 20000;
  std::vector<float> z(n);
  // The draws below start from equal streams, so r[i] is compared with the normal number z[i] that
  // it should be made from.
  _rsgsRngGaussian(2, Stream(RSG_MT19937), n, z.data(), 0, 1);
  std::vector<int32_t> r(n);
  const auto share_of_errors = [&](double mean) {
    int32_t wrong = 0;
    for (int32_t i = 0; i < n; ++i) {
      // The probability of up to k is 1 - gamma_share(k + 1, mean).
      const double share = normal_share(-z[i]);
      // r[i] is right when share lies between the probabilities of more than r[i] and of at least
      // r[i]. For mean 3 and z = 0, share is 0.5: 3 fits, with 0.353 and 0.577; 2 is too low, as
      // 0.577 > 0.5, and 4 too high, as 0.353 < 0.5. The margin of 1e-6 allows for the rounding of
      // z to float.
      const bool too_low = gamma_share(r[i] + 1.0, mean) > share + 1e-6;
      const bool too_high = r[i] > 0 && gamma_share(r[i], mean) < share - 1e-6;
      wrong += too_low || too_high;
    }
    return double(wrong) / n;
  };
  for (const double mean : {3.0, 10.0, 50.0, 150.0}) {
    EXPECT_EQ(_rsgiRngPoisson(1, Stream(RSG_MT19937), n, r.data(), mean), 0);
    EXPECT_LT(share_of_errors(mean), 0.01) << mean;
  }
  // The means double from row to row, from about 0.08 to about 5000.
  for (int row = 0; row < 17; ++row) {
    const double mean = std::exp2(row - 3.7);
    EXPECT_EQ(_rsgiRngPoissonV(0, Stream(RSG_MT19937), n, r.data(), std::vector(n, mean).data()),
              0);
    EXPECT_LT(share_of_errors(mean), 0.01) << mean;
  }
}

TEST(DistributionFits, PoissonWithAMeanOfEach) {
  constexpr int32_t n = 300000;
  const double means[] = {0.03, 40, 0.0625, 1e5, 0};
  std::vector<double> all(n);
  // Neighbours get very different means, so a number made with the mean of another place shifts
  // the averages.
  for (int32_t i = 0; i < n; ++i) all[i] = means[i % 5];
  std::vector<int32_t> r(n);
  EXPECT_EQ(_rsgiRngPoissonV(0, Stream(RSG_MT19937), n, r.data(), all.data()), 0);
  double sum[5] = {};
  for (int32_t i = 0; i < n; ++i) sum[i % 5] += r[i];
  // Each mean has 60000 numbers, and four standard errors are allowed: 0.1 for the mean 40. For
  // the mean 0 the tolerance is 0 too, so the sum must be exactly 0.
  for (int k = 0; k < 5; ++k)
    EXPECT_NEAR(sum[k] / (n / 5), means[k], 4 * std::sqrt(means[k] / (n / 5))) << means[k];
}

}  // namespace

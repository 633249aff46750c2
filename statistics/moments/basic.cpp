// Moments, sums, variances, covariances and correlations.
//
// A call gathers the running moments of all observations seen so far: those of earlier calls, read
// back from the results that they left, and those of the new observations. Every result is then a
// formula of these moments. Conversion starts from sums that the caller holds and adds nothing.
//
// With W = sum w, W2 = sum w^2, the mean m = (sum w x)/W and the central sums Mk = sum w (x - m)^k,
//   variance s^2 = M2/(W - W2/W), central moments M3/W and M4/W,
//   skewness M3/W / s^3, kurtosis M4/W / s^4 - 3, variation s/m.
#include <array>
#include <cmath>
#include <limits>

#include "frame/scratch.h"
#include "statistics/moments/accumulate.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

/// What can be asked for, as bits; a missing result is reported for the lowest first.
namespace item {
enum Bit : uint32_t {
  mean = 1 << 0,
  raw_2 = 1 << 1,
  raw_3 = 1 << 2,
  raw_4 = 1 << 3,
  central_2 = 1 << 4,
  central_3 = 1 << 5,
  central_4 = 1 << 6,
  cov = 1 << 7,
  cor = 1 << 8,
  kurtosis = 1 << 9,
  skewness = 1 << 10,
  variation = 1 << 11,
  sum = 1 << 12,
  raw_sum_2 = 1 << 13,
  raw_sum_3 = 1 << 14,
  raw_sum_4 = 1 << 15,
  central_sum_2 = 1 << 16,
  central_sum_3 = 1 << 17,
  central_sum_4 = 1 << 18,
  cross_product = 1 << 19
};
constexpr int count = 20;
constexpr int place(Bit bit) { return __builtin_ctz(bit); }
constexpr uint32_t raws_to_2 = mean | raw_2, raws_to_3 = raws_to_2 | raw_3,
                   raws_to_4 = raws_to_3 | raw_4;
constexpr uint32_t sums = sum | raw_sum_2 | raw_sum_3 | raw_sum_4 | central_sum_2 | central_sum_3 |
                          central_sum_4 | cross_product;
}  // namespace item

/// An item, and the other items that must be there for it.
struct Item {
  rsgSSEstimateMask estimate;
  rsgSSResult rsgSSTask::*result;
  int32_t missing;
  uint32_t partners;  // what it is made from, and where its running moments outlive the call
  uint32_t sources;   // what it is converted from
};

constexpr Item items[item::count] = {
    {RSG_SS_MEAN, &rsgSSTask::mean, RSG_SS_NO_MEAN, 0, item::sum},
    {RSG_SS_RAW_MOMENT_2, &rsgSSTask::raw_moment_2, RSG_SS_NO_RAW_MOMENT_2, 0, item::raw_sum_2},
    {RSG_SS_RAW_MOMENT_3, &rsgSSTask::raw_moment_3, RSG_SS_NO_RAW_MOMENT_3, 0, item::raw_sum_3},
    {RSG_SS_RAW_MOMENT_4, &rsgSSTask::raw_moment_4, RSG_SS_NO_RAW_MOMENT_4, 0, item::raw_sum_4},
    {RSG_SS_CENTRAL_MOMENT_2, &rsgSSTask::central_moment_2, RSG_SS_NO_CENTRAL_MOMENT_2,
     item::raws_to_2, item::central_sum_2},
    {RSG_SS_CENTRAL_MOMENT_3, &rsgSSTask::central_moment_3, RSG_SS_NO_CENTRAL_MOMENT_3,
     item::raws_to_3, item::central_sum_3},
    {RSG_SS_CENTRAL_MOMENT_4, &rsgSSTask::central_moment_4, RSG_SS_NO_CENTRAL_MOMENT_4,
     item::raws_to_4, item::central_sum_4},
    {RSG_SS_COV, &rsgSSTask::cov, RSG_SS_NO_COV, item::mean, item::cross_product},
    {RSG_SS_COR, &rsgSSTask::cor, RSG_SS_NO_COR, item::mean, item::cross_product},
    {RSG_SS_KURTOSIS, &rsgSSTask::kurtosis, RSG_SS_NO_KURTOSIS,
     item::raws_to_4 | item::central_2 | item::central_4,
     item::mean | item::central_2 | item::central_4 | item::central_sum_2 | item::central_sum_4},
    {RSG_SS_SKEWNESS, &rsgSSTask::skewness, RSG_SS_NO_SKEWNESS,
     item::raws_to_3 | item::central_2 | item::central_3,
     item::mean | item::central_2 | item::central_3 | item::central_sum_2 | item::central_sum_3},
    {RSG_SS_VARIATION, &rsgSSTask::variation, RSG_SS_NO_VARIATION,
     item::raws_to_2 | item::central_2, item::mean | item::central_2 | item::central_sum_2},
    {RSG_SS_SUM, &rsgSSTask::sum, RSG_SS_NO_SUM},
    {RSG_SS_RAW_SUM_2, &rsgSSTask::raw_sum_2, RSG_SS_NO_RAW_SUM_2},
    {RSG_SS_RAW_SUM_3, &rsgSSTask::raw_sum_3, RSG_SS_NO_RAW_SUM_3},
    {RSG_SS_RAW_SUM_4, &rsgSSTask::raw_sum_4, RSG_SS_NO_RAW_SUM_4},
    {RSG_SS_CENTRAL_SUM_2, &rsgSSTask::central_sum_2, RSG_SS_NO_CENTRAL_SUM_2, item::mean},
    {RSG_SS_CENTRAL_SUM_3, &rsgSSTask::central_sum_3, RSG_SS_NO_CENTRAL_SUM_3, item::mean},
    {RSG_SS_CENTRAL_SUM_4, &rsgSSTask::central_sum_4, RSG_SS_NO_CENTRAL_SUM_4, item::mean},
    {RSG_SS_CROSS_PRODUCT, &rsgSSTask::cross_product, RSG_SS_NO_CROSS_PRODUCT, item::mean},
};

/// The item of every estimate, by its bit, or -1.
constexpr auto item_of = [] {
  std::array<int8_t, 64> table;
  table.fill(-1);
  for (int i = 0; i < item::count; ++i) table[__builtin_ctzll(items[i].estimate)] = i;
  return table;
}();

constexpr rsgSSEstimateMask sum_estimates = [] {
  rsgSSEstimateMask estimates = 0;
  for (int i = 0; i < item::count; ++i)
    if ((item::sums >> i & 1) != 0) estimates |= items[i].estimate;
  return estimates;
}();

constexpr item::Bit averages[] = {item::mean, item::raw_2, item::raw_3, item::raw_4};
constexpr item::Bit raw_sums[] = {item::sum, item::raw_sum_2, item::raw_sum_3, item::raw_sum_4};
// Of order 2 to 4, and the averages of powers that tell them.
constexpr item::Bit central_moments[] = {item::central_2, item::central_3, item::central_4};
constexpr item::Bit central_sums[] = {item::central_sum_2, item::central_sum_3,
                                      item::central_sum_4};
constexpr uint32_t averages_up_to[] = {item::raws_to_2, item::raws_to_3, item::raws_to_4};

template <class T>
struct Call {
  const rsgSSTask& task;
  rsgSSMethod method;
  const IncludedVariables& included;  // which the moments stand for
  uint32_t required = 0;              // the items that must be there for what is asked
  int64_t p = 0;                      // all variables

  bool uses(rsgSSMethod methods) const { return (method & methods) != 0; }
  bool converts() const { return uses(RSG_SS_CROSS_PRODUCT_TO_COV | RSG_SS_SUM_TO_MOMENTS); }
  bool has(uint32_t bits) const { return (required & bits) == bits; }
  /// A required result, else null.
  T* result(uint32_t bit) const {
    return has(bit) ? static_cast<T*>(task.*items[__builtin_ctz(bit)].result) : nullptr;
  }
  SymmetricMatrix<T> matrix(item::Bit bit, rsgSSIntegers storage) const {
    return {result(bit), p, result(bit) == nullptr ? 0 : integer_at(task, storage)};
  }
  SymmetricMatrix<T> cov() const { return matrix(item::cov, task.cov_storage); }
  SymmetricMatrix<T> cor() const { return matrix(item::cor, task.cor_storage); }
  SymmetricMatrix<T> cross_product() const {
    return matrix(item::cross_product, task.cross_product_storage);
  }
  bool needs_products() const {
    return (required & (item::cov | item::cor | item::cross_product)) != 0;
  }
};

/// Central moments, of order 2 to 4, from averages of powers.
template <class T>
static T central_moment(int order, const Moments<double>& moments, int64_t k) {
  const auto average = [&](Moment moment) { return static_cast<T>(moments.of[moment][k]); };
  const T m = average(mean), r2 = average(raw_2);
  if (order == 2) return r2 - m * m;
  if (order == 3) return average(raw_3) - 3 * m * r2 + 2 * m * m * m;
  return average(raw_4) - 4 * m * average(raw_3) + 6 * m * m * r2 - 3 * m * m * m * m;
}

template <class T>
static uint32_t required_items(const Call<T>& call, rsgSSEstimateMask estimates) {
  const bool computes = call.uses(RSG_SS_FAST | RSG_SS_ONE_PASS | RSG_SS_KNOWN_MEAN);
  uint32_t required = 0;
  if (call.uses(RSG_SS_KNOWN_MEAN)) required = item::mean;
  for (; estimates != 0; estimates &= estimates - 1) {
    const int i = item_of[__builtin_ctzll(estimates)];
    if (i < 0) continue;
    required |= 1u << i;
    if (computes) required |= items[i].partners;
    if (call.converts()) required |= items[i].sources;
  }
  if (call.uses(RSG_SS_FAST) && (required & item::sums) != 0)
    for (int k = 0; k < 3; ++k)
      if ((required & central_sums[k]) != 0) required |= averages_up_to[k];
  return required;
}

/// The running moments that the required results are made from. Their results and sums stand among
/// the items as the moments do.
template <class T>
static uint8_t needed_moments(const Call<T>& call, MomentMethod method) {
  static_assert(item::central_4 == 1 << central_4 && item::central_sum_4 == item::sum << central_4);
  constexpr uint8_t averages = set_of(mean, raw_2, raw_3, raw_4), all = (1 << moment_count) - 1;
  const uint32_t needed = call.required | call.required >> item::place(item::sum);
  if (method == MomentMethod::fast) return needed & averages;
  return needed & (method == MomentMethod::known_mean ? all & ~set_of(mean) : all);
}

/// In one pass, every central sum moves with those of lower order. For later calls their results
/// are kept too, where the task has room: averages of powers tell them badly when the mean is far
/// from 0. The status is an error when the results of earlier calls cannot tell one of them.
template <class T>
static int32_t keep_lower_orders(Call<T>& call, bool has_earlier_results) {
  bool needed = false;
  for (int k = 2; k >= 0; --k) {
    for (const uint32_t bit : {central_sums[k], central_moments[k]})
      if (needed && call.task.*items[__builtin_ctz(bit)].result != nullptr) call.required |= bit;
    const bool told = call.has(central_sums[k]) || call.has(central_moments[k]);
    if (needed && !told && has_earlier_results && !call.has(averages_up_to[k]))
      return items[__builtin_ctz(central_sums[k])].missing;
    needed = needed || told;
  }
  return RSG_SS_OK;
}

/// What makes a central sum of squares an unbiased variance: n - 1 without weights. About a given
/// mean a single observation has a variance too, from which later calls can go on. In the precision
/// of the task: later calls must find the same in the weights that it keeps.
///
/// The squares of tiny or huge weights leave the range, their shares in the sum don't. `weights`
/// are those of all n observations; null where there are none, or where earlier calls had some.
template <class T>
static T degrees_of_freedom(const Call<T>& call, const Moments<double>& moments,
                            const T* weights = nullptr, int64_t n = 0) {
  const T W = static_cast<T>(moments.weight), W2 = static_cast<T>(moments.squared_weight);
  T freedom = (W * W - W2) / W;
  if (weights != nullptr &&
      !(std::isfinite(W * W) && std::isnormal(W2 * std::numeric_limits<T>::epsilon()))) {
    T squares = 0;
    for (int64_t i = 0; i < n; ++i) squares += (weights[i] / W) * (weights[i] / W);
    freedom = W * (1 - squares);
  }
  // Squares that have vanished hide how many observations there were.
  const bool is_single = freedom == 0 && (W2 > 0 || weights != nullptr);
  return is_single && call.uses(RSG_SS_KNOWN_MEAN) ? W : freedom;
}

/// The most that a central sum of an order below 4 can be beside a fourth one.
static double most_central_sum(int order, double W, double M4) {
  return W * std::pow(M4 / W, order / 4.);
}

/// Whether the fourth central sums are still right where the third ones of earlier calls had to be
/// made from averages of powers. As the mean moves, what these are off enters: their rounding, or
/// all that they can be.
template <class T>
static bool fourth_sums_hold(const Call<T>& call, const Moments<double>& moments) {
  if (!call.has(item::central_4) && !call.has(item::central_sum_4)) return true;
  if (call.has(item::central_3) || call.has(item::central_sum_3)) return true;
  // So few observations may lie close together by chance: those to come will outweigh the error.
  const double n = moments.weight * moments.weight / moments.squared_weight;
  if (n < 30) return true;
  constexpr double epsilon = std::numeric_limits<T>::epsilon();
  // Rounding adds up in averages, of floats in runs of 4096.
  const double roundings = std::sqrt(std::is_same_v<T, double> ? n : std::min(n, 4096.)) / 2;
  const double W = static_cast<const T*>(call.task.weight_sums)[0];
  const T* const sum = call.result(item::central_sum_4);
  for (int64_t i = 0; i < call.included.count(); ++i) {
    const int64_t v = call.included[i];
    const double m = call.result(item::mean)[v], M4 = std::fabs(moments.of[central_4][i]);
    // That of a constant is rounding, which adds up in long runs.
    if (std::pow(M4 / moments.weight, 0.25) <= std::pow(epsilon, 2. / 3) * std::fabs(m)) continue;
    const double before = sum != nullptr ? sum[v] : call.result(item::central_4)[v] * W;
    const double error = std::min(roundings * epsilon * W * std::fabs(m * m * m),
                                  4 * most_central_sum(3, W, before));
    if (error * std::fabs(moments.of[mean][i] - m) > 0.01 * M4) return false;
  }
  return true;
}

/// Reads running moments back from the results that they gave.
template <class T>
static void read_results(const Call<T>& call, Moments<double>& moments) {
  const double W = moments.weight, freedom = degrees_of_freedom(call, moments);
  // A single observation has no variance, and is its own mean.
  const auto central_sum = [=](double variance) { return freedom == 0 ? 0 : variance * freedom; };
  const bool tells_fourth = call.has(item::central_4) || call.has(item::central_sum_4);
  for (int64_t i = 0; i < call.included.count(); ++i) {
    const int64_t v = call.included[i];
    for (int k = 0; k < 4; ++k) {
      if (const T* const sum = call.result(raw_sums[k]))
        moments.of[mean + k][i] = sum[v] / W;
      else if (const T* const average = call.result(averages[k]))
        moments.of[mean + k][i] = average[v];
    }
    for (int k = 2; k >= 0; --k) {
      double& M = moments.of[central_2 + k][i];
      if (const T* const sum = call.result(central_sums[k]))
        M = sum[v];
      else if (const T* const moment = call.result(central_moments[k]))
        M = k > 0 ? moment[v] * W : central_sum(moment[v]);
      else if (call.has(averages_up_to[k])) {
        M = W * central_moment<double>(k + 2, moments, i);
        // Far from 0, that is nothing but rounding, for which a fourth sum may leave no room. That
        // one may have been rounded below 0 itself.
        const double most = most_central_sum(k + 2, W, std::max(moments.of[central_4][i], 0.0));
        if (tells_fourth && !(std::fabs(M) <= most)) M = k == 0 ? most : 0;
      }
    }
  }
  if (!call.needs_products()) return;
  const auto cov = call.cov(), cor = call.cor(), cross_product = call.cross_product();
  const int64_t q = call.included.count();
  for (int64_t b = 0; b < q; ++b) {
    for (int64_t a = 0; a <= b; ++a) {
      const int64_t i = call.included[a], j = call.included[b];
      double& C = moments.cross[b * q + a];
      if (cross_product.entries != nullptr)
        C = cross_product.get(i, j);
      else if (cov.entries != nullptr)
        C = central_sum(cov.get(i, j));
      else if (i == j)
        C = central_sum(cor.get(i, i));
      else if (const double root = geometric_mean(cor.get(i, i), cor.get(j, j)); root != 0)
        C = central_sum(cor.get(i, j) * root);
    }
  }
}

/// Writes the results of all variables, in the precision of the task from here on.
template <class T>
static void write_results(const Call<T>& call, const Moments<double>& moments, T freedom) {
  const T W = static_cast<T>(moments.weight);
  const bool fast = call.uses(RSG_SS_FAST);
  const auto average = [&](int k, int64_t v) { return static_cast<T>(moments.of[mean + k][v]); };
  // Central sums and moments of order k + 2.
  const auto M = [&](int k, int64_t v) {
    return fast ? W * central_moment<T>(k + 2, moments, v)
                : static_cast<T>(moments.of[central_2 + k][v]);
  };
  const auto c = [&](int k, int64_t v) {
    return fast ? central_moment<T>(k + 2, moments, v) : M(k, v) / W;
  };
  const auto variance = [&](int64_t v) { return M(0, v) / freedom; };

  for (uint32_t left = call.required; left != 0; left &= left - 1) {
    const int i = __builtin_ctz(left);
    T* const result = static_cast<T*>(call.task.*items[i].result);
    const auto write = [&](auto formula) {
      for (int64_t v = 0; v < call.included.count(); ++v) result[call.included[v]] = formula(v);
    };
    switch (i) {
      case item::place(item::mean):
      case item::place(item::raw_2):
      case item::place(item::raw_3):
      case item::place(item::raw_4):
        write([&, k = i - item::place(item::mean)](int64_t v) { return average(k, v); });
        break;
      case item::place(item::sum):
      case item::place(item::raw_sum_2):
      case item::place(item::raw_sum_3):
      case item::place(item::raw_sum_4):
        write([&, k = i - item::place(item::sum)](int64_t v) { return W * average(k, v); });
        break;
      case item::place(item::central_sum_2):
      case item::place(item::central_sum_3):
      case item::place(item::central_sum_4):
        write([&, k = i - item::place(item::central_sum_2)](int64_t v) { return M(k, v); });
        break;
      case item::place(item::central_2):
        write(variance);
        break;
      case item::place(item::central_3):
      case item::place(item::central_4):
        write([&, k = i - item::place(item::central_2)](int64_t v) { return c(k, v); });
        break;
      case item::place(item::kurtosis):
        write([&](int64_t v) { return c(2, v) / (variance(v) * variance(v)) - 3; });
        break;
      case item::place(item::skewness):
        write([&](int64_t v) {
          // The cube of a variance leaves the range long before the variance does.
          const double s2 = variance(v), cube = s2 * s2 * s2;
          return static_cast<T>(std::isnormal(cube) ? c(1, v) / std::sqrt(cube)
                                                    : c(1, v) / s2 / std::sqrt(s2));
        });
        break;
      case item::place(item::variation):
        write([&](int64_t v) {
          return static_cast<T>(std::sqrt(double{variance(v)}) / average(0, v));
        });
        break;
      default:  // matrices
        break;
    }
  }
}

/// Writes the matrices. The diagonal of the correlation holds the variances, from which a later
/// call goes on.
template <class T>
static void write_matrices(const Call<T>& call, const Moments<double>& moments, T freedom) {
  const T factor = moments.weight > 0 ? 1 / freedom : 1;
  const auto cov = call.cov(), cor = call.cor(), cross_product = call.cross_product();
  const int64_t q = call.included.count();
  const auto C = [&](int64_t a, int64_t b) { return static_cast<T>(moments.cross[b * q + a]); };
  for (int64_t b = 0; b < q; ++b) {
    for (int64_t a = 0; a <= b; ++a) {
      const int64_t i = call.included[a], j = call.included[b];
      if (cov.entries != nullptr) cov.set(i, j, factor * C(a, b));
      if (cross_product.entries != nullptr) cross_product.set(i, j, C(a, b));
      if (cor.entries == nullptr) continue;
      cor.set(
          i, j,
          a == b ? factor * C(a, a) : static_cast<T>(C(a, b) / geometric_mean(C(a, a), C(b, b))));
    }
  }
}

/// Begins with the moments of earlier calls, or with those to be converted. Without weights, the
/// latter are of n observations.
template <class T>
static void read_earlier_moments(const Call<T>& call, int64_t n, Moments<double>& moments) {
  const auto weight_sums = static_cast<const T*>(call.task.weight_sums);
  if (weight_sums != nullptr && (call.converts() || weight_sums[0] > 0))
    moments.weight = weight_sums[0], moments.squared_weight = weight_sums[1];
  else if (call.converts())
    moments.weight = moments.squared_weight = static_cast<T>(n);
  else
    return;
  read_results(call, moments);
}

/// Adds the observations to the moments, and their weights to those that the task keeps.
template <class T>
static int32_t add_observations(const Call<T>& call, Observations<T>& data, int64_t n,
                                const ThreaderTable& threader, Moments<double>& moments) {
  const MomentMethod method = call.uses(RSG_SS_FAST)         ? MomentMethod::fast
                              : call.uses(RSG_SS_KNOWN_MEAN) ? MomentMethod::known_mean
                                                             : MomentMethod::one_pass;
  if (method == MomentMethod::known_mean)
    for (int64_t i = 0; i < call.included.count(); ++i)
      moments.of[mean][i] = static_cast<const T*>(call.task.mean)[call.included[i]];
  data.variables = call.included.count(), data.chosen = call.included.places();
  const int32_t status = accumulate<T>(
      {data, n, method, needed_moments(call, method), call.needs_products()}, threader, moments);
  if (const auto weight_sums = static_cast<T*>(call.task.weight_sums);
      status == RSG_SS_OK && weight_sums != nullptr) {
    if (method == MomentMethod::one_pass && weight_sums[0] > 0 && !fourth_sums_hold(call, moments))
      return RSG_SS_NO_CENTRAL_MOMENT_3;
    weight_sums[0] = static_cast<T>(moments.weight);
    weight_sums[1] = static_cast<T>(moments.squared_weight);
  }
  return status;
}

/// Finds out what the call needs, and whether it is there: n observations, which conversions do
/// without.
template <class T>
static int32_t read_call(Call<T>& call, rsgSSEstimateMask estimates, Observations<T>& data,
                         int64_t& n) {
  const rsgSSTask& task = call.task;
  const bool converts = call.converts();
  const int ways =
      call.uses(RSG_SS_FAST) + call.uses(RSG_SS_ONE_PASS) + call.uses(RSG_SS_KNOWN_MEAN);
  if (ways > 1 || (ways == 0 && !converts)) return RSG_SS_BAD_METHOD;
  // Sums are never converted to, whether they are there or not.
  const rsgSSEstimateMask sums = converts ? estimates & sum_estimates : 0;
  call.required = required_items(call, estimates & ~sums);
  for (uint32_t left = call.required; left != 0; left &= left - 1)
    if (const Item& item = items[__builtin_ctz(left)]; task.*item.result == nullptr)
      return item.missing;
  if (sums != 0) return RSG_SS_BAD_METHOD;

  int32_t status = ways != 0
                       ? read_observations(task, data, n)
                       : read_count(task, task.variables, RSG_SS_NO_VARIABLES, data.variables);
  call.p = data.variables;
  if (status == RSG_SS_OK && converts && task.weight_sums == nullptr)
    status = task.weights != nullptr
                 ? RSG_SS_NO_WEIGHT_SUMS
                 : read_count(task, task.observations, RSG_SS_NO_WEIGHT_SUMS, n);
  if (status != RSG_SS_OK) return status;
  if ((call.has(item::cov) && task.cov_storage == nullptr) ||
      (call.has(item::cor) && task.cor_storage == nullptr) ||
      (call.has(item::cross_product) && task.cross_product_storage == nullptr))
    return RSG_SS_NO_COV_STORAGE;
  const auto weight_sums = static_cast<const T*>(task.weight_sums);
  return weight_sums != nullptr && call.uses(RSG_SS_ONE_PASS) && !converts
             ? keep_lower_orders(call, weight_sums[0] > 0)
             : RSG_SS_OK;
}

template <class T>
static int32_t basic(const rsgSSTask& task, rsgSSEstimateMask estimates, rsgSSMethod method,
                     const ThreaderTable* threader) {
  IncludedVariables included;
  Call<T> call{task, method, included};
  Observations<T> data{};
  int64_t n = 0;
  int32_t status = read_call(call, estimates, data, n);
  if (status != RSG_SS_OK) return status;

  if (!included.read(task, call.p)) return RSG_SS_NO_MEMORY;
  const int64_t q = included.count();
  NearScratch<double, 256> scratch;
  double* const memory = scratch.take(moments_size(q, call.needs_products()));
  if (memory == nullptr) return RSG_SS_NO_MEMORY;
  Moments<double> moments = empty_moments(memory, q, call.needs_products());
  read_earlier_moments(call, n, moments);
  const bool is_first = moments.weight == 0;
  if (!call.converts()) status = add_observations(call, data, n, *threader, moments);
  if (status != RSG_SS_OK) return status;
  const T freedom = degrees_of_freedom(call, moments, is_first ? data.weights : nullptr, n);

  // What was given is not written again.
  if (call.converts())
    call.required &= ~item::sums;
  else if (call.uses(RSG_SS_KNOWN_MEAN))
    call.required &= ~item::mean;
  write_results(call, moments, freedom);
  if (call.needs_products()) write_matrices(call, moments, freedom);
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(Basic, basic)

// Estimates mean and covariance of normal data with missing values, and draws those.
//
// The most likely model begins a chain of random ones. Each step completes the data with random
// numbers under the last model and draws the next model from its distribution given these data; the
// values of the last step for each copy are the results, and stand in the observations too.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "frame/scratch.h"
#include "ozr_random.h"
#include "statistics/missing_values/incomplete_data.h"
#include "statistics/missing_values/sweep.h"
#include "statistics/task/sample_task.h"
#include "statistics/task/symmetric.h"

namespace ozr {

/// The means and covariances in the matrix of a model, as sweep.h tells.
struct Model {
  double* matrix;
  int64_t p;

  double mean(int64_t i) const { return matrix[i + 1]; }
  double cov(int64_t i, int64_t j) const { return matrix[(i + 1) * (p + 1) + j + 1]; }

  /// Makes the model of mean(j) and cov(i, j), i <= j.
  template <class Mean, class Cov>
  void fill(Mean mean, Cov cov) const {
    const int64_t q = p + 1;
    matrix[0] = -1;
    for (int64_t j = 0; j < p; ++j) {
      matrix[j + 1] = matrix[(j + 1) * q] = mean(j);
      for (int64_t i = 0; i <= j; ++i)
        matrix[(j + 1) * q + i + 1] = matrix[(i + 1) * q + j + 1] = cov(i, j);
    }
  }
};

/// The distribution of a model: its covariance C is inverse Wishart with a number of degrees of
/// freedom and a scale matrix, its mean is normal with the covariance C / count.
struct ModelDistribution {
  int64_t p;
  double *mean, *scale;  // p and p x p elements
  double count = 0;
  int64_t freedom = p;
};

/// Takes account of n observations with the given model.
static void learn(ModelDistribution& distribution, const Model& model, int64_t n) {
  const int64_t p = distribution.p;
  const auto added = static_cast<double>(n);
  const double count = distribution.count, total = count + added;
  const auto distance = [&](int64_t i) { return model.mean(i) - distribution.mean[i]; };
  for (int64_t i = 0; i < p; ++i)
    for (int64_t j = 0; j < p; ++j)
      distribution.scale[i * p + j] +=
          added * model.cov(i, j) + count * added / total * distance(i) * distance(j);
  for (int64_t i = 0; i < p; ++i)
    distribution.mean[i] = (model.mean(i) * added + distribution.mean[i] * count) / total;
  distribution.freedom += n, distribution.count = total;
}

static int32_t draw_normal(rsgStreamState* stream, int64_t count, double* z) {
  constexpr int32_t by_inversion = 2;
  return _rsgdRngGaussian(by_inversion, stream, static_cast<int32_t>(count), z, 0, 1) < 0
             ? RSG_SS_POSTERIOR_FAILED
             : RSG_SS_OK;
}

/// The sum of so many squares of normal numbers; where they are too many, a gamma number, which has
/// the same distribution.
static int32_t draw_chi_square(rsgStreamState* stream, int64_t freedom, double& sum) {
  constexpr int64_t most_squares = 1000000;
  if (freedom > most_squares) {
    const double shape = static_cast<double>(freedom) / 2;
    return _rsgdRngGamma(0, stream, 1, &sum, shape, 0, 2) < 0 ? RSG_SS_POSTERIOR_FAILED : RSG_SS_OK;
  }
  sum = 0;
  double z[1024];
  for (int64_t count; freedom > 0; freedom -= count) {
    count = std::min<int64_t>(freedom, std::size(z));
    if (draw_normal(stream, count, z) != RSG_SS_OK) return RSG_SS_POSTERIOR_FAILED;
    for (int64_t k = 0; k < count; ++k) sum += z[k] * z[k];
  }
  return RSG_SS_OK;
}

/// Draws a model. With B^T B from the standard Wishart distribution (B is upper triangular, its
/// diagonal roots of chi-square numbers, the rest normal) and L L^T the scale matrix, the
/// covariance is A A^T for A = L B^(-1).
static int32_t draw_model(const ModelDistribution& distribution, rsgStreamState* stream,
                          const Model& model) {
  const int64_t p = distribution.p, step = 1;
  const Scratch<double> memory(3 * p * p + 2 * p);
  if (!memory) return RSG_SS_NO_MEMORY;
  double *const A = memory.get(), *const B = A + p * p, *const cov = B + p * p;
  double *const mean = cov + p * p, *const z = mean + p;
  int32_t status = RSG_SS_OK;
  for (int64_t i = 0; i < p && status == RSG_SS_OK; ++i) {
    double& diagonal = B[i * (p + 1)];
    status = draw_chi_square(stream, distribution.freedom - i, diagonal);
    diagonal = std::sqrt(diagonal);
  }
  for (int64_t j = 1; j < p && status == RSG_SS_OK; ++j) status = draw_normal(stream, j, B + j * p);
  if (status == RSG_SS_OK) status = draw_normal(stream, p, z);
  if (status != RSG_SS_OK) return status;

  int64_t info = 0;
  std::copy_n(distribution.scale, p * p, A);
  LinearAlgebra<double>::potrf("L", &p, A, &p, &info);
  // It lets NaNs pass, which reach the last element.
  if (info != 0 || !std::isfinite(A[p * p - 1])) return RSG_SS_POSTERIOR_NOT_POSITIVE;
  for (int64_t j = 1; j < p; ++j) std::fill_n(A + j * p, j, 0.0);
  LinearAlgebra<double>::trtri("U", "N", &p, B, &p, &info);
  if (info != 0) return RSG_SS_POSTERIOR_SINGULAR;
  const double one = 1, zero = 0, of_mean = 1 / std::sqrt(distribution.count);
  LinearAlgebra<double>::trmm("R", "U", "N", "N", &p, &p, &one, B, &p, A, &p);
  LinearAlgebra<double>::syrk("U", "N", &p, &p, &one, A, &p, &zero, cov, &p);
  std::copy_n(distribution.mean, p, mean);
  LinearAlgebra<double>::gemv("N", &p, &p, &of_mean, A, &p, z, &step, &one, mean, &step);
  model.fill([=](int64_t j) { return mean[j]; },
             [=](int64_t i, int64_t j) { return cov[j * p + i]; });
  return RSG_SS_OK;
}

/// A model as callers see it: the means, here not about the origin of the data, then the
/// covariances, packed by rows.
template <class T>
static SymmetricMatrix<T> covariances_of(T* record, int64_t p) {
  return {record + p, p, RSG_SS_PACKED_BY_ROWS};
}

template <class T>
static void write_model(const Model& model, const double* origin, T* record) {
  const SymmetricMatrix<T> cov = covariances_of(record, model.p);
  for (int64_t j = 0; j < model.p; ++j) {
    record[j] = static_cast<T>(model.mean(j) + origin[j]);
    for (int64_t i = 0; i <= j; ++i) cov.set(i, j, static_cast<T>(model.cov(i, j)));
  }
}

/// The model to begin with: the given one, or the means and variances of what is observed. Those of
/// constants are rounding, and 1 takes their place.
template <class T>
static void read_model(const T* record, const double* origin, const double* observed,
                       const Model& model) {
  const auto variance = [=, q = model.p + 1](int64_t j) {
    const double of_observed = observed[(j + 1) * (q + 1)] / observed[0];
    return of_observed > 1e-24 * origin[j] * origin[j] ? of_observed : 1;
  };
  if (record == nullptr)
    model.fill([](int64_t) { return 0; },
               [=](int64_t i, int64_t j) { return i == j ? variance(j) : 0; });
  else
    model.fill(
        [=](int64_t j) { return record[j] - origin[j]; },
        [=, cov = covariances_of(record, model.p)](int64_t i, int64_t j) { return cov.get(i, j); });
}

/// The given distribution: the mean, the count, the degrees of freedom and the scale matrix.
template <class T>
static void read_prior(const T* prior, const double* origin, ModelDistribution& distribution) {
  const int64_t p = distribution.p;
  for (int64_t j = 0; j < p; ++j) distribution.mean[j] = prior[j] - origin[j];
  distribution.count = std::max<double>(prior[p], 0);
  distribution.freedom = count_parameter(prior[p + 1], p, p);
  const SymmetricMatrix<const T> scale{prior + p + 2, p, RSG_SS_PACKED_BY_ROWS};
  for (int64_t j = 0; j < p; ++j)
    for (int64_t i = 0; i <= j; ++i)
      distribution.scale[j * p + i] = distribution.scale[i * p + j] = scale.get(i, j);
}

/// What a task asks for.
template <class T>
struct MissingValuesCall {
  int64_t first_iterations, iterations, copies, missing;
  double accuracy;
  const T *initial, *prior;  // or null
  T *simulated, *estimates;  // or null
};

template <class T>
static int32_t run_chain(const IncompleteData<T>& incomplete, const MissingValuesCall<T>& call,
                         rsgStreamState* stream) {
  const int64_t p = incomplete.data.variables, q = p + 1;
  const Scratch<double> memory(3 * q * q + p + p * p);
  if (!memory) return RSG_SS_NO_MEMORY;
  double *const observed = memory.get(), *const completed = observed + q * q;
  const Model model{completed + q * q, p};
  double* const mean = model.matrix + q * q;
  const double* const origin = incomplete.origin.get();
  std::fill_n(observed, q * q, 0.0);
  int32_t status = add_observed(incomplete, observed);
  read_model(call.initial, origin, observed, model);
  if (status == RSG_SS_OK)
    status = maximise_likelihood(incomplete, observed, call.first_iterations, call.accuracy,
                                 model.matrix);
  if (status != RSG_SS_OK) return status;
  // The first step of the chain writes over it, unless it fails.
  if (call.estimates != nullptr) write_model(model, origin, call.estimates);

  ModelDistribution distribution{p, mean, mean + p};
  std::fill_n(mean, p + p * p, 0.0);
  if (call.prior != nullptr) read_prior(call.prior, origin, distribution);
  Imputation<T> imputation{stream, call.simulated};
  T* estimate = call.estimates;
  for (int64_t copy = 0; copy < call.copies; ++copy) {
    for (int64_t i = 0; i < call.iterations; ++i) {
      std::copy_n(observed, q * q, completed);
      status = add_missing(incomplete, model.matrix, &imputation, completed);
      if (status != RSG_SS_OK) return status;
      sums_to_model(q, completed, incomplete.n);
      // What the distribution has learnt stays for the next steps.
      learn(distribution, {completed, p}, incomplete.n);
      status = draw_model(distribution, stream, model);
      if (status != RSG_SS_OK) return status;
      if (estimate != nullptr) write_model(model, origin, estimate), estimate += p * (p + 3) / 2;
    }
    if (call.simulated != nullptr) imputation.simulated += call.missing;
  }
  return RSG_SS_OK;
}

/// a * b * c, or the largest integer.
static int64_t product(int64_t a, int64_t b, int64_t c) {
  int64_t result = 0;
  return __builtin_mul_overflow(a, b, &result) || __builtin_mul_overflow(result, c, &result)
             ? std::numeric_limits<int64_t>::max()
             : result;
}

template <class T>
static int32_t read_call(const rsgSSTask& task, rsgSSMethod method, Observations<T>& data,
                         int64_t& n, MissingValuesCall<T>& call) {
  // Tasks of floats must always ask for the simulated values, those of doubles may do without.
  constexpr bool needs_simulated = std::is_same_v<T, float>;
  int64_t p = 0;
  int32_t status = read_count(task, task.variables, RSG_SS_NO_VARIABLES, p);
  if (status == RSG_SS_OK) status = check_x_storage(task, RSG_SS_BAD_STORAGE);
  if (status != RSG_SS_OK) return status;
  const auto parameters = static_cast<const T*>(task.missing_parameters);
  if (parameters == nullptr) return RSG_SS_NO_MISSING_PARAMETERS;
  if (task.missing_parameter_count == nullptr) return RSG_SS_NO_MISSING_PARAMETER_COUNT;
  if (count_at(task, task.missing_parameter_count) != 5) return RSG_SS_BAD_MISSING_PARAMETER_COUNT;
  if (task.simulated_values != nullptr && task.simulated_count == nullptr)
    return RSG_SS_NO_SIMULATED_COUNT;
  if (task.simulated_values == nullptr && task.simulated_count != nullptr)
    return RSG_SS_NO_SIMULATED_VALUES;
  const bool has_estimates = task.estimate_count != nullptr && task.estimates != nullptr;
  const bool wants_estimates = has_estimates && count_at(task, task.estimate_count) != 0;
  if (!(needs_simulated ? has_estimates : wants_estimates) &&
      count_at(task, task.simulated_count) == 0)
    return RSG_SS_NOTHING_TO_ESTIMATE;
  if ((method & RSG_SS_IMPUTE) == 0) return RSG_SS_BAD_METHOD;

  status = read_observations(task, data, n);
  if (status == RSG_SS_NO_OBSERVATIONS)
    n = 0;  // of which none is missing: the count that is given tells what is wrong
  else if (status != RSG_SS_OK)
    return status;
  const int64_t record = p * (p + 3) / 2;
  call.first_iterations = count_parameter(parameters[0], 1, 50);
  call.iterations = count_parameter(parameters[1], 1, 30);
  call.accuracy = parameters[2] <= 0 ? 0.001 : parameters[2];
  call.copies = count_parameter(parameters[3], 1, 0);
  call.missing = count_missing(data, n);
  // Floats hold large counts rounded.
  if (std::trunc(parameters[4]) != static_cast<T>(call.missing)) return RSG_SS_BAD_MISSING_COUNT;
  if (call.copies < 1 || call.missing < 1) return RSG_SS_BAD_MISSING_PARAMETERS;
  if ((needs_simulated || task.simulated_values != nullptr) &&
      count_at(task, task.simulated_count) != product(call.copies, call.missing, 1))
    return RSG_SS_BAD_SIMULATED_COUNT;
  if (wants_estimates &&
      count_at(task, task.estimate_count) != product(call.copies, call.iterations, record))
    return RSG_SS_BAD_ESTIMATE_COUNT;
  call.simulated = static_cast<T*>(task.simulated_values);
  if (wants_estimates) call.estimates = static_cast<T*>(task.estimates);
  if (count_at(task, task.initial_estimate_count) == record)
    call.initial = static_cast<const T*>(task.initial_estimates);
  if (count_at(task, task.prior_count) >= record + 2)
    call.prior = static_cast<const T*>(task.prior);
  return RSG_SS_OK;
}

template <class T>
static int32_t missing_values(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod method,
                              const ThreaderTable*) {
  Observations<T> data;
  int64_t n = 0;
  MissingValuesCall<T> call{};
  int32_t status = read_call(task, method, data, n, call);
  if (status != RSG_SS_OK) return status;

  // The same numbers in every call. The period is full for odd seeds only.
  constexpr uint32_t seed[] = {1, 0x40000};
  rsgStreamState* stream = nullptr;
  status = __rsgNewStreamEx(&stream, RSG_MCG59, std::size(seed), seed);
  if (status < 0) return status;
  IncompleteData<T> incomplete;
  status = group_observations(data, n, incomplete);
  if (status == RSG_SS_OK) status = run_chain(incomplete, call, stream);
  __rsgDeleteStream(&stream);
  return status;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(MissingValues, missing_values)

// Every routine of the summary statistics, over shapes and storages.
#include "digest.h"
#include "ozr_statistics.h"

namespace digest {
namespace {

// The routine is the part of a symbol's name that follows "_rsg" and the type letter; run puts the
// three together to find the function. The estimates and the method go to it unchanged and are
// printed in hexadecimal on the line of the hash.
struct Call {
  const char* routine;
  rsgSSEstimateMask estimates;
  rsgSSMethod method;
};

// The values index variant_names, so both lists must keep the same order. carried_on calls the
// routine twice on one task, so the second call starts from what the first one left.
enum Variant { plain, weighted, three_threads, carried_on };
const char* const variant_names[] = {"", " weighted", " on 3 threads", " carried on"};

/// A positive definite matrix of covariances; also the input of some routines.
template <class T>
std::vector<T> covariances(int64_t p, int64_t storage) {
  // With 1 on the diagonal and 0.3 elsewhere, the eigenvalues are 0.7 and 1 + 0.3(p - 1), which
  // are positive for every p.
  std::vector<T> matrix;
  for (int64_t i = 0; i < p; ++i) {
    // Packing by rows keeps j >= i, packing by columns keeps j <= i. For p = 3 the rows give 3 + 2
    // + 1 values and the columns 1 + 2 + 3, against 9 in full storage.
    const int64_t first = storage == RSG_SS_PACKED_BY_ROWS ? i : 0;
    const int64_t last = storage == RSG_SS_PACKED_BY_COLUMNS ? i : p - 1;
    for (int64_t j = first; j <= last; ++j) matrix.push_back(i == j ? T(1) : T(0.3));
  }
  return matrix;
}

/// Runs a routine on a task that has room for all results, and adds all of them to the hash.
template <class T>
void run(uint64_t& hash, const Call& call, Variant variant, int64_t p, int64_t n, int64_t x_storage,
         int64_t storage) {
  // Variables of about the variance 1 that have something in common.
  std::vector<T> x = numbers<T>(p * n, -1.5, 1.5);
  const std::vector<T> common = numbers<T>(n, -1, 2), weights = numbers<T>(n, 0.5, 2);
  const bool by_variable = x_storage == RSG_SS_BY_VARIABLE;
  // Every variable of one observation gets the same shift, which correlates the variables. The
  // observation is k % n when variables lie one after another and k / p otherwise: with p = 3 and
  // n = 10, element 12 belongs to observation 2 or 4.
  for (int64_t k = 0; k < p * n; ++k) x[k] += common[by_variable ? k % n : k / p];

  const bool impute = call.method == RSG_SS_IMPUTE;
  int64_t gaps = 0;
  // Every seventh value from the sixth on goes missing, and gaps counts them for the sizes and
  // parameters below. A shape of 3 by 10 loses elements 5, 12, 19 and 26, so 4 values; a shape of
  // 1 by 1 loses none.
  for (int64_t k = 5; k < p * n && impute; k += 7, ++gaps) x[k] = static_cast<T>(RSG_SS_MISSING);

  rsgSSTask* task = nullptr;
  // The weighted median gets weights in all variants, so its plain and weighted lines come from
  // the same call.
  const bool has_weights = variant == weighted || std::strstr(call.routine, "WMedian") != nullptr;
  const auto new_task = FIND_FOR(T, __rsg, SSNewTask);
  new_task(&task, &p, &n, &x_storage, x.data(), has_weights ? weights.data() : nullptr, nullptr, 1);

  const auto edit = FIND_FOR(T, __rsg, SSEditTask);
  // Only an address is handed over, so the vectors passed here must live until the routine has
  // run. That is why the parameters below are named variables and not temporaries.
  const auto set = [&](int64_t id, const std::vector<T>& values) { edit(task, id, values.data()); };
  std::vector<std::vector<T>> results;
  results.reserve(100);  // the task keeps their addresses
  // The copy in results is what the task sees. Its starting values are hashed too where the
  // routine leaves them alone, so a stray write into a result that was not asked for also shows.
  const auto make_room = [&](int64_t id, const std::vector<T>& values) {
    results.push_back(values), set(id, results.back());
  };
  // These start away from zero, so that a routine which reads one of them as input, such as a
  // known mean, has something to work with.
  for (const int64_t id : {RSG_SS_ID_MEAN,
                           RSG_SS_ID_RAW_MOMENT_2,
                           RSG_SS_ID_RAW_MOMENT_3,
                           RSG_SS_ID_RAW_MOMENT_4,
                           RSG_SS_ID_CENTRAL_MOMENT_2,
                           RSG_SS_ID_CENTRAL_MOMENT_3,
                           RSG_SS_ID_CENTRAL_MOMENT_4,
                           RSG_SS_ID_SUM,
                           RSG_SS_ID_RAW_SUM_2,
                           RSG_SS_ID_RAW_SUM_3,
                           RSG_SS_ID_RAW_SUM_4,
                           RSG_SS_ID_CENTRAL_SUM_2,
                           RSG_SS_ID_CENTRAL_SUM_3,
                           RSG_SS_ID_CENTRAL_SUM_4,
                           RSG_SS_ID_KURTOSIS,
                           RSG_SS_ID_SKEWNESS,
                           RSG_SS_ID_VARIATION,
                           RSG_SS_ID_MINIMUM,
                           RSG_SS_ID_MAXIMUM,
                           RSG_SS_ID_POOLED_MEAN,
                           RSG_SS_ID_ROBUST_MEAN,
                           RSG_SS_ID_MEAN_ABS_DEVIATION,
                           RSG_SS_ID_MEDIAN_ABS_DEVIATION})
    make_room(id, numbers<T>(p, 0.4, 0.6));
  for (const int64_t id : {RSG_SS_ID_COV, RSG_SS_ID_COR, RSG_SS_ID_CROSS_PRODUCT,
                           RSG_SS_ID_POOLED_COV, RSG_SS_ID_ROBUST_COV, RSG_SS_ID_PARTIAL_COV,
                           RSG_SS_ID_PARTIAL_COR, RSG_SS_ID_PARAMETRIZED_COR})
    make_room(id, covariances<T>(p, storage));
  // All matrices share one storage, which must be the one that covariances was given above, or the
  // routine would read them in the wrong layout.
  for (const int64_t id :
       {RSG_SS_ID_COV_STORAGE, RSG_SS_ID_COR_STORAGE, RSG_SS_ID_CROSS_PRODUCT_STORAGE,
        RSG_SS_ID_POOLED_COV_STORAGE, RSG_SS_ID_GROUP_COV_STORAGE, RSG_SS_ID_ROBUST_COV_STORAGE,
        RSG_SS_ID_PARTIAL_COV_STORAGE, RSG_SS_ID_PARTIAL_COR_STORAGE,
        RSG_SS_ID_PARAMETRIZED_COR_STORAGE})
    FIND(__rsgiSSEditTask)(task, id, &storage);

  // The editor takes addresses, so even constants need a variable that outlives the calls.
  const int64_t one = 1, three = 3, four = 4, five = 5, none = 0;
  // The orders are not sorted, so a routine cannot pass by relying on ascending ones. Three orders
  // need the count three below and room for 3 p quantiles.
  const std::vector<T> orders = {T(0.5), T(0.1), T(0.99)}, accuracy = {T(0.01)};
  set(RSG_SS_ID_QUANTILE_ORDERS, orders), set(RSG_SS_ID_STREAM_ORDERS, orders);
  set(RSG_SS_ID_STREAM_PARAMETERS, accuracy);
  make_room(RSG_SS_ID_QUANTILES, std::vector<T>(3 * p));
  make_room(RSG_SS_ID_STREAM_QUANTILES, std::vector<T>(3 * p));
  make_room(RSG_SS_ID_ORDER_STATISTICS, std::vector<T>(p * n));

  // Of the three groups, the middle one is not requested.
  std::vector<int64_t> groups(n), requested = {1, 0, 1}, partial(p, -1);
  // A square leaves 0 or 1 when divided by 3, so the indices run 0, 1, 1, 0, 1, 1 and group 2
  // stays empty.
  for (int64_t i = 0; i < n; ++i) groups[i] = i * i % 3;
  // Even variables get 1 and odd ones -1, for example 1, -1, 1, -1 for p = 4. With p = 1 there is
  // no variable marked -1.
  for (int64_t v = 0; v < p; v += 2) partial[v] = 1;
  make_room(RSG_SS_ID_GROUP_MEANS, std::vector<T>(3 * p));
  // Room for three full matrices, which is also enough when the storage is packed.
  make_room(RSG_SS_ID_GROUP_COVS, std::vector<T>(3 * p * p));

  const std::vector<T> robust = {T(0.3), T(0.01), T(0.001), 20}, start = {2, T(0.05), T(0.005)};
  set(RSG_SS_ID_ROBUST_PARAMETERS, robust), set(RSG_SS_ID_OUTLIER_PARAMETERS, start);
  make_room(RSG_SS_ID_OUTLIER_WEIGHTS, std::vector<T>(n));

  // A set of estimates has p means and p(p + 1)/2 covariances, together p(p + 3)/2, which is 9 for
  // p = 3 and makes 54 in all. The factors 2 and 3 recur in the parameters below, so the sizes and
  // that list must change together.
  const int64_t simulated = 2 * gaps, estimated = 2 * 3 * p * (p + 3) / 2;
  const std::vector<T> imputation = {50, 3, T(1e-4), 2, static_cast<T>(gaps)};
  set(RSG_SS_ID_MISSING_PARAMETERS, imputation);
  make_room(RSG_SS_ID_SIMULATED_VALUES, std::vector<T>(simulated));
  make_room(RSG_SS_ID_ESTIMATES, std::vector<T>(estimated));

  // Each count must equal the length of its array above: 3 orders, 1 accuracy, 4 robust, 3 outlier
  // and 5 imputation parameters.
  const std::pair<int64_t, const int64_t*> integers[] = {
      {RSG_SS_ID_QUANTILE_ORDER_COUNT, &three},    {RSG_SS_ID_STREAM_ORDER_COUNT, &three},
      {RSG_SS_ID_STREAM_PARAMETER_COUNT, &one},    {RSG_SS_ID_ORDER_STATISTICS_STORAGE, &x_storage},
      {RSG_SS_ID_GROUP_INDICES, groups.data()},    {RSG_SS_ID_REQUESTED_GROUPS, requested.data()},
      {RSG_SS_ID_PARTIAL_INDICES, partial.data()}, {RSG_SS_ID_ROBUST_PARAMETER_COUNT, &four},
      {RSG_SS_ID_OUTLIER_PARAMETER_COUNT, &three}, {RSG_SS_ID_MISSING_PARAMETER_COUNT, &five},
      {RSG_SS_ID_SIMULATED_COUNT, &simulated},     {RSG_SS_ID_ESTIMATE_COUNT, &estimated}};
  for (const auto& [id, address] : integers) FIND(__rsgiSSEditTask)(task, id, address);

  // Distances are asked for by the library itself; no editor sets these.
  std::vector<T> distances(n), full = covariances<T>(p, RSG_SS_FULL);
  task->distance_first = &none, task->distance_end = &n, task->distances = distances.data();
  // The first p values of common serve as the mean, which needs n >= p; all shapes below satisfy
  // it. The matrix is full here whatever the storage of the others.
  task->distance_mean = common.data(), task->distance_inverse_cov = full.data();

  // This compares the numbers of the methods, so a new method constant at or above this one is
  // also treated as starting from sums.
  const bool from_sums = call.method >= RSG_SS_CROSS_PRODUCT_TO_COV;
  // With unit weights, the sum of the weights and that of their squares are both n, which is what
  // given sums must come with. A task that is carried on starts from 0 instead.
  if (from_sums || variant == carried_on)
    make_room(RSG_SS_ID_WEIGHT_SUMS, std::vector<T>(2, from_sums ? static_cast<T>(n) : 0));
  const ThreaderTable& threads = variant == three_threads ? threader<3> : threader<1>;
  const auto routine = find<rsgSSRoutine>(std::string("_rsg") + letter<T> + call.routine);
  // The status of each call is hashed as well, so a change in error reporting shows even if the
  // numbers stay.
  for (int block = 0; block < (variant == carried_on ? 2 : 1); ++block)
    add(hash, routine(task, call.estimates, call.method, &threads));
  add(hash, results), add(hash, distances);
  // Imputing is the one method whose input has gaps, so here changes made to x itself count too.
  if (impute) add(hash, x);
  FIND(__rsgSSDeleteTask)(&task);
}

template <class T>
void all_routines() {
  // These 20 calls pair a routine with a method of its own; the loops below add 60 calls of
  // SSBasic.
  std::vector<Call> calls = {
      {"SSBasic", RSG_SS_COV | RSG_SS_COR, RSG_SS_CROSS_PRODUCT_TO_COV},
      {"SSBasic", RSG_SS_MEAN | RSG_SS_CENTRAL_MOMENT_4 | RSG_SS_KURTOSIS, RSG_SS_SUM_TO_MOMENTS},
      {"SSMinmax", RSG_SS_MINIMUM | RSG_SS_MAXIMUM, RSG_SS_FAST},
      {"SSMinmax", RSG_SS_MAXIMUM, RSG_SS_ONE_PASS},
      {"SSQuantiles", RSG_SS_QUANTILES, RSG_SS_FAST},
      {"SSQuantiles", RSG_SS_ORDER_STATISTICS, RSG_SS_FAST},
      {"SSQuantiles", RSG_SS_QUANTILES | RSG_SS_ORDER_STATISTICS, RSG_SS_FAST},
      {"SSStreamQuantiles", RSG_SS_QUANTILES, RSG_SS_STREAM},
      {"SSWMedian", 0, 0},
      {"SSMAD", RSG_SS_MEDIAN_ABS_DEVIATION, RSG_SS_FAST},
      {"SSMAD", RSG_SS_MEAN_ABS_DEVIATION, RSG_SS_FAST},
      {"SSPooledCovariance", RSG_SS_POOLED_COV, RSG_SS_ONE_PASS},
      {"SSPooledCovariance", RSG_SS_POOLED_COV | RSG_SS_GROUP_COVS, RSG_SS_ONE_PASS},
      {"SSPartialCovariance", RSG_SS_PARTIAL_COV, RSG_SS_FAST},
      {"SSPartialCovariance", RSG_SS_PARTIAL_COR, RSG_SS_FAST},
      {"SSCorParametrization", 0, RSG_SS_PARAMETRIZE_COR},
      {"SSMahDistance", 0, 0},
      {"SSOutliersDetection", 0, RSG_SS_FIND_OUTLIERS},
      {"SSRobustCovariance", 0, RSG_SS_ROBUST_COV},
      {"SSMissingValues", 0, RSG_SS_IMPUTE}};
  // One estimate at a time, so that a changed line names the estimate that moved.
  for (const rsgSSEstimateMask estimate :
       {RSG_SS_MEAN, RSG_SS_RAW_MOMENT_2, RSG_SS_RAW_MOMENT_3, RSG_SS_RAW_MOMENT_4,
        RSG_SS_CENTRAL_MOMENT_2, RSG_SS_CENTRAL_MOMENT_3, RSG_SS_CENTRAL_MOMENT_4, RSG_SS_KURTOSIS,
        RSG_SS_SKEWNESS, RSG_SS_VARIATION, RSG_SS_COV, RSG_SS_COR, RSG_SS_SUM, RSG_SS_RAW_SUM_2,
        RSG_SS_RAW_SUM_3, RSG_SS_RAW_SUM_4, RSG_SS_CENTRAL_SUM_2, RSG_SS_CENTRAL_SUM_3,
        RSG_SS_CENTRAL_SUM_4})
    for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS, RSG_SS_KNOWN_MEAN})
      calls.push_back({"SSBasic", estimate, method});
  for (const rsgSSMethod method : {RSG_SS_FAST, RSG_SS_ONE_PASS, RSG_SS_KNOWN_MEAN})
    calls.push_back({"SSBasic", RSG_SS_CROSS_PRODUCT, method});

  // Pairs of p and n. Counts such as 1003 and 10 leave a remainder in blocks of 4 or 8, so the
  // ends of vector loops are run too.
  const int64_t shapes[][2] = {{1, 1}, {1, 1003}, {3, 10}, {4, 3000}, {20, 300}};
  // Three chosen pairs of layouts for x and for the matrices, not all combinations.
  const int64_t storages[][2] = {{RSG_SS_BY_VARIABLE, RSG_SS_FULL},
                                 {RSG_SS_BY_OBSERVATION, RSG_SS_PACKED_BY_COLUMNS},
                                 {RSG_SS_BY_OBSERVATION, RSG_SS_PACKED_BY_ROWS}};
  for (const Call& call : calls) {
    for (const Variant variant : {plain, weighted, three_threads, carried_on}) {
      // One hash covers 5 shapes in 3 layouts, 15 runs. A changed line therefore tells the routine
      // and variant, but not the shape.
      uint64_t hash = 0;
      for (const auto& [p, n] : shapes)
        for (const auto& [x_storage, storage] : storages)
          run<T>(hash, call, variant, p, n, x_storage, storage);
      char name[100];
      std::snprintf(name, sizeof name, "_rsg%c%s estimates %lx method %lx%s", letter<T>,
                    call.routine, call.estimates, call.method, variant_names[variant]);
      print(name, hash);
    }
  }
}

}  // namespace

void statistics() {
  all_routines<double>();
  all_routines<float>();
}

}  // namespace digest

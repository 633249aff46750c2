/*
 * Computes the Mahalanobis distance of each observation in a range from a given mean, using a
 * given inverse covariance matrix. write_distances checks the task, finds work space and cuts the
 * range into blocks; block_distances centres a block, multiplies it by the matrix and takes the
 * roots. The work space holds two copies of a block, which sets how many observations go into one.
 */
#include "statistics/covariance/mah_distance.h"

#include <cmath>

#include "numeric/loops.h"
#include "statistics/task/sample_task.h"

namespace ozr {

/// With Y the centred observations, one symmetric multiply gives Z = A Y, and d^2 is the product of
/// the columns of both. They have the storage of the data, so that every loop runs along it.
template <class T>
void block_distances(const Observations<T>& data, const Centre<T>& centre, int64_t first,
                     int64_t count, T* work, T* distances) {
  // The work area needs 2 * count * p elements, Y first and Z behind it.
  const int64_t p = data.variables;
  T *const Y = work, *const Z = Y + count * p;
  const T one = 1, zero = 0;
  if (data.by_observation()) {
    for (int64_t k = 0; k < count; ++k)
      transform(p, data.at(0, first + k), centre.mean, Y + k * p,
                [](auto x, auto m) { return x - m; });
    // Observations are the columns of Y here, so the matrix stands on the left. Only its upper
    // triangle, by columns, is read.
    LinearAlgebra<T>::symm("L", "U", &p, &count, &one, centre.inverse_cov, &p, Y, &p, &zero, Z, &p);
    // With y = (3, 4) and the identity as matrix, z = y, the sum is 25 and the distance 5. A
    // matrix that isn't positive semidefinite can give a negative sum, whose root is NaN.
    for (int64_t k = 0; k < count; ++k) distances[k] = std::sqrt(dot(p, Y + k * p, Z + k * p));
    return;
  }
  for (int64_t v = 0; v < p; ++v)
    transform(count, data.at(v, first), Y + v * count,
              [m = centre.mean[v]](auto x) { return x - m; });
  // Now the variables are the columns, so the matrix stands on the right; being symmetric, it
  // gives the same products.
  LinearAlgebra<T>::symm("R", "U", &count, &p, &one, centre.inverse_cov, &p, Y, &count, &zero, Z,
                         &count);
  for_elements<T>(count, [&]<class V>(V, int64_t k) {
    V square = all_lanes<V>(0);
    for (int64_t v = 0; v < p; ++v)
      square = square + load<V>(Y + v * count + k) * load<V>(Z + v * count + k);
    store(square_root(square), distances + k);
  });
}

// The template's body is in this file only, so other files can link to just the types instantiated
// here.
template void block_distances(const Observations<double>&, const Centre<double>&, int64_t, int64_t,
                              double*, double*);
template void block_distances(const Observations<float>&, const Centre<float>&, int64_t, int64_t,
                              float*, float*);

template <class T>
static int32_t write_distances(const rsgSSTask& task, rsgSSEstimateMask, rsgSSMethod,
                               const ThreaderTable*) {
  Observations<T> data;
  int64_t n = 0;
  const int32_t status = read_observations_in_any_storage(task, data, n);
  if (status != RSG_SS_OK) return status;
  if (task.distance_first == nullptr || task.distance_end == nullptr ||
      task.distance_mean == nullptr || task.distance_inverse_cov == nullptr ||
      task.distances == nullptr)
    return RSG_SS_NO_TASK;
  const int64_t start = integer_at(task, task.distance_first), p = data.variables;
  const int64_t end = integer_at(task, task.distance_end);
  const Centre<T> centre{static_cast<const T*>(task.distance_mean),
                         static_cast<const T*>(task.distance_inverse_cov)};
  T* const distances = static_cast<T*>(task.distances);

  // Without a work area of the caller, some observations at a time fit on the stack.
  constexpr int64_t room = 8192;
  NearScratch<T, room> own;
  T* work = static_cast<T*>(task.distance_work);
  // Each observation takes p elements in Y and p in Z. A caller's area too small for one
  // observation gives 0 rows and is passed over below.
  int64_t rows = std::min(count_at(task, task.distance_work_size) / (2 * p), rows_per_block(p));
  if (work == nullptr || rows < 1) {
    // For p = 10 this makes 409 rows. Above p = 1024 the minimum of 4 rows needs more than `room`
    // elements, and the result of take has to be checked.
    rows = std::max<int64_t>(4, room / (2 * p));
    work = own.take(2 * p * rows);
    if (work == nullptr) return RSG_SS_NO_MEMORY;
  }
  for (int64_t first = start, count; first < end; first += count) {
    count = std::min(rows, end - first);
    // Results count from the start of the range, not of the data. With start 100, end 1000 and 409
    // rows, the blocks have 409, 409 and 82 observations, and distances[0] belongs to observation
    // 100.
    block_distances(data, centre, first, count, work, distances + first - start);
  }
  return RSG_SS_OK;
}

}  // namespace ozr

OZR_DEFINE_ESTIMATE(MahDistance, write_distances)

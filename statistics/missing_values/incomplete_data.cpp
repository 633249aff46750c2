// A pattern is the set of variables that an observation misses. All observations of a pattern share
// one regression of what they miss on what they have, which sweeping the model gives.
#include "statistics/missing_values/incomplete_data.h"

#include <algorithm>
#include <cmath>

#include "ozr_statistics.h"
#include "statistics/missing_values/sweep.h"

namespace ozr {

template <class T>
int64_t count_missing(const Observations<T>& data, int64_t n) {
  // Relies on the n * p values standing together without gaps; their order does not matter.
  return std::count_if(data.x, data.x + n * data.variables, is_missing<T>);
}

/// The mean of the observed values of a variable.
template <class T>
static double observed_mean(const Observations<T>& data, int64_t n, int64_t v) {
  double sum = 0;
  int64_t count = 0;
  for (int64_t i = 0; i < n; ++i)
    if (const T x = *data.at(v, i); !is_missing(x)) sum += x, ++count;
  // A variable that is never observed gets the origin 0, which avoids 0 / 0. The origin is only a
  // shift that draw adds again.
  return count == 0 ? 0 : sum / static_cast<double>(count);
}

template <class T>
int32_t group_observations(const Observations<T>& data, int64_t n, IncompleteData<T>& result) {
  // The data must be set first, since words() takes the number of variables from it.
  result.data = data, result.n = n;
  const int64_t p = data.variables, words = result.words();
  if (!result.present.allocate(n * words) || !result.rows.allocate(n) ||
      !result.patterns.allocate(n) || !result.origin.allocate(p))
    return RSG_SS_NO_MEMORY;
  for (int64_t v = 0; v < p; ++v) result.origin[v] = observed_mean(data, n, v);
  IncompleteRow* const rows = result.rows.get();
  uint64_t* const present = result.present.get();
  std::fill_n(present, n * words, 0);
  int64_t missing = 0;
  for (int64_t i = 0; i < n; ++i) {
    // Observations that miss 2, 0 and 1 values get the offsets 0, 2 and 2. The offset is taken
    // before sorting, so it stays true to the order of the observations.
    rows[i] = {i, missing};
    for (int64_t v = 0; v < p; ++v) {
      const bool is_present = !is_missing(*data.at(v, i));
      // Variable 70 is bit 6 of word 1. Bits beyond the last variable stay 0 from the fill above,
      // so whole words can be compared.
      present[i * words + v / 64] |= uint64_t{is_present} << v % 64;
      missing += !is_present;
    }
  }
  // Goes by the observation and not by the place of the row, so masks remain right while the rows
  // are sorted.
  const auto mask = [=](const IncompleteRow& row) { return present + row.observation * words; };
  // Equal masks come to stand together, which the loop below needs. Ties go by observation, so the
  // first row of each pattern is its earliest one.
  std::sort(rows, rows + n, [=](const IncompleteRow& a, const IncompleteRow& b) {
    const auto [in_a, in_b] = std::mismatch(mask(a), mask(a) + words, mask(b));
    return in_a == mask(a) + words ? a.observation < b.observation : *in_a < *in_b;
  });
  MissingPattern* const patterns = result.patterns.get();
  int64_t& count = result.pattern_count = 0;
  for (const IncompleteRow* row = rows; row != rows + n; ++row) {
    if (count == 0 || !std::equal(mask(*row), mask(*row) + words, mask(*patterns[count - 1].rows)))
      patterns[count++] = {row, 0};
    ++patterns[count - 1].count;
  }
  // Only the descriptions move; their pointers into rows stay valid as long as rows is left as it
  // is. This order also settles which random numbers go to which pattern.
  std::sort(patterns, patterns + count, [](const MissingPattern& a, const MissingPattern& b) {
    return a.rows->observation < b.rows->observation;
  });
  return RSG_SS_OK;
}

/// What is computed on while a pattern is treated.
template <class T>
struct PatternWork {
  const IncompleteData<T>& incomplete;
  const MissingPattern* pattern;
  int64_t q, block_rows;
  Scratch<int64_t> positions;  // in the model: what the pattern has, the constant first, and misses
  int64_t known, gaps;         // how many of either
  Scratch<double> memory;
  double* values;  // of the variables in the order of positions, each for all rows of a block
  double* noise;
  double *coefficients, *covariance, *products;  // q x q each

  // A block has 32768 / q rows but at least 16: 2978 for q = 11, and 16 for q = 4096, where the
  // quotient is 8. If an allocation fails, the pointers stay unset, so test the object before use.
  explicit PatternWork(const IncompleteData<T>& data)
      : incomplete(data), q(data.order()), block_rows(std::max<int64_t>(16, 32768 / q)) {
    if (!positions.allocate(q) || !memory.allocate(2 * block_rows * q + 3 * q * q)) return;
    values = memory.get(), noise = values + block_rows * q;
    coefficients = noise + block_rows * q;
    covariance = coefficients + q * q, products = covariance + q * q;
  }
  explicit operator bool() const { return positions && memory; }

  // Position 0 is the constant and variable v has position v + 1. With three variables of which
  // the second is missing, positions become 0, 1, 3, 2, with known = 3 and gaps = 1. One row
  // stands for the pattern, as all its masks are equal.
  void begin(const MissingPattern& next) {
    pattern = &next;
    const auto is_present = [&](int64_t k) {
      return k == 0 || incomplete.is_present(next.rows->observation, k - 1);
    };
    known = gaps = 0;
    for (int64_t k = 0; k < q; ++k)
      if (is_present(k)) positions[known++] = k;
    for (int64_t k = 0; k < q; ++k)
      if (!is_present(k)) positions[known + gaps++] = k;
  }

  /// Calls treat(rows, count) for every block of the pattern's rows, when the known values are
  /// there.
  template <class Treat>
  int32_t for_blocks(Treat treat) {
    // Columns are `count` apart and not block_rows, so a shorter last block is packed as well;
    // treat must use the same stride. Only known values are read from the data, so values that an
    // earlier draw filled in have no influence. A negative status ends the loop.
    int32_t status = RSG_SS_OK;
    for (int64_t first = 0, count; first < pattern->count && status >= 0; first += count) {
      count = std::min(block_rows, pattern->count - first);
      const IncompleteRow* const rows = pattern->rows + first;
      std::fill_n(values, count, 1.0);
      for (int64_t k = 1; k < known; ++k) {
        const int64_t v = positions[k] - 1;
        for (int64_t i = 0; i < count; ++i)
          values[k * count + i] =
              *incomplete.data.at(v, rows[i].observation) - incomplete.origin[v];
      }
      status = treat(rows, count);
    }
    return status;
  }

  /// Adds the products of some columns of values with all up to `end` to the sums.
  void add_products(int64_t count, int64_t first, int64_t columns, int64_t end, double* sums) {
    const double one = 1, zero = 0;
    LinearAlgebra<double>::gemm("T", "N", &columns, &end, &count, &one, values + first * count,
                                &count, values, &count, &zero, products, &columns);
    // Products among the chosen columns come out in both orders already. Those with columns before
    // `first` come once and are mirrored, so that the sums stay symmetric in full.
    for (int64_t j = 0; j < end; ++j) {
      for (int64_t i = 0; i < columns; ++i) {
        const int64_t a = positions[first + i], b = positions[j];
        sums[a * q + b] += products[j * columns + i];
        if (j < first) sums[b * q + a] += products[j * columns + i];
      }
    }
  }
};

template <class T>
int32_t add_observed(const IncompleteData<T>& incomplete, double* sums) {
  // Adds to what the caller put into sums. Each observation gives only the pairs that it has in
  // full; through the constant it adds 1 to sums[0], also when all its variables are missing.
  PatternWork<T> work(incomplete);
  if (!work) return RSG_SS_NO_MEMORY;
  for (int64_t k = 0; k < incomplete.pattern_count; ++k) {
    work.begin(incomplete.patterns[k]);
    work.for_blocks([&](const IncompleteRow*, int64_t count) {
      work.add_products(count, 0, work.known, work.known, sums);
      return RSG_SS_OK;
    });
  }
  return RSG_SS_OK;
}

/// Sweeps the model at what the pattern has, and only there, and reads off the regression: in
/// columns the coefficients of what it misses, and the covariance that is left.
template <class T>
static void regress(PatternWork<T>& work, double* model) {
  const int64_t q = work.q, known = work.known, gaps = work.gaps;
  const int64_t *const has = work.positions.get(), *const misses = has + known;
  // The sign of a diagonal element tells whether the model is swept there: below 0 it is. The
  // state is carried from one pattern to the next, so only the variables in which they differ cost
  // a sweep. The constant, at k = 0, is not swept here.
  for (int64_t a = 0; a < gaps; ++a)
    if (model[misses[a] * (q + 1)] < 0) sweep(q, model, misses[a], sweep_back);
  for (int64_t k = 1; k < known; ++k)
    if (model[has[k] * (q + 1)] > 0) sweep(q, model, has[k], sweep_out);
  for (int64_t a = 0; a < gaps; ++a) {
    const double* const row = model + misses[a] * q;
    // Each missing variable gets a column of `known` coefficients, the first for the constant, as
    // the product in add_missing expects.
    for (int64_t k = 0; k < known; ++k) work.coefficients[a * known + k] = row[has[k]];
    for (int64_t b = 0; b < gaps; ++b) work.covariance[a * gaps + b] = row[misses[b]];
  }
}

/// Adds random numbers of the covariance left, whose factor stands in its place, to the expected
/// values of a block, and writes them out.
template <class T>
static int32_t draw(PatternWork<T>& work, const IncompleteRow* rows, int64_t count,
                    const Imputation<T>& imputation) {
  const Observations<T>& data = work.incomplete.data;
  const int64_t gaps = work.gaps;
  // The draws have the mean 0, for which the products have room.
  std::fill_n(work.products, gaps, 0.0);
  constexpr int32_t by_inversion = 2, full_factor = 0;
  if (_rsgdRngGaussianMV(by_inversion, imputation.stream, static_cast<int32_t>(count), work.noise,
                         static_cast<int32_t>(gaps), full_factor, work.products,
                         work.covariance) < 0)
    return RSG_SS_IMPUTATION_FAILED;
  for (int64_t a = 0; a < gaps; ++a) {
    const int64_t v = work.positions[work.known + a] - 1;
    for (int64_t i = 0; i < count; ++i) {
      // The value stays about the origin and in double, as add_products needs it; only the copy
      // written out is shifted back and rounded to T.
      double& value = work.values[(work.known + a) * count + i];
      value += work.noise[i * gaps + a];
      const T drawn = static_cast<T>(value + work.incomplete.origin[v]);
      // The caller wants the missing values filled in, though tasks hold x as an input.
      const_cast<T&>(*data.at(v, rows[i].observation)) = drawn;
      // A row with offset 2 and two gaps fills places 2 and 3, in the order of the variables.
      if (imputation.simulated != nullptr) imputation.simulated[rows[i].offset + a] = drawn;
    }
  }
  return RSG_SS_OK;
}

template <class T>
int32_t add_missing(const IncompleteData<T>& incomplete, double* model,
                    const Imputation<T>* imputation, double* sums) {
  PatternWork<T> work(incomplete);
  if (!work) return RSG_SS_NO_MEMORY;
  const int64_t q = work.q;
  int32_t status = RSG_SS_OK;
  for (int64_t k = 0; k < incomplete.pattern_count && status == RSG_SS_OK; ++k) {
    work.begin(incomplete.patterns[k]);
    const int64_t known = work.known, gaps = work.gaps;
    // Complete observations are already in the sums of the observed.
    if (gaps == 0) continue;
    regress(work, model);
    if (imputation != nullptr) {
      int64_t info = 0;
      // The factor replaces the covariance, for draw to use. Upper by columns is the same as lower
      // by rows.
      LinearAlgebra<double>::potrf("U", &gaps, work.covariance, &gaps, &info);
      if (info != 0) return RSG_SS_GAPS_NOT_POSITIVE;
    } else {
      const int64_t* const misses = work.positions.get() + known;
      const auto rows = static_cast<double>(work.pattern->count);
      // The expectation of a product is the product of the expectations plus the covariance left.
      // For 4 rows with expected value 2 and variance 0.5, this adds 2 and add_products 16. Drawn
      // values scatter by themselves and need no such term.
      for (int64_t a = 0; a < gaps; ++a)
        for (int64_t b = 0; b < gaps; ++b)
          sums[misses[a] * q + misses[b]] += rows * work.covariance[a * gaps + b];
    }
    status = work.for_blocks([&](const IncompleteRow* rows, int64_t count) {
      const double one = 1, zero = 0;
      // The expected values go right behind the known columns, so that values then holds all q
      // columns of the block.
      LinearAlgebra<double>::gemm("N", "N", &count, &gaps, &known, &one, work.values, &count,
                                  work.coefficients, &known, &zero, work.values + known * count,
                                  &count);
      const int32_t drawn = imputation == nullptr ? 0 : draw(work, rows, count, *imputation);
      // Starts at `known`, because pairs of two known values are in the sums of the observed and
      // would count twice.
      if (drawn >= 0) work.add_products(count, known, gaps, q, sums);
      return drawn;
    });
  }
  return status;
}

template <class T>
int32_t maximise_likelihood(const IncompleteData<T>& incomplete, const double* observed_sums,
                            int64_t iterations, double accuracy, double* model) {
  const int64_t q = incomplete.order();
  const Scratch<double> memory(2 * q * q);
  if (!memory) return RSG_SS_NO_MEMORY;
  double *const sums = memory.get(), *const last = sums + q * q;
  double change = 0;
  // The first step runs whatever the accuracy is. With accuracy 0 the change is never below it, so
  // all iterations are used up; with no iterations the given model stays.
  for (int64_t i = 0; i < iterations && (i == 0 || !(change < accuracy)); ++i) {
    // add_missing sweeps the model in place, so the old one must be copied before. After an error
    // the model is left swept.
    std::copy_n(model, q * q, last);
    std::copy_n(observed_sums, q * q, sums);
    const int32_t status = add_missing<T>(incomplete, model, nullptr, sums);
    if (status != RSG_SS_OK) return status;
    sums_to_model(q, sums, incomplete.n);
    std::copy_n(sums, q * q, model);
    change = 0;
    // The largest absolute difference counts: changes of 0.01 and -0.03 give 0.03. Element 0
    // belongs to the constant and is left out.
    for (int64_t k = 1; k < q * q; ++k)
      if (std::fabs(model[k] - last[k]) > change) change = std::fabs(model[k] - last[k]);
  }
  return RSG_SS_OK;
}

// The header only declares these templates, so a further element type needs its own line below to
// link.
#define INSTANTIATE(T)                                                                            \
  template int64_t count_missing(const Observations<T>&, int64_t);                                \
  template int32_t group_observations(const Observations<T>&, int64_t, IncompleteData<T>&);       \
  template int32_t add_observed(const IncompleteData<T>&, double*);                               \
  template int32_t add_missing(const IncompleteData<T>&, double*, const Imputation<T>*, double*); \
  template int32_t maximise_likelihood(const IncompleteData<T>&, const double*, int64_t, double,  \
                                       double*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace ozr

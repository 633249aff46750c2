// Observations with missing values, and a normal model of them.
#pragma once

#include <limits>

#include "frame/scratch.h"
#include "numeric/packs.h"
#include "ozr_random.h"
#include "statistics/task/observations.h"

namespace ozr {

/// A missing value is a quiet NaN with its sign set. Other NaNs count as observed.
template <class T>
bool is_missing(T x) {
  return bits(x) >= (bits(std::numeric_limits<T>::quiet_NaN()) | sign_bit<T>);
}

struct IncompleteRow {
  int64_t observation;
  int64_t offset;  // the number of missing values in the observations before
};
/// Observations that miss the same variables.
struct MissingPattern {
  const IncompleteRow* rows;
  int64_t count;
};

template <class T>
struct IncompleteData {
  Observations<T> data;
  int64_t n;
  Scratch<uint64_t> present;  // for each observation, a bit for each variable in words() words
  Scratch<IncompleteRow> rows;
  Scratch<MissingPattern> patterns;  // in the order in which they appear
  int64_t pattern_count;
  /// The mean of what is observed of each variable. Sums and models are about it, so that a mean
  /// far from 0 costs no digits.
  Scratch<double> origin;

  /// The order of the model's matrix, as sweep.h tells.
  int64_t order() const { return data.variables + 1; }
  int64_t words() const { return (data.variables + 63) / 64; }
  bool is_present(int64_t observation, int64_t v) const {
    return (present[observation * words() + v / 64] >> v % 64 & 1) != 0;
  }
};

template <class T>
int64_t count_missing(const Observations<T>& data, int64_t n);

/// Groups the observations by what they miss. The status is an error when there is no memory.
template <class T>
int32_t group_observations(const Observations<T>& data, int64_t n, IncompleteData<T>& result);

/// The sums of products, in full, of what is observed.
template <class T>
int32_t add_observed(const IncompleteData<T>& incomplete, double* sums);

/// Where random numbers for missing values come from, and where the values go to, beside their
/// places among the observations.
template <class T>
struct Imputation {
  rsgStreamState* stream;
  T* simulated;  // the missing values, observation by observation; or null
};

/// Adds what is missing to the sums of the observed: its expectation under the model, or values
/// drawn from it. The model is left swept in some way.
template <class T>
int32_t add_missing(const IncompleteData<T>& incomplete, double* model,
                    const Imputation<T>* imputation, double* sums);

/// The most likely model, by expectation and maximisation, from the given one on: until no element
/// changes by more than the accuracy.
template <class T>
int32_t maximise_likelihood(const IncompleteData<T>& incomplete, const double* observed_sums,
                            int64_t iterations, double accuracy, double* model);

}  // namespace ozr

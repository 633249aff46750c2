// The observations that the statistics routines work on.
#pragma once

#include <cstdint>

namespace ozr {

/// A matrix of observations in either storage, with a weight for each observation or none.
template <class T>
struct Observations {
  const T* x;
  int64_t variable_stride, observation_stride;
  int64_t variables;
  const T* weights;
  const int64_t* chosen = nullptr;  // the places of the variables in the matrix; null for all of it

  int64_t place(int64_t variable) const { return chosen == nullptr ? variable : chosen[variable]; }
  const T* at(int64_t variable, int64_t observation) const {
    return x + place(variable) * variable_stride + observation * observation_stride;
  }
  /// Whether loops should run over the values of one observation. Those of a single variable stand
  /// together in both storages.
  bool by_observation() const { return variable_stride == 1 && variables > 1; }
};

}  // namespace ozr

// Streams of every basic generator, every distribution, and the functions beside them.
#include <sstream>
#include <tuple>

#include "digest.h"
#include "ozr_generators.h"
#include "ozr_random.h"

namespace digest {
namespace {

using Parameters = std::vector<uint32_t>;

// The caller owns the stream and has to delete it. Without arguments it is a Mersenne Twister with
// seed 1, the same start for each distribution.
rsgStreamState* new_stream(int32_t id = RSG_MT19937, const Parameters& parameters = {1}) {
  rsgStreamState* stream = nullptr;
  FIND(__rsgNewStreamEx)(&stream, id, static_cast<int32_t>(parameters.size()), parameters.data());
  return stream;
}

/// Draws in blocks of uneven sizes: draw(n, r) of elements that have `size` numbers.
template <class T, class Draw>
void draw_blocks(uint64_t& hash, int size, Draw draw) {
  // The stream runs on from block to block, 4094 elements in all, so the single element after the
  // block of 1000 also shows whether the position was kept across calls.
  for (const int32_t n : {1, 2, 3, 5, 17, 64, 1000, 1, 3001}) {
    std::vector<T> r(static_cast<size_t>(n) * size);
    // The status goes into the hash before the numbers, so a failing call shows even if it leaves
    // the zeros of r untouched.
    add(hash, draw(n, r.data()));
    add(hash, r);
  }
}

// ---- Basic generators ----

void draw_everything(const std::string& name, rsgStreamState* stream) {
  // The unnamed third parameter only carries the type of the elements, from which T is deduced.
  const auto print_blocks = [&]<class T>(const char* kind, int size, T, auto draw) {
    uint64_t hash = 0;
    draw_blocks<T>(hash, size, draw);
    print(name + " " + kind, hash);
  };
  // The words of some generators have 16 bytes.
  print_blocks("words", 4, uint32_t{},
               [&](int32_t n, uint32_t* r) { return FIND(_rsgiRngUniformBits)(0, stream, n, r); });
  print_blocks("doubles", 1, double{},
               [&](int32_t n, double* r) { return FIND(_rsgdRngUniform)(0, stream, n, r, -1, 2); });
  print_blocks("floats", 1, float{},
               [&](int32_t n, float* r) { return FIND(_rsgsRngUniform)(0, stream, n, r, -1, 2); });
  print_blocks("32 bits", 1, uint32_t{}, [&](int32_t n, uint32_t* r) {
    return FIND(_rsgiRngUniformBits32)(0, stream, n, r);
  });
  print_blocks("64 bits", 1, uint64_t{}, [&](int32_t n, uint64_t* r) {
    return FIND(_rsgiRngUniformBits64)(0, stream, n, r);
  });
  // The saved state is hashed after all the draws, which reveals a difference in the state that
  // the numbers drawn so far did not show. The stream itself tells how many bytes it needs.
  std::vector<char> memory(FIND(__rsgGetStreamSize)(stream));
  // print takes its results by reference, and arguments are evaluated before the call, so the
  // bytes hashed are those the save has written.
  print(name + " saved", FIND(__rsgSaveStreamM)(stream, memory.data()), memory);
}

void basic_generators() {
  // The name is only a label for the output. The parameters are seeds, except for Sobol and
  // Niederreiter, where the one number is the count of dimensions. An offset added to an id picks
  // one member of a family.
  const struct {
    const char* name;
    int32_t id;
    Parameters parameters;
  } generators[] = {{"MCG31M1", RSG_MCG31M1, {7}},
                    {"R250", RSG_R250, {7}},
                    {"MRG32K3A", RSG_MRG32K3A, {7, 8, 9, 10}},
                    {"MCG59", RSG_MCG59, {7, 8}},
                    {"WH", RSG_WH, {7}},
                    {"WH+272", RSG_WH + 272, {7, 8, 9}},
                    {"MT19937", RSG_MT19937, {7}},
                    {"MT19937-array", RSG_MT19937, {7, 8, 9}},
                    {"MT2203", RSG_MT2203, {7}},
                    {"MT2203+1", RSG_MT2203 + 1, {7}},
                    {"MT2203+6023", RSG_MT2203 + 6023, {7, 8}},
                    {"SFMT19937", RSG_SFMT19937, {7}},
                    {"Sobol-1", RSG_SOBOL, {1}},
                    {"Sobol-3", RSG_SOBOL, {3}},
                    {"Sobol-40", RSG_SOBOL, {40}},
                    {"Niederreiter-1", RSG_NIEDERR, {1}},
                    {"Niederreiter-5", RSG_NIEDERR, {5}},
                    {"Niederreiter-318", RSG_NIEDERR, {318}}};
  for (const auto& [name, id, parameters] : generators) {
    rsgStreamState* stream = new_stream(id, parameters);
    draw_everything(name, stream);
    // The skips start where the draws above ended, and they add up. Ids below RSG_SOBOL move by
    // 2^45 + 1000001, the others by 12345 + 1000001 = 1012346. The statuses are only hashed, and
    // drawing goes on whatever they are.
    print(std::string(name) + " skips", FIND(__rsgSkipAheadStream)(stream, 1000001),
          FIND(__rsgSkipAheadStream)(stream, id < RSG_SOBOL ? uint64_t{1} << 45 : 12345));
    draw_everything(std::string(name) + " after a skip", stream);
    FIND(__rsgDeleteStream)(&stream);

    // Quasi-random generators leap to one of their dimensions.
    stream = new_stream(id, parameters);
    const bool quasi = id == RSG_SOBOL || id == RSG_NIEDERR;
    // An ordinary generator keeps elements 1, 4, 7 and so on, the second of three interleaved
    // streams. The quasi-random ones are asked for dimension 0.
    print(std::string(name) + " leaps",
          FIND(__rsgLeapfrogStream)(stream, quasi ? 0 : 1, quasi ? 0x7FFFFFFF : 3));
    draw_everything(std::string(name) + " after a leap", stream);
    FIND(__rsgDeleteStream)(&stream);
  }
}

/// Numbers of the caller's, counted up from 1/64 on.
template <class T>
int32_t count_up(rsgStreamState*, int32_t* n, T* buffer, int32_t*, int32_t* nmax, int32_t* idx) {
  // The buffer is a ring: with 50 places, a start at 48 and 4 numbers wanted, places 48, 49, 0 and
  // 1 are filled. Each call counts from the beginning again. Real values start at 1/64 and reach
  // 50/64 for a full buffer, so they stay strictly between 0 and 1.
  for (int32_t i = 0; i < *nmax; ++i)
    buffer[(*idx + i) % *n] = static_cast<T>(std::is_integral_v<T> ? i << 20 : (i + 1) / 64.0);
  return *nmax;
}

void abstract_streams() {
  rsgStreamState *words = nullptr, *doubles = nullptr, *floats = nullptr;
  // With 50 places the buffers are smaller than the larger blocks, so the callback has to refill
  // them within a single draw. They stay alive until the streams are deleted at the end.
  std::vector<uint32_t> word_buffer(50);
  std::vector<double> double_buffer(50);
  std::vector<float> float_buffer(50);
  FIND(__rsgiNewAbstractStream)(&words, 50, word_buffer.data(), count_up<uint32_t>);
  FIND(__rsgdNewAbstractStream)(&doubles, 50, double_buffer.data(), 0, 1, count_up<double>);
  FIND(__rsgsNewAbstractStream)(&floats, 50, float_buffer.data(), 0, 1, count_up<float>);
  uint64_t hash[3] = {};
  draw_blocks<int32_t>(
      hash[0], 1, [&](int32_t n, int32_t* r) { return FIND(_rsgiRngPoisson)(0, words, n, r, 3); });
  draw_blocks<double>(hash[1], 1, [&](int32_t n, double* r) {
    return FIND(_rsgdRngGaussian)(2, doubles, n, r, 0, 1);
  });
  draw_blocks<float>(hash[2], 1, [&](int32_t n, float* r) {
    return FIND(_rsgsRngGaussian)(2, floats, n, r, 0, 1);
  });
  print("abstract words", hash[0]), print("abstract doubles", hash[1]);
  print("abstract floats", hash[2]);
  for (rsgStreamState* stream : {words, doubles, floats}) FIND(__rsgDeleteStream)(&stream);
}

// ---- Distributions ----

/// One line for each method and each row of parameters. The next word of the stream tells whether
/// as many numbers were used.
template <class T, class... P>
void distribution(const std::string& name, std::initializer_list<int32_t> methods,
                  std::initializer_list<std::tuple<P...>> rows) {
  // Forms names such as "_rsgdRngGamma", with i for integers and otherwise d or s.
  const std::string entry = std::string("_rsg") + (std::is_integral_v<T> ? 'i' : letter<T>)+"Rng";
  // The signature is put together from T and P, and the look-up goes by name alone. The template
  // arguments must therefore match the library's prototype exactly, as nothing reports a mismatch.
  const auto function = find<int32_t(int32_t, rsgStreamState*, int32_t, T*, P...)>(entry + name);
  for (const int32_t method : methods) {
    for (const auto& row : rows) {
      // A new stream for each row keeps the lines independent, so a row can be added or removed
      // without changing the others.
      rsgStreamState* stream = new_stream();
      std::ostringstream line;
      line << entry << name << " method " << method << " of";
      uint64_t hash = 0;
      uint32_t next = 0;
      // Unpacks the row once for both uses, the label and the calls. Streams print six significant
      // digits by default, so rows that differ only beyond these would get the same label.
      std::apply(
          [&](auto... p) {
            (line << ... << (' ' + (std::ostringstream() << p).str()));
            draw_blocks<T>(hash, 1,
                           [&](int32_t n, T* r) { return function(method, stream, n, r, p...); });
          },
          row);
      FIND(_rsgiRngUniformBits)(0, stream, 1, &next);
      print(line.str(), hash, next);
      FIND(__rsgDeleteStream)(&stream);
    }
  }
}

template <class T>
void continuous_distributions() {
  distribution<T, T, T>("Uniform", {0, RSG_METHOD_CLAMP}, {{0, 1}, {-1e5, 3}, {1, 1.0001}});
  distribution<T, T, T>("Gaussian", {0, 1, 2}, {{0, 1}, {1e5, 0.1}, {-3, 1e10}});
  distribution<T, T, T, T, T>("Lognormal", {0, 1}, {{0, 1, 0, 1}, {-2, 0.01, 5, 100}});
  for (const char* name : {"Exponential", "Laplace", "Cauchy", "Gumbel", "Rayleigh"})
    distribution<T, T, T>(name, {0, RSG_METHOD_CLAMP}, {{0, 1}, {-100, 0.01}, {3, 1e10}});
  distribution<T, T, T, T>("Weibull", {0}, {{1, 0, 1}, {0.1, 0, 1}, {2.5, 3, 10}, {100, 0, 1}});
  // The first number is the shape, from 0.01 to 1e6, with 0.99, 1 and 1.01 close around the point
  // below which the density grows without bound at zero.
  distribution<T, T, T, T>("Gamma", {0},
                           {{0.01, 0, 1},
                            {0.1, 0, 1},
                            {0.5, 1, 2},
                            {0.61, 0, 1},
                            {0.99, 0, 1},
                            {1, 0, 1},
                            {1.01, 0, 1},
                            {3, -1, 5},
                            {1000, 0, 1},
                            {1e6, 0, 1}});
  // The first two numbers are the shapes. The rows have both below 1, both equal to 1, one on each
  // side of 1, and both above 1, up to a million.
  distribution<T, T, T, T, T>("Beta", {0},
                              {{0.01, 0.02, 0, 1},
                               {0.1, 0.5, 0, 1},
                               {0.5, 0.5, 0, 1},
                               {1, 1, 0, 1},
                               {0.9, 0.9, 0, 1},
                               {0.5, 3, 0, 1},
                               {3, 0.5, -1, 7},
                               {1, 4, 0, 1},
                               {2, 3, 0, 1},
                               {1000, 10, 0, 1},
                               {1e6, 1e6, 0, 1}});
  for (const int32_t dimensions : {1, 2, 5, 40}) {
    for (const int32_t storage : {0, 1, 2}) {
      for (const int32_t method : {0, 1, 2}) {
        const auto mean = numbers<T>(dimensions, -3, 3);
        // The full square is there for each storage kind, so that none can read past the end.
        const auto factor = numbers<T>(dimensions * dimensions, 0.1, 1);
        rsgStreamState* stream = new_stream();
        uint64_t hash = 0;
        // Here n counts vectors, and draw_blocks makes room for that many times the dimensions:
        // 3001 vectors of 40 are 120040 numbers.
        draw_blocks<T>(hash, dimensions, [&](int32_t n, T* r) {
          return FIND_FOR(T, _rsg, RngGaussianMV)(method, stream, n, r, dimensions, storage,
                                                  mean.data(), factor.data());
        });
        print(std::string("_rsg") + letter<T> + "RngGaussianMV method " + std::to_string(method) +
                  " of " + std::to_string(dimensions) + " storage " + std::to_string(storage),
              hash);
        FIND(__rsgDeleteStream)(&stream);
      }
    }
  }
}

void discrete_distributions() {
  using I = int32_t;
  // The last range is 4000000000 wide, more than a signed 32-bit integer holds, so the width
  // cannot be computed in that type.
  distribution<I, I, I>("Uniform", {0}, {{0, 2}, {-5, 1000}, {-2000000000, 2000000000}});
  for (const char* name : {"Bernoulli", "Geometric"})
    distribution<I, double>(name, {0}, {{1e-6}, {0.01}, {0.5}, {0.99}});
  // The last two rows have the probabilities 0 and 1, where chance plays no part. The status is in
  // the hash, so refusing them would show as well.
  distribution<I, I, double>("Binomial", {0},
                             {{1, 0.5},
                              {10, 0.01},
                              {10, 0.3},
                              {100, 0.3},
                              {100, 0.7},
                              {1000, 0.01},
                              {1000, 0.99},
                              {1000000, 0.4},
                              {1000000000, 0.5},
                              {5, 0},
                              {5, 1}});
  distribution<I, I, I, I>("Hypergeometric", {0},
                           {{20, 5, 10},
                            {1000, 100, 300},
                            {1000, 500, 500},
                            {1000, 900, 10},
                            {100000, 1000, 30000},
                            {1000000000, 100000, 400000000}});
  distribution<I, double, double>(
      "Negbinomial", {0},
      {{0.01, 0.5}, {0.5, 0.01}, {1, 0.3}, {1.5, 0.99}, {10, 0.1}, {1000, 0.5}, {1e5, 0.01}});
  distribution<I, double>("Poisson", {0, 1},
                          {{0.001}, {0.1}, {1}, {9}, {26}, {28}, {100}, {1e3}, {1e5}, {1e8}});
  for (const double most : {1.0, 30.0, 1e4, 1e8}) {
    // Each number drawn has a mean of its own, and each block reads from the start of the array.
    // It must stay at least as long as the largest block, 3001.
    const auto means = numbers<double>(4000, most / 100, most);
    rsgStreamState* stream = new_stream();
    uint64_t hash = 0;
    draw_blocks<I>(hash, 1, [&](int32_t n, I* r) {
      return FIND(_rsgiRngPoissonV)(0, stream, n, r, means.data());
    });
    print("_rsgiRngPoissonV up to " + std::to_string(most), hash);
    FIND(__rsgDeleteStream)(&stream);
  }
}

// ---- The functions beside them ----

void scalar_functions() {
  // Both arrays have the same count and thus the same seed, so x is -20 + 220 * p up to rounding.
  // About one in eleven values of x is negative, and any NaN that comes of it hashes like every
  // other.
  const auto x = numbers<double>(2000, -20, 200), p = numbers<double>(2000, 0, 1);
  for (const char* name : {"__rsgdLGamma", "__rsgdFloor", "__rsgdLn", "__rsgdSqrt"}) {
    std::vector<double> r;
    for (const double value : x) r.push_back(find<double(double)>(name)(value));
    print(name, r);
  }
  for (const char* name : {"__rsgdChi2CDF", "__rsgdChi2PDF", "__rsgdChi2ICDF"}) {
    const auto function = find<double(double, double)>(name);
    std::vector<double> r;
    for (const double freedom : {0.5, 1.0, 2.0, 7.0, 100.0, 1e5})
      for (size_t i = 0; i < 200; ++i)
        r.push_back(function(freedom, name[8] == 'I' ? p[i] : 3 * p[i] * freedom));
    print(name, r);
  }
  std::vector<float> logarithms;
  for (const double value : x) logarithms.push_back(FIND(__rsgsLn)(static_cast<float>(value)));
  print("__rsgsLn", logarithms);
  std::vector<uint32_t> state = {1, 2, 3}, factors = {4, 5, 6};
  // Must come before the print, which hashes state as this call leaves it. The exponents are above
  // 2^32, so cutting them to 32 bits would change the results.
  FIND(__rsgiVect3PowMod)(state.data(), factors.data(), 4294967087, 123456789012345);
  print("powers", FIND(__rsgiPowMod2P31M1)(7, 123456789012345), state,
        FIND(__rsgiPowMod2P59)(7, 123456789012345), FIND(__rsgiPowMod)(7, 12345678901, 1000003));
}

template <class T>
void sorting_and_matrices() {
  const std::string precision = std::string(" ") + letter<T>;
  const auto x = numbers<T>(5000, -1, 1);
  // Each function works in place, so each gets its own copy of the same numbers.
  std::vector<T> sorted = x, steps = x, parted = x;
  print("QSort" + precision, FIND_FOR(T, __rsg, QSort)(5000, sorted.data()), sorted);
  // 2500 elements that lie two apart span the 5000. The whole array is hashed, so a change to the
  // elements in between shows too.
  print("QSortStep" + precision, FIND_FOR(T, __rsg, QSortStep)(2500, steps.data(), 2), steps);
  // Only the returned value is hashed; the order in which the array is left may change without
  // changing the line.
  print("QSortSelect" + precision, FIND_FOR(T, __rsg, QSortSelect)(5000, parted.data(), 1234));
  for (const int n : {1, 3, 20}) {
    // The second matrix has negative eigenvalues.
    for (const T diagonal : {T(n), T(0.4)}) {
      std::vector<T> tested = numbers<T>(n * n, 0.2, 0.8), inverse;
      // Mirrors the upper triangle into the lower one and sets the diagonal. With n on the
      // diagonal the others in a row add up to less than 0.8 * (n - 1), so that matrix is positive
      // definite.
      for (int i = 0; i < n; ++i)
        for (int j = 0; j <= i; ++j) tested[i * n + j] = i == j ? diagonal : tested[j * n + i];
      // Copied once the matrix is symmetric and before TestCovRank gets it, so both functions
      // start from the same numbers.
      inverse = tested;
      const std::string which = precision + " " + std::to_string(n) + (diagonal < 1 ? " bad" : "");
      print("TestCovRank" + which, FIND_FOR(T, __rsg, TestCovRank)(n, tested.data()), tested);
      print("InvCov" + which, FIND_FOR(T, __rsg, InvCov)(n, inverse.data()), inverse);
    }
  }
}

}  // namespace

// Each part makes its own streams and inputs, so the order decides only where the lines appear in
// the output.
void random_numbers() {
  basic_generators();
  abstract_streams();
  continuous_distributions<double>();
  continuous_distributions<float>();
  discrete_distributions();
  scalar_functions();
  sorting_and_matrices<double>();
  sorting_and_matrices<float>();
}

}  // namespace digest

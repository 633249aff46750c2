// Every vector function at every level, over ranges of arguments that take different ways.
#include <bit>
#include <cmath>
#include <limits>

#include "digest.h"
#include "ozr_vector_math.h"

namespace digest {
namespace {

using Names = std::initializer_list<const char*>;

// The values index range_names. all_bits_flushed draws the same arguments as all_bits; only the
// mode of the library differs, so the two lines show what flushing changes.
enum Range { ordinary, from_0_to_1, near_1, positive, all_bits, special, all_bits_flushed };
const char* const range_names[] = {"ordinary", "from 0 to 1", "near 1",          "positive",
                                   "all bits", "special",     "all bits flushed"};

template <class Real>
Real argument(Range range, std::mt19937_64& random) {
  using Limits = std::numeric_limits<Real>;
  using Bits = std::conditional_t<sizeof(Real) == 8, uint64_t, uint32_t>;
  // Signs are added later. Limits::min() is the smallest normal number and denorm_min() the
  // smallest of all above 0. 170 lies just below the point where the gamma function overflows in
  // double, and exp(1000) is beyond it.
  constexpr Real specials[] = {0,
                               1,
                               2,
                               0.5,
                               3,
                               170,
                               1000,
                               Limits::infinity(),
                               Limits::quiet_NaN(),
                               Limits::max(),
                               Limits::min(),
                               Limits::denorm_min()};
  // The upper 53 bits give a double from 0 to 1 - 2^-53, without rounding. Turned into a float,
  // the largest of them round to 1.
  const double u = static_cast<double>(random() >> 11) * 0x1p-53;
  // A float takes the lower 32 bits. Infinities, NaNs and denormals can all come out.
  const Real any = std::bit_cast<Real>(static_cast<Bits>(random()));
  switch (range) {
    case ordinary:
      return static_cast<Real>(20 * u - 10);
    case from_0_to_1:
      return static_cast<Real>(u);
    case near_1:
      // The distance from 1 falls from 2^-1 towards 2^-51, evenly in the exponent, on a random
      // side. For u = 0.5 it is 2^-26, which a float can no longer tell from 1.
      return static_cast<Real>(1 + std::copysign(std::exp2(-1 - 50 * u), any));
    case positive:
      // Takes magnitudes from the whole range of exponents; zeros, denormals, infinities and NaNs
      // become 1.
      return std::isnormal(any) ? std::fabs(any) : 1;
    case special:
      // About four in five values are common ones from 0 to 10, so special values sit beside them
      // within one vector and must not disturb their neighbours.
      return u < 0.8 ? static_cast<Real>(10 * u)
                     : std::copysign(specials[random() % std::size(specials)], any);
    default:
      return any;
  }
}

/// Complex numbers are pairs of real ones in memory.
template <class T, class Real>
std::vector<T> arguments(Range range, size_t count, int seed) {
  // The standard fixes the sequence of this generator, so two runs with different libraries get
  // identical arguments.
  std::mt19937_64 random(seed);
  std::vector<Real> parts(count * sizeof(T) / sizeof(Real));
  for (Real& part : parts) part = argument<Real>(range, random);
  std::vector<T> result(count);
  std::memcpy(result.data(), parts.data(), count * sizeof(T));
  return result;
}

template <class Real>
Names levels() {
  // The lists must be static: an initializer_list only points to its array, which would otherwise
  // be gone after the return.
  static constexpr Names wide = {"", "_HA", "_50", "_26"}, narrow = {"", "_HA", "_21", "_11"};
  return sizeof(Real) == 8 ? wide : narrow;
}

/// Calls functions with 1 to 40 elements and with many. `call` brings them all into one form, with
/// two arrays of arguments and two of results.
template <class Real, class In, class Out, class Function, class Call>
void digest_functions(char letter, Names names, Call call) {
  // 1 + 2 + ... + 40 = 820 elements for the short calls and 5003 for the long one, 5823 in all.
  constexpr int small = 40, many = 5003, all = small * (small + 1) / 2 + many;
  for (const Range range :
       {ordinary, from_0_to_1, near_1, positive, all_bits, special, all_bits_flushed}) {
    // Different seeds keep the two arguments independent. All functions and levels of a range
    // share these arrays.
    const auto a = arguments<In, Real>(range, all, 1), b = arguments<In, Real>(range, all, 2);
    FIND(_efnSetMode)(range == all_bits_flushed ? EFN_FLUSH_ON : EFN_FLUSH_OFF);
    for (const char* const name : names) {
      for (const char* const level : levels<Real>()) {
        const std::string entry = std::string("_efn") + letter + name + level;
        const auto function = find<Function>(entry);
        // Fresh zeros for every function, so nothing of the previous one gets into the hash. Where
        // a function has one result, r2 stays zero.
        std::vector<Out> r(all), r2(all);
        std::vector<int32_t> statuses;
        // Moves at by the old n before n grows. The call with 40 elements starts at 780, the long
        // one at 820, and then at reaches 5823 and the loop ends. The changing offsets also vary
        // the alignment of the arrays.
        for (int n = 1, at = 0; at < all; at += n, n = n < small ? n + 1 : many) {
          // Without this, a status could stem from an earlier call. Many arguments lie outside a
          // function's domain, so the statuses are part of what is compared.
          FIND(_efnClearErrStatus)();
          call(function, n, &a[at], &b[at], &r[at], &r2[at]);
          statuses.push_back(FIND(_efnGetErrStatus)());
        }
        print(entry + " " + range_names[range], r, r2, statuses);
      }
    }
  }
  // The mode belongs to the library and outlasts this function; packing, which sets none, runs
  // afterwards.
  FIND(_efnSetMode)(EFN_FLUSH_OFF);
}

// ---- The shapes of functions ----

template <class Real, class In, class Out>
void one_argument(char letter, Names names) {
  digest_functions<Real, In, Out, void(int32_t, const In*, Out*)>(
      letter, names, [](auto f, int32_t n, const In* a, const In*, Out* r, Out*) { f(n, a, r); });
}
template <class Real, class T>
void two_arguments(char letter, Names names) {
  digest_functions<Real, T, T, void(int32_t, const T*, const T*, T*)>(
      letter, names, [](auto f, int32_t n, const T* a, const T* b, T* r, T*) { f(n, a, b, r); });
  // The exponent is a single number, the first of b in each call, so a range tries 41 exponents.
  digest_functions<Real, T, T, void(int32_t, const T*, T, T*)>(
      letter, {"Powx"},
      [](auto f, int32_t n, const T* a, const T* b, T* r, T*) { f(n, a, *b, r); });
}
template <class T>
void other_shapes(char letter) {
  digest_functions<T, T, T, void(int32_t, const T*, T*, T*)>(
      letter, {"SinCos", "Modf"},
      [](auto f, int32_t n, const T* a, const T*, T* r, T* r2) { f(n, a, r, r2); });
  digest_functions<T, T, T, void(int32_t, const T*, const T*, T, T, T, T, T*)>(
      letter, {"LinearFrac"},
      [](auto f, int32_t n, const T* a, const T* b, T* r, T*) { f(n, a, b, 3, -1, 0.3, 2, r); });
}

/// Packing and unpacking by a stride, by indices and by a mask.
template <class Real, class T>
void packing(char letter) {
  // Both arrays have 300 elements, because a stride of 3 reaches up to element 297.
  constexpr int n = 100, stride = 3;
  const auto a = arguments<T, Real>(ordinary, n * stride, 1);
  std::vector<int32_t> which(n);
  // Serves as indices and as a mask. Multiples of 3 give 0, others 7i modulo 100: 1 gives 7, 2
  // gives 14, 16 gives 12. All stay below n, and since 7 and 100 share no factor, the nonzero ones
  // are distinct.
  for (int i = 0; i < n; ++i) which[i] = i * 7 % n * (i % 3 != 0);
  // The unnamed pointer is never called; its type alone tells the signature for find. y starts as
  // zeros, so elements that the function skips have a known value.
  const auto run = [&]<class... P>(const char* name, void (*)(P...), auto call) {
    for (const char* const level : levels<Real>()) {
      const std::string entry = std::string("_efn") + letter + name + level;
      std::vector<T> y(n * stride);
      call(find<void(P...)>(entry), y.data());
      print(entry, y);
    }
  };
  using GatherStride = void (*)(int32_t, const T*, int32_t, T*);
  using Gather = void (*)(int32_t, const T*, const int32_t*, T*);
  using ScatterStride = void (*)(int32_t, const T*, T*, int32_t);
  using Scatter = void (*)(int32_t, const T*, T*, const int32_t*);
  run("PackI", GatherStride{}, [&](auto f, T* y) { f(n, a.data(), stride, y); });
  run("UnpackI", ScatterStride{}, [&](auto f, T* y) { f(n, a.data(), y, stride); });
  for (const char* const name : {"PackV", "PackM"})
    run(name, Gather{}, [&](auto f, T* y) { f(n, a.data(), which.data(), y); });
  for (const char* const name : {"UnpackV", "UnpackM"})
    run(name, Scatter{}, [&](auto f, T* y) { f(n, a.data(), y, which.data()); });
}

// Each name is looked up at all four levels, so a function added here needs an entry for every one
// of them.
template <class T>
void real_functions(char letter) {
  one_argument<T, T, T>(
      letter,
      {"Exp",     "Expm1",   "Ln",     "Log10",      "Log1p", "Pow2o3", "Pow3o2", "Sqr",
       "Sqrt",    "InvSqrt", "Cbrt",   "InvCbrt",    "Inv",   "Sin",    "Cos",    "Tan",
       "Asin",    "Acos",    "Atan",   "Sinh",       "Cosh",  "Tanh",   "Asinh",  "Acosh",
       "Atanh",   "Erf",     "Erfc",   "ErfInv",     "Abs",   "Floor",  "Ceil",   "Trunc",
       "ErfcInv", "CdfNorm", "LGamma", "CdfNormInv", "Rint",  "Round",  "TGamma", "NearbyInt"});
  two_arguments<T, T>(letter, {"Pow", "Hypot", "Atan2", "Add", "Sub", "Mul", "Div"});
  other_shapes<T>(letter);
  packing<T, T>(letter);
}

// Real sets the levels and the random parts, T the elements, so complex functions follow the
// levels of their precision.
template <class Real, class T>
void complex_functions(char letter) {
  one_argument<Real, T, T>(
      letter, {"Exp", "Ln", "Log10", "Sqrt", "Sin", "Cos", "Tan", "Asin", "Acos", "Atan", "Sinh",
               "Cosh", "Tanh", "Conj", "Asinh", "Acosh", "Atanh"});
  one_argument<Real, T, Real>(letter, {"Abs", "Arg"});
  one_argument<Real, Real, T>(letter, {"CIS"});
  two_arguments<Real, T>(letter, {"Pow", "Add", "Sub", "Mul", "MulByConj", "Div"});
  packing<Real, T>(letter);
}

}  // namespace

// The letter must fit the types, since a symbol found by its name carries no signature that could
// be checked.
void vector_math() {
  real_functions<double>('d');
  real_functions<float>('s');
  complex_functions<double, ozrComplexDouble>('z');
  complex_functions<float, ozrComplexFloat>('c');
}

}  // namespace digest

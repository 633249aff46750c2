// The mode word, the error reports and the registers, seen through the double exponential.
#include <fenv.h>
#include <gtest/gtest.h>
#include <xmmintrin.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "ozr_vector_tables.h"
#include "platform/platform.h"
#include "vector_math/control/environment.h"
#include "vector_math/control/function_list.h"
#include "vector_math/control/kernel.h"
#include "vector_math/control/thread_state.h"

namespace {

constexpr double infinity = std::numeric_limits<double>::infinity();

/// Runs on a thread of its own: a state as a program finds it at first use.
template <class Body>
void on_new_thread(Body body) {
  // Joining before the return lets a body capture its caller's locals by reference. errno and the
  // control registers belong to the thread, so what a body does to them ends with it.
  std::thread(body).join();
}

struct Modes : testing::Test {
  // Fields that are 0 cannot be set back, so every test has its own thread.
  void TearDown() override { unsetenv("EFN_MODE"); }
};

TEST_F(Modes, FirstWordComesFromTheEnvironment) {
  // The values of the names are ORed: EFN_HA is 2 and the ignoring bit 0x100, together 0x102. One
  // unknown name, a wrong case or an empty item after a comma discards the whole value in favour
  // of the default 0x1A02. A known name worth 0 is still an answer and gives the word 0.
  const struct {
    const char* value;
    uint32_t mode;
  } cases[] = {
      {nullptr, 0x1A02},
      {"", 0x1A02},
      {"EFN_HA,EFN_ERRMODE_IGNORE", 0x102},
      {"EFN_EP,EFN_ERRMODE_STDERR,EFN_ERRMODE_CALLBACK", 0x1403},
      {"EFN_LA,EFN_HA", 0x3},
      {"EFN_DOUBLE_CONSISTEN", 0x20},
      {"EFN_DOUBLE_CONSISTENT", 0x1A02},
      {"EFN_DEFAULT_PRECISION", 0},
      {"EFN_LAX", 0x1A02},
      {"EFN_HA,", 0x1A02},
      {"efn_HA", 0x1A02},
  };
  for (const auto& test : cases) {
    if (test.value == nullptr) {
      unsetenv("EFN_MODE");
    } else {
      setenv("EFN_MODE", test.value, 1);
    }
    on_new_thread([&] { EXPECT_EQ(_efnGetMode(), test.mode) << test.value; });
  }
  // A value that does not fit the 256 bytes is as good as none.
  std::string longest = "EFN_HA";
  while (longest.size() + 7 < 400) longest += ",EFN_HA";
  // The loop stops at 398 characters, all of them valid names. Were the value read, the error bits
  // of the default would be gone from the word.
  setenv("EFN_MODE", longest.c_str(), 1);
  on_new_thread([] { EXPECT_EQ(_efnGetMode(), 0x1A02u); });
}

TEST_F(Modes, SettingReplacesFieldsThatAreNotZero) {
  on_new_thread([] {
    // The setter returns the former word, so each line here checks the effect of the one before.
    // 0x200 replaces the error field 0x1A00, while the accuracy 2 stays because the new word has 0
    // there: 0x0202.
    EXPECT_EQ(_efnSetMode(0x200), 0x1A02u);
    EXPECT_EQ(_efnGetMode(), 0x0202u);
    EXPECT_EQ(_efnSetMode(0x30), 0x0202u);
    EXPECT_EQ(_efnSetMode(EFN_FLUSH_OFF | EFN_EP), 0x0202u);
    // An argument of 0 replaces no field, so this call serves as a read: 0x140000 from
    // EFN_FLUSH_OFF, the error bit 0x200 and accuracy 3. The next line turns accuracy 3 into table
    // slot 2.
    EXPECT_EQ(ozr_efn_kernel_SetMode(0), 0x140203u);
    EXPECT_EQ(ozr_efn_kernel_GetTTableIndex(), 2);
  });
  EXPECT_EQ(ozr_efn_kernel_GetTTableIndexM(0, 0x1A03), 2);
  // A word without a usable accuracy selects high accuracy, never a place outside the table.
  for (const uint32_t mode : {0x1A00u, 0x1A04u, 0x1A0Fu})
    EXPECT_EQ(ozr_efn_kernel_GetTTableIndexM(0, mode), 1);
}

TEST_F(Modes, CallbackSetsItsModeBit) {
  efnErrorCallBack* const callback = [](efnErrorContext*) { return 0; };
  on_new_thread([=] {
    EXPECT_EQ(_efnSetErrorCallBack(callback), nullptr);
    EXPECT_EQ(_efnGetMode(), 0x1A02u);
    EXPECT_EQ(_efnSetErrorCallBack(nullptr), callback);
    // The default word already holds the callback bit 0x1000, so installing a callback left 0x1A02
    // as it was. Removing it takes the bit away: 0x0A02.
    EXPECT_EQ(_efnGetMode(), 0x0A02u);
    _efnSetMode(EFN_ERRMODE_CALLBACK);
    // No callback is installed at this point, hence the null answer, yet the bit still goes.
    // _efnSetMode could not do this, since it leaves a field alone when the new one is 0.
    EXPECT_EQ(_efnClearErrorCallBack(), nullptr);
    EXPECT_EQ(_efnGetMode(), 0x0002u);  // also when it is the only bit of its field
  });
}

// ---- Reports ----

efnErrorContext seen;

TEST(Reports, DefaultModeSetsStatusErrorNumberAndException) {
  on_new_thread([] {
    const double a[] = {1, 710, 1};
    double r[3];
    errno = 0;
    // All exceptions masked, no flag set, rounding to nearest. The flags are sticky, so the
    // overflow flag tested below must start out clear.
    _mm_setcsr(0x1F80);
    testing::internal::CaptureStdout();
    _efndExp(3, a, r);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(r[1], infinity);
    EXPECT_EQ(_efnGetErrStatus(), EFN_STATUS_OVERFLOW);
    EXPECT_EQ(errno, ERANGE);
    EXPECT_NE(_mm_getcsr() & _MM_EXCEPT_OVERFLOW, 0u);
  });
}

TEST(Reports, ErrorModesDecide) {
  const struct {
    uint32_t mode;
    int error_number;
    const char* printed;
  } cases[] = {
      {EFN_ERRMODE_IGNORE, 0, ""},
      {EFN_ERRMODE_ERRNO, ERANGE, ""},
      // The ignoring bit counts only alone.
      {EFN_ERRMODE_IGNORE | EFN_ERRMODE_STDERR, 0,
       "Error (EFN_STATUS_OVERFLOW) in vdExp: argument caused overflow.\na(1)=710\nr(1)=inf\n"},
  };
  for (const auto& test : cases) {
    on_new_thread([&] {
      const double a[] = {1, 710};
      double r[2];
      // A nonzero error field replaces the default one entirely, so only the bits of this row are
      // in force. The status and the infinite result are expected in every row, even the ignoring
      // one.
      _efnSetMode(test.mode);
      errno = 0;
      testing::internal::CaptureStdout();
      _efndExp(2, a, r);
      EXPECT_EQ(testing::internal::GetCapturedStdout(), test.printed);
      EXPECT_EQ(errno, test.error_number);
      EXPECT_EQ(_efnGetErrStatus(), EFN_STATUS_OVERFLOW);
      EXPECT_EQ(r[1], infinity);
    });
  }
}

TEST(Reports, CallbackSeesTheElementAndMayReplaceIt) {
  on_new_thread([] {
    std::vector<double> array(110, 1.0);
    double* const a = array.data() + 100;
    a[3] = 710;
    double r[10];
    // The index in a report counts from this pointer, not from the argument array: a starts at
    // element 100, so its element 3 is reported as 103.
    _efnSetInterfInputVectorPointer(array.data());
    _efnSetErrorCallBack([](efnErrorContext* context) {
      // Copied before r1 is overwritten, so the record keeps the infinity the kernel computed. A
      // lambda that captures nothing converts to the callback's function pointer, which is why the
      // copy goes to a global.
      seen = *context;
      context->r1 = 42;
      return 0;
    });
    _efndExp(10, a, r);
    EXPECT_EQ(r[3], 42);
    EXPECT_EQ(seen.status, EFN_STATUS_OVERFLOW);
    EXPECT_EQ(seen.index, 103);
    EXPECT_EQ(seen.a1, 710);
    EXPECT_EQ(seen.r1, infinity);
    EXPECT_STREQ(seen.name, "vdExp");
    EXPECT_EQ(seen.name_length, 5);

    // A nonzero answer ends the report: no error number, and the result stays.
    _efnSetErrorCallBack([](efnErrorContext* context) {
      context->r1 = 42;
      return 1;
    });
    // Cleared because the report of the first call may have left an error number behind.
    errno = 0;
    _efndExp(10, a, r);
    EXPECT_EQ(r[3], infinity);
    EXPECT_EQ(errno, 0);
  });
}

/// Most kernels report in the order of the elements, a few one status before the other.
TEST(Reports, OrderWithinAGroup) {
  on_new_thread([] {
    // Static, so that the callback can reach it without a capture.
    static std::vector<int> order;
    _efnSetErrorCallBack([](efnErrorContext* context) {
      order.push_back(context->index);
      return 0;
    });
    // The kernel writes over its own input, so these calls also run with source and destination
    // the same.
    const auto order_of = [](auto kernel, auto&& a) {
      order.clear();
      kernel(static_cast<int32_t>(std::size(a)), a, a);
      return order;
    };
    using Order = std::vector<int>;
    // Here the argument outside the domain, 2 at index 1, is reported before the poles 1 and -1 at
    // 0 and 3. The default entry below follows the element order instead.
    for (const int level : {0, 2}) {
      EXPECT_EQ(order_of(ozr_efn_kernel_dAtanh_ttab[level], (double[]){1, 2, 0.5, -1}),
                (Order{1, 0, 3}));
    }
    EXPECT_EQ(order_of(_efndAtanh, (double[]){1, 2, 0.5, -1}), (Order{0, 1, 3}));
    EXPECT_EQ(order_of(_efnsAtanh, (float[]){1, 2, 0, 0, 0, 0, 0, -1}), (Order{1, 0, 7}));
    // The zeros at 1 and 7 come first, then the negative numbers at 0 and 6, although index 0
    // stands in front.
    EXPECT_EQ(order_of(_efnsInvSqrt, (float[]){-1, 0, 1, 1, 1, 1, -1, 0}), (Order{1, 7, 0, 6}));
    EXPECT_EQ(order_of(_efnsInvSqrt_21, (float[]){-1, 0, 1, 1, 1, 1, -1, 0}), (Order{0, 1, 6, 7}));

    // The first callback finds the results of the whole group.
    static float r[8], last;
    // Only element 0, asin(2), is reported. That its callback already reads asin(1), half of pi,
    // in r[7] shows that the results are stored before the reports begin.
    _efnSetErrorCallBack([](efnErrorContext*) {
      last = r[7];
      return 0;
    });
    const float a[8] = {2, 0, 0, 0, 0, 0, 0, 1};
    _efnsAsin(8, a, r);
    EXPECT_EQ(last, 1.57079637f);
  });
}

TEST(Reports, RecordHasItsLayout) {
  // A callback reads these fields by offset, so moving one breaks callers that were compiled
  // separately. The name and its length start 64 bytes apart.
  EXPECT_EQ(sizeof(efnErrorContext), 144u);
  EXPECT_EQ(offsetof(efnErrorContext, a1), 8u);
  EXPECT_EQ(offsetof(efnErrorContext, name), 40u);
  EXPECT_EQ(offsetof(efnErrorContext, name_length), 104u);
  EXPECT_EQ(offsetof(efnErrorContext, a1_im), 112u);
}

// ---- Registers ----

TEST(Registers, CallerGetsThemBackWhole) {
  on_new_thread([] {
    const double a[] = {0.3, 710, -740};
    double nearest[3], r[3];
    _efndExp(3, a, nearest);
    const auto gives_back = [&](uint32_t flags) {
      const uint32_t caller = _mm_getcsr();
      _efndExp(3, a, r);
      EXPECT_EQ(_mm_getcsr() & ~flags, caller);
      // fesetround also changed the x87 unit, which _mm_setcsr does not reach, so both calls are
      // needed to get back to the usual state.
      std::fesetround(FE_TONEAREST);
      _mm_setcsr(0x1F80);
      // Compared by bits. The result for -740 is subnormal, so a call that kept the caller's
      // flushing would give 0 here and fail.
      EXPECT_EQ(std::memcmp(r, nearest, sizeof r), 0);
    };
    std::fesetround(FE_TOWARDZERO);
    std::feclearexcept(FE_ALL_EXCEPT);
    gives_back(0);
    _mm_setcsr(0x9FC0);  // subnormal arguments and results flushed
    gives_back(0);
    for (const uint32_t by_hand : {0x7F80, 0x9F80}) {  // kernels find out about these by arithmetic
      _mm_setcsr(by_hand);
      // For words written by hand these three flags may be left behind. Everything else in the
      // register has to come back unchanged.
      gives_back(_MM_EXCEPT_INEXACT | _MM_EXCEPT_DENORM | _MM_EXCEPT_UNDERFLOW);
    }

    // Flush mode: a subnormal result comes out as zero, with its status all the same.
    _efnSetMode(EFN_FLUSH_ON);
    _efnClearErrStatus();
    _efndExp(3, a, r);
    EXPECT_EQ(r[2], 0);
    EXPECT_EQ(_efnGetErrStatus(), EFN_STATUS_UNDERFLOW);
    EXPECT_EQ(_mm_getcsr(), 0x1F80u);
  });
}

TEST(Registers, ExtendedPrecisionForItsScope) {
  const auto word = [] {
    uint16_t control;
    asm volatile("fnstcw %0" : "=m"(control));
    return control;
  };
  // 0x27F selects 53-bit precision. The guard sets the precision bits 0x300, which makes 0x37F,
  // and its destructor has to bring 0x27F back.
  const uint16_t usual = word(), reduced = 0x27F;
  asm volatile("fldcw %0" : : "m"(reduced));
  {
    constexpr ozr::Environment extended = {.sse = ozr::SseRegister::untouched, .x87 = 0x300};
    const ozr::EnvironmentGuard<extended> guard;
    EXPECT_EQ(word(), 0x37F);
  }
  EXPECT_EQ(word(), reduced);
  // This test runs on the shared main thread, so later tests would otherwise compute in reduced
  // precision.
  asm volatile("fldcw %0" : : "m"(usual));
}

/// The results of a kernel of one argument under a caller's control register, which must come back.
template <class In, class Out>
std::vector<Out> results_under(uint32_t sse, void (*kernel)(int32_t, const In*, Out*)) {
  using Real = typename ozr::ElementTraits<In>::Real;
  constexpr int count = 37;
  // Twice the count, because a complex element takes two reals; a real kernel reads only the first
  // 37. The values stay between 2^-6 and about 6.3: i = 10 gives 1.078125 * 2^-5.
  Real a[2 * count];
  for (int i = 0; i < 2 * count; ++i)
    a[i] = static_cast<Real>(std::ldexp(1 + i / 128.0, i % 9 - 6));
  std::vector<Out> r(count);
  _mm_setcsr(sse);
  kernel(count, reinterpret_cast<const In*>(a), r.data());
  const uint32_t after = _mm_getcsr();
  _mm_setcsr(0x1F80);
  // The low six bits are the sticky exception flags, which a kernel may raise. Masks, rounding and
  // flushing must be as the caller set them.
  EXPECT_EQ(after & ~0x3Fu, sse & ~0x3Fu);
  return r;
}
// Takes the kernels of any other form. Its int return type tells the caller at compile time that
// there is nothing to compare.
template <class... Others>
int results_under(uint32_t, void (*)(Others...)) {
  return 0;
}

TEST(Registers, RoundingOfTheCallerDoesNotMatter) {
  // But to these.
  const char* const others[] = {"sRint",     "dRint",       "sNearbyInt",  "dNearbyInt", "sErfcInv",
                                "dErfcInv",  "sCdfNormInv", "dCdfNormInv", "cSqrt",      "dLn/EP",
                                "dLog10/EP", "cExp",        "cLog10",      "cCos",       "cSin",
                                "cTan",      "cAcos",       "cAsin",       "cAtan"};
  const auto check = [&](const std::string& name, auto kernel) {
    const auto nearest = results_under(0x1F80, kernel), toward_zero = results_under(0x7F80, kernel);
    if constexpr (!std::is_same_v<decltype(nearest), const int>) {
      const size_t size = nearest.size() * sizeof nearest[0];
      const bool matters = std::memcmp(nearest.data(), toward_zero.data(), size) != 0;
      // Checked both ways: a listed kernel must really differ, so the list cannot go stale.
      // Entries are prefixes: "cSqrt" covers all three levels, "dLn/EP" only one.
      EXPECT_EQ(matters, std::any_of(std::begin(others), std::end(others),
                                     [&](auto other) { return name.starts_with(other); }))
          << name;
    }
  };
#define CHECK(P, F, ...)                               \
  check(#P #F "/LA", ozr_efn_kernel_##P##F##_ttab[0]); \
  check(#P #F "/HA", ozr_efn_kernel_##P##F##_ttab[1]); \
  check(#P #F "/EP", ozr_efn_kernel_##P##F##_ttab[2]);
  OZR_VECTOR_FUNCTIONS(CHECK)
#undef CHECK
}

/// Numbers of all kinds for a parameter of a kernel; where it is one number for all elements, 3.
template <class T, int place>
T argument_of_all_kinds() {
  static const double kinds[] = {0,     -0.0, 1,    -1,  0.5,  -0.5,   1e100,    -1e100, 1e300,
                                 1e-10, 2.5,  -2.5, 1e5, 171,  5e-324, -1e-320,  1e-300, 1e10,
                                 -1e10, 710,  -745, 89,  -104, 4e-8,   INFINITY, NAN,    9};
  using Element = std::remove_const_t<std::remove_pointer_t<T>>;
  using Real = typename ozr::ElementTraits<Element>::Real;
  constexpr int count = 2 * std::size(kinds);
  // Each type and place has an array of its own, filled anew on every call because kernels
  // overwrite their output. Parameter number place steps through the kinds by place: at i = 5 the
  // first gets -0.5 and the second 2.5.
  static Real array[count];
  for (int i = 0; i < count; ++i)
    array[i] = static_cast<Real>(std::is_pointer_v<T> ? kinds[i * place % std::size(kinds)] : 3);
  if constexpr (std::is_pointer_v<T>)
    return reinterpret_cast<T>(array);
  else
    return *reinterpret_cast<T*>(array);
}

/// Calls a kernel for one number, and for many, on behalf of a caller who traps all exceptions.
template <class... Arguments>
void call_trapping(void (*kernel)(int32_t, Arguments...)) {
  [=]<int... place>(std::integer_sequence<int, place...>) {
    const std::tuple<Arguments...> arguments = {argument_of_all_kinds<Arguments, place + 1>()...};
    // Only now, after the arguments are built: narrowing 1e100 to float would itself trap.
    feenableexcept(FE_ALL_EXCEPT);
    for (const int n : {1, 27}) std::apply([=](auto... all) { kernel(n, all...); }, arguments);
    asm volatile("fldz; fstp %st(0); fwait");  // where an exception that still waits would trap
    // FE_ALL_EXCEPT does not include the denormal exception, so that one stays masked. The next
    // line checks the enabled set and masks everything again for the next kernel.
    EXPECT_EQ(_MM_GET_EXCEPTION_MASK(), uint32_t{_MM_MASK_DENORM});
    EXPECT_EQ(fedisableexcept(FE_ALL_EXCEPT), FE_ALL_EXCEPT);
  }
  (std::make_integer_sequence<int, sizeof...(Arguments)>());
}
// Kernels that count in 64 bits are passed over.
template <class... Others>
void call_trapping(void (*)(int64_t, Others...)) {}

TEST(Registers, TrappingCallersMeetOnlyReportedExceptions) {
  on_new_thread([] {
    // With only the error number chosen, no report raises an exception on purpose, so a trap in
    // the calls below comes from a kernel's own arithmetic.
    _efnSetMode(EFN_ERRMODE_ERRNO);
#define CALL(P, F, ...)                                    \
  for (const auto kernel : ozr_efn_kernel_##P##F##_ttab) { \
    SCOPED_TRACE(#P #F);                                   \
    call_trapping(kernel);                                 \
  }
    OZR_VECTOR_FUNCTIONS(CALL)
#undef CALL
  });

  // Runs in a child process. With overflow trapped, the report itself must kill it; with only
  // invalid trapped, it must finish with the overflow flag set, which is exit code 10.
  const auto overflow = [](int traps) {
    feenableexcept(traps);
    const double a = 710;
    double r;
    _efndExp(1, &a, &r);
    std::exit(fetestexcept(FE_OVERFLOW) != 0 ? 10 : 20);
  };
  EXPECT_EXIT(overflow(FE_OVERFLOW), testing::KilledBySignal(SIGFPE), "");
  EXPECT_EXIT(overflow(FE_INVALID), testing::ExitedWithCode(10), "");
}

/// Calls a function of one real number for every two arguments side by side.
template <class Real>
requires std::is_floating_point_v<Real>
void expect_no_flags(const char* name, void (*kernel)(int32_t, const Real*, Real*)) {
  const double kinds[] = {0,      -0.0,    0.5,  -0.5, 1,     -1,   2.5,   -2.5,  -30,
                          1e-200, -1e-200, 1e10, 1e22, -1e30, 1e37, 1e200, -1e250};
  for (const double x : kinds) {
    for (const double y : kinds) {
      const Real a[] = {static_cast<Real>(x), static_cast<Real>(y)};
      Real r[2];
      _efnClearErrStatus();
      std::feclearexcept(FE_ALL_EXCEPT);
      kernel(2, a, r);
      // Read before the sums below, which can raise flags themselves. Those sums find an infinity
      // or NaN in either lane, and such pairs are skipped, as are pairs with a status.
      const int flags = std::fetestexcept(FE_INVALID | FE_DIVBYZERO | FE_OVERFLOW);
      if (_efnGetErrStatus() != 0 || !std::isfinite(a[0] + a[1]) || !std::isfinite(r[0] + r[1]))
        continue;
      EXPECT_EQ(flags, 0) << name << " of " << a[0] << " and " << a[1];
    }
  }
}
template <class... Others>
void expect_no_flags(const char*, void (*)(Others...)) {}

/// Formulas run on whole packs. Lanes that another one finishes must not raise their flags.
TEST(Registers, NoFlagsWithoutAReport) {
#define CHECK(P, F, ...) \
  for (const auto kernel : ozr_efn_kernel_##P##F##_ttab) expect_no_flags(#P #F, kernel);
  OZR_VECTOR_FUNCTIONS(CHECK)
#undef CHECK
  const float zero = 0, tiny = 4e-30f;
  // Kernels of two inputs do not match the checking overload above, so atan2 is tried by hand. A
  // plain quotient 0/0 would raise invalid.
  float angle;
  std::feclearexcept(FE_ALL_EXCEPT);
  _efnsAtan2_11(1, &zero, &zero, &angle);
  _efnsAtan2_21(1, &tiny, &zero, &angle);
  EXPECT_EQ(std::fetestexcept(FE_INVALID), 0);
}

// ---- Tables ----

TEST(Tables, EntriesHeedAReplacedSlot) {
  const auto original = ozr_efn_kernel_dExp_ttab[1];
  ozr_efn_kernel_dExp_ttab[1] = [](int32_t, const double*, double* r) { *r = 7; };
  const double a = 0;
  double r[4];
  _efndExp(1, &a, r);
  _efndExp_HA(1, &a, r + 1);
  _efndExp_50(1, &a, r + 2);
  _efndExp_26(1, &a, r + 3);
  // Put back before the checks, since the table is shared by the whole process. The general entry
  // and _HA went through the slot; _50 and _26 did not, and return exp(0) = 1.
  ozr_efn_kernel_dExp_ttab[1] = original;
  EXPECT_EQ(r[0], 7);
  EXPECT_EQ(r[1], 7);
  EXPECT_EQ(r[2], 1);
  EXPECT_EQ(r[3], 1);
  // Other modules read the costs right behind the kernels.
  EXPECT_EQ(reinterpret_cast<char*>(ozr_efn_kernel_dExp_ctab),
            reinterpret_cast<char*>(ozr_efn_kernel_dExp_ttab) + 24);
  EXPECT_EQ(ozr_efn_kernel_dExp_ctab[1], 13.8f);
}

/// Calls a kernel of any form without arrays, so that touching one ends the test.
template <class Count, class... Arguments>
void call_without_arrays(int32_t n, void (*kernel)(Count, Arguments...)) {
  // Pointers become null and plain numbers 1, so a kernel that loads or stores before looking at n
  // crashes.
  kernel(n, [] {
    if constexpr (std::is_pointer_v<Arguments>)
      return Arguments{nullptr};
    else
      return Arguments{1};
  }()...);
}

TEST(Tables, CountsBelowOneTouchNothing) {
  for (const int32_t n : {0, -1, -1000, std::numeric_limits<int32_t>::min()}) {
#define CALL(P, F, ...) \
  for (const auto kernel : ozr_efn_kernel_##P##F##_ttab) call_without_arrays(n, kernel);
    OZR_VECTOR_FUNCTIONS(CALL)
#undef CALL
  }
}

// ---- The life of a thread's state ----

TEST(ThreadStates, EveryThreadBeginsAnew) {
  // The second round would show a state handed on from the first, whose thread left the status 5.
  for (int round = 0; round < 2; ++round) {
    on_new_thread([] {
      EXPECT_EQ(_efnGetErrStatus(), 0);
      EXPECT_EQ(_efnGetErrorCallBack(), nullptr);
      EXPECT_EQ(ozr::efn_GetThreadState().input_base, nullptr);
      _efnSetErrStatus(5);
    });
  }
  // The states of threads that come and go at once stand in one list.
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      // 8000 short threads in all, four at a time. Nothing is compared; the test passes if the
      // list survives.
      for (int round = 0; round < 2000; ++round) on_new_thread([] { _efnSetErrStatus(5); });
    });
  for (std::thread& thread : threads) thread.join();
}

TEST(ThreadStates, AttachFailsWithoutMemoryAndUseEndsTheProcess) {
  using ozr::platform::services;
  // Each in a process of its own, where the state has been given back first.
  const auto detached = [](auto change, auto then) {
    return [=] {
      ozr::library_entry(ozr::EntryReason::process_detach, false);
      change();
      then();
    };
  };
  const auto no_heap = [] {
    services.create_heap = []() -> ozr::platform::Heap* { return nullptr; };
  };
  const auto no_block = [] {
    services.allocate = [](ozr::platform::Heap*, size_t) -> void* { return nullptr; };
  };
  const auto no_slot = [] {
    services.allocate_slot = [](ozr::platform::ThreadSlot&, void (*)(void*)) { return false; };
  };
  const auto attach = [] {
    std::exit(ozr::library_entry(ozr::EntryReason::process_attach, false) ? 10 : 20);
  };
  const auto use = [] { _efnGetMode(); };
  for (const auto& change : {std::function<void()>(no_heap), {no_block}, {no_slot}}) {
    EXPECT_EXIT(detached(change, attach)(), testing::ExitedWithCode(20), "");
    // A first use has no way to return a failure, so the process is expected to end with code 1.
    EXPECT_EXIT(detached(change, use)(), testing::ExitedWithCode(1), "");
  }
  // The counterpart with nothing changed: attaching again after a detach works, so the 20s above
  // are due to the replaced service.
  EXPECT_EXIT(detached([] {}, attach)(), testing::ExitedWithCode(10), "");
}

}  // namespace

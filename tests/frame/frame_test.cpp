// Messages, the choice of the processor library, and the bindings.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "frame/bindings.h"
#include "frame/messages.h"
#include "frame/scratch.h"
#include "platform/platform.h"

using ozr::platform::services;

namespace {

// ---- Messages ----

TEST(Messages, AreFormattedOnce) {
  testing::internal::CaptureStdout();
  ozr::ozr_PrintMessage(0);
  ozr::ozr_PrintMessage(742, 3, 0.5);
  ozr::ozr_PrintMessage(735, "%n%s", -5);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "\na(3)=0.5\nError (EFN_STATUS_BADSIZE) in %n%s: array size -5 is not positive.\n");
}

/// Only texts that take the row's own arguments, and fit, come from the file. errno stays.
TEST(Messages, SpeakTheLanguageOfTheLocale) {
  static std::string folder = testing::TempDir() + "messages/";
  std::filesystem::create_directories(folder + "1033");
  std::ofstream(folder + "1033/ozr_msg.txt")
      << "7380 no\n737 %s liegt au\u00DFerhalb.\r\n742 a[%d]=%s\n1 " << std::string(508, 'x')
      << "%s\n";
  const ozr::platform::Services before = services;
  services.library_folder = [] { return folder.c_str(); };
  testing::internal::CaptureStdout();
  errno = 34;
  ozr::ozr_PrintMessage(737, "vdLn");
  ozr::ozr_PrintMessage(738, "vdLn");
  ozr::ozr_PrintMessage(742, 3, 0.5);
  ozr::ozr_PrintMessage(1, "it");
  EXPECT_EQ(errno, 34);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "vdLn liegt au\u00DFerhalb.\n"
            "Error (EFN_STATUS_SING) in vdLn: argument caused singularity.\n"
            "a(3)=0.5\n"
            "Torva OZR FATAL ERROR: Cannot load it.\n");
  services = before;
  std::filesystem::remove_all(folder);
}

TEST(Messages, EndTheProcessWhenTooLong) {
  const std::string frame = "Torva OZR FATAL ERROR: Cannot load .";
  testing::internal::CaptureStdout();
  ozr::ozr_PrintMessage(1, std::string(511 - frame.size(), 'x').c_str());
  EXPECT_EQ(testing::internal::GetCapturedStdout().size(), 512u);
  EXPECT_EXIT(ozr::ozr_PrintMessage(1, std::string(512 - frame.size(), 'x').c_str()),
              testing::ExitedWithCode(8), "");
}

// ---- Modules ----

TEST(Modules, StayWhenTheProgramClosesThem) {
  const char* const file = "libanl.so";  // one that no test needs
  void* handle = dlopen(file, RTLD_NOW);
  ASSERT_NE(handle, nullptr);
  EXPECT_NE(services.loaded_module("anl.dll"), nullptr);
  dlclose(handle);
  EXPECT_NE(dlopen(file, RTLD_NOW | RTLD_NOLOAD), nullptr);
}

// ---- The processor library ----

struct World {
  const char* override_text = nullptr;
  int32_t branch = 1;
  bool genuine = false;
  ozr::platform::CpuidRegisters basic{}, extended{}, amended{};
  std::set<std::string> missing;
  std::string loaded;
};
World world;

ozr::platform::Module* module_of(int32_t n) {
  return reinterpret_cast<ozr::platform::Module*>(uintptr_t(n));
}

/// Runs the loader in a world of its own, in a process of its own, and exits with 100 + the type.
void load_type() {
  services.environment_variable = [](const char*, char* value, size_t size) {
    if (world.override_text == nullptr) return false;
    std::snprintf(value, size, "%s", world.override_text);
    return true;
  };
  services.cpuid = [](uint32_t leaf) -> ozr::platform::CpuidRegisters {
    if (leaf == 0 && world.genuine) {
      uint32_t words[3];
      std::memcpy(words, "GenuineTorva", 12);
      return {7, words[0], words[2], words[1]};
    }
    return leaf == 1 ? world.basic : leaf == 7 ? world.extended : world.amended;
  };
  services.xgetbv = []() -> uint64_t { return 6; };
  services.loaded_module = [](const char*) { return module_of(100); };
  services.load_module = [](const char* name) -> ozr::platform::Module* {
    if (world.missing.count(name) != 0) return nullptr;
    world.loaded = name;
    return module_of(name[8] - '0' + 1);  // ozr_cpu_N.dll
  };
  services.entry = [](ozr::platform::Module* module, const char* name) -> void* {
    using Version = int32_t (*)();
    static constexpr Version versions[] = {[] { return 0; }, [] { return 1; }, [] { return 2; },
                                           [] { return 3; }, [] { return 4; }, [] { return 5; }};
    if (module != module_of(100))
      return reinterpret_cast<void*>(versions[reinterpret_cast<uintptr_t>(module) - 1]);
    EXPECT_STREQ(name, "ozr_serv_cbwr_get_nolock");
    return reinterpret_cast<void*>(+[](int32_t) { return world.branch; });
  };
  const int32_t type = ozr::processor_type();
  std::fprintf(stderr, "loaded %s", world.loaded.c_str());
  std::exit(100 + type);
}

TEST(ProcessorLibrary, FollowsOverrideBranchAndProcessor) {
  // The type is found once for a process, and other tests may have asked for it.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const ozr::platform::CpuidRegisters everything = {0, ~0u, ~0u, ~0u}, ssse3 = {0, 0, 0x201, ~0u};
  const struct {
    World world;
    int code;
    const char* loaded;
  } cases[] = {
      {{}, 100, "ozr_cpu_0.dll"},
      {{.override_text = "3"}, 103, "ozr_cpu_3.dll"},
      {{.override_text = "0", .branch = 5}, 100, "ozr_cpu_0.dll"},
      {{.override_text = "00", .branch = 5}, 101, "ozr_cpu_1.dll"},
      {{.override_text = "7", .branch = 5}, 101, "ozr_cpu_1.dll"},
      {{.override_text = "-1", .branch = 5}, 101, "ozr_cpu_1.dll"},
      {{.genuine = true, .basic = everything, .extended = everything, .amended = everything},
       105,
       "ozr_cpu_5.dll"},
      {{.genuine = true, .basic = everything}, 104, "ozr_cpu_4.dll"},
      {{.genuine = true, .basic = ssse3}, 102, "ozr_cpu_2.dll"},
      {{.branch = 9, .missing = {"ozr_cpu_4.dll"}}, 100, "ozr_cpu_0.dll"},
      {{.branch = 0}, 100, "ozr_cpu_0.dll"},
      // Without any library, or with the asked one missing, the process ends.
      {{.missing = {"ozr_cpu_0.dll"}}, 1, ""},
      {{.override_text = "3", .missing = {"ozr_cpu_3.dll"}}, 1, ""},
      {{.genuine = true}, 1, ""},
  };
  for (const auto& test : cases) {
    world = test.world;
    EXPECT_EXIT(load_type(), testing::ExitedWithCode(test.code), test.loaded);
  }
}

// ---- Linear algebra ----

template <class T>
struct LinearAlgebraTest : testing::Test {
  std::mt19937 random{7};
  const T tolerance = std::is_same_v<T, double> ? T(1e-12) : T(1e-4);
  std::vector<T> draw(size_t count) {
    std::vector<T> x(count);
    for (T& v : x) v = std::uniform_real_distribution<T>(-1, 1)(random);
    return x;
  }
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(LinearAlgebraTest, Precisions);

TYPED_TEST(LinearAlgebraTest, CholeskyInverseAndEigenvalues) {
  using T = TypeParam;
  using Algebra = ozr::LinearAlgebra<T>;
  const int64_t n = 6;
  const auto g = this->draw(n * n);
  std::vector<T> a(n * n), product(n * n), x;
  const T one = 1, zero = 0;
  Algebra::syrk("U", "N", &n, &n, &one, g.data(), &n, &zero, a.data(), &n);
  for (int i = 0; i < n; ++i) a[i + i * n] += 1;
  x = a;
  int64_t info = -1;
  Algebra::potrf("U", &n, x.data(), &n, &info);
  ASSERT_EQ(info, 0);
  Algebra::potri("U", &n, x.data(), &n, &info);
  ASSERT_EQ(info, 0);
  for (int j = 0; j < n; ++j)
    for (int i = 0; i < j; ++i) x[j + i * n] = x[i + j * n];
  Algebra::symm("L", "U", &n, &n, &one, a.data(), &n, x.data(), &n, &zero, product.data(), &n);
  for (int i = 0; i < n * n; ++i)
    EXPECT_NEAR(product[i], i % (n + 1) == 0 ? 1 : 0, 100 * this->tolerance);

  T trace = 0, sum = 0;
  std::vector<T> packed;
  for (int j = 0; j < n; ++j) {
    trace += a[j + j * n];
    packed.insert(packed.end(), &a[j * n], &a[j * n] + j + 1);
  }
  std::vector<T> w(n), work(100);
  const int64_t lwork = 100;
  Algebra::syev("N", "U", &n, a.data(), &n, w.data(), work.data(), &lwork, &info);
  for (const T eigenvalue : w) sum += eigenvalue;
  EXPECT_NEAR(sum, trace, 100 * this->tolerance);
  EXPECT_TRUE(std::is_sorted(w.begin(), w.end()));

  std::vector<T> of_packed(n), vectors(n * n);
  std::vector<int64_t> iwork(100);
  Algebra::spevd("V", "U", &n, packed.data(), of_packed.data(), vectors.data(), &n, work.data(),
                 &lwork, iwork.data(), &lwork, &info);
  ASSERT_EQ(info, 0);
  for (int i = 0; i < n; ++i) EXPECT_NEAR(of_packed[i], w[i], 100 * this->tolerance);
}

/// The packed multiply against the full one, for every option.
TYPED_TEST(LinearAlgebraTest, PackedTriangularMultiply) {
  using T = TypeParam;
  using Algebra = ozr::LinearAlgebra<T>;
  const int64_t m = 4, n = 3, ldb = 5;
  const T alpha = 2;
  for (const char* side : {"L", "R"})
    for (const char* uplo : {"L", "U"})
      for (const char* transa : {"N", "T"})
        for (const char* diag : {"N", "U"}) {
          const int64_t order = *side == 'L' ? m : n;
          const auto full = this->draw(order * order);
          std::vector<T> packed;
          for (int j = 0; j < order; ++j)
            for (int i = 0; i < order; ++i)
              if (*uplo == 'L' ? i >= j : i <= j) packed.push_back(full[i + j * order]);
          auto expected = this->draw(ldb * n), b = expected;
          Algebra::trmm(side, uplo, transa, diag, &m, &n, &alpha, full.data(), &order,
                        expected.data(), &ldb);
          Algebra::packed_trmm(side, uplo, transa, diag, &m, &n, &alpha, packed.data(), b.data(),
                               &ldb);
          for (size_t i = 0; i < b.size(); ++i) EXPECT_NEAR(b[i], expected[i], this->tolerance);
        }
}

TYPED_TEST(LinearAlgebraTest, TridiagonalSystems) {
  using T = TypeParam;
  using Algebra = ozr::LinearAlgebra<T>;
  const int64_t n = 50, nrhs = 2, ldb = 60;
  const auto dl = this->draw(n), du = this->draw(n), x = this->draw(ldb * nrhs);
  std::vector<T> d(n, T(3)), b(x.size());
  for (int r = 0; r < nrhs; ++r)
    for (int i = 0; i < n; ++i) {
      const T* v = x.data() + r * ldb;
      b[r * ldb + i] =
          d[i] * v[i] + (i > 0 ? dl[i - 1] * v[i - 1] : 0) + (i + 1 < n ? du[i] * v[i + 1] : 0);
    }
  auto l = dl, p = d, u = du, solved = b;
  int64_t info = -1;
  Algebra::tridiagonal_factor(&n, l.data(), p.data(), u.data(), &info);
  EXPECT_EQ(info, 0);
  Algebra::tridiagonal_solve("N", &n, &nrhs, l.data(), p.data(), u.data(), solved.data(), &ldb,
                             &info);
  l = dl, p = d, u = du;
  Algebra::tridiagonal_factor_solve(&n, &nrhs, l.data(), p.data(), u.data(), b.data(), &ldb, &info);
  for (int r = 0; r < nrhs; ++r)
    for (int i = 0; i < n; ++i) {
      EXPECT_NEAR(solved[r * ldb + i], x[r * ldb + i], this->tolerance);
      EXPECT_NEAR(b[r * ldb + i], x[r * ldb + i], this->tolerance);
    }
  p[3] = 0, l[2] = 0;
  Algebra::tridiagonal_factor(&n, l.data(), p.data(), u.data(), &info);
  EXPECT_EQ(info, 4);
}

TEST(Memory, ScratchIsAlignedAndRefusesTheImpossible) {
  ozr::Scratch<double> block(0);
  EXPECT_TRUE(block);
  EXPECT_TRUE(block.allocate(1000));
  EXPECT_EQ(reinterpret_cast<uintptr_t>(block.get()) % 128, 0u);
  EXPECT_FALSE(block.allocate(INT64_MAX / 2));
}

/// Large blocks are used again: by one at a time, and only where they are large enough.
TEST(Memory, LargeBlocksBelongToOneAtATime) {
  std::atomic<bool> overwritten = false;
  std::vector<std::thread> threads;
  for (int64_t thread = 0; thread < 4; ++thread)
    threads.emplace_back([&, thread] {
      for (int64_t round = 0; round < 500; ++round) {
        const int64_t count = 10000 + 7919 * (thread + 5 * round) % 50000;
        const ozr::Scratch<int64_t> first(count), second(count / 2);
        std::fill_n(first.get(), count, thread);
        std::fill_n(second.get(), count / 2, thread + 100);
        if (std::count(first.get(), first.get() + count, thread) != count) overwritten = true;
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_FALSE(overwritten);
}

TEST(Bindings, GiveTheSameOnManyThreads) {
  const int64_t p = 5, n = 3000;
  std::vector<double> a(p * p), b(p * n);
  for (size_t i = 0; i < a.size(); ++i) a[i] = static_cast<double>(i % 7);
  for (size_t i = 0; i < b.size(); ++i) b[i] = static_cast<double>(i % 101);
  const auto multiply = [&] {
    const double one = 1, zero = 0;
    std::vector<double> c(p * n);
    ozr::LinearAlgebra<double>::symm("L", "U", &p, &n, &one, a.data(), &p, b.data(), &p, &zero,
                                     c.data(), &p);
    std::vector<double> d(p * p);
    ozr::LinearAlgebra<double>::syrk("U", "N", &p, &n, &one, b.data(), &p, &zero, d.data(), &p);
    c.insert(c.end(), d.begin(), d.end());
    return c;
  };
  const std::vector<double> expected = multiply();
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 8; ++thread)
    threads.emplace_back([&] {
      for (int repeat = 0; repeat < 300; ++repeat) ASSERT_EQ(multiply(), expected);
    });
  for (std::thread& thread : threads) thread.join();
}

TEST(Bindings, WorkWhenAProcessIsForkedOrEndsMeanwhile) {
  const auto multiply = [] {
    const int64_t n = 100;
    const double one = 1;
    std::vector<double> a(n * n), b(n * n);
    for (int repeat = 0; repeat < 20; ++repeat)
      ozr::LinearAlgebra<double>::trmm("L", "U", "N", "N", &n, &n, &one, a.data(), &n, b.data(),
                                       &n);
  };
  std::atomic<bool> is_done = false;
  std::thread other([&] {
    while (!is_done) multiply();
  });
  const auto work_and_end = [&] {
    alarm(10);
    multiply();
    for (int thread = 0; thread < 4; ++thread)
      std::thread([&] {
        for (;;) multiply();
      }).detach();
    usleep(10000);
    std::exit(0);
  };
  usleep(10000);
  for (int process = 0; process < 5; ++process)
    EXPECT_EXIT(work_and_end(), testing::ExitedWithCode(0), "");
  is_done = true;
  other.join();
}

int32_t forty_two() { return 42; }

/// Another thread comes to the binding before the first one has found the entry, and the first has
/// to wait for it. So it is when the loader runs a constructor that calls the library.
void* find_slowly() {
  static std::atomic<bool> is_first = true;
  const auto call = [] { EXPECT_EQ((ozr::bound<int32_t(), find_slowly>()), 42); };
  if (is_first.exchange(false)) std::thread(call).join();
  return reinterpret_cast<void*>(forty_two);
}

TEST(Bindings, DoNotWaitForEachOther) {
  alarm(10);
  EXPECT_EQ((ozr::bound<int32_t(), find_slowly>()), 42);
  alarm(0);
}

TEST(Bindings, MissingEntriesEndTheProcess) {
  const auto missing = [] {
    services.entry = [](ozr::platform::Module*, const char*) -> void* { return nullptr; };
    const double x = 0;
    const int64_t n = 0;
    ozr::LinearAlgebra<double>::syr("U", &n, &x, &x, &n, nullptr, &n);
  };
  EXPECT_EXIT(missing(), testing::ExitedWithCode(1), "");
}

}  // namespace

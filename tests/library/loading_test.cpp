// The shared library as programs load it: from anywhere, more than once, beside threads that go on.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <string>
#include <thread>

#include "ozr_random.h"
#include "ozr_vector_math.h"
#include "platform/platform.h"

namespace {

const std::filesystem::path library = OZR_LIBRARY;

template <class Function>
Function* function(void* module, Function&, const char* name) {
  return reinterpret_cast<Function*>(dlsym(module, name));
}
#define FROM(module, name) function(module, name, #name)

/// Draws correlated normal numbers, two vectors: for one no companion is needed. A matrix by rows
/// takes the processor library, a packed one the threading layer.
bool finds_companions(void* module) {
  rsgStreamState* stream = nullptr;
  double r[4];
  const double mean[2] = {}, factor[4] = {1, 0, 0, 1};
  const auto draws = [&](int32_t storage) {
    return FROM(module, _rsgdRngGaussianMV)(2, stream, 2, r, 2, storage, mean, factor) == 0;
  };
  return module != nullptr &&
         FROM(module, __rsgNewStreamEx)(&stream, RSG_MT19937, 0, nullptr) == 0 &&
         draws(RSG_FACTOR_BY_ROWS) && draws(RSG_FACTOR_PACKED) &&
         FROM(module, __rsgDeleteStream)(&stream) == 0;
}

TEST(Loading, FindsTheCompanionsFromAnyWorkingDirectory) {
  const auto leave_and_draw = [] {
    std::filesystem::current_path(library.parent_path().parent_path());
    const auto relative = library.parent_path().filename() / library.filename();
    void* const module = dlopen(relative.c_str(), RTLD_NOW);
    std::filesystem::current_path("/");
    std::exit(finds_companions(module) ? 0 : 2);
  };
  EXPECT_EXIT(leave_and_draw(), testing::ExitedWithCode(0), "");
}

/// A program may bring a core library, which only the others of its package fit.
TEST(Loading, FindsTheCompanionsOfALoadedCoreLibrary) {
  char folder[] = "/tmp/loading_test_XXXXXX";
  ASSERT_NE(mkdtemp(folder), nullptr);
  const auto processor_library = std::filesystem::path(folder) / "libozr_cpu_0.so";
  for (const char* file : {"libozr_core.so", "libozr_cpu_0.so"})
    copy_file(library.parent_path() / file, std::filesystem::path(folder) / file);
  const auto leave_and_draw = [&] {
    std::filesystem::current_path(folder);
    dlopen("./libozr_core.so", RTLD_NOW);
    std::filesystem::current_path("/");
    const bool draws = finds_companions(dlopen(library.c_str(), RTLD_NOW));
    std::exit(draws && dlopen(processor_library.c_str(), RTLD_NOW | RTLD_NOLOAD) ? 0 : 2);
  };
  EXPECT_EXIT(leave_and_draw(), testing::ExitedWithCode(0), "");
  std::filesystem::remove_all(folder);
}

TEST(Loading, BeginsAnewAfterAnUnload) {
  std::promise<void> unloaded;
  std::thread other;
  for (int round = 0; round < 2; ++round) {
    void* const module = dlopen(library.c_str(), RTLD_NOW);
    ASSERT_NE(module, nullptr) << dlerror();
    EXPECT_EQ(FROM(module, _efnGetMode)(), 0x1A02u);
    EXPECT_EQ(FROM(module, _efnGetErrStatus)(), 0);
    EXPECT_EQ(FROM(module, _efnGetErrorCallBack)(), nullptr);
    FROM(module, _efnSetMode)(EFN_EP | EFN_ERRMODE_ERRNO);
    FROM(module, _efnSetErrStatus)(3);
    FROM(module, _efnSetErrorCallBack)([](efnErrorContext*) { return 1; });
    if (round == 0) {
      // This thread has a state of the library, and ends when the library is gone.
      std::promise<void> used;
      other = std::thread([&, end = unloaded.get_future()] {
        FROM(module, _efnSetErrStatus)(1);
        used.set_value();
        end.wait();
      });
      used.get_future().wait();
    }
    dlclose(module);
    EXPECT_EQ(dlopen(library.c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr);
  }
  unloaded.set_value();
  other.join();
}

TEST(Loading, KnowsLoadedModulesByTheirFile) {
  char folder[] = "/tmp/loading_test_XXXXXX";
  ASSERT_NE(mkdtemp(folder), nullptr);
  // A file whose own name for itself is another one.
  const auto file = std::filesystem::path(folder) / "libozr_pgi_thread.so.1";
  copy_file(library.parent_path() / "libozr_core.so", file);
  const auto& loaded_module = ozr::platform::services.loaded_module;
  EXPECT_EQ(loaded_module("ozr_pgi_thread.dll"), nullptr);
  void* const module = dlopen(file.c_str(), RTLD_NOW);
  EXPECT_EQ(static_cast<void*>(loaded_module("ozr_pgi_thread.dll")), module);
  std::filesystem::remove_all(folder);
}

}  // namespace

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <barrier>
#include <thread>
#include <vector>

#include "frame/bindings.h"

namespace {

/// Whether the products of a matrix of ones with its transpose are what they should be.
bool multiplies_rightly(int64_t p, int64_t n) {
  const std::vector<double> x(p * n, 1);
  std::vector<double> products(p * p);
  const double one = 1, zero = 0;
  for (int repeat = 0; repeat < 100; ++repeat)
    ozr::LinearAlgebra<double>::syrk("U", "N", &p, &n, &one, x.data(), &p, &zero, products.data(),
                                     &p);
  for (int64_t j = 0; j < p; ++j)
    for (int64_t i = 0; i <= j; ++i)
      if (products[j * p + i] != static_cast<double>(n)) return false;
  return true;
}

/// Callers compute at the same time, each on its own memory. A process that is forked meanwhile
/// must not find a lock of theirs closed.
TEST(LinearAlgebra, ServesAllThreadsAndForkedProcesses) {
  ASSERT_TRUE(
      multiplies_rightly(2, 8));  // a process forked while libraries are loaded could load none
  std::atomic<bool> stop = false, failed = false;
  std::vector<std::thread> others;
  for (int64_t k = 0; k < 4; ++k)
    others.emplace_back([&, k] {
      while (!stop) failed = failed || !multiplies_rightly(2 + 40 * k, 8);
    });
  for (int process = 0; process < 50; ++process) {
    const pid_t child = fork();
    if (child == 0) {
      alarm(10);
      _exit(multiplies_rightly(50, 100) ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  stop = true;
  for (std::thread& thread : others) thread.join();
  EXPECT_FALSE(failed);
}

/// More than OpenBLAS has working memory for.
TEST(LinearAlgebra, ServesAThousandThreadsAtOnce) {
  constexpr int count = 1000;
  std::barrier together(count);
  std::atomic<int> right = 0;
  std::vector<std::thread> threads;
  for (int k = 0; k < count; ++k)
    threads.emplace_back([&] {
      together.arrive_and_wait();
      right += multiplies_rightly(40, 40);
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(right, count);
}

}  // namespace

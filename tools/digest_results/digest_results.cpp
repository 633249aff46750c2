// Prints hashes of what the functions of the library compute from fixed arguments, to find the
// results that a change to the code moves, be it by one bit. Keep the old build, with the libraries
// beside it:
//
//   g++ -std=c++20 -O1 -Iinclude tools/digest_results/*.cpp -o digest_results
//   ./digest_results old/libozr_kernels.so > old.txt
//   ./digest_results build/lib/libozr_kernels.so > new.txt
//   diff old.txt new.txt | grep '>' | cut -d' ' -f2 | sort | uniq -c
//
// A second argument chooses the lines of one group: vector_math, random, statistics, data_fitting.
#include "digest.h"

int main(int count, char** arguments) {
  if (count < 2) return std::puts("Which library? Give the path of libozr_kernels.so."), 2;

  digest::library = dlopen(arguments[1], RTLD_NOW);
  if (digest::library == nullptr) return std::puts(dlerror()), 1;
  const struct {
    const char* name;
    void (*digest)();
  } groups[] = {{"vector_math", digest::vector_math},
                {"random", digest::random_numbers},
                {"statistics", digest::statistics},
                {"data_fitting", digest::data_fitting}};
  for (const auto& group : groups)
    if (count == 2 || std::strcmp(arguments[2], group.name) == 0) group.digest();
}

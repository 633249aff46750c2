// Elementary functions over whole arrays, and what becomes of elements that have no result.
#include <cstdio>
#include <vector>

#include "ozr_vector_math.h"

int main() {
  const std::vector<double> x = {0.5, 1, 2, 710, -1};
  std::vector<double> exponentials(x.size()), logarithms(x.size());

  _efnSetErrorCallBack([](efnErrorContext* error) {
    std::printf("%s: element %d, argument %g, status %d\n", error->name, error->index, error->a1,
                error->status);
    return 0;  // the library goes on and keeps the result
  });
  const auto n = static_cast<int32_t>(x.size());
  _efndExp(n, x.data(), exponentials.data());  // high accuracy
  _efndLn_26(n, x.data(), logarithms.data());  // half of the digits, in less time

  for (size_t i = 0; i < x.size(); ++i)
    std::printf("x = %-4g  e^x = %-22.17g  ln x = %.8g\n", x[i], exponentials[i], logarithms[i]);
}

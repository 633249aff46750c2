// Elementary functions over whole arrays, and what becomes of elements that have no result.
//
// > vdExp: element 3, argument 710, status 3
// > vdLn: element 4, argument -1, status 1
// > x = 0.5   e^x = 1.6487212707001282      ln x = -0.69314718
// > x = 1     e^x = 2.7182818284590451      ln x = 0
// > x = 2     e^x = 7.3890560989306504      ln x = 0.69314718
// > x = 710   e^x = inf                     ln x = 6.565265
// > x = -1    e^x = 0.36787944117144233     ln x = -nan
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

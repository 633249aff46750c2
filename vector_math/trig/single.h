// sin x, cos x and tan x of any finite double, whatever its size, to nearly their last places: what
// finishes the elements that the fast formulas leave over.
#pragma once

namespace ozr {

struct SineCosine {
  double sine, cosine;
};
SineCosine sine_cosine(double x);

double tangent(double x);

}  // namespace ozr

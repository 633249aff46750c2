// ln x of one positive double, good to the last place of a float and more: what the float functions
// finish their special elements with.
#pragma once

namespace ozr {

double natural_log(double x);

}  // namespace ozr

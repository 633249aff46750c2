#include "ozr_data_fitting.h"
#include "ozr_random.h"
#include "ozr_statistics.h"
#include "ozr_vector_math.h"

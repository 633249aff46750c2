/* The public headers serve C too, and the layouts of their records stay. */
#include <stddef.h>

#include "ozr_data_fitting.h"
#include "ozr_generators.h"
#include "ozr_random.h"
#include "ozr_statistics.h"
#include "ozr_vector_math.h"
#include "ozr_vector_tables.h"

_Static_assert(sizeof(efnErrorContext) == 144, "");
_Static_assert(sizeof(rsgStreamState) == 16 && sizeof(rsgBrngProperties) == 56, "");
_Static_assert(sizeof(rsgChunk) == 40 && sizeof(rsgGlobRODataEntry) == 32, "");
_Static_assert(sizeof(rsgSSTask) == 720 && offsetof(rsgSSTask, missing_parameters) == 568, "");
_Static_assert(sizeof(DFTask1D) == 168 && offsetof(DFTask1D, scoeff) == 112, "");
_Static_assert(sizeof(ThreaderTable) == 40, "");

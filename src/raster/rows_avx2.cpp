#include <immintrin.h>

#include "raster/rows.h"

#pragma GCC target("avx2")
#define ROWS avx2
#define ROWS_HAVE_AVX2 1
#include "raster/rows.inl"

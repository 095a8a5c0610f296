#include <immintrin.h>

#include "raster/rows.h"

#define ROWS plain
#define ROWS_HAVE_AVX2 0
#include "raster/rows.inl"

const raster::Rows& raster::rows() {
    static const Rows& best = __builtin_cpu_supports("avx2") ? avx2::rows : plain::rows;
    return best;
}

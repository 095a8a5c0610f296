// The work on rows of pixels. It is compiled twice, for any x86-64 processor and for those with AVX2.
#pragma once

#include <cstddef>
#include <cstdint>

#include "raster/color.h"

namespace raster {

// Areas under edges are sums of height times twice the width, both in 1/256 of a pixel.
constexpr int full_area = 256 * 512;

// The kinds of winding that running sums can show. Each has a bit, so that a row can note which ones it met.
enum Winding : int { positive = 1, negative = 2, above_one = 4 };
// Eight pixels, a bit each: whether their winding is negative, and whether it is above one. Of even-odd shapes, the
// last two bits of its whole part.
struct WindingBits {
    std::uint8_t first, second;
};

// A picture as the rows read it. The transform takes pixels of the target to those of the picture.
struct PictureSource {
    const std::uint32_t* px;
    int width, height;
    GradientExtend extend;
    double a, b, c, d, e, f;
};
// The offset along the gradient is x·ax + y·ay + start, in steps of the ramp.
struct LinearSource {
    const std::uint32_t* ramp;
    int steps;
    GradientExtend extend;
    double ax, ay, start;
};
// The transform takes the focus to 0, 0 and makes the radius 1.
struct RadialSource {
    const std::uint32_t* ramp;
    int steps;
    GradientExtend extend;
    double a, b, c, d, e, f;
    float center_x, center_y;
};
// Premultiplied, in 16 bits: the channels end at 65280, so that their upper halves are whole bytes, and alpha at 65535.
struct SolidSource {
    std::uint16_t channels[16], alpha;  // b, g, r and a for four pixels

    SolidSource(float b, float g, float r, float a) : alpha(static_cast<std::uint16_t>(a * 65535 + 0.5f)) {
        const float parts[] = {b, g, r, a};
        for (int i = 0; i < 16; ++i) channels[i] = static_cast<std::uint16_t>(parts[i % 4] * 65280 + 0.5f);
    }
};

// A band of rows on the way from areas to coverage. Each row has `stride` pixels, of which `width` count.
struct Band {
    std::int32_t* areas;
    std::uint64_t* touched;  // for each row the blocks of pixels that edges went through
    std::uint8_t* coverage;
    WindingBits* windings;  // of eight pixels each
    std::uint8_t* met;      // for each row the kinds of winding in it
    std::ptrdiff_t stride;
    int width, block_bits;
};

// Coverage and colors are read, and coverage is written, up to 31 bytes past their ends; pixels only up to `count`,
// but for those of gradients and pictures, which come in eights.
struct Rows {
    // Wherever a row was touched, its areas become coverage and zeros, and its windings are noted. Gives all that it
    // met.
    int (*cover)(const Band& band, int first, int end, bool even_odd);
    void (*multiply)(std::uint8_t* coverage, const std::uint8_t* by, int count);
    // Each value with its neighbours on both sides, `step` apart, by their weights in 65536ths. Values have 15 bits;
    // up to 63 more than `count` are read and written.
    void (*weigh)(std::uint16_t* to, const std::uint16_t* from, std::ptrdiff_t step, const std::uint16_t* weights,
                  int reach, int count);

    // Coverage of null means everywhere.
    void (*solid)(std::uint32_t* to, int count, const std::uint8_t* coverage, const SolidSource& color);
    void (*blend[16])(std::uint32_t* to, const std::uint32_t* from, int count, const std::uint8_t* coverage,
                      float opacity);

    void (*linear)(std::uint32_t* to, int x, int y, int count, const LinearSource& source);
    void (*radial)(std::uint32_t* to, int x, int y, int count, const RadialSource& source);
    void (*picture)(std::uint32_t* to, int x, int y, int count, const PictureSource& source);
};

namespace plain {
extern const Rows rows;
}
namespace avx2 {
extern const Rows rows;
}
// The fastest that this processor runs.
const Rows& rows();

}  // namespace raster

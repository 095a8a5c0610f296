// The work on rows of pixels. It is compiled twice, for any x86-64 processor and for those with AVX2.
#pragma once

#include <cstdint>

#include "raster/color.h"

namespace raster {

// Areas under edges are sums of height times twice the width, both in 1/256 of a pixel.
constexpr int full_area = 256 * 512;

// What the running sums of a row show of the shape's windings.
enum Windings : int {
    positive = 1,
    negative = 2,
    above_one = 4,
    steep = 8,  // from below one to above it within two pixels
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
    float centre_x, centre_y;
};
// Premultiplied; 65280 is a whole colour and 65535 a whole alpha, both in 16 bits.
struct SolidSource {
    std::uint16_t b, g, r, a;
};

// All of them may write up to 7 elements past the end of their own buffers, never past `to` + `count` pixels.
struct Rows {
    // Turns areas into coverage wherever a block of pixels was touched, and clears them. Gives the windings it met.
    int (*cover)(std::int32_t* areas, std::uint64_t touched, int block, int width, bool even_odd,
                 std::uint8_t* coverage);
    void (*multiply)(std::uint8_t* coverage, const std::uint8_t* by, int count);

    // Coverage of null means everywhere.
    void (*solid)(std::uint32_t* to, int count, const std::uint8_t* coverage, const SolidSource& colour);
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

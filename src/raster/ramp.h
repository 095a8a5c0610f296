// The colors along a gradient.
#pragma once

#include <cstdint>
#include <vector>

namespace raster {

struct Ramp {
    std::vector<std::uint32_t> colors;  // premultiplied, in equal steps from offset 0 to 1
    bool opaque = true;
};

}  // namespace raster

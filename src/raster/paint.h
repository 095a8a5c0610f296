// What fills and strokes are painted with. Made once for an object and used by every tile.
#pragma once

#include <memory>
#include <span>
#include <variant>

#include "geometry/point.h"
#include "raster/color.h"
#include "raster/picture.h"

namespace raster {

using Extend = GradientExtend;

struct Ramp;  // the colors along a gradient

struct Paint {
    static Paint solid(Color color);
    static Paint linear(Point from, Point to, std::span<const GradientStop> stops, Extend extend = Extend::pad);
    // From the focus, where the offset is 0, to the circle, where it is 1.
    static Paint radial(Point focus, Point center, double radius, std::span<const GradientStop> stops,
                        Extend extend = Extend::pad);
    // One unit a pixel, from the picture's top left corner.
    static Paint picture(std::shared_ptr<const Picture> picture, Extend extend = Extend::pad);

    Transform to_pixels;  // of the gradient's points or the picture
    float opacity = 1;

    struct Linear {
        Point from, to;
        std::shared_ptr<const Ramp> ramp;
        Extend extend;
    };
    struct Radial {
        Point focus, center;
        double radius;
        std::shared_ptr<const Ramp> ramp;
        Extend extend;
    };
    struct Pictured {
        std::shared_ptr<const Picture> picture;
        Extend extend;
    };
    std::variant<Color, Linear, Radial, Pictured> source;
};
// Whether it hides all that lies below.
bool is_opaque(const Paint& paint);

}  // namespace raster

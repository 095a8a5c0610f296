// Icons, read from the few SVG elements that they use.
#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "geometry/path.h"
#include "gui/core/style.h"
#include "raster/canvas.h"

namespace gui {

struct Drawing {
    struct Part {
        Path path;
        float pen = 0;              // its width; 0 fills
        std::optional<Hsla> color;  // empty: the text's
    };
    Size size{24, 24};
    std::vector<Part> parts;
};

Drawing read_svg_icon(std::string_view svg);
// By the name of its file; null where there is none.
const Drawing* find_icon(std::string_view name);
std::vector<std::string_view> icon_names();

// `color` stands for the text's.
void draw(const Drawing& drawing, raster::Canvas& canvas, const Transform& to_pixels, Hsla color);

}  // namespace gui

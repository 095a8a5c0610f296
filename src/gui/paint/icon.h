// Icons, read from the few SVG elements that they use.
#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "geometry/path.h"
#include "gui/core/style.h"

namespace gui {

struct Drawing {
    struct Part {
        std::shared_ptr<const Path> path;
        std::uint64_t hash = 0;
        float pen = 0;              // its width; 0 fills
        std::optional<Hsla> color;  // empty: the text's
    };
    Size size{24, 24};
    std::vector<Part> parts;
};

Drawing read_svg_icon(std::string_view svg);
// By the name of its file; null where there is none.
const Drawing* find_icon(std::string_view name);

}  // namespace gui

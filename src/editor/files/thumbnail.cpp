#include "editor/files/thumbnail.h"

#include <algorithm>

#include "effects/expand.h"
#include "pictures/encode.h"
#include "render/region.h"

std::string render_thumbnail(const Document& drawing) {
    if (drawing.artboards.empty()) return {};
    const Rect& rect = drawing.artboards[0].rect;
    const Rect page = upright(rect);
    const double side = std::max({page.width(), page.height(), 1.0});
    const double scale = std::clamp(256 / side, 1 / 72.0, 2.0);
    const Document plain = expand_effects(drawing, {.most_pixels = 4e6});
    const auto pixels = render_region(plain, page, scale, {.background = Color{1, 1, 1, 1}});
    return pixels ? encode_png(straight_rgba(*pixels)).value_or("") : "";
}

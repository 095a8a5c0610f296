#include "editor/thumbnail.h"

#include <algorithm>

#include "document/create.h"
#include "effects/expand.h"
#include "pictures/encode.h"

static double longer_side(const Rect& part) { return std::max({part.width(), part.height(), 1.0}); }

static auto render_part(const Document& drawing, const Rect& part, double scale, const RenderOptions& options) {
    return render_region(expand_effects(drawing, {.most_pixels = 4e6}), part, scale, options);
}

std::string render_thumbnail(const Document& drawing) {
    if (drawing.artboards.empty()) return {};
    const Rect page = upright(drawing.artboards[0].rect);
    const double scale = std::clamp(256 / longer_side(page), 1 / 72.0, 2.0);
    const auto pixels = render_part(drawing, page, scale, {.background = Color{1, 1, 1, 1}, .hide_templates = true});
    return pixels ? encode_png(straight_rgba(*pixels)).value_or("") : "";
}

gui::Image picture_of(const Document& drawing, const Rect& part, double longest_side, const RenderOptions& options) {
    auto pixels = render_part(drawing, part, longest_side / longer_side(part), options);
    if (!pixels) return {};
    return std::make_shared<raster::Picture>(pixels->width, pixels->height, std::move(pixels->px));
}

gui::Image sample_of(Document drawing, Node object, const Rect& part, double longest_side) {
    drawing.layers = {};
    object.id = drawing.next_id++;
    add_to_layer(drawing, 0, std::move(object));
    return picture_of(drawing, part, longest_side, {});
}

#include "effects/rasterize.h"

#include <cmath>

#include "document/assets.h"
#include "document/tree.h"
#include "effects/effect_raster.h"
#include "effects/expand.h"
#include "pictures/encode.h"

static void rasterize(Document& document, Id id, double pixels_per_point) {
    const auto found = find_node(document, id);
    if (!found) return;
    // Its own coordinates may be larger or smaller than those of the page.
    const double scale = pixels_per_point * std::sqrt(std::abs(found->world.determinant()));
    const ExpandOptions options{.scale = scale};
    Document alone = document;
    alone.layers = {Node{.kind = Layer{{*found->node}}}};
    alone = expand_effects(alone, options);

    Node picture = *children(*alone.layers[0])->front();
    const auto drawn =
        render_node_alone(picture, 0, {.source = alone, .scale = scale, .most_pixels = options.most_pixels});
    if (!drawn) return;
    auto png = encode_png(straight_rgba(drawn->pixels));
    if (!png) return;
    const auto side = [](int pixels) { return static_cast<std::uint32_t>(pixels); };
    picture.kind = ImageObject{EmbeddedSource{add_asset(document, "image/png", std::move(*png))}, drawn->rect,
                               side(drawn->pixels.width), side(drawn->pixels.height)};
    picture.id = id;
    picture.note = found->node->note;
    picture.extra.clear();
    *find_node_mut(document, id) = std::move(picture);
}

void rasterize_objects(Document& document, std::span<const Id> ids, double pixels_per_point) {
    for (const Id id : ids) rasterize(document, id, pixels_per_point);
}

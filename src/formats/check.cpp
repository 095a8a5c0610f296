#include "formats/check.h"

#include <algorithm>

#include "document/bounds.h"

namespace {

constexpr double thinnest = 0.25, least_pixels_an_inch = 150;

bool shows(const Artboard& artboard, const Rect& box) {
    const Rect page = upright(artboard.rect);
    const Point center = box.center();
    const double width = std::min(page.x1, box.x1) - std::max(page.x0, box.x0);
    const double height = std::min(page.y1, box.y1) - std::max(page.y0, box.y0);
    return (width > 0 && height > 0) ||
           (center.x >= page.x0 && center.x < page.x1 && center.y >= page.y0 && center.y < page.y1);
}

void count(const Node& node, const Transform& parent, ExportWarnings& warnings) {
    if (!node.visible) return;
    const Transform place = parent * node.transform;
    const double scale = std::sqrt(std::abs(place.determinant()));
    if (const Appearance* look = appearance(node))
        warnings.thin += std::ranges::any_of(look->items, [&](const PaintItem& item) {
            const auto* stroke = std::get_if<Stroke>(&item);
            return stroke && stroke->visible && stroke->width > 0 && stroke->width * scale < thinnest;
        });
    warnings.texts += std::holds_alternative<TextObject>(node.kind);
    if (const auto* image = std::get_if<ImageObject>(&node.kind)) {
        const double inches = scale * std::abs(image->rect.width()) / 72;
        warnings.coarse += inches > 0 && image->pixel_width / inches < least_pixels_an_inch;
    }
    if (const Nodes* inside = children(node))
        for (const Shared<Node>& child : *inside) count(*child, place, warnings);
}

}  // namespace

ExportWarnings count_export_warnings(const Document& document) {
    ExportWarnings warnings;
    for (const Shared<Node>& layer : document.layers) {
        const Nodes* objects = children(*layer);
        if (!layer->visible || !objects) continue;
        for (const Shared<Node>& node : *objects) {
            count(*node, layer->transform, warnings);
            const auto box =
                node->visible ? node_bounds(document, *node, layer->transform, Extent::visual) : std::nullopt;
            warnings.outside +=
                box &&
                std::ranges::none_of(document.artboards, [&](const Artboard& each) { return shows(each, *box); });
        }
    }
    return warnings;
}

#include "document/normalize.h"

#include <algorithm>

#include "base/overloaded.h"
#include "document/assets.h"
#include "document/bounds.h"
#include "document/create.h"
#include "document/nesting.h"
#include "geometry/path.h"

namespace {

constexpr std::size_t longest_link = 4096;
constexpr double smallest_artboard = 0.001;

template <class Definition>
void edit_definitions(List<Definition>& definitions, const std::function<void(Node&)>& edit) {
    definitions.edit_each([&](Definition& definition) { definition.children.edit_each(edit); });
}

void rekey(Document& document) {
    const auto new_keys = rekey_assets(document.assets.edit());
    if (new_keys.empty()) return;
    const auto rename = [&](Node& node) { rename_assets(node, new_keys); };
    document.layers.edit_each(rename);
    edit_definitions(document.symbols, rename);
    edit_definitions(document.patterns, rename);
}

// Larger numbers than path data can have overflow in what is worked out from them.
void hold_in_range(LiveShape& shape) {
    const auto hold = [](auto&... numbers) {
        ((numbers = std::clamp(numbers, -largest_coordinate, largest_coordinate)), ...);
    };
    const auto hold_points = [&](auto&... points) { (hold(points.x, points.y), ...); };
    const auto hold_rect = [&](Rect& rect) { hold(rect.x0, rect.y0, rect.x1, rect.y1); };
    std::visit(
        overloaded{
            [&](RectShape& rect) {
                hold_rect(rect.rect);
                for (Corner& corner : rect.corners) hold(corner.radius);
            },
            [&](EllipseShape& ellipse) { hold_rect(ellipse.rect); },
            [&](PolygonShape& polygon) {
                hold_points(polygon.center);
                hold(polygon.radius, polygon.corner_radius);
            },
            [&](StarShape& star) {
                hold_points(star.center);
                hold(star.outer, star.inner);
            },
            [&](LineShape& line) { hold_points(line.from, line.to); },
            [&](ArcShape& arc) { hold_points(arc.from, arc.to); },
            [&](SpiralShape& spiral) {
                hold_points(spiral.center);
                hold(spiral.radius);
            },
        },
        shape);
}

void mend(Node& node) {
    ImageObject* image = std::get_if<ImageObject>(&node.kind);
    LinkedSource* link = image ? std::get_if<LinkedSource>(&image->source) : nullptr;
    if (link && link->path.size() > longest_link) link->path.clear();
    if (ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) hold_in_range(shape->shape);
    Transform& t = node.transform;
    for (double* number : {&t.a, &t.b, &t.c, &t.d, &t.e, &t.f})
        *number = std::clamp(*number, -largest_coordinate, largest_coordinate);
}

void mend_nodes(Document& document) {
    const auto mend_all = [](Node& node) { edit_all(node, mend); };
    document.layers.edit_each(mend_all);
    edit_definitions(document.symbols, mend_all);
    edit_definitions(document.patterns, mend_all);
}

void mend_artboards(Document& document) {
    std::erase_if(document.artboards, [](const Artboard& artboard) { return !can_be_artboard(artboard.rect); });
    if (document.artboards.size() > most_artboards) document.artboards.resize(most_artboards);
    if (!document.artboards.empty()) return;
    Artboard artboard = new_default_document().artboards.front();
    const auto content = visible_bounds(document, Extent::geometric);
    if (content && can_be_artboard(*content)) artboard.rect = *content;
    document.artboards.push_back(artboard);
}

void free_next_id(Document& document) {
    Id largest = 0;
    walk_nodes(document.layers, {}, [&](const Node& node, const Transform&) { largest = std::max(largest, node.id); });
    if (largest >= document.next_id) document.next_id = std::max(largest, largest + 1);  // the largest of all stays
}

}  // namespace

bool can_be_artboard(const Rect& rect) {
    for (const double coordinate : {rect.x0, rect.y0, rect.x1, rect.y1})
        if (!(std::abs(coordinate) <= largest_coordinate)) return false;
    return std::abs(rect.width()) >= smallest_artboard && std::abs(rect.height()) >= smallest_artboard;
}

void normalize(Document& document) {
    rekey(document);
    mend_nodes(document);
    merge_deep_groups(document);
    mend_artboards(document);
    free_next_id(document);
}

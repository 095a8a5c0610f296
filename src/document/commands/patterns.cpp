#include "document/commands/patterns.h"

#include "document/paints.h"
#include "document/references.h"
#include "document/selection.h"
#include "geometry/arc.h"

namespace {

constexpr double thinnest_tile = 0.5;

struct Artwork {
    double side;  // of the tile
    Path path;
};
Path boxes(std::initializer_list<Rect> rects) {
    Path path;
    for (const Rect& rect : rects) std::ranges::copy(rect_path(rect), std::back_inserter(path));
    return path;
}
Artwork artwork(ReadyPattern kind) {
    switch (kind) {
        case ReadyPattern::checkerboard: return {20, boxes({{0, 0, 10, 10}, {10, 10, 20, 20}})};
        case ReadyPattern::dots: return {12, circle({6, 6}, 3)};
        case ReadyPattern::grid: return {16, boxes({{0, 0, 16, 1}, {0, 1, 1, 16}})};
        case ReadyPattern::stripes: return {10, boxes({{0, 0, 10, 4}})};
    }
    return {};
}

Id add_pattern(Document& document, std::string name, const Rect& tile, Nodes content) {
    const Id id = free_id(document.patterns);
    document.patterns.push_back(PatternDef{id, std::move(name), tile, std::move(content)});
    return id;
}

}  // namespace

Id ready_pattern(Document& document, ReadyPattern kind, const Color& color, const std::string& name) {
    for (const Shared<PatternDef>& pattern : document.patterns)
        if (pattern->name == name) return pattern->id;
    auto [side, path] = artwork(kind);
    Node node;
    node.id = document.next_id++;
    node.kind = PathObject{.path = std::move(path), .appearance = plain_fill(color)};
    return add_pattern(document, name, {0, 0, side, side}, {std::move(node)});
}

std::optional<Id> make_pattern(Document& document, std::span<const Id> ids, const Rect& tile, std::string name) {
    if (!(std::min(tile.width(), tile.height()) >= thinnest_tile)) return {};
    Nodes copies;
    for (const Shared<Node>& object : copy_nodes_into_space(document, top_level_selection(document, ids), {}))
        copies.push_back(copy_with_new_ids(document, *object));
    return add_pattern(document, std::move(name), tile, std::move(copies));
}

#include "document/commands/trace.h"

#include "document/assets.h"
#include "document/commands/arrange.h"
#include "document/paints.h"

std::vector<Id> apply_trace_to_image(Document& document, Id picture, const TracedImage& trace, TraceChoices choices,
                                     std::string name) {
    const auto found = find_node(document, picture);
    const ImageObject* image = found ? std::get_if<ImageObject>(&found->node->kind) : nullptr;
    const auto parent = find_parent(document, picture);
    if (!image || !parent || !parent->child_index || trace.paths.empty() || !(trace.width > 0) || !(trace.height > 0))
        return {};
    const Rect& rect = image->rect;
    const Transform place = found->node->transform;
    const std::optional<OpacityMask> mask = found->node->mask;
    const Transform to_rect =
        translation({rect.x0, rect.y0}) * scaling(rect.width() / trace.width, rect.height() / trace.height);
    Group group;
    for (const TracedPath& traced : trace.paths) {
        Node node;
        node.id = document.next_id++;
        node.kind = PathObject{transformed(to_rect, traced.path), FillRule::even_odd,
                               choices.as_strokes ? plain_stroke(traced.color) : plain_fill(traced.color)};
        group.children.push_back(std::move(node));
    }
    const InsertionPoint above{parent->node->id, *parent->child_index + 1, {}};
    const Id id = replace_with_node(
        document, above, choices.keep_image ? std::span<const Id>() : std::span(&picture, 1), std::move(group));
    Node& node = *find_node_mut(document, id);
    node.name = std::move(name);
    node.transform = place;
    node.mask = mask;
    if (!choices.keep_image) drop_unused_assets(document);
    return {id};
}

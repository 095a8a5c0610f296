#include "document/node.h"

const Nodes* children(const Node& node) {
    if (const Layer* layer = std::get_if<Layer>(&node.kind)) return &layer->children;
    if (const Group* group = std::get_if<Group>(&node.kind)) return &group->children;
    if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) return &group->children;
    return nullptr;
}

Nodes* children(Node& node) { return const_cast<Nodes*>(children(std::as_const(node))); }

const Appearance* appearance(const Node& node) {
    if (const PathObject* path = std::get_if<PathObject>(&node.kind)) return &path->appearance;
    if (const ShapeObject* shape = std::get_if<ShapeObject>(&node.kind)) return &shape->appearance;
    if (const TextObject* text = std::get_if<TextObject>(&node.kind)) return &text->appearance;
    return nullptr;
}

Appearance* appearance(Node& node) { return const_cast<Appearance*>(appearance(std::as_const(node))); }

bool is_live_paint_group(const Node& node) { return std::holds_alternative<Group>(node.kind) && node.live_paint; }

bool is_template(const Node& layer) {
    const Layer* content = std::get_if<Layer>(&layer.kind);
    return content && content->is_template;
}
bool is_editable_layer(const Node& layer) { return layer.visible && !layer.locked && !is_template(layer); }

NodeKind::NodeKind() = default;
NodeKind::NodeKind(const NodeKind&) = default;
NodeKind::NodeKind(NodeKind&&) noexcept = default;
NodeKind& NodeKind::operator=(const NodeKind&) = default;
NodeKind& NodeKind::operator=(NodeKind&&) noexcept = default;
NodeKind::~NodeKind() = default;
bool NodeKind::operator==(const NodeKind& other) const {
    return static_cast<const variant&>(*this) == static_cast<const variant&>(other);
}

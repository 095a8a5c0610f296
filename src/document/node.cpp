#include "document/node.h"

const Nodes* children(const Node& node) {
    if (const Layer* layer = std::get_if<Layer>(&node.kind)) return &layer->children;
    if (const Group* group = std::get_if<Group>(&node.kind)) return &group->children;
    if (const ClipGroup* group = std::get_if<ClipGroup>(&node.kind)) return &group->children;
    return nullptr;
}

Nodes* children(Node& node) { return const_cast<Nodes*>(children(std::as_const(node))); }

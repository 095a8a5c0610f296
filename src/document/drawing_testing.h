// Small drawings for tests.
#pragma once

#include "document/create.h"

inline Node object(Id id, NodeKind kind) {
    Node node;
    node.id = id;
    node.kind = std::move(kind);
    return node;
}
inline Node box(Id id, Rect rect) {
    PathObject path;
    path.path = rect_path(rect);
    path.appearance.items.push_back(Fill{Solid{}});
    return object(id, std::move(path));
}
inline Node group(Id id, Nodes children) { return object(id, Group{std::move(children)}); }
inline Node layer(Id id, Nodes children) { return object(id, Layer{std::move(children), {}}); }
inline Node clip_group(Id id, Node clip, Nodes children) {
    return object(id, ClipGroup{std::move(clip), std::move(children)});
}

inline Document drawing(Nodes layers, Id next_id = 100) {
    Document document;
    document.layers = std::move(layers);
    document.next_id = next_id;
    return document;
}

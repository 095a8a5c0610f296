// Commands that change the tree: grouping, copying, deleting, moving between layers, pasting. Those that make or remove
// objects give the ids to select afterwards.
#pragma once

#include "document/clip.h"
#include "document/commands/transform.h"

// Puts one object in the place of several. They leave the tree.
Id replace_with_node(Document& document, const InsertionPoint& place, std::span<const Id> replaced, NodeKind kind);

// Others, which stand in the same coordinates, take the place of one object. Gives the ids of what stands there then: a
// clip can't leave its place.
std::vector<Id> replace_node(Document& document, Id id, std::vector<Shared<Node>> by);

std::vector<Id> group_selection(Document& document, std::span<const Id> ids);
// Each copy lies directly above its object, moved on the page.
std::vector<Id> duplicate_selection(Document& document, std::span<const Id> ids, Point offset, Patterns patterns);
// Locked and hidden objects stay.
void delete_selection(Document& document, std::span<const Id> ids);
// To the top of a top-level layer, without moving on the page.
void move_selection_to_layer(Document& document, std::span<const Id> ids, Id layer);
// Onto the row of another object in a list of all: to the top of a layer, else just above the object, without moving on
// the page. Top-level layers take each other's places. Locked and hidden objects stay.
void drop_node(Document& document, Id dragged, Id onto);

// The place of the layer that takes new objects: this one at the top level, or the topmost that can be edited when this
// one cannot.
std::optional<std::size_t> editable_layer(const Document& document, Id wanted);
// On top of that layer. None: there is no such layer.
std::optional<Id> add_to_editable_layer(Document& document, Id layer, Node node);

enum class PastePlacement : std::uint8_t { behind, in_front, in_layer };
struct PasteTarget {
    Id layer = 0;
    PastePlacement placement = PastePlacement::in_layer;
    Id anchor = 0;  // behind or in front of this object
    Point offset;
};
// The transforms of pasted objects lead to the page.
std::vector<Id> paste_nodes(DocumentState& state, const Clip& clip, const PasteTarget& target);

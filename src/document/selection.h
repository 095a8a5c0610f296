// What a selection means to a command. It is stored as ids in any order, also of objects that are gone.
#pragma once

#include "document/bounds.h"

// The selected objects as wholes: in tree order, each once, without top-level layers and without what lies in another
// selected object.
std::vector<Id> top_level_selection(const Document& document, std::span<const Id> ids);
// Those of them that are neither locked nor hidden, nor lie in something that is.
std::vector<Id> editable_selection(const Document& document, std::span<const Id> ids);
// The texts among them and inside of them, in tree order.
std::vector<Id> texts_in(const Document& document, std::span<const Id> ids);
// Those of the given objects that are there.
std::vector<Id> existing(const Document& document, std::span<const Id> ids);
// Those of the given objects that can be put elsewhere. Clips stay in their clip groups, with all that they hold.
std::vector<Id> without_clips(const Document& document, std::vector<Id> ids);

// What Select All takes: objects that can be edited, directly in top-level layers other than templates, or in the given
// group. With a rectangle, only those that lie on it.
std::vector<Id> selectable_ids_in_rect(
    const Document& document, const std::optional<Rect>& rect = {}, std::optional<Id> group = {});
bool has_selectable(const Document& document, std::optional<Id> group = {});  // whether it takes any

// Whether nothing of the object can be seen. Otherwise adds the objects in it of which nothing can.
bool is_empty_object(const Node& node, std::vector<Id>& empty_inside);

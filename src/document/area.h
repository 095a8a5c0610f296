// The area that any object covers, also one that stands in no drawing.
#pragma once

#include "document/bounds.h"
#include "geometry/combine_work.h"

// `parent` leads from the coordinates that the object stands in to those of the result.
std::optional<FilledPath> node_area(const Node& node, const Transform& parent, CombineWork& work);
// Where the objects of a clip group show, in the own coordinates of its clip: letters and groups work like shapes.
// None: everywhere.
std::optional<FilledPath> clip_outline(const Node& clip);
// A mask of white shapes, which hides all around them like a clip. Null: there is none, or one that has no outline.
const Node* mask_window(const Node& node);

// A path or shape, or anything that has one in it: what effects on outlines change.
bool has_outlines(const Node& node);
// The same, or a symbol, which bends as what it shows.
bool can_be_bent(const Node& node);
// The shape that an object is bent into, in its own coordinates. Null: it is not.
const Path* bent_into(const Node& node);
// How the objects of a group are combined while they stay editable.
std::optional<CompoundOp> combined_by(const Node& node);
CombineOp combine_op(CompoundOp op);

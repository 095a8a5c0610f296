// Shapes taken apart. The commands give the ids to select afterwards: those they were given when nothing could be done.
#pragma once

#include "document/node.h"
#include "geometry/combine_work.h"

// Without a fill, such as a pencil's. It bounds no area.
bool is_open_line(const Node& node);

// Icons are often one path without a fill. Taken as an area, it would lose its open lines and the rings within others.
bool would_lose_lines(const Node& node);
// Such paths become groups of their parts.
void separate_lines(Document& document, std::span<const Id> ids);

// What has neither fill nor stroke, such as the frames of icons, has no part in what is seen. Only where all is like
// that, it stays.
bool is_seen(const Node& node);  // itself or something in it
Node seen_parts(const Node& node);
Node seen_shapes(const Node& node);  // also with letters that have colors of their own as shapes
// Of objects from the lowest to the topmost. Those that are a window on others stay, and so do those that cut others
// where no shape that is seen does.
void leave_out_unseen(const Document& document, std::vector<Id>& ids, CombineOp op);

// An object, with only those of the parts in it that have an area to combine, or only the others: lines, pictures,
// symbols and what is hidden. None when it has no such part.
std::optional<Node> only_areas(const Node& node);
std::optional<Node> without_areas(const Node& node);
// Those of the others that lie below the lowest area that can be seen in the object, and those above it.
std::optional<Node> parts_below_areas(const Node& node);
std::optional<Node> parts_on_areas(const Node& node);

// Whether one path can take the place of all shapes in an object.
bool has_one_look(const Node& node);
// What is left of an object without an area. Each shape in it keeps its look, and what has no area stays whole. None:
// nothing is left. `parent` leads from the coordinates that the object stands in to those of the area.
std::optional<Node> cut_out(const Node& node, const Transform& parent, const FilledPath& area, CombineWork& work);

// A group of pieces takes the place of what is selected and can be edited. For the operations that give pieces.
std::vector<Id> split_selection(Document& document, std::span<const Id> ids, CombineOp op);

// The same with every area that lines enclose, to be filled one by one. Where some shapes have no stroke, those of the
// others become lines of their own.
std::vector<Id> make_paint_regions(Document& document, std::span<const Id> ids);

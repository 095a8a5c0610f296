// Changing, closing, joining and combining paths. All commands give the ids to select afterwards: those they were given
// when nothing could be done.
#pragma once

#include <functional>

#include "document/tree.h"
#include "geometry/anchors.h"
#include "geometry/combine.h"

using Outline = std::vector<AnchorPath>;
// Of a path or shape, in its own coordinates. Other objects have no points to edit.
Outline lines_of(const Node& node);
// The same as people edit it: many icons have rings that only end where they start, which are closed here, so that no
// edit tears them.
Outline editable_outline(const Node& node);
Outline outline_on_page(const Document& document, Id id);
// Where people cut a ring or led one end of a line to the other, the ends lie a hair apart. Else they would be a ring.
Path edited_path(Outline outline);
PathObject* path_object(Node& node);  // shapes become paths; null for all other objects
// A shape becomes a path, unless nothing changes.
void edit_outline(Node& node, const std::function<void(Outline&)>& change);
void remove_points(Outline& outline, std::vector<AnchorRef> points);  // two of each subpath stay, or none

// Paths in the place of one object, lowest first. They look as it does and have no name.
std::vector<Id> split_node(Document& document, Id id, std::vector<Path> pieces);
// Whether strokes change along their line, so that pieces of it need an object each.
bool changes_along_line(const Node& node);
// Strokes stay as they were where this piece of a line was cut out: as wide, with their dashes in place, and without
// arrowheads at the cuts. It lay between two places from 0 to 1 along the line; on a closed one, it may run on over the
// start and end beyond 1.
void keep_strokes(Node& piece, bool was_closed, double from, double to);

bool has_ends(const Node& node);     // an open line
bool can_close(const Node& node);    // one that is not straight
bool is_straight(const Node& node);  // lines from point to point, in which no fill can be seen
std::vector<Id> close_selected_paths(Document& document, std::span<const Id> ids);
// Two open paths become one, the lower of them, with all other parts of both. Of more, those of one layer and look are
// joined that meet, and closed where they lead back to where they began. A single path is closed.
std::vector<Id> join_paths(Document& document, std::span<const Id> ids);
constexpr std::size_t most_joined_lines = 20'000;  // with more it does nothing, as it would take too long

// An end of an open part of a path.
struct PathEnd {
    Id node = 0;
    std::size_t subpath = 0;
    bool last = false;  // where it ends, not where it starts

    bool operator==(const PathEnd&) const = default;
};
// These two become one point between them, or have a line from one to the other. Both ends of one part close it.
std::vector<Id> connect_ends(Document& document, PathEnd a, PathEnd b, bool meet = true);

// One path or a group of pieces takes the place of what is selected and can be edited.
std::vector<Id> combine_selection(Document& document, std::span<const Id> ids, CombineOp op);

// Lines with parts rubbed out.
#pragma once

#include "document/commands/path_commands.h"
#include "editor/tools/freehand.h"
#include "geometry/path_bounds.h"

// What the pointer passed.
struct Trail {
    Path line;
    double reach;  // to its sides
    double crumb;  // shorter rests of lines are not worth keeping

    Trail(const Scribble& drawn, double reach) : line(smooth_line(drawn)), reach(reach), crumb(4 / drawn.press.zoom) {}

    double away(Point point) const { return nearest_segment_point(line, point)->distance; }
    Rect box() const { return grown(bounds(line), reach); }
};

// In the coordinates of its object. It began and ended at these places from 0 to 1 along its line; when it runs on over
// the start of a closed one, it ends beyond 1.
struct LinePart {
    AnchorPath line;
    bool was_closed = false;
    double from = 0, to = 1;
};
// What a trail leaves of an object's lines. None: it does not touch them.
std::optional<std::vector<LinePart>> parts_beside(const Document& drawing, Id id, const Trail& trail);

// The parts take the place of the object's lines and look as they did there. Gives the ids of the objects that have
// them now: lines with dashes or a changing width need one each.
std::vector<Id> keep_parts(Document& drawing, Id id, std::span<const LinePart> parts);

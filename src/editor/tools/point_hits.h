// Points, handles and segments of paths under the pointer, and how they show.
#pragma once

#include <functional>

#include "document/commands/path_commands.h"
#include "editor/editor.h"
#include "editor/tool.h"
#include "geometry/point_edits.h"

// The anchors of a path or shape on the page. Empty where there are none, or none that may be changed.
Outline page_outline(const Document& drawing, Id id);

Anchor* anchor_at(Outline& outline, const PointRef& point);  // null once it is gone

// The topmost object there, as a click selects it: a whole group.
std::optional<Id> object_under(const Editor& editor, const Pointer& p, double pixels = 5);

// Paths and shapes that reach into a rectangle on the page: the selected ones, or any when nothing is selected.
std::vector<Id> paths_in(const Editor& editor, const Rect& rect);

struct PointHit {
    PointRef point;
    PointPart part = PointPart::point;
};
// Among the selected objects. The handles of selected points come first; those of others cannot be seen.
std::optional<PointHit> hit_point_or_handle(const Editor& editor, const Pointer& p);
// These look through the last objects first.
std::optional<PointRef> hit_anchor(const Editor& editor, const Pointer& p, std::span<const Id> ids);

// Takes up the points of an object that lie in an area of the page. False where none does.
bool add_points_in(const Document& drawing, Id id, const std::function<bool(Point)>& area, std::set<PointRef>& points);

// Points take their handles along. Objects all of whose points are meant change as wholes, with fades and live corners.
void transform_points(Edit& e, const std::set<PointRef>& points, const Transform& by);

struct SegmentHit {
    Id node = 0;
    std::size_t subpath = 0, segment = 0;
    double t = 0;
};
std::optional<SegmentHit> hit_segment(const Editor& editor, const Pointer& p, std::span<const Id> ids);

// The points of the selected objects, with the handles of the selected ones. None when too many are selected.
bool shows_points(const Editor& editor);
void show_points(const Editor& editor, CanvasOverlay& overlay);

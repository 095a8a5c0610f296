// The geometry of transforming by hand: the box around the selection with its handles, and what dragging them means.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "geometry/point.h"

enum class Handle : std::uint8_t { top_left, top, top_right, right, bottom_right, bottom, bottom_left, left };

std::array<Point, 4> corners_of(const Rect& box);  // clockwise from the top left
std::array<Point, 8> handle_points(const Rect& box);
// Boxes that are smaller on the screen, in pixels, show only the handles at their corners.
inline constexpr double room_for_all_handles = 30;
std::optional<Handle> handle_at(const Rect& box, Point at, double zoom);

// The box with a handle dragged to a point. Its sides may change places: then the selection is flipped.
Rect resized(const Rect& box, Handle handle, Point to, bool proportional, bool centered);

// A level or upright line has no box to change: its end goes to the point, or only further out. None for all else.
std::optional<Transform> lengthened(const Rect& box, Handle handle, Point to, bool proportional, bool centered);

Transform turn_about(Point pivot, double radians);
Transform mirror_about(Point pivot, double radians);  // across the line through the pivot at this angle
// None as long as the pointer has hardly moved. In steps of 15°, or freely.
std::optional<Transform> slant_about(Point pivot, Point from, Point to, bool in_steps);

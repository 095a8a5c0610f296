// What people read of the drawing: lengths and sizes in its unit, and what an object is.
#pragma once

#include <string>
#include <string_view>

#include "base/texts.h"
#include "base/units.h"
#include "geometry/point.h"

struct Node;
struct NodeKind;
struct TextObject;

std::string format_size(double width, double height, LengthUnit unit);  // "210 × 297 mm"
std::string format_length(double length, LengthUnit unit);              // "12.5 mm"
std::string format_angle(Point from, Point to);                         // counted as in mathematics: "90.0°"

Tr kind_name(const NodeKind& kind);
Text missing_room(const TextObject& text);  // how all of its words would show; empty when they do
std::string caption(const Node& node);      // its name or its words, else what it is
std::string spoken(const Node& node);       // the same for who can't see it: a name alone tells no words
// As much of a name as can show anywhere: files may hold names of any length.
std::string shown_name(std::string_view name);

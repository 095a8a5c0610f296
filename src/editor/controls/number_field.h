// Number fields for values that a sheet, a tool or the editor keeps.
#pragma once

#include "base/units.h"
#include "gui/kit/number_field.h"

struct Limits {
    double least, most;
};

// The owner lives as long as the value, and is told of changes. What is typed beyond the limits becomes the nearest.
gui::NumField number_field(gui::Object& owner, gui::ElementId id, double& value, Limits limits);
gui::NumField count_field(gui::Object& owner, gui::ElementId id, std::uint32_t& value, Limits limits);
gui::NumField percent_field(gui::Object& owner, gui::ElementId id, double& share, Limits limits);  // 0.5 is 50 %
gui::NumField length_field(gui::Object& owner, gui::ElementId id, double& points, Limits limits, LengthUnit unit);

// The unit in which a sheet shows lengths.
gui::El unit_row(gui::ElementId id, LengthUnit unit, gui::Fn<void(LengthUnit)> on_change, double label_width);

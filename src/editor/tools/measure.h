// What the Measure tool showed last in a drawing: document.own<LastMeasurement>(). It stays until another tool is
// chosen.
#pragma once

#include <optional>

#include "geometry/point.h"

struct Measurement {
    Point from, to;
};
using LastMeasurement = std::optional<Measurement>;

// A drawing with every kind of object, paint, stroke, mask, blend mode and text, for tries and measurements.
#pragma once

#include "document/state.h"

// Exactly this many objects besides layers, clips and masks, spread evenly over an artboard that grows with them.
DocumentState varied_drawing(std::uint32_t objects, std::uint32_t seed);

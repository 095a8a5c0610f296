// Lines objects up and spreads them out.
#pragma once

#include "document/commands/transform.h"

struct Edit;

// What lies between objects that are spread, as chosen in the inspector.
struct Gaps {
    std::optional<double> fixed;  // none: equal ones
};

void align(Edit& e, AlignEdge edge, const AlignTarget& target = {});  // one object with its artboard
void center_on_artboard(Edit& e);
void distribute(Edit& e, AlignEdge edge);
void distribute_evenly(Edit& e, Axis axis, std::optional<double> gap = {});  // none: equal gaps

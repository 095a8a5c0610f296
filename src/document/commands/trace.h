// A traced picture takes its place in the drawing.
#pragma once

#include "document/tree.h"

struct TracedPath {
    Color color;
    Path path;  // on a picture of the size below
};
struct TracedImage {
    std::vector<TracedPath> paths;  // bottom first
    double width = 0, height = 0;
};

struct TraceChoices {
    bool as_strokes = false, keep_image = false;
};
// Puts a group of the traced paths over the picture. Gives the ids to select: none when the object is no picture that
// can be replaced, or nothing was traced.
std::vector<Id> apply_trace_to_image(Document& document, Id picture, const TracedImage& trace, TraceChoices choices,
                                     std::string name);

// Paths in the words that PostScript and PDF share: "m", "l", "c" and "h".
#pragma once

#include "geometry/path.h"

// `put` gets each operator and its points.
template <class Put>
void put_path_operators(std::span<const PathElement> path, Put put) {
    Point at, start;
    for (const PathElement& element : path) {
        const Point* p = element.points;
        switch (element.verb) {
            case Verb::move:
                start = p[0];
                put("m", {p[0]});
                break;
            case Verb::line: put("l", {p[0]}); break;
            case Verb::quad: put("c", {at + (p[0] - at) * (2.0 / 3), p[1] + (p[0] - p[1]) * (2.0 / 3), p[1]}); break;
            case Verb::cubic: put("c", {p[0], p[1], p[2]}); break;
            case Verb::close: put("h", {}); break;
        }
        at = element.verb == Verb::close ? start : end_of(element);
    }
}

/*
 * Makes an outline bolder by pushing its corners outwards. Points that follow each other at the
 * same place are first grouped into one corner, so that they move together and no contour tears
 * open. The corners keep copies of the old positions, from which all directions are taken, and
 * pointers into the path, which must not grow or shrink meanwhile.
 */
#include "text/bold.h"

#include <algorithm>
#include <span>

#include "geometry/path_bounds.h"

namespace {

// The corners of one contour, controls included, with the path's points that lie on each.
struct Corner {
    Point at;
    std::vector<Point*> points;
};
using Contour = std::vector<Corner>;

std::vector<Contour> contours(Path& outline) {
    std::vector<Contour> found;
    for (PathElement& element : outline) {
        if (element.verb == Verb::move || found.empty()) found.emplace_back();
        Contour& contour = found.back();
        for (Point& point : std::span(element.points, point_count(element.verb))) {
            // Grouping equal neighbours also keeps edges of length 0 out, by which thicken would
            // divide.
            if (contour.empty() || contour.back().at != point) contour.push_back({point, {}});
            contour.back().points.push_back(&point);
        }
    }
    for (Contour& contour : found) {  // the last point is often the first one again
        if (contour.size() < 2 || contour.front().at != contour.back().at) continue;
        std::ranges::copy(contour.back().points, std::back_inserter(contour.front().points));
        contour.pop_back();
    }
    return found;
}

}  // namespace

void thicken(Path& outline, double by) {
    std::vector<Contour> all = contours(outline);
    // A step of size - 1 goes one back around the contour: from 0 of 4 corners to 3.
    auto neighbour = [](const Contour& contour, std::size_t i, std::size_t step) {
        return contour[(i + step) % contour.size()].at;
    };

    // Half on each side, as a stem has two edges. The sign of the area tells which way the outline
    // runs; a hole that runs the other way becomes narrower with the same sign.
    double outwards = signed_area(outline) > 0 ? by / 2 : -by / 2;
    for (Contour& contour : all) {
        if (contour.size() < 3) continue;
        for (std::size_t i = 0; i < contour.size(); ++i) {
            Point in = contour[i].at - neighbour(contour, i, contour.size() - 1);
            Point out = neighbour(contour, i, 1) - contour[i].at;
            in = in / length(in);
            out = out / length(out);
            // One plus the cosine of the turn. Dividing by it shifts both edges by the same
            // distance: at a right angle from (1, 0) to (0, 1) the normal is (1, -1) and the
            // divisor 1, while on a straight line the normal has length 2 and the divisor is 2.
            double turn = 1 + dot(in, out);
            if (turn < 0.1) continue;  // the tip of a spike would shoot far out
            Point normal{in.y + out.y, -in.x - out.x};
            for (Point* point : contour[i].points) *point = contour[i].at + normal * (outwards / turn);
        }
    }
}

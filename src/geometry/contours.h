// Outlines as edges on a grid that remember the curves they came from, and the way back.
#pragma once

#include <map>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "geometry/combine_work.h"
#include "geometry/curve.h"
#include "geometry/overlay.h"

struct SourceSegment {
    Segment segment;
    int shape = 0;
    int last_edge = 0;
    int end = 0;  // the point that the last edge leads to
};
// Where an edge starts on its segment. It ends where the next one starts.
struct SourceEdge {
    int segment = 0;
    double t = 0;
};

struct ContourSet {
    // What the overlay takes. Each point starts an edge.
    std::vector<GridPoint> points;
    std::vector<GridOutline> outlines;
    std::vector<FillRule> rules;

    std::vector<SourceEdge> edges;
    std::vector<SourceSegment> segments;
    double tolerance = 0;  // how far edges may stray from their curves
    double reach = 0;      // how far apart edges may run and still be one
    double eps = 0;        // how far the grid may move a point, generously
    Point center;
    double scale = 1;  // steps of the grid in one point
};

// Closes all outlines but the cutter: it divides areas, but encloses none. Shapes with unusable coordinates stay empty.
ContourSet paths_to_contours(std::span<const FilledPath> shapes, std::span<const PathElement> cutter = {},
                             Edges edges = Edges::placed);

// Whether anybody could see it. Curves that nearly touch can have slivers between them.
bool has_area(const GridRegion& region, const ContourSet& contours);

// A stretch of a ring that follows one segment, or runs back along it.
struct Run {
    int segment = 0;
    double t0 = 0, t1 = 0;
    GridPoint from, to;
    Point start, end;
};

// Turns rings back into paths. Neighbouring regions get exactly the same curve between them.
class CurveRestoration {
public:
    explicit CurveRestoration(const ContourSet& contours);

    // Runs can also end wherever those of other rings did before.
    std::vector<Run> contour_to_runs(const GridRing& ring, bool end_at_junctions = false);
    // The part of its segment that a run follows.
    Segment source_curve_piece(const Run& run);
    Path contours_to_paths(std::span<const GridRing> rings);

private:
    bool continues(const Run& run, const Run& next) const;
    void refine_run_junction(Run& run, Run& next);

    const ContourSet& contours_;
    std::unordered_set<std::uint64_t> anchors_;                        // where segments of any shape begin
    std::unordered_map<std::uint64_t, Point> places_;                  // of the junctions so far
    std::map<std::tuple<int, GridPoint, GridPoint>, Segment> pieces_;  // by segment and ends, as the segment runs
};

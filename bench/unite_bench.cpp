/*
 * Times the union of the same 500 overlapping shapes in two ways: with boolean_paths, which takes
 * the curves themselves, and with Clipper, which takes polygons. Both get their input from
 * dense_shapes, whose fixed seed gives them equal shapes. Making and flattening the shapes happens
 * before the timed loops.
 */
#include <benchmark/benchmark.h>

#include <polyclipping/clipper.hpp>
#include <random>

#include "geometry/combine.h"
#include "geometry/curve.h"

// 500 curved shapes that cover a page several times over.
static std::vector<FilledPath> dense_shapes() {
    std::mt19937 random(7);
    const auto any = [&](double from, double to) { return std::uniform_real_distribution(from, to)(random); };
    std::vector<FilledPath> shapes;
    for (int i = 0; i != 500; ++i) {
        const Point center{any(0, 1000), any(0, 1000)};
        const double radius = any(30, 90);
        Point corners[6];
        // Corners stand 60 degrees apart, each at its own distance from the center, so the outline
        // is uneven but still goes round in order.
        for (int k = 0; k != 6; ++k)
            corners[k] = center + any(0.6, 1.2) * radius * Point{std::cos(k * M_PI / 3), std::sin(k * M_PI / 3)};
        // A sixth of the way from the corner before to the corner after, for k = 0 from corner 5
        // to corner 1. Adding 5 steps back by one without a negative index. The curves on both
        // sides of a corner use the same vector, so they meet smoothly.
        const auto along = [&](int k) { return (corners[(k + 1) % 6] - corners[(k + 5) % 6]) / 6; };
        Path path{move_to(corners[0])};
        for (int k = 0; k != 6; ++k) {
            const int next = (k + 1) % 6;
            path.push_back(cubic_to(corners[k] + along(k), corners[next] - along(next), corners[next]));
        }
        path.push_back(close_path());
        shapes.push_back({std::move(path)});
    }
    return shapes;
}

// From curves to curves.
static void unite_ours(benchmark::State& state) {
    const auto shapes = dense_shapes();
    for (auto _ : state) benchmark::DoNotOptimize(boolean_paths(CombineOp::unite, shapes));
}
BENCHMARK(unite_ours)->Name("unite/ours")->Unit(benchmark::kMillisecond);

// The same shapes, flattened beforehand, to polygons.
static void unite_clipper(benchmark::State& state) {
    ClipperLib::Paths polygons;
    for (const FilledPath& shape : dense_shapes())
        for (const Polyline& line : flatten(shape.path, 0.05)) {
            ClipperLib::Path& polygon = polygons.emplace_back();
            // Clipper counts in integers. 2^19 steps to a unit keep the rounding below a
            // millionth, and coordinates of about 1100 come to some 580 million, within the range
            // where Clipper needs no 128-bit products.
            for (const Point p : line.points)
                polygon.push_back({std::llround(p.x * (1 << 19)), std::llround(p.y * (1 << 19))});
        }
    for (auto _ : state) {
        // A Clipper keeps the paths it was given, so each iteration needs a new one, and adding
        // the paths is timed too.
        ClipperLib::Clipper clipper;
        clipper.AddPaths(polygons, ClipperLib::ptSubject, true);
        ClipperLib::Paths result;
        clipper.Execute(ClipperLib::ctUnion, result, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
        benchmark::DoNotOptimize(result);
    }
}
BENCHMARK(unite_clipper)->Name("unite/clipper")->Unit(benchmark::kMillisecond);

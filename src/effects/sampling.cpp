#include "effects/sampling.h"

#include <algorithm>
#include <cmath>

std::vector<Polyline> lines_of(std::span<const PathElement> path, double tolerance) {
    std::vector<Polyline> lines = flatten(path, tolerance);
    std::erase_if(lines, [](const Polyline& line) { return line.points.size() < 2; });
    return lines;
}

std::vector<Point> resampled(const Polyline& line, double step) {
    const std::vector<Point>& points = line.points;
    if (!(step > 0) || !std::isfinite(step)) return points;
    std::vector<Point> made;
    const std::size_t edges = points.size() - (line.closed ? 0 : 1);
    for (std::size_t i = 0; i != edges && made.size() <= longest_resampled; ++i) {
        const Point from = points[i], to = points[(i + 1) % points.size()];
        const double pieces = std::clamp(std::ceil(distance(from, to) / step), 1.0, 10'000.0);
        for (double piece = 0; piece < pieces; ++piece) made.push_back(lerp(from, to, piece / pieces));
    }
    if (!line.closed) made.push_back(points.back());
    return made;
}

// The last step of SplitMix64.
double Noise::at(std::uint64_t place) const {
    std::uint64_t z = seed_ + place;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    z ^= z >> 31;
    return static_cast<double>(z >> 11) * 0x1p-53;
}

// Points along a path, and the same chance for each of them every time.
#pragma once

#include <cstdint>
#include <vector>

#include "geometry/curve.h"

inline constexpr std::size_t longest_resampled = 100'000;

// What can be followed: subpaths of a single point are left out.
std::vector<Polyline> lines_of(std::span<const PathElement> path, double tolerance);
// Points at most `step` apart, corners among them.
std::vector<Point> resampled(const Polyline& line, double step);

// Numbers from 0 to 1 that look random: for one seed and place, always the same.
class Noise {
public:
    explicit Noise(std::uint64_t seed) : seed_(seed) {}
    double at(std::uint64_t place) const;

private:
    std::uint64_t seed_;
};

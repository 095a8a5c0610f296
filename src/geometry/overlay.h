// Areas that outlines cut out of the plane, all found in one pass.
#pragma once

#include <functional>

#include "geometry/grid_snap.h"
#include "geometry/path.h"

// The shapes that cover a place.
class Cover {
public:
    explicit Cover(std::size_t shapes = 0) : words_((shapes + 63) / 64) {}

    int count() const { return count_; }
    bool has(std::size_t shape) const { return words_[shape / 64] >> shape % 64 & 1; }
    void flip(std::size_t shape) {
        words_[shape / 64] ^= std::uint64_t{1} << shape % 64;
        count_ += has(shape) ? 1 : -1;
    }
    // The last of them, or of those before a limit. None: no_shape.
    int top(std::size_t limit = SIZE_MAX) const;

    // At the first shape that covers only one of two places, that place comes first.
    bool operator<(const Cover& other) const;

private:
    std::vector<std::uint64_t> words_;
    int count_ = 0;
};

// A corner's edge is the one that leads on from here, in its own direction or back.
using GridRing = std::vector<GridCorner>;
struct GridRegion {
    int label = 0;
    std::vector<GridRing> rings;  // the outer one, of positive area, then the holes
};

// The label function turns the shapes that cover a place into a number. Neighbouring places of one number become a
// region, unless an open line parts them. Places labelled 0 are left out, and so are those that no shape covers.
// Regions come in the order of the outlines that bound them. None when outlines cross so often that no work is left.
std::optional<std::vector<GridRegion>> overlay(
    std::span<const GridPoint> points, std::span<const GridOutline> outlines, std::span<const FillRule> rules,
    const std::function<int(const Cover&)>& label, std::int64_t& work);

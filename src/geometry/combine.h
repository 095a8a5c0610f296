// New shapes from the areas of others: united, cut out of each other, or taken apart.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "geometry/path.h"

enum class CombineOp : std::uint8_t {
    // One outline.
    unite,
    minus_front,  // the bottom shape without the others
    minus_back,   // the top shape without the others
    intersect,
    exclude,  // where an odd number of shapes lies
    // Separate pieces.
    divide,
    trim,
    merge,
    crop,
    outline,
};

struct FilledPath {
    Path path;
    FillRule rule = FillRule::non_zero;

    bool operator==(const FilledPath&) const = default;
};

// All operations take their shapes bottom first, close open outlines, and give paths to fill with the non-zero rule.
// Curves stay curves.

// For the operations that give one outline.
Path boolean_paths(CombineOp op, std::span<const FilledPath> shapes);
// Outlines that cross each other millions of times are too much for the time and memory there is. Then this gives none,
// where the other functions give nothing.
std::optional<Path> try_boolean_paths(CombineOp op, std::span<const FilledPath> shapes);

struct Piece {
    Path path;
    std::size_t source = 0;  // the shape that it belongs to

    bool operator==(const Piece&) const = default;
};

// The operations that give pieces leave out shapes beyond this number.
inline constexpr std::size_t most_split_shapes = 5000;

// Every area between the outlines; it belongs to the topmost shape there. Open lines part areas, too. Where shapes are
// not opaque, what is seen through them follows as further pieces of the same outline; if these are far too many, there
// are none at all.
using LowestHidden = std::function<std::size_t(std::size_t shape)>;  // of the shapes below this one
std::vector<Piece> divide_paths(std::span<const FilledPath> shapes, std::span<const PathElement> lines = {},
                                const LowestHidden& lowest_hidden = {});
// What can be seen of each shape.
std::vector<Piece> trim_paths(std::span<const FilledPath> shapes);
// What can be seen, joined where shapes have the same key. Shapes without a key are left out.
std::vector<Piece> merge_paths(std::span<const FilledPath> shapes, std::span<const std::uint64_t> keys);
// What can be seen of each shape below the top one, inside that.
std::vector<Piece> crop_paths(std::span<const FilledPath> shapes);
// The edges between all areas, as open paths; each belongs to the shape whose outline it is.
std::vector<Piece> outline_paths(std::span<const FilledPath> shapes);

// The parts that an open line cuts a shape into. One part: the line does not cross it.
std::vector<Path> cut_path(const FilledPath& shape, std::span<const PathElement> line);

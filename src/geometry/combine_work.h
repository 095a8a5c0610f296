// Boolean operations that give up in time: shapes from foreign files must not keep the computer busy for long.
#pragma once

#include "geometry/combine.h"

// How much work operations may spend on outlines that meet. Several can share what there is.
struct CombineWork {
    std::int64_t left = std::int64_t{1} << 31;
};
// Shapes that people place can miss each other by a hair. The parts of a stroke lie where they should.
enum class Edges : std::uint8_t { placed, computed };
// None when there was too little left.
std::optional<Path> try_boolean_paths(
    CombineOp op, std::span<const FilledPath> shapes, CombineWork& work, Edges edges = Edges::placed);

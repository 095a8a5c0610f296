// Shapes of files from outside, which must not keep the computer busy for long.
#pragma once

#include "geometry/combine.h"

// What operations may spend on outlines that meet, each on its own or several together.
struct CombineWork {
    std::int64_t left = std::int64_t{1} << 31;
};
// None when there was too little left.
std::optional<Path> try_boolean_paths(CombineOp op, std::span<const FilledPath> shapes, CombineWork& work);

// What reading one file may take, with all that it embeds and repeats, and what it left out. A small file cannot ask
// for endless work.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

#include "base/export_error.h"
#include "geometry/combine_work.h"

struct SvgBudget {
    std::uint64_t size = 10'000'000;    // elements and vertices, each time that they are drawn
    std::uint64_t repeated = 500'000;   // elements that references show
    std::uint64_t points = 5'000'000;   // of paths
    std::uint64_t steps = 300'000'000;  // of small work, such as trying a style sheet's rule
    std::uint64_t cells = 300'000'000;  // pixels for the cells of heat maps
    int pictures = 64;                  // that are SVG themselves
    CombineWork clips{1 << 30};
    std::optional<ExportErrorLimit> exceeded;
    bool misses_text = false, misses_pictures = false, misses_effects = false;

    bool take(std::uint64_t& from, std::uint64_t amount, ExportErrorLimit limit) {
        if (exceeded) return false;
        if (amount > from) exceeded = limit;
        from -= exceeded ? 0 : amount;
        return !exceeded;
    }
    // For one of several who convert at the same time, so that all together stay within the budget.
    SvgBudget share() const {
        constexpr int parts = 8;
        return {size / parts,  repeated / parts, points / parts,       steps / parts,
                cells / parts, pictures / parts, {clips.left / parts}, exceeded};
    }
    // What was spent of a share is spent here.
    void spend(const SvgBudget& before, const SvgBudget& after) {
        take(size, before.size - after.size, ExportErrorLimit::points);
        take(repeated, before.repeated - after.repeated, ExportErrorLimit::points);
        take(points, before.points - after.points, ExportErrorLimit::points);
        take(steps, before.steps - after.steps, ExportErrorLimit::elements);
        cells -= std::min(cells, before.cells - after.cells);
        pictures -= before.pictures - after.pictures;
        clips.left -= before.clips.left - after.clips.left;
        misses_text |= after.misses_text;
        misses_pictures |= after.misses_pictures;
        misses_effects |= after.misses_effects;
    }
    bool take_size(std::uint64_t amount) { return take(size, amount, ExportErrorLimit::points); }
    bool take_repeated() { return take(repeated, 1, ExportErrorLimit::points); }
    bool take_points(std::uint64_t amount) { return take(points, amount, ExportErrorLimit::points); }
    bool take_steps(std::uint64_t amount) { return take(steps, amount, ExportErrorLimit::elements); }
};

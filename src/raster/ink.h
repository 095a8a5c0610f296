// A paint made ready for the pixels of one canvas.
#pragma once

#include <variant>

#include "raster/paint.h"
#include "raster/rows.h"

namespace raster {

// Ready-made colors for the pixels from x, y on.
struct PixelSource {
    const std::uint32_t* px;
    int stride, x, y;
};

class Ink {
public:
    // The paint must outlive the ink.
    Ink(const Paint& paint, BlendMode blend);
    Ink(const PixelSource& pixels, float opacity, BlendMode blend);

    bool is_visible() const { return opacity_ > 0; }
    // Lays its colors over a part of the row y. The coverage is null where it is full, else it can be read in eights.
    // `on_paper`: they blend with white where nothing is, which stays clear itself.
    void lay(std::uint32_t* to, int x, int y, int count, const std::uint8_t* coverage, bool on_paper = false) const {
        auto* solid = std::get_if<SolidSource>(&source_);
        if (solid && blend_ == BlendMode::normal)
            work_.solid(to, count, coverage, *solid);
        else
            lay_colors(to, x, y, count, coverage, on_paper);
    }

private:
    void lay_colors(std::uint32_t* to, int x, int y, int count, const std::uint8_t* coverage, bool on_paper) const;
    void blend_on_paper(std::uint32_t* to, const std::uint32_t* colors, int count, const std::uint8_t* coverage,
                        float opacity) const;
    void colors(std::uint32_t* to, int x, int y, int count) const;

    const Rows& work_ = rows();
    std::variant<SolidSource, LinearSource, RadialSource, PictureSource, PixelSource> source_;
    float opacity_;
    BlendMode blend_;
    bool opaque_;
};

}  // namespace raster

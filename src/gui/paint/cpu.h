// Draws scenes into a window's pixels, as far as they have changed.
#pragma once

#include <unordered_map>
#include <vector>

#include "gui/paint/scene.h"

namespace gui {

class Surface {
public:
    // Gives the rectangles that now look different. They and `pixels` hold until the next call.
    std::span<const PixelRect> draw(const Scene& scene, Size window, double scale);
    raster::Pixmap pixels() { return {pixels_.data(), width_, height_, width_}; }

private:
    using SharedMask = std::shared_ptr<const raster::Mask>;
    struct Ready {  // masks of an item, made before threads share the work
        struct Tinted {
            SharedMask mask;
            Point at;
            Hsla color;
        };
        std::vector<Tinted> masks;
    };
    struct Target;

    void find_changes(const Scene& scene);
    void prepare(const Scene& scene);
    SharedMask glyph_mask(const LabelGlyph& glyph, int quarter);
    void prepare_glyphs(const Scene::Glyphs& glyphs, Ready& ready);
    void prepare_glow(const Scene::Glow& glow, Ready& ready);
    void prepare_panel(const Scene::Panel& panel, const Box& box, Ready& ready);
    void prepare_symbol(const Scene::Symbol& symbol, const Box& box, Ready& ready);
    void rasterize(const Scene& scene, PixelRect area);
    PixelRect covered(const Box& box) const;  // in whole pixels

    // Masks, kept while they are used. Each frame that draws something starts a generation.
    struct Cached {
        SharedMask mask;
        Font font;  // so that no other font takes its place
        std::uint32_t used;
    };
    template <class Make>
    SharedMask cached(std::uint64_t key, Make make, Font font = {});

    std::vector<std::uint32_t> pixels_;
    int width_ = 0, height_ = 0;
    double scale_ = 0;
    std::vector<std::uint64_t> cells_, cells_before_;
    std::vector<PixelRect> changed_;
    std::vector<Ready> ready_;
    std::unordered_map<std::uint64_t, Cached> masks_;
    std::uint32_t generation_ = 0;
};

}  // namespace gui

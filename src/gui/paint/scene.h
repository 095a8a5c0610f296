// A frame as a flat list of things to draw, in window coordinates.
#pragma once

#include <array>
#include <memory>
#include <variant>
#include <vector>

#include "gui/element/element_parts.h"
#include "gui/element/label.h"
#include "gui/paint/icon.h"

namespace gui {

namespace detail {

struct Scene {
    // Where things show. Round corners count for what reaches into them.
    struct Clip {
        Box at;  // within the clips around it
        Box round;
        float radius = 0;
        std::uint32_t around = 0;  // the first clip, the whole window, is its own
    };

    using Corners = std::array<float, 4>;  // top left, top right, bottom right, bottom left
    struct Panel {
        Background fill{};
        Corners corners{};
        std::array<float, 4> border{};  // top, right, bottom, left
        Hsla border_color{};
    };
    struct Glow {  // a shadow, without the part under its box
        Box box;
        Corners corners{};
        Shadow shadow{};
    };
    struct Glyphs {
        std::shared_ptr<const LabelLine> line;
        Point start;  // of the baseline
        Hsla color;
        std::vector<Hsla> marks{};  // colors of the marked letters, where they have one
    };
    struct Shape {
        std::shared_ptr<const Path> path;
        Hsla color{};
        FillRule rule = FillRule::non_zero;
        float pen = 0;           // its width; 0 fills
        std::uint64_t hash = 0;  // of the path
    };
    struct Symbol {  // an icon, as large as its bounds
        const Drawing* drawing;
        Hsla color;
    };
    struct Pictured {
        Image image;
        Box whole;  // of the picture; the item may show less
        Corners corners{};
    };
    struct Many {  // boxes of one color
        std::vector<Box> boxes;
        Hsla color;
    };
    struct Layer {  // what follows is drawn on its own, then laid over the rest as one
        float opacity = 1;
        std::size_t end = 0;  // the index after its last item
    };

    struct Item {
        Box bounds;
        std::uint32_t clip = 0;
        std::variant<Panel, Glow, Glyphs, Shape, Symbol, Pictured, Many, Layer> what;
    };

    std::vector<Item> items;
    std::vector<Clip> clips;
    std::uint32_t clip = 0;  // of new items

    void clear(Size window);
    // Left out where its clip hides all of it.
    template <class What>
    void add(Box bounds, What&& what) {
        if (!intersected(bounds, clips[clip].at).empty()) items.push_back({bounds, clip, std::forward<What>(what)});
    }
    // Clips what follows, until `clip` is set back to what this gives.
    std::uint32_t clip_to(Box inside, float radius = 0);
};

}  // namespace detail

using detail::Scene;

// Equal for items that look the same.
std::uint64_t hash_of(const Scene& scene, const Scene::Item& item);

}  // namespace gui

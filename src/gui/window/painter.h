// Draws what no element can, inside a `canvas`. Points are those of the window.
#pragma once

#include <span>
#include <string_view>

#include "geometry/path.h"
#include "gui/core/style.h"
#include "gui/element/element.h"

namespace gui {

class Window;
namespace detail {
struct Scene;
}

class Painter {
public:
    struct Box {
        Rect at;
        Background fill{};
        double radius = 0, border = 0;
        Hsla border_color{};
    };

    explicit Painter(Window& window, detail::Scene& scene) : window(window), scene_(scene) {}

    Window& window;

    void box(const Box& box);
    void boxes(std::span<const Rect> boxes, Hsla color);  // thousands of grid lines or dashes at once
    void line(std::span<const Point> points, double width, Hsla color, bool closed = false);
    void fill(const Path& path, Hsla color, FillRule rule = FillRule::non_zero);
    void stroke(const Path& path, double width, Hsla color);
    void picture(const Image& image, Rect at, double radius = 0);
    void text(std::string_view text, Point top_left, const FontStyle& font, Hsla color);

    // What is painted while the scope lives shows inside the rectangle alone; scopes nest.
    class [[nodiscard]] Clip {
    public:
        Clip(detail::Scene& scene, Rect inside);
        ~Clip();
        Clip(const Clip&) = delete;

    private:
        detail::Scene& scene_;
        std::uint32_t before_;
    };
    Clip clip(Rect inside) { return Clip(scene_, inside); }

private:
    detail::Scene& scene_;
};

}  // namespace gui

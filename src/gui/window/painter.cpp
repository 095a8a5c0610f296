#include "gui/window/painter.h"

#include "geometry/path_bounds.h"
#include "gui/paint/scene.h"
#include "gui/window/frame.h"
#include "gui/window/window_parts.h"

namespace gui {

namespace {
std::uint64_t hash_of(const Path& path) {
    std::uint64_t hash = path.size();
    for (const PathElement& element : path)
        for (int i = 0; i < point_count(element.verb); ++i)
            hash = mixed(mixed(hash, std::bit_cast<std::uint64_t>(element.points[i].x)),
                         std::bit_cast<std::uint64_t>(element.points[i].y));
    return hash;
}

Scene::Shape shape(Path path, Hsla color) {
    Scene::Shape shape{.path = std::make_shared<const Path>(std::move(path)), .color = color};
    shape.hash = hash_of(*shape.path);
    return shape;
}

Rect bounds_with_pen(const Path& path, double pen) { return grown(bounds(path), pen + 1); }
}  // namespace

void Painter::box(const Box& b) {
    const float r = float(b.radius), w = float(b.border);
    scene_.add(gui::box(b.at), Scene::Panel{b.fill, {r, r, r, r}, {w, w, w, w}, b.border_color});
}

void Painter::boxes(std::span<const Rect> boxes, Hsla color) {
    if (boxes.empty()) return;
    Scene::Many many{{}, color};
    many.boxes.reserve(boxes.size());
    Rect all = boxes[0];
    for (const Rect& at : boxes) {
        many.boxes.push_back(gui::box(at));
        all = united(all, at);
    }
    scene_.add(gui::box(all), std::move(many));
}

void Painter::line(std::span<const Point> points, double width, Hsla color, bool closed) {
    if (points.size() < 2) return;
    Path path{move_to(points[0])};
    for (const Point& point : points.subspan(1)) path.push_back(line_to(point));
    if (closed) path.push_back(close_path());
    stroke(path, width, color);
}

void Painter::fill(const Path& path, Hsla color, FillRule rule) {
    if (path.empty()) return;
    Scene::Shape filled = shape(path, color);
    filled.rule = rule;
    scene_.add(gui::box(bounds_with_pen(path, 0)), std::move(filled));
}

void Painter::stroke(const Path& path, double width, Hsla color) {
    if (path.empty() || width <= 0) return;
    Scene::Shape stroked = shape(path, color);
    stroked.pen = float(width);
    scene_.add(gui::box(bounds_with_pen(path, width * 5)), std::move(stroked));  // miters reach that far
}

void Painter::picture(const Image& image, Rect at, double radius) {
    if (!image) return;
    const float r = float(radius);
    scene_.add(gui::box(at), Scene::Pictured{image, gui::box(at), {r, r, r, r}});
}

void Painter::text(std::string_view text, Point top_left, const FontStyle& font, Hsla color) {
    const Label& label = window.parts().frame.labels.get(text, font);
    double y = top_left.y;
    for (const auto& line : label.lines(unlimited, true, false)) {
        scene_.add({float(top_left.x) - 2, float(y) - 2, line->width + 4, font.line + 4},
                   Scene::Glyphs{line, {top_left.x, y + label.baseline}, color});
        y += font.line;
    }
}

Painter::Clip::Clip(Scene& scene, Rect inside) : scene_(scene), before_(scene.clip_to(gui::box(inside))) {}
Painter::Clip::~Clip() { scene_.clip = before_; }

}  // namespace gui

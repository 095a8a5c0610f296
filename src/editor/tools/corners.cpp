#include "editor/tools/corners.h"

#include <algorithm>

#include "document/commands/appearance.h"
#include "document/tree.h"
#include "editor/canvas/geometry.h"
#include "editor/canvas/overlay.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/labels.h"

namespace {

constexpr Point inwards[] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};

double largest_radius(const Rect& r) { return std::min(r.width(), r.height()) / 2; }

template <class N>
auto* rectangle(N& node) {
    auto* shape = std::get_if<ShapeObject>(&node.kind);
    return shape ? std::get_if<RectShape>(&shape->shape) : nullptr;
}

struct CornerRadius final : CanvasDrag {
    const Id id;
    const std::size_t corner;
    const bool alone;
    std::optional<double> radius;
    double scale = 1;  // of a point of the shape on the page

    CornerRadius(Id id, std::size_t corner, bool alone) : id(id), corner(corner), alone(alone) {}

    void change(Edit& e) const {
        Node* node = find_node_mut(e.drawing(), id);
        RectShape* shape = node ? rectangle(*node) : nullptr;
        if (!shape) return;
        for (std::size_t i = 0; i != 4; ++i)
            if (i == corner || !alone) shape->corners[i].radius = *radius;
    }
    void move(Editor& editor, const Pointer& p) override {
        const auto found = find_node(editor.shown()->drawing, id);
        const RectShape* shape = found ? rectangle(*found->node) : nullptr;
        const auto from_page = shape ? inverse(found->world) : std::nullopt;
        if (!from_page) return;
        const Rect rect = upright(shape->rect);
        const Point in = *from_page * p.at - corners_of(rect)[corner];
        radius = std::clamp(dot(in, inwards[corner]) / 2, 0.0, largest_radius(rect));
        scale = page_scale(found->world);
        preview(editor, [this](Edit& e) { change(e); });
    }
    void overlay(const Editor& editor, CanvasOverlay& o) const override {
        if (radius && editor.pointer) o.label(format_length(*radius * scale, editor.units()), *editor.pointer);
    }
    void release(Editor& editor, const Pointer&) override {
        if (radius) edit(editor, tr("Corners"), [this](Edit& e) { change(e); });
    }
};

}  // namespace

std::vector<Point> corner_radius_points(const Editor& editor) {
    constexpr double least_inset = 14;  // pixels
    const DocumentState* shown = editor.shown();
    if (!shown || editor.selection().size() != 1) return {};
    const Id id = editor.selection()[0];
    const auto found = is_locked_or_hidden(shown->drawing, id) ? std::nullopt : find_node(shown->drawing, id);
    const RectShape* shape = found ? rectangle(*found->node) : nullptr;
    if (!shape) return {};
    const double scale = std::max(std::hypot(found->world.a, found->world.b), 1e-9);
    const double least = least_inset / std::max(editor.view().zoom(), 1e-6) / scale;
    const Rect rect = upright(shape->rect);
    if (3 * least > rect.width() || 3 * least > rect.height()) return {};

    std::vector<Point> points;
    const double most = std::max(least, largest_radius(rect));
    for (std::size_t i = 0; i != 4; ++i) {
        const double inset = std::clamp(shape->corners[i].radius, least, most);
        points.push_back(found->world * (corners_of(rect)[i] + inwards[i] * inset));
    }
    return points;
}

Drag corner_radius_drag(Editor& editor, const Pointer& press) {
    const std::vector<Point> points = corner_radius_points(editor);
    const auto hit = std::ranges::find_if(points, [&](Point point) { return press.pixels(point, press.at) <= 7; });
    if (hit == points.end()) return {};
    return std::make_unique<CornerRadius>(editor.selection()[0], hit - points.begin(), press.alt);
}

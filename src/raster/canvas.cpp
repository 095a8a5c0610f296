#include "raster/canvas.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <optional>
#include <utility>

#include "raster/edges.h"
#include "raster/ink.h"
#include "raster/stroke.h"

namespace raster {
namespace {

// A mask reaches no further, whatever the shape.
constexpr Box largest_mask{-8192, -8192, 8192, 8192};

Rect as_rect(Box box) { return {1.0 * box.x0, 1.0 * box.y0, 1.0 * box.x1, 1.0 * box.y1}; }

// Rectangles take a shorter way than other shapes.
std::optional<Rect> as_rect(Shape shape) {
    if (shape.size() != 1) return {};
    const Transform& t = shape[0].to_pixels;
    std::span<const PathElement> path = shape[0].path;
    if (!(t.b == 0 && t.c == 0) && !(t.a == 0 && t.d == 0)) return {};
    if (path.size() < 4 || path[0].verb != Verb::move) return {};
    bool closed = path.back().verb == Verb::close;
    std::size_t corners = path.size() - closed;
    if (corners != 4 && !(corners == 5 && path[4] == line_to(path[0].points[0]))) return {};
    Point p[4];
    for (int i = 0; i < 4; ++i) {
        if (i && path[i].verb != Verb::line) return {};
        p[i] = path[i].points[0];
    }
    bool across = p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
    bool down = p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
    if (!across && !down) return {};
    Point a = t * p[0], b = t * p[2];
    if (!std::isfinite(a.x + a.y + b.x + b.y)) return {};
    return Rect{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

// What it leaves of a box that holds it.
Mask inverted(const Mask& mask, Box box) {
    Mask rest{box.x0, box.y0, box.width(), box.height(), {}};
    rest.a.assign(static_cast<std::size_t>(rest.width) * rest.height, 255);
    for (int y = 0; y != mask.height; ++y) {
        const std::uint8_t* from = mask.a.data() + static_cast<std::size_t>(y) * mask.width;
        std::uint8_t* to =
            rest.a.data() + static_cast<std::size_t>(mask.y + y - rest.y) * rest.width + (mask.x - rest.x);
        for (int x = 0; x != mask.width; ++x) to[x] = 255 - from[x];
    }
    return rest;
}

}  // namespace

struct Canvas::State {
    struct Clip {
        Box box;
        std::shared_ptr<const Mask> mask;  // covers the box at least, and can be read in eights; none: all of it
    };
    struct Layer {
        std::vector<std::uint32_t> px;
        Box box;
        BlendMode blend;
        float opacity;
        const Mask* mask;
        Pixmap below;  // what it will be laid over
        Box below_box;
    };

    std::uint32_t* paper = nullptr;  // the canvas's own pixels, if they lie on paper
    Pixmap target;                   // of what is drawn now: the canvas's own or the last layer's
    Box target_box;
    std::vector<Clip> clips;  // the last one is in force
    std::vector<std::optional<Layer>> scopes;

    // Kept for their memory.
    Outline outline, area;
    Stroker stroker;
    Edges edges;
    std::vector<std::uint8_t> row, clipped_row;

    const Clip& clip() const { return clips.back(); }
    std::uint32_t* pixel(int x, int y) const {
        return target.px + static_cast<std::ptrdiff_t>(y - target_box.y0) * target.stride + (x - target_box.x0);
    }
    // A part of a row within the clip's box.
    void lay(const Ink& ink, int x, int y, int count, const std::uint8_t* coverage);
    void fill(const Outline& shape, FillRule rule, const Ink& ink);
    void fill(Rect rect, const Ink& ink);
    void fill(const Mask& mask, int x, int y, const Ink& ink, Box within);
    const std::uint8_t* multiplied(const std::uint8_t* coverage, const std::uint8_t* by, int count);
    Mask coverage(const Outline& shape, FillRule rule, Box within);
    void clip_to(Mask mask);
};

inline void Canvas::State::lay(const Ink& ink, int x, int y, int count, const std::uint8_t* coverage) {
    if (const Mask* mask = clip().mask.get()) {
        const std::uint8_t* by = mask->a.data() + static_cast<std::size_t>(y - mask->y) * mask->width + (x - mask->x);
        coverage = coverage ? multiplied(coverage, by, count) : by;
    }
    ink.lay(pixel(x, y), x, y, count, coverage, paper && target.px == paper);
}

const std::uint8_t* Canvas::State::multiplied(const std::uint8_t* coverage, const std::uint8_t* by, int count) {
    clipped_row.resize(count + 32);
    std::copy_n(coverage, count, clipped_row.begin());
    rows().multiply(clipped_row.data(), by, count);
    return clipped_row.data();
}

void Canvas::State::fill(const Outline& shape, FillRule rule, const Ink& ink) {
    if (!ink.is_visible() || !edges.begin(shape, rule, clip().box)) return;
    do {
        edges.each_part([&](int x, int y, int count, const std::uint8_t* coverage) {
            lay(ink, x, y, count, coverage);
        });
    } while (edges.next());
}

// Without edges: three kinds of rows at most, each with a partly covered pixel at both ends.
void Canvas::State::fill(Rect rect, const Ink& ink) {
    Box box = common(pixels_around(rect), clip().box);
    if (box.empty() || !ink.is_visible()) return;
    auto part = [](double from, double to, int pixel) {
        return std::min(to, pixel + 1.0) - std::max(from, 1.0 * pixel);
    };
    int width = box.width();
    double left = part(rect.x0, rect.x1, box.x0), right = part(rect.x0, rect.x1, box.x1 - 1), last_height = -1;
    row.resize(width + 32);
    for (int y = box.y0; y < box.y1; ++y) {
        double height = part(rect.y0, rect.y1, y);
        if (height == 1 && left == 1 && right == 1) {
            lay(ink, box.x0, y, width, nullptr);
            continue;
        }
        if (height != last_height) {
            auto byte = [height](double v) { return static_cast<std::uint8_t>(v * height * 255 + 0.5); };
            std::fill_n(row.begin(), width, byte(1));
            row[0] = byte(left);
            row[width - 1] = byte(right);
            last_height = height;
        }
        lay(ink, box.x0, y, width, row.data());
    }
}

void Canvas::State::fill(const Mask& mask, int x, int y, const Ink& ink, Box within) {
    Box box = common({x + mask.x, y + mask.y, x + mask.x + mask.width, y + mask.y + mask.height}, within);
    if (box.empty() || !ink.is_visible()) return;
    row.resize(box.width() + 32);
    for (int at = box.y0; at < box.y1; ++at) {
        const std::uint8_t* from = mask.a.data() + static_cast<std::size_t>(at - y - mask.y) * mask.width;
        std::copy_n(from + (box.x0 - x - mask.x), box.width(), row.begin());
        lay(ink, box.x0, at, box.width(), row.data());
    }
}

Mask Canvas::State::coverage(const Outline& shape, FillRule rule, Box within) {
    if (!edges.begin(shape, rule, within)) return {};
    Box box = common(pixels_around(bounds(shape)), within);
    Mask mask{box.x0, box.y0, box.width(), box.height(), {}};
    mask.a.resize(static_cast<std::size_t>(mask.width) * mask.height);
    do {
        edges.each_part([&](int x, int y, int count, const std::uint8_t* coverage) {
            std::uint8_t* to = mask.a.data() + static_cast<std::size_t>(y - mask.y) * mask.width + (x - mask.x);
            coverage ? std::copy_n(coverage, count, to) : std::fill_n(to, count, 255);
        });
    } while (edges.next());
    return mask;
}

void Canvas::State::clip_to(Mask mask) {
    mask.a.resize(mask.a.size() + 32);  // rows are read in eights
    Box box{mask.x, mask.y, mask.x + mask.width, mask.y + mask.height};
    if (const Mask* before = clip().mask.get())
        for (int y = box.y0; y < box.y1; ++y) {
            std::uint8_t* to = mask.a.data() + static_cast<std::size_t>(y - mask.y) * mask.width;
            const std::uint8_t* by =
                before->a.data() + static_cast<std::size_t>(y - before->y) * before->width + (box.x0 - before->x);
            std::copy_n(multiplied(to, by, mask.width), mask.width, to);
        }
    clips.push_back({box, std::make_shared<Mask>(std::move(mask))});
}

Canvas::Canvas(Pixmap target, bool on_paper) : state_(std::make_unique<State>()) {
    state_->paper = on_paper ? target.px : nullptr;
    state_->target = target;
    state_->target_box = {0, 0, target.width, target.height};
    state_->clips.push_back({state_->target_box, {}});
}

Canvas::~Canvas() { assert(state_->scopes.empty()); }

void Canvas::fill(Shape shape, FillRule rule, const Paint& paint, BlendMode blend) {
    Ink ink(paint, blend);
    if (auto rect = as_rect(shape)) return state_->fill(*rect, ink);
    state_->outline.clear();
    flatten(shape, as_rect(state_->clip().box), state_->outline);
    state_->fill(state_->outline, rule, ink);
}

void Canvas::stroke(Shape shape, const StrokeStyle& style, const Paint& paint, BlendMode blend) {
    state_->outline.clear();
    state_->stroker.outline(shape, style, as_rect(state_->clip().box), state_->outline);
    state_->fill(state_->outline, FillRule::non_zero, Ink(paint, blend));
}

void Canvas::stroke(Shape shape, const StrokeStyle& style, FillRule rule, Side side, const Paint& paint,
                    BlendMode blend) {
    State& state = *state_;
    state.outline.clear();
    state.stroker.outline(shape, style, as_rect(state.clip().box), state.outline);
    if (state.outline.empty()) return;
    const Box box = common(pixels_around(bounds(state.outline)), state.clip().box);
    if (box.empty()) return;
    state.area.clear();
    flatten(shape, as_rect(box), state.area);
    Mask mask = state.coverage(state.area, rule, box);
    if (side == Side::outside) mask = inverted(mask, box);
    if (mask.a.empty()) return;
    state.clip_to(std::move(mask));
    state.fill(state.outline, FillRule::non_zero, Ink(paint, blend));
    state.clips.pop_back();
}

void Canvas::fill(Rect rect, const Paint& paint, BlendMode blend) { state_->fill(rect, Ink(paint, blend)); }

void Canvas::fill(const Mask& mask, Point at, const Paint& paint) {
    auto pixel = [](double v) { return static_cast<int>(std::lround(std::clamp(v, -0x1p29, 0x1p29))); };
    state_->fill(mask, pixel(at.x), pixel(at.y), Ink(paint, BlendMode::normal), state_->clip().box);
}

Mask Canvas::coverage(Shape shape, FillRule rule) {
    state_->outline.clear();
    flatten(shape, as_rect(largest_mask), state_->outline);
    return state_->coverage(state_->outline, rule, largest_mask);
}

Canvas::Scope Canvas::clip(Shape shape, FillRule rule) {
    State& state = *state_;
    state.scopes.emplace_back();
    Box box = state.clip().box;
    if (auto rect = as_rect(shape)) {
        Box inner = pixels_around(*rect);
        if (as_rect(inner) == *rect) {
            state.clips.push_back({common(inner, box), state.clip().mask});
            return Scope(this);
        }
    }
    state.outline.clear();
    flatten(shape, as_rect(box), state.outline);
    state.clip_to(state.coverage(state.outline, rule, box));
    return Scope(this);
}

Canvas::Scope Canvas::layer(Rect bounds, BlendMode blend, float opacity, const Mask* mask) {
    State& state = *state_;
    Box box = common(pixels_around(bounds), state.clip().box);
    if (box.empty()) box = {};
    State::Layer layer{{}, box, blend, opacity, mask, state.target, state.target_box};
    layer.px.resize(static_cast<std::size_t>(box.width()) * box.height());
    state.target = {layer.px.data(), box.width(), box.height(), box.width()};
    state.target_box = box;
    state.clips.push_back({box, {}});  // the clip around it applies to the whole layer when it ends
    state.scopes.push_back(std::move(layer));
    return Scope(this);
}

void Canvas::end_scope() {
    State& state = *state_;
    std::optional<State::Layer> layer = std::move(state.scopes.back());
    state.scopes.pop_back();
    state.clips.pop_back();
    if (!layer) return;
    state.target = layer->below;
    state.target_box = layer->below_box;
    Ink ink(
        PixelSource{layer->px.data(), layer->box.width(), layer->box.x0, layer->box.y0}, layer->opacity, layer->blend);
    if (layer->mask)
        state.fill(*layer->mask, 0, 0, ink, layer->box);
    else
        state.fill(as_rect(layer->box), ink);
}

Canvas::Scope::Scope(Scope&& other) noexcept : canvas_(std::exchange(other.canvas_, nullptr)) {}
Canvas::Scope::~Scope() {
    if (canvas_) canvas_->end_scope();
}

}  // namespace raster

#include "editor/view.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/easing.h"

namespace {

constexpr double zoom_stops[] = {
    0.01, 0.02, 0.03, 0.05, 0.0833, 0.125, 0.1667, 0.25, 0.3333, 0.5, 0.6667, 1,  1.5,
    2,    3,    4,    6,    8,      12,    16,     24,   32,     48,  64,     96, 128};
constexpr double motion_time = 160;  // milliseconds

Transform transform_of(const ViewPosition& at) {
    const double cosine = at.zoom * std::cos(at.rotation), sine = at.zoom * std::sin(at.rotation);
    return {cosine, sine, -sine, cosine, at.pan.x, at.pan.y};
}

Point document_point(const ViewPosition& at, Point screen) {
    const auto back = inverse(transform_of(at));
    return back ? *back * screen : screen;
}

// The pan that shows a place of the drawing at a point of the screen.
Point pan_for(double zoom, double rotation, Point document, Point screen) {
    return screen - transform_of({{}, zoom, rotation}) * document;
}

double half_turn(double angle) { return std::remainder(angle, 2 * std::numbers::pi); }

}  // namespace

Transform CanvasView::to_screen() const { return transform_of(at_); }
Point CanvasView::to_document(Point screen) const { return document_point(at_, screen); }

void CanvasView::resize(Point size, double scale) {
    size = {std::max(size.x, 1.0), std::max(size.y, 1.0)};
    const Point moved = (size - size_) / 2;
    at_.pan = at_.pan + moved;
    if (motion_) {
        motion_->from.pan = motion_->from.pan + moved;
        motion_->to.pan = motion_->to.pan + moved;
    }
    size_ = size;
    scale_ = std::isnormal(scale) && scale > 0 ? scale : 1;
}

CanvasView CanvasView::at_rest() const {
    CanvasView view = *this;
    view.at_ = target();
    view.motion_.reset();
    return view;
}

bool CanvasView::animate(double now) {
    if (!motion_) return false;
    const auto& [start, from, to, anchor] = *motion_;
    const double progress = std::max(now - start, 0.0) / motion_time;
    if (progress >= 1) {
        at_ = to;
        motion_.reset();
        return false;
    }
    const double e = ease_decelerate(progress);
    at_.zoom = std::exp(std::lerp(std::log(from.zoom), std::log(to.zoom), e));
    at_.rotation = half_turn(from.rotation + e * half_turn(to.rotation - from.rotation));
    const Point screen = anchor.value_or(size_ / 2);
    Point document = document_point(from, screen);
    if (!anchor) document = lerp(document, document_point(to, screen), e);
    at_.pan = pan_for(at_.zoom, at_.rotation, document, screen);
    return true;
}

ViewPosition CanvasView::zoomed(double zoom, Point anchor) const {
    zoom = std::isfinite(zoom) ? std::clamp(zoom, farthest_, max_zoom) : at_.zoom;
    return {pan_for(zoom, at_.rotation, to_document(anchor), anchor), zoom, at_.rotation};
}

void CanvasView::go_to(const ViewPosition& target, std::optional<Point> anchor, Now now) {
    if (!now || target == at_) {
        at_ = target;
        motion_.reset();
    } else {
        motion_ = Motion{*now, at_, target, anchor};
    }
}

void CanvasView::fit(const Rect& rect, double margin, Now now) {
    if (size_ == Point()) return;  // once it is seen, it begins with the whole page
    const Rect turned = transformed(transform_of({{}, 1, at_.rotation}), rect);
    const double across = std::max(size_.x - 2 * margin, 1.0) / std::max(turned.width(), 1e-9);
    const double down = std::max(size_.y - 2 * margin, 1.0) / std::max(turned.height(), 1e-9);
    double zoom = std::fmin(across, down);
    if (zoom > 0) farthest_ = std::min(farthest_, zoom);
    zoom = std::isfinite(zoom) ? std::clamp(zoom, farthest_, max_zoom) : at_.zoom;
    go_to({pan_for(zoom, at_.rotation, rect.center(), size_ / 2), zoom, at_.rotation}, {}, now);
}

void CanvasView::zoom_step(int direction, Point anchor, Now now) {
    const double from = motion_ ? motion_->to.zoom : at_.zoom;  // quick steps add up
    if (direction > 0) {
        const auto next = std::ranges::find_if(zoom_stops, [&](double stop) { return stop > from * 1.001; });
        if (next != std::end(zoom_stops)) zoom_to(*next, anchor, now);
    } else {
        const auto next = std::ranges::find_if(zoom_stops, [&](double stop) { return stop >= from / 1.001; });
        zoom_to(next == std::begin(zoom_stops) ? farthest_ : *std::prev(next), anchor, now);
    }
}

void CanvasView::zoom_to(double zoom, Point anchor, Now now) { go_to(zoomed(zoom, anchor), anchor, now); }

void CanvasView::pan_by(Point delta) {
    motion_.reset();
    if (std::isfinite(delta.x) && std::isfinite(delta.y)) at_.pan = at_.pan + delta;
}

void CanvasView::wheel_zoom(double delta, Point anchor) { pinch_zoom(std::exp(0.0035 * delta), anchor); }

void CanvasView::pinch_zoom(double factor, Point anchor) {
    motion_.reset();
    at_ = zoomed(at_.zoom * factor, anchor);
}

std::vector<RulerTick> ruler_ticks(double start, double units_per_pixel, double length) {
    if (!(units_per_pixel > 0) || !std::isfinite(units_per_pixel) || !std::isfinite(start) || !(length > 0)) return {};
    const double least = 64 * units_per_pixel;
    const double ten = std::pow(10, std::floor(std::log10(least)));
    double major = 10 * ten;
    for (const double times : {5, 2, 1})
        if (times * ten >= least) major = times * ten;
    double minor = major / 2;
    for (const double parts : {5, 10})
        if (major / parts / units_per_pixel >= 6) minor = major / parts;
    const int decimals = major >= 1 ? 0 : static_cast<int>(-std::floor(std::log10(major)));

    const double first = std::floor(start / minor), last = std::ceil((start + units_per_pixel * length) / minor);
    if (!(last - first <= 10000)) return {};
    std::vector<RulerTick> ticks;
    for (double i = first; i <= last; ++i) {
        const double value = i * minor, at = (value - start) / units_per_pixel;
        if (at < 0 || at > length) continue;
        const bool is_major = std::abs(std::round(value / major) * major - value) < 0.001 * minor;
        ticks.push_back({at, is_major, is_major ? fmt::format("{:.{}f}", value + 0.0, decimals) : std::string()});
    }
    return ticks;
}

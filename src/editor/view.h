// How the canvas looks at the drawing: pan, zoom, rotation, and the short motions between them.
//
// Screen points are logical pixels of the canvas; document points are points of the drawing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "geometry/point.h"

struct ViewPosition {
    Point pan;  // of the drawing's origin, on the screen
    double zoom = 1;
    double rotation = 0;  // radians, clockwise

    bool operator==(const ViewPosition&) const = default;
};

class CanvasView {
public:
    static constexpr double min_zoom = 0.01, max_zoom = 128;

    Point pan() const { return at_.pan; }
    double zoom() const { return at_.zoom; }
    double rotation() const { return at_.rotation; }
    Point size() const { return size_; }
    double scale() const { return scale_; }  // device pixels in a logical one
    // Where the motion leads, or where the view is.
    const ViewPosition& target() const { return motion_ ? motion_->to : at_; }

    Transform to_screen() const;
    Point to_screen(Point document) const { return to_screen() * document; }
    Point to_document(Point screen) const;

    // The drawing stays centred when the canvas changes its size.
    void resize(Point size, double scale);
    // One step of the motion, if any. True while it goes on and wants another frame.
    bool animate(double now);
    CanvasView at_rest() const;  // as it stands after the motion

    // `now` starts a motion, in milliseconds of gui::now(); without it the view jumps.
    using Now = std::optional<double>;
    void fit(const Rect& rect, double margin, Now now = {});
    void zoom_step(int direction, Point anchor, Now now = {});
    void zoom_to(double zoom, Point anchor, Now now = {});
    void pan_by(Point delta);
    void wheel_zoom(double delta, Point anchor);
    void pinch_zoom(double factor, Point anchor);

private:
    struct Motion {
        double start;
        ViewPosition from, to;
        std::optional<Point> anchor;  // a screen point that keeps showing the same place
    };

    ViewPosition zoomed(double zoom, Point anchor) const;
    void go_to(const ViewPosition& target, std::optional<Point> anchor, Now now);

    ViewPosition at_;
    Point size_;
    double scale_ = 1;
    double farthest_ = min_zoom;  // or less, once that was needed to show all of a drawing
    std::optional<Motion> motion_;
};

struct RulerTick {
    double at = 0;  // pixels from the start of the ruler
    bool major = false;
    std::string label{};  // of major ticks

    bool operator==(const RulerTick&) const = default;
};
// `start` is the value at the first pixel.
std::vector<RulerTick> ruler_ticks(double start, double units_per_pixel, double length);

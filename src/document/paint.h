// How an object looks: its fills and strokes, bottom first, and the paints they use.
#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "geometry/stroke_shape.h"
#include "raster/color.h"

using Id = std::uint64_t;

struct Solid {
    Color color;

    bool operator==(const Solid&) const = default;
    static const json::Record& record();
};

enum class GradientKind : std::uint8_t { linear, radial };

struct Gradient {
    GradientKind kind = GradientKind::linear;
    Point start, end;
    std::optional<Point> focus;  // of a radial gradient
    std::vector<GradientStop> stops;
    GradientExtend extend = GradientExtend::pad;
    Transform transform;  // from the gradient's space to the object's

    bool operator==(const Gradient&) const = default;
    static const json::Record& record();
};

struct FreeformPoint {
    Point position;
    Color color;
    double spread = 0.5;

    bool operator==(const FreeformPoint&) const = default;
    static const json::Record& record();
};
struct FreeformGradient {
    std::vector<FreeformPoint> points;

    bool operator==(const FreeformGradient&) const = default;
    static const json::Record& record();
};

struct PatternPaint {
    Id pattern = 0;
    Transform transform;

    bool operator==(const PatternPaint&) const = default;
    static const json::Record& record();
};

struct Paint : std::variant<Solid, Gradient, FreeformGradient, PatternPaint> {
    using variant::variant;

    Color sample_color() const;  // one color that stands for the paint
    static const json::Tagged& record();
};

struct Fill {
    Paint paint;
    float opacity = 1;
    BlendMode blend = BlendMode::normal;
    bool visible = true;

    bool operator==(const Fill&) const = default;
    static const json::Record& record();
};
struct Stroke : StrokeShape {
    Paint paint;
    float opacity = 1;
    BlendMode blend = BlendMode::normal;
    bool visible = true;

    bool operator==(const Stroke&) const = default;
    static const json::Record& record();
};
struct PaintItem : std::variant<Fill, Stroke> {
    using variant::variant;
    // Defined once: else every file that copies them takes a fifth longer to compile.
    PaintItem();
    PaintItem(const PaintItem&);
    PaintItem(PaintItem&&) noexcept;
    PaintItem& operator=(const PaintItem&);
    PaintItem& operator=(PaintItem&&) noexcept;
    ~PaintItem();
    bool operator==(const PaintItem&) const;
    static const json::Tagged& record();
};

struct Appearance {
    std::vector<PaintItem> items;  // bottom first

    bool operator==(const Appearance&) const = default;
    static const json::Record& record();
};

std::span<const std::string_view> names(GradientKind);

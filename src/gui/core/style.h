// The vocabulary of looks: colors, lengths, fonts, shadows.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string_view>

#include "geometry/point.h"
#include "raster/color.h"

namespace gui {

struct Size {
    double width = 0, height = 0;

    bool operator==(const Size&) const = default;
};

// Whole pixels of a window.
struct PixelRect {
    int x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    int width() const { return x1 - x0; }
    int height() const { return y1 - y0; }
    bool empty() const { return x1 <= x0 || y1 <= y0; }
    bool operator==(const PixelRect&) const = default;
};

// Hue, saturation, lightness and alpha from 0 to 1. All colors of the user interface.
struct Hsla {
    float h = 0, s = 0, l = 0, a = 0;

    constexpr Hsla alpha(float times) const { return {h, s, l, a * times}; }
    bool operator==(const Hsla&) const = default;
};
constexpr Hsla black{0, 0, 0, 1}, white{0, 0, 1, 1}, transparent{};

Hsla hsla(Color color);
Hsla hex(std::string_view text);  // "#d70a0f" or "#d70a0f80"; black where it is neither
Color rgb(Hsla color);
Hsla over(Hsla top, Hsla base);  // keeps the alpha of the base

// Pixels, a share of the parent, or whatever the content needs.
struct Length {
    enum class Unit : std::uint8_t { unset, pixels, share, automatic } unit = Unit::unset;
    float value = 0;

    constexpr Length() = default;
    constexpr Length(Unit unit, float value) : unit(unit), value(value) {}
    constexpr Length(float pixels) : Length(Unit::pixels, pixels) {}
    constexpr Length(double pixels) : Length(float(pixels)) {}
    constexpr Length(int pixels) : Length(float(pixels)) {}
};
constexpr Length pct(double percent) { return {Length::Unit::share, float(percent / 100)}; }
constexpr Length full = pct(100);
constexpr Length automatic{Length::Unit::automatic, 0};  // as a margin: takes the free space

struct Edges {
    Length top{}, right{}, bottom{}, left{};
};

enum Align : std::uint8_t { Start, Center, End, Stretch, Between };

struct FontStyle {
    float size = 13, line = 18;  // of the letters, of a line
    std::uint16_t weight = 400;
    bool monospaced = false;
    bool even_digits = false;   // all as wide, so that numbers stay in place while they change
    std::string_view family{};  // empty: the interface's own

    bool operator==(const FontStyle&) const = default;
};

struct Shadow {
    Hsla color{};
    Point offset{};
    float blur = 0, spread = 0;

    bool operator==(const Shadow&) const = default;
};

// Up to four, painted outside the box alone; the first one lies on top.
class Shadows {
public:
    constexpr Shadows() = default;
    constexpr Shadows(std::initializer_list<Shadow> shadows) {
        for (const Shadow& shadow : shadows) items_[count_++] = shadow;
    }
    constexpr const Shadow* begin() const { return items_; }
    constexpr const Shadow* end() const { return items_ + count_; }
    constexpr bool empty() const { return count_ == 0; }

private:
    std::uint8_t count_ = 0;
    Shadow items_[4];
};

// One color, or a blend of two along a line: 90 degrees leads from left to right, 180 from top to bottom.
struct Background {
    Hsla color{}, end{};
    float degrees = 0;
    bool blends = false;

    constexpr Background() = default;
    constexpr Background(Hsla color) : color(color) {}
    constexpr Background(Hsla from, Hsla to, float degrees) : color(from), end(to), degrees(degrees), blends(true) {}
    bool operator==(const Background&) const = default;
};
constexpr Background blend(float degrees, Hsla from, Hsla to) { return {from, to, degrees}; }

enum class Cursor : std::uint8_t {
    arrow,
    hand,  // points at what can be clicked
    text,
    crosshair,
    open_hand,
    closed_hand,
    resize_x,
    resize_y,
    resize_down,  // along the diagonal from top left to bottom right
    resize_up,
    turn,
    forbidden,
    hidden,
};

// What the pointer or the keyboard changes about an element. Never its layout.
class Look {
public:
    constexpr Look bg(Background background) const { return with(&Look::background_, background); }
    constexpr Look color(Hsla text) const { return with(&Look::color_, text); }
    constexpr Look border_color(Hsla color) const { return with(&Look::border_, color); }
    constexpr Look shadow(Shadows shadows) const { return with(&Look::shadows_, shadows); }
    constexpr Look opacity(double opacity) const { return with(&Look::opacity_, float(opacity)); }

private:
    friend class TreePainter;

    template <class T>
    constexpr Look with(std::optional<T> Look::*part, T value) const {
        Look changed = *this;
        changed.*part = value;
        return changed;
    }

    std::optional<Background> background_;
    std::optional<Hsla> color_, border_;
    std::optional<Shadows> shadows_;
    std::optional<float> opacity_;
};
constexpr Look look() { return {}; }

}  // namespace gui

// Drawings made by code: templates, tasks, samples and demos.
//
//     void draw_clean_card(Sketch& s) {
//         s.rect(tr("Colour band"), {82, 0, 100, 100}, s.colors.accent);
//         s.text(tr("Your Name"), s.at(8, 30), 15, s.colors.ink, bold);
//     }
#pragma once

#include "base/texts.h"
#include "base/units.h"
#include "document/create.h"
#include "document/paints.h"

inline constexpr double mm = points_in(LengthUnit::millimetres);

struct Page {
    double width = 0, height = 0;  // in points, as all that follows
    LengthUnit unit = LengthUnit::pixels;
    double bleed = 0, safe = 0;
};

// The colors that templates are drawn with.
struct Palette {
    Color ink, paper, accent, accent_alt, tint;
};
Palette accent_palette(std::size_t scheme);  // 0 to 5

enum class Weight : std::uint8_t { regular, bold };
using enum Weight;

struct Sketch {
    Sketch(std::string name, const Page& page, const Palette& colors = accent_palette(0));

    // One more artboard, on which all is drawn from now on.
    void next_page(const Text& name, const Rect& rect);

    // Places are percents of the artboard, unless `place` says otherwise. Lengths and sizes of text are in points.
    Point at(double x, double y) const { return place * Point{x, y}; }
    // What ends at the edge of the artboard goes on to where the paper is cut.
    Rect at(const Rect& box) const;
    Path at(std::string_view path_data) const;

    // On top of what is there.
    Node& add(const Text& name, NodeKind kind);
    void shape(const Text& name, LiveShape shape, Appearance look);
    void rect(const Text& name, const Rect& box, const Color& fill, double radius = 0);
    void circle(const Text& name, Point center, double radius, const Color& fill);
    void ring(const Text& name, Point center, double radius, const Color& color, double width);
    void path(const Text& name, std::string_view path_data, Appearance look);
    // Lines are divided by line feeds. The first one names the text.
    void text(const Text& words, Point at, double size, const Color& color, Weight weight = regular,
              ParagraphAlign align = ParagraphAlign::left);
    // Smaller than `size` where bold words would be wider than that.
    double size_within(double width, const Text& words, double size) const;
    // Bold letters in the middle of a path or around a point, further apart by thousandths of their size.
    void lettering(const Text& words, TextFrame frame, double size, const Color& color, double tracking = 0);
    // What `draw` adds becomes one object: a group, or one that is cut to an outline.
    template <class Draw>
    void group(const Text& name, Draw draw) {
        const std::size_t first = layer().size();
        draw();
        gather(name, first, nullptr);
    }
    template <class Draw>
    void clip(const Text& name, const LiveShape& outline, Draw draw) {
        const std::size_t first = layer().size();
        draw();
        gather(name, first, &outline);
    }

    // The lighter one of the two accents, which shows on ink in every scheme.
    const Color& accent_on_ink() const;

    DocumentState state;
    Palette colors;
    Rect page;
    Transform place;  // leads from the numbers below to points of the drawing
    std::string font = "Liberation Sans";

private:
    CharStyle letters(double size, Weight weight) const;
    const Nodes& layer() const { return *children(*state.drawing.layers[0]); }
    void gather(const Text& name, std::size_t first, const LiveShape* outline);
};

std::string in_two_lines(std::string_view words);  // of about the same length

// With round caps and corners.
Stroke round_stroke(const Color& color, double width);
Appearance line(const Color& color, double width);
Appearance outlined(const Color& fill, const Color& color, double width);
RectShape round_rect(const Rect& rect, double radius);
EllipseShape circle_shape(Point center, double radius);

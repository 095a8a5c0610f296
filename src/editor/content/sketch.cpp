/*
 * Turns short drawing calls into nodes of a document. Positions pass through the transform `place`
 * into points, a shape or text object is built from them, and add() gives it an id and puts it on
 * the first layer. Groups and clips are made afterwards: they note how long the layer was, let the
 * caller draw, and wrap whatever was added since. The free functions at the end build strokes and
 * shapes from values that are already in points.
 */
#include "editor/content/sketch.h"

#include <cmath>

#include "document/text/text_layout.h"
#include "geometry/path_data.h"

Palette accent_palette(std::size_t scheme) {
    constexpr struct {
        std::uint32_t accent, accent_alt, tint;
    } others[] = {
        {0xf2711c, 0x7a2e12, 0xfdebdf},
        {0x1c7ed6, 0x0b3a66, 0xdfedf9},
        {0x2f9e44, 0x1d4d2b, 0xe2f1e5},
        {0xc2255c, 0x4a1a4f, 0xf6e0e8},
        {0x343a40, 0x868e96, 0xf1f3f5}};
    const Color ink = rgb_color(0x1f2328), paper = rgb_color(0xffffff), red = rgb_color(0xd70a0f);
    // Scheme 0 and numbers beyond the table get the red palette. The others are counted from 1, so
    // scheme 2 reads others[1].
    if (scheme == 0 || scheme > std::size(others))
        return {ink, paper, red, mix(red, ink, 0.55f), mix(red, paper, 0.86f)};
    const auto& colors = others[scheme - 1];
    return {ink, paper, rgb_color(colors.accent), rgb_color(colors.accent_alt), rgb_color(colors.tint)};
}

// Maps 0 to 100 onto the page, wherever it lies. On an artboard from x 1080 to 1592, 50 becomes
// 1080 + 50 * 5.12 = 1336.
static Transform percents_of(const Rect& page) {
    return {page.width() / 100, 0, 0, page.height() / 100, page.x0, page.y0};
}

// Members are set up in the order of their declaration, and `page` reads `state` while `place`
// reads `page`, so that order must stay. The parameter is named `size` to let `page` mean the
// member.
Sketch::Sketch(std::string name, const Page& size, const Palette& colors)
    : state(new_named_document(std::move(name), size.width, size.height, size.unit)),
      colors(colors),
      page(state.drawing.artboards[0].rect),
      place(percents_of(page)) {
    state.settings.edit().bleed = size.bleed;
    state.settings.edit().safe = size.safe;
}

void Sketch::next_page(const Text& name, const Rect& rect) {
    state.drawing.artboards.push_back({.name = std::string(name), .rect = rect, .background = {}});
    page = rect;
    // This also undoes a `place` that the caller had set, for example to millimetres.
    place = percents_of(page);
}

// Moves a side outwards by the bleed if it lies on the page edge, with a small tolerance for
// rounding. On a card of 85 × 55 mm with 3 mm of bleed, {82, 0, 100, 100} keeps its left side at
// 69.7 mm and reaches from -3 to 58 mm in height and to 88 mm on the right.
Rect Sketch::at(const Rect& box) const {
    const Point from = at(box.x0, box.y0), to = at(box.x1, box.y1);
    const double bleed = state.settings->bleed;
    const auto is_at = [](double side, double edge) { return std::abs(side - edge) < 1e-6; };
    return {from.x - (is_at(from.x, page.x0) ? bleed : 0), from.y - (is_at(from.y, page.y0) ? bleed : 0),
            to.x + (is_at(to.x, page.x1) ? bleed : 0), to.y + (is_at(to.y, page.y1) ? bleed : 0)};
}

Path Sketch::at(std::string_view path_data) const {
    Path path;
    [[maybe_unused]] const auto read = read_path_data(path_data, path);
    // Paths come from literals in the code, so unreadable data is a programming error. The check
    // is gone in builds without assertions. Unlike boxes, paths get no bleed added.
    assert(read);
    return transformed(place, std::move(path));
}

Node& Sketch::add(const Text& name, NodeKind kind) {
    Node node;
    node.id = state.drawing.next_id++;
    node.name = name;
    node.kind = std::move(kind);
    add_to_layer(state.drawing, 0, std::move(node));
    // The local node has been moved away, so the new one is fetched as the last child of the
    // layer.
    return children(state.drawing.layers.edit(0).edit())->edit(layer().size() - 1).edit();
}

void Sketch::shape(const Text& name, LiveShape shape, Appearance look) {
    add(name, ShapeObject{std::move(shape), std::move(look)});
}

void Sketch::rect(const Text& name, const Rect& box, const Color& fill, double radius) {
    shape(name, round_rect(at(box), radius), plain_fill(fill));
}

void Sketch::circle(const Text& name, Point center, double radius, const Color& fill) {
    shape(name, circle_shape(center, radius), plain_fill(fill));
}

void Sketch::ring(const Text& name, Point center, double radius, const Color& color, double width) {
    shape(name, circle_shape(center, radius), line(color, width));
}

void Sketch::path(const Text& name, std::string_view path_data, Appearance look) {
    add(name, PathObject{at(path_data), FillRule::non_zero, std::move(look)});
}

CharStyle Sketch::letters(double size, Weight weight) const {
    CharStyle style;
    style.family = font;
    if (weight == bold) style.face = "Bold";
    style.size = size;
    return style;
}

void Sketch::text(const Text& words, Point at, double size, const Color& color, Weight weight, ParagraphAlign align) {
    TextObject text{PointFrame{at}, {}, false, plain_fill(color)};
    std::string_view rest = words;
    // `end` starts at 0 so that even empty words give one paragraph, which the name below relies
    // on. After the last line `end` is npos, end + 1 wraps to 0, nothing is removed and the loop
    // stops. "a\n" gives "a" and an empty paragraph.
    for (std::size_t end = 0; end != rest.npos; rest.remove_prefix(std::min(rest.size(), end + 1))) {
        end = rest.find('\n');
        text.paragraphs.push_back({{.align = align}, {{std::string(rest.substr(0, end)), letters(size, weight)}}});
    }
    // Must be read before the text is moved into the node.
    const Text name = text.paragraphs.front().runs.front().text;
    add(name, std::move(text));
}

// Width grows in step with size: words that are 1000 wide at size 120 get 120 * 700 / 1000 = 84
// for a width of 700. Words that fit keep their size.
double Sketch::size_within(double width, const Text& words, double size) const {
    const double wide = line_width({{}, {{std::string(words), letters(size, bold)}}});
    return wide > width ? size * width / wide : size;
}

void Sketch::lettering(const Text& words, TextFrame frame, double size, const Color& color, double tracking) {
    CharStyle style = letters(size, bold);
    style.tracking = tracking;
    add(words, TextObject{std::move(frame),
                          {{{.align = ParagraphAlign::center}, {{std::string(words), std::move(style)}}}},
                          false,
                          plain_fill(color)});
}

// Takes at the same index again and again, as the next node moves up into it, so the drawing order
// is kept. `first` must be the length of the layer before the drawing began. If nothing was added,
// the group is empty.
void Sketch::gather(const Text& name, std::size_t first, const LiveShape* outline) {
    Nodes& all = *children(state.drawing.layers.edit(0).edit());
    Nodes gathered;
    while (all.size() > first) gathered.push_back(all.take(first));
    if (!outline) {
        add(name, Group{std::move(gathered)});
        return;
    }
    Node clip;
    clip.id = state.drawing.next_id++;
    clip.kind = ShapeObject{*outline, {}};
    add(name, ClipGroup{std::move(clip), std::move(gathered)});
}

// Breaks at the space nearest to the middle, the earlier one on a tie. In "one two three" the
// middle is 6 and the spaces are at 3 and 7, so the break comes after "two". A single word stays
// as it is.
std::string in_two_lines(std::string_view words) {
    std::string lines(words);
    const std::size_t middle = lines.size() / 2, before = lines.rfind(' ', middle), behind = lines.find(' ', middle);
    if (before != lines.npos && (behind == lines.npos || middle - before <= behind - middle))
        lines[before] = '\n';
    else if (behind != lines.npos)
        lines[behind] = '\n';
    return lines;
}

Stroke round_stroke(const Color& color, double width) {
    Stroke stroke;
    stroke.width = width;
    stroke.cap = StrokeCap::round;
    stroke.join = StrokeJoin::round;
    stroke.paint = Solid{color};
    return stroke;
}

Appearance line(const Color& color, double width) { return {{round_stroke(color, width)}}; }

Appearance outlined(const Color& fill, const Color& color, double width) {
    return {{Fill{Solid{fill}}, round_stroke(color, width)}};
}

// In the last scheme the second accent is the lighter one, with channels adding up to 426 against
// 174. The result refers to this sketch's palette and lives no longer than the sketch.
const Color& Sketch::accent_on_ink() const {
    const auto light = [](const Color& color) { return color.r + color.g + color.b; };
    return light(colors.accent) < light(colors.accent_alt) ? colors.accent_alt : colors.accent;
}

RectShape round_rect(const Rect& rect, double radius) {
    RectShape shape{rect, {}};
    shape.corners.fill({radius, CornerKind::round});
    return shape;
}

EllipseShape circle_shape(Point center, double radius) {
    return {{center.x - radius, center.y - radius, center.x + radius, center.y + radius}, {}};
}

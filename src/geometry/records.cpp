// How geometry stands in files. What is published here never changes its meaning.
#include <algorithm>

#include "geometry/path_data.h"
#include "geometry/shape.h"
#include "geometry/stroke_shape.h"

using json::always;
using json::Member;
using json::Record;
using json::required;
using json::sparse;
using json::Tagged;

// ---- Points, rectangles, transforms: arrays of numbers

namespace {

template <std::size_t N>
bool read_numbers(json::Reader& in, double* const (&numbers)[N]) {
    return json::read_exactly(in, N, [&](std::size_t i) { return json::read(in, *numbers[i]); });
}

void write_numbers(json::Writer& out, std::initializer_list<double> numbers) { json::write_list(out, numbers); }

}  // namespace

bool read(json::Reader& in, Point& p) { return read_numbers(in, {&p.x, &p.y}); }
bool read(json::Reader& in, Rect& r) { return read_numbers(in, {&r.x0, &r.y0, &r.x1, &r.y1}); }
bool read(json::Reader& in, Transform& t) { return read_numbers(in, {&t.a, &t.b, &t.c, &t.d, &t.e, &t.f}); }
void write(json::Writer& out, const Point& p) { write_numbers(out, {p.x, p.y}); }
void write(json::Writer& out, const Rect& r) { write_numbers(out, {r.x0, r.y0, r.x1, r.y1}); }
void write(json::Writer& out, const Transform& t) { write_numbers(out, {t.a, t.b, t.c, t.d, t.e, t.f}); }

// ---- Paths

bool read(json::Reader& in, Path& path) {
    std::string_view text;
    if (!in.text(text)) return false;
    path.clear();
    const std::size_t most = in.memory_left() / sizeof(PathElement);
    const auto commands = std::ranges::count_if(text, [](char c) { return c > '9'; });
    path.reserve(std::min(static_cast<std::size_t>(commands), most));
    const auto read = read_path_data(text, path, most);
    if (!read) return in.fail(read.error().message);
    if (!std::ranges::all_of(path, has_usable_points)) return in.fail("path has unusable coordinates");
    return in.take(path.size() * sizeof(PathElement));
}

void write(json::Writer& out, const Path& path) {
    out.out += '"';
    append_path_data(out.out, path);
    out.out += '"';
}

std::span<const std::string_view> names(FillRule) {
    static constexpr std::string_view all[] = {"non-zero", "even-odd"};
    return all;
}

// ---- Strokes

std::span<const std::string_view> names(StrokeCap) {
    static constexpr std::string_view all[] = {"butt", "round", "square"};
    return all;
}
std::span<const std::string_view> names(StrokeJoin) {
    static constexpr std::string_view all[] = {"miter", "round", "bevel"};
    return all;
}
std::span<const std::string_view> names(StrokeAlign) {
    static constexpr std::string_view all[] = {"center", "inside", "outside"};
    return all;
}
std::span<const std::string_view> names(ArrowKind) {
    static constexpr std::string_view all[] = {"triangle", "open", "circle", "square", "bar", "diamond"};
    return all;
}

const Record& Arrowhead::record() {
    static constexpr Member members[] = {required<&Arrowhead::kind>("kind"), always<&Arrowhead::scale>("scale")};
    static constexpr Record record{"struct Arrowhead", members};
    return record;
}

const Record& WidthProfile::record() {
    static constexpr Member members[] = {required<&WidthProfile::points>("points")};
    static constexpr Record record{"struct WidthProfile", members};
    return record;
}

// ---- Live shapes

std::span<const std::string_view> names(CornerKind) {
    static constexpr std::string_view all[] = {"round", "inverted-round", "chamfer"};
    return all;
}

const Record& Corner::record() {
    static constexpr Member members[] = {required<&Corner::radius>("radius"), always<&Corner::kind>("kind")};
    static constexpr Record record{"struct Corner", members};
    return record;
}

const Record& RectShape::record() {
    static constexpr Member members[] = {required<&RectShape::rect>("rect"), always<&RectShape::corners>("corners")};
    static constexpr Record record{"struct variant LiveShape::Rect", members};
    return record;
}

const Record& EllipseShape::record() {
    static constexpr Member members[] = {required<&EllipseShape::rect>("rect"), sparse<&EllipseShape::pie>("pie")};
    static constexpr Record record{"struct variant LiveShape::Ellipse", members};
    return record;
}

const Record& PolygonShape::record() {
    static constexpr Member members[] = {
        required<&PolygonShape::center>("center"), required<&PolygonShape::radius>("radius"),
        required<&PolygonShape::sides>("sides"), always<&PolygonShape::rotation>("rotation"),
        always<&PolygonShape::corner_radius>("corner_radius")};
    static constexpr Record record{"struct variant LiveShape::Polygon", members};
    return record;
}

const Record& StarShape::record() {
    static constexpr Member members[] = {
        required<&StarShape::center>("center"), required<&StarShape::outer>("outer"),
        required<&StarShape::inner>("inner"), required<&StarShape::points>("points"),
        always<&StarShape::rotation>("rotation")};
    static constexpr Record record{"struct variant LiveShape::Star", members};
    return record;
}

const Record& LineShape::record() {
    static constexpr Member members[] = {required<&LineShape::from>("from"), required<&LineShape::to>("to")};
    static constexpr Record record{"struct variant LiveShape::Line", members};
    return record;
}

const Record& ArcShape::record() {
    static constexpr Member members[] = {
        required<&ArcShape::from>("from"), required<&ArcShape::to>("to"), always<&ArcShape::concave>("concave"),
        always<&ArcShape::closed>("closed")};
    static constexpr Record record{"struct variant LiveShape::Arc", members};
    return record;
}

const Record& SpiralShape::record() {
    static constexpr Member members[] = {
        required<&SpiralShape::center>("center"), required<&SpiralShape::radius>("radius"),
        required<&SpiralShape::decay>("decay"), required<&SpiralShape::segments>("segments"),
        always<&SpiralShape::clockwise>("clockwise")};
    static constexpr Record record{"struct variant LiveShape::Spiral", members};
    return record;
}

const Tagged& LiveShape::record() {
    static constexpr auto all =
        json::variants<LiveShape>({"rect", "ellipse", "polygon", "star", "line", "arc", "spiral"});
    static constexpr Tagged record = json::tagged<LiveShape>("internally tagged enum LiveShape", "shape", all);
    return record;
}

#include "formats/dxf/entities.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "base/utf8.h"
#include "geometry/anchors.h"
#include "geometry/arc.h"
#include "geometry/path_bounds.h"
#include "geometry/simplify.h"
#include "text/characters.h"

namespace {

using std::numbers::pi;

// In units of the drawing: plans stand at their place on the map, also in millimetres.
constexpr double far_away = 1e13, degree = pi / 180;

double arc_tolerance(double radius) { return std::max(radius * 1e-6, 0.01); }
bool is_near(Point p) { return std::abs(p.x) <= far_away && std::abs(p.y) <= far_away; }

double sweep(double from, double to) {
    double angle = std::fmod(to - from, 2 * pi);
    if (angle < 0) angle += 2 * pi;
    return angle > 1e-12 ? angle : 2 * pi;
}

Path arc_path(const Arc& arc) {
    Path path{move_to(point_at(arc, arc.start))};
    append_arc(path, arc, arc_tolerance(std::max(arc.rx, arc.ry)));
    return path;
}

// A line that bulges out as a part of a circle: the bulge is the tangent of a quarter of its angle.
void append_bulge(Path& path, Point from, Point to, double bulge) {
    const double chord = distance(from, to);
    const double angle = 4 * std::atan(bulge), radius = chord / std::abs(2 * std::sin(angle / 2));
    if (std::abs(bulge) < 1e-9 || !(chord >= 1e-12) || !is_near(from) || !is_near(to) || !(radius <= far_away))
        return path.push_back(line_to(to));
    const Point across = (to - from) / chord, normal{-across.y, across.x};
    const Point center = midpoint(from, to) + normal * (radius * std::cos(angle / 2) * (bulge > 0 ? 1 : -1));
    const double start = std::atan2(from.y - center.y, from.x - center.x);
    append_arc(path, {.center = center, .rx = radius, .ry = radius, .start = start, .sweep = angle, .rotation = 0},
               arc_tolerance(radius));
    // Rounding must not leave a gap to the next line.
    path.back().points[point_count(path.back().verb) - 1] = to;
}

struct Vertex {
    Point at;
    double bulge = 0;
};

Path polyline_path(const std::vector<Vertex>& vertices, bool closed) {
    Path path;
    if (vertices.empty()) return path;
    path.push_back(move_to(vertices.front().at));
    for (std::size_t i = 1; i < vertices.size(); ++i)
        append_bulge(path, vertices[i - 1].at, vertices[i].at, vertices[i - 1].bulge);
    // Two vertices enclose something only when a line between them is curved.
    const bool curved = std::ranges::any_of(vertices, [](const Vertex& v) { return std::abs(v.bulge) >= 1e-9; });
    if (closed && (vertices.size() > 2 || (vertices.size() == 2 && curved))) {
        append_bulge(path, vertices.back().at, vertices.front().at, vertices.back().bulge);
        path.push_back(close_path());
    }
    return path;
}

double usable_bulge(double value) { return std::isfinite(value) ? std::clamp(value, -1000.0, 1000.0) : 0; }

std::vector<Vertex> vertices_of(const DxfRecord& record) {
    std::vector<Vertex> vertices;
    std::optional<double> x;
    for (const DxfRecord::Group& group : record.groups) {
        if (group.code != 10 && group.code != 20 && group.code != 42) continue;
        const auto value = dxf_number(group.value);
        if (!value) continue;
        if (group.code == 10)
            x = value;
        else if (group.code == 42 && !vertices.empty())
            vertices.back().bulge = usable_bulge(*value);
        else if (group.code == 20 && x)
            vertices.push_back({{*std::exchange(x, std::nullopt), *value}});
    }
    return vertices;
}

// A smooth curve through the points of a polyline.
Path smooth_subpaths(const Path& path) {
    std::vector<AnchorPath> subpaths = anchors_from_path(path);
    for (AnchorPath& subpath : subpaths) {
        auto& anchors = subpath.anchors;
        const std::size_t count = anchors.size();
        if (count < 2 || (count == 2 && !subpath.closed)) continue;
        const auto at = [&](std::size_t i) { return anchors[i % count].point; };
        for (std::size_t i = 0; i != count; ++i) {
            const bool first = !subpath.closed && i == 0, last = !subpath.closed && i + 1 == count;
            const Point along = (at(i + 1) - at(i + count - 1)) / 6;
            if (first) {
                anchors[i].out = lerp(at(0), at(1), 1.0 / 3);
            } else if (last) {
                anchors[i].in = lerp(at(i), at(i - 1), 1.0 / 3);
            } else {
                anchors[i].in = at(i) - along;
                anchors[i].out = at(i) + along;
            }
        }
    }
    return path_from_anchors(subpaths);
}

struct Nurbs {
    std::size_t degree;
    std::vector<Point> control;
    std::vector<double> knots, weights;

    // `span` is where the last place lay, and the degree at first: places are asked for in rising order.
    std::optional<Point> at(double t, std::size_t& span) const {
        while (span + 1 < control.size() && !(t < knots[span + 1])) ++span;
        struct Weighted {
            Point p;
            double w;
        };
        std::vector<Weighted> d;
        for (std::size_t j = 0; j <= degree; ++j) {
            const std::size_t i = span - degree + j;
            const double w = i < weights.size() && weights[i] > 0 ? weights[i] : 1;
            d.push_back({control[i] * w, w});
        }
        for (std::size_t r = 1; r <= degree; ++r)
            for (std::size_t j = degree; j >= r; --j) {
                const std::size_t i = span - degree + j;
                const double room = knots[i + degree - r + 1] - knots[i];
                const double k = std::abs(room) < 1e-14 ? 0 : (t - knots[i]) / room;
                d[j] = {lerp(d[j - 1].p, d[j].p, k), std::lerp(d[j - 1].w, d[j].w, k)};
            }
        if (std::abs(d[degree].w) <= 1e-14) return {};
        return d[degree].p / d[degree].w;
    }

    // Whether each stretch between two knots is one of our own curves.
    bool is_plain() const {
        const auto is_usual = [&](double weight) { return weight == weights.front(); };
        return degree <= 3 && std::ranges::all_of(weights, is_usual) && std::ranges::is_sorted(knots);
    }
    Path plain_path() const {
        Path path;
        for (std::size_t span = degree; span != control.size(); ++span) {
            const double from = knots[span], to = knots[span + 1];
            if (!(to > from)) continue;
            // A point of the curve's own polygon: where so many of the steps towards it are taken at the end.
            const auto corner = [&](std::size_t at_end) {
                std::array<Point, 4> d;
                std::copy_n(&control[span - degree], degree + 1, d.begin());
                for (std::size_t r = 1; r <= degree; ++r)
                    for (std::size_t j = degree; j >= r; --j) {
                        const double low = knots[span - degree + j], high = knots[span + j - r + 1];
                        d[j] = lerp(d[j - 1], d[j], ((r <= at_end ? to : from) - low) / (high - low));
                    }
                return d[degree];
            };
            const bool is_apart = span > degree && knots[span - degree] == from;
            if (path.empty() || is_apart) path.push_back(move_to(corner(0)));
            if (degree == 1) path.push_back(line_to(corner(1)));
            if (degree == 2) path.push_back(quad_to(corner(1), corner(2)));
            if (degree == 3) path.push_back(cubic_to(corner(1), corner(2), corner(3)));
        }
        return path;
    }
};

// Files with too many points are refused as a whole.
constexpr const char* too_many_points = "the file exceeds a limit: number of points";

Result<Path> spline(const DxfRecord& record, DxfBudget& budget) {
    const bool closed = record.integer(70).value_or(0) & 1;
    Nurbs curve{static_cast<std::size_t>(std::clamp(record.integer(71).value_or(3), 1LL, 10LL)), record.points(10, 20),
                record.numbers(40), record.numbers(41)};
    const std::size_t count = curve.control.size();
    if (!budget.take(count + curve.knots.size())) return fail(too_many_points);
    if (curve.degree >= count || curve.knots.size() != count + curve.degree + 1) {
        std::vector<Vertex> fit;
        for (const Point point : record.points(11, 21)) fit.push_back({point});
        if (!budget.take(fit.size())) return fail(too_many_points);
        return fit.size() < 2 ? Path() : smooth_subpaths(polyline_path(fit, closed));
    }
    const double from = curve.knots[curve.degree], to = curve.knots[count];
    if (!(to > from)) return Path();
    if (curve.is_plain()) {
        Path path = curve.plain_path();
        if (path.empty()) return path;
        const Rect box = bounds(path);
        // Many programs repeat the first point instead of closing the curve.
        const double gap = distance(end_of(path.front()), end_of(path.back()));
        if (closed || gap < 1e-9 * std::max(box.width(), box.height())) path.push_back(close_path());
        return path;
    }
    const std::size_t fine = std::min<std::size_t>(48 * count, 4000);
    const bool is_fitted = fine <= budget.fitted;  // coarse lines have bends that curves would keep
    const std::size_t samples = is_fitted ? fine : std::min<std::size_t>(12 * count, 4000);
    if (!budget.take(samples)) return fail(too_many_points);
    std::vector<Vertex> points;
    std::size_t span = curve.degree;
    for (std::size_t i = 0; i <= samples; ++i) {
        const double t = std::min(from + (to - from) * double(i) / double(samples), to - (to - from) * 1e-12);
        if (const auto point = curve.at(t, span)) points.push_back({*point});
    }
    const Path path = polyline_path(points, closed);
    if (!is_fitted) return path;
    budget.fitted -= samples;
    const Rect box = bounds(path);
    return fit_smooth_path(path, std::max(std::max(box.width(), box.height()) * 1e-4, 1e-6));
}

void add_letter(std::string& text, char letter, const Signs* signs) {
    if (signs && letter > 0)
        text += shown_sign(static_cast<char32_t>(letter), *signs);
    else
        text += letter;
}

Result<std::optional<DxfItem>> words(const DxfRecord& record, const Signs* signs, DxfBudget& budget) {
    const bool is_label = record.type == "ATTRIB";  // of a block, different at each of its places
    if (is_label && record.integer(70).value_or(0) & 1) return std::nullopt;
    std::string text;
    for (const DxfRecord::Group& group : record.groups)
        if (group.code == 1 || group.code == 3) text += group.value;
    text = without_percent_codes(text);  // which mean the same in each font
    if (record.type == "MTEXT")
        text = clean_mtext(text, signs);
    else
        for (const char letter : std::exchange(text, {})) add_letter(text, letter, signs);
    const std::size_t start = text.find_first_not_of(" \t\r\n"), end = text.find_last_not_of(" \t\r\n");
    if (start == text.npos) return std::nullopt;
    DxfWords words{
        text.substr(start, end - start + 1),
        {record.number(10), record.number(20)},
        std::clamp(std::abs(record.number(40, 2.5)), 0.01, 1e5),
        record.number(50) * degree};
    if (record.type == "MTEXT") {
        const Point ahead{record.number(11), record.number(21)};
        if (ahead != Point()) words.rotation = std::atan2(ahead.y, ahead.x);
        words.width = record.number(41);
        const auto corner = std::clamp(record.integer(71).value_or(1), 1LL, 9LL) - 1;  // row by row
        words.before = double(corner % 3) / 2;
        words.above = double(corner / 3) / 2;
    } else if (record.text(11) && record.text(21)) {
        const auto across = record.integer(72).value_or(0), down = record.integer(is_label ? 74 : 73).value_or(0);
        const bool is_stretched = across == 3 || across == 5;  // between two points, of which this is the last
        if (!is_stretched && (across || down)) words.at = {record.number(11), record.number(21)};
        if (across == 1 || across == 4) words.before = 0.5;
        if (across == 2) words.before = 1;
        if (across == 4 || down == 2) words.above = 0.5;
        if (down == 3) words.above = 0;
    }
    if (!budget.take(work_of_text(words))) return fail(too_many_points);
    return DxfItem{std::move(words), {}, {}};
}

Result<std::optional<DxfItem>> insert(const DxfRecord& record) {
    const auto count = [&](int code) { return std::clamp(record.integer(code).value_or(1), 1LL, 1000LL); };
    const long long columns = count(70), rows = count(71);
    if (columns * rows > 1000) return fail("the file exceeds a limit: block or symbol references");
    DxfInsert insert{std::string(record.text(2).value_or("")), {}};
    const Transform place = translation({record.number(10), record.number(20)}) * rotation(record.number(50) * degree);
    for (long long row = 0; row != rows; ++row)
        for (long long column = 0; column != columns; ++column)
            insert.placements.push_back(
                place * translation({double(column) * record.number(44), double(row) * record.number(45)}) *
                scaling(record.number(41, 1), record.number(42, 1)));
    return DxfItem{std::move(insert), {}, {}};
}

}  // namespace

std::size_t work_of_text(const DxfWords& words) {
    const double size = double(words.text.size());
    const double breaks = words.width > 0 ? std::min(words.height / words.width, 1.0) * size : 0;
    const double lines = double(std::ranges::count(words.text, '\n')) + breaks;
    return static_cast<std::size_t>(size / 16 + 10 * lines);
}

const Signs* signs_of_dxf_font(std::string_view name) {
    name = name.substr(name.find_last_of("/\\") + 1);
    return signs_of_font(name.substr(0, name.find_first_of("|.")));
}

std::string clean_mtext(std::string_view text, const Signs* signs) {
    std::string clean;
    std::vector fonts{signs};  // of the text and the groups that are open
    std::size_t end = 0;       // of the setting that may stand behind a code
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\') {
            if (text[i] == '{')
                fonts.push_back(fonts.back());
            else if (text[i] != '}')
                add_letter(clean, text[i], fonts.back());
            else if (fonts.size() > 1)
                fonts.pop_back();
            continue;
        }
        if (++i == text.size()) break;
        const char code = text[i];
        if (end < i) end = std::min(text.find(';', i), text.size());
        const bool is_set = end != text.size();
        const std::string_view setting = text.substr(i + 1, end - i - 1);
        if (code == 'p' && is_set && setting.find_first_not_of("xqlrcjdit*,.-0123456789") == setting.npos) {
            i = end;  // how a paragraph is aligned
        } else if (code == 'P' || code == 'p') {
            clean += '\n';
        } else if (code == '~') {
            clean += ' ';
        } else if (code == 'S') {  // a fraction, or two tolerances
            if (!clean.empty() && is_digit(clean.back())) clean += ' ';
            for (const char c : setting) add_letter(clean, c == '^' || c == '#' ? '/' : c, fonts.back());
            i = end;
        } else if (!std::isalpha(static_cast<unsigned char>(code))) {
            add_letter(clean, code, fonts.back());
        } else if (is_set && !std::string_view("LlOoKk").contains(code)) {  // these draw lines along the letters
            if (code == 'F' || code == 'f') fonts.back() = signs_of_dxf_font(setting);
            i = end;  // a change of font, height or color
        }
    }
    return clean;
}

std::string without_percent_codes(std::string_view text) {
    std::string clean;
    for (std::size_t i = 0; i != text.size(); ++i) {
        if (text.substr(i, 2) != "%%" || i + 2 == text.size()) {
            clean += text[i];
            continue;
        }
        unsigned number = 0;
        const char* const digits = text.data() + i + 2;
        const auto [end, error] =
            std::from_chars(digits, digits + std::min<std::size_t>(3, text.size() - i - 2), number);
        switch (std::tolower(static_cast<unsigned char>(*digits))) {
            case 'c': clean += "Ø"; break;
            case 'd': clean += "°"; break;
            case 'p': clean += "±"; break;
            case '%': clean += '%'; break;
            case 'u':
            case 'o':
            case 'k': break;  // these draw lines along the letters
            default:
                if (end != digits + 3 || number < ' ') {
                    clean += text[i];
                    continue;
                }
                append_utf8(clean, number);
                i += 2;
        }
        i += 2;
    }
    return clean;
}

Result<std::optional<DxfItem>> convert_dxf_entity(
    const DxfRecord& record, std::span<const DxfRecord> vertices, const Signs* signs, DxfBudget& budget) {
    const Point center{record.number(10), record.number(20)};
    const auto drawn = [](Path path) -> Result<std::optional<DxfItem>> {
        return DxfItem{DxfPath{std::move(path)}, {}, {}};
    };
    const std::string_view type = record.type;
    if (record.integer(60) == 1) return std::nullopt;  // hidden there
    if (type == "TEXT" || type == "MTEXT" || type == "ATTRIB") return words(record, signs, budget);
    if (type == "INSERT") return insert(record);
    if (type == "SPLINE") {
        auto path = spline(record, budget);
        if (!path) return fail(path.error());
        return path->empty() ? Result<std::optional<DxfItem>>(std::nullopt) : drawn(std::move(*path));
    }
    if (type == "LINE") {
        if (!budget.take(2)) return fail(too_many_points);
        return drawn({move_to(center), line_to({record.number(11), record.number(21)})});
    }
    if (type == "ARC" || type == "CIRCLE") {
        if (!budget.take(4)) return fail(too_many_points);
        const double radius = std::abs(record.number(40));
        if (radius > far_away || !is_near(center)) return std::nullopt;
        if (type == "CIRCLE") return drawn(circle(center, radius, arc_tolerance(radius)));
        const double from = record.number(50) * degree, to = record.number(51, 360) * degree;
        return drawn(arc_path(
            {.center = center, .rx = radius, .ry = radius, .start = from, .sweep = sweep(from, to), .rotation = 0}));
    }
    if (type == "ELLIPSE") {
        if (!budget.take(4)) return fail(too_many_points);
        const Point axis{record.number(11, 1), record.number(21)};
        const double major = length(axis), minor = major * std::abs(record.number(40, 1));
        if (!(std::max(major, minor) <= far_away) || !is_near(center)) return std::nullopt;
        double from = record.number(41), to = record.number(42, 2 * pi);
        if (record.number(230) < 0) from = -std::exchange(to, -from);  // seen from behind, it runs the other way
        const double angle = sweep(from, to);
        Path path = arc_path(
            {.center = center,
             .rx = major,
             .ry = minor,
             .start = from,
             .sweep = angle,
             .rotation = std::atan2(axis.y, axis.x)});
        if (std::abs(angle - 2 * pi) < 1e-9) path.push_back(close_path());
        return drawn(std::move(path));
    }
    if (type == "LWPOLYLINE" || type == "POLYLINE") {
        std::vector<Vertex> all = vertices_of(record);
        if (type == "POLYLINE") {
            all.clear();
            for (const DxfRecord& vertex : vertices) {
                constexpr long long frame = 16;  // which a smoothed line only follows
                if (vertex.integer(70).value_or(0) & frame) continue;
                all.push_back({{vertex.number(10), vertex.number(20)}, usable_bulge(vertex.number(42))});
            }
        }
        if (!budget.take(all.size())) return fail(too_many_points);
        return drawn(polyline_path(all, record.integer(70).value_or(0) & 1));
    }
    constexpr std::string_view unseen[] = {"VIEWPORT", "ATTDEF", "SEQEND", "VERTEX"};
    // Drills go to points, but not to those of dimensions.
    const bool is_own_point = type == "POINT" && lower_case(record.text(8).value_or("")) == "defpoints";
    if (is_own_point || std::ranges::count(unseen, type)) return std::nullopt;
    return DxfItem{DxfMissing(), {}, {}};
}

#include "geometry/svg_path.h"

#include <cctype>
#include <charconv>
#include <numbers>

#include "geometry/arc.h"

namespace {

struct Numbers {
    std::string_view left;

    void skip_space() {
        while (!left.empty() && std::string_view(" \t\r\n\f,").contains(left[0])) left.remove_prefix(1);
    }
    bool read(double& value) {
        skip_space();
        if (left.starts_with('+')) left.remove_prefix(1);
        const auto [end, error] = std::from_chars(left.data(), left.data() + left.size(), value);
        if (error != std::errc() || !std::isfinite(value)) return false;
        left.remove_prefix(static_cast<std::size_t>(end - left.data()));
        return true;
    }
    // Flags may stand together: "a4 4 0 01 8 0".
    bool read_flag(bool& flag) {
        skip_space();
        if (left.empty() || (left[0] != '0' && left[0] != '1')) return false;
        flag = left[0] == '1';
        left.remove_prefix(1);
        return true;
    }
    bool read(Point& point) { return read(point.x) && read(point.y); }
};

// From two ends to a centre: SVG 1.1, appendix F.6.5.
void arc_to(Path& path, Point from, double rx, double ry, double degrees, bool large, bool clockwise, Point to) {
    rx = std::abs(rx), ry = std::abs(ry);
    if (from == to) return;
    if (rx == 0 || ry == 0) return path.push_back(line_to(to));
    const double turn = degrees * std::numbers::pi / 180;
    const Point half = rotation(-turn) * ((from - to) / 2);
    const double needed = half.x * half.x / (rx * rx) + half.y * half.y / (ry * ry);
    if (needed > 1) rx *= std::sqrt(needed), ry *= std::sqrt(needed);
    const double a = rx * half.y, b = ry * half.x;
    double factor = std::sqrt(std::max(0.0, rx * rx * ry * ry - a * a - b * b) / (a * a + b * b));
    if (large == clockwise) factor = -factor;
    const Point centre{factor * rx * half.y / ry, -factor * ry * half.x / rx};
    const double start = std::atan2((half.y - centre.y) / ry, (half.x - centre.x) / rx);
    double sweep = std::atan2((-half.y - centre.y) / ry, (-half.x - centre.x) / rx) - start;
    if (clockwise && sweep < 0) sweep += 2 * std::numbers::pi;
    if (!clockwise && sweep > 0) sweep -= 2 * std::numbers::pi;
    append_arc(path, {rotation(turn) * centre + midpoint(from, to), rx, ry, start, sweep, turn}, 0.01);
    path.back().points[point_count(path.back().verb) - 1] = to;
}

}  // namespace

Path svg_path(std::string_view data) {
    Path path;
    Numbers in{data};
    Point at, start, control;  // control: the last one, which smooth curves mirror
    char command = 0, before = 0;
    while (true) {
        in.skip_space();
        if (in.left.empty()) return path;
        if (std::isalpha(static_cast<unsigned char>(in.left[0]))) {
            command = in.left[0];
            in.left.remove_prefix(1);
        } else if (command == 0 || command == 'z' || command == 'Z') {
            return path;
        }
        if (path.empty() && command != 'M' && command != 'm') return path;
        const char kind = static_cast<char>(std::toupper(command));
        const bool relative = kind != command;
        const Point origin = relative ? at : Point{};
        const bool follows_cubic = before == 'C' || before == 'S', follows_quad = before == 'Q' || before == 'T';
        if (path.size() && path.back().verb == Verb::close && kind != 'M' && kind != 'Z') path.push_back(move_to(at));

        Point a, b, to;
        double rx, ry, turn;
        bool large, clockwise;
        switch (kind) {
            case 'M':
                if (!in.read(to)) return path;
                path.push_back(move_to(start = at = origin + to));
                command = relative ? 'l' : 'L';  // what follows without a command
                break;
            case 'L':
                if (!in.read(to)) return path;
                path.push_back(line_to(at = origin + to));
                break;
            case 'H':
                if (!in.read(to.x)) return path;
                path.push_back(line_to(at = {origin.x + to.x, at.y}));
                break;
            case 'V':
                if (!in.read(to.y)) return path;
                path.push_back(line_to(at = {at.x, origin.y + to.y}));
                break;
            case 'C':
            case 'S':
                if (kind == 'S')
                    a = follows_cubic ? at * 2 - control : at;
                else if (in.read(a))
                    a = origin + a;
                else
                    return path;
                if (!in.read(b) || !in.read(to)) return path;
                path.push_back(cubic_to(a, control = origin + b, origin + to));
                at = origin + to;
                break;
            case 'Q':
            case 'T':
                if (kind == 'T')
                    a = follows_quad ? at * 2 - control : at;
                else if (in.read(a))
                    a = origin + a;
                else
                    return path;
                if (!in.read(to)) return path;
                path.push_back(quad_to(control = a, origin + to));
                at = origin + to;
                break;
            case 'A':
                if (!in.read(rx) || !in.read(ry) || !in.read(turn) || !in.read_flag(large) ||
                    !in.read_flag(clockwise) || !in.read(to))
                    return path;
                arc_to(path, at, rx, ry, turn, large, clockwise, origin + to);
                at = origin + to;
                break;
            case 'Z':
                path.push_back(close_path());
                at = start;
                break;
            default: return path;
        }
        before = kind;
    }
}

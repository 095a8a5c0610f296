#include "geometry/bend.h"

#include <algorithm>
#include <cmath>

#include "geometry/curve.h"

namespace {

constexpr int most_halvings = 7;
// A file may ask for one bend after the other. Curves of longer paths are no longer halved.
constexpr std::size_t longest_path = 200'000;

class Bending {
public:
    Bending(const PlaneMap& map, double accuracy, std::size_t length) : map_(map), accuracy_(accuracy) {
        path.reserve(length);
    }

    void begin(Point at) { path.push_back(move_to(at_ = map_(at))); }
    void add(const Segment& curve) { add(curve, 0, 1, map_(curve.end()), 0); }
    // Back to the start. The end of the path draws a straight line by itself.
    void close(const Segment& line) {
        const std::size_t before = path.size();
        if (line.start() != line.end()) add(line);
        if (path.size() == before + 1 && path.back().verb == Verb::line) path.pop_back();
        path.push_back(close_path());
    }

    Path path;

private:
    // A piece of a curve: the cubic that passes through four of its mapped points.
    void add(const Segment& curve, double from, double to, Point end, int halvings) {
        constexpr int steps = 6;
        Point at[steps + 1] = {at_};
        for (int i = 1; i != steps; ++i) at[i] = map_(point_at(curve, from + (to - from) * i / steps));
        at[steps] = end;
        const Segment piece =
            cubic(at_, (at_ * -5 + at[2] * 18 - at[4] * 9 + end * 2) / 6,
                  (at_ * 2 - at[2] * 9 + at[4] * 18 - end * 5) / 6, end);
        const auto is_close = [&](int i) { return distance(point_at(piece, double(i) / steps), at[i]) <= accuracy_; };
        if (is_straight(at)) {
            path.push_back(line_to(end));
        } else if (halvings == most_halvings || path.size() >= longest_path ||
                   (is_close(1) && is_close(3) && is_close(5))) {
            path.push_back(cubic_to(piece.points[1], piece.points[2], end));
        } else {
            const double middle = (from + to) / 2;
            add(curve, from, middle, at[3], halvings + 1);
            add(curve, middle, to, end, halvings + 1);
        }
        at_ = end;
    }

    // In perspective, the points of a straight line come closer to each other and still lie on one.
    bool is_straight(std::span<const Point> points) const {
        const Point chord = points.back() - points.front();
        const double long_side = length(chord);
        for (std::size_t i = 1; i != points.size(); ++i) {
            const bool is_on_chord = std::abs(cross(chord, points[i] - points.front())) <= accuracy_ / 4 * long_side;
            if (!is_on_chord || dot(chord, points[i] - points[i - 1]) < 0) return false;
        }
        return long_side > 0;
    }

    const PlaneMap& map_;
    const double accuracy_;
    Point at_;
};

}  // namespace

Path bent(std::span<const PathElement> path, const PlaneMap& map, double accuracy) {
    Bending bending(map, accuracy, path.size());
    Point start, at;
    for (const PathElement& element : path) {
        const Point* p = element.points;
        switch (element.verb) {
            case Verb::move: bending.begin(start = at = p[0]); continue;
            case Verb::line: bending.add(line(at, p[0])); break;
            case Verb::quad: bending.add(quadratic(at, p[0], p[1])); break;
            case Verb::cubic: bending.add(cubic(at, p[0], p[1], p[2])); break;
            case Verb::close:
                bending.close(line(at, start));
                at = start;
                continue;
        }
        at = end_of(element);
    }
    return std::move(bending.path);
}

Transform unbent(const PlaneMap& map, const Rect& box) {
    // A line takes a little room to its sides, too.
    const double least = std::max({box.width(), box.height(), 1e-3}) / 1000;
    const Point center = box.center();
    const double across = std::max(box.width(), least) / 2, down = std::max(box.height(), least) / 2;
    // Least squares over the whole box, by Simpson's rule: art that is pinched in one place must not count as flat, and
    // the middle of an arc counts for more than its ends.
    Point middle, x, y;
    for (const int column : {-1, 0, 1})
        for (const int row : {-1, 0, 1}) {
            const Point at = map(center + Point{column * across, row * down});
            const double width = column == 0 ? 4. / 6 : 1. / 6, height = row == 0 ? 4. / 6 : 1. / 6;
            middle = middle + at * (width * height);
            x = x + at * (column * height / (2 * across));
            y = y + at * (row * width / (2 * down));
        }
    return translation(middle) * Transform{x.x, x.y, y.x, y.y, 0, 0} * translation(-center);
}

std::optional<Perspective> Perspective::between(const Rect& box, const std::array<Point, 4>& corners) {
    const auto [p0, p1, p2, p3] = corners;
    const Point right = p1 - p2, left = p3 - p2, skew = p0 - p1 + p2 - p3;
    const double area = cross(right, left);
    if (!(std::abs(area) >= 1e-12) || !(std::abs(box.width()) >= 1e-9) || !(std::abs(box.height()) >= 1e-9)) return {};
    Perspective made;
    made.box_ = box;
    made.g_ = cross(skew, left) / area;
    made.h_ = cross(right, skew) / area;
    made.a_ = p1.x - p0.x + made.g_ * p1.x;
    made.b_ = p3.x - p0.x + made.h_ * p3.x;
    made.c_ = p0.x;
    made.d_ = p1.y - p0.y + made.g_ * p1.y;
    made.e_ = p3.y - p0.y + made.h_ * p3.y;
    made.f_ = p0.y;
    for (const double part : {made.a_, made.b_, made.c_, made.d_, made.e_, made.f_, made.g_, made.h_})
        if (!std::isfinite(part)) return {};
    const auto [least, most] = std::minmax({1.0, 1 + made.g_, 1 + made.h_, 1 + made.g_ + made.h_});
    if (!(least > most / 50)) return {};
    made.least_depth_ = least / 2;
    return made;
}

double Perspective::depth(Point p) const {
    return g_ * (p.x - box_.x0) / box_.width() + h_ * (p.y - box_.y0) / box_.height() + 1;
}

Point Perspective::seen(Point p) const {
    const double s = (p.x - box_.x0) / box_.width(), t = (p.y - box_.y0) / box_.height();
    return Point{a_ * s + b_ * t + c_, d_ * s + e_ * t + f_} / depth(p);
}

Point Perspective::operator()(Point p) const {
    const double at = depth(p);
    if (at >= least_depth_) return seen(p);
    // What is cut off by the horizon would come back from the other side. So from some way before it, the lines that
    // lead out of the middle go on evenly.
    const Point middle = box_.center();
    const double part = (depth(middle) - least_depth_) / (depth(middle) - at);
    return lerp(seen(middle), seen(lerp(middle, p, part)), 1 / part);
}

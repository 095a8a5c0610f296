#include "geometry/width_profile.h"

#include <algorithm>
#include <cmath>

#include "geometry/hermite.h"

using Knot = WidthCurve::Knot;

static Knot knot_at(const Knot& a, const Knot& b, double position) {
    const double run = b.position - a.position;
    if (!(run > 0)) return {position, b.factor, 0};
    const Hermite factor{a.factor, b.factor, a.slope * run, b.slope * run};
    const double t = (position - a.position) / run;
    return {position, factor.at(t), factor.slope(t) / run};
}

WidthCurve::WidthCurve(const WidthProfile& profile, bool closed) {
    std::vector<Knot> given;
    for (const auto& [position, factor] : profile.points)
        if (std::isfinite(position) && std::isfinite(factor)) given.push_back({position, factor});
    if (given.empty()) given.push_back({});
    std::ranges::stable_sort(given, {}, &Knot::position);
    // Below zero there is no width: a knot marks where that begins or ends.
    Knot a = given.front();
    for (const Knot& b : given) {
        if (a.factor * b.factor < 0)
            knots_.push_back({std::lerp(a.position, b.position, a.factor / (a.factor - b.factor)), 0});
        knots_.push_back({b.position, std::max(b.factor, 0.0)});
        a = b;
    }
    if (knots_.front().position > 0) knots_.insert(knots_.begin(), {0, knots_.front().factor});
    if (knots_.back().position < 1) knots_.push_back({1, knots_.back().factor});
    find_slopes(closed);
}

// Where the factor is largest or smallest it rests. Elsewhere it follows the side that changes less, so that a line
// made thicker at one place stays much as it was beyond the next knot.
void WidthCurve::find_slopes(bool closed) {
    struct Way {
        double run = 0, slope = 0;
    };
    std::vector<Way> ways;  // from each knot to the next
    for (std::size_t i = 1; i != knots_.size(); ++i) {
        const double run = knots_[i].position - knots_[i - 1].position;
        ways.push_back({run, run > 0 ? (knots_[i].factor - knots_[i - 1].factor) / run : 0});
    }
    // A closed line goes on where it began, unless it begins and ends in a tip.
    const bool goes_on = closed && knots_.front().factor > 0 && knots_.front().factor == knots_.back().factor;
    const Way none, before_first = goes_on ? ways.back() : none, after_last = goes_on ? ways.front() : none;
    const auto is_smooth = [&](std::size_t i) {
        return (i ? ways[i - 1] : before_first).run > 0 && (i != ways.size() ? ways[i] : after_last).run > 0;
    };
    for (std::size_t i = 0; i != knots_.size(); ++i) {
        const Way &in = i ? ways[i - 1] : before_first, &out = i != ways.size() ? ways[i] : after_last;
        if (!is_smooth(i) || in.slope * out.slope <= 0) continue;
        knots_[i].slope = 2 * in.slope * out.slope / (in.slope + out.slope);
    }
    // Ends, and those beside a jump, run on without a bend.
    for (std::size_t i = 0; i != knots_.size(); ++i) {
        if (is_smooth(i)) continue;
        const bool starts = i != ways.size() && ways[i].run > 0;
        if (!starts && (i == 0 || ways[i - 1].run == 0)) continue;
        const std::size_t neighbour = starts ? i + 1 : i - 1;
        const double slope = ways[starts ? i : i - 1].slope;
        knots_[i].slope = is_smooth(neighbour) ? (3 * slope - knots_[neighbour].slope) / 2 : slope;
    }
}

std::array<Knot, 2> WidthCurve::between(double from, double to) const {
    const auto after = std::ranges::upper_bound(knots_, (from + to) / 2, {}, &Knot::position);
    const auto next = std::clamp(after, knots_.begin() + 1, knots_.end() - 1);
    return {knot_at(next[-1], *next, from), knot_at(next[-1], *next, to)};
}

WidthProfile part_of(const WidthProfile& profile, bool closed, double from, double to) {
    const WidthCurve curve(profile, closed);
    std::vector<double> places{from, to};
    for (const double round : {0, 1})
        for (const Knot& knot : curve.knots())
            if (const double place = knot.position + round; place > from && place < to) places.push_back(place);
    std::ranges::sort(places);
    places.erase(std::ranges::unique(places).begin(), places.end());

    WidthProfile part;
    const auto add = [&](double place, double factor) {
        const std::array point{(place - from) / (to - from), factor};
        if (part.points.empty() || part.points.back() != point) part.points.push_back(point);
    };
    for (std::size_t i = 1; i < places.size(); ++i) {
        // A cut leaves a curve without what lay beyond; a place between keeps it on its way.
        const double start = places[i - 1], end = places[i], middle = (start + end) / 2, round = middle > 1 ? 1 : 0;
        const auto [first, last] = curve.between(start - round, end - round);
        add(start, first.factor);
        if (i == 1 || i + 1 == places.size()) add(middle, curve.between(start - round, middle - round)[1].factor);
        add(end, last.factor);
    }
    return part;
}

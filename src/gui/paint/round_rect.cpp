/*
 * Makes the outlines of rounded boxes and borders, tells whether a clip's round corners matter to
 * a box, and renders the masks of shadows. Paths and sharp masks share one outline builder, so
 * their corners have the same curve. A soft shadow is instead computed pixel by pixel from a
 * formula for a blurred box, with repeated rows and columns copied. Either kind of shadow then has
 * the box itself cut out of it.
 */
#include "gui/paint/round_rect.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace gui {

namespace {

// How far a quarter circle's controls reach, so that the curve is never more than 0.03 % off.
constexpr double bend = 0.5522847498;

// Appends, so that one path can hold several outlines. Corners go clockwise from the top left.
// Radii are taken as they are: two along one side must not add up to more than its length, or the
// outline runs back over itself.
void add_box(Path& path, const Box& b, const Scene::Corners& corners) {
    const double x0 = b.x, y0 = b.y, x1 = b.right(), y1 = b.bottom();
    if (corners == Scene::Corners{}) {
        path.insert(
            path.end(), {move_to({x0, y0}), line_to({x1, y0}), line_to({x1, y1}), line_to({x0, y1}), close_path()});
        return;
    }
    const auto [tl, tr, br, bl] = corners;
    const auto turn = [&](Point from, Point corner, Point to) {
        path.push_back(line_to(from));
        // For a radius of 10 at the top right of a box 100 wide, the curve goes from (90, 0) to
        // (100, 10) with controls at about (95.5, 0) and (100, 4.5).
        path.push_back(cubic_to(lerp(from, corner, bend), lerp(to, corner, bend), to));
    };
    path.push_back(move_to({x0 + tl, y0}));
    turn({x1 - tr, y0}, {x1, y0}, {x1, y0 + tr});
    turn({x1, y1 - br}, {x1, y1}, {x1 - br, y1});
    turn({x0 + bl, y1}, {x0, y1}, {x0, y1 - bl});
    turn({x0, y0 + tl}, {x0, y0}, {x0 + tl, y0});
    path.push_back(close_path());
}

}  // namespace

Path round_rect(const Box& box, const Scene::Corners& corners) {
    Path path;
    add_box(path, box, corners);
    return path;
}

// Both outlines run the same way round, so the path has to be filled by the even-odd rule; by the
// non-zero rule the middle would be filled too. Where the borders leave no middle, the whole box
// is the ring.
Path border_ring(const Box& box, const Scene::Corners& corners, const std::array<float, 4>& border) {
    const auto [top, right, bottom, left] = border;
    Path path = round_rect(box, corners);
    const Box inner{box.x + left, box.y + top, box.w - left - right, box.h - top - bottom};
    if (inner.empty()) return path;
    // The wider of the two borders counts: a corner of 10 between borders of 2 and 4 gets 6
    // inside, and one of 3 beside a border of 5 becomes square.
    const auto less = [](float corner, float a, float b) { return std::max(0.f, corner - std::max(a, b)); };
    add_box(path, inner,
            {less(corners[0], top, left), less(corners[1], top, right), less(corners[2], bottom, right),
             less(corners[3], bottom, left)});
    return path;
}

Scene::Corners corners_of(const Scene::Clip& clip) { return {clip.radius, clip.radius, clip.radius, clip.radius}; }

// False means that the rounding cuts nothing off the box; true may also come for a box that it
// misses. With a radius of 10, a box 3 or more from every side is clear, because the arc is 10 *
// (1 - 1 / sqrt 2), about 2.93, from both sides at its middle. A box that keeps to the stretch
// between the upper and lower corners, or between the left and right ones, is clear as well.
// Straight edges are not looked at here.
bool reaches_corners(const Box& box, const Scene::Clip& clip) {
    if (clip.radius <= 0) return false;
    const float r = clip.radius * 0.3f;  // a corner leaves out no more than that, along the diagonal
    const Box& c = clip.round;
    const bool inside =
        box.x >= c.x + r && box.y >= c.y + r && box.right() <= c.right() - r && box.bottom() <= c.bottom() - r;
    const bool across = box.y >= c.y + clip.radius && box.bottom() <= c.bottom() - clip.radius;
    const bool down = box.x >= c.x + clip.radius && box.right() <= c.right() - clip.radius;
    return !inside && !across && !down;
}

namespace {

raster::Mask coverage(const Box& box, const Scene::Corners& corners) {
    const Path outline = round_rect(box, corners);
    const raster::Piece piece{outline, {}};
    return raster::Canvas({}).coverage({&piece, 1}, FillRule::non_zero);
}

// A box as a soft brush leaves it. Points count from its centre.
struct BlurredBox {
    double half_w, half_h, radius, sigma;

    // The difference of two such values is the share of the blur that falls between the two
    // distances. `sigma` must not be 0.
    double edge(double distance) const { return 0.5 * std::erf(distance / (sigma * std::numbers::sqrt2)); }
    // Row by row within the blur's reach: each has its own width where corners are round.
    double at(double x, double y) const {
        constexpr int rows = 8;
        const double from = std::max(-half_h, y - 3 * sigma), to = std::min(half_h, y + 3 * sigma);
        double sum = 0;
        for (int i = 0; from < to && i < rows; ++i) {
            const double top = from + (to - from) * i / rows, bottom = from + (to - from) * (i + 1) / rows;
            const double into_corner = std::max(0.0, std::abs((top + bottom) / 2) - (half_h - radius));
            // With a radius of 10, a slice whose middle is 8 into the corner is narrower by 10 -
            // sqrt(100 - 64) = 4 on each side.
            const double half = half_w - radius + std::sqrt(std::max(0.0, radius * radius - into_corner * into_corner));
            sum += (edge(bottom - y) - edge(top - y)) * (edge(x + half) - edge(x - half));
        }
        return std::clamp(sum, 0.0, 1.0);
    }
};

raster::Mask blurred(const BlurredBox& box, Point centre) {
    const double reach = std::ceil(3 * box.sigma + 1);
    raster::Mask mask;
    mask.x = static_cast<int>(std::floor(centre.x - box.half_w - reach));
    mask.y = static_cast<int>(std::floor(centre.y - box.half_h - reach));
    mask.width = static_cast<int>(std::ceil(centre.x + box.half_w + reach)) - mask.x;
    mask.height = static_cast<int>(std::ceil(centre.y + box.half_h + reach)) - mask.y;
    mask.a.resize(static_cast<std::size_t>(mask.width) * static_cast<std::size_t>(mask.height));

    // Far from the corners, all columns and all rows are alike; and the right half mirrors the left one.
    const double alike_x = box.half_w - box.radius - 3 * box.sigma, alike_y = box.half_h - box.radius - 3 * box.sigma;
    // Distances are never negative, so the first row is computed and not copied from above; `last`
    // does the same for the first column.
    double row_y = -1;
    for (int y = 0; y < mask.height; ++y) {
        std::uint8_t* const row = mask.a.data() + static_cast<std::ptrdiff_t>(y) * mask.width;
        const double dy = std::max(std::abs(mask.y + y + 0.5 - centre.y), alike_y);
        if (dy == row_y) {
            std::copy_n(row - mask.width, mask.width, row);
            continue;
        }
        row_y = dy;
        double last = -1;
        for (int x = 0; x < mask.width; ++x) {
            const double dx = std::max(std::abs(mask.x + x + 0.5 - centre.x), alike_x);
            // With the centre 10 from the mask's left, column 12 mirrors 19 - 12 = 7. Only columns
            // already written are taken.
            const int mirrored = static_cast<int>(std::lround(2 * (centre.x - mask.x) - 1)) - x;
            if (dx == last)
                row[x] = row[x - 1];
            else if (mirrored >= 0 && mirrored < x)
                row[x] = row[mirrored];
            else
                row[x] = static_cast<std::uint8_t>(std::lround(255 * box.at(dx, dy)));
            last = dx;
        }
    }
    return mask;
}

}  // namespace

// The mask lies relative to the box's top left corner, in pixels, wherever the box is in the
// window. It is empty if a negative spread leaves nothing of the shape.
raster::Mask glow_mask(const Scene::Glow& glow, double scale) {
    const auto s = static_cast<float>(scale);
    const Box box{0, 0, glow.box.w * s, glow.box.h * s};
    Scene::Corners corners = glow.corners, grown = glow.corners;
    const float spread = glow.shadow.spread * s;
    for (std::size_t i = 0; i < 4; ++i) {
        corners[i] *= s;
        // Square corners stay square, however far the shadow spreads.
        grown[i] = corners[i] > 0 ? std::max(0.f, corners[i] + spread) : 0;
    }
    const Point offset = glow.shadow.offset * scale;
    const Box shape{float(offset.x) - spread, float(offset.y) - spread, box.w + 2 * spread, box.h + 2 * spread};
    if (shape.empty()) return {};

    raster::Mask mask;
    if (glow.shadow.blur <= 0) {
        mask = coverage(shape, grown);
    } else {
        const double half_w = shape.w / 2, half_h = shape.h / 2;
        // Half the blur is the standard deviation, so a blur of 8 at scale 1.5 gives 6. The top
        // left radius serves all four corners, held to half the sides because `at` relies on that.
        mask = blurred({half_w, half_h, std::min({double(grown[0]), half_w, half_h}), glow.shadow.blur * scale / 2},
                       rect(shape).center());
    }
    const raster::Mask under = coverage(box, corners);
    // Only where both masks overlap is there something to take away. A pixel that the box covers
    // fully becomes 0; one of 200 that it covers by 128 keeps 200 * 127 / 255, or 99.
    for (int y = std::max(mask.y, under.y); y < std::min(mask.y + mask.height, under.y + under.height); ++y)
        for (int x = std::max(mask.x, under.x); x < std::min(mask.x + mask.width, under.x + under.width); ++x) {
            std::uint8_t& a = mask.a[static_cast<std::size_t>((y - mask.y) * mask.width + x - mask.x)];
            a = static_cast<std::uint8_t>(
                a * (255 - under.a[static_cast<std::size_t>((y - under.y) * under.width + x - under.x)]) / 255);
        }
    return mask;
}

}  // namespace gui

// Areas tell the coverage only while a pixel holds one winding beside the outside. Where others meet, their edges are
// followed through the row.
#include <algorithm>
#include <cmath>

#include "raster/edges.h"

namespace raster {
namespace {

constexpr int one = one_pixel;
constexpr int most_slices = 16;
// Where more lines crowd, nobody can tell them apart, and following each would take seconds.
constexpr std::size_t most_lines_in_row = 1000, most_lines = 1'000'000;

}  // namespace

void Edges::repair_overlaps() {
    find_mixed_rows();
    if (mixed_rows_.empty()) return;
    sort_lines_by_row();
    for (std::size_t i = 0; i < mixed_rows_.size(); ++i)
        if (first_line_[i] < first_line_[i + 1])
            repair(mixed_rows_[i], {lines_.data() + first_line_[i], lines_.data() + first_line_[i + 1]});
}

void Edges::find_mixed_rows() {
    mixed_rows_.clear();
    int height = box_.height(), known = 0;
    met_[height] = 0;  // below the last row
    kinds_in_row_ = band_.stride / 64 + 1;
    kinds_.resize(kinds_in_row_ * height);
    for (int row = 0; row < height; ++row) {
        int met = (row ? met_[row - 1] : 0) | met_[row] | met_[row + 1];
        if (!touched_[row] || !may_be_mixed(met)) continue;
        for (known = std::max(known, row - 1); known <= std::min(row + 1, height - 1); ++known) find_kinds(known);
        auto [from, to] = mixed_pixels(row);
        if (from >= to) continue;
        int block = 1 << band_.block_bits, width = band_.width;
        from = from / block * block;
        to = std::min((to + block - 1) / block * block, width);
        // What follows goes on as the last pixel ends, so no edge may be near that.
        while (to < width && !(touched_[row] >> (to >> band_.block_bits) & 1)) to += block;
        if (from < to) mixed_rows_.push_back({row, from, to});
    }
}

void Edges::find_kinds(int row) {
    Kinds* kinds = &kinds_[row * kinds_in_row_];
    std::fill_n(kinds, kinds_in_row_, Kinds{0, 0, 0, ~std::uint64_t{0}});
    int width = band_.width;
    WindingBits last{};
    std::uint8_t last_covered = 0;
    for (int x = 0; x < width; x += 8) {
        std::ptrdiff_t at = row * band_.stride + x;
        WindingBits now = band_.windings[at / 8];
        const std::uint8_t* covered = band_.coverage + at;
        std::uint8_t same[8];
        if (touched_[row] >> (x >> band_.block_bits) & 1) {
            last = {static_cast<std::uint8_t>(now.negative & 128 ? 255 : 0),
                    static_cast<std::uint8_t>(now.above_one & 128 ? 255 : 0)};
            last_covered = covered[7];
        } else {  // all goes on as it ended
            if (!last_covered && !last.above_one) continue;
            now = last;
            std::fill_n(same, 8, last_covered);
            covered = same;
        }
        Kinds& found = kinds[x / 64];
        for (int i = 0; i < 8; ++i) {
            std::uint64_t bit = std::uint64_t{1} << (x % 64 + i);
            bool negative = now.negative >> i & 1, above = now.above_one >> i & 1;
            if (negative) found.negative |= bit;
            if (above) found.above_one |= bit;
            if (!negative && (above || covered[i] > 8)) found.positive |= bit;
            if (above || covered[i] > 223) found.below_one &= ~bit;
        }
    }
}

// From the first to behind the last pixel that has windings of both signs, or below and above one, within a pixel's
// distance.
std::pair<int, int> Edges::mixed_pixels(int row) {
    constexpr Kinds outside{0, 0, 0, ~std::uint64_t{0}};
    auto column = [&](std::size_t word) {
        auto in_row = [&](int row) {
            return row >= 0 && row < box_.height() ? kinds_[row * kinds_in_row_ + word] : outside;
        };
        Kinds a = in_row(row - 1), b = in_row(row), c = in_row(row + 1);
        return Kinds{a.positive | b.positive | c.positive, a.negative | b.negative | c.negative,
                     a.above_one | b.above_one | c.above_one, a.below_one | b.below_one | c.below_one};
    };
    auto near = [](std::uint64_t left, std::uint64_t here, std::uint64_t right) {
        return here | here << 1 | here >> 1 | left >> 63 | right << 63;
    };
    int from = 1, to = 0;
    Kinds left = outside, here = column(0);
    for (std::size_t word = 0; word < kinds_in_row_; ++word) {
        Kinds right = word + 1 < kinds_in_row_ ? column(word + 1) : outside;
        std::uint64_t mixed =
            (near(left.positive, here.positive, right.positive) & near(left.negative, here.negative, right.negative)) |
            (near(left.above_one, here.above_one, right.above_one) &
             near(left.below_one, here.below_one, right.below_one));
        left = here, here = right;
        if (!mixed) continue;
        int start = static_cast<int>(word * 64);
        if (from > to) from = start + __builtin_ctzll(mixed);
        to = start + 64 - __builtin_clzll(mixed);
    }
    return {from, to};
}

// Collects the lines that reach the mixed rows: counts them first, then puts each in its place.
void Edges::sort_lines_by_row() {
    int height = box_.height();
    // For each row the first mixed one from there on.
    next_mixed_.resize(height + 2);
    for (int row = 0, next = 0; row < height + 2; ++row) {
        next_mixed_[row] = next;
        if (next < static_cast<int>(mixed_rows_.size()) && mixed_rows_[next].row == row) ++next;
    }
    auto each_line = [&](auto take) {  // take(from, to, first mixed row, behind the last one)
        std::size_t at = 0;
        Point origin{1.0 * box_.x0, 1.0 * box_.y0};
        for (std::size_t end : outline_->ends()) {
            Point from = outline_->points()[end - 1] - origin;
            for (; at < end; ++at) {
                Point to = outline_->points()[at] - origin;
                double top = std::min(from.y, to.y), bottom = std::max(from.y, to.y);
                if (bottom > 0 && top < height) {
                    int first = next_mixed_[static_cast<int>(std::max(top, 0.0))];
                    int behind = next_mixed_[static_cast<int>(std::min(bottom, 1.0 * height)) + 1];
                    if (first < behind) take(from, to, first, behind);
                }
                from = to;
            }
        }
    };
    first_line_.assign(mixed_rows_.size() + 2, 0);
    each_line([&](Point, Point, int first, int behind) {
        for (; first < behind; ++first) ++first_line_[first + 2];
    });
    std::size_t all = 0;
    for (std::size_t i = 0; i < mixed_rows_.size(); ++i) {
        std::size_t& count = first_line_[i + 2];
        mixed_rows_[i].crowded = count > most_lines_in_row || all + count > most_lines;
        if (!mixed_rows_[i].crowded) all += count;
        count = all;
    }
    lines_.resize(all);
    each_line([&](Point from, Point to, int first, int behind) {
        int direction = from.y < to.y ? 1 : -1;
        if (from.y > to.y) std::swap(from, to);
        double right_per_down = to.y > from.y ? (to.x - from.x) / (to.y - from.y) : 0;
        // Ends fall on the grid that edges are on.
        double top = std::round(from.y * one) / one, bottom = std::round(to.y * one) / one;
        for (; first < behind; ++first) {
            if (mixed_rows_[first].crowded) continue;
            double middle = mixed_rows_[first].row + 0.5;
            lines_[first_line_[first + 1]++] = {static_cast<float>(from.x + (middle - from.y) * right_per_down),
                                                static_cast<float>(right_per_down), static_cast<float>(top - middle),
                                                static_cast<float>(bottom - middle), direction};
        }
    });
}

// Cuts the row into slices in which no line begins, ends or crosses another. There only those edges count at which the
// shape begins or ends.
void Edges::repair(const MixedRow& mixed, std::span<Line> lines) {
    cuts_.assign({-0.5f, 0.5f});
    winding_before_ = 0;
    std::size_t near = 0;
    for (const Line& line : lines) {
        float top = std::max(line.top, -0.5f), bottom = std::min(line.bottom, 0.5f);
        float x0 = line.x + top * line.right_per_down, x1 = line.x + bottom * line.right_per_down;
        if (top >= bottom || std::min(x0, x1) >= mixed.to) continue;
        if (std::max(x0, x1) > mixed.from) {
            for (float end : {top, bottom})
                if (std::abs(end) < 0.5f && cuts_.size() <= most_slices) cuts_.push_back(end);
        } else if (bottom - top == 1) {
            winding_before_ += line.direction;
            continue;
        }
        lines[near++] = line;
    }
    near_lines_ = lines.first(near);
    std::ranges::sort(near_lines_, {}, &Line::x);  // so that the crossings are nearly sorted
    if (cuts_.size() > most_slices) {
        cuts_.clear();
        for (int cut = 0; cut <= most_slices; ++cut) cuts_.push_back(1.0f * cut / most_slices - 0.5f);
    }
    std::ranges::sort(cuts_);

    auto blocks_up_to = [&](int x) {
        int block = x >> band_.block_bits;
        return block < 64 ? (std::uint64_t{1} << block) - 1 : ~std::uint64_t{0};
    };
    std::uint64_t within = blocks_up_to(mixed.to) & ~blocks_up_to(mixed.from), before = touched_[mixed.row];
    touched_[mixed.row] = std::uint64_t{1} << (mixed.from >> band_.block_bits);
    left_ = mixed.from;
    right_ = mixed.to;
    for (std::size_t cut = 1; cut < cuts_.size(); ++cut)
        if (cuts_[cut] > cuts_[cut - 1]) add_slice(mixed.row, cuts_[cut - 1], cuts_[cut]);
    std::uint64_t now = touched_[mixed.row] &= within;
    rows().cover(band_, mixed.row, mixed.row + 1, false);
    touched_[mixed.row] = (before & ~within) | now;
    std::int32_t* behind = band_.areas + mixed.row * band_.stride + mixed.to;
    behind[0] = behind[1] = 0;
}

void Edges::add_slice(int row, float top, float bottom) {
    float middle = (top + bottom) / 2;
    crossings_.clear();
    std::size_t moves = 0, most_moves = 16 * near_lines_.size();
    auto is_left = [](const Crossing& a, const Crossing& b) { return a.top + a.bottom < b.top + b.bottom; };
    for (const Line& line : near_lines_) {
        if (line.top > middle || line.bottom <= middle) continue;
        Crossing crossing{line.x + top * line.right_per_down, line.x + bottom * line.right_per_down, line.direction};
        std::size_t at = crossings_.size();
        crossings_.push_back(crossing);
        if (moves > most_moves) continue;
        for (; at && is_left(crossing, crossings_[at - 1]); --at, ++moves) crossings_[at] = crossings_[at - 1];
        crossings_[at] = crossing;
    }
    if (moves > most_moves) std::ranges::sort(crossings_, is_left);

    // Where two lines cross, the slice is cut once more, unless it is very thin.
    constexpr float little = 1.0f / one;
    bool crossed = false;
    for (std::size_t i = 1; i < crossings_.size() && !crossed; ++i) {
        float above = crossings_[i].top - crossings_[i - 1].top,
              below = crossings_[i].bottom - crossings_[i - 1].bottom;
        crossed = above < -little || below < -little;
        if (!crossed || bottom - top <= 1.0f / most_slices) continue;
        float meet = std::round((top + (bottom - top) * (above / (above - below))) * one) / one;
        float cut = std::clamp(meet, top + little, bottom - little);
        add_slice(row, top, cut);
        add_slice(row, cut, bottom);
        return;
    }
    auto is_inside = [even_odd = rule_ == FillRule::even_odd](int winding) {
        return even_odd ? winding % 2 != 0 : winding != 0;
    };
    double y0 = row + 0.5 + top, y1 = row + 0.5 + bottom;
    int winding = winding_before_;
    if (is_inside(winding)) add_clipped({left_, y0}, {left_, y1});
    for (const Crossing& crossing : crossings_) {
        bool before = is_inside(winding);
        winding += crossing.direction;
        bool after = is_inside(winding);
        if (before == after) continue;
        Point upper{crossing.top, y0}, lower{crossing.bottom, y1};
        if (crossed) upper.x = lower.x = (upper.x + lower.x) / 2;
        after ? add_clipped(upper, lower) : add_clipped(lower, upper);
    }
}

}  // namespace raster

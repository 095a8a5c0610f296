/*
 * Computes sizes and positions for a tree of elements laid out as text, grid, row or column.
 * lay_out() does both jobs: without `place` it only measures, with it children get their boxes in
 * `at` and arrange() goes down into them. natural_size(), least_width() and height_at() keep
 * results on the element and reuse them until they are reset. A flexbox needs a fixed order:
 * collect, break_lines, then resolve_main and cross_size for each line, then place. Its items sit
 * at the end of items_, a stack shared with the nested layouts that measuring starts.
 */
#include "gui/element/layout.h"

#include <algorithm>

#include "gui/element/label.h"

namespace gui {

namespace {
// Rounding must not wrap a text that fits.
constexpr float slack = 0.01f;

bool is_automatic(Length margin) { return margin.unit == Length::Unit::automatic; }
// A margin that does not resolve to a known length counts as 0; Flexbox::place() gives automatic
// ones their share later.
float margin(Length length, float parent) {
    const float value = resolved(length, parent);
    return known(value) ? value : 0;
}
// Tells only that a unit is given. The length may still resolve to unknown, which base_size()
// checks.
bool fixed(Length length) { return length.unit != Length::Unit::unset; }
}  // namespace

Extent Layout::natural_size(Element& element) {
    if (!known(element.natural.w)) element.natural = lay_out(element, unknown, unknown, false);
    return element.natural;
}

// What may clip or says how small it may get, may get that small inside others too.
float Layout::least_as_child(Element& child) {
    // The first rule that applies wins. A width that may shrink only caps the content: 100 with
    // content that needs 140 gives 100.
    const float least = resolved(child.min_width, unknown), width = resolved(child.width, unknown);
    if (known(least)) return least;
    if (known(width) && child.shrink == 0) return width;
    if (child.clips != Clips::no) return child.frame_x();
    return known(width) ? std::min(width, least_width(child)) : least_width(child);
}

float Layout::least_width(Element& element) {
    if (known(element.least)) return element.least;
    ++passes;
    // Children that need 30 and 50, with a gap of 10, make 90 in a row, 50 in a column or a
    // wrapping row, and 50 * 2 + 10 = 110 in a grid of two columns.
    float widest = 0, sum = 0;
    int count = 0;
    if (element.is_text) {
        const Label& label = *element.label;
        // A text that may be cut needs no width, an uncut single line all of its own, and a
        // wrapping one that of its widest word.
        widest = element.one_line ? (element.cut ? 0 : label.width) : label.wrapped(0).width;
    }
    for (Element* child = element.first; child; child = child->next) {
        if (child->absolute) continue;
        const float margins = margin(child->margin.left, unknown) + margin(child->margin.right, unknown);
        const float width = least_as_child(*child) + margins;
        widest = std::max(widest, width);
        sum += width;
        ++count;
    }
    if (element.flow == Flow::grid)
        widest = widest * float(element.columns) + element.gap_x * float(element.columns - 1);
    // Without children the sum would lose a text's own width and subtract a gap, so `widest` is
    // used.
    const bool in_line = element.flow == Flow::row && !element.wraps && count > 0;
    return element.least = (in_line ? sum + element.gap_x * float(count - 1) : widest) + element.frame_x();
}

// As wide as it wants, but no wider than the room, unless its content needs more.
float Layout::width_within(Element& element, float room) {
    // With a natural width of 300 and a room of 200, content that needs 250 gives 250, and content
    // that needs 80 gives 200.
    const float natural = natural_size(element).w;
    return natural <= room + slack ? natural : std::min(natural, std::max(room, least_width(element)));
}

float Layout::height_at(Element& element, float width) {
    // At its natural width or more an element has its natural height, so no new layout is needed
    // unless follows_width is set.
    if (width >= natural_size(element).w - slack && !element.follows_width) return element.natural.h;
    auto& [latest, before] = element.measured;
    if (latest.width != width) {
        // Two widths are remembered. The swap brings the older entry to `latest`, where it either
        // matches or is overwritten, so the newer one survives in `before`.
        std::swap(latest, before);
        if (latest.width != width) latest = {width, lay_out(element, width, unknown, false).h};
    }
    return latest.height;
}

// `at` must hold the final size before this call, as both sides are taken from it.
void Layout::arrange(Element& element) { lay_out(element, element.at.w, element.at.h, true); }

Extent Layout::lay_out(Element& element, float width, float height, bool place) {
    ++passes;
    Extent size;
    if (element.is_text)
        size = lay_out_text(element, width);
    else if (element.flow == Flow::grid)
        size = lay_out_grid(element, width, height, place);
    else
        size = lay_out_flexbox(element, width, height, place);
    // Absolute children are measured against the element's `at`, which is filled in only when
    // placing.
    if (place)
        for (Element* child = element.first; child; child = child->next)
            if (child->absolute && !child->late) place_absolute(element, *child);
    return size;
}

Extent Layout::lay_out_text(Element& element, float width) {
    const Label& label = *element.label;
    std::size_t lines = element.one_line ? 1 : label.paragraphs;
    // A label 120 wide, in a width of 100 with a frame of 20, has 80 left and wraps. The returned
    // width stays that of the unwrapped text.
    if (!element.one_line && known(width) && label.width > width - element.frame_x() + slack)
        lines = label.wrapped(width - element.frame_x()).count;
    return {label.width + element.frame_x(), element.font.line * float(lines) + element.frame_y()};
}

Extent Layout::lay_out_grid(Element& element, float width, float height, bool place) {
    const float left = element.padding[3] + element.border[3], top = element.padding[0] + element.border[0];
    const float gaps = element.gap_x * float(element.columns - 1);
    float column = 0;
    if (known(width)) {
        // Needs at least one column. A width of 340 less a frame of 20 and two gaps of 10 leaves
        // 300, so three columns get 100 each.
        column = std::max(0.f, width - element.frame_x() - gaps) / float(element.columns);
    } else {
        for (Element* child = element.first; child; child = child->next)
            if (!child->absolute) {
                const float own = resolved(child->width, unknown);
                column = std::max(column, known(own) ? own : natural_size(*child).w);
            }
    }

    float y = 0;
    Element* child = element.first;
    while (child) {
        Element* const row_start = child;
        float row_height = 0;
        // Absolute children do not fill a cell, and those after a full row are passed over with
        // it. So `child` ends at the next row's first item or at null, and the row gap is added
        // only between rows.
        for (int in_row = 0; child && (in_row < element.columns || child->absolute); child = child->next) {
            if (child->absolute) continue;
            const float own = resolved(child->height, unknown);
            row_height = std::max(
                row_height, bounded(known(own) ? own : height_at(*child, column), resolved(child->min_height, unknown),
                                    resolved(child->max_height, unknown)));
            ++in_row;
        }
        float x = left;
        for (Element* placed = row_start; place && placed != child; placed = placed->next) {
            if (placed->absolute) continue;
            // A height relative to the row can resolve only now that the pass above has found the
            // row's height. A child without one fills the row.
            const float own = resolved(placed->height, row_height);
            placed->at = {x, top + y, column, known(own) ? own : row_height};
            arrange(*placed);
            x += column + element.gap_x;
        }
        y += row_height + (child ? element.gap_y : 0);
    }
    // Keeps the content's own height, even if the element is given another.
    element.content_height = y + element.frame_y();
    return {known(width) ? width : column * float(element.columns) + gaps + element.frame_x(),
            known(height) ? height : y + element.frame_y()};
}

// Sizes are named along the direction of the element (main) and across it (cross).
struct Layout::Flexbox {
    Layout& layout;
    Element& element;
    const bool column;
    const float inner_width, inner_height;  // unknown where the content decides
    const bool scrolls;
    const std::size_t base;  // of its items among those of the layout
    std::vector<Line> lines{};

    float main_space() const { return column ? inner_height : inner_width; }
    float cross_space() const { return column ? inner_width : inner_height; }
    float gap() const { return column ? element.gap_y : element.gap_x; }
    float line_gap() const { return column ? element.gap_x : element.gap_y; }
    // Right only while nested layouts have removed their items again, as lay_out_flexbox() does
    // before it returns.
    std::size_t count() const { return layout.items_.size() - base; }
    // Measuring a child adds items, so that references to them don't last.
    Item& item(std::size_t i) const { return layout.items_[base + i]; }
    Align alignment(const Element& child) const { return child.align.value_or(element.items); }

    void collect();
    float base_size(Element& child, float margins_across) const;
    float width_across(Element& child, float margins) const;
    void break_lines();
    void resolve_main(Line line);
    float least_size(const Item& item) const;
    float cross_size(const Item& item) const;
    float length(Line line) const;
    void place(Extent size);
};

void Layout::Flexbox::collect() {
    for (Element* child = element.first; child; child = child->next) {
        if (child->absolute) continue;
        const Edges& m = child->margin;
        const float left = margin(m.left, inner_width), right = margin(m.right, inner_width);
        // Top and bottom margins resolve against the width too, as in CSS.
        const float top = margin(m.top, inner_width), bottom = margin(m.bottom, inner_width);
        // Built aside and pushed last: measuring the child uses the end of items_ meanwhile, and
        // the items of one box must stay next to each other.
        Item item{
            child,
            0,
            0,
            unknown,
            unknown,
            column ? top : left,
            column ? bottom : right,
            column ? left : top,
            column ? right : bottom};
        item.least = resolved(column ? child->min_height : child->min_width, main_space());
        item.most = resolved(column ? child->max_height : child->max_width, main_space());
        item.main = base_size(*child, item.over + item.under);
        if (fixed(child->basis)) item.least = least_size(item);  // shares may be too small for the content
        layout.items_.push_back(item);
    }
}

float Layout::Flexbox::base_size(Element& child, float margins_across) const {
    // While the main space is unknown the basis is passed over, and the size comes from width,
    // height, aspect or content.
    if (fixed(child.basis) && known(main_space())) {
        const float basis = resolved(child.basis, main_space());
        if (known(basis)) return basis;
    }
    float width = resolved(child.width, inner_width), height = resolved(child.height, inner_height);
    // Limited before the aspect applies: a width of 200 held to 100 at an aspect of 2 gives a
    // height of 50.
    if (column && known(width))
        width = bounded(width, resolved(child.min_width, inner_width), resolved(child.max_width, inner_width));
    if (child.aspect > 0) {
        if (known(width) && !known(height)) height = width / child.aspect;
        if (known(height) && !known(width)) width = height * child.aspect;
    }
    if (!column) return known(width) ? width : layout.natural_size(child).w;
    if (known(height)) return height;
    if (!known(width)) width = width_across(child, margins_across);
    return child.aspect > 0 ? width / child.aspect : layout.height_at(child, width);
}

// Of a column's child that names no width.
float Layout::Flexbox::width_across(Element& child, float margins) const {
    const float least = resolved(child.min_width, inner_width), most = resolved(child.max_width, inner_width);
    float width = inner_width - margins;
    // Tested after the subtraction, so this counts on unknown staying unknown in arithmetic. A
    // stretched child keeps the full width, others take what they want within it.
    if (!known(width))
        width = layout.natural_size(child).w;
    else if (alignment(child) != Stretch)
        width = layout.width_within(child, known(most) ? std::min(most, width) : width);
    return bounded(width, least, most);
}

void Layout::Flexbox::break_lines() {
    std::size_t first = 0;
    const float space = main_space();
    // Runs once even without items, because place() reads lines[0].
    do {
        std::size_t last = first;
        float used = 0;
        for (; last < count(); ++last) {
            const Item& next = item(last);
            const float more =
                bounded(next.main, next.least, next.most) + next.before + next.after + (last > first ? gap() : 0);
            // A line takes its first item however long it is; otherwise `first` would never
            // advance. With a space of 100, gaps of 10 and items of 40, two make 90 and a third
            // would make 140, so it opens the next line.
            if (element.wraps && last > first && known(space) && used + more > space + slack) break;
            used += more;
        }
        lines.push_back({first, last});
        first = last;
    } while (first < count());
}

float Layout::Flexbox::length(Line line) const {
    // On an empty line the unsigned subtraction would wrap around.
    float used = line.last > line.first ? gap() * float(line.last - line.first - 1) : 0;
    for (std::size_t i = line.first; i < line.last; ++i) used += item(i).taken();
    return used;
}

// Nothing shrinks below its content, unless it clips or says how small it may get.
float Layout::Flexbox::least_size(const Item& item) const {
    Element& child = *item.element;
    // The result may be unknown for a child that clips, which leaves it without a lower limit.
    if (known(item.least) || child.clips != Clips::no) return item.least;
    // Without a basis the base size caps the limit: 30 with content of 50 gives 30. With a basis
    // only the content counts.
    const float main = fixed(child.basis) ? unlimited : item.main;
    return std::min(main, column ? layout.height_at(child, cross_size(item)) : layout.least_width(child));
}

// Shares the free or missing space out; whoever meets a limit keeps to it, and the others share again.
void Layout::Flexbox::resolve_main(Line line) {
    const auto each = [&](auto f) {
        for (std::size_t i = line.first; i < line.last; ++i) f(item(i));
    };
    if (known(main_space())) {
        float free = main_space() - length(line);
        // The direction is decided with all limits applied: an item of 100 held to 80 frees 20
        // more. It stays fixed for the rounds below.
        each([&](const Item& i) { free -= bounded(i.main, i.least, i.most) - i.main; });
        const bool grows = free > 0;
        // Limits that work against the direction hold from the start, and so do those of what does not follow it.
        each([&](Item& i) {
            const bool follows = (grows ? i.element->grow : i.element->shrink) > 0;
            // When growing, an item of 100 with a most of 80 is frozen at 80 at once, while one
            // with a most of 120 still takes part.
            const float limited = bounded(i.main, i.least, i.most);
            if (follows && (grows ? limited >= i.main : limited <= i.main)) return;
            i.main = limited;
            i.frozen = true;
        });
        // A scrolling column lets its content overflow instead of shrinking it.
        if (!grows && scrolls && column) return each([](Item& i) { i.main = bounded(i.main, i.least, i.most); });
        if (free < -slack)
            for (std::size_t i = line.first; i < line.last; ++i)
                if (item(i).element->shrink > 0) {
                    // Measured only when something must shrink, as it can lay out whole subtrees.
                    // The local matters: measuring may move the items, so the reference is fetched
                    // again for the store.
                    const float least = least_size(item(i));
                    item(i).least = least;
                }
        const auto weight = [&](const Item& i) {
            // Shrinking weighs in the size: 200 and 100 with equal factors that lack 60 lose 40
            // and 20.
            return i.frozen ? 0 : grows ? i.element->grow : i.element->shrink * i.main;
        };
        // Two items of 50 in a space of 300, both with grow 1, want 150 each. If the first has a
        // most of 100, it is frozen there; the next round shares 300 - 150 = 150, and the second
        // ends at 200. Another round needs a newly frozen item, so the loop ends.
        for (bool again = true; again;) {
            again = false;
            float left = main_space() - length(line), weights = 0;
            each([&](Item& i) { weights += weight(i); });
            if (weights <= 0 || std::abs(left) < slack || (left > 0) != grows) break;
            // Factors that add up to less than 1 leave space over: a lone grow of 0.5 takes 50 of
            // 100.
            if (grows && weights < 1) left *= weights;
            each([&](Item& i) {
                if (i.frozen || weight(i) <= 0) return;
                const float wanted = i.main + left * weight(i) / weights;
                const float given = bounded(wanted, i.least, i.most);
                if (given == wanted) return;
                i.main = given;
                i.frozen = again = true;
            });
            // Items that met no limit keep their base size until a round passes without one; only
            // then are the shares added.
            if (!again) each([&, weights, left](Item& i) { i.main += left * weight(i) / weights; });
        }
    }
    // Also covers an unknown main space, where nothing above has applied the limits.
    each([](Item& i) { i.main = bounded(i.main, i.least, i.most); });
}

float Layout::Flexbox::cross_size(const Item& item) const {
    Element& child = *item.element;
    // Copied first, since measuring below may move the items and leave `item` dangling.
    const float main = item.main, margins = item.over + item.under;
    if (column) {
        const float width = resolved(child.width, inner_width);
        if (!known(width) && child.aspect > 0 && alignment(child) != Stretch) return main * child.aspect;
        return known(width)
                   ? bounded(width, resolved(child.min_width, inner_width), resolved(child.max_width, inner_width))
                   : width_across(child, margins);
    }
    float height = resolved(child.height, inner_height);
    if (!known(height) && child.aspect > 0) height = main / child.aspect;
    // Only a row that cannot wrap and has a known height can tell already how high its one line
    // will be.
    if (!known(height) && alignment(child) == Stretch && known(inner_height) && !element.wraps)
        height = inner_height - margins;
    // The height depends on the final width, so resolve_main() has to run before this.
    if (!known(height)) height = layout.height_at(child, main);
    return bounded(height, resolved(child.min_height, inner_height), resolved(child.max_height, inner_height));
}

void Layout::Flexbox::place(Extent size) {
    const float left = element.padding[3] + element.border[3], top = element.padding[0] + element.border[0];
    const float inner_main = (column ? size.h - element.frame_y() : size.w - element.frame_x());
    const float inner_cross = (column ? size.w - element.frame_x() : size.h - element.frame_y());
    // A single line is aligned in the whole inner size. When scrolling, it keeps its own if that
    // is larger.
    if (lines.size() == 1) lines[0].cross = scrolls ? std::max(lines[0].cross, inner_cross) : inner_cross;

    float line_at = 0;
    for (const Line& line : lines) {
        const float free = inner_main - length(line);
        int automatic_margins = 0;
        for (std::size_t i = line.first; i < line.last; ++i) {
            const Edges& m = item(i).element->margin;
            automatic_margins += is_automatic(column ? m.top : m.left) + is_automatic(column ? m.bottom : m.right);
        }
        // Automatic margins take the free space before `justify` has a say: 60 free and two such
        // margins give 30 each.
        const float spring = automatic_margins ? std::max(0.f, free) / float(automatic_margins) : 0;
        float at = 0, between = gap();
        // In an overflowing scrolling column, centring with 40 missing would begin at -20, above
        // the top, so it starts at 0.
        if (!automatic_margins && !(scrolls && column && free < 0)) {
            if (element.justify == Center) at = free / 2;
            if (element.justify == End) at = free;
            if (element.justify == Between && line.last - line.first > 1)
                between += std::max(0.f, free) / float(line.last - line.first - 1);
        }
        for (std::size_t i = line.first; i < line.last; ++i) {
            // A copy, because arrange() adds items for nested layouts and may move the stored
            // ones.
            const Item placed = item(i);
            Element& child = *placed.element;
            const Edges& m = child.margin;
            if (is_automatic(column ? m.top : m.left)) at += spring;
            at += placed.before;
            const float spare = line.cross - placed.cross - placed.over - placed.under;
            const bool push = is_automatic(column ? m.left : m.top), pull = is_automatic(column ? m.right : m.bottom);
            float off = placed.over;
            // Automatic margins win over the alignment. Two of them centre the child, one before
            // it moves it to the far side, and one after it keeps it at the near side.
            if (push && pull)
                off += spare / 2;
            else if (push)
                off += spare;
            else if (!pull && alignment(child) == Center)
                off += spare / 2;
            else if (!pull && alignment(child) == End)
                off += spare;
            // Positions count from the parent's outer corner, so the parent's own is not added.
            // The box must be set before arrange() reads it.
            child.at = column ? Box{left + line_at + off, top + at, placed.cross, placed.main}
                              : Box{left + at, top + line_at + off, placed.main, placed.cross};
            layout.arrange(child);
            at += placed.main + placed.after + between;
            if (is_automatic(column ? m.bottom : m.right)) at += spring;
        }
        line_at += line.cross + line_gap();
    }
    // After the last line line_at holds one gap too many.
    element.content_height = (column ? length(lines[0]) : line_at - line_gap()) + element.frame_y();
}

Extent Layout::lay_out_flexbox(Element& element, float width, float height, bool place) {
    const float frame_x = element.frame_x(), frame_y = element.frame_y();
    const bool scrolls = element.clips == Clips::scrolls;
    Flexbox box{
        *this,
        element,
        element.flow == Flow::column,
        known(width) ? std::max(0.f, width - frame_x) : unknown,
        known(height) && !(scrolls && element.flow == Flow::row) ? std::max(0.f, height - frame_y) : unknown,
        scrolls,
        items_.size()};
    box.collect();
    box.break_lines();
    float longest = 0, crosses = box.line_gap() * float(box.lines.size() - 1);
    for (Line& line : box.lines) {
        box.resolve_main(line);
        for (std::size_t i = line.first; i < line.last; ++i) {
            // Kept in a local first, because measuring may move the item that it is stored in.
            const float cross = box.cross_size(box.item(i));
            box.item(i).cross = cross;
            line.cross = std::max(line.cross, cross + box.item(i).over + box.item(i).under);
        }
        longest = std::max(longest, box.length(line));
        crosses += line.cross;
    }
    const Extent size{known(width) ? width : (box.column ? crosses : longest) + frame_x,
                      known(height) ? height : (box.column ? longest : crosses) + frame_y};
    if (place) box.place(size);
    // Removes this box's items, which the count() of an enclosing box depends on.
    items_.resize(box.base);
    return size;
}

namespace {
// The parent's box inside its border, which absolute children are placed in.
struct Space {
    float w, h;
    Box margins;  // x, y: left, top; w, h: right, bottom

    // The parent's `at` must be set by now. All four margins resolve against the width, as in
    // collect().
    Space(const Element& parent, const Element& child)
        : w(parent.at.w - parent.border[1] - parent.border[3]), h(parent.at.h - parent.border[0] - parent.border[2]) {
        const Edges& m = child.margin;
        margins = {margin(m.left, w), margin(m.top, w), margin(m.right, w), margin(m.bottom, w)};
    }
};
}  // namespace

Extent Layout::absolute_size(const Element& parent, Element& child) {
    const Space space(parent, child);
    const Edges& in = child.insets;
    const float top = resolved(in.top, space.h), right = resolved(in.right, space.w);
    const float bottom = resolved(in.bottom, space.h), left = resolved(in.left, space.w);
    float w = resolved(child.width, space.w), h = resolved(child.height, space.h);
    // Insets on both sides stretch a child that has no width: 20 and 30 in a space of 300 leave
    // 250, less the margins.
    if (!known(w) && known(left) && known(right))
        w = std::max(0.f, space.w - left - right - space.margins.x - space.margins.w);
    if (!known(h) && known(top) && known(bottom))
        h = std::max(0.f, space.h - top - bottom - space.margins.y - space.margins.h);

    const float most = resolved(child.max_width, space.w);
    // Otherwise the content decides, up to the space or a smaller max_width.
    if (!known(w)) w = width_within(child, known(most) ? std::min(most, space.w) : space.w);
    // Limited before the height is derived from it.
    w = bounded(w, resolved(child.min_width, space.w), most);
    if (!known(h)) h = child.aspect > 0 ? w / child.aspect : height_at(child, w);
    return {w, bounded(h, resolved(child.min_height, space.h), resolved(child.max_height, space.h))};
}

void Layout::place_absolute(const Element& parent, Element& child) {
    const Space space(parent, child);
    const Extent size = absolute_size(parent, child);
    // The near inset wins if both are given. With only the far one, a room of 300, an inset of 10,
    // a length of 50 and a margin of 5 give 235. With neither, the child starts at the near edge
    // after its margin.
    const auto place = [](float near, float far, float room, float length, float before, float after) {
        if (known(near)) return near + before;
        return known(far) ? room - far - length - after : before;
    };
    const Edges& in = child.insets;
    const float x = place(
        resolved(in.left, space.w), resolved(in.right, space.w), space.w, size.w, space.margins.x, space.margins.w);
    const float y = place(
        resolved(in.top, space.h), resolved(in.bottom, space.h), space.h, size.h, space.margins.y, space.margins.h);
    // The space begins inside the border, while `at` counts from the parent's outer corner, so the
    // border is added.
    child.at = {parent.border[3] + x, parent.border[0] + y, size.w, size.h};
    arrange(child);
}

}  // namespace gui

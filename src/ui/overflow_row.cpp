/*
 * Lays out children in a row and moves those that don't fit behind a button. `render` decides by
 * the sizes the last frame left in a `Measure` under `id`, and canvases in the new frame measure
 * again. They ask for another frame only where a size differs by more than `tolerance`, so the
 * exchange can come to rest. The hidden children appear in a popover, as entries or, with an
 * `overflow_renderer`, as elements made anew.
 */
#include "ui/overflow_row.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "gui/kit/popover.h"
#include "gui/window/window.h"
#include "ui/colors.h"
#include "ui/icon_button.h"

using namespace gui;

namespace {

constexpr double more_width = 28, tolerance = 0.5;

bool differs(const std::optional<double>& known, double now) { return !known || std::abs(*known - now) > tolerance; }

}  // namespace

// As seen in the last frame.
struct OverflowRow::Measure {
    // Empty until the child has been measured; until then it counts as 0 wide.
    std::vector<std::optional<double>> widths;
    std::optional<double> available;
    double room = 0;        // of the row itself
    bool squeezed = false;  // what stays has too little room, and shows narrower than it is
};

// Hiding a child also costs the room of the button. Three children of 100 with a gap of 8 take
// 316; with one hidden it is 200 + 8 + 8 + 28 = 244.
double OverflowRow::width_without(const std::vector<bool>& hidden, const Measure& measure) const {
    double sum = 0;
    int shown = 0;
    for (std::size_t i = 0; i < hidden.size(); ++i) {
        if (hidden[i]) continue;
        sum += measure.widths[i].value_or(0);
        ++shown;
    }
    const bool has_more = std::ranges::find(hidden, true) != hidden.end();
    return sum + gap * std::max(0, shown - 1) + (has_more ? gap + more_width : 0);
}

std::vector<bool> OverflowRow::hidden_children(const Measure& measure) const {
    std::vector<bool> hidden(children.size());
    // Nothing is hidden before the first measurement.
    if (!measure.available) return hidden;
    std::vector<std::size_t> order(children.size());
    std::iota(order.begin(), order.end(), 0);
    if (start_aligned || overflow_renderer) std::ranges::reverse(order);
    for (const std::size_t i : order) {
        // Summed up anew for each child, because the first one hidden brings in the button. With
        // 250 available, 316 is too wide and 244 fits, so the loop ends after one.
        if (width_without(hidden, measure) <= *measure.available + tolerance) break;
        // A child that can't go stays visible, and the loop tries the next. If too few can go,
        // `render` marks the row as squeezed.
        hidden[i] = !children[i].stays && (overflow_renderer || children[i].entry);
    }
    return hidden;
}

El OverflowRow::panel(const std::vector<bool>& hidden, Window& window) const {
    El all =
        row().wrap().items(Center).gap(8).pad(8).max_w(std::min(560.0, window.size().width - 32)).color(colors().text);
    const std::vector<OverflowChild> anew = overflow_renderer(window);
    // The renderer may return another number of children than the row has, so both sizes limit the
    // index.
    for (std::size_t i = 0; i < std::min(hidden.size(), anew.size()); ++i)
        if (hidden[i]) all.add(anew[i].element);
    return all;
}

El OverflowRow::more_button(const std::vector<bool>& hidden, Window& window) const {
    const auto before = window.state<std::optional<Focus>>(id + "-more");  // it opened; then the focus returns there
    // Runs when an entry is chosen as well as when the popover closes. An entry calls it before it
    // acts, so the focus is back in its old place by then. Clearing `before` closes the popover
    // and keeps a second call from moving the focus again.
    const auto close = [before](Window& window) {
        if (*before) window.focus(**before);
        before.set({});
    };
    El more =
        row()
            .id(id + "-more")
            .add(IconButton{.id = id + "-more-button",
                            .icon = {"ellipsis"},
                            .tip = {tr("More")},
                            .on_click = [before](Window& window) { before.set(window.focused()); }});
    if (!*before) return more;

    EntryList list{.on_choose = close};
    for (std::size_t i = 0; i < children.size(); ++i)
        if (hidden[i] && children[i].entry) list.entries.push_back(*children[i].entry);
    // Holds copies of the row, the list and the hidden flags, as the popover calls it later.
    const auto content = [=, row = *this](Window& window) {
        return row.overflow_renderer ? row.panel(hidden, window) : gui::row().add(list);
    };
    return more.add(Popover{.content = content, .on_close = close, .pad = 4, .name = tr("More")});
}

El OverflowRow::group(const std::vector<bool>& hidden, const State<Measure>& measure, Window& window) const {
    const auto measure_child = [measure](std::size_t i) {
        return canvas([measure, i](Rect at, Window& window) {
            Measure& seen = measure.quietly();
            if (i >= seen.widths.size() || !differs(seen.widths[i], at.width())) return;
            // In a squeezed row a smaller width comes from shrinking. Taken as the child's own, it
            // would make the row seem to fit, and the next frame would lay it out too wide again.
            if (seen.squeezed && at.width() < seen.widths[i].value_or(0)) return;
            seen.widths[i] = at.width();
            window.refresh();
        });
    };
    const auto measure_all = [measure](Rect at, Window& window) {
        // Less than there is room for: what stays fits again.
        Measure& seen = measure.quietly();
        // `squeezed` is only set once `available` is known, so it can be read here. A squeezed
        // group narrower than its room means that the children have become smaller. Forgetting all
        // widths lets the next frame measure them unshrunk.
        if (!seen.squeezed || at.width() >= std::min(*seen.available, seen.room) - tolerance) return;
        std::ranges::fill(seen.widths, std::nullopt);
        window.refresh();
    };

    const double shrinks = measure->squeezed ? 1 : 0;
    El shown = row().id(id + "-group").items(Center).gap(gap).shrink(shrinks);
    // Hidden ones are still laid out, with all the room they want, to know when they fit again.
    constexpr double endless = 100'000;
    El away = row().at({.top = 0, .left = 0}).w(endless).invisible().items(Start);
    for (std::size_t i = 0; i < children.size(); ++i) {
        El child = row().items(Center).add(children[i].element, measure_child(i).cover());
        (hidden[i] ? away : shown).add(child.shrink(hidden[i] ? 0 : shrinks));
    }
    if (std::ranges::find(hidden, true) != hidden.end()) shown.add(row().shrink(0).add(more_button(hidden, window)));
    if (occlude) shown.occlude();
    return shown.add(away, canvas(measure_all).cover());
}

El OverflowRow::render(Window& window) const {
    const auto measure = window.state<Measure>(id);
    Measure& seen = measure.quietly();
    seen.widths.resize(children.size());
    const std::vector<bool> hidden = hidden_children(seen);
    seen.squeezed = seen.available && width_without(hidden, seen) > *seen.available + tolerance;

    const auto measure_room = [measure, end_x = end_x, reserve = reserve](Rect at, Window& window) {
        Measure& seen = measure.quietly();
        // With `end_x` 900, a row that starts at 600 and a reserve of 20, 280 is available,
        // however wide the row itself is.
        const double available = (end_x ? *end_x - at.x0 : at.width()) - reserve;
        // Stored before the early return, so it is up to date even where `available` hasn't
        // changed.
        seen.room = at.width();
        if (!differs(seen.available, available)) return;
        seen.available = available;
        window.refresh();
    };
    El all =
        row()
            .grow()
            .shrink(1)
            .basis(0)
            .h(full)
            .items(Center)
            .justify(start_aligned ? Start : End)
            .add(canvas(measure_room).cover(), group(hidden, measure, window));
    const bool may_hide =
        overflow_renderer || std::ranges::any_of(children, [](const auto& c) { return bool(c.entry); });
    // Keeps at least the button's width where something can go behind it.
    if (!end_x) all.min_w(may_hide ? more_width : 0);
    // Waits until every child has a width. One that counted as 0 would make the limit too narrow.
    if (hugs && std::ranges::all_of(seen.widths, [](const auto& width) { return width.has_value(); }))
        all.max_w(std::ceil(width_without(std::vector<bool>(children.size()), seen)));
    if (trailing) all.add(row().fill().items(Center).add(trailing));
    return all;
}

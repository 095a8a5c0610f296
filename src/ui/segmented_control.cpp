/*
 * Draws segments side by side, one of them chosen, and reports a new choice through `on_change`;
 * `selected` is not changed here. The track built by `render` holds the one focus and handles the
 * keys, and a pressed segment gives the focus to it. The width functions set how far the track and
 * its segments can shrink. With `lends_room`, the segments keep their whole labels if the track
 * measured in the last frame is wide enough for all of them.
 */
#include "ui/segmented_control.h"

#include <algorithm>

#include "gui/window/app.h"
#include "gui/window/window.h"
#include "ui/colors.h"
#include "ui/fit_label.h"
#include "ui/looks.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

constexpr double inset = 2, between = 2;        // of the segments
constexpr double gap = 6, shortest_label = 24;  // within one
constexpr std::uint16_t label_weight = 500;

// Where a key leads to; the same place where it leads nowhere.
std::size_t moved(std::size_t selected, std::size_t count, std::string_view key) {
    // Also keeps `count - 1` below from wrapping around. The ends don't lead to each other: of 3
    // segments, right from index 2 stays at 2.
    if (count == 0) return selected;
    if (key == "left" || key == "up") return selected ? selected - 1 : 0;
    if (key == "right" || key == "down") return std::min(selected + 1, count - 1);
    if (key == "home") return 0;
    if (key == "end") return count - 1;
    return selected;
}

// Left and right of what a segment shows.
double padding(const SegmentedControl& control) {
    // Full width goes before compact.
    if (control.full_width) return 4;
    return control.compact ? 9 : 12;
}

}  // namespace

// The narrowest a segment may get, with its label cut to `shortest_label`. A compact one with icon
// and label needs 18 + 16 + 24 + 6 = 64.
double SegmentedControl::least_width(const Segment& segment) const {
    double width = 2 * padding(*this);
    if (segment.icon) width += 16;
    if (!segment.label.empty()) width += shortest_label;
    if (segment.icon && !segment.label.empty()) width += gap;
    return width;
}

double SegmentedControl::least_width() const {
    double sum = 0, widest = 0;
    for (const Segment& segment : segments) {
        sum += least_width(segment);
        widest = std::max(widest, least_width(segment));
    }
    // Without segments, `size() - 1` would wrap around to a huge number.
    if (!segments.empty()) sum += between * double(segments.size() - 1);
    // A track that wraps only has to hold its widest segment. For least widths of 64 and 42 that
    // is 64 + 4 = 68, against 106 + 2 + 4 = 112 in one line.
    return (wrap ? widest : sum) + 2 * inset;
}

double SegmentedControl::whole_width(const Segment& segment) const {
    // Must be the same style and weight as in `segment`, or the measured text differs from the
    // drawn one.
    TypeStyle style = compact ? type::small : type::body_medium;
    style.weight = label_weight;
    const double least_label = segment.label.empty() ? 0 : shortest_label;
    // Puts the measured label in place of the shortest one: 64 - 24 + 50 = 90 for a text 50 wide.
    return least_width(segment) - least_label + measure_text_width(segment.label, style);
}

// As the last frame has measured the track.
bool SegmentedControl::has_room_for_labels(Window& window, El& track) const {
    const auto room = window.state<double>(id + "-room");
    // Each call adds a canvas to the track, so call it once for a track.
    track.add(canvas([room](Rect at, Window&) { room.set(at.width()); }).cover());
    // Two segments of 90 and 68 need 4 + 2 + 158 = 164; a track of 160 falls back to the least
    // widths.
    double needed = 2 * inset + between * double(segments.size() - 1);
    for (const Segment& segment : segments) needed += whole_width(segment);
    return needed <= *room;
}

El SegmentedControl::segment(std::size_t index, Focus focus, bool whole_label) const {
    const UiColors& c = colors();
    const Segment& s = segments[index];
    const bool chosen = index == selected;
    El segment =
        with_type_style(row(), compact ? type::small : type::body_medium)
            .weight(label_weight)
            .id(index)
            .h(compact ? 24 : 28)
            .pad_x(padding(*this))
            .min_w(whole_label ? whole_width(s) : least_width(s))
            .center()
            .gap(gap)
            .radius(6)
            .nowrap()
            .color(chosen ? c.text : c.text_muted)
            .hover(look().color(c.text))
            .cursor(Cursor::hand)
            .role(Role::radio, s.label.empty() ? s.tip.title : s.label)
            .checked(chosen);
    if (chosen) segment.bg(c.overlay_light);
    if (chosen && !c.is_dark) segment.shadow(raised_shadows());
    // Wrapping segments keep their width, so that those without room go to the next line.
    // Full-width ones start from 0 and share the track between them.
    if (wrap)
        segment.grow().shrink(0);
    else if (full_width)
        segment.grow().shrink(1).basis(0);

    if (s.icon) segment.add(s.icon);
    // `FitLabel` brings its own tip when it is cut off. A segment that has a tip takes plain text
    // instead, so that the two don't meet.
    if (!s.label.empty() && s.tip.title.empty())
        segment.add(row().min_w(0).add(FitLabel{{"segment-label", index}, s.label}));
    if (!s.label.empty() && !s.tip.title.empty()) segment.add(text(s.label).min_w(0).ellipsis());
    if (!s.tip.title.empty()) segment.tooltip(s.tip);
    // Pressing the chosen segment again still moves the focus, but is reported only with
    // `repeats`.
    const auto choose = [focus, index, tells = !chosen || repeats, change = on_change](Window& window) {
        window.focus(focus);
        if (tells && change) change(index, window);
    };
    return segment
        .on_mouse_down([choose](Mouse& mouse, Window& window) {
            // Keeps the press from placing the focus itself; `choose` then gives it to the track.
            mouse.prevent_default();
            choose(window);
        })
        .on_click([choose](Click& click, Window& window) {
            if (click.keyboard) choose(window);  // from assistive technology: the pointer has chosen already
        });
}

El SegmentedControl::render(Window& window) const {
    const Focus focus = window.focus_handle(id);
    const auto press_key =
        [selected = selected, count = segments.size(), change = on_change](Key& key, Window& window) {
            const std::size_t next = key.plain() ? moved(selected, count, key.key) : selected;
            // A key that changes nothing isn't stopped, so an arrow at the end of the row is left
            // for others to handle.
            if (next == selected || !change) return;
            key.stop();
            change(next, window);
        };
    El track =
        row()
            .id(id)
            .min_w(least_width())
            .pad(inset)
            .gap(between)
            .radius(8)
            .bg(colors().inset)
            .role(Role::radio_group, name)
            .focusable(focus)
            .focus_ring(keyboard_ring())
            .on_key(press_key);
    if (full_width) track.w(full);
    if (wrap) track.wrap();
    const bool whole_labels = lends_room && has_room_for_labels(window, track);
    for (std::size_t i = 0; i < segments.size(); ++i) track.add(segment(i, focus, whole_labels));
    return track;
}

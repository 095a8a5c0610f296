/*
 * Draws a label from what the last frame measured. A canvas over the row compares the width of the
 * text with that of the row and keeps the answer as a `Fitting` under `id`. The next render shows
 * the text, the shorter one or nothing by it.
 */
#include "ui/fit_label.h"

#include "gui/window/window.h"
#include "ui/tip.h"

using namespace gui;

namespace {

struct Fitting {
    bool overflowing = false, compact = false, shortened = false;

    bool operator==(const Fitting&) const = default;
};

}  // namespace

El FitLabel::render(Window& window) const {
    const auto fitting = window.state<Fitting>(id);
    const auto measure = [fitting, label = *this](Rect at, Window& window) {
        const auto fits = [&](const Text& words) { return text_width(words, window.font()) <= at.width() + 0.5; };
        if (fits(label.text)) return fitting.set({});
        const bool has_shorter = !label.shorter.empty();
        // With `compact_below` 60 and no shorter text, a label that doesn't fit is cut off at
        // width 80 and hidden at 50.
        fitting.set(
            {true, has_shorter || at.width() < label.compact_below.value_or(0), has_shorter && fits(label.shorter)});
    };
    El label =
        row().id(id).min_w(20).ellipsis().add(gui::text(text).invisible(fitting->compact), canvas(measure).cover());
    if (fitting->shortened) label.add(gui::text(shorter).at({.top = 0, .right = 0}));
    if (fitting->overflowing && (!fitting->compact || fitting->shortened)) label.tooltip(Tip{.title = text});
    return label;
}

#include "ui/fit_label.h"

#include "gui/element/window.h"
#include "ui/tip.h"

using namespace gui;

namespace {

struct Fitting {
    bool overflowing = false, compact = false;

    bool operator==(const Fitting&) const = default;
};

}  // namespace

El FitLabel::render(Window& window) const {
    const auto fitting = window.state<Fitting>(id);
    const auto measure = [fitting, text = text, compact_below = compact_below](Rect at, Window& window) {
        const bool overflowing = text_width(text, window.font()) > at.width() + 0.5;
        fitting.set({overflowing, overflowing && at.width() < compact_below.value_or(0)});
    };
    El label =
        row().id(id).min_w(20).ellipsis().add(gui::text(text).invisible(fitting->compact), canvas(measure).cover());
    if (fitting->overflowing && !fitting->compact) label.tooltip(Tip{.title = text});
    return label;
}

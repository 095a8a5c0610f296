#include "ui/tour.h"

#include <algorithm>
#include <map>

#include "gui/paint/round_rect.h"
#include "gui/window/painter.h"
#include "ui/colors.h"
#include "ui/easing.h"
#include "ui/looks.h"
#include "ui/text_button.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

constexpr double bubble_width = 300, bubble_height = 190;  // about; it is as high as its text
constexpr double gap = 16, edge = 8, around_target = 4, corner = 12;

// Where the targets of a window lay when they were last laid out.
struct TourTargets {
    struct Target {
        Rect at;
        std::optional<State<double>> scrolled;
    };
    std::map<std::string, Target, std::less<>> all;
};

std::optional<Rect> bounds_of(std::string_view target, Window& window) {
    const auto& all = window.own<TourTargets>().all;
    const auto found = all.find(target);
    return found == all.end() ? std::nullopt : std::optional(found->second.at);
}

void bring_into_sight(const TourTargets::Target& target, Window& window) {
    if (!target.scrolled) return;
    constexpr double room_above = 120, room_below = 24;
    const double above = target.at.y0 - room_above, below = target.at.y1 + room_below - window.size().height;
    if (above < 0 || below > 0) target.scrolled->set(std::max(0.0, **target.scrolled + std::min(above, below)));
}

// Beside the target where there is room, else below or above it.
Point place_bubble(Rect target, Size window) {
    const double centred = target.center().x - bubble_width / 2;
    Point at{centred, target.y0 - gap - bubble_height};
    if (target.x1 + gap + bubble_width <= window.width - edge)
        at = {target.x1 + gap, target.y0};
    else if (target.x0 - gap - bubble_width >= edge)
        at = {target.x0 - gap - bubble_width, target.y0};
    else if (target.y1 + gap + bubble_height <= window.height)
        at = {centred, target.y1 + gap};
    const auto inside = [](double at, double length, double room) {
        return std::clamp(at, edge, std::max(room - length - edge, edge));
    };
    return {inside(at.x, bubble_width, window.width), inside(at.y, bubble_height, window.height)};
}

}  // namespace

El tour_target(El element, std::string name, std::optional<State<double>> scrolled) {
    return element.add(canvas([name = std::move(name), scrolled](Rect at, Window& window) {
                           window.own<TourTargets>().all[name] = {at, scrolled};
                       }).cover());
}

void Tour::start(std::vector<TourStep> steps, Window& window) {
    if (steps.empty()) return;
    steps_ = std::move(steps);
    before_ = window.focused();
    window.focus(focus_);
    go_to(0);
}

void Tour::finish(bool skipped, Window& window) {
    if (!current_) return;
    current_.reset();
    window.focus(std::exchange(before_, {}));
    emit(TourEnded{skipped});
    notify();
}

void Tour::go_to(std::size_t step) {
    current_ = step;
    misses_ = 0;
    in_sight_ = false;
    notify();
}

void Tour::next(Window& window) {
    if (!current_) return;
    if (*current_ + 1 < steps_.size())
        go_to(*current_ + 1);
    else
        finish(false, window);
}

void Tour::back() {
    if (current_ && *current_ > 0) go_to(*current_ - 1);
}

void Tour::key(Key& key, Window& window) {
    const bool known = key.key == "left" || key.key == "right" || key.key == "enter" || key.key == "escape";
    if (!known) return;
    key.stop();
    if (key.key == "escape") return skip(window);
    key.key == "left" ? back() : next(window);
}

El Tour::bubble(Rect target, Window& window) {
    const UiColors& c = colors();
    const TourStep& step = steps_[*current_];
    const bool is_last = *current_ + 1 == steps_.size();
    El buttons =
        row()
            .margin({.top = 14})
            .items(Center)
            .gap(8)
            .add(TextButton{.id = "tour-skip",
                            .label = tr("Skip tour"),
                            .on_click = bind(&Tour::skip),
                            .variant = ButtonVariant::ghost},
                 row().fill());
    if (*current_ > 0)
        buttons.add(TextButton{
            .id = "tour-back", .label = tr("Back"), .on_click = bind(&Tour::back), .variant = ButtonVariant::ghost});
    buttons.add(
        TextButton{.id = "tour-next", .label = is_last ? tr("Done") : tr("Next"), .on_click = bind(&Tour::next)});

    const Text count = fill(tr("Step {current} of {total}"),
                            {{"current", std::to_string(*current_ + 1)}, {"total", std::to_string(steps_.size())}});
    const double risen = ease_decelerate(window.progress({"coach", *current_}, reduced_motion() ? 80 : 160));
    const Point at = place_bubble(target, window.size());
    return col()
        .id("coach")
        .at({.top = at.y + (reduced_motion() ? 0 : (1 - risen) * 8), .left = at.x})
        .w(bubble_width)
        .pad(16)
        .radius(corner)
        .bg(c.surface)
        .shadow(covering_shadows())
        .opacity(risen)
        .occlude()
        .focusable(focus_, false)
        .on_key(bind(&Tour::key))
        .role(Role::dialog, step.title, step.body)
        .add(text_in(type::small_bold, count).color(c.text_subtle),
             text_in(type::title, step.title).margin({.top = 4}).color(c.text),
             text_in(type::body, step.body).margin({.top = 6}).color(c.text_muted), buttons);
}

El Tour::render(Window& window) {
    if (!current_) return {};
    const std::string& name = steps_[*current_].target;
    const std::optional<Rect> target = bounds_of(name, window);
    if (target && !std::exchange(in_sight_, true)) bring_into_sight(window.own<TourTargets>().all[name], window);
    // Those that are still there tell again while this frame is laid out.
    window.own<TourTargets>().all.clear();
    if (!target) {
        constexpr int enough = 4;
        if (++misses_ < enough) {
            window.refresh();
        } else {
            misses_ = 0;
            defer([next = bind(&Tour::next), &window] { next(window); });
        }
        return {};
    }

    const Size size = window.size();
    const Rect hole{
        target->x0 - around_target, target->y0 - around_target, target->x1 + around_target, target->y1 + around_target};
    // Keeps presses away on all sides of the hole. The tour still hears keys after them.
    const auto guard = [](double x0, double y0, double x1, double y1) {
        return row()
            .at({.top = y0, .left = x0})
            .size(std::max(x1 - x0, 0.0), std::max(y1 - y0, 0.0))
            .occlude()
            .on_mouse_down([](Mouse& mouse) { mouse.prevent_default(); });
    };
    const auto dim = [hole](Rect window, Painter& painter) {
        Path around = round_rect(box(window), {});
        const Path inside = round_rect(box(hole), {corner, corner, corner, corner});
        around.insert(around.end(), inside.begin(), inside.end());
        painter.fill(around, colors().scrim, FillRule::even_odd);
    };
    const auto follow = [name, target](Rect, Window& window) {
        if (bounds_of(name, window) != target) window.refresh();
    };
    const El ring =
        row()
            .at({.top = hole.y0, .left = hole.x0})
            .size(hole.width(), hole.height())
            .radius(corner)
            .border(2, colors().accent);
    return row()
        .id("tour")
        .late(1)
        .at({.top = 0, .left = 0})
        .size(size.width, size.height)
        .add(canvas(follow, dim).cover(), guard(0, 0, size.width, hole.y0), guard(0, hole.y1, size.width, size.height),
             guard(0, hole.y0, hole.x0, hole.y1), guard(hole.x1, hole.y0, size.width, hole.y1), ring,
             bubble(*target, window));
}

void start_tour(std::vector<TourStep> steps, Window& window) {
    auto& tour = window.own<Entity<Tour>>();
    if (!tour) {
        tour = make<Tour>();
        window.add_layer([tour](Window&) { return row().cover().add(tour); });
    }
    tour->start(std::move(steps), window);
}

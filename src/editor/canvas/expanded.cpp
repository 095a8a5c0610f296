#include "editor/canvas/expanded.h"

#include <algorithm>

#include "document/changes.h"
#include "document/effects/effects.h"
#include "effects/expand.h"

namespace {

constexpr double patience = 250;  // milliseconds

std::size_t count_with_effects(const std::vector<const Node*>& nodes) {
    return static_cast<std::size_t>(std::ranges::count_if(
        nodes, [](const Node* node) { return std::ranges::any_of(node_effects(*node), &Effect::on); }));
}

// Of effects made of pixels, in powers of two, so that zooming seldom asks for new ones.
double scale_of_effects(double pixels_per_point) {
    return std::clamp(std::exp2(std::ceil(std::log2(std::max(pixels_per_point, 1e-3)))), 0.5, 16.0);
}

}  // namespace

ExpandedDrawing::ExpandedDrawing(gui::Fn<void()> arrived) : work_(std::make_shared<Work>()) {
    work_->arrived = std::move(arrived);
}
ExpandedDrawing::~ExpandedDrawing() { work_->arrived = {}; }

const Document* ExpandedDrawing::of(const Document& drawing, double pixels_per_point) {
    if (drawing_ != drawing) {
        const Differences changed = differences(drawing_, drawing);
        with_effects_ = with_effects_ + count_with_effects(changed.after) - count_with_effects(changed.before);
        drawing_ = drawing;
    }
    std::optional<Result>& latest = work_->latest;
    if (with_effects_ == 0) {
        latest.reset();
        waits_until_.reset();
        return &drawing_;
    }
    const double scale = scale_of_effects(pixels_per_point);
    const bool is_new = latest && latest->drawing == drawing && (!latest->depends_on_scale || latest->scale == scale);
    if (!is_new && !work_->goes_on) start(drawing, scale);
    if (latest) return &latest->expanded;

    if (!waits_until_) {
        waits_until_ = gui::now() + patience;
        gives_up_ = gui::after(patience, work_->arrived);
    }
    return gui::now() < *waits_until_ ? nullptr : &drawing_;
}

void ExpandedDrawing::start(const Document& drawing, double scale) {
    work_->goes_on = true;
    gui::draw_in_background([work = work_, drawing, scale] {
        constexpr double most_pixels = 4e6;
        Result result{drawing, expand_effects(drawing, {.scale = scale, .most_pixels = most_pixels}), scale,
                      std::ranges::any_of(drawing.layers.begin(), drawing.layers.end(),
                                          [](const Shared<Node>& layer) { return has_raster_effect(*layer); })};
        gui::post([work, result = std::move(result)]() mutable {
            work->latest = std::move(result);
            work->goes_on = false;
            if (work->arrived) work->arrived();
        });
    });
}

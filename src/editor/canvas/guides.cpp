#include "editor/canvas/guides.h"

#include <algorithm>

#include "document/hits.h"
#include "editor/canvas/overlay.h"
#include "editor/edit.h"
#include "editor/editor.h"
#include "editor/preferences.h"

void add_guide(std::vector<Guide>& guides, GuideAxis axis, double at) {
    const auto same = [&](const Guide& guide) { return guide.axis == axis && std::abs(guide.at - at) <= 1e-6; };
    if (guides.size() < most_guides && std::ranges::none_of(guides, same)) guides.push_back({axis, at});
}

void add_guides(std::vector<Guide>& guides, const Rect& box) {
    for (const double x : {box.x0, box.x1}) add_guide(guides, GuideAxis::vertical, x);
    for (const double y : {box.y0, box.y1}) add_guide(guides, GuideAxis::horizontal, y);
}

namespace {

bool on_ruler(const Pointer& p) { return p.screen.x < ruler_size || p.screen.y < ruler_size; }

struct GuideDrag final : CanvasDrag {
    const std::optional<std::size_t> index;  // none: a new one
    Guide guide;
    bool removes = false;

    GuideDrag(std::optional<std::size_t> index, const Guide& guide) : index(index), guide(guide) {}

    void move(Editor&, const Pointer& p) override {
        const Point at = on_pixels(p.at);
        guide.at = guide.axis == GuideAxis::vertical ? at.x : at.y;
        removes = on_ruler(p);
    }
    void release(Editor& editor, const Pointer& p) override {
        if (!index) removes = on_ruler(p);  // also when it was never moved
        edit(editor, removes ? tr("Clear Guides") : tr("Guides"), [this](Edit& e) {
            std::vector<Guide>& guides = e.state.settings.edit().guides;
            if (index && *index >= guides.size()) return;
            if (removes) {
                if (index) guides.erase(guides.begin() + static_cast<std::ptrdiff_t>(*index));
            } else if (index) {
                guides[*index] = guide;
            } else {
                add_guide(guides, guide.axis, guide.at);
            }
        });
    }
    void overlay(const Editor&, CanvasOverlay& o) const override {
        if (index && *index < o.guides.size()) o.guides.erase(o.guides.begin() + static_cast<std::ptrdiff_t>(*index));
        if (!removes) o.guides.push_back(guide);
    }
};

// What a press would start to drag.
struct Grip {
    std::optional<std::size_t> index;
    Guide guide;
};

std::optional<Grip> grip_at(const Editor& editor, const Pointer& p) {
    if (preferences().rulers && on_ruler(p))
        return Grip{
            {}, p.screen.y < ruler_size ? Guide{GuideAxis::horizontal, p.at.y} : Guide{GuideAxis::vertical, p.at.x}};
    const DocumentSettings& settings = *editor.shown()->settings;
    if (editor.tool != &select_tool || !preferences().guides || settings.guides_locked) return {};
    const auto near = std::ranges::find_if(settings.guides, [&](const Guide& guide) {
        return std::abs(guide.at - (guide.axis == GuideAxis::vertical ? p.at.x : p.at.y)) <= p.hit_tolerance();
    });
    if (near == settings.guides.end() || editor.objects().query_point(p.at, p.hit_tolerance())) return {};
    return Grip{near - settings.guides.begin(), *near};
}

}  // namespace

Drag guide_drag(Editor& editor, const Pointer& p) {
    const auto grip = grip_at(editor, p);
    return grip ? std::make_unique<GuideDrag>(grip->index, grip->guide) : nullptr;
}

std::optional<gui::Cursor> guide_cursor(const Editor& editor, const Pointer& p) {
    const auto grip = grip_at(editor, p);
    if (!grip) return {};
    return grip->guide.axis == GuideAxis::vertical ? gui::Cursor::resize_x : gui::Cursor::resize_y;
}

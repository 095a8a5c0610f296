#include "gui/window/tree.h"

#include <cmath>

#include "gui/paint/icon.h"
#include "gui/window/painter.h"

namespace gui {

class TreePainter {
public:
    TreePainter(Frame& frame, const Input& input, double scale, Scene& scene)
        : frame_(frame), input_(input), scale_(float(scale)), scene_(scene) {}

    void paint(const Element& element, Hsla color);

private:
    // What the view asked for, with the looks that apply now.
    struct Wanted {
        std::optional<Background> background;
        Hsla color, border;
        Shadows shadows;
        float opacity;
    };
    Wanted wanted(const Element& element, Hsla color) const;
    bool applies(const Element& element, const LookWhen& look) const;

    void paint_box(const Element& element, const Wanted& wanted);
    void paint_text(const Element& element, Hsla color);
    void paint_icon(const Element& element, Hsla color);
    void paint_image(const Element& element);
    void paint_inside(const Element& element, Hsla color);
    void paint_scroll_bar(const Element& element, Hsla color);
    Scene::Corners corners(const Element& element) const;

    // Edges on whole device pixels are sharp, and neighbours meet.
    float snapped(float v) const { return std::round(v * scale_) / scale_; }
    Box snapped(Box b) const {
        const float x = snapped(b.x), y = snapped(b.y);
        return {x, y, snapped(b.right()) - x, snapped(b.bottom()) - y};
    }

    Frame& frame_;
    const Input& input_;
    const float scale_;
    Scene& scene_;
};

bool TreePainter::applies(const Element& element, const LookWhen& look) const {
    switch (look.kind) {
        case LookWhen::focused:
            return input_.focus_visible && element.rare->focusable && element.rare->focus == input_.focused;
        case LookWhen::group_hovered: return input_.in_hovered_group(element, look.what);
        case LookWhen::hovered: return input_.hovers(element);
        case LookWhen::pressed: return input_.presses(element);
        case LookWhen::dragged_over: return input_.drags_over(element, reinterpret_cast<TypeId>(look.what));
    }
    return false;
}

TreePainter::Wanted TreePainter::wanted(const Element& element, Hsla color) const {
    Wanted wanted{element.background, element.color.value_or(color), element.border_color, {}, element.opacity};
    if (!element.rare) return wanted;
    wanted.shadows = element.rare->shadows;
    // Later kinds replace what earlier ones set, in whatever order the view named them.
    for (const auto kind :
         {LookWhen::focused, LookWhen::group_hovered, LookWhen::hovered, LookWhen::pressed, LookWhen::dragged_over})
        for (const LookWhen* when = element.rare->first_look; when; when = when->next) {
            if (when->kind != kind || !applies(element, *when)) continue;
            const Look& look = when->look;
            if (look.background_) wanted.background = look.background_;
            wanted.color = look.color_.value_or(wanted.color);
            wanted.border = look.border_.value_or(wanted.border);
            wanted.shadows = look.shadows_.value_or(wanted.shadows);
            wanted.opacity = look.opacity_.value_or(wanted.opacity);
        }
    return wanted;
}

void TreePainter::paint(const Element& element, Hsla color) {
    if (element.invisible) return;
    const bool clips = element.clips != Clips::no;
    if (clips && element.shown.empty() && !(element.rare && element.rare->paint)) return;
    const Wanted now = wanted(element, color);
    if (now.opacity <= 0) return;

    const std::size_t layer = scene_.items.size();
    const bool layered = now.opacity < 1;
    if (layered) {
        scene_.items.push_back({element.window_at, scene_.clip, Scene::Layer{now.opacity, 0}});
    }
    paint_box(element, now);
    const std::uint32_t before = scene_.clip;
    if (clips) {
        Box inside = snapped(element.window_at);
        inside = {inside.x + element.border[3], inside.y + element.border[0],
                  inside.w - element.border[1] - element.border[3], inside.h - element.border[0] - element.border[2]};
        scene_.clip_to(
            inside, std::max(0.f, std::min(element.radius, std::min(inside.w, inside.h) / 2) - element.border[0]));
    }
    paint_inside(element, now.color);
    for (const Element* child = element.first; child; child = child->next)
        if (!child->late) paint(*child, now.color);
    if (element.clips == Clips::scrolls) paint_scroll_bar(element, now.color);
    scene_.clip = before;

    if (layered) {
        Scene::Item& begin = scene_.items[layer];
        std::get<Scene::Layer>(begin.what).end = scene_.items.size();
        Rect all = rect(begin.bounds);
        for (std::size_t i = layer + 1; i < scene_.items.size(); ++i) all = united(all, rect(scene_.items[i].bounds));
        begin.bounds = box(all);
    }
}

Scene::Corners TreePainter::corners(const Element& element) const {
    const float most = std::min(element.window_at.w, element.window_at.h) / 2;
    Scene::Corners corners;
    corners.fill(std::min(element.radius, most));
    if (element.rare && element.rare->corners != Scene::Corners{})
        for (std::size_t i = 0; i < 4; ++i) corners[i] = std::min(element.rare->corners[i], most);
    return corners;
}

void TreePainter::paint_box(const Element& element, const Wanted& now) {
    const Box at = snapped(element.window_at);
    for (std::size_t i = std::size_t(now.shadows.end() - now.shadows.begin()); i-- > 0;) {
        const Shadow& shadow = now.shadows.begin()[i];
        const float reach = shadow.spread + shadow.blur * 1.5f + 1;
        const Box bounds{at.x + float(shadow.offset.x) - reach, at.y + float(shadow.offset.y) - reach, at.w + 2 * reach,
                         at.h + 2 * reach};
        if (shadow.color.a > 0) scene_.add(bounds, Scene::Glow{at, corners(element), shadow});
    }
    const auto& border = element.border;
    const bool bordered = now.border.a > 0 && border[0] + border[1] + border[2] + border[3] > 0;
    const bool filled = now.background && (now.background->color.a > 0 || now.background->blends);
    if (!filled && !bordered) return;
    Scene::Panel panel{filled ? *now.background : Background(), corners(element)};
    if (bordered) {
        panel.border_color = now.border;
        for (std::size_t i = 0; i < 4; ++i)
            if (border[i] > 0) panel.border[i] = std::max(1.f, std::round(border[i] * scale_)) / scale_;
    }
    scene_.add(at, panel);
}

void TreePainter::paint_inside(const Element& element, Hsla color) {
    if (element.is_text) paint_text(element, color);
    const Rare* const rare = element.rare;
    if (!rare) return;
    if (!rare->icon.empty()) paint_icon(element, color);
    if (rare->image && *rare->image) paint_image(element);
    if (rare->paint) {
        frame_.current = &element;
        Painter painter(frame_.window, scene_);
        (*rare->paint)(rect(element.window_at), painter);
        frame_.current = nullptr;
    }
}

void TreePainter::paint_text(const Element& element, Hsla color) {
    const float room = std::max(0.f, element.window_at.w - element.frame_x());
    const Label& label = *element.label;
    const std::vector<TextMark>* marks = element.rare ? element.rare->marks : nullptr;
    const float left = element.window_at.x + element.padding[3] + element.border[3];
    float top = element.window_at.y + element.padding[0] + element.border[0];
    for (const auto& line : label.lines(room, element.one_line, element.cut)) {
        float x = left;
        if (element.text_align == Center) x += (room - line->width) / 2;
        if (element.text_align == End) x += room - line->width;
        for (const LabelLine::Tint& tint : line->tints)
            scene_.add({x + tint.x0, top, tint.x1 - tint.x0, element.font.line},
                       Scene::Panel{*(*marks)[tint.mark - 1].background, {3, 3, 3, 3}});
        Scene::Glyphs glyphs{line, {x, snapped(top + label.baseline)}, color};
        if (marks)
            for (const TextMark& mark : *marks) glyphs.marks.push_back(mark.color.value_or(color));
        // Letters may lean out of their line.
        scene_.add({x - 2, top - 2, line->width + 4, element.font.line + 4}, std::move(glyphs));
        top += element.font.line;
    }
}

void TreePainter::paint_icon(const Element& element, Hsla color) {
    const Drawing* drawing = find_icon(element.rare->icon);
    if (drawing) scene_.add(snapped(element.window_at), Scene::Symbol{drawing, color});
}

void TreePainter::paint_image(const Element& element) {
    const Image& image = *element.rare->image;
    const Box at = snapped(element.window_at);
    const float w = float(image->width()), h = float(image->height());
    if (at.empty() || w <= 0 || h <= 0) return;
    Box whole = at;
    const Fit fit = element.rare->fit;
    if (fit != Fit::stretch) {
        const float contained = std::min(at.w / w, at.h / h), covering = std::max(at.w / w, at.h / h);
        const float scale = fit == Fit::contain ? contained : fit == Fit::cover ? covering : 1;
        whole = {at.x + (at.w - w * scale) / 2, at.y + (at.h - h * scale) / 2, w * scale, h * scale};
    }
    scene_.add(intersected(whole, at), Scene::Pictured{image, whole, corners(element)});
}

void TreePainter::paint_scroll_bar(const Element& element, Hsla color) {
    const Box bar = scroll_bar(element);
    if (bar.empty() || !input_.hovers(element)) return;
    scene_.add(bar, Scene::Panel{color.alpha(input_.scrolls(element) ? 0.5f : 0.3f), {3, 3, 3, 3}});
}

void paint(Frame& frame, const Input& input, double scale, Scene& scene) {
    scene.clear(frame.size);
    TreePainter painter(frame, input, scale, scene);
    painter.paint(*frame.root, black);
    for (const Element* layer : frame.late) painter.paint(*layer, black);
}

}  // namespace gui

#include "render/drawing.h"

#include <algorithm>
#include <deque>
#include <limits>

#include "base/overloaded.h"
#include "document/nesting.h"
#include "document/text_layout.h"
#include "geometry/path_bounds.h"
#include "geometry/stroke_outline.h"

namespace {

// A line around the middle of its path that renderers and files know by themselves.
bool is_plain(const Stroke& stroke) {
    const auto changes_width = [](const auto& point) { return std::abs(point[1] - 1) > 1e-9; };
    return stroke.align == StrokeAlign::center && !stroke.start_arrow && !stroke.end_arrow &&
           (!stroke.profile || std::ranges::none_of(stroke.profile->points, changes_width));
}

// The inks of one outline. Strokes that are not plain become fills, whose paths live as long as this.
class Inks {
public:
    void add(std::span<const Ink::Piece> pieces, FillRule rule, const Appearance& appearance) {
        for (const PaintItem& item : appearance.items) {
            std::visit(overloaded{
                           [&](const Fill& fill) {
                               if (!fill.visible) return;
                               all_.push_back({pieces, rule, &fill.paint, fill.opacity, fill.blend, nullptr});
                           },
                           [&](const Stroke& stroke) { add_stroke(pieces, rule, stroke); },
                       },
                       static_cast<const PaintItem::variant&>(item));
        }
    }
    void add_fill(std::span<const Ink::Piece> pieces, const Paint& paint) {
        all_.push_back({pieces, FillRule::non_zero, &paint, 1, BlendMode::normal, nullptr});
    }
    std::span<const Ink> all() const { return all_; }

private:
    void add_stroke(std::span<const Ink::Piece> pieces, FillRule rule, const Stroke& stroke) {
        if (!stroke.visible || !(stroke.width > 0)) return;
        Ink ink{pieces, rule, &stroke.paint, stroke.opacity, stroke.blend, &stroke};
        if (!is_plain(stroke)) {
            outlines_.push_back(outline_stroke(whole_path(ink), rule, stroke));
            outline_pieces_.push_back({outlines_.back(), {}});
            ink.pieces = {&outline_pieces_.back(), 1};
            ink.rule = FillRule::non_zero;
            ink.stroke = nullptr;
        }
        all_.push_back(ink);
    }

    std::vector<Ink> all_;
    std::deque<Path> outlines_;
    std::deque<Ink::Piece> outline_pieces_;
};

// Of all points, controls included: found at once.
Rect control_box(std::span<const PathElement> path) {
    constexpr double far = std::numeric_limits<double>::infinity();
    Rect box{far, far, -far, -far};
    for (const PathElement& element : path)
        for (int i = 0; i != point_count(element.verb); ++i) {
            const Point p = element.points[i];
            box = {std::min(box.x0, p.x), std::min(box.y0, p.y), std::max(box.x1, p.x), std::max(box.y1, p.y)};
        }
    return box;
}

// How far strokes may reach beyond the outline, with room for sharp corners.
double reach(const Appearance& appearance) {
    double most = 0;
    for (const PaintItem& item : appearance.items)
        if (const auto* stroke = std::get_if<Stroke>(&item); stroke && stroke->visible)
            most = std::max(most, stroke_reach(*stroke));
    return 4 * most;
}

void draw_text(const Node& node, const TextObject& text, const Transform& world, Drawing& drawing) {
    const std::shared_ptr<const TextOutlines> laid_out = text_outline_paths(text);
    if (!drawing.shows(grown(laid_out->bounds, reach(text.appearance)), world)) return;
    Inks inks;
    std::deque<std::vector<Ink::Piece>> pieces;
    for (const TextOutline& outline : laid_out->outlines) {
        auto& placed = pieces.emplace_back();
        for (const TextOutline::Piece& piece : outline.pieces) placed.push_back({piece.outline, piece.place});
        const std::optional<Paint>* own = nullptr;
        if (outline.paragraph < text.paragraphs.size() && outline.run < text.paragraphs[outline.paragraph].runs.size())
            own = &text.paragraphs[outline.paragraph].runs[outline.run].style.fill;
        if (own && *own)
            inks.add_fill(placed, **own);
        else
            inks.add(placed, FillRule::non_zero, text.appearance);
    }
    drawing.object(node, inks.all(), world);
}

void draw_path(const Node& node, const Path& path, FillRule rule, const Appearance& appearance, const Transform& world,
               Drawing& drawing) {
    if (path.empty() || !drawing.shows(grown(control_box(path), reach(appearance)), world)) return;
    const Ink::Piece piece{path, {}};
    Inks inks;
    inks.add({&piece, 1}, rule, appearance);
    drawing.object(node, inks.all(), world);
}

}  // namespace

Path whole_path(const Ink& ink) {
    Path whole;
    for (const Ink::Piece& piece : ink.pieces) {
        const Path placed = transformed(piece.place, Path(piece.path.begin(), piece.path.end()));
        whole.insert(whole.end(), placed.begin(), placed.end());
    }
    return whole;
}

void draw(const Document& document, const Nodes& nodes, const Transform& parent, int level, Drawing& drawing,
          RepeatBudget& budget) {
    for (const Shared<Node>& node : nodes) draw(document, *node, parent, level, drawing, budget);
}

void draw(const Document& document, const Node& node, const Transform& parent, int level, Drawing& drawing,
          RepeatBudget& budget) {
    if (level > deepest_drawn_level + 1 || !(node.visible || drawing.wants_hidden())) return;
    const Transform world = parent * node.transform;
    if (!drawing.open(node, world)) return;
    std::visit(overloaded{
                   [&](const Layer& layer) { draw(document, layer.children, world, level + 1, drawing, budget); },
                   [&](const Group& group) { draw(document, group.children, world, level + 1, drawing, budget); },
                   [&](const ClipGroup& group) { draw(document, group.children, world, level + 1, drawing, budget); },
                   [&](const PathObject& object) {
                       draw_path(node, object.path, object.fill_rule, object.appearance, world, drawing);
                   },
                   [&](const ShapeObject& object) {
                       draw_path(node, shape_path(object.shape), FillRule::non_zero, object.appearance, world, drawing);
                   },
                   [&](const TextObject& text) { draw_text(node, text, world, drawing); },
                   [&](const ImageObject& image) { drawing.picture(node, image, world); },
                   [&](const Instance& instance) {
                       const auto symbol = std::ranges::find_if(
                           document.symbols, [&](const auto& each) { return each->id == instance.symbol; });
                       if (symbol == document.symbols.end() || drawing.instance(**symbol, world)) return;
                       if (budget.take((*symbol)->children.size()))
                           draw(document, (*symbol)->children, world, level + 1, drawing, budget);
                   },
               },
               static_cast<const NodeKind::variant&>(node.kind));
    drawing.close(node, world);
}

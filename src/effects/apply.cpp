#include "effects/apply.h"

#include <algorithm>
#include <concepts>

#include "base/overloaded.h"
#include "document/bounds.h"
#include "document/text/text_layout.h"
#include "geometry/combine.h"

namespace {

CombineOp combine_op(CompoundOp op) {
    switch (op) {
        case CompoundOp::unite: return CombineOp::unite;
        case CompoundOp::minus_front: return CombineOp::minus_front;
        case CompoundOp::intersect: return CombineOp::intersect;
        case CompoundOp::exclude: return CombineOp::exclude;
    }
    return CombineOp::unite;
}

// A group becomes one outline.
void apply(const CompoundEffect& effect, EffectWork& work, ExpandContext&) {
    const auto* group = std::get_if<Group>(&work.object.kind);
    if (!group) return;
    std::vector<FilledPath> outlines;
    const Node* style = nullptr;
    for (const auto& child : group->children) {
        if (!child->visible) continue;
        if (!style || effect.op != CompoundOp::minus_front) style = &*child;
        if (Path outline = collect_outlines(*child); !outline.empty()) outlines.push_back({std::move(outline)});
    }
    if (outlines.empty() || outlines.size() > most_combined_shapes) return;
    std::optional<Path> combined = outlines.front().path;
    if (outlines.size() > 1) combined = try_boolean_paths(combine_op(effect.op), outlines);
    if (!combined) return;

    const Appearance black{{Fill{.paint = Solid{{0, 0, 0, 1}}}}};
    work.object.kind = PathObject{std::move(*combined), FillRule::non_zero, first_appearance(*style).value_or(black)};
}

// Kinds that do not change how their object is drawn yet.
template <class E>
concept Plain = (std::same_as<E, ShadowEffect> || std::same_as<E, RoundCornersEffect> || std::same_as<E, BlurEffect> ||
                 std::same_as<E, OuterGlowEffect> || std::same_as<E, InnerGlowEffect> ||
                 std::same_as<E, FeatherEffect> || std::same_as<E, PixelateEffect> || std::same_as<E, RoughenEffect> ||
                 std::same_as<E, ZigZagEffect> || std::same_as<E, PuckerBloatEffect> || std::same_as<E, OffsetEffect> ||
                 std::same_as<E, TransformEffect> || std::same_as<E, WarpEffect> || std::same_as<E, BrushEffect> ||
                 std::same_as<E, RepeatEffect> || std::same_as<E, ExtrudeEffect> || std::same_as<E, EnvelopeEffect> ||
                 std::same_as<E, Turn3dEffect>);
template <Plain E>
void apply(const E&, EffectWork&, ExpandContext&) {}

// One object again: a group, where pieces lie under or over it.
Node assembled(EffectWork work, const Node& original) {
    Node& object = work.object;
    object.visible = original.visible;
    if (work.below.empty() && work.above.empty()) return std::move(object);

    Node whole{.id = object.id, .name = original.name, .visible = original.visible};
    whole.opacity = std::exchange(object.opacity, 1.f);
    whole.blend = std::exchange(object.blend, BlendMode::normal);
    whole.mask = std::exchange(object.mask, std::nullopt);
    // The mask stood in the object's coordinates; now it stands in those of the parent.
    if (whole.mask) {
        Node& mask = whole.mask->node.edit();
        mask.transform = object.transform * mask.transform;
    }
    Group group{.isolated = true};
    group.children = std::move(work.below);
    const Transform transform = object.transform;
    group.children.push_back(std::move(object));
    for (Shared<Node> piece : work.above) {
        piece.edit().transform = transform;
        group.children.push_back(std::move(piece));
    }
    whole.kind = std::move(group);
    return whole;
}

}  // namespace

std::optional<Node> apply_effects(const Node& node, ExpandContext& context) {
    std::vector<Effect> effects = node_effects(node);
    std::erase_if(effects, [](const Effect& effect) { return !effect.on(); });
    if (effects.empty()) return {};
    EffectWork work{node, {}, {}};
    work.object.extra.erase("effects");
    for (const Effect& effect : effects)
        std::visit([&](const auto& each) { apply(each, work, context); }, static_cast<const Effect::variant&>(effect));
    return assembled(std::move(work), node);
}

Path collect_outlines(const Node& node) {
    Path all;
    const auto add = [&](const Path& more) { all.insert(all.end(), more.begin(), more.end()); };
    if (const auto* text = std::get_if<TextObject>(&node.kind)) {
        for (const TextOutline& outline : text_outline_paths(*text)->outlines) add(outline_path(outline));
    } else if (std::holds_alternative<PathObject>(node.kind) || std::holds_alternative<ShapeObject>(node.kind)) {
        if (const auto outline = node_local_path(node)) add(outline->path);
    } else if (!std::holds_alternative<Layer>(node.kind)) {
        if (const Nodes* held = children(node))
            for (const auto& child : *held) add(collect_outlines(*child));
    }
    transform(all, node.transform);
    return all;
}

std::optional<Appearance> first_appearance(const Node& node) {
    if (const auto* path = std::get_if<PathObject>(&node.kind)) return path->appearance;
    if (const auto* shape = std::get_if<ShapeObject>(&node.kind)) return shape->appearance;
    if (const auto* text = std::get_if<TextObject>(&node.kind)) return text->appearance;
    if (const Nodes* held = children(node))
        for (std::size_t i = held->size(); i-- != 0;)
            if (auto found = first_appearance(*(*held)[i])) return found;
    return {};
}

#include "effects/expand.h"

#include <gtest/gtest.h>

#include "document/bounds.h"
#include "document/create.h"
#include "document/effects/effects.h"
#include "document/tree.h"
#include "geometry/path_bounds.h"

namespace {

Node square(double x, Color color) {
    return {.kind = ShapeObject{RectShape{{x, 0, x + 10, 10}, {}}, {{Fill{.paint = Solid{color}}}}}};
}
Node compound(CompoundOp op, bool on = true) {
    Node group{.id = 2, .name = "both", .kind = Group{{square(0, {1, 0, 0, 1}), square(5, {0, 0, 1, 1})}}};
    set_node_effects(group, {CompoundEffect{op, on}});
    return group;
}
Document with(Node node) {
    Document document = new_default_document();
    document.next_id = 3;
    add_to_layer(document, 0, std::move(node));
    return document;
}

}  // namespace

TEST(Effects, ACompoundGroupBecomesOneOutline) {
    const Document document = with(compound(CompoundOp::minus_front));
    const Document expanded = expand_effects(document, {});
    const Node& node = *find_node(expanded, 2)->node;
    const auto& path = std::get<PathObject>(node.kind);
    EXPECT_EQ(node.name, "both");
    EXPECT_EQ(bounds(path.path), (Rect{0, 0, 5, 10}));
    EXPECT_EQ(std::get<Fill>(path.appearance.items[0]).paint.sample_color(), (Color{1, 0, 0, 1}));  // the lower one's
    EXPECT_FALSE(node.extra.contains("effects"));
    EXPECT_TRUE(std::holds_alternative<Group>(find_node(document, 2)->node->kind));
}

TEST(Effects, DrawingsWithoutThemStayAsTheyAre) {
    Node hidden = compound(CompoundOp::unite);
    hidden.visible = false;
    for (const Node& node : {square(0, {}), compound(CompoundOp::unite, false), hidden}) {
        const Document document = with(node);
        const Document expanded = expand_effects(document, {});
        EXPECT_TRUE(expanded.layers[0].same(document.layers[0]));
        EXPECT_EQ(expanded.next_id, document.next_id);
    }
}

TEST(Effects, ReachIntoSymbolsAndMasks) {
    Document document = with({.id = 2, .kind = Instance{1}});
    document.symbols.push_back(Symbol{1, "", {compound(CompoundOp::unite)}});
    Node masked = square(0, {});
    masked.mask = OpacityMask{compound(CompoundOp::unite)};
    add_to_layer(document, 0, masked);
    const Document expanded = expand_effects(document, {});
    EXPECT_TRUE(std::holds_alternative<PathObject>(expanded.symbols[0]->children[0]->kind));
    const Nodes& objects = *children(*expanded.layers[0]);
    EXPECT_TRUE(std::holds_alternative<PathObject>(objects.back()->mask->node->kind));
}

TEST(Effects, ABlendGroupShowsStepsOnTheWay) {
    const struct {
        BlendEffect effect;
        std::vector<double> lefts;  // of all objects
    } cases[] = {
        {{.steps = 1}, {0, 20, 40}},
        {{.steps = 3}, {0, 10, 20, 30, 40}},
        {{.spacing = BlendSpacing::distance, .distance = 20}, {0, 20, 40}},
        {{.steps = 3, .on = false}, {0, 40}},
    };
    for (const auto& c : cases) {
        Node group{.id = 2, .kind = Group{{square(0, {1, 0, 0, 1}), square(40, {0, 0, 1, 1})}}};
        set_node_effects(group, {c.effect});
        const Document expanded = expand_effects(with(group), {});
        std::vector<double> lefts;
        for (const auto& object : std::get<Group>(find_node(expanded, 2)->node->kind).children)
            lefts.push_back(std::round(node_bounds(expanded, *object, {}, Extent::geometric)->x0));
        EXPECT_EQ(lefts, c.lefts);
    }
}

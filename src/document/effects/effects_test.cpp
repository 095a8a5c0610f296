#include "document/effects/effects.h"

#include <gtest/gtest.h>

namespace {

Node with_effects(std::string_view effects, NodeKind kind = Group()) {
    Node node;
    node.kind = std::move(kind);
    node.extra["effects"] = json::parse(effects).value();
    return node;
}

std::string again(std::string_view text) {
    const auto effect = json::from_value<Effect>(json::parse(text).value());
    return effect ? json::write(*effect) : effect.error().text();
}

TEST(Effects, AreReadWithTheirOwnDefaults) {
    const struct {
        std::string_view text, result;
    } cases[] = {
        {R"({"radius":4,"on":false,"kind":"blur"})", R"({"kind":"blur","radius":4.0,"on":false})"},
        {R"(["blur",4])", R"({"kind":"blur","radius":4.0,"on":true})"},
        {R"({"kind":"blur"})", "missing field `radius`"},
        {R"(["blur"])", "invalid length 0, expected struct variant Effect::Blur with 2 elements"},
        {R"({"kind":2,"radius":4})", "invalid type: integer `2`, expected variant identifier"},
        {"3", "invalid type: integer `3`, expected internally tagged enum Effect"},
        {R"({"kind":"transform","x":10,"y":0,"angle":15,"copies":3})",
         R"({"kind":"transform","x":10.0,"y":0.0,"scale_x":1.0,"scale_y":1.0,"angle":15.0,"copies":3,"on":true})"},
        {R"({"kind":"roughen","size":5,"detail":10})",
         R"({"kind":"roughen","size":5.0,"detail":10.0,"smooth":false,"seed":0,"on":true})"},
        {R"({"kind":"brush","style":"scatter","symbol":7})",
         R"({"kind":"brush","style":"scatter","angle":0.0,"roundness":100.0,"spacing":100.0,"variation":0.0,)"
         R"("shape":"dot","symbol":7,"on":true})"},
        {R"({"kind":"repeat","mode":"grid","count":3,"distance":20})",
         R"({"kind":"repeat","mode":"grid","count":3,"rows":0,"distance":20.0,"on":true})"},
        {R"({"kind":"warp","style":{"arc-upper":null},"bend":50})",
         R"({"kind":"warp","style":"arc-upper","bend":50.0,"horizontal":0.0,"vertical":0.0,"upright":false,)"
         R"("on":true})"},
        {R"({"kind":"envelope","shape":"M0,0 L1,0 Z"})",
         R"({"kind":"envelope","shape":"M0,0 L1,0 Z","look":{"items":[]},"on":true})"},
        {R"({"kind":"compound","op":"minus-back"})",
         "unknown variant `minus-back`, expected one of `unite`, `minus-front`, `intersect`, `exclude`"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(again(text), result) << text;
    EXPECT_EQ(json::write(new_effect(0)),
              R"({"kind":"shadow","x":6.0,"y":8.0,"blur":8.0,"color":[0.0,0.0,0.0,1.0],"opacity":0.35,"on":true})");
}

TEST(Effects, OfObjectsAreReadyForUse) {
    const struct {
        std::string_view effect, result;  // empty: left out
    } cases[] = {
        {R"(["shadow",1,2,800,[0,0,0,1],1.5])", R"({"kind":"shadow","x":1.0,"y":2.0,"blur":500.0,)"
                                                R"("color":[0.0,0.0,0.0,1.0],"opacity":1.0,"on":true})"},
        {R"(["shadow",20000,2,8,[0,0,0,1],1])", ""},
        {R"(["inner-glow",-3,[0,0,0,1],1e39])",
         R"({"kind":"inner-glow","radius":0.0,"color":[0.0,0.0,0.0,1.0],"opacity":0.0,"on":true})"},
        {R"(["round-corners",9000])", R"({"kind":"round-corners","radius":9000.0,"on":true})"},
        {R"(["round-corners",10000.5])", ""},
        {R"(["zig-zag",1,4.5])", R"({"kind":"zig-zag","size":1.0,"ridges":5.0,"smooth":false,"on":true})"},
        {R"(["roughen",1,4,true,4000000000])",
         R"({"kind":"roughen","size":1.0,"detail":4.0,"smooth":true,"seed":4000000000,"on":true})"},
        {R"(["transform",0,0,0,1,0,80])",
         R"({"kind":"transform","x":0.0,"y":0.0,"scale_x":0.01,"scale_y":1.0,"angle":0.0,"copies":50,"on":true})"},
        {R"(["repeat","grid",0,0,5])",
         R"({"kind":"repeat","mode":"grid","count":1,"rows":1,"distance":5.0,"on":true})"},
        {R"(["blend",0,"distance",-5])", R"({"kind":"blend","steps":1,"spacing":"distance","distance":0.0,"on":true})"},
    };
    for (const auto& [effect, result] : cases) {
        const auto effects = node_effects(with_effects("[5," + std::string(effect) + "]"));
        EXPECT_EQ(effects.empty() ? "" : json::write(effects[0]), result) << effect;
    }
    EXPECT_TRUE(node_effects(with_effects(R"([["blend",3],["compound","unite"]])", Layer())).empty());
}

TEST(Effects, AreStoredSoThatTheyReadAgain) {
    Node node = with_effects(R"([{"kind":"hologram","depth":1},["blur",3],{"kind":"blur"}])");
    std::vector<Effect> effects = node_effects(node);
    ASSERT_EQ(effects.size(), 1u);
    scale_lengths(effects[0], 1e6);
    set_node_effects(node, effects);
    EXPECT_EQ(json::print(node.extra["effects"]),
              R"([{"kind":"blur","radius":10000.0,"on":true},{"kind":"hologram","depth":1}])");

    node.extra["effects"] = json::Array();
    set_node_effects(node, std::vector<Effect>(20, BlurEffect()));
    EXPECT_EQ(node_effects(node).size(), 16u);
    set_node_effects(node, {});
    EXPECT_TRUE(node.extra.empty());
}

TEST(Effects, TakeWhatPeopleEnter) {
    using enum EffectControl;
    const struct {
        Effect before;
        EffectControl control;
        int position;
        double typed;
        Effect after;
    } cases[] = {
        {ShadowEffect(), number, 3, 150, ShadowEffect{.opacity = 1}},
        {ShadowEffect(), number, 2, -20, ShadowEffect{.blur = 0}},
        {BlurEffect(), number, 2, 12, BlurEffect{.radius = 12}},  // beside a selected shadow
        {TransformEffect(), number, 2, 0, TransformEffect{.scale_x = 0.01}},
        {TransformEffect(), number, 5, 2.5, TransformEffect{.copies = 3}},
        {RoughenEffect(), number, 2, 12.9, RoughenEffect{.seed = 12}},
        {RoughenEffect(), choice, 0, 1, RoughenEffect{.smooth = true}},
        {ZigZagEffect(), number, 1, 4.5, ZigZagEffect{.ridges = 5}},
        {OffsetEffect(), choice, 0, 7, OffsetEffect()},
        {WarpEffect(), choice, 0, 1, WarpEffect{.upright = true}},
        {WarpEffect(), menu, 0, 14, WarpEffect{.style = WarpStyle::twist}},
        {BrushEffect(), choice, 0, 1, BrushEffect{.style = BrushStyle::scatter}},
        {BrushEffect(), choice, 1, 2, BrushEffect{.shape = BrushShape::leaf}},
        {CompoundEffect(), number, 0, 5, CompoundEffect()},
    };
    for (const auto& c : cases) {
        Effect effect = c.before;
        change(effect, c.control, c.position, c.typed);
        EXPECT_EQ(json::write(effect), json::write(c.after)) << json::write(c.before) << " " << c.typed;
    }
}

TEST(Effects, OnlyThoseInSightDependOnTheZoom) {
    const auto with = [](Effect effect, bool visible) {
        Node node;
        node.kind = PathObject();
        node.visible = visible;
        set_node_effects(node, {std::move(effect)});
        Node group;
        group.kind = Group{{node}};
        return group;
    };
    EXPECT_TRUE(has_raster_effect(with(BlurEffect(), true)));
    EXPECT_FALSE(has_raster_effect(with(BlurEffect{.on = false}, true)));
    EXPECT_FALSE(has_raster_effect(with(BlurEffect(), false)));
    EXPECT_FALSE(has_raster_effect(with(WarpEffect(), true)));
}

}  // namespace

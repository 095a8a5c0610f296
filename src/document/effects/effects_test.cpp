#include "document/effects/effects.h"

#include <gtest/gtest.h>

#include "document/node.h"

namespace {

std::vector<Effect> read(std::string_view effects, bool of_group = true) {
    return read_effects(json::parse(effects).value(), of_group);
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
        {R"(["shadow",1,2,800,[0,0,0,1],1.5])",
         R"({"kind":"shadow","x":1.0,"y":2.0,"blur":500.0,)"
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
        const auto effects = read("[5," + std::string(effect) + "]");
        EXPECT_EQ(effects.empty() ? "" : json::write(effects[0]), result) << effect;
    }
    EXPECT_TRUE(read(R"([["blend",3],["compound","unite"]])", false).empty());
}

TEST(Effects, AreStoredSoThatTheyReadAgain) {
    const std::string start = R"({"id":1,"kind":{"type":"group","children":[]},)";
    const std::string file =
        start + R"("a":1,"barcode":["Qr","x"],"effects":[{"kind":"hologram","depth":1},)"
                R"(["blur",3],{"kind":"blur"}],"livePaint":1,"z":2})";
    Node node = json::read<Node>(file).value();
    EXPECT_EQ(json::write(node), file) << "as long as nobody changes them";
    EXPECT_EQ(node.code, (Code{CodeKind::qr, "x"}));
    ASSERT_EQ(node.effects, std::vector<Effect>{BlurEffect{.radius = 3}});

    scale_lengths(node.effects[0], {1e6, 1e6});
    node.code->kind = CodeKind::upc_a;
    node.live_paint = true;
    const std::string changed =
        start +
        R"("a":1,"barcode":{"kind":"UpcA","text":"x"},"effects":[{"kind":"blur",)"
        R"("radius":500.0,"on":true},{"kind":"hologram","depth":1}],"livePaint":true,)"
        R"("z":2})";
    EXPECT_EQ(json::write(node), changed);
    EXPECT_EQ(json::read<Node>(changed)->effects, node.effects);

    node = json::read<Node>(start + R"("effects":[{"kind":"blur","radius":4.0,"on":true}],"livePaint":true})").value();
    EXPECT_TRUE(node.extra.empty()) << "fields hold all of it";
    node.effects.resize(20);
    EXPECT_EQ(json::read<Node>(json::write(node))->effects.size(), most_effects);
    node.effects.clear();
    node.live_paint = false;
    EXPECT_EQ(json::write(node), R"({"id":1,"kind":{"type":"group","children":[]}})");
}

TEST(Effects, ChangeOutlinesBeforeTheyBecomePixels) {
    std::vector<Effect> effects;
    for (const Effect& each :
         {Effect(ShadowEffect()), Effect(WarpEffect()), Effect(BlurEffect()), Effect(RepeatEffect())})
        insert_effect(effects, each);
    EXPECT_EQ(effects, (std::vector<Effect>{WarpEffect(), RepeatEffect(), ShadowEffect(), BlurEffect()}));
    while (effects.size() != most_effects) insert_effect(effects, BlurEffect());
    const std::vector<Effect> full = effects;
    insert_effect(effects, WarpEffect());
    EXPECT_EQ(effects, full);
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

}  // namespace

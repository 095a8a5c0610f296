#include "editor/inspector/effects.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/effects/effects.h"
#include "editor/editor_testing.h"
#include "gui/test/described.h"

using namespace gui;

namespace {

Node with_effects(std::vector<Effect> effects) {
    Node node = group(0, {box(50, {0, 0, 100, 50})});
    node.effects = std::move(effects);
    return node;
}

struct EffectsSection : testing::Test {
    std::optional<TestEditor> editor;

    void open(std::vector<Effect> first, std::vector<Effect> second = {}) {
        editor.emplace(std::vector{with_effects(std::move(first)), with_effects(std::move(second))});
        (*editor)->select({2, 3});
        editor->stage.open<Described>([this] { return col().w(304).add(inspector(**editor)); });
        (*editor)->window = &editor->stage.window();
    }
    const std::vector<Effect>& effects(Id id) const { return editor->node(id).effects; }
    void type(const char* field, const char* text) {
        editor->stage.click(field);
        editor->stage.type(text);
        editor->stage.window().focus({});
        editor->stage.settle();
    }
    template <class Kind>
    const Kind& first() const {
        return std::get<Kind>(effects(2).at(0));
    }
};

}  // namespace

TEST_F(EffectsSection, ChangesThePlaceInEveryList) {
    ShadowEffect hidden;
    hidden.on = false;
    const struct {
        const char* button;
        std::vector<Effect> first, second;
    } cases[] = {
        {"effect-on-0", {hidden, CompoundEffect(), BlurEffect()}, {hidden}},
        {"effect-up-0", {ShadowEffect(), CompoundEffect(), BlurEffect()}, {hidden}},
        {"effect-down-0", {CompoundEffect(), ShadowEffect(), BlurEffect()}, {hidden}},
        {"effect-up-2", {ShadowEffect(), BlurEffect(), CompoundEffect()}, {hidden}},
        {"effect-down-2", {ShadowEffect(), CompoundEffect(), BlurEffect()}, {hidden}},
        {"effect-remove-0", {CompoundEffect(), BlurEffect()}, {}},
        {"effect-remove-2", {ShadowEffect(), CompoundEffect()}, {hidden}},
    };
    for (const auto& c : cases) {
        open({ShadowEffect(), CompoundEffect(), BlurEffect()}, {hidden});
        EXPECT_FALSE(editor->stage.shows("effect-1")) << "it is no effect that people add";
        editor->stage.click(c.button);
        EXPECT_EQ(effects(2), c.first) << c.button;
        EXPECT_EQ(effects(3), c.second) << c.button;
    }
}

TEST_F(EffectsSection, AddsAndTunes) {
    open({}, {BlurEffect()});
    editor->stage.click("effect-add");
    editor->stage.click("effect-add/Shadow");
    EXPECT_EQ(effects(2), std::vector<Effect>{ShadowEffect()});
    EXPECT_EQ(effects(3), (std::vector<Effect>{BlurEffect(), ShadowEffect()}));
    EXPECT_EQ(editor->step(), "Effects");

    type("effect-0-2", "12");
    EXPECT_EQ(first<ShadowEffect>().blur, 12);
    EXPECT_EQ(std::get<BlurEffect>(effects(3)[0]).radius, 12);
    type("effect-0-3", "150");
    EXPECT_EQ(first<ShadowEffect>().opacity, 1);
    EXPECT_TRUE(editor->stage.text("effect-0-3").starts_with("100 "));
}

TEST_F(EffectsSection, ShowsWhatTheChosenStyleNeeds) {
    BrushEffect brush;
    brush.shape = BrushShape::symbol;
    open({brush, WarpEffect()});
    EXPECT_TRUE(editor->stage.shows("effect-0-0"));
    editor->stage.click("effect-0-Style/#1");
    EXPECT_EQ(first<BrushEffect>().style, BrushStyle::scatter);
    EXPECT_FALSE(editor->stage.shows("effect-0-0"));
    EXPECT_TRUE(editor->stage.shows("effect-0-2"));

    EXPECT_TRUE(editor->stage.shows("effect-0-Shape/#3"));
    editor->stage.click("effect-0-Shape/#0");
    EXPECT_EQ(first<BrushEffect>().shape, BrushShape::dot);
    EXPECT_FALSE(editor->stage.shows("effect-0-Shape/#3"));

    editor->stage.click("effect-1-style");
    editor->stage.click("effect-1-style/Wave");
    EXPECT_EQ(std::get<WarpEffect>(effects(2)[1]).style, WarpStyle::wave);
}

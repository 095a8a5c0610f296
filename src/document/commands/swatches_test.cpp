#include "document/commands/swatches.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/paints.h"
#include "document/tree.h"

namespace {

constexpr Color red{1, 0, 0, 1}, blue{0, 0, 1, 1}, green{0, 1, 0, 1};

Node painted(Id id, std::vector<PaintItem> items) {
    Node node = box(id, {0, 0, 10, 10});
    appearance(node)->items = std::move(items);
    return node;
}
Node painted(Id id, const Color& color) { return painted(id, {Fill{Solid{color}}}); }

DocumentState with_swatches(Document drawing, const std::vector<Color>& colors) {
    DocumentState state(std::move(drawing));
    state.swatches.edit().clear();
    for (const Color& color : colors) add_swatch(state, color);
    return state;
}

std::vector<Color> colors_of(const DocumentState& state) {
    std::vector<Color> colors;
    for (const Swatch& swatch : *state.swatches) colors.push_back(swatch.color);
    return colors;
}

}  // namespace

TEST(Swatches, WhatIsPaintedWithAGlobalOneFollowsIt) {
    const auto fade_from = [](const Color& color) {
        return Gradient{.stops = {{0, color}, {0.5, blue}, {1, {color.r, color.g, color.b, 0}}}};
    };
    Stroke line;
    line.paint = Solid{red};
    TextObject text;
    text.paragraphs = {{{}, {{"a", {}}}}};
    text.paragraphs[0].runs[0].style.fill = Solid{red};
    Node masked = painted(7, blue);
    masked.mask = OpacityMask{painted(8, red)};
    Node locked = group(3, {painted(4, {Fill{fade_from(red)}, line}), object(5, text)});
    locked.locked = true;
    const Nodes objects{locked, clip_group(9, painted(10, red), {painted(11, Color{1, 0, 0, 0.5f})}), masked};

    const auto state_with = [&](const Color& color) {
        Document all = drawing({layer(1, objects), layer(2, {painted(12, blue)})});
        all.symbols = {{.id = 1, .name = {}, .children = {painted(13, color)}}};
        all.patterns = {{.id = 1, .name = {}, .tile = {}, .children = {painted(14, color)}}};
        DocumentState state = with_swatches(all, {red});
        state.styles.edit() = {{.name = "Card", .appearance = plain_fill(color)}};
        state.text_styles.edit() = {{.id = "title", .name = "Title", .chars = {.fill = Solid{color}}}};
        return state;
    };
    DocumentState state = state_with(red);
    const DocumentState before = state;
    change_swatch(state, 0, "Brand", green, true);
    EXPECT_EQ(*state.swatches, (std::vector<Swatch>{{.name = "Brand", .color = green, .global = true}}));

    const auto look = [&](Id id) { return appearance(*find_node(state.drawing, id)->node)->items; };
    line.paint = Solid{green};
    EXPECT_EQ(look(4), (std::vector<PaintItem>{Fill{fade_from(green)}, line}));
    const auto& run = std::get<TextObject>(find_node(state.drawing, 5)->node->kind).paragraphs[0].runs[0];
    EXPECT_EQ(run.style.fill, Paint(Solid{green}));
    EXPECT_EQ(look(10), (std::vector<PaintItem>{Fill{Solid{green}}})) << "a clip";
    EXPECT_EQ(look(11), (std::vector<PaintItem>{Fill{Solid{{1, 0, 0, 0.5f}}}})) << "another opacity";
    const DocumentState expected = state_with(green);
    EXPECT_EQ(state.drawing.symbols, expected.drawing.symbols);
    EXPECT_EQ(state.drawing.patterns, expected.drawing.patterns);
    EXPECT_EQ(state.styles, expected.styles);
    EXPECT_EQ(state.text_styles, expected.text_styles);
    EXPECT_EQ(*find_node(state.drawing, 7)->node, masked);
    EXPECT_TRUE(state.drawing.layers[1].same(before.drawing.layers[1])) << "what has not the color is not copied";
}

TEST(Swatches, ObjectsStayUnlessTheColorWasAndIsGlobal) {
    const struct {
        const char* name;
        bool was, is;
        Color color;
    } cases[] = {{"turned on only now", false, true, blue},
                 {"turned off", true, false, blue},
                 {"a difference that can't be seen", true, true, {0.999f, 0, 0, 1}}};
    for (const auto& c : cases) {
        DocumentState state = with_swatches(drawing({layer(1, {painted(2, red)})}), {red});
        state.swatches.edit()[0].global = c.was;
        const Document before = state.drawing;
        change_swatch(state, 0, "", c.color, c.is);
        EXPECT_EQ(state.drawing, before) << c.name;
        EXPECT_EQ(state.swatches->at(0).color, c.color) << c.name;
    }
}

TEST(Swatches, AreKeptOnceAndWhileInUse) {
    Document all = drawing({layer(1, {})});
    Nodes many;
    for (int i = 0; i != 300; ++i)
        many.push_back(painted(10 + i, Color{float(i % 256) / 255, float(i / 256), 0.2f, 1}));
    all.layers = {layer(1, many)};
    all.symbols = {{.id = 1, .name = {}, .children = {painted(2, red)}}};
    all.patterns = {{.id = 1, .name = {}, .tile = {}, .children = {painted(2, Color{0, 0, 0, 1})}}};
    const Color last = {43 / 255.f, 1, 0.2f, 1}, black{0, 0, 0, 1};
    DocumentState state = with_swatches(all, {last, green, red, {0.999f, 0, 0, 1}, black});
    EXPECT_EQ(colors_of(state), (std::vector<Color>{last, green, red, black}));
    remove_unused_swatches(state);
    EXPECT_EQ(colors_of(state), (std::vector<Color>{last, red, black}));

    const DocumentState before = state;
    remove_swatch(state, 3);
    change_swatch(state, 3, "", green, true);
    EXPECT_EQ(state, before);
    remove_swatch(state, 0);
    EXPECT_EQ(colors_of(state), (std::vector<Color>{red, black}));
}

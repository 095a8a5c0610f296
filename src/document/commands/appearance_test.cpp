#include "document/commands/appearance.h"

#include <gmock/gmock.h>

#include "document/drawing_testing.h"
#include "document/paints.h"

namespace {

using testing::ElementsAre;

constexpr Color red{1, 0, 0, 1}, blue{0, 0, 1, 1};

Appearance& look_of(Document& document, Id id) { return *appearance(*find_node_mut(document, id)); }
Stroke stroke_of(double width, Paint paint = Solid(), bool visible = true) {
    Stroke stroke;
    stroke.width = width;
    stroke.paint = std::move(paint);
    stroke.visible = visible;
    return stroke;
}

TEST(Appearance, FillsAndStrokesAreSetReplacedAndRemoved) {
    const std::vector<Id> ids{2};
    const Fill old_fill{Solid{blue}, 0.5f, BlendMode::multiply, false};
    const struct {
        const char* name;
        std::vector<PaintItem> before;
        std::function<void(Document&)> command;
        std::vector<PaintItem> after;
    } cases[] = {
        {"a new fill lies below",
         {stroke_of(2)},
         [&](Document& d) { set_selection_fill(d, ids, red); },
         {Fill{Solid{red}}, stroke_of(2)}},
        {"a hidden fill shows again",
         {old_fill},
         [&](Document& d) { set_selection_fill(d, ids, red); },
         {Fill{Solid{red}, 0.5f, BlendMode::multiply}}},
        {"only the lower fill goes",
         {Fill{Solid{red}}, old_fill},
         [&](Document& d) { set_selection_fill(d, ids, {}); },
         {old_fill}},
        {"a hidden stroke shows again",
         {stroke_of(3, Solid{blue}, false)},
         [&](Document& d) { set_selection_stroke(d, ids, red); },
         {stroke_of(3, Solid{red})}},
        {"the stroke that shows changes, not the hidden one",
         {stroke_of(3, Solid{blue}, false), stroke_of(2)},
         [&](Document& d) { set_selection_stroke_width(d, ids, 5); },
         {stroke_of(3, Solid{blue}, false), stroke_of(5)}},
        {"a new stroke lies on top",
         {old_fill},
         [&](Document& d) { set_selection_stroke(d, ids, red); },
         {old_fill, stroke_of(1, Solid{red})}},
        {"the stroke goes",
         {stroke_of(3), old_fill},
         [&](Document& d) { set_selection_stroke(d, ids, {}); },
         {old_fill}},
        {"a stroke of no width stays",
         {stroke_of(3)},
         [&](Document& d) { set_selection_stroke_width(d, ids, -1); },
         {stroke_of(0)}},
        {"widths have a limit",
         {stroke_of(3)},
         [&](Document& d) { set_selection_stroke_width(d, ids, 2000); },
         {stroke_of(1000)}},
        {"a width makes a stroke", {}, [&](Document& d) { set_selection_stroke_width(d, ids, 5); }, {stroke_of(5)}},
        {"no width makes none", {}, [&](Document& d) { set_selection_stroke_width(d, ids, 0); }, {}},
    };
    for (const auto& c : cases) {
        Document document = drawing({layer(1, {box(2, {})})});
        look_of(document, 2).items = c.before;
        c.command(document);
        EXPECT_EQ(look_of(document, 2).items, c.after) << c.name;
    }
}

TEST(Appearance, EmptyFramesOfIconsTakeNoColor) {
    Document document = drawing({layer(1, {group(2, {box(3, {}), box(4, {})}), box(5, {})})});
    for (const Id frame : {3, 5}) look_of(document, frame).items.clear();
    set_selection_fill(document, std::vector<Id>{2, 5}, red);
    for (const Id frame : {3, 5}) EXPECT_TRUE(look_of(document, frame).items.empty());
    EXPECT_EQ(look_of(document, 4).items, (std::vector<PaintItem>{Fill{Solid{red}}}));
    set_selection_fill(document, std::vector<Id>{3, 5}, red);
    EXPECT_EQ(look_of(document, 3).items.size(), 1u) << "by themselves they do";

    const std::vector<Id> sheet{2, 3, 4, 5};
    document = drawing(
        {layer(1, {box(2, {0, 0, 24, 24}), box(3, {4, 4, 20, 20}), box(4, {28, 4, 44, 20}), box(5, {24, 0, 48, 24})})});
    for (const Id frame : {2, 5}) look_of(document, frame).items.clear();
    set_selection_fill(document, sheet, red);
    for (const Id frame : {2, 5}) EXPECT_TRUE(look_of(document, frame).items.empty()) << "each icon has its own";
}

TEST(Appearance, EmptiedShapesTakeColorsAgain) {
    const std::vector<Id> all{2, 3, 4};
    Document document = drawing({layer(1, {box(2, {0, 0, 10, 10}), box(3, {20, 0, 30, 10}), box(4, {0, 0, 30, 10})})});
    look_of(document, 3).items = {stroke_of(2), Fill{Solid{blue}}};
    set_selection_fill(document, all, {});
    set_selection_stroke(document, all, red);
    for (const Id id : all) EXPECT_TRUE(first_visible_stroke(look_of(document, id))) << id;
}

TEST(Appearance, AWidthForLinesMakesNoneAroundDots) {
    const Node label{.id = 6, .kind = TextObject()};
    Document document = drawing({layer(1, {group(2, {box(3, {}), box(4, {})}), box(5, {}), label})});
    const std::vector<PaintItem> dot = look_of(document, 3).items;
    look_of(document, 4).items = {stroke_of(2)};
    set_selection_stroke_width(document, std::vector<Id>{2, 5, 6}, 1.5);
    EXPECT_EQ(look_of(document, 4).items, (std::vector<PaintItem>{stroke_of(1.5)}));
    EXPECT_EQ(look_of(document, 3).items, dot);
    EXPECT_TRUE(first_visible_stroke(look_of(document, 5))) << "chosen for itself";
    EXPECT_FALSE(first_visible_stroke(look_of(document, 6))) << "nobody could read it";
    set_selection_stroke_width(document, std::vector<Id>{6}, 1.5);
    EXPECT_TRUE(first_visible_stroke(look_of(document, 6)));
}

TEST(Appearance, ChangesReachIntoGroupsButNotIntoClips) {
    Document document = drawing({layer(1, {group(2, {clip_group(3, box(4, {}), {box(5, {})}), box(6, {})})})});
    set_selection_fill(document, std::vector<Id>{2}, red);
    const auto fill = [&](Id id) { return std::get<Fill>(look_of(document, id).items[0]).paint.sample_color(); };
    EXPECT_EQ(fill(4), Color());
    EXPECT_EQ(fill(5), red);
    EXPECT_EQ(fill(6), red);
}

TEST(Appearance, StrokesAndEffectsGrowWithTheirObjects) {
    Document document = drawing({layer(1, {group(2, {box(3, {})})})});
    Stroke dashed = stroke_of(2), large = stroke_of(4);
    dashed.dashes = {3, 1};
    large.dashes = {6, 2};
    look_of(document, 3).items = {dashed, stroke_of(6000)};
    find_node_mut(document, 3)->effects = {ShadowEffect{.x = 1, .y = 2, .blur = 3}, WarpEffect{.bend = 5}};
    find_node_mut(document, 2)->effects = {ShadowEffect{.x = 1, .y = 2, .blur = 3}};
    const Document before = document;
    for (const double useless : {1.0000000001, -2.0, 0.0, HUGE_VAL})
        scale_strokes(*find_node_mut(document, 2), useless, useless);
    EXPECT_EQ(document, before);
    scale_strokes(*find_node_mut(document, 2), 2, 5);
    EXPECT_EQ(look_of(document, 3).items, (std::vector<PaintItem>{large, stroke_of(10000)}));
    EXPECT_THAT(find_node(document, 3)->node->effects,
                ElementsAre(Effect(ShadowEffect{.x = 2, .y = 4, .blur = 6}), Effect(WarpEffect{.bend = 5})));
    EXPECT_THAT(find_node(document, 2)->node->effects, ElementsAre(Effect(ShadowEffect{.x = 5, .y = 10, .blur = 6})))
        << "its shadow falls where it stands";
}

}  // namespace

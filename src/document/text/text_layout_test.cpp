#include "document/text/text_layout.h"

#include <gmock/gmock.h>

#include "geometry/path_bounds.h"

namespace {

constexpr double letter = 6.00097656;  // of Liberation Mono at 10 points

TextObject text(TextFrame frame, std::vector<std::string> paragraphs) {
    TextObject object{.frame = std::move(frame)};
    for (std::string& words : paragraphs)
        object.paragraphs.push_back({{}, {{std::move(words), {.family = "Liberation Mono", .size = 10}}}});
    return object;
}
Path line_path(double length) { return {move_to({0, 0}), line_to({length, 0})}; }

TEST(TextLayout, turns_text_into_outlines) {
    TextObject object = text(PointFrame{{100, 50}}, {"Hi"});
    object.paragraphs[0].runs.push_back({"no", {.family = "Inter", .size = 10, .underline = true}});
    auto outlines = text_outline_paths(object);
    ASSERT_EQ(outlines->paragraphs.at(0)->runs.size(), 2u);
    EXPECT_EQ(outlines->paragraphs[0]->runs[1].run, 1u);
    EXPECT_FALSE(outlines->overflowed);
    EXPECT_NEAR(outlines->bounds->x0, 100, 1);
    EXPECT_GT(outlines->bounds->y1, 50) << "the underline";
    EXPECT_EQ(text_outline_paths(object), outlines) << "asked twice";

    // Underlines run like the letters, in fonts of both kinds of outlines, so that they never cut holes into them.
    for (const char* family : {"Inter", "Liberation Sans"}) {
        TextObject crossed = text(PointFrame{}, {"g"});
        crossed.paragraphs[0].runs[0].style = {.family = family, .size = 100, .underline = true, .strikethrough = true};
        auto made = text_outline_paths(crossed);
        const auto& pieces = made->paragraphs.at(0)->runs.at(0).pieces;
        ASSERT_EQ(pieces.size(), 3u);
        double letters =
            signed_area(transformed(pieces[0].place, Path(pieces[0].outline.begin(), pieces[0].outline.end())));
        double line =
            signed_area(transformed(pieces[1].place, Path(pieces[1].outline.begin(), pieces[1].outline.end())));
        EXPECT_GT(letters * line, 0) << family;
    }
}

TEST(TextLayout, point_texts_look_the_same_wherever_they_stand) {
    for (const bool vertical : {false, true}) {
        TextObject object = text(PointFrame{}, {"Hi", "there"});
        object.vertical = vertical;
        object.paragraphs[1].runs[0].style.underline = true;
        const auto line = *text_caret_rect(object, {1, 2});
        const Rect box = *text_outline_paths(object)->bounds;
        object.frame = PointFrame{{100, 50}};
        EXPECT_EQ(text_caret_rect(object, {1, 2}), (std::array{line[0] + Point{100, 50}, line[1] + Point{100, 50}}));
        const Rect there = transformed(translation({100, 50}), box);
        EXPECT_EQ(text_outline_paths(object)->bounds, there);
        EXPECT_EQ(upright(bounds(outline_path(object))), there);
    }
}

TEST(TextLayout, sets_text_on_paths) {
    const struct {
        const char* name;
        OnPathFrame frame;
        ParagraphAlign align;
        double start;
        bool overflows = false;
    } cases[] = {
        {"from its offset", {line_path(100), 0.25}, ParagraphAlign::left, 25},
        {"centred in what is left", {line_path(100), 0.25}, ParagraphAlign::center, 25 + (75 - 5 * letter) / 2},
        {"at the end", {line_path(100), 0.25}, ParagraphAlign::right, 100 - 5 * letter},
        {"past the end", {line_path(20)}, ParagraphAlign::left, 0, true},
        {"a path without length", {line_path(0)}, ParagraphAlign::left, 0, true},
    };
    for (const auto& c : cases) {
        TextObject object = text(c.frame, {"ii", "ii"});  // one line: "ii ii"
        object.paragraphs[0].style.align = c.align;
        auto outlines = text_outline_paths(object);
        EXPECT_EQ(outlines->overflowed, c.overflows) << c.name;
        if (!outlines->bounds) continue;
        EXPECT_NEAR(outlines->bounds->x0, c.start, 1.5) << c.name;
        EXPECT_EQ(outlines->paragraphs.at(1)->runs.empty(), c.overflows) << c.name;
    }
    auto flipped = text_outline_paths(text(OnPathFrame{line_path(100), 0, true}, {"i"}));
    EXPECT_NEAR(flipped->bounds->x1, 100, 1.5);
    EXPECT_GT(flipped->bounds->y1, 5) << "upside down";
    // Letters turn with the path where their middle is; their accents, and the gaps behind them, don't matter.
    TextObject accented = text(OnPathFrame{{move_to({0, 0}), line_to({5, 0}), line_to({5, 100})}}, {"กิก"});
    accented.paragraphs[0].runs[0].style.tracking = 1000;
    const auto turned = text_outline_paths(accented)->paragraphs[0]->runs[0].pieces;
    ASSERT_GE(turned.size(), 3u);
    EXPECT_EQ(turned[0].place.b, 0);
    EXPECT_EQ(turned[1].place.b, 0);
    EXPECT_NE(turned[2].place.b, 0);
}

TEST(TextLayout, finds_carets_and_positions) {
    TextObject object = text(AreaFrame{{0, 0, 40, 100}}, {"abcd ef ", ""});
    const struct {
        TextPosition position;
        double x;
        int line;
    } cases[] = {
        {{0, 0}, 0, 0},          {{0, 2}, 2 * letter, 0}, {{0, 5}, 0, 1},
        {{0, 7}, 2 * letter, 1}, {{0, 8}, 3 * letter, 1},  // behind a space that was just typed
        {{1, 0}, 0, 0},
    };
    for (const auto& c : cases) {
        auto caret = text_caret_rect(object, c.position);
        ASSERT_TRUE(caret);
        auto [top, bottom] = *caret;
        EXPECT_NEAR(top.x, c.x, 1e-3) << c.position.offset;
        const auto& lines = text_outline_paths(object)->paragraphs[c.position.paragraph]->lines;
        EXPECT_NEAR(bottom.y - lines[c.line].baseline, 3, 1) << c.position.offset;
        if (c.position.offset == 8) continue;
        EXPECT_EQ(text_position_at_point(object, {c.x + 1, midpoint(top, bottom).y}), c.position);
    }
    EXPECT_EQ(text_position_at_point(object, {1000, -1000}), (TextPosition{0, 4}));
    EXPECT_EQ(text_position_at_point(text(AreaFrame{{0, 0, 40, 100}}, {"ab", "cd"}), {1, 90}), (TextPosition{1, 2}));

    const TextObject columns = text(AreaFrame{{0, 0, 100, 15}, 2, 0}, {"abcdefg hi"});
    EXPECT_EQ(text_position_at_point(columns, {40, 90}), (TextPosition{0, 7})) << "the end of the first one";
    EXPECT_EQ(text_position_in_next_line(columns, {0, 1}, 1), (TextPosition{0, 9}));

    TextObject along = text(OnPathFrame{line_path(100), 0.5}, {"ab", "c"});  // one line: "ab c"
    EXPECT_NEAR((*text_caret_rect(along, {1, 0}))[0].x, 50 + 3 * letter, 1e-3);
    EXPECT_EQ(text_position_at_point(along, {50 + 2 * letter, 3}), (TextPosition{0, 2}));
    EXPECT_EQ(text_range_rects(along, {0, 0}, {0, 2}).size(), 2u);

    std::vector<Rect> covered = text_range_rects(object, {1, 0}, {0, 1});
    ASSERT_EQ(covered.size(), 2u);
    EXPECT_NEAR(covered[0].x0, letter, 1e-3);
    EXPECT_NEAR(covered[1].x1, 2 * letter + covered[1].height() / 4, 1e-3) << "with what ends the paragraph";
    EXPECT_TRUE(text_range_rects(object, {0, 3}, {0, 3}).empty());
}

TEST(TextLayout, keeps_the_caret_near_words_without_room) {
    const TextObject object = text(AreaFrame{{0, 0, 40, 30}}, {"ab", "cd", "ef", "gh"});
    const LayoutLine& last = text_outline_paths(object)->paragraphs.at(1)->lines.at(0);
    const struct {
        TextPosition position;
        std::optional<TextPosition> above;
    } cases[] = {{{2, 1}, TextPosition{1, 0}}, {{3, 2}, {}}};
    for (const auto& c : cases) {
        const auto [top, bottom] = text_caret_rect(object, c.position).value();
        EXPECT_EQ(top, (Point{0, last.baseline + last.descent}));
        EXPECT_NEAR(bottom.y - top.y, last.ascent + last.descent, 1e-9);
        EXPECT_EQ(text_position_in_next_line(object, c.position, -1), c.above);
    }
}

TEST(TextLayout, columns_begin_where_readers_do) {
    // Typed over one another, a line in each column.
    const struct {
        const char *first, *second;
        int left;
    } cases[] = {{"שלום", "עולם", 1}, {"one two", "עולם", 0}, {"שלום", "one two", 0}, {"", "עולם", 1}};
    for (const auto& [first, second, left] : cases) {
        const auto made = text_outline_paths(text(AreaFrame{{0, 0, 100, 15}, 2, 0}, {first, second}));
        const auto column = [&](std::size_t paragraph) { return made->paragraphs.at(paragraph)->lines.at(0).x / 50; };
        EXPECT_EQ(column(0), left) << first;
        EXPECT_EQ(column(1), 1 - left) << first;
    }
}

TEST(TextLayout, shares_what_typing_leaves_alone) {
    const auto area = [](double gutter) { return AreaFrame{{0, 0, 50, 100}, 1, gutter}; };
    auto before = text_outline_paths(text(area(10), {"one", "two", "three and four", "five", "six", "seven"}));
    const struct {
        const char* name;
        std::vector<std::string> words;
        int shared;
    } versions[] = {
        {"a letter", {"one", "twox", "three and four", "five", "six", "seven"}, 5},
        {"a line", {"one", "twox", "three and fourteen", "five", "six", "seven"}, 2},
        {"a paragraph", {"one", "", "twox", "three and fourteen", "five", "six", "seven"}, 1},
        {"a paragraph less", {"one", "", "twox", "three and fourteen", "five", "seven"}, 5},
    };
    for (const auto& v : versions) {
        const TextObject typed = text(area(10), v.words);
        const auto made = text_outline_paths(typed);
        const auto is_shared = [&](const auto& paragraph) { return std::ranges::count(before->paragraphs, paragraph); };
        EXPECT_EQ(std::ranges::count_if(made->paragraphs, is_shared), v.shared) << v.name;
        EXPECT_EQ(outline_path(typed), outline_path(text(area(9), v.words))) << v.name;
        before = made;
    }
}

TEST(TextLayout, sets_vertical_text) {
    TextObject object = text(AreaFrame{{0, 0, 100, 100}}, {"a b", ""});
    object.paragraphs[1].runs[0].style.size = 20;
    object.vertical = true;
    auto outlines = text_outline_paths(object);
    ASSERT_EQ(outlines->cells.size(), 4u);
    EXPECT_EQ(outlines->cells[2].rect, (Rect{82.5, 22, 92.5, 33})) << "its column is inside the box";
    EXPECT_EQ(outlines->cells[3].rect, (Rect{52.5, 0, 72.5, 0}));
    EXPECT_NEAR(outlines->bounds->center().x, 87.5, 1);

    EXPECT_EQ(text_caret_rect(object, {0, 3}), (std::array{Point{82.5, 33}, Point{92.5, 33}}));
    EXPECT_EQ(text_position_at_point(object, {88, 28}), (TextPosition{0, 3}));
    EXPECT_EQ(text_position_at_point(object, {62, 50}), (TextPosition{1, 0}));
    EXPECT_EQ(text_range_rects(object, {0, 1}, {1, 0}).size(), 2u);
}

}  // namespace

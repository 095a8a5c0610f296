#include "document/text/text_edit.h"

#include <gtest/gtest.h>

namespace {

CharStyle sized(double size) { return {.family = "Inter", .size = size}; }

// "10:ab 20:c | 10:d": sizes and texts of runs, paragraphs divided by bars, each with its indent.
std::string written(const TextObject& text) {
    std::string all;
    for (const Paragraph& paragraph : text.paragraphs) {
        if (!all.empty()) all += " | ";
        all += "(" + std::to_string(static_cast<int>(paragraph.style.indent_left)) + ")";
        for (const TextRun& run : paragraph.runs)
            all += " " + std::to_string(static_cast<int>(run.style.size)) + ":" + run.text;
    }
    return all;
}

// Three paragraphs, "ab" + "cé", nothing, and "f": the plain text is "abcé\n\nf".
TextObject sample() {
    return {.paragraphs = {
                {{.indent_left = 1}, {{"ab", sized(10)}, {"cé", sized(20)}}},
                {{.indent_left = 2}, {{"", sized(30)}}},
                {{.indent_left = 3}, {{"f", sized(40)}}},
            }};
}

TEST(TextEdit, replaces_ranges) {
    const struct {
        const char* name;
        std::size_t a, b;
        const char* words;
        const char* expected;
        std::size_t behind;
    } cases[] = {
        {"typing takes the style before it", 2, 2, "x", "(1) 10:abx 20:cé | (2) 30: | (3) 40:f", 3},
        {"or the first one's", 0, 0, "x", "(1) 10:xab 20:cé | (2) 30: | (3) 40:f", 1},
        {"typing over letters takes theirs", 2, 5, "x", "(1) 10:ab 20:x | (2) 30: | (3) 40:f", 3},
        {"an empty paragraph has a style too", 6, 6, "x", "(1) 10:ab 20:cé | (2) 30:x | (3) 40:f", 7},
        {"ends in any order, and never inside a character", 4, 1, "", "(1) 10:a 20:é | (2) 30: | (3) 40:f", 1},
        {"a split keeps the paragraph's style and all others", 1, 1, "\n",
         "(1) 10:a | (1) 10:b 20:cé | (2) 30: | (3) 40:f", 2},
        {"joined paragraphs take the first one's", 5, 6, "", "(1) 10:ab 20:cé | (3) 40:f", 5},
        {"no text left", 0, 99, "", "(1) 10:", 0},
        {"several lines", 3, 6, "x\ny", "(1) 10:ab 20:cx | (1) 20:y | (3) 40:f", 6},
    };
    for (const auto& c : cases) {
        TextObject text = sample();
        EXPECT_EQ(replace_range(text, c.a, c.b, c.words), c.behind) << c.name;
        EXPECT_EQ(written(text), c.expected) << c.name;
    }
    TextObject nothing;
    EXPECT_EQ(replace_range(nothing, 3, 0, "a"), 1u);
    EXPECT_EQ(plain_text(nothing), "a");
}

TEST(TextEdit, letters_behind_a_stretched_space_are_as_wide_as_others) {
    CharStyle wide = sized(10);
    wide.horizontal_scale = 2;
    TextObject text{.paragraphs = {{{}, {{"a", sized(10)}, {" ", wide}}}}};
    replace_range(text, 2, 2, "b");
    EXPECT_EQ(text.paragraphs[0].runs.back(), (TextRun{"b", sized(10)}));
}

TEST(TextEdit, copies_numbers_as_they_are_read) {
    const auto run = [](const char* words, BaselinePosition position) {
        return TextRun{words, {.position = position}};
    };
    using enum BaselinePosition;
    const TextObject text{
        .paragraphs = {{.runs = {run("10", normal), run("−5 ", superscript), run("mol", normal)}},
                       {.runs = {run("H", normal), run("2", subscript), run("O, x", normal), run("max", subscript)}}}};
    EXPECT_EQ(copied_text(text), "10⁻⁵ mol\nH₂O, xmax");
    EXPECT_EQ(copied_text(text, 1, 5), "0⁻");
    EXPECT_EQ(copied_text(text, 5, 6), "5") << "may take the place of another exponent";
}

TEST(TextEdit, changes_styles_of_characters) {
    auto enlarge = [](CharStyle& style) { style.size = 20; };
    TextObject text = sample();
    edit_runs_in_range(text, 1, 6, enlarge);
    EXPECT_EQ(written(text), "(1) 10:a 20:bcé | (2) 30: | (3) 40:f");
    edit_runs_in_range(text, 1, 8, enlarge);
    EXPECT_EQ(written(text), "(1) 10:a 20:bcé | (2) 20: | (3) 20:f");
    edit_runs_in_range(text, 1, 1, enlarge);
    EXPECT_EQ(written(text), "(1) 10:a 20:bcé | (2) 20: | (3) 20:f");

    text = {.paragraphs = {{{}, {{"a", sized(10)}}}, {{}, {{"", sized(10)}}}}};
    edit_runs_in_range(text, 0, 2, enlarge);
    EXPECT_EQ(written(text), "(0) 20:a | (0) 20:") << "also the one that all ends with";
}

TEST(TextEdit, exponents_keep_their_share_of_a_new_size) {
    const auto run = [](const char* words, double size, double raised) {
        return TextRun{words, {.size = size, .baseline_shift = raised}};
    };
    const struct {
        const char* name;
        std::vector<TextRun> runs;
        std::size_t start;
        std::vector<TextRun> expected;
    } cases[] = {
        {"raised and lowered ones",
         {run("s", 12, 0), run("−1", 9, 6), run(", CO", 12, 0), run("2", 9, -3)},
         0,
         {run("s", 24, 0), run("−1", 18, 12), run(", CO", 24, 0), run("2", 18, -6)}},
        {"one that its text begins with", {run("14", 6, 4), run("C", 12, 0)}, 0, {run("14", 12, 8), run("C", 24, 0)}},
        {"words beside a large sign are none",
         {run("Romeo ", 12, 0), run("&", 20, -4), run(" Julia", 12, 0)},
         0,
         {run("Romeo ", 24, 0), run("&", 24, -4), run(" Julia", 24, 0)}},
        {"one alone gets the size itself", {run("10", 12, 0), run("3", 9, 6)}, 2, {run("10", 12, 0), run("3", 24, 6)}},
        {"one with letters of its line",
         {run("120 m", 12, 0), run("2", 9, 6)},
         4,
         {run("120 ", 12, 0), run("m", 24, 0), run("2", 18, 12)}},
        {"small letters on the line are none",
         {run("BIG ", 40, 0), run("small ", 12, 0.1), run("10", 12, 0), run("3", 9, 6)},
         0,
         {run("BIG ", 24, 0), run("small ", 24, 0.1), run("10", 24, 0), run("3", 18, 12)}},
    };
    for (const auto& c : cases) {
        TextObject text{.paragraphs = {{.runs = c.runs}}};
        edit_runs_in_range(text, c.start, 99, [](CharStyle& style) { style.size = 24; });
        EXPECT_EQ(text.paragraphs[0].runs, c.expected) << c.name;
    }
}

}  // namespace

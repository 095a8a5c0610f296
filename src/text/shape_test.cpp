#include "text/shape.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// Each run as its text, font, script and level.
std::string runs_of(const ShapedParagraph& paragraph) {
    std::string runs;
    for (const ShapedRun& run : paragraph.runs) {
        std::string script;
        for (int shift = 24; shift >= 0; shift -= 8) script += static_cast<char>(run.params.script >> shift);
        runs += fmt::format("{}[{}|{}|{}|{}]", runs.empty() ? "" : " ",
                            paragraph.text.substr(run.start, run.end - run.start), run.font->family, script, run.level);
    }
    return runs;
}

TEST(Itemize, cuts_text_by_font_script_and_direction) {
    const struct {
        const char *text, *runs;
    } cases[] = {
        {"", "[|Inter|Latn|0]"},
        {"Two words", "[Two words|Inter|Latn|0]"},
        {"שלום עולם", "[שלום|Noto Sans Hebrew|Hebr|1] [ |Inter|Latn|1] [עולם|Noto Sans Hebrew|Hebr|1]"},
        {"a مرحبا", "[a |Inter|Latn|0] [مرحبا|Noto Sans Arabic|Arab|1]"},
        {"दुनिया।", "[दुनिया|Noto Sans Devanagari|Deva|0] [।|Noto Sans Devanagari|Latn|0]"},
        {"สวัสดี", "[สวัสดี|Noto Sans Thai|Thai|0]"},
        {"「漢です」",
         "[「|Noto Sans CJK JP|Latn|0] [漢|Noto Sans CJK JP|Hani|0] [です|Noto Sans CJK JP|Hira|0] "
         "[」|Noto Sans CJK JP|Latn|0]"},
        {"汉", "[汉|Noto Sans CJK SC|Hani|0]"},
        {"❤", "[❤|Inter|Latn|0]"},
        {"❤\ufe0f1\ufe0f\u20e3👍🏽", "[❤\ufe0f1\ufe0f\u20e3👍🏽|Symbola|Latn|0]"},
        {"a\xed\xa0\x80z\xff", "[a|Inter|Latn|0] [\ufffd|Noto Sans|Latn|0] [z?|Inter|Latn|0]"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(runs_of(itemize_paragraph(text_layout_context(), StyledText(c.text, {.font = {"Inter"}}))), c.runs);
}

TEST(Itemize, gives_marks_the_weight_of_their_own_style) {
    StyledText text("漢", {.font = {"Inter"}});
    text.push("」漢", {.font = {"Inter", 700}});
    ShapedParagraph paragraph = itemize_paragraph(text_layout_context(), text);
    ASSERT_EQ(paragraph.runs.size(), 3u);
    EXPECT_NE(paragraph.runs[0].font, paragraph.runs[1].font);
    EXPECT_EQ(paragraph.runs[1].font, paragraph.runs[2].font);
}

ShapedParagraph shaped(std::string_view text, RunStyle style) {
    return itemize_paragraph(text_layout_context(), StyledText(text, std::move(style)));
}

TEST(Itemize, finds_a_font_that_has_the_bar_over_a_letter) {
    const ShapedParagraph mean = shaped("x\u0304=e\u0301e\u0302\u0301", {.font = {"Liberation Sans"}});
    ASSERT_EQ(mean.runs.size(), 3u);
    EXPECT_TRUE(mean.runs[0].font->has_glyph(0x304));
    EXPECT_EQ(mean.runs[1].font->family, "Liberation Sans") << "where one sign shows both";
    EXPECT_TRUE(mean.runs[2].font->has_glyph(0x301)) << "of two accents";
}

TEST(Shape, leaves_out_skin_tones_that_the_font_has_no_emoji_for) {
    const std::vector<ShapedGlyph> glyphs = shaped("👍🏽", {.font = {"Symbola"}}).runs.at(0).glyphs;
    ASSERT_EQ(glyphs.size(), 2u);
    EXPECT_NE(glyphs[0].glyph, no_glyph);
    EXPECT_EQ(glyphs[1].glyph, no_glyph);
    EXPECT_EQ(glyphs[1].advance, 0);
}

TEST(Shape, follows_the_style) {
    const RunStyle plain{.font = {"Liberation Sans"}, .size = 10};
    ShapedRun normal = shaped("Ab", plain).runs.at(0);
    auto run = [&](auto change) {
        RunStyle style = plain;
        change(style);
        return shaped("Ab", style).runs.at(0);
    };

    ShapedRun spaced = run([](RunStyle& s) { s.tracking = 100, s.horizontal_scale = 1.5f; });
    EXPECT_NEAR(spaced.glyphs[0].advance, normal.glyphs[0].advance * 1.5 + 1.5, 1e-4);

    EXPECT_EQ(shaped("fi", {.font = {"Noto Sans"}}).runs.at(0).glyphs.size(), 1u);
    EXPECT_EQ(shaped("fi", {.font = {"Noto Sans"}, .tracking = 100}).runs.at(0).glyphs.size(), 2u);
    EXPECT_EQ(shaped("سلام", {.tracking = 100}).width(), shaped("سلام", {}).width());
    EXPECT_NEAR(shaped("กิก", {.size = 10, .tracking = 100}).width(), shaped("กิก", {.size = 10}).width() + 2, 1e-4)
        << "behind letters with accents, too";

    ShapedRun taller = run([](RunStyle& s) { s.vertical_scale = 2; });
    EXPECT_EQ(taller.font_size, 20);
    EXPECT_NEAR(taller.glyphs[0].advance, normal.glyphs[0].advance, 1e-4);

    ShapedRun raised = run([](RunStyle& s) { s.position = BaselinePosition::superscript, s.baseline_shift = 1; });
    const FontMetrics& metrics = normal.font->metrics;
    EXPECT_FLOAT_EQ(raised.font_size, 10 * metrics.superscript.size);
    EXPECT_FLOAT_EQ(raised.baseline_offset, -1 - 10 * metrics.superscript.offset);

    EXPECT_EQ(run([](RunStyle& s) { s.size = 0; }).font_size, 0.1f);
    EXPECT_EQ(run([](RunStyle& s) { s.size = NAN; }).font_size, 12);

    // Capitals keep the offsets of the letters that they come from.
    RunStyle capitals = plain;
    capitals.caps = CapsStyle::all_caps;
    ShapedParagraph street = shaped("aß", capitals);
    ASSERT_EQ(street.runs.at(0).glyphs.size(), 3u);
    EXPECT_EQ(street.runs[0].glyphs[2].source_offset, 1u);
    EXPECT_EQ(street.runs[0].glyphs[2].glyph, street.runs[0].font->glyph('S'));
    const struct {
        const char* text;
        std::size_t letter;
        char32_t capital;
    } greek[] = {{"μή", 1, U'Η'}, {"τσάι", 3, U'Ϊ'}, {"ή", 0, U'Ή'}};  // which lose most of their accents
    for (const auto& c : greek) {
        const ShapedParagraph words = shaped(c.text, capitals);
        EXPECT_EQ(words.runs.at(0).glyphs.at(c.letter).glyph, words.runs[0].font->glyph(c.capital)) << c.text;
    }
    capitals.tracking = 100;
    EXPECT_NEAR(shaped("aß", capitals).width(), street.width() + 3, 1e-4) << "a gap behind each";
    capitals.tracking = 0;

    // A font without small capitals gets smaller ones for the small letters alone.
    capitals.caps = CapsStyle::small_caps;
    ShapedParagraph small = shaped("Abc", capitals);
    ASSERT_EQ(small.runs.size(), 2u);
    EXPECT_EQ(small.runs[0].font_size, 10);
    EXPECT_LT(small.runs[1].font_size, 8);

    RunStyle fixed = plain;
    fixed.fixed_advance = {20, 5};
    EXPECT_THAT(shaped("ab", fixed).caret_offsets, ElementsAre(0, 20, 40));
}

TEST(Shape, cuts_runs_for_lines) {
    // Letters that make one glyph are shaped again where a line ends between them.
    ShapedParagraph lam_alef = shaped("بلا", {.font = {"Inter"}});
    const ShapedRun& run = lam_alef.runs.at(0);
    ASSERT_EQ(run.glyphs.size(), 2u);
    EXPECT_EQ(run_glyphs_in_range(lam_alef, run, 2, 4).size(), 1u);
    EXPECT_EQ(run_glyphs_in_range(lam_alef, run, 4, 6).size(), 1u);
    EXPECT_EQ(run_glyphs_in_range(lam_alef, run, 0, 9), run.glyphs);
    EXPECT_TRUE(run_glyphs_in_range(lam_alef, run, 6, 9).empty());

    ShapedParagraph hebrew = shaped("שלום", {.font = {"Inter"}});
    std::vector<ShapedGlyph> part = run_glyphs_in_range(hebrew, hebrew.runs.at(0), 2, 6);
    ASSERT_EQ(part.size(), 2u);
    EXPECT_EQ(part[0].source_offset, 4u);
    EXPECT_EQ(part[1].source_offset, 2u);
}

TEST(Shape, kerns_letters_of_several_colors) {
    const struct { const char *first, *second; } cases[] = {{"A", "VA"}, {"Ta", "T"}, {"سلا", "م"}};
    for (const auto& c : cases) {
        const RunStyle style{.font = {"Liberation Sans"}, .size = 100};
        RunStyle colored = style;
        colored.source_run = 1;
        StyledText text(c.first, style);
        text.push(c.second, colored);
        EXPECT_NEAR(itemize_paragraph(text_layout_context(), text).width(), shaped(text.text, style).width(), 1e-3)
            << text.text;
    }
}

TEST(Shape, takes_styles_in_any_order) {
    StyledText text;
    text.text = "aé";
    text.runs = {{{.size = 1}, 2}, {{.size = 2}, 1}, {{.size = 3}, 9}};
    std::vector<StyleRun> runs = normalize_style_runs(text);
    ASSERT_EQ(runs.size(), 1u);  // the first run's end lay inside é
    EXPECT_EQ(runs[0].end, 3u);
    EXPECT_EQ(runs[0].style.size, 1);
    EXPECT_EQ(normalize_style_runs({}).at(0).style.font.family, "Helvetica");
}

TEST(Style, reads_names_of_faces) {
    const struct {
        const char* face;
        FaceStyle style;
    } cases[] = {
        {"SemiBold Italic", {600, true}}, {"Bold Oblique", {700, true}}, {"", {400, false}},
        {"Book", {400, false}},           {"ExtraLight", {200, false}},  {"Light", {300, false}},
        {"Black Light", {900, false}},
    };
    for (const auto& c : cases) EXPECT_EQ(face_weight_and_style(c.face), c.style) << c.face;
}

}  // namespace

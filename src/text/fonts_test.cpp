/*
 * Checks through the functions of fonts.h which font answers a request, what outlines it gives and
 * how it copes with files that are cut, varied or damaged. The expected families are real ones, so
 * Inter, the Liberation fonts, Symbola, Nimbus Sans Narrow, Z003 and Noto Sans CJK JP must be
 * installed. The tests on files find a font through the context of the thread, write a changed
 * copy of its file to the temporary directory and open that.
 */
#include "text/fonts.h"

#include <gmock/gmock.h>
#include <hb-ot.h>

#include <fstream>

#include "geometry/path_bounds.h"
#include "text/characters.h"
#include "text/shape.h"

namespace {

TEST(Fonts, answer_requests) {
    const struct {
        const char* name;
        FontKey key;
        const char* family;
        // Expects thickening done by us, not a bold look: Liberation Sans at 700 leaves it false,
        // since a real bold face answers.
        bool bold = false;
        bool slanted = false;
    } cases[] = {
        {"a family by its name", {"Inter"}, "Inter"},
        {"whatever its letter case", {"inter"}, "Inter"},
        {"a missing family", {"No Such Family"}, "Liberation Sans"},
        {"no family", {""}, "Liberation Sans"},
        {"a kind of family", {"monospace"}, "Liberation Mono"},
        {"and one with a capital", {"Serif"}, "Liberation Serif"},
        {"a family with a twin of the same widths", {"Times New Roman"}, "Liberation Serif"},
        {"a family that is also there in a format of old", {"Nimbus Sans Narrow"}, "Nimbus Sans Narrow"},
        {"a weight out of range", {"Inter", 0}, "Inter"},
        {"a bold face where there is one", {"Liberation Sans", 700}, "Liberation Sans"},
        {"bold and slant of our own where there is none", {"Symbola", 700, 100, true}, "Symbola", true, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Font font = text_layout_context().font_for(c.key);
        ASSERT_TRUE(font);
        EXPECT_EQ(font->family, c.family);
        EXPECT_EQ(font->source.bold, c.bold);
        EXPECT_EQ(font->source.slant > 0, c.slanted);
        EXPECT_EQ(text_layout_context().font_for(c.key), font) << "asked twice";
        // A new context has no memory yet, as that of another thread would. Shared pointers are
        // compared, so an equal font is not enough: it must be the same instance.
        EXPECT_EQ(TextLayoutContext().font_for(c.key), font) << "asked by another thread";
    }
    EXPECT_NE(text_layout_context().font_for({"Inter"}), text_layout_context().font_for({"Inter", 700}));
}

TEST(Fonts, are_known_by_their_families) {
    const std::pair<const char*, bool> cases[] = {
        {"Inter", true}, {"Times New Roman", true}, {"sans-serif", true}, {"No Such Family", false}};
    for (const auto& [family, is_there] : cases) EXPECT_EQ(has_font_family(family), is_there) << family;
}

// Control points count too, so a curve may come out wider than it is drawn. An empty outline gives
// -2e9; rule that out first.
double width_of(const Path& outline) {
    double left = 1e9, right = -1e9;
    for (const PathElement& element : outline)
        for (int i = 0; i < point_count(element.verb); ++i)
            left = std::min(left, element.points[i].x), right = std::max(right, element.points[i].x);
    return right - left;
}

TEST(Fonts, give_a_letter_of_several_parts_one_outline) {
    const Font font = text_layout_context().font_for({"Liberation Sans"});
    // Each move starts a contour. Neither letter encloses a space, which would add a contour of
    // its own, so one means that letter and mark were merged.
    for (const char32_t letter : {U'Ç', U'Ę'})  // one overlaps, the other one only touches
        EXPECT_EQ(std::ranges::count(font->outline(font->glyph(letter)), Verb::move, &PathElement::verb), 1);
}

// Else overlapping letters would cut holes into each other.
TEST(Fonts, run_the_same_way_round) {
    for (const char* family : {"Liberation Sans", "Z003"})
        for (const std::uint16_t weight : {400, 700}) {
            const Font font = text_layout_context().font_for({family, weight});
            // The inner contour of an 'a' runs against the outer one and takes its area off, but
            // the outer one is larger and decides the sign.
            for (const char32_t letter : {U'a', U't', U'M'})
                EXPECT_GT(signed_area(font->outline(font->glyph(letter))), 0) << family << ", " << weight;
        }
}

TEST(Fonts, have_outlines) {
    Font plain = text_layout_context().font_for({"Symbola"}), bold = text_layout_context().font_for({"Symbola", 700});
    const Path& l = plain->outline(plain->glyph('l'));
    ASSERT_FALSE(l.empty());
    // Compares addresses, not shapes: a second request must not draw the glyph anew, as callers
    // may hold the first reference.
    EXPECT_EQ(&l, &plain->outline(plain->glyph('l')));
    // Synthetic bold adds a 24th of an em. At 1000 units per em that is 41.7, so anything from
    // 36.7 to 46.7 passes.
    EXPECT_NEAR(width_of(bold->outline(bold->glyph('l'))) - width_of(l), plain->metrics.units_per_em / 24, 5);
    EXPECT_TRUE(plain->outline(no_glyph).empty());
    EXPECT_TRUE(plain->outline(plain->glyph(' ')).empty());
}

TEST(Fonts, outlive_their_files) {
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "cut.ttf";
    const Font whole = text_layout_context().font_for({"Liberation Sans"});
    copy_file(whole->source.file, file, std::filesystem::copy_options::overwrite_existing);
    const Font cut = open_font({.file = file}, "Cut");
    ASSERT_TRUE(cut);
    // The file shrinks after opening but before any outline is asked for. As outlines are made on
    // demand, the instance must hold the font's data itself.
    resize_file(file, 100);
    for (char32_t c = '!'; c <= '~'; ++c) EXPECT_EQ(cut->outline(cut->glyph(c)), whole->outline(whole->glyph(c)));
}

// Writes a copy of a font with axes for its optical size and its slant.
void write_variable_font(const std::string& from, const std::string& to) {
    using namespace std::string_literals;
    hb_blob_t* file = hb_blob_create_from_file(from.c_str());
    hb_face_t *face = hb_face_create(file, 0), *copy = hb_face_builder_create();
    auto add = [&](hb_tag_t tag, hb_blob_t* table) {
        hb_face_builder_add_table(copy, tag, table);
        hb_blob_destroy(table);
    };
    auto add_bytes = [&](hb_tag_t tag, const std::string& bytes) {
        // The bytes are duplicated because the string may be a temporary that is gone before the
        // face is written out.
        add(tag, hb_blob_create(bytes.data(), bytes.size(), HB_MEMORY_MODE_DUPLICATE, nullptr, nullptr));
    };
    hb_tag_t tags[64];
    unsigned count = std::size(tags);
    hb_face_get_table_tags(face, 0, &count, tags);
    for (unsigned i = 0; i < count; ++i) add(tags[i], hb_face_reference_table(face, tags[i]));
    // The s suffix keeps the zero bytes. As a plain C string the table would end at its first
    // byte.
    add_bytes(font_tag("fvar"),
              "\0\1\0\0\0\x10\0\2\0\2\0\x14\0\0\0\x0c"
              "opsz\0\x08\0\0\0\x0e\0\0\0\x90\0\0\0\0\1\0"
              "slnt\xff\xf6\0\0\0\0\0\0\0\0\0\0\0\0\1\0"s);
    unsigned glyphs = hb_face_get_glyph_count(face);
    std::string changes = "\0\1\0\0\0\2\0\0\0\0\0\x14"s;  // none for any glyph
    changes += {static_cast<char>(glyphs >> 8), static_cast<char>(glyphs)};
    // One offset of two bytes per glyph, and one more for the end of the last. As all are equal,
    // each glyph has an empty entry.
    add_bytes(font_tag("gvar"), changes + "\0\0\0\0\0\x14"s + std::string(2 * (glyphs + 1), '\0'));

    hb_blob_t* made = hb_face_reference_blob(copy);
    std::ofstream(to, std::ios::binary).write(hb_blob_get_data(made, nullptr), hb_blob_get_length(made));
    hb_blob_destroy(made), hb_face_destroy(copy), hb_face_destroy(face), hb_blob_destroy(file);
}

TEST(Fonts, vary_as_asked) {
    std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "variable_fonts";
    std::filesystem::create_directories(folder);
    write_variable_font(text_layout_context().font_for({"Liberation Sans"})->source.file, folder / "variable.ttf");
    auto axes_of = [](const Font& font) {
        unsigned count = 0;
        const int* values = hb_font_get_var_coords_normalized(font->shaper, &count);
        return std::vector<int>(values, values + count);
    };

    Font usual = TextLayoutContext(fonts_in_folder(folder)).font_for({"Liberation Sans"});
    ASSERT_TRUE(usual);
    EXPECT_THAT(axes_of(usual), testing::Each(0)) << "text of 12 points is nothing special";
    Font leaning = open_font({.file = folder / "variable.ttf", .slant = 0.2f}, "Leaning");
    ASSERT_TRUE(leaning);
    // Normalized values are fixed-point numbers with 0x4000 for 1. The slant moves the second axis
    // to -1, its lower end, and leaves the first at its default.
    EXPECT_THAT(axes_of(leaning), testing::ElementsAre(0, -0x4000));
    EXPECT_EQ(hb_font_get_synthetic_slant(leaning->shaper), 0) << "it leans once";
    std::filesystem::remove_all(folder);
}

TEST(Fonts, are_listed_by_family) {
    std::vector<std::string> families = font_family_names();
    EXPECT_THAT(families, testing::IsSupersetOf({"Inter", "Inter Black", "Liberation Sans", "Noto Sans CJK JP"}));
    EXPECT_TRUE(std::ranges::is_sorted(families, {}, [](const std::string& name) { return lower_case(name); }));
}

TEST(Fonts, may_be_damaged_or_missing) {
    std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "damaged_fonts";
    std::filesystem::create_directories(folder);
    copy_file(text_layout_context().font_for({"Inter"})->source.file, folder / "packed for websites.woff2",
              std::filesystem::copy_options::overwrite_existing);
    EXPECT_FALSE(TextLayoutContext(fonts_in_folder(folder)).font_for({"Inter"}));

    // Cut or overwritten anywhere, a font may lose glyphs, but reading it is safe.
    std::ifstream file(text_layout_context().font_for({"Liberation Sans"})->source.file, std::ios::binary);
    std::string whole{std::istreambuf_iterator(file), {}};
    for (std::size_t i = 0; i < 40; ++i) {
        std::string bytes = whole;
        // Higher copies start later and are hit more often: copy 0 loses only its first byte, copy
        // 39 one byte in about every fortieth of the file.
        for (std::size_t at = i * 97; at < bytes.size(); at += 1 + bytes.size() / (i + 1))
            bytes[at] = static_cast<char>(at);
        // Copy 0 becomes empty, copy 4 keeps a tenth, copy 36 nine tenths.
        if (i % 4 == 0) bytes.resize(bytes.size() * i / 40);
        std::string name = folder / ("font" + std::to_string(i) + ".ttf");
        std::ofstream(name, std::ios::binary) << bytes;
        // Opening may fail, and nothing is asserted about the glyphs: the test passes if shaping
        // and drawing get through.
        if (Font font = open_font({.file = name}, "Damaged"))
            for (const ShapedGlyph& glyph : shape_text("AVoid “fi”", 0, 14, *font, {}, 0)) font->outline(glyph.glyph);
    }
    std::filesystem::remove_all(folder);
    EXPECT_FALSE(open_font({.file = folder / "gone.ttf"}, "Gone"));
}

}  // namespace

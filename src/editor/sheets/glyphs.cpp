// Characters that keyboards lack, for the text that is being typed.
#include <fmt/format.h>

#include "base/utf8.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/canvas/text_edit.h"
#include "editor/commands/text.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "gui/kit/controls.h"
#include "gui/kit/theme.h"
#include "gui/window/list.h"
#include "text/characters.h"
#include "text/fonts.h"
#include "ui/colors.h"
#include "ui/looks.h"
#include "ui/toast.h"
#include "ui/type_scale.h"

using namespace gui;

namespace {

constexpr double cell_size = 36;

enum class GlyphSet : std::uint8_t { symbols, maths, punctuation, font };

constexpr std::u32string_view symbols = U"←↑→↓↔↕↖↗↘↙⇐⇒⇔➔➜✓✔✗✘★☆✦✧♥♡♦♣♠●○◆◇■□▲△▼▽►◄☐☑☒☀☁☂☎✉✂✎✏⌘⌥⇧⏎⌫©®™℗§¶†‡※♪♫☺☹";
constexpr std::u32string_view maths =
    U"€£¥¢$₽₹₩₪₺₴₿¤±×÷−∓≈≠≡≤≥∞∑∏√∛∫∂∆∇"
    U"∈∉∩∪⊂⊃⊆⊇∧∨¬∀∃∅°′″‰‱µπΩ½⅓⅔¼¾⅛⅜⅝⅞¹²³⁴⁰ⁿ₀₁₂₃";
constexpr std::u32string_view punctuation = U"–—‒―‐‑…·•‣⁃‹›«»„“”‚‘’'\"¡¿‽⁇⁈⁉¦|‖/⁄\\_‾~^¨´`¸˘˙˚˛˜˝";

std::u32string characters_of(const FontInstance& font) {
    constexpr std::size_t most = 1200;
    constexpr struct {
        char32_t first, last;
    } blocks[] = {{0x20, 0x7e},     {0xa0, 0x24f},    {0x370, 0x4ff},   {0x2000, 0x206f}, {0x20a0, 0x20cf},
                  {0x2100, 0x23ff}, {0x2460, 0x24ff}, {0x2500, 0x257f}, {0x25a0, 0x27bf}, {0xfb00, 0xfb06}};
    std::u32string found;
    for (const auto& [first, last] : blocks)
        for (char32_t each = first; each <= last && found.size() < most; ++each)
            if (!is_white_space(each) && font.has_glyph(each)) found += each;
    for (char32_t icon = 0xe000; icon != 0xf900; ++icon)  // all that icon fonts have
        if (font.has_glyph(icon)) found += icon;
    return found;
}

void type_character(Editor& editor, char32_t character) {
    std::string text;
    append_utf8(text, character);
    if (TextEdit* typing = editor.text_edit.get(); typing && typing->object()) typing->type(text);
}

struct GlyphSheet final : Sheet {
    explicit GlyphSheet(const CharStyle& style) : Sheet(tr("Special characters")), family(style.family) {
        const auto [weight, italic] = face_weight_and_style(style.face);
        if (const Font font = text_layout_context().font_for({family, weight, 100, italic}))
            in_font = characters_of(*font);
    }

    El body(Window&) override {
        constexpr std::size_t columns = 13;
        const std::u32string_view sets[] = {symbols, maths, punctuation, in_font};
        const std::u32string_view shown = sets[static_cast<std::size_t>(set)];
        const std::size_t rows = (shown.size() + columns - 1) / columns;
        const auto glyph_row = [this, shown](std::size_t index) {
            return row().each(
                shown.substr(index * columns, columns), [this](char32_t character) { return glyph_cell(character); });
        };
        constexpr double height = 7 * cell_size;  // whichever set is shown, so that the sheet stays as it is
        return col().gap(12).add(
            text_in(type::body, tr("Click a character to put it at the text cursor.")).color(theme().muted_foreground),
            Choices<GlyphSet>{
                .id = "glyph-set",
                .choices = {{tr("Arrows and symbols"), GlyphSet::symbols},
                            {tr("Money and maths"), GlyphSet::maths},
                            {tr("Punctuation"), GlyphSet::punctuation},
                            {tr("All in this font"), GlyphSet::font}},
                .value = set,
                .on_change = bind(&GlyphSheet::choose)},
            list(rows, cell_size, glyph_row, offset).id("glyph-grid").h(height));
    }
    El buttons() override {
        return button_row().add(Button{
            .id = "glyphs-done",
            .label = tr("Done"),
            .kind = ButtonKind::primary,
            .on_click = gui::bind(editor, close_sheet)});
    }

private:
    El glyph_cell(char32_t character) {
        std::string shown;
        append_utf8(shown, character);
        const El cell =
            row()
                .id(fmt::format("glyph-{:x}", std::uint32_t(character)))
                .size(cell_size)
                .center()
                .radius(4)
                .cursor(Cursor::hand)
                .hover(look().bg(colors().hover))
                .focus_ring(keyboard_ring())
                .role(Role::button, shown)
                .add(text(shown).font({.size = 18, .line = 24, .family = family}));
        return on_press(cell, gui::bind(editor, type_character, character));
    }
    void choose(GlyphSet chosen) {
        set = chosen;
        offset.set(0);
        notify();
    }

    const std::string family;
    std::u32string in_font;
    GlyphSet set = GlyphSet::symbols;
    State<double> offset;
};

void open_glyph_sheet(Editor& editor) {
    const TextEdit* typing = editor.text_edit.get();
    if (!typing || !typing->object())
        return show_toast(
            {.message = tr("Click into the text where the character should go, then choose Special Characters.")});
    const Node& text = *find_node(editor.shown()->drawing, typing->text)->node;
    open_sheet(editor, make<GlyphSheet>(shown_text(editor, text).characters), 520);
}

}  // namespace

std::span<const Action> glyph_sheet_actions() {
    static constexpr Action rows[] = {
        {"vector::SpecialCharacters",
         tr("Special Characters…"),
         {},
         {"Glyphs, Symbols, Insert Special Character"},
         runs<open_glyph_sheet>,
         has_document},
    };
    return rows;
}

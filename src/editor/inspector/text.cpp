#include "editor/inspector/text.h"

#include <cmath>

#include "document/commands/fades.h"
#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "document/tree.h"
#include "editor/actions.h"
#include "editor/commands/text.h"
#include "editor/controls/font_menu.h"
#include "editor/controls/rows.h"
#include "editor/edit.h"
#include "editor/inspector/text_styles.h"
#include "editor/labels.h"
#include "geometry/measured_path.h"
#include "gui/kit/controls.h"
#include "gui/kit/menu.h"
#include "gui/kit/number_field.h"
#include "text/characters.h"
#include "ui/colors.h"

using namespace gui;

namespace {

// A number of a style or a frame, in its own row of the tables below.
template <class Owner>
struct Field {
    const char* id;
    Tr label;
    double (*get)(const Owner&);
    void (*set)(Owner&, double typed);
    const char* unit = "pt";
    int decimals = 2;
    Tr tip{}, detail{};
};

constexpr Field<CharStyle> letters[] = {
    {"text-size", tr("Size"), [](const CharStyle& style) { return style.size; },
     [](CharStyle& style, double typed) { style.size = std::clamp(typed, 0.5, 5000.0); }, "pt", 2, tr("Font size")},
    {"text-leading", tr("Lines", "of text"),
     [](const CharStyle& style) { return style.leading.value_or(1.2 * style.size); },
     [](CharStyle& style, double typed) { style.leading = std::clamp(typed, 0.0, 10000.0); }, "pt", 2,
     tr("Line spacing"), tr("Distance from one line of text to the next, in points. Also called: Leading.")},
    {"text-tracking", tr("Gaps"), [](const CharStyle& style) { return style.tracking; },
     [](CharStyle& style, double typed) { style.tracking = std::clamp(typed, -1000.0, 10000.0); }, "", 0,
     tr("Letter spacing"),
     tr("Space between all the letters, in thousandths of the type size. Also called: Tracking.")},
    {"text-baseline", tr("Raise"), [](const CharStyle& style) { return style.baseline_shift; },
     [](CharStyle& style, double typed) { style.baseline_shift = typed; }, "pt", 2, tr("Raise or lower")},
};

float factor(double percent) { return static_cast<float>(std::clamp(percent / 100, 0.01, 100.0)); }

constexpr Field<CharStyle> scales[] = {
    {"text-hscale", tr("Width"), [](const CharStyle& style) { return 100.0 * style.horizontal_scale; },
     [](CharStyle& style, double typed) { style.horizontal_scale = factor(typed); }, "%", 0},
    {"text-vscale", tr("Height"), [](const CharStyle& style) { return 100.0 * style.vertical_scale; },
     [](CharStyle& style, double typed) { style.vertical_scale = factor(typed); }, "%", 0},
};

constexpr Field<ParagraphStyle> indents[] = {
    {"para-indent-left", tr("Indent"), [](const ParagraphStyle& style) { return style.indent_left; },
     [](ParagraphStyle& style, double typed) { style.indent_left = typed; }},
    {"para-indent-right", tr("Right", "side of a text"), [](const ParagraphStyle& style) { return style.indent_right; },
     [](ParagraphStyle& style, double typed) { style.indent_right = typed; }},
};
constexpr Field<ParagraphStyle> spaces[] = {
    {"para-before", tr("Before", "a paragraph"), [](const ParagraphStyle& style) { return style.space_before; },
     [](ParagraphStyle& style, double typed) { style.space_before = std::max(typed, 0.0); }},
    {"para-after", tr("After", "a paragraph"), [](const ParagraphStyle& style) { return style.space_after; },
     [](ParagraphStyle& style, double typed) { style.space_after = std::max(typed, 0.0); }},
};
constexpr Field<ParagraphStyle> first_line{
    "para-indent-first", tr("First line"), [](const ParagraphStyle& style) { return style.indent_first; },
    [](ParagraphStyle& style, double typed) { style.indent_first = typed; }};

constexpr Field<AreaFrame> columns[] = {
    {"text-columns", tr("Columns"), [](const AreaFrame& frame) { return double(frame.columns); },
     [](AreaFrame& frame, double typed) {
         frame.columns = static_cast<std::uint32_t>(std::clamp(std::round(typed), 1.0, 20.0));
     },
     "", 0},
    {"text-gutter", tr("Gap", "between columns"), [](const AreaFrame& frame) { return frame.gutter; },
     [](AreaFrame& frame, double typed) { frame.gutter = std::clamp(typed, 0.0, 10000.0); }},
};

// People think of a place along the path, which is kept as a share of its length.
constexpr Field<OnPathFrame> path_start{
    "text-path-start",
    {},
    [](const OnPathFrame& frame) { return frame.start_offset * measure_path_segments(frame.path).length; },
    [](OnPathFrame& frame, double typed) {
        const double length = measure_path_segments(frame.path).length;
        frame.start_offset = length > 0 ? std::clamp(typed / length, 0.0, 1.0) : 0;
    }};

void change_each(Editor& editor, const Fn<void(CharStyle&, double scale)>& change) {
    edit(editor, tr("Text style"), [&](Edit& e) { restyle_characters(e, text_target(editor), change); });
}
void change_each(Editor& editor, const Fn<void(ParagraphStyle&, double scale)>& change) {
    edit(editor, tr("Paragraph"), [&](Edit& e) { restyle_paragraphs(e, text_target(editor), change); });
}
void change_each(Editor& editor, Text step, const Fn<void(TextObject&, double scale)>& change) {
    edit(editor, std::move(step), [&](Edit& e) {
        edit_nodes(e.drawing(), text_target(editor).texts, [&](Node& node, const Transform& world) {
            change_text(node, [&](TextObject& text) { change(text, text_scale(world)); });
        });
    });
}
template <class Frame>
void change_each(Editor& editor, const Fn<void(Frame&, double scale)>& change) {
    change_each(editor, tr("Paragraph"), [&](TextObject& text, double scale) {
        if (auto* frame = std::get_if<Frame>(&text.frame)) change(*frame, scale);
    });
}

// Lengths are shown and typed as long as they are on the page.
template <class Owner>
NumField number(Editor& editor, const Field<Owner>& field, const Owner& shown, double scale) {
    const bool is_length = std::string_view(field.unit) == "pt";
    const auto change = [=, set = field.set](Editor& editor, double typed) {
        change_each(editor, Fn<void(Owner&, double)>([=](Owner& owner, double scale) {
                        set(owner, is_length ? typed / scale : typed);
                    }));
    };
    return {
        .id = field.id,
        .value = field.get(shown) * (is_length ? scale : 1),
        .label = field.label,
        .unit = field.unit,
        .decimals = field.decimals,
        .on_change = on(editor, change),
        .tooltip = field.tip,
        .tooltip_detail = field.detail};
}
template <class Owner, std::size_t count>
El numbers(Editor& editor, const Field<Owner> (&fields)[count], const Owner& shown, double scale) {
    return grid(2).gap(8).each(fields, [&](const Field<Owner>& field) { return number(editor, field, shown, scale); });
}

// New texts get the size, too.
NumField letter_number(Editor& editor, const Field<CharStyle>& field, const CharStyle& shown, double scale) {
    NumField made = number(editor, field, shown, scale);
    if (&field == &letters[0])
        made.on_change = [keep = on(editor, keep_font_size), change = made.on_change](double typed, Window& window) {
            keep(typed, window);
            change(typed, window);
        };
    return made;
}

// One of a few values for a member of a style or frame: `Choices` side by side, or a `DropDown` for longer words.
template <template <class> class Control, class T, class Owner>
Control<T> choice(Editor& editor, const char* id, T Owner::*member, const Owner& shown,
                  std::vector<std::pair<Text, T>> choices) {
    const auto change = [member](Editor& editor, const T& chosen) {
        change_each(editor, Fn<void(Owner&, double)>([=](Owner& owner) { owner.*member = chosen; }));
    };
    return {.id = id, .choices = std::move(choices), .value = shown.*member, .on_change = on(editor, change)};
}

// Fonts name their faces as they like.
std::string plain_face(std::string_view face) {
    const std::string name = lower_case(face);
    return name.contains("bold") ? "Bold" : name.contains("italic") ? "Italic" : "";
}

enum class LetterLine : std::uint8_t { none, under, through };

void set_letter_line(Editor& editor, LetterLine line) {
    change_each(editor, [=](CharStyle& style) {
        style.underline = line == LetterLine::under;
        style.strikethrough = line == LetterLine::through;
    });
}
void set_face(Editor& editor, const std::string& face) {
    change_each(editor, [=](CharStyle& style) { style.face = face; });
}
void set_vertical(Editor& editor, bool vertical) {
    change_each(editor, tr("Direction"), [=](TextObject& text) { text.vertical = vertical; });
}

void add_details(El section, Editor& editor, const TextObject& text, const ShownText& shown, double scale) {
    const CharStyle& characters = shown.characters;
    const LetterLine line =
        characters.underline ? LetterLine::under
        : characters.strikethrough
            ? LetterLine::through
            : LetterLine::none;
    section.add(
        labelled_row(
            tr("Direction"),
            Choices<bool>{.id = "text-direction",
                          .choices = {{tr("Across"), false}, {tr("Down", "of text"), true}},
                          .value = text.vertical,
                          .on_change = on(editor, set_vertical)}),
        wide_row(tr("Capitals"),
                 choice<DropDown>(editor, "text-caps", &CharStyle::caps, characters,
                                  {{tr("As typed"), CapsStyle::normal},
                                   {tr("ALL CAPS"), CapsStyle::all_caps},
                                   {tr("Small caps"), CapsStyle::small_caps}})),
        wide_row(tr("Position"),
                 choice<DropDown>(editor, "text-position", &CharStyle::position, characters,
                                  {{tr("Normal"), BaselinePosition::normal},
                                   {tr("Raised"), BaselinePosition::superscript},
                                   {tr("Lowered"), BaselinePosition::subscript}})),
        wide_row(
            tr("Lines", "at letters"),
            DropDown<LetterLine>{
                .id = "text-lines",
                .choices = {{tr("None", "lines"), LetterLine::none},
                            {tr("Under"), LetterLine::under},
                            {tr("Through"), LetterLine::through}},
                .value = line,
                .on_change = on(editor, set_letter_line)}),
        numbers(editor, scales, characters, scale), numbers(editor, indents, shown.lines, scale),
        number(editor, first_line, shown.lines, scale), numbers(editor, spaces, shown.lines, scale),
        labelled_row(tr("Hyphenate"), choice<Choices>(editor, "para-hyphenate", &ParagraphStyle::hyphenate, shown.lines,
                                                      {{tr("Off"), false}, {tr("On"), true}})));
}

void add_frame(El section, Editor& editor, const TextObject& text, double scale) {
    if (const auto* area = std::get_if<AreaFrame>(&text.frame)) section.add(numbers(editor, columns, *area, scale));
    if (const auto* along = std::get_if<OnPathFrame>(&text.frame))
        section.add(
            labelled_row(tr("Start at"), number(editor, path_start, *along, scale)),
            wide_row(tr("Side"), choice<DropDown>(editor, "text-path-side", &OnPathFrame::flip, *along,
                                                  {{tr("Above the line"), false}, {tr("Below the line"), true}})));
    if (const Text missing = missing_room(text); !missing.empty())
        section.add(
            row()
                .id("text-overflow")
                .gap(8)
                .add(icon("plus", 14).shrink(0).color(colors().warning), gui::text(missing).font(13, 18).fill()));
}

}  // namespace

El text_section(Editor& editor, const Inspected& inspected) {
    const TextObject& text = *inspected.as<TextObject>();
    const ShownText shown = shown_text(editor, *inspected.node);
    const double scale = text_scale(inspected.world);
    El section = panel_section(tr("Text"));
    section.add(
        text_style_row(editor, *inspected.node, shown),
        font_menu("text-font", shown.characters.family, on(editor, set_font_family)),
        Choices<std::string>{
            .id = "text-face",
            .choices = {{tr("Regular"), ""}, {tr("Bold"), "Bold"}, {tr("Italic"), "Italic"}},
            .value = plain_face(shown.characters.face),
            .on_change = on(editor, set_face)},
        grid(2).gap(8).each(
            letters,
            [&](const Field<CharStyle>& field) { return letter_number(editor, field, shown.characters, scale); }),
        choice<Choices>(
            editor, "text-align", &ParagraphStyle::align, shown.lines,
            {{tr("Left", "side of a text"), ParagraphAlign::left},
             {tr("Centre", "of a text"), ParagraphAlign::center},
             {tr("Right", "side of a text"), ParagraphAlign::right},
             {tr("Full", "both sides of a text"), ParagraphAlign::justify}}));
    if (inspected.advanced) add_details(section, editor, text, shown, scale);
    section.add(
        labelled_row(tr("Joined letters"), choice<Choices>(editor, "text-ligatures", &CharStyle::ligatures,
                                                           shown.characters, {{tr("Off"), false}, {tr("On"), true}}))
            .id("text-ligatures-tip")
            .tooltip(Tooltip{.title = tr("Joined letters"),
                             .detail = tr("Some letter pairs like fi and fl are drawn as one shape when the "
                                          "font has it. Pro term: ligatures.")}));
    add_frame(section, editor, text, scale);
    return section.add(row().add(Button{
        .id = "text-outlines",
        .label = tr("Turn Text into Shapes"),
        .action = action("vector::CreateOutlines"),
        .tooltip = tr("Turn Text into Shapes"),
        .tooltip_detail = tr("Letters become shapes you can edit, and the file no longer needs the "
                             "font. Also called: Create Outlines.")}));
}

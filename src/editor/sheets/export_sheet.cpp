/*
 * Gathers formats, size, file names and scope for an export and passes them to a chooser for one
 * file or for a folder. The sheet's members hold the whole choice: the controls write to them, and
 * the rows are built from them. Which rows show depends on the flags of the chosen format, while
 * room for the largest set is kept, so the buttons below stay put. apply writes no file itself but
 * defers the chooser with the choice it needs.
 */
#include "editor/sheets/export_sheet.h"

#include <algorithm>

#include "editor/actions.h"
#include "editor/commands/artboards.h"
#include "editor/content/checklist.h"
#include "editor/content/tasks.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "editor/files/export.h"
#include "editor/labels.h"
#include "editor/tool.h"
#include "formats/check.h"
#include "gui/kit/controls.h"
#include "gui/kit/dialog.h"
#include "gui/kit/input.h"
#include "gui/kit/theme.h"
#include "render/region.h"
#include "text/characters.h"
#include "ui/colors.h"

using namespace gui;

namespace {

// Besides being the default, this tells apply whether people have chosen names of their own.
constexpr std::string_view usual_names = "{file} {board}";
constexpr double sheet_width = 560, gap = 12, row_height = 28;

struct ExportSheet final : Sheet {
    ExportOptions options;
    // What people want, kept apart from options.editable so that it outlasts a visit to a format
    // without this check box. apply brings the two together.
    bool editable = true;
    std::vector<ExportKind> also;  // in the order in which they were ticked
    Entity<TextInput> file_names = make<TextInput>();
    ExportWarnings warnings;
    // Stays empty if the active artboard's index is past the end of the list; then no pixel size
    // is shown.
    std::optional<Rect> page;

    explicit ExportSheet(const OpenDocument& tab)
        : Sheet(tr("Export"), tr("Export")), warnings(count_export_warnings(tab.history.state().drawing)) {
        options.artboard = tab.history.active_artboard;
        const auto& pages = tab.history.state().drawing.artboards;
        if (options.artboard < pages.size()) page = upright(pages[options.artboard].rect);
        const Task* task = started_task(tab);
        // The background starts out clear unless the drawing was begun from a task that lies on
        // paper.
        options.transparent = !task || !task->on_paper;
        file_names->set_text(usual_names);
    }

    El body(Window&) override;
    bool apply(Editor& editor) override;

private:
    unsigned flags() const { return format_of(options.kind).flags; }
    // One matching flag is enough: has(has_clear | has_size) holds for a format with just one of
    // them.
    bool has(unsigned flag) const { return flags() & flag; }

    // Erasing first keeps a kind from being listed twice and puts one that is ticked again at the
    // end: SVG and PDF become PDF and SVG when SVG is switched off and on.
    void set_also(ExportKind kind, bool on) {
        std::erase(also, kind);
        if (on) also.push_back(kind);
        notify();
    }
    El choices(ElementId id, bool special);
    El also_row();
    El names_row();
    El format_choices();
    El check_box(ElementId id, Text label, bool& flag);
    El pixels() const;
    El remarks() const;
    El note(const Format& format) const;
    El warning_rows(unsigned flags) const;
};

// Labels show whole, on further rows where they have to.
El ExportSheet::choices(ElementId id, bool special) {
    SegmentedControl control{.id = std::move(id), .compact = true, .wrap = true};
    std::vector<ExportKind> kinds;
    for (const Format& format : formats()) {
        if (!format.kind || special != bool(format.flags & is_special)) continue;
        control.segments.push_back({.label = format.label});
        kinds.push_back(*format.kind);
    }
    // In the control that lacks the chosen kind, find returns the end, so the index is one past
    // the last segment and none is selected.
    control.selected = std::ranges::find(kinds, options.kind) - kinds.begin();
    // The list is copied into the function, which is called long after this method has returned.
    control.on_change = [choose = sets(options.kind), kinds](std::size_t chosen) { choose(kinds[chosen]); };
    return row().fill().add(std::move(control));
}

El ExportSheet::also_row() {
    El boxes = row().gap(10).wrap();
    for (const Format& format : formats()) {
        // The colons matter: here the plain name would mean the sheet's own list, not the flag.
        // The chosen format gets no box but stays in the list if it was ticked, so its tick is
        // back once another format is chosen.
        if (!(format.flags & ::also) || format.kind == options.kind) continue;
        const ExportKind kind = *format.kind;
        // The id comes from the English label, so it is the same in every language.
        boxes.add(CheckBox{
            .id = std::string("export-also-") + format.label.english,
            .label = format.label,
            .checked = std::ranges::count(also, kind) != 0,
            .on_change = bind(&ExportSheet::set_also, kind)});
    }
    return boxes;
}

El ExportSheet::names_row() {
    const Tooltip tip{
        .title = tr("File names"),
        .detail = tr("Words in braces are filled in: {file} the document, {board} the artboard, {n} its "
                     "number, {size} 1x, 2x and so on. With more than one format you pick a folder.")};
    return row()
        .id("export-names-tip")
        .fill()
        .tooltip(tip)
        .add(TextField{.input = file_names, .id = "export-names", .name = tr("File names")});
}

// The flag has to be a member of the sheet, as it is written to at a later click.
El ExportSheet::check_box(ElementId id, Text label, bool& flag) {
    return row()
        .h(row_height)
        .items(Center)
        .add(CheckBox{.id = std::move(id), .label = std::move(label), .checked = flag, .on_change = sets(flag)});
}

// How large the picture of the artboard becomes.
El ExportSheet::pixels() const {
    // A single size can only be told for one artboard. Other scopes, and formats without a size,
    // get an empty element.
    if (!has(has_size) || options.scope != ExportScope::artboard || !page) return {};
    const auto along = [&](double length) { return pixels_along(length, options.scale); };
    return text(format_size(along(page->width()), along(page->height()), LengthUnit::pixels))
        .id("export-pixels")
        .color(theme().muted_foreground);
}

// They have room for as many as any format offers: nothing below them moves when people choose another one.
El ExportSheet::format_choices() {
    // Two rows of 28 with a gap of 12 make 68. A format whose flags bring a third row needs a
    // larger number here, or the rows below would move.
    constexpr int most = 2;
    El all = col().gap(gap).min_h(most * row_height + (most - 1) * gap);
    if (has(has_size))
        all.add(labelled_row(
            tr("Size"),
            Choices<int>{.id = "export-scale",
                         .choices = {{"1×", 1}, {"2×", 2}, {"3×", 3}, {"4×", 4}},
                         .value = static_cast<int>(options.scale),
                         .on_change = sets(options.scale)}));
    // The check box and the pixel size share a row. Where there is no check box, an empty element
    // takes its place and the filler still pushes the size to the right.
    if (has(has_clear | has_size))
        all.add(
            row()
                .h(row_height)
                .items(Center)
                .add(has(has_clear) ? check_box("export-transparent", tr("Transparent background"), options.transparent)
                                    : El(),
                     row().fill(), pixels()));
    if (has(has_marks)) all.add(check_box("export-marks", tr("Cut marks at the corners"), options.marks));
    if (has(has_editable)) all.add(check_box("export-editable", tr("Keep it editable in this app"), editable));
    return all;
}

// Those of all formats lie on each other, and one is seen: the room is always that of the longest.
El ExportSheet::remarks() const {
    // Each column is as wide as the inside of the dialog, and a right margin of minus that width
    // makes it take up none in the row, so the next one starts at the same spot. The columns not
    // chosen are invisible rather than left out, as their heights must still count.
    constexpr double width = sheet_width - 2 * dialog_padding;
    El all = row().items(Start);
    for (const Format& format : formats())
        if (format.kind)
            all.add(col()
                        .gap(gap)
                        .w(width)
                        .shrink(0)
                        .margin({.right = -width})
                        .invisible(format.kind != options.kind)
                        .add(note(format), warning_rows(format.flags)));
    return all;
}

// What else people hand out with the file.
El ExportSheet::note(const Format& format) const {
    const bool is_choice = format.flags & has_editable;
    if (format.kind != ExportKind::ai && !is_choice) return {};
    const bool whole = options.scope == ExportScope::all_artboards && format.flags & one_file;
    const Text words =
        whole ? tr("The whole drawing goes into the file, hidden layers too, so it opens here fully editable.")
              : tr("Only what you export goes into the file, so it opens here fully editable.");
    constexpr double line = 16;
    // Two lines are kept for either text, and unticking the check box only hides the note, so
    // neither changes the height.
    return row()
        .min_h(2 * line)
        .items(Start)
        .invisible(is_choice && !editable)
        .add(text(words).font(12, line).fill().color(theme().muted_foreground));
}

// The flags are those of the format passed in, not of the chosen one, because remarks lays out the
// warnings of each format.
El ExportSheet::warning_rows(unsigned flags) const {
    El rows = col().gap(6);
    const std::vector<Text> all = warnings_for(warnings, flags);
    for (const Text& warning : all)
        rows.add(row().gap(8).add(
            icon("triangle-alert").size(16).color(colors().warning), text(warning).font(13, 18).fill()));
    return all.empty() ? El() : rows;
}

El ExportSheet::body(Window&) {
    return col().gap(gap).add(
        text(tr("Save a copy for sharing, printing or the web. Your drawing stays as it is."))
            .color(theme().muted_foreground),
        labelled_row(tr("Format"), choices("export-kind", false)),
        labelled_row(tr("More"), choices("export-icon", true)), labelled_row(tr("Also as"), also_row()),
        labelled_row(tr("File names"), names_row()),
        labelled_row(
            tr("What"),
            Choices<ExportScope>{
                .id = "export-scope",
                .choices = {{tr("This artboard"), ExportScope::artboard},
                            {tr("All artboards"), ExportScope::all_artboards},
                            {tr("Selection"), ExportScope::selection}},
                .value = options.scope,
                .on_change = sets(options.scope)}),
        format_choices(), remarks());
}

bool ExportSheet::apply(Editor& editor) {
    // Further formats follow the check box too, and where none shows, nobody could have switched it off.
    options.editable = has(has_editable) && editable ? Editable::yes : Editable::no;
    // The chosen format comes first and only once, even if it was ticked before it was chosen; the
    // others follow in the order of their ticks.
    std::vector<ExportKind> kinds{options.kind};
    std::ranges::copy_if(also, std::back_inserter(kinds), [&](ExportKind kind) { return kind != options.kind; });
    // Blank names count as the usual ones, and spaces around them make no difference. Names of
    // people's own lead to the folder chooser even with a single format.
    std::string names(trim_white_space(file_names->text()));
    if (names.empty()) names = usual_names;
    // The chooser opens once the sheet is gone.
    if (kinds.size() > 1 || names != usual_names)
        gui::defer(on(editor, prompt_folder_export, options, kinds, names));
    else
        gui::defer(on(editor, [options = options](Editor& editor) { prompt_export(editor, options); }));
    return true;
}

}  // namespace

void open_export_sheet(Editor& editor) {
    // Both calls come before the sheet is made, because its constructor counts the warnings and
    // copies the active artboard there and then.
    keep_begun(editor);
    turn_to_seen_artboard(editor);
    if (const OpenDocument* tab = editor.document()) open_sheet(editor, make<ExportSheet>(*tab), sheet_width);
}

std::span<const Action> export_sheet_actions() {
    static constexpr Action rows[] = {
        {"vector::Export", tr("Export"), window("ctrl-shift-e"), {"Export"}, runs<open_export_sheet>, has_document},
    };
    return rows;
}

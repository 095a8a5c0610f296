#include "editor/sheets/new_document.h"

#include "document/create.h"
#include "editor/actions.h"
#include "editor/commands/artboards.h"
#include "editor/content/page_sizes.h"
#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"
#include "editor/files/documents.h"
#include "editor/preferences.h"
#include "gui/kit/input.h"
#include "gui/kit/theme.h"
#include "text/characters.h"
#include "ui/looks.h"

using namespace gui;

namespace {

struct NewSheet final : Sheet {
    NewDocument wanted;
    Entity<TextInput> name = make<TextInput>(tr("Untitled"));

    NewSheet() : Sheet(tr("New Document…"), tr("Create")) { wanted.unit = preferences().units; }

    El body(Window&) override;
    bool apply(Editor& editor) override;

private:
    void choose(const PageSize& preset) {
        wanted.width = preset.width;
        wanted.height = preset.height;
        wanted.unit = preset.unit;
        notify();
    }
    El preset_card(const PageSize& preset, std::size_t index);
    NumField size_field(ElementId id, Text label, double& points) {
        NumField field = length_field(*this, std::move(id), points, {1, 1e6}, wanted.unit);
        field.label = std::move(label);
        return field;
    }
};

El NewSheet::preset_card(const PageSize& preset, std::size_t index) {
    const Theme& t = theme();
    const auto alike = [](double a, double b) { return std::abs(a - b) < 0.01; };
    const bool chosen = alike(preset.width, wanted.width) && alike(preset.height, wanted.height);
    const El card =
        col()
            .id({"new-preset", index})
            .pad(8)
            .radius(8)
            .border(1, chosen ? t.primary : t.border)
            .cursor(Cursor::hand)
            .hover(look().bg(t.foreground.alpha(0.04f)))
            .focus_ring(keyboard_ring())
            .role(Role::radio, preset.name, size_text(preset))
            .checked(chosen)
            .add(text(preset.name).font(13, 18, 500), text(size_text(preset)).font(12, 16).color(t.muted_foreground));
    return on_press(card, bind(&NewSheet::choose, preset));
}

El NewSheet::body(Window&) {
    constexpr double names = 110;
    return col().gap(12).add(
        labelled_row(tr("Name"), TextField{.input = name, .id = "new-name", .name = tr("Name")}, names),
        grid(4).gap(8).each(
            page_sizes(), [&](const PageSize& preset, std::size_t i) { return preset_card(preset, i); }),
        row().gap(8).add(
            size_field("new-w", tr("W", "width"), wanted.width), size_field("new-h", tr("H", "height"), wanted.height)),
        unit_row("new-units", wanted.unit, sets(wanted.unit), names),
        labelled_row(tr("Artboards"), count_field(*this, "new-boards", wanted.artboards, {1, 100}), names));
}

bool NewSheet::apply(Editor& editor) {
    std::string title(trim_white_space(name->text()));
    if (title.empty()) title = tr("Untitled").text();
    add_document(editor, DocumentTab(make_document(wanted), std::move(title)));
    return true;
}

}  // namespace

DocumentState make_document(const NewDocument& wanted) {
    DocumentState state = new_named_document(artboard_name(1), wanted.width, wanted.height, wanted.unit);
    std::vector<Artboard>& artboards = state.drawing.artboards;
    for (std::uint32_t number = 2; number <= wanted.artboards; ++number) {
        const double x = artboards.back().rect.x1 + between_artboards;
        artboards.push_back(
            {.name = artboard_name(number), .rect = {x, 0, x + wanted.width, wanted.height}, .background = {}});
    }
    return state;
}

void open_new_document_sheet(Editor& editor) { open_sheet(editor, make<NewSheet>(), 560); }

std::span<const Action> new_document_actions() {
    static constexpr Action rows[] = {
        {"vector::NewDocument", tr("New Document…"), window("ctrl-n"), {"New"}, runs<open_new_document_sheet>},
    };
    return rows;
}

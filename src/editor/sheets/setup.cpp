#include "editor/sheets/setup.h"

#include "editor/actions.h"
#include "editor/controls/number_field.h"
#include "editor/controls/rows.h"
#include "editor/controls/sheet.h"

using namespace gui;

namespace {

struct SetupSheet final : Sheet {
    DocumentSettings wanted;

    explicit SetupSheet(const DocumentSettings& settings)
        : Sheet(tr("Document Setup…"), tr("Apply")), wanted(settings) {}

    El body(Window&) override {
        NumField bleed = length("setup-bleed", wanted.bleed, {0, 1000}),
                 safe = length("setup-safe", wanted.safe, {0, 1000});
        bleed.tooltip = tr("Bleed");
        bleed.tooltip_detail =
            tr("How far colour and pictures should run past the edge so nothing white shows after cutting. Printers "
               "usually ask for 3 mm.");
        safe.tooltip = tr("Safe area");
        safe.tooltip_detail =
            tr("Keep text and logos inside this margin so cutting or app frames never clip them. Shown as a dashed "
               "line.");
        return col().gap(8).add(
            unit_row("setup-units", wanted.units, sets(wanted.units), wide_label),
            labelled_row(tr("Grid line every"), length("setup-grid", wanted.grid, {0.1, 100'000}), wide_label),
            labelled_row(
                tr("Steps between lines"), count_field(*this, "setup-sub", wanted.subdivisions, {1, 100}), wide_label),
            labelled_row(tr("Bleed"), std::move(bleed), wide_label),
            labelled_row(tr("Safe area"), std::move(safe), wide_label));
    }
    bool apply(Editor& editor) override {
        edit(editor, title, [this](Edit& e) {
            DocumentSettings& settings = e.state.settings.edit();
            settings.units = wanted.units;
            settings.grid = wanted.grid;
            settings.subdivisions = wanted.subdivisions;
            settings.bleed = wanted.bleed;
            settings.safe = wanted.safe;
        });
        return true;
    }

private:
    NumField length(const char* id, double& points, Limits limits) {
        return length_field(*this, id, points, limits, wanted.units);
    }
};

}  // namespace

void open_setup_sheet(Editor& editor) {
    open_sheet(editor, make<SetupSheet>(*editor.document()->history.state().settings), 460);
}

std::span<const Action> setup_sheet_actions() {
    static constexpr Action rows[] = {
        {"vector::DocumentSetup",
         tr("Document Setup…"),
         window("ctrl-alt-p"),
         {"Document Setup"},
         runs<open_setup_sheet>,
         has_document},
    };
    return rows;
}

#include "editor/inspector/color_ideas.h"

#include "editor/commands/colors.h"
#include "editor/controls/rows.h"
#include "editor/inspector/mixer.h"
#include "ui/hsb.h"
#include "ui/looks.h"

using namespace gui;

namespace {

struct Shift {
    double hue = 0, saturation = 0, brightness = 0;
};
struct Idea {
    Tr label;
    std::vector<Shift> shifts;
};

const std::vector<Idea>& ideas() {
    static const std::vector<Idea> all{
        {tr("Opposite"), {{}, {180}}},
        {tr("Neighbours"), {{-30}, {}, {30}}},
        {tr("Three around"), {{}, {120}, {240}}},
        {tr("Split opposite"), {{}, {150}, {210}}},
        {tr("Four around"), {{}, {90}, {180}, {270}}},
        {tr("Lighter and darker"), {{0, -30, 30}, {0, -15, 15}, {}, {0, 0, -15}, {0, 0, -30}}},
    };
    return all;
}

El idea_swatch(Editor& editor, const Color& color, std::size_t number) {
    const std::string code = color_code(color);
    return on_press(
        swatch({"guide", number}, color, 24)
            .role(Role::button, code)
            .focus_ring(keyboard_ring())
            .tooltip(Tip{code, tr("Click to fill the selection with it. Also called: Color Guide.")}),
        on(editor, paint_with, color));
}

}  // namespace

El color_ideas_section(Editor& editor, const Inspected& inspected) {
    const Color color = inspected.fill()->paint.sample_color();
    return panel_section(tr("Colour ideas")).add(col().gap(8).each(ideas(), [&](const Idea& idea, std::size_t group) {
        const El swatches = row().gap(6).each(idea.shifts, [&](const Shift& by, std::size_t i) {
            const bool same = by.hue == 0 && by.saturation == 0 && by.brightness == 0;
            return idea_swatch(
                editor, same ? color : shifted(color, by.hue, by.saturation, by.brightness), 8 * group + i);
        });
        return labelled_row(idea.label, swatches);
    }));
}

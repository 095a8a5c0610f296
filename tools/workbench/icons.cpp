#include <cmath>

#include "command.h"
#include "gui/paint/icon.h"
#include "gui/test/described.h"
#include "ui/appearance.h"
#include "ui/colors.h"
#include "ui/type_scale.h"

using namespace gui;

static Result<void> draw_icons(const Arguments& arguments) {
    const std::vector<std::string_view> names = icon_names();
    constexpr int columns = 6;
    constexpr double margin = 24, cell_height = 40;
    Stage stage(
        {1320, std::ceil(double(names.size()) / columns) * cell_height + 2 * margin}, arguments.option("--scale", 1));
    set_appearance(ColorScheme::light);
    stage.open<Described>([&] {
        return grid(columns)
            .bg(colors().background)
            .color(colors().text)
            .pad(margin)
            .each(names, [](std::string_view name) {
                return row()
                    .h(cell_height)
                    .items(Center)
                    .gap(10)
                    .add(icon(name, 24), icon(name), text_in(type::small, name).color(colors().text_muted));
            });
    });
    stage.png(arguments.words[0]);
    return {};
}

const Command icons_command{
    "icons", "OUT.png [--scale S]", "draws every icon in two sizes, with its name", 1, draw_icons};

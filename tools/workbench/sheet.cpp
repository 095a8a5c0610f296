#include "sheet.h"

#include "gui/kit/theme.h"
#include "gui/test/described.h"

using namespace gui;

void draw_sheet(const std::string& file, double width, double scale, const Fn<El()>& content, ColorScheme appearance) {
    Size size{width, 100};
    for (const bool measured : {false, true}) {
        Stage stage(size, scale);
        set_appearance(appearance);
        stage.open<Described>([&] {
            El all = col().id("all").at({.top = 0, .right = 0, .left = 0}).pad(24).color(theme().foreground);
            return row().bg(theme().background).add(all.add(content()));
        });
        size.height = stage.bounds("all").height();
        if (measured) stage.png(file);
    }
}

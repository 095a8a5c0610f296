#include "editor/content/samples/samples.h"

namespace {

// Drawn on a grid of 24 steps.
struct LineIcon {
    Tr name;
    const char* lines;
};
constexpr LineIcon icons[] = {
    {tr("Home"), "M4 11L12 4L20 11V18A2 2 0 0 1 18 20H6A2 2 0 0 1 4 18ZM10 20V14H14V20"},
    {tr("Heart"), "M12 20C6 16 3 12.5 3 9A4.5 4.5 0 0 1 12 7A4.5 4.5 0 0 1 21 9C21 12.5 18 16 12 20Z"},
    {tr("Mail"), "M5 5H19A2 2 0 0 1 21 7V17A2 2 0 0 1 19 19H5A2 2 0 0 1 3 17V7A2 2 0 0 1 5 5ZM3.5 7L12 13L20.5 7"},
    {tr("Clock"), "M12 3A9 9 0 0 1 12 21A9 9 0 0 1 12 3ZM12 7V12L15.5 14"},
    {tr("Search"), "M10.5 4A6.5 6.5 0 0 1 10.5 17A6.5 6.5 0 0 1 10.5 4ZM15.5 15.5L20.5 20.5"},
    {tr("Cloud"), "M7 18H17A4 4 0 0 0 17.5 10A6 6 0 0 0 6 9.6A4.3 4.3 0 0 0 7 18Z"},
    {tr("Music"),
     "M9 18V6L19 4V16M9 18A2.5 2.5 0 0 1 4 18A2.5 2.5 0 0 1 9 18ZM19 16A2.5 2.5 0 0 1 14 16A2.5 2.5 0 0 "
     "1 19 16Z"},
    {tr("Bookmark"), "M8 4H16A2 2 0 0 1 18 6V20L12 16L6 20V6A2 2 0 0 1 8 4Z"},
};

}  // namespace

void draw_icons_sample(Sketch& s) {
    constexpr Color ground = rgb_color(0xf4f5f9), ink = rgb_color(0x27304f);
    constexpr Color tiles[] = {rgb_color(0xffd9a8), rgb_color(0xffc9c4), rgb_color(0xcfe0ff), rgb_color(0xc9ecd9)};
    constexpr double step = 6, tile = 216, gap = 48;  // points; an icon is 144 wide
    s.state.settings.edit().grid = 24 * step;
    s.state.settings.edit().subdivisions = 24;
    s.rect(tr("Background"), {0, 0, 100, 100}, ground);
    for (std::size_t i = 0; i < std::size(icons); ++i) {
        const std::size_t column = i % 4, row = i / 4;
        const double x = 96 + column * (tile + gap), y = 78 + row * (tile + gap);
        s.group(icons[i].name, [&] {
            s.place = {step, 0, 0, step, x, y};
            s.rect(tr("Background"), {0, 0, 36, 36}, tiles[(column + 2 * row) % 4], 48);
            s.place = {step, 0, 0, step, x + 36, y + 36};
            s.path(icons[i].name, icons[i].lines, line(ink, 2 * step));
        });
    }
}

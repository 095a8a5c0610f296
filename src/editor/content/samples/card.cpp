#include <fmt/format.h>

#include "editor/content/samples/samples.h"

namespace {

constexpr Color ink = rgb_color(0x1d2b53), coral = rgb_color(0xff7a5c), sand = rgb_color(0xf7efe4),
                rose = rgb_color(0xf3c9b8);

// One inside the other, on the line that is y = 0.
void arches(Sketch& s, double width, double height, const Color (&colors)[3]) {
    for (std::size_t i = 0; i < std::size(colors); ++i) {
        const double r = width / 2 * (1 - i / 3.0);
        s.path(tr("Arch"), fmt::format("M{0} {2}V0A{1} {1} 0 0 1 {1} 0V{2}Z", -r, r, height), plain_fill(colors[i]));
    }
}

}  // namespace

void draw_card_sample(Sketch& s) {
    constexpr double width = 85, height = 55, gap = 12;
    add_swatch_group(s.state, "Ada Brook", {{ink, coral, sand, rose}});
    s.font = "Inter";

    s.place = {mm, 0, 0, mm, 0, 0};
    s.rect(tr("Background"), {-3, -3, width + 3, height + 3}, sand);
    s.place = {mm, 0, 0, mm, 59 * mm, 31 * mm};
    arches(s, 42, height + 3 - 31, {coral, rose, ink});
    s.place = {mm, 0, 0, mm, 0, 0};
    s.text("Ada Brook", s.at(7, 14), 16, ink, bold);
    s.text(tr("Architect"), s.at(7, 19.5), 9, coral, bold);

    s.next_page(tr("Back", "of a card"), {(width + gap) * mm, 0, (2 * width + gap) * mm, height * mm});
    const Transform back{mm, 0, 0, mm, s.page.x0, 0};
    s.place = back;
    s.rect(tr("Background"), {-3, -3, width + 3, height + 3}, ink);
    s.place = back * Transform{1, 0, 0, 1, 71, 13};
    arches(s, 12, 6, {coral, rose, ink});
    s.place = back;
    s.text("Ada Brook", s.at(7, 32), 9.5, sand, bold);
    s.text("+44 20 7946 0123\nada@example.com\n12 Mill Lane, Norwich", s.at(7, 37.2), 7.5, rose);
}

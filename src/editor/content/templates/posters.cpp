#include "editor/content/templates/templates.h"
#include "text/characters.h"

namespace {

constexpr auto center = ParagraphAlign::center;

// Sizes are parts of the page's width.
void concert(Sketch& s) {
    const double w = s.page.width();
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.ink);
    s.circle(tr("Circle"), s.at(32, 34), 0.3 * w, s.colors.accent);
    s.circle(tr("Circle"), s.at(66, 42), 0.22 * w, mix(s.colors.accent_alt, s.colors.accent, 0.4f));
    s.ring(tr("Ring"), s.at(50, 36), 0.31 * w, s.colors.paper, 0.006 * w);
    s.text(upper_case(tr("Live music")), s.at(8, 76), 0.1 * w, s.colors.paper, bold);
    s.text(tr("12 July, 19:00"), s.at(8, 83), 0.04 * w, s.colors.tint);
    s.text(tr("City Park"), s.at(8, 88), 0.04 * w, s.colors.tint);
}

void big_number(Sketch& s) {
    const double w = s.page.width();
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.tint);
    s.text("26", s.at(6, 62), 0.62 * w, s.colors.accent, bold);
    s.rect(tr("Line"), {8, 72, 92, 72.3}, s.colors.ink);
    s.text(in_two_lines(tr("Summer Festival")), s.at(8, 80), 0.07 * w, s.colors.ink, bold);
    s.text(tr("12 July, 19:00"), s.at(8, 93), 0.035 * w, s.colors.accent_alt);
}

void shapes(Sketch& s) {
    const double w = s.page.width();
    const Color colors[] = {s.colors.accent, s.colors.accent_alt, s.colors.tint, s.colors.ink};
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.paper);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            const double x = 8 + 28 * column, y = 6 + 20 * row;
            const Color& color = colors[(column + 3 * row) % 4];
            if ((row + column) % 2 == 0)
                s.circle(tr("Circle"), s.at(x + 13, y + 9), 0.13 * w, color);
            else
                s.rect(tr("Square"), {x, y, x + 26, y + 18}, color, 0.02 * w);
        }
    s.text(in_two_lines(tr("Open workshop")), s.at(8, 78), 0.08 * w, s.colors.ink, bold);
    s.text(tr("12 July, 19:00"), s.at(8, 92), 0.035 * w, s.colors.accent_alt);
}

void sunset(Sketch& s) {
    const double w = s.page.width();
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.tint);
    s.circle(tr("Sun"), s.at(50, 42), 0.22 * w, s.colors.accent);
    s.path(tr("Hill"), "M-2 52C30 46 60 58 102 49L102 102L-2 102Z",
           plain_fill(mix(s.colors.accent, s.colors.accent_alt, 0.5f)));
    s.path(tr("Hill"), "M-2 60C30 65 60 55 102 62.5L102 102L-2 102Z", plain_fill(s.colors.accent_alt));
    s.text(upper_case(tr("Welcome")), s.at(50, 80), 0.09 * w, s.colors.paper, bold, center);
    s.text(tr("City Park"), s.at(50, 86), 0.04 * w, s.colors.tint, regular, center);
}

void workshop(Sketch& s) {
    const double w = s.page.width();
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.paper);
    for (int i = 0; i < 7; ++i) {
        const double x = 18 * i - 20;
        const Point corners[] = {s.at(x - 0.6, -1), s.at(x + 7.4, -1), s.at(x + 38, 50), s.at(x + 30, 50)};
        s.add(tr("Stripe"),
              PathObject{
                  {move_to(corners[0]), line_to(corners[1]), line_to(corners[2]), line_to(corners[3]), close_path()},
                  FillRule::non_zero,
                  plain_fill(i % 2 == 0 ? s.colors.accent : s.colors.accent_alt)});
    }
    s.rect(tr("Background"), {0, 50, 100, 100}, s.colors.paper);
    s.text(in_two_lines(tr("Open workshop")), s.at(8, 62), 0.09 * w, s.colors.ink, bold);
    s.text(tr("12 July, 19:00"), s.at(8, 79), 0.04 * w, s.colors.accent_alt);
    s.text(tr("City Park"), s.at(8, 84), 0.04 * w, s.colors.accent_alt);
    s.text(tr("Everyone is welcome"), s.at(8, 92), 0.05 * w, s.colors.accent, bold);
}

constexpr auto kind = TemplateKind::posters;
constexpr Template rows[] = {
    {"poster-concert", tr("Concert"), kind, concert},    {"poster-minimal", tr("Big number"), kind, big_number},
    {"poster-grid", tr("Grid of shapes"), kind, shapes}, {"poster-sunset", tr("Sunset"), kind, sunset},
    {"poster-workshop", tr("Workshop"), kind, workshop},
};

}  // namespace

std::span<const Template> poster_templates() { return rows; }

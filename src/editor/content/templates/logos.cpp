/*
 * Draws the logo templates from palette colours and a translated brand name. Centres and paths are
 * percents of the artboard, but radii, line widths and letter sizes are fixed numbers of points,
 * so the layouts do not adapt to a page of another size. Later shapes cover earlier ones, which
 * the overlapping hills and the line on the leaf depend on.
 */
#include <numbers>

#include "editor/content/templates/templates.h"
#include "geometry/arc.h"
#include "text/characters.h"

namespace {

constexpr auto center = ParagraphAlign::center;

// Capitals are made after translation, so translators need to supply the name just once.
std::string loud_brand_name() { return upper_case(tr("Brand name")); }

void badge(Sketch& s) {
    const Point c = s.at(50, 50);
    s.circle(tr("Badge"), c, 400, s.colors.accent);
    s.ring(tr("Ring"), c, 330, s.colors.paper, 10);
    Path arch;
    constexpr int parts = 32;
    for (int i = 0; i <= parts; ++i) {
        // The angle goes from pi to 2 pi in 32 steps of 5.625 degrees, which gives 33 points of a
        // half circle with a radius of 245.
        const Point p = point_at({c, 245, 245}, std::numbers::pi * (1 + double(i) / parts));
        arch.push_back(i == 0 ? move_to(p) : line_to(p));
    }
    // The tracking of 120 thousandths sets the letters 0.12 * 64 = 7.68 points further apart.
    s.lettering(loud_brand_name(), OnPathFrame{arch}, 64, s.colors.paper, 120);
    s.shape(tr("Star"), StarShape{{c.x, c.y + 30}, 90, 38, 5, 0}, plain_fill(s.colors.paper));
    s.text(tr("Since 2026"), {c.x, c.y + 210}, 46, s.colors.paper, regular, center);
}

void monogram(Sketch& s) {
    s.rect(tr("Badge"), {24, 14, 76, 66}, s.colors.accent, 90);
    s.text("AB", s.at(50, 50), 230, s.colors.paper, bold, center);
    s.text(tr("Brand name"), s.at(50, 80), 80, s.colors.ink, bold, center);
    s.text(tr("Since 2026"), s.at(50, 88), 40, s.colors.accent_alt, regular, center);
}

void mountain(Sketch& s) {
    s.circle(tr("Sun"), s.at(64, 30), 90, s.colors.accent);
    s.path(tr("Hill"), "M18 62L42 26L66 62Z", plain_fill(s.colors.accent_alt));
    // The mixed colour keeps the front hill distinct from the one behind, which it overlaps from
    // 36 to 66.
    s.path(tr("Hill"), "M36 62L58 36L68 48L74 42L86 62Z", plain_fill(mix(s.colors.accent, s.colors.accent_alt, 0.35f)));
    s.rect(tr("Line"), {18, 64, 86, 65.5}, s.colors.ink);
    s.text(loud_brand_name(), s.at(52, 78), 76, s.colors.ink, bold, center);
}

void leaf(Sketch& s) {
    s.path(tr("Leaf"), "M50 62C22 52 26 22 50 12C74 22 78 52 50 62Z", plain_fill(s.colors.accent));
    // Starts at 68, below the tip of the leaf at 62. In the paper colour, that end does not show
    // on a page of the same colour.
    s.path(tr("Line"), "M50 68Q49 40 50 20", line(s.colors.paper, 14));
    s.text(tr("Brand name"), s.at(50, 82), 86, s.colors.accent_alt, bold, center);
}

void wordmark(Sketch& s) {
    const Tr name = tr("Brand name");
    // A long translation shrinks to 700 points, while a short one stays at 120.
    s.text(name, s.at(50, 50), s.size_within(700, name, 120), s.colors.ink, bold, center);
    s.path(tr("Line"), "M20 58C40 66 60 52 80 60", line(s.colors.accent, 18));
    s.circle(tr("Dot"), s.at(83, 59.5), 16, s.colors.accent);
}

constexpr auto kind = TemplateKind::logos;
constexpr Template rows[] = {
    {"logo-badge", tr("Round badge"), kind, badge},
    {"logo-monogram", tr("Initials"), kind, monogram},
    {"logo-mountain", tr("Mountain"), kind, mountain},
    {"logo-leaf", tr("Leaf"), kind, leaf},
    {"logo-wordmark", tr("Name with a swoosh"), kind, wordmark},
};

}  // namespace

std::span<const Template> logo_templates() { return rows; }

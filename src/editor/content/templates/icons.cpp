/*
 * Draws the icon templates: a rounded tile in the accent colour, then a symbol in the paper colour
 * on top. Details that look like holes are painted in the accent again. Positions are percents,
 * while radii and line widths are turned into points with a factor that fits a page of 1024
 * points.
 */
#include "editor/content/templates/templates.h"
#include "geometry/combine.h"

namespace {

constexpr double percent = 10.24;  // of the page, in points

// These are points and not percents, as shape() does not use `place`. The tile leaves 100 points
// free on each side of a 1024 point page.
void tile(Sketch& s) { s.shape(tr("Badge"), round_rect({100, 100, 924, 924}, 190), plain_fill(s.colors.accent)); }

void home(Sketch& s) {
    tile(s);
    // Just a line without a fill, so the accent shows inside and the door stands out against it.
    s.path(tr("Home"), "M26 48L50 26L74 48L74 74L26 74Z", line(s.colors.paper, 7 * percent));
    s.rect(tr("Door"), {44, 58, 56, 74}, s.colors.paper, 2 * percent);
}

void chat(Sketch& s) {
    tile(s);
    const FilledPath parts[] = {
        {shape_path(round_rect(s.at({24, 28, 76, 64}), 10 * percent))}, {s.at("M36 63L30 76L48 63Z")}};
    // Bubble and tail overlap and are united into one path, so the symbol is a single object to
    // edit. Both parts are already in points.
    s.add(
        tr("Chat"), PathObject{boolean_paths(CombineOp::unite, parts), FillRule::non_zero, plain_fill(s.colors.paper)});
    for (const double x : {38, 50, 62}) s.circle(tr("Dot"), s.at(x, 46), 4 * percent, s.colors.accent);
}

void heart(Sketch& s) {
    tile(s);
    s.path(tr("Heart"), "M50 72.5C20 52.5 27.5 27.5 50 41.25C72.5 27.5 80 52.5 50 72.5Z", plain_fill(s.colors.paper));
}

void bell(Sketch& s) {
    tile(s);
    s.path(tr("Bell"), "M26 66L32 58C32 36 38 26 50 26C62 26 68 36 68 58L74 66Z", plain_fill(s.colors.paper));
    // The dot reaches from 67 to 79, which leaves one percent of the tile visible below the bell.
    s.circle(tr("Dot"), s.at(50, 73), 6 * percent, s.colors.paper);
}

void camera(Sketch& s) {
    tile(s);
    s.rect(tr("Camera"), {22, 34, 78, 72}, s.colors.paper, 8 * percent);
    // Overlaps the body by 4 percent, so that no gap shows at its rounded corners.
    s.rect(tr("Top"), {40, 26, 60, 38}, s.colors.paper, 3 * percent);
    s.circle(tr("Lens"), s.at(50, 53), 13 * percent, s.colors.accent);
    s.circle(tr("Lens"), s.at(50, 53), 7 * percent, s.colors.paper);
}

constexpr auto kind = TemplateKind::icons;
constexpr Template rows[] = {
    {"icon-home", tr("Home"), kind, home},       {"icon-chat", tr("Chat"), kind, chat},
    {"icon-heart", tr("Heart"), kind, heart},    {"icon-bell", tr("Bell"), kind, bell},
    {"icon-camera", tr("Camera"), kind, camera},
};

}  // namespace

std::span<const Template> icon_templates() { return rows; }

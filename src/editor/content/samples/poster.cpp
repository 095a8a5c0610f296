/*
 * Draws the concert poster from back to front, as what comes later covers what is there: sky, sun,
 * hills, lake, lights, trees, then the words. Positions are millimetres and not percents, because
 * the sketch's transform is replaced before anything is placed. Radii do not pass through that
 * transform, so they are multiplied by mm by hand.
 */
#include <fmt/format.h>

#include "editor/content/samples/samples.h"

namespace {

constexpr Color night = rgb_color(0x2a1b3d), dusk = rgb_color(0x44285a), haze = rgb_color(0x7c3f6d),
                glow = rgb_color(0xf9c46b), amber = rgb_color(0xf79b4b), coral = rgb_color(0xee6c4d),
                rose = rgb_color(0xd64f63), cream = rgb_color(0xfdf1dc);

void sun(Sketch& s, Point center, double radius) {
    struct Band {
        double from, to;  // parts of its height
        Color color;
    };
    constexpr Band bands[] = {{-1, -0.25, glow}, {-0.25, 0.2, amber}, {0.2, 0.55, coral}, {0.55, 1, rose}};
    // The stripes are as wide as the whole circle, and the clip cuts them to it. With a radius of
    // 92 mm, the second one runs from 23 mm above the centre to 18.4 mm below.
    s.clip(tr("Sun"), circle_shape(center, radius), [&] {
        for (const auto& [from, to, color] : bands)
            s.shape(
                tr("Stripe"),
                round_rect({center.x - radius, center.y + from * radius, center.x + radius, center.y + to * radius}, 0),
                plain_fill(color));
    });
}

void firs(Sketch& s, double x, double y, double height) {
    // Three steps go down the right side, 0.17 of the height out and 0.07 back, so the foot ends
    // 0.37 from the middle. H crosses to the left, and Z closes the last slope. The minus before
    // {3} needs a positive height.
    s.path(tr("Tree"),
           fmt::format("M{0} {1}l{2} {3}h{4}l{2} {3}h{4}l{2} {3}H{5}l{2} -{3}h{4}l{2} -{3}h{4}Z", x, y - height,
                       0.17 * height, height / 3, -0.07 * height, x - 0.37 * height),
           plain_fill(night));
}

}  // namespace

void draw_poster_sample(Sketch& s) {
    s.font = "Inter";
    s.place = {mm, 0, 0, mm, 0, 0};
    // The 3 mm of bleed are written out here, as Sketch::at extends just those sides that lie on
    // the page edge.
    s.rect(tr("Sky"), {-3, -3, 300, 423}, dusk);
    sun(s, s.at(148.5, 176), 92 * mm);
    s.path(
        tr("Hill"), "M-3 226L34 198L62 212L104 176L140 208L176 190L214 220L252 194L300 222V270H-3Z", plain_fill(haze));
    s.path(tr("Hill"), "M-3 240C40 218 78 226 118 236S220 226 300 234V270H-3Z", plain_fill(rgb_color(0x55305f)));
    s.rect(tr("Lake"), {-3, 250, 300, 423}, night);
    constexpr double widths[] = {150, 118, 132, 84, 96, 48};
    double y = 256;
    for (const double width : widths) {
        // The lights at 256 and 263 are amber, those from 270 on coral.
        s.rect(tr("Light", "on water"), {148.5 - width / 2, y, 148.5 + width / 2, y + 3}, y < 270 ? amber : coral,
               1.5 * mm);
        y += 7;
    }
    for (const auto& [x, height] : {std::pair{22.0, 66.0}, {45.0, 42.0}, {253.0, 46.0}, {273.0, 70.0}})
        firs(s, x, 256, height);

    s.text(tr("Saturday 22 August, 19:00"), s.at(20, 30), 25, cream, bold);
    s.text(tr("Open-air stage at the lake"), s.at(20, 41), 25, amber);
    s.text(tr("Free entry"), s.at(277, 30), 25, cream, bold, ParagraphAlign::right);
    s.text("LAKESIDE", s.at(17, 352), 152, cream, bold);
    s.text("SESSIONS", s.at(17, 399), 147, amber, bold);
}

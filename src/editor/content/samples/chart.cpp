#include <numbers>

#include "editor/content/samples/samples.h"

void draw_chart_sample(Sketch& s) {
    constexpr Color ground = rgb_color(0xfbf7f0), ink = rgb_color(0x22314a), quiet = rgb_color(0x6a7485),
                    track = rgb_color(0xe9e3d8);
    struct Answer {
        Tr name;
        int percent, minutes;
        Color color;
    };
    constexpr Answer answers[] = {
        {tr("Bicycle"), 38, 18, rgb_color(0x1f9d8b)},
        {tr("Train"), 27, 34, rgb_color(0x2f6fb3)},
        {tr("Car"), 21, 29, rgb_color(0xf2b233)},
        {tr("On foot"), 14, 12, rgb_color(0xe8694a)}};
    constexpr auto right = ParagraphAlign::right;
    s.font = "Inter";
    s.place = {};
    s.rect(tr("Background"), {0, 0, 1080, 1350}, ground);
    s.text(in_two_lines(tr("How do you get to work?")), {80, 168}, 104, ink, bold);
    s.text(tr("We asked 1,200 people in town."), {84, 362}, 36, quiet);

    constexpr Point center{310, 640};
    constexpr double radius = 230;
    s.group(tr("Donut"), [&] {
        double angle = -std::numbers::pi / 2;
        for (const Answer& answer : answers) {
            const double end = angle + answer.percent / 50.0 * std::numbers::pi;
            EllipseShape slice = circle_shape(center, radius);
            slice.pie = {angle, end};
            s.shape(answer.name, slice, outlined(answer.color, ground, 8));
            angle = end;
        }
        s.circle(tr("Hole"), center, 124, ground);
    });
    s.text("38%", {center.x, center.y + 14}, 76, ink, bold, ParagraphAlign::center);
    s.text(tr("by bicycle"), {center.x, center.y + 56}, 30, quiet, regular, ParagraphAlign::center);

    double y = 504;
    for (const Answer& answer : answers) {
        s.rect(tr("Dot"), {610, y - 27, 642, y + 5}, answer.color, 10);
        s.text(answer.name, {666, y}, 38, ink);
        s.text(std::to_string(answer.percent) + "%", {1000, y}, 38, ink, bold, right);
        y += 88;
    }

    s.text(tr("Minutes on the way"), {80, 1008}, 42, ink, bold);
    y = 1048;
    for (const Answer& answer : answers) {
        s.text(answer.name, {80, y + 33}, 30, quiet);
        s.rect(tr("Bar"), {230, y, 1000, y + 44}, track, 22);
        s.rect(tr("Bar"), {230, y, 230 + answer.minutes * 20.0, y + 44}, answer.color, 22);
        s.text(std::to_string(answer.minutes), {214 + answer.minutes * 20.0, y + 33}, 28, ground, bold, right);
        y += 66;
    }
}

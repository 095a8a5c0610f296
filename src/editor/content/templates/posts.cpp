#include "editor/content/templates/templates.h"
#include "text/characters.h"

namespace {

constexpr auto center = ParagraphAlign::center;

void news(Sketch& s) {
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.tint);
    s.circle(tr("Circle"), s.at(86, 10), 260, s.colors.accent);
    s.circle(tr("Circle"), s.at(10, 92), 180, s.colors.accent_alt);
    s.text(tr("Big news"), s.at(8, 46), 120, s.colors.ink, bold);
    s.text(tr("Something new is coming"), s.at(8, 55), 48, s.colors.accent_alt);
    s.rect(tr("Button"), {8, 62, 48, 67}, s.colors.accent, 34);
    s.text("www.example.com", s.at(28, 65.5), 34, s.colors.paper, bold, center);
}

void quote(Sketch& s) {
    const auto [r, g, b, a] = s.colors.paper;
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.accent);
    s.text("“", s.at(10, 30), 360, {r, g, b, 0.35f}, bold);
    s.text(in_two_lines(tr("Small steps every day.")), s.at(10, 50), 84, s.colors.paper, bold);
    s.rect(tr("Line"), {10, 66, 20, 66.5}, s.colors.paper);
    s.text(tr("Your Name"), s.at(10, 72), 40, s.colors.paper);
}

void sale(Sketch& s) {
    const Point star = s.at(50, 40);
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.paper);
    s.shape(tr("Star"), StarShape{star, 380, 320, 24, 0}, plain_fill(s.colors.accent));
    s.text("-30%", {star.x, star.y + 70}, 200, s.colors.paper, bold, center);
    s.text(upper_case(tr("Sale")), s.at(50, 78), 120, s.colors.ink, bold, center);
    s.text(tr("This week only"), s.at(50, 86), 48, s.colors.accent_alt, regular, center);
}

void event(Sketch& s) {
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.ink);
    s.rect(tr("Date"), {8, 8, 36, 30}, s.colors.accent, 28);
    s.text("12", s.at(22, 20), 150, s.colors.paper, bold, center);
    s.text("07", s.at(22, 27), 54, s.colors.paper, regular, center);
    s.text(in_two_lines(tr("Summer Festival")), s.at(8, 50), 110, s.colors.paper, bold);
    s.text(tr("12 July, 19:00"), s.at(8, 68), 46, s.colors.tint);
    s.text(tr("City Park"), s.at(8, 74), 46, mix(s.accent_on_ink(), s.colors.paper, 0.3f));
}

void tips(Sketch& s) {
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.paper);
    s.text(tr("Three quick tips"), s.at(8, 20), 92, s.colors.ink, bold);
    for (int i = 0; i < 3; ++i) {
        const double y = 36 + 17 * i;
        s.circle(tr("Circle"), s.at(14, y), 56, s.colors.accent);
        s.text(std::to_string(i + 1), s.at(14, y + 1.8), 60, s.colors.paper, bold, center);
        s.text(tr("Write a tip here"), s.at(26, y + 1.2), 40, s.colors.ink);
    }
    s.rect(tr("Colour band"), {0, 94, 100, 100}, s.colors.accent_alt);
}

constexpr auto kind = TemplateKind::social_posts;
constexpr Template rows[] = {
    {"social-news", tr("Announcement"), kind, news}, {"social-quote", tr("Quote"), kind, quote},
    {"social-sale", tr("Sale"), kind, sale},         {"social-event", tr("Event"), kind, event},
    {"social-tips", tr("Tips"), kind, tips},
};

}  // namespace

std::span<const Template> post_templates() { return rows; }

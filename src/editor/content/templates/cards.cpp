/*
 * Draws the business card templates. Each function places its parts in percents of the artboard
 * and takes colours from the sketch's palette, so one layout works in every colour scheme.
 * Backgrounds come first, because later objects lie on top. The table at the end ties the
 * functions to ids and titles.
 */
#include "editor/content/templates/templates.h"

namespace {

// The line feeds make three paragraphs of one text object, which gets the first line as its name.
constexpr const char *mail = "hello@example.com", *contact = "+44 20 7946 0123\nhello@example.com\nwww.example.com";
constexpr auto center = ParagraphAlign::center;

void clean(Sketch& s) {
    s.rect(tr("Colour band"), {82, 0, 100, 100}, s.colors.accent);
    s.text(tr("Your Name"), s.at(8, 30), 15, s.colors.ink, bold);
    s.text(tr("Job title"), s.at(8, 42), 8.5, s.colors.accent_alt);
    s.text(contact, s.at(8, 68), 7, s.colors.ink);
}

// Name and job title sit inside the band, which ends at 50, and so use the paper colour. The
// contact lines at 66 are below it and use ink.
void band(Sketch& s) {
    s.rect(tr("Colour band"), {0, 0, 100, 50}, s.colors.accent);
    s.text(tr("Your Name"), s.at(8, 30), 15, s.colors.paper, bold);
    s.text(tr("Job title"), s.at(8, 42), 8.5, s.colors.paper);
    s.text(contact, s.at(8, 66), 7, s.colors.ink);
}

void centered(Sketch& s) {
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.tint);
    s.circle(tr("Badge"), s.at(50, 28), 11, s.colors.accent);
    s.text("A", s.at(50, 31), 12, s.colors.paper, bold, center);
    s.text(tr("Your Name"), s.at(50, 58), 14, s.colors.ink, bold, center);
    s.text(tr("Job title"), s.at(50, 70), 8, s.colors.accent_alt, regular, center);
    s.text(mail, s.at(50, 86), 7, s.colors.ink, regular, center);
}

void corner(Sketch& s) {
    // Paths get no bleed by themselves, so the points go past 100. On a card of 85 × 55 mm, 103.6
    // and 105.5 are both about 3 mm outside.
    s.path(tr("Corner"), "M58.5 105.5L103.6 34.3V105.5Z", plain_fill(s.colors.accent));
    s.path(tr("Corner"), "M48.5 105.5L103.6 18.3V26.3L53.5 105.5Z", plain_fill(s.colors.accent_alt));
    s.text(tr("Your Name"), s.at(8, 28), 14, s.colors.ink, bold);
    s.text(tr("Job title"), s.at(8, 40), 8, s.colors.accent);
    s.text(contact, s.at(8, 66), 7, s.colors.ink);
}

void dark(Sketch& s) {
    s.rect(tr("Background"), {0, 0, 100, 100}, s.colors.ink);
    // The plain accent can be too dark on this background, so the lighter of the two is used.
    s.rect(tr("Line"), {8, 50, 30, 52}, s.accent_on_ink());
    s.text(tr("Your Name"), s.at(8, 32), 15, s.colors.paper, bold);
    s.text(tr("Job title"), s.at(8, 44), 8, s.colors.tint);
    s.text(contact, s.at(8, 68), 7, s.colors.paper);
}

constexpr auto kind = TemplateKind::business_cards;
constexpr Template rows[] = {
    {"card-clean", tr("Clean"), kind, clean},       {"card-band", tr("Colour band"), kind, band},
    {"card-centre", tr("Centred"), kind, centered}, {"card-corner", tr("Corner"), kind, corner},
    {"card-dark", tr("Dark"), kind, dark},
};

}  // namespace

std::span<const Template> card_templates() { return rows; }

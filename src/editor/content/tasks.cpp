/*
 * Holds the tasks a user can begin with: a page, a function that draws the starting content, a
 * tool and a list of steps with tests for their completion. The drawing functions measure in
 * percents and in parts of the page size, so that one function can serve pages of different sizes.
 * Opening a task draws its page into a new document tab, picks the tool, lends a fill where needed
 * and starts the checklist.
 */
#include "editor/content/tasks.h"

#include "editor/content/checklist.h"
#include "editor/editor.h"
#include "editor/files/documents.h"
#include "editor/new_object.h"

// These declarations have to stay outside the unnamed namespace, where they would mean other
// objects, local to this file.
extern const ToolKind rect_tool, round_rect_tool, ellipse_tool;

namespace {

constexpr Color orange = rgb_color(0xf2711c), brown = rgb_color(0x3b2a20);
constexpr auto center = ParagraphAlign::center;

void draw_badge(Sketch& s) {
    // Radius and letters follow the page width, as this serves two tasks: the circle has a radius
    // of 300 on the logo's 1000 points and 240 on the sticker's 800.
    const double w = s.page.width();
    s.circle(tr("Badge"), s.at(50, 42), 0.3 * w, orange);
    s.text(tr("Your name"), s.at(50, 86), 0.08 * w, brown, bold, center);
}

void draw_logo(Sketch& s) {
    // The badge has to come first, because next_page directs all later drawing to the new
    // artboard. That one starts 80 points to the right of the 1000 point page and stays empty for
    // the user.
    draw_badge(s);
    s.next_page(tr("App icon"), {1080, 0, 1592, 512});
}

void draw_icon(Sketch& s) { s.rect(tr("Badge"), {10, 10, 90, 90}, orange, 0.18 * s.page.width()); }

void draw_title(Sketch& s) {
    // The shorter side sets the size, so that wide banners do not get huge letters: 0.09 * 1080 =
    // 97.2 on a page of 1920 × 1080.
    s.text(tr("Your name"), s.at(8, 25), 0.09 * std::min(s.page.width(), s.page.height()), brown, bold);
    // Three sides lie on the page edge, so the band runs on into the bleed on cards and posters.
    s.rect(tr("Colour band"), {0, 88, 100, 100}, orange);
}

void draw_lettering(Sketch& s) {
    // The control point at 15 pulls the curve up to 37.5 percent in the middle, halfway between it
    // and the ends at 60.
    s.lettering(tr("Hand made with care"), OnPathFrame{s.at("M15 60Q50 15 85 60")}, 0.07 * s.page.width(), brown);
}

// Steps that several lists share. The tests capture nothing, so they convert to the plain function
// pointers in TaskStep, and they can look at nothing but the progress they are given.
constexpr TaskStep name{tr("Type the name"), tr("Double-click “Your name” and type over it."),
                        [](const TaskProgress&p) { return p.has_own_words; }},
    colors{tr("Choose 2 or 3 colours"), tr("Select a shape and click a colour on the right."),
           [](const TaskProgress&p) { return p.colors >= 2; }},
    small{tr("Check it small"), tr("Zoom out (Ctrl minus) to see how it reads as a small icon."),
          [](const TaskProgress&p) { return p.seen_small; }},
    export_it{tr("Export SVG and PNG"), tr("Click Export at the top right."),
              [](const TaskProgress&p) { return p.exported; }};
constexpr auto has_two_shapes = [](const TaskProgress& p) { return p.shapes >= 2; };

constexpr TaskStep logo_steps[] = {
    {tr("Add a shape or two"), tr("Pick Shapes on the left and drag on the artboard."), has_two_shapes},
    name,
    colors,
    small,
    export_it};
constexpr TaskStep icon_steps[] = {
    {tr("Draw the symbol"), tr("Keep it simple: two or three shapes read best when small."), has_two_shapes},
    colors,
    small,
    export_it};
constexpr TaskStep page_steps[] = {
    name, {tr("Add a shape"), tr("Shapes are on the left. Drag to draw one."), has_two_shapes}, colors, export_it};
// The first and third steps borrow title and test from the shared ones and change just the hint,
// as here the words lie on a curve.
constexpr TaskStep lettering_steps[] = {
    {name.title, tr("Double-click the curved text and type your words."), name.is_done},
    {tr("Turn the text into shapes"),
     tr("Select it and choose Turn Text into Shapes, so the print shop needs no font."),
     [](const TaskProgress& p) { return p.texts == 0 || p.has_shaped_text; }},
    {colors.title, tr("Shapes are on the left. Drag to draw one."), colors.is_done},
    export_it};

constexpr auto pixels = LengthUnit::pixels, millimetres = LengthUnit::millimetres;
// The unit does not scale the numbers of a page, so sizes in millimetres are multiplied by mm. The
// steps are spans over the arrays above, which must therefore be static and come first. Where the
// last value is left out, `on_paper` is false.
constexpr Task rows[] = {
    {"logo",
     "pen-tool",
     tr("Design a logo"),
     tr("A square for the logo and a small icon size beside it."),
     tr("Logo"),
     {1000, 1000},
     &ellipse_tool,
     draw_logo,
     logo_steps},
    {"icon",
     "layout-grid",
     tr("Make an icon"),
     tr("1024 px square with a rounded tile to start from."),
     tr("App icon"),
     {1024, 1024, pixels, 0, 100},
     &round_rect_tool,
     draw_icon,
     icon_steps},
    {"social",
     "image",
     tr("Make a social post"),
     tr("1080 × 1350 px portrait with a title and a colour band."),
     tr("Social post"),
     {1080, 1350, pixels, 0, 60},
     &select_tool,
     draw_title,
     page_steps,
     true},
    {"card",
     "layout-template",
     tr("Make a business card"),
     tr("85 × 55 mm, ready for the print shop."),
     tr("Business card"),
     {85 * mm, 55 * mm, millimetres, 3 * mm, 3 * mm},
     &select_tool,
     draw_title,
     page_steps,
     true},
    {"lettering",
     "spline",
     tr("Write on a curve"),
     tr("Text on a curve, turned into shapes for print."),
     tr("Write on a curve"),
     {1000, 1000},
     &text_tool,
     draw_lettering,
     lettering_steps},
    {"poster",
     "frame",
     tr("Make a poster"),
     tr("A4 page with a title and a colour band."),
     tr("A4"),
     {210 * mm, 297 * mm, millimetres, 3 * mm, 5 * mm},
     &select_tool,
     draw_title,
     page_steps,
     true},
    {"sticker",
     "star",
     tr("Make a sticker"),
     tr("A round badge with your words."),
     tr("Make a sticker"),
     {800, 800, pixels, 12, 24},
     &ellipse_tool,
     draw_badge,
     logo_steps},
    {"banner",
     "shapes",
     tr("Make a web banner"),
     tr("1920 × 1080 for sites and videos."),
     tr("Web banner"),
     {1920, 1080, pixels, 0, 60},
     &select_tool,
     draw_title,
     page_steps,
     true},
};

}  // namespace

std::span<const Task> tasks() { return rows; }

// Works without an editor, so the starting page can be drawn without opening a document.
DocumentState draw_task(const Task& task) {
    Sketch sketch(std::string(task.page_name), task.page);
    task.draw(sketch);
    return std::move(sketch.state);
}

void open_task(Editor& editor, const Task& task) {
    // The document has to be added before the rest, as the code below asks the editor for the
    // current document and reads its first artboard.
    add_document(editor, DocumentTab(draw_task(task)));
    set_tool(editor, task.tool);
    // New shapes would not be seen on the badge, and white ones not on the page.
    const Point middle = editor.document()->history.state().drawing.artboards[0].rect.center();
    // Matters just for a fill without a stroke, since a stroke would still show the shape. The
    // colour that ink_at gives for the middle of the page is compared with the current fill, and a
    // difference leads to the brown one.
    const bool is_unseen = editor.fill && !editor.stroke && ink_at(editor, {&middle, 1}, 1) != *editor.fill;
    if (button_of(task.tool) == &rect_tool || is_unseen) lend_fill(editor, brown);
    start_checklist(editor, task);
}

/*
 * Draws short looping scenes, each a function that paints one moment on a small sketch for a time
 * t. picture_of turns a frame number into t, runs the scene on an empty sketch and makes an image
 * of it, so a frame depends on nothing but its number and can be drawn in any order. DemoPlayer
 * steps through the frames: each render asks for one later step, and each step asks for a new
 * render. Scenes paint from back to front, with the pointer last so that it lies on top.
 */
#include "editor/content/demos.h"

#include <algorithm>
#include <cmath>

#include "document/text/text_edit.h"
#include "document/text/text_layout.h"
#include "editor/thumbnail.h"
#include "geometry/arc.h"
#include "geometry/combine.h"
#include "gui/gui.h"
#include "gui/kit/theme.h"
#include "text/characters.h"

namespace {

// The scenes use fixed coordinates within these 320 by 180 units. A change of size would leave
// them where they are; larger pictures come from the scale instead.
constexpr Page stage{320, 180};
constexpr Color ink{0.16f, 0.17f, 0.19f, 1}, blue{0.11f, 0.49f, 0.84f, 1}, orange{0.95f, 0.44f, 0.11f, 1},
    green{0.18f, 0.62f, 0.27f, 1}, light_gray{0.9f, 0.91f, 0.93f, 1}, white{1, 1, 1, 1};

constexpr Color see_through(Color color, double alpha) {
    color.a = static_cast<float>(alpha);
    return color;
}

// From 0 to 1 while t goes from `start` on for `length`, slowly at both ends.
double eased(double t, double start, double length) {
    // Clamping makes the result exactly 0 before the start and exactly 1 after the end, and scenes
    // compare with both. In between, a quarter of the way gives 0.0625 * 2.5, about 0.16, and half
    // gives 0.5. The length must not be 0.
    const double x = std::clamp((t - start) / length, 0.0, 1.0);
    return x * x * (3 - 2 * x);
}
// The end is left out, so spans that follow each other don't overlap.
constexpr bool during(double t, double start, double end) { return t >= start && t < end; }

void rect(Sketch& s, const Rect& at, double radius, Appearance look) {
    s.shape("", round_rect(at, radius), std::move(look));
}
void disc(Sketch& s, Point center, double radius, Appearance look) {
    s.shape("", circle_shape(center, radius), std::move(look));
}
void star(Sketch& s, Point center, double radius, Appearance look) {
    s.shape("", StarShape{center, radius, radius * 0.45, 5, 0}, std::move(look));
}

void pointer(Sketch& s, Point tip, bool pressed) {
    if (pressed) s.circle("", tip, 9, see_through(blue, 0.25));
    Path arrow = s.at("M0 0V17L4.5 13L7.5 19.5L10.5 18L7.5 11.8H13Z");
    transform(arrow, {1, 0, 0, 1, tip.x, tip.y});
    s.add("", PathObject{std::move(arrow), FillRule::non_zero, outlined(ink, white, 1.5)});
}

void shapes(Sketch& s, double t) {
    // The pointer arrives first, then drags, then the fill comes in from 0.65 to 0.8. Its way ends
    // at (70, 45), where the drag starts, so it doesn't jump when the two change over at 0.1. Half
    // drawn, the corner is at (155, 90).
    const double drawn = eased(t, 0.1, 0.5), filled = eased(t, 0.65, 0.15), come = eased(t, 0, 0.1);
    const Point corner{70 + 170 * drawn, 45 + 90 * drawn};
    if (drawn > 0)
        rect(s, {70, 45, corner.x, corner.y}, 6, filled == 0 ? line(blue, 2) : plain_fill(see_through(blue, filled)));
    pointer(s, t < 0.1 ? Point{40 + 30 * come, 150 - 105 * come} : corner, during(t, 0.1, 0.6));
}

void typing(Sketch& s, double t) {
    const std::string_view word = tr("Hello");
    const std::vector<std::size_t> ends = grapheme_boundaries(word);
    // Steps from one grapheme boundary to the next, so a translated word is never cut within a
    // letter. "Hello" has the six boundaries 0 to 5; halfway, 2.5 is rounded to 3 and "Hel" stands
    // there.
    const auto typed = ends[std::lround(eased(t, 0.2, 0.55) * static_cast<double>(ends.size() - 1))];
    constexpr Point baseline{50, 110};
    double caret = baseline.x;
    if (typed > 0) {
        s.text(word.substr(0, typed), baseline, 40, ink, bold);
        // Takes back the text just added, as the last child of the first layer, to ask where its
        // caret is. Nothing else may be added in between.
        const auto& text = std::get<TextObject>(children(*s.state.drawing.layers[0])->back()->kind);
        if (const auto at = text_caret_rect(text, position_of_offset(text, typed))) caret = at->front().x;
    }
    // True while the caret is hidden: the last 0.4 of each of six turns. Before typing starts it
    // is shown regardless.
    const bool blinks = std::fmod(6 * t, 1) >= 0.6;
    if (t < 0.2 || !blinks) s.rect("", {caret + 2, 76, caret + 4, 118}, blue);
    const double come = eased(t, 0, 0.15);
    if (t < 0.2) pointer(s, {250 - 200 * come, 160 - 50 * come}, t > 0.15);
}

void combine(Sketch& s, double t) {
    const double moved = 35 * eased(t, 0.05, 0.4), come = eased(t, 0.45, 0.15);
    // The centres go from 130 apart to 60 apart. With a radius of 50 the discs then overlap, so
    // uniting them gives a single outline.
    const Point left{95 + moved, 90}, right{225 - moved, 90};
    if (t <= 0.6) {
        disc(s, left, 50, outlined(see_through(orange, 0.85), ink, 1.5));
        disc(s, right, 50, outlined(see_through(blue, 0.85), ink, 1.5));
    } else {
        const FilledPath both[] = {{circle(left, 50)}, {circle(right, 50)}};
        s.add("", PathObject{boolean_paths(CombineOp::unite, both), FillRule::non_zero, outlined(green, ink, 1.5)});
    }
    pointer(s, {160 + 60 * (1 - come), 150}, during(t, 0.55, 0.62));
}

void layers(Sketch& s, double t) {
    const double raised = eased(t, 0.25, 0.45);
    const auto card = [&](int place, const Color& color, double lift = 0) {
        // The lift follows an arc that is 0 at both ends and highest, 35 units, at one half, so a
        // card comes back to its own place.
        const double x = 80 + 40 * place, y = 40 + 20 * place - 140 * lift * (1 - lift);
        rect(s, {x, y, x + 120, y + 80}, 8, outlined(color, ink, 1.5));
    };
    // The orange one passes the others one by one.
    const int passed = raised <= 1 / 3.0 ? 0 : raised <= 2 / 3.0 ? 1 : 2;
    // What is painted later covers what came before, so the place of the orange card in this order
    // is its place in the stack: below both at first, then between them, then on top.
    if (passed == 0) card(0, orange, raised);
    card(1, green);
    if (passed == 1) card(0, orange, raised);
    card(2, blue, passed == 2 ? raised : 0);
    if (passed == 2) card(0, orange, raised);
    pointer(s, {140, 60 + 70 * (1 - raised)}, during(t, 0.25, 0.7));
}

void coloring(Sketch& s, double t) {
    const bool done = t > 0.55;
    const double come = eased(t, 0.1, 0.4);
    disc(s, {100, 90}, 55, outlined(done ? green : light_gray, ink, 1.5));
    rect(s, {230, 30, 260, 60}, 6, outlined(orange, ink, 1));
    rect(s, {230, 75, 260, 105}, 6, outlined(green, ink, done ? 2 : 1));
    rect(s, {230, 120, 260, 150}, 6, outlined(blue, ink, 1));
    // The way ends at (248, 92), inside the green swatch, shortly before the disc turns green.
    pointer(s, {130 + 118 * come, 150 - 58 * come}, during(t, 0.5, 0.62));
}

void symbols(Sketch& s, double t) {
    struct Copy {
        Point at;
        double from;
    };
    // In the order of their times, because the loop lets the last copy that is due place the hand.
    constexpr Copy copies[] = {{{150, 55}, 0.1}, {{215, 120}, 0.25}, {{275, 60}, 0.4}};
    const Color& color = t > 0.65 ? green : orange;
    star(s, {60, 90}, 36, outlined(color, ink, 2));
    Point hand = copies[0].at;
    for (const Copy& copy : copies) {
        if (t > copy.from) star(s, copy.at, 24, plain_fill(color));
        if (t >= copy.from) hand = copy.at;
    }
    pointer(s, t > 0.65 ? Point{60, 95} : hand, during(t, 0.62, 0.68));
}

void tracing(Sketch& s, double t) {
    constexpr double radius = 52, cell = 40 / 3.0;
    constexpr Point picture{90, 90};
    for (int row = 0; row < 9; ++row)
        for (int column = 0; column < 9; ++column) {
            const Point at{30 + column * cell, 30 + row * cell};
            // Measured from the middle of the cell. In the middle row the outermost cells are 53.3
            // away and left out, the next ones 40 away and kept, so seven of nine remain.
            if (distance(at + Point{cell / 2, cell / 2}, picture) < radius)  // wider than it is: no gaps show
                s.rect("", {at.x, at.y, at.x + cell + 0.3, at.y + cell + 0.3}, orange);
        }
    s.add("", PathObject{circle({240, 90}, radius), FillRule::non_zero, outlined(orange, ink, 1.5)}).opacity =
        static_cast<float>(eased(t, 0.25, 0.55));
    s.path("", "M165 90H178", line(ink, 2));
    s.path("", "M176 84L184 90L176 96Z", plain_fill(ink));
}

void exporting(Sketch& s, double t) {
    const double done = eased(t, 0.3, 0.45);
    const Rect page{40 + 180 * done, 30 + 40 * done, 180 + 90 * done, 150 - 20 * done};
    // The circle shrinks with the page, which goes from 140 to 50 wide: its radius of 28 ends as
    // 10.
    const double size = page.width() / 140;
    rect(s, page, 4, outlined(white, ink, 1.5));
    s.circle("", page.center() - Point{0, 8 * size}, 28 * size, blue);
    if (done == 1) s.text("PNG", {page.center().x, 150}, 14, ink, bold, ParagraphAlign::center);
    pointer(s, {150 + 60 * done, 160 - 20 * done}, during(t, 0.25, 0.32));
}

struct DemoPlayer final : gui::View {
    explicit DemoPlayer(const Demo& demo) : demo(demo) {}

    gui::El render(gui::Window& window) override {
        const bool still = gui::reduced_motion();
        // The window may render for other reasons too; asking only while no step is pending keeps
        // the pace from doubling.
        if (!still && !next) next = gui::after(110, bind(&DemoPlayer::step));
        const int wanted = still ? demo_frames - 1 : frame;
        // Frames are drawn again only when their number changes. The -1 that drawn begins with
        // matches no frame, so the first render makes a picture.
        if (wanted != drawn) image = picture_of(demo, drawn = wanted, std::max(window.scale(), 1.5));
        const gui::El player =
            gui::row()
                .w(gui::full)
                .aspect(stage.width / stage.height)
                .radius(8)
                .clip()
                .border(1, gui::theme().border)
                .add(gui::picture(image).size(gui::full));
        return gui::row().w(gui::full).max_w(stage.width).add(player);
    }

    // Only a reference: the demo has to outlive the player, as the static rows in demos() do.
    const Demo& demo;

private:
    // Out of sight nobody renders, and so nobody asks for the next step.
    void step() {
        // Cleared before the notification, or render would find a step still pending and the
        // animation would stop.
        next = {};
        frame = (frame + 1) % demo_frames;
        notify();
    }

    int frame = demo_frames - 1, drawn = -1;  // begins with the finished picture
    gui::Image image;
    gui::Subscription next;
};

}  // namespace

std::span<const Demo> demos() {
    static constexpr Demo rows[] = {
        {"shapes", shapes}, {"colour", coloring}, {"text", typing},      {"combine", combine},
        {"layers", layers}, {"trace", tracing},   {"export", exporting}, {"symbols", symbols}};
    return rows;
}

gui::Image picture_of(const Demo& demo, int frame, double scale) {
    Sketch sketch("", stage);
    sketch.place = {};
    // With 28 frames t runs from 0 to 27/28 and never gets to 1, so a scene has to be finished
    // before that.
    demo.draw(sketch, static_cast<double>(frame) / demo_frames);
    return picture_of(sketch.state.drawing, sketch.page, stage.width * scale);
}

gui::Entity<gui::View> demo_player(std::string_view topic) {
    const auto found = std::ranges::find(demos(), topic, [](const Demo& demo) { return std::string_view(demo.topic); });
    // Comparing with a second call works because demos() gives the same static array each time.
    return found == demos().end() ? nullptr : gui::make<DemoPlayer>(*found);
}

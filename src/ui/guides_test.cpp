/*
 * Tests the tour, the checklist and the help section as a person meets them. Each test opens a
 * view on a `Stage`, sends it clicks or keys or starts a tour, and then reads bounds, texts or
 * counters. The tour is started after the view has opened, and the stage advances by 200 before
 * the bubble is read.
 */
#include <gtest/gtest.h>

#include "gui/test/described.h"
#include "ui/checklist.h"
#include "ui/empty_state.h"
#include "ui/help_section.h"
#include "ui/tour.h"

using namespace gui;

TEST(Tour, PlacesItsBubbleBesideTheTarget) {
    // The numbers imply a bubble 300 wide and 16 away from its target. It goes to the right (140 +
    // 16 = 156), to the left where the right is too narrow (1200 - 16 - 300 = 884), or centred
    // below (250 - 150 = 100, 130 + 16 = 146). Near the lower edge it goes above, and where no
    // side has room it sits at 8, 8.
    const struct {
        Size window;
        Rect target;
        Point bubble;
    } cases[] = {
        {{1280, 800}, {100, 200, 140, 240}, {156, 200}}, {{1280, 800}, {1200, 300, 1260, 330}, {884, 300}},
        {{500, 600}, {150, 100, 350, 130}, {100, 146}},  {{500, 600}, {150, 500, 350, 530}, {100, 294}},
        {{1280, 800}, {0, 0, 1280, 40}, {490, 56}},      {{200, 150}, {20, 20, 40, 40}, {8, 8}},
    };
    for (const auto& c : cases) {
        Stage t(c.window);
        const auto tour = make<Tour>();
        t.open<Described>([&] {
            const El target =
                row().at({.top = c.target.y0, .left = c.target.x0}).size(c.target.width(), c.target.height());
            return row().add(tour_target(target, "pen"), tour);
        });
        tour->start({{"pen", "Pen", "Draws paths."}}, t.window());
        t.advance(200);
        EXPECT_EQ(t.bounds("coach").x0, c.bubble.x);
        EXPECT_EQ(t.bounds("coach").y0, c.bubble.y);
    }
}

TEST(Tour, BringsItsTargetIntoSight) {
    Stage t({800, 300});
    const auto tour = make<Tour>();
    const State<double> scrolled;
    t.open<Described>([&] {
        // Lies 1000 down a page 300 high, so the bounds checked below hold only if the tour
        // scrolls the page through `scrolled`.
        const El target = tour_target(row().id("pen").size(40).shrink(0), "pen", scrolled);
        const El page =
            col().size(full).scroll_y(scrolled).add(row().h(1000).shrink(0), target, row().h(500).shrink(0));
        return row().size(full).add(page, tour);
    });
    tour->start({{"pen", "Pen", "Draws paths."}}, t.window());
    t.advance(200);
    EXPECT_GT(t.bounds("pen").y0, 0);
    EXPECT_LT(t.bounds("pen").y1, 300);
}

TEST(Tour, LeadsOnPastWhatIsMissingAndGivesTheFocusBack) {
    Stage t({800, 500});
    const auto tour = make<Tour>();
    int clicked = 0;
    t.open<Described>([&] {
        return row().items(Start).add(
            tour_target(row().id("pen").size(40).focusable().on_click([&] { ++clicked; }), "pen"),
            row().id("other").size(40).on_click([&] { ++clicked; }), tour);
    });
    std::string ended;
    const Subscription end =
        subscribe<TourEnded>(tour, [&](const TourEnded& e) { ended += e.skipped ? "skipped " : "done "; });
    t.click("pen");
    const Focus before = t.window().focused();

    const std::vector<TourStep> steps = {{"pen", "Pen", ""}, {"gone", "Gone", ""}, {"pen", "Again", ""}};
    tour->start(steps, t.window());
    t.advance(200);
    EXPECT_NE(t.text("coach").find("Step 1 of 3"), std::string::npos);
    // The first click came before the tour, so 2 means that the target still takes presses during
    // it. The other element can't be clicked.
    t.click("pen");
    EXPECT_EQ(clicked, 2);
    EXPECT_ANY_THROW(t.click("other"));
    // The second step has no target in the view, so one press leads from step 1 to step 3. The
    // count still includes it.
    t.click("tour-next");
    t.advance(200);
    EXPECT_NE(t.text("coach").find("Step 3 of 3"), std::string::npos);
    t.click("tour-next");
    EXPECT_FALSE(t.shows("tour"));
    EXPECT_EQ(t.window().focused(), before);

    tour->start(steps, t.window());
    // Three inputs may add only one "skipped " between them; a second ending would fail the
    // comparison.
    t.key("left");
    t.press({790, 490});  // beside it
    t.key("escape");
    EXPECT_EQ(ended, "done skipped ");
}

TEST(Checklist, HintsAtTheFirstStepThatIsNotDone) {
    Stage t({400, 400});
    int closed = 0;
    Checklist guide{
        .id = "guide",
        .title = "Make it yours",
        .steps = {{"Type your name", true}, {"Pick a colour"}, {"Save", true}},
        .hint = "Click the shape first.",
        .on_close = [&] { ++closed; }};
    const auto view = t.open<Described>([&] { return row().items(Start).add(guide); });
    // Of the steps only the open one shows its number, and the hint follows it although a later
    // step is done.
    EXPECT_EQ(t.text("guide"), "Make it yours Type your name 2 Pick a colour Click the shape first. Save");
    EXPECT_FALSE(t.shows("guide-done"));
    guide.steps[1].done = true;
    view->notify();
    t.click("guide-done");
    t.click("close");
    EXPECT_EQ(closed, 2);
}

TEST(HelpSection, ExplainsItselfToTheKeyboardInPlace) {
    Stage t({300, 200});
    t.open<Described>([] {
        return row().items(Start).id("panel").add(
            HelpSection{.id = "colours", .title = "Colours in this file", .body = "Click to use."});
    });
    // A click must leave the body hidden; only the focus that Tab brings shows it.
    t.click("colours");
    EXPECT_EQ(t.text("panel"), "Colours in this file");
    t.key("tab");
    EXPECT_EQ(t.text("panel"), "Colours in this file Click to use.");
}

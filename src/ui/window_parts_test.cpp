/*
 * Drives single widgets in a headless Stage, as a user would: it clicks, drags, presses keys and
 * lets time pass, then asks by id what is shown. The views read local variables by reference, so a
 * test changes a variable, calls notify and looks again. Time moves by advance, so the waits for
 * toasts and jobs are exact. Menus, toasts and jobs are set outside the views, so the job test
 * clears its list between its parts.
 */
#include <gtest/gtest.h>

#include "gui/core/job.h"
#include "gui/platform/headless.h"
#include "gui/test/described.h"
#include "ui/easing.h"
#include "ui/icon_button.h"
#include "ui/title_bar.h"
#include "ui/toast.h"

using namespace gui;

TEST(OverflowRow, HidesWhatHasNoRoomAndBringsItBack) {
    Stage t({600, 100});
    double width = 400;
    bool start_aligned = false, panel = false;
    std::string chosen;
    // Five of these with gaps of 4 need 5 * 60 + 4 * 4 = 316. Control 2 alone may shrink, and it
    // alone gets no menu entry below.
    const auto control = [](int i) { return row().id({"control", i}).size(60, 28).shrink(i == 2 ? 1 : 0); };
    const auto view = t.open<Described>([&] {
        OverflowRow shown{.id = "row", .gap = 4, .start_aligned = start_aligned};
        for (int i = 0; i < 5; ++i) {
            shown.children.push_back({control(i)});
            if (i != 2)
                shown.children.back().entry =
                    MenuEntry{.label = "Control " + std::to_string(i), .run = [&, i] { chosen += std::to_string(i); }};
        }
        if (panel)
            shown.overflow_renderer = [control] {
                // The popover gets controls of its own here, so none needs a menu entry and
                // control 2 may leave the row too.
                std::vector<OverflowChild> all;
                for (int i = 0; i < 5; ++i) all.push_back({control(i)});
                return all;
            };
        // Without shrink(0) the outer row could squeeze this one, and the widths of the cases
        // would not hold.
        return row().items(Start).add(row().size(width, 40).shrink(0).add(std::move(shown)));
    });
    // Writes what is visible as digits, with a plus for the button: "1234+" means that control 0
    // is hidden.
    const auto shown = [&] {
        std::string all;
        for (int i = 0; i < 5; ++i)
            if (t.shows("control#" + std::to_string(i))) all += std::to_string(i);
        return all + (t.shows("row-more-button") ? "+" : "");
    };
    const struct {
        const char* name;
        double width;
        bool start_aligned, panel;
        const char* shown;
    } cases[] = {
        {"all fit", 316, false, false, "01234"},
        {"the button needs room too", 315, false, false, "1234+"},
        {"without an entry, a control stays", 100, false, false, "2+"},
        {"and gives way where it can", 50, false, false, "2+"},
        {"from the start, the last ones go", 230, true, false, "012+"},
        {"a panel takes any", 100, false, true, "0+"},
        {"and they come back", 400, false, false, "01234"},
    };
    // The cases share one view and run in order: the last one widens a row that has just hidden
    // controls.
    for (const auto& c : cases) {
        width = c.width;
        start_aligned = c.start_aligned;
        panel = c.panel;
        view->notify();
        EXPECT_EQ(shown(), c.shown) << c.name;
    }
    // Less than 316, so control 0, the first to go, can be reached by its menu entry alone.
    width = 250;
    view->notify();
    t.click("row-more-button");
    t.click("Control 0");
    EXPECT_EQ(chosen, "0");
    panel = true;
    view->notify();
    t.click("row-more-button");
    EXPECT_TRUE(t.shows("popover/control#4"));
}

TEST(TitleBar, MovesTheWindowByItsFreeSpaceAlone) {
    Stage t({800, 300});
    int shared = 0;
    set_menus([] {
        return std::vector<AppMenu>{
            {tr("File"),
             {{.kind = MenuItem::Kind::separator}, {.kind = MenuItem::Kind::submenu, .label = tr("Recent")}}}};
    });
    t.open<Described>([&] {
        return col().add(TitleBar{
            .leading = {row().id("home").size(28)},
            .trailing = {{row().add(IconButton{.id = "share", .icon = {"link"}, .on_click = [&] { ++shared; }})}},
            .title = row().id("title").size(100, 18),
            .menu = MenuStrip{}});
    });
    // Drags from the middle of the element and tells whether the window went along. The flag is
    // cleared first, or an earlier drag would count.
    const auto moves = [&](std::string_view id) {
        auto& window = *t.platform().windows[0];
        window.moved = false;
        const Point start = t.bounds(id).center();
        t.drag(start, start + Point{20, 5});
        return window.moved;
    };
    EXPECT_TRUE(moves("title"));
    EXPECT_FALSE(moves("home"));
    EXPECT_FALSE(moves("share"));
    t.click("share");
    EXPECT_EQ(shared, 1);
    t.click("app-menu#0");
    EXPECT_TRUE(t.shows("app-menu#0/Recent"));
    t.key("escape");
    t.click("maximize");
    EXPECT_TRUE(t.window().maximized());
    // The buttons keep to the right edge, from 662 to 800, also when maximized.
    EXPECT_EQ(t.bounds("caption-buttons"), (Rect{800 - 138, 0, 800, 39}));
}

TEST(Toast, GoesByItselfUnlessItIsSticky) {
    Stage t({600, 200});
    int retried = 0;
    t.open<Described>([](Window& window) { return row().add(toast_view(window)); });
    // The second toast replaces the first at 5000. At 9000 it is 4000 old and stays, at 13000 it
    // is 8000 old and gone; a timer left over from the first would have closed it early.
    show_toast({.message = "Exported"});
    t.advance(5000);
    show_toast({.message = "Copied"});
    t.advance(4000);  // the first one's time is over
    EXPECT_EQ(t.text("toast"), "Copied");
    t.advance(4000);
    EXPECT_FALSE(t.shows("toast"));
    // The last value makes it sticky: it outlasts 20 seconds and goes when its action is clicked.
    show_toast({"No connection", Toast::Action{"Try again", [&] { ++retried; }}, true});
    t.advance(20000);
    t.click("toast-action");
    EXPECT_EQ(retried, 1);
    EXPECT_FALSE(t.shows("toast"));
}

TEST(Toast, ShowsJobsThatTakeTheirTime) {
    Stage t({600, 200});
    t.open<Described>([](Window& window) { return row().add(toast_view(window)); });
    const auto job = std::make_shared<RunningJob>();
    job->name = "Exporting…";
    job->can_stop = true;
    add_job(job);
    // A job shows up only after about a second: not at 900, but at 1100.
    t.advance(900);
    EXPECT_FALSE(t.shows("job#0"));
    t.advance(200);
    EXPECT_EQ(t.text("job#0"), "Exporting… Cancel");
    // There is no bar before the job reports how far it is.
    EXPECT_FALSE(t.shows("job-part"));
    job->progress.at(0.5);
    t.advance(200);
    EXPECT_TRUE(t.shows("job-part"));
    t.click("job-stop");
    EXPECT_TRUE(job->progress.stopped());
    // The row goes at once, though the job stays in the list until remove_job.
    EXPECT_FALSE(t.shows("job#0"));
    remove_job(job);

    // Finds the new jobs by index, which needs the list to be empty at the start.
    for (int i = 0; i != 2; ++i) {
        add_job(std::make_shared<RunningJob>());
        running_jobs()[i]->name = "Saving…";
    }
    t.advance(1100);
    EXPECT_TRUE(t.shows("job#0"));
    EXPECT_FALSE(t.shows("job#1")) << "it says the same";
    while (!running_jobs().empty()) remove_job(std::shared_ptr(running_jobs()[0]));

    // These have equal names too, but each can be stopped, so they are not merged; five rows are
    // the limit.
    for (int i = 0; i != 100; ++i) {
        add_job(std::make_shared<RunningJob>());
        running_jobs()[i]->can_stop = true;
    }
    t.advance(1100);
    EXPECT_TRUE(t.shows("job#4"));
    EXPECT_FALSE(t.shows("job#5"));
    // Goes over a copy, because remove_job changes the list.
    for (const auto& each : std::vector(running_jobs())) remove_job(each);
}

TEST(Easing, SlowsDown) {
    // Half the time covers 0.878 of the way. Times before 0 and after 1 are held at the ends.
    const struct {
        double time, at;
    } cases[] = {{-1, 0}, {0, 0}, {0.25, 0.607}, {0.5, 0.878}, {0.75, 0.976}, {1, 1}, {2, 1}};
    for (const auto& c : cases) EXPECT_NEAR(ease_decelerate(c.time), c.at, 1e-3);
}

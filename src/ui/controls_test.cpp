#include <gtest/gtest.h>

#include "gui/test/described.h"
#include "ui/fit_label.h"
#include "ui/icon_button.h"
#include "ui/segmented_control.h"
#include "ui/text_button.h"

using namespace gui;

namespace {

struct Undo {
    static constexpr auto name = "vector::Undo";
    bool operator==(const Undo&) const = default;
};

}  // namespace

TEST(Buttons, ActOnClicksAndPlainKeysAndLeaveTheFocus) {
    Stage t({300, 60});
    int undone = 0, pressed = 0, reached_panel = 0;
    t.open<Described>([&] {
        return row()
            .id("panel")
            .focusable()
            .on<Undo>([&] { ++undone; })
            .on_key([&] { ++reached_panel; })
            .add(IconButton{.id = "undo", .icon = {"undo-2"}, .tip = {tr("Undo")}, .action = Undo{}},
                 IconButton{.id = "off", .icon = {"undo-2"}, .action = Undo{}, .disabled = true},
                 TextButton{.id = "go", .label = tr("Next"), .on_click = [&] { ++pressed; }});
    });
    t.press({290, 50});
    t.release();
    const Focus panel = t.window().focused();
    for (const char* id : {"undo", "off", "go"}) t.click(id);
    t.right_click("go");
    EXPECT_EQ(undone, 1);
    EXPECT_EQ(pressed, 1);
    EXPECT_TRUE(panel && t.window().focused() == panel);

    t.key("tab");
    t.key("tab");
    for (const char* key : {"enter", "space", "shift-enter", "ctrl-space"}) t.key(key);
    EXPECT_EQ(pressed, 3);
    EXPECT_EQ(reached_panel, 4);  // both tabs, and the keys with modifiers
}

TEST(IconButton, HidesItsTipOnceItIsPressedUntilThePointerComesAgain) {
    Stage t({300, 200});
    t.open<Described>([] {
        return row().items(Start).add(IconButton{.id = "undo", .icon = {"undo-2"}, .tip = {tr("Undo")}});
    });
    const auto tip_after_hover = [&] {
        t.hover("undo");
        t.advance(800);
        return t.shows("tip");
    };
    EXPECT_TRUE(tip_after_hover());
    t.click("undo");
    EXPECT_FALSE(tip_after_hover());
    t.move({250, 150});
    EXPECT_TRUE(tip_after_hover());
}

TEST(SegmentedControl, MovesWithinItsEnds) {
    Stage t({400, 60});
    std::size_t selected = 0;
    int left_over = 0;
    const auto view = t.open<Described>([&] {
        return row()
            .on_key([&] { ++left_over; })
            .add(SegmentedControl{
                .id = "look",
                .segments = {{tr("System")}, {tr("Light")}, {tr("Dark")}},
                .selected = selected,
                .on_change = [&](std::size_t chosen, Window& window) {
                    selected = chosen;
                    window.refresh();
                }});
    });
    t.click("look/#1");
    const struct {
        const char* key;
        std::size_t selected;
    } steps[] = {{"right", 2}, {"down", 2}, {"home", 0}, {"left", 0}, {"end", 2}, {"up", 1}, {"ctrl-right", 1}};
    for (const auto& step : steps) {
        t.key(step.key);
        EXPECT_EQ(selected, step.selected) << step.key;
    }
    EXPECT_EQ(left_over, 3);  // those that changed nothing
    // Two paddings of 12 and 24 for a label each, gaps of 2 and the inset.
    EXPECT_GE(t.bounds("look").width(), 3 * 48 + 2 * 2 + 4);
}

TEST(SegmentedControl, LendsLongLabelsTheRoomThatShortOnesSpare) {
    Stage t({600, 60});
    double width = 0;
    const auto view = t.open<Described>([&] {
        return row().items(Start).add(row().w(width).add(SegmentedControl{
            .id = "ends",
            .segments = {{tr("Cut")}, {tr("A label of some length")}, {tr("Cut")}},
            .compact = true,
            .full_width = true,
            .lends_room = true}));
    });
    const struct {
        double width;
        bool shares_equally;
    } cases[] = {{590, true}, {240, false}, {150, true}};  // at last, nothing is left to lend
    for (const auto& c : cases) {
        width = c.width;
        view->notify();
        t.settle();
        EXPECT_EQ(std::abs(t.bounds("ends/#0").width() - t.bounds("ends/#1").width()) < 1, c.shares_equally) << c.width;
        EXPECT_NEAR(t.bounds("ends").width(), c.width, 1e-3);
    }
}

TEST(FitLabel, ExplainsWhatItCutsOff) {
    const char* const whole = "A name that needs some room";
    double width = 300;
    Text shorter;
    Stage t({400, 100});
    const auto view = t.open<Described>([&] {
        return row().items(Start).add(row().w(width).add(FitLabel{"label", whole, 60, shorter}));
    });
    const struct {
        double width;
        const char *shorter, *shown;
        bool tip;
    } cases[] = {
        {300, "", whole, false},     {100, "", whole, true},     {40, "", "", false},
        {300, "Name", whole, false}, {50, "Name", "Name", true}, {25, "Name", "", false},
    };
    for (const auto& c : cases) {
        width = c.width;
        shorter = c.shorter;
        view->notify();
        t.move({390, 90});
        t.hover("label");
        t.advance(800);
        EXPECT_EQ(t.shows("tip"), c.tip) << c.width;
        EXPECT_EQ(t.text("label"), c.shown) << c.width;
    }
}

#include <gtest/gtest.h>

#include "gui/kit/controls.h"
#include "gui/kit/number_field.h"
#include "gui/test/stage.h"
#include "gui/window/window_parts.h"

using namespace gui;

namespace {

struct Log : Object {
    std::string heard;
    void hear(std::string what) { heard += what + ' '; }
    auto hears(std::string what) { return bind(&Log::hear, std::move(what)); }
};

struct Sheet : View {
    Entity<Log> log;
    double size = 10;
    bool straight = false, has_buttons = true;

    explicit Sheet(Entity<Log> log) : log(log) {}
    void set_size(double value) {
        size = value;
        notify();
    }
    void set_straight(bool on) {
        straight = on;
        notify();
    }
    void apply(Window& window) {
        log->hear("apply" + std::to_string(int(size)) + (straight ? "-straight" : ""));
        window.close_dialog();
    }
    El render(Window&) override {
        El all = col().add(row().add(NumField{.id = "size", .value = size, .on_change = bind(&Sheet::set_size)}),
                           CheckBox{.id = "straight", .label = "Straight", .on_change = bind(&Sheet::set_straight)});
        if (has_buttons)
            all.add(Button{.id = "cancel", .label = "Cancel", .on_click = [](Window& w) { w.close_dialog(); }},
                    Button{.id = "ok", .label = "OK", .kind = ButtonKind::primary, .on_click = bind(&Sheet::apply)});
        return all;
    }
};

struct Room : View {
    El render(Window&) override { return row().add(row().id("canvas").size(50).focusable()); }
};

}  // namespace

TEST(Dialog, EnterAppliesWhatWasJustTyped) {
    Stage t({500, 400});
    t.open<Room>();
    t.click("canvas");
    const Focus canvas = t.window().focused();
    const auto log = make<Log>();
    const auto open = [&] { t.window().open_dialog(make<Sheet>(log), 300, log->hears("dismissed")); };
    open();
    t.type("2*21");  // the first field has the focus
    t.key("enter");
    EXPECT_FALSE(t.window().dialog_open());
    EXPECT_EQ(t.window().focused(), canvas);
    open();
    t.key("tab");
    t.key("space");
    t.key("tab");
    t.key("enter");  // on Cancel
    open();
    t.click("straight");
    t.key("enter");  // a box leaves it to the default button
    open();
    t.key("escape");
    EXPECT_EQ(log->heard, "apply42 apply10-straight dismissed ");
}

TEST(Dialog, AClickOutsideLeavesFormsAlone) {
    Stage t({500, 400});
    t.open<Room>();
    const auto log = make<Log>();
    const auto picker = make<Sheet>(log);
    picker->has_buttons = false;
    t.window().open_dialog(picker, 300, log->hears("picker"));
    t.window().open_dialog(make<Sheet>(log), 300, log->hears("form"));
    const auto click_outside = [&] {
        t.press({5, 5});
        t.release();
    };
    click_outside();
    EXPECT_EQ(log->heard, "");
    EXPECT_TRUE(t.window().focus_in_modal());
    t.click("cancel");
    click_outside();
    EXPECT_EQ(log->heard, "picker ");
    EXPECT_FALSE(t.window().dialog_open());
}

TEST(Dialog, TabReachesWhatASmallWindowHides) {
    Stage t({300, 130});
    t.open<Room>();
    const auto log = make<Log>();
    t.window().open_dialog(make<Sheet>(log), 300);
    EXPECT_FALSE(t.shows("ok"));
    for (int i = 0; i < 3; ++i) t.key("tab");
    EXPECT_TRUE(t.shows("ok"));
    t.key("enter");
    EXPECT_EQ(log->heard, "apply10 ");
}

TEST(Dialog, AQuestionHasOneAnswer) {
    Stage t({500, 400});
    t.open<Room>();
    std::string answers;
    const auto ask = [&] {
        t.window().prompt("Save?", "Or lose it.", {"Save", "Don’t Save", "Cancel"}, [&](std::size_t answer) {
            answers += std::to_string(answer);
        });
        t.settle();
    };
    ask();
    t.answer("Don’t Save");
    ask();
    t.press(t.reach("answer#0"));
    t.release();
    EXPECT_EQ(answers, "1") << "a double click is meant for one question";
    t.advance(500);
    t.key("enter");
    ask();
    t.key("escape");
    EXPECT_EQ(answers, "102");
    EXPECT_FALSE(t.window().dialog_open());
}

TEST(Dialog, WhatWasMeantForTheDrawingAnswersNoQuestionOfAJob) {
    Stage t({500, 400});
    t.open<Room>();
    int answer = -1;
    post([&] {
        t.window().prompt("Replace?", "", {"Replace", "Cancel"}, [&](std::size_t given) { answer = int(given); });
    });
    t.settle();
    for (const char* key : {"a", "space", "enter", "escape"}) {
        t.advance(400);
        t.key(key);
        EXPECT_EQ(answer, -1) << key;
    }
    t.press(t.reach("answer#0"));
    t.release();
    EXPECT_EQ(answer, -1);
    t.advance(600);
    t.key("space");
    EXPECT_EQ(answer, 0);
}

// As when the first click keeps the program busy, and the next ones wait for it.
TEST(Dialog, NothingIsPressedOrTypedThatAFrameWouldHaveChanged) {
    Stage t({500, 400});
    t.open<Room>();
    const auto log = make<Log>();
    Window::Parts& input = t.window().parts();
    t.window().prompt("Save?", "", {"Save", "Cancel"}, log->hears("saved"));
    t.settle();
    const Point save = t.reach("answer#0");
    for (const auto kind : {Mouse::down, Mouse::up, Mouse::down, Mouse::up}) {
        Mouse mouse{.kind = kind, .at = save, .button = MouseButton::left};
        input.mouse(mouse);
    }
    t.window().open_dialog(make<Sheet>(log), 300);
    for (const char* name : {"7", "enter"}) {
        Key key{.key = name, .typed = name == std::string("7") ? "7" : ""};
        input.key(key);
    }
    EXPECT_EQ(log->heard, "saved apply7 ");
}

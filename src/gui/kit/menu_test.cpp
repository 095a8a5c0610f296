#include "gui/kit/menu.h"

#include <gtest/gtest.h>

#include "gui/kit/popover.h"
#include "gui/test/described.h"
#include "gui/test/stage.h"

using namespace gui;

namespace {

struct Paste {
    static constexpr auto name = "test::Paste";
    bool operator==(const Paste&) const = default;
};

struct Editor : View {
    std::string heard;
    void hear(std::string what) { heard += what + ' '; }
    auto hears(std::string what) { return bind(&Editor::hear, std::move(what)); }

    void fill(Menu& menu) {
        menu.separator();
        menu.heading("Fruit");
        for (const char* name : {"Apple", "Apricot", "Banana"}) menu.item(name, hears(name));
        menu.item("Blackberry", hears("no")).disabled();
        menu.separator();
        menu.separator();
        menu.item(tr("Paste"), Paste{});
        menu.submenu("More", [plum = hears("plum"), quince = hears("quince")](Menu& more) {
            more.item("Plum", plum);
            more.submenu("Rare", [quince](Menu& rare) { rare.item("Quince", quince); });
        });
    }

    El render(Window&) override {
        El canvas = row().id("canvas").size(300, 100).focusable().on<Paste>(hears("pasted")).on_click(hears("click"));
        return col().add(MenuButton{.id = "menu", .label = "Menu", .menu = bind(&Editor::fill)},
                         with_context_menu(canvas, bind(&Editor::fill)), row().id("field").h(30).focusable());
    }
};

struct Colors : View {
    bool open = false;
    void set_open(bool on) {
        open = on;
        notify();
    }
    El render(Window&) override {
        El button = row().id("button").size(60, 30).focusable().on_click(bind(&Colors::set_open, true));
        if (open)
            button.add(Popover{
                .content =
                    [](Window&) {
                        return row().add(row().id("a").size(20).focusable(), row().id("b").size(20).focusable());
                    },
                .on_close = bind(&Colors::set_open, false)});
        return row().add(button, row().id("other").size(60, 30).focusable());
    }
};

}  // namespace

TEST(Menu, WorksByKeyboard) {
    const struct {
        const char *name, *keys, *chosen;
    } cases[] = {
        {"the first item", "enter", "Apple "},
        {"further down", "down down space", "Banana "},
        {"over what cannot be chosen", "down down down enter", ""},
        {"around the end", "up up up enter", "Banana "},
        {"into a submenu", "end right enter", "plum "},
        {"back from it", "end right left home enter", "Apple "},
        {"escape leaves one menu after the other", "end enter escape up up enter", "Banana "},
        {"escape closes", "escape enter escape", ""},
        {"by its first letter", "b enter", "Banana "},
        {"the next one with the same letter", "a enter", "Apricot "},
        {"and the first again", "a a enter", "Apple "},
        {"by more letters", "a p r enter", "Apricot "},
        {"by those of each submenu", "m right r right enter", "quince "},
    };
    Stage t({300, 400});
    const auto editor = t.open<Editor>();
    for (const auto& c : cases) {
        t.click("field");
        t.window().focus_previous();
        t.window().focus_previous();  // the button
        t.key("enter");
        editor->heard.clear();
        for (std::string_view keys = c.keys; !keys.empty();) {
            const std::size_t end = std::min(keys.find(' '), keys.size());
            t.key(keys.substr(0, end));
            keys.remove_prefix(std::min(end + 1, keys.size()));
        }
        EXPECT_EQ(editor->heard, c.chosen) << c.name;
        while (t.shows("popover")) t.key("escape");
        t.advance(2000);
    }
}

TEST(Menu, WholeNamesComeBeforeLongerOnes) {
    Stage t({300, 400});
    std::string chosen;
    const auto fill = [&](gui::Menu& menu) {
        for (const char* name : {"Inter", "Inter Black"})
            menu.item(name, [&, name](Window&) { chosen = name; }).checked(std::string_view(name) == "Inter");
    };
    t.open<Described>([&] { return row().add(MenuButton{.id = "menu", .label = "Font", .menu = fill}); });
    t.click("menu");
    for (const char* key : {"i", "n", "t", "e", "r", "enter"}) t.key(key);
    EXPECT_EQ(chosen, "Inter");
}

TEST(Menu, ActionsStartFromWhatHadTheFocus) {
    Stage t({300, 400});
    const auto editor = t.open<Editor>();
    t.click("canvas");
    const Focus canvas = t.window().focused();
    t.click("menu");
    EXPECT_NE(t.window().focused(), canvas);
    t.click("menu/Paste");
    EXPECT_EQ(editor->heard, "click pasted ");
    EXPECT_EQ(t.window().focused(), canvas);
    t.click("field");
    t.click("menu");
    t.click("menu/Paste");  // nobody takes it there
    t.right_click("canvas");
    t.click("context-menu-canvas/Paste");
    EXPECT_EQ(editor->heard, "click pasted pasted ");
    t.key("menu");
    t.key("end");
    EXPECT_TRUE(t.shows("context-menu-canvas/Apple"));
}

TEST(Menu, OpensAndClosesByThePointer) {
    Stage t({300, 400});
    const auto editor = t.open<Editor>();
    t.click("menu");
    t.hover("menu/More");
    t.advance(300);
    t.hover("menu/Banana");
    EXPECT_FALSE(t.shows("More/Plum"));
    t.hover("menu/More");
    t.advance(300);
    t.hover("More/Rare");
    t.advance(300);
    t.click("More/Rare");  // it is open already
    EXPECT_TRUE(t.shows("Rare/Quince"));
    t.click("More/Plum");
    EXPECT_EQ(editor->heard, "plum ");

    t.click("menu");  // elsewhere: closes it, and does nothing else
    t.press({290, 390});
    t.release();
    EXPECT_FALSE(t.shows("popover"));
    // In one go, from the button to an item.
    t.press(t.bounds("menu").center());
    for (const char* item : {"menu/Apple", "menu/Banana"}) t.move(t.bounds(item).center());
    t.release();
    EXPECT_EQ(editor->heard, "plum Banana ");
    // The right button opens the next one at once.
    t.press({20, 60}, MouseButton::right);
    t.release();
    t.press({280, 100}, MouseButton::right);
    t.release();
    EXPECT_TRUE(t.shows("context-menu-canvas/Apple"));
    EXPECT_GT(t.bounds("popover").x0, 100);
}

TEST(Menu, ThousandsOfItemsScroll) {
    struct Fonts : View {
        int chosen = 1500;
        void choose(int number) { chosen = number; }
        El render(Window&) override {
            std::vector<std::pair<Text, int>> all;
            for (int i = 0; i < 3000; ++i) all.emplace_back("Font " + std::to_string(i), i);
            return row().items(Start).add(
                DropDown<int>{.id = "fonts", .choices = all, .value = chosen, .on_change = bind(&Fonts::choose)});
        }
    };
    Stage t({300, 400});
    const auto fonts = t.open<Fonts>();
    t.click("fonts");
    EXPECT_TRUE(t.shows("Font 1500"));
    EXPECT_FALSE(t.shows("Font 1400"));
    EXPECT_LE(t.bounds("popover").height(), 400 - 56);
    t.key("up");
    t.key("enter");
    EXPECT_EQ(fonts->chosen, 1499);
}

TEST(Popover, KeepsTabAndGivesTheFocusBack) {
    Stage t({300, 200});
    const auto colors = t.open<Colors>();
    t.key("tab");
    const Focus button = t.window().focused();
    t.key("enter");
    t.key("tab");
    const Focus first = t.window().focused();
    t.key("tab");
    t.key("tab");
    EXPECT_EQ(t.window().focused(), first);
    t.key("escape");
    EXPECT_FALSE(colors->open);
    EXPECT_EQ(t.window().focused(), button);

    t.click("button");
    t.click("a");
    EXPECT_TRUE(colors->open);
    EXPECT_THROW(t.click("other"), std::runtime_error);
    t.press(t.bounds("other").center());
    t.release();
    EXPECT_FALSE(colors->open);
    EXPECT_EQ(t.window().focused(), button);
}

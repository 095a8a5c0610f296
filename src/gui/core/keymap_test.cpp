/*
 * Checks with two tables of cases which action a key press finds and how shortcuts are spelled for
 * people. The first test sends made-up key presses through bound_action and compares the text
 * inside the action that it finds; the second compares labels, in English and then in German.
 */
#include "gui/core/keymap.h"

#include <gtest/gtest.h>

#include "base/texts.h"

using namespace gui;

namespace {
// The text tells the actions apart, so that a failed case shows which binding won.
struct Command {
    static constexpr auto name = "test::Command";
    std::string what;
    bool operator==(const Command&) const = default;
};
}  // namespace

TEST(Keymap, TheDeepestContextWinsThenTheLatestBinding) {
    // The order is part of the test: of the two bindings for "v" in Canvas, the later one has to
    // win.
    const std::vector<KeyBinding> bindings = {
        {"ctrl-y", Command{"outline"}, "Editor"},
        {"ctrl-y", Command{"redo"}, "Canvas"},
        {"ctrl-shift-]", Command{"front"}, "Canvas"},
        {"ctrl-+", Command{"zoom"}, "Editor"},
        {"ctrl-=", Command{"zoom"}, "Editor"},
        {"ctrl-/", Command{"keys"}, "Editor"},
        {"ctrl-q", Command{"quit"}},
        {"ctrl-1", Command{"actual size"}, "Editor"},
        {"v", Command{"select"}, "Canvas"},
        {"v", Command{"move"}, "Canvas"},
    };
    // The second argument is the character that a keyboard layout gives for these keys. Without
    // it, the key's own name stands in.
    const auto press = [](std::string_view keys, std::string character = {}) {
        Key key = parse_keys(keys);
        key.character = character.empty() ? key.key : character;
        return key;
    };
    // An empty result means that no binding matches. With "+" typed, ctrl-1 finds "ctrl-+" before
    // its own binding; with "&" no character matches, so the key decides. With shift and "!"
    // neither pass finds anything, since the key "1" is bound without shift.
    const struct {
        const char* name;
        Key key;
        std::vector<std::string_view> contexts;
        std::string expected;
    } cases[] = {
        {"on the canvas", press("ctrl-y"), {"Editor", "Canvas"}, "redo"},
        {"in a panel", press("ctrl-y"), {"Editor"}, "outline"},
        {"the latest of equals", press("v"), {"Editor", "Canvas"}, "move"},
        {"without a context, everywhere", press("ctrl-q"), {}, "quit"},
        {"shift hides the bracket", press("ctrl-shift-]", "}"), {"Editor", "Canvas"}, "front"},
        {"plus behind shift", press("ctrl-shift-=", "+"), {"Editor"}, "zoom"},
        {"a German slash", press("ctrl-shift-7", "/"), {"Editor"}, "keys"},
        {"a French 1 gives an ampersand", press("ctrl-1", "&"), {"Editor"}, "actual size"},
        {"a Czech one a plus", press("ctrl-1", "+"), {"Editor"}, "zoom"},
        {"and a digit behind shift", press("ctrl-shift-1", "1"), {"Editor"}, "actual size"},
        {"an American one does not", press("ctrl-shift-1", "!"), {"Editor"}, ""},
        {"another modifier", press("ctrl-alt-y"), {"Editor", "Canvas"}, ""},
        {"a capital is no small letter", press("shift-v", "V"), {"Editor", "Canvas"}, ""},
    };
    for (const auto& c : cases) {
        const AnyAction* found = bound_action(bindings, c.key, c.contexts);
        // The cast holds because all bindings above carry a Command.
        EXPECT_EQ(found ? static_cast<const Command*>(found->value())->what : "", c.expected) << c.name;
    }
}

TEST(Keymap, KeysAreNamedForPeople) {
    // The modifiers come out in one fixed order however they are written, and an unknown one such
    // as "Ctrl-" is left out.
    const struct {
        const char *keys, *label;
    } cases[] = {
        {"ctrl-shift-z", "Ctrl+Shift+Z"},
        {"shift-ctrl-z", "Ctrl+Shift+Z"},
        {"secondary-s", "Ctrl+S"},
        {"cmd-k", "Win+K"},
        {"alt-left", "Alt+←"},
        {"escape", "Esc"},
        {"ctrl--", "Ctrl+-"},
        {"-", "-"},
        {"ctrl-", "Ctrl+"},
        {"Ctrl-z", "Z"},
        {"ctrl-ö", "Ctrl+Ö"},
        {"", ""}};
    for (const auto& c : cases) EXPECT_EQ(shortcut_label(c.keys), c.label) << c.keys;
    set_language(Language::de);
    EXPECT_EQ(shortcut_label("ctrl-shift-delete"), "Strg+Umschalt+Entf");
    // The language outlives this test, so later ones would get German labels without this.
    set_language(Language::en);
}

// The commands of the editor. Menus, keys, buttons, the command search and the AI tools all read one table.
#pragma once

#include <span>
#include <string_view>

#include "base/texts.h"
#include "gui/core/action.h"
#include "state/preferences.h"

struct Editor;

struct MenuPlace {
    Tr names[3] = {};  // from the menu bar inwards
};
struct Keys {
    const char* keys = "";        // several stand apart by spaces
    const char* context = "";     // the key context in which they work
    const char* shown = nullptr;  // in the command search, when not the first keys
};
struct Find {
    int place = 0;           // in the command search; 0: not there
    const char* words = "";  // other names people know, in English
    Tr title = {};           // when it differs from the label
};

struct Action {
    const char* name;
    MenuPlace menu;
    Tr label;
    Keys keys = {};
    Find find = {};
    void (*run)(Editor& editor, std::size_t number) = nullptr;
    bool Preferences::*flips = nullptr;  // instead of `run`: a switch with a check mark
};

std::span<const Action> all_actions();  // in the order of the menus, with separators
void use_actions();                     // once, at the start: binds their keys, and disables what is not there yet
const Action& action_named(std::string_view name);

// The number tells apart what one action can mean, such as the recent file to open.
void run(Editor& editor, const Action& action, std::size_t number = 0);
void run(Editor& editor, std::string_view name, std::size_t number = 0);

// To `gui` all rows are one type of action that points at its row.
struct EditorAction {
    static constexpr auto name = "vector::Action";
    const Action* row = nullptr;
    std::size_t number = 0;

    bool operator==(const EditorAction&) const = default;
};
inline void run_action(Editor& editor, const EditorAction& action) { run(editor, *action.row, action.number); }
inline EditorAction action(std::string_view name, std::size_t number = 0) { return {&action_named(name), number}; }

// A handler for a row: call<arrange, ArrangeOrder::front>.
template <auto f, auto... arguments>
constexpr auto call = +[](Editor& editor, std::size_t) { f(editor, arguments...); };

// The application: its windows, keys and menus, and what the desktop offers.
#pragma once

#include <any>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/texts.h"
#include "gui/core/action.h"
#include "gui/core/style.h"
#include "gui/core/turns.h"

namespace gui {

class Window;
struct View;
class Platform;

// Runs the application until it quits. `launch` opens the first window.
int run(std::unique_ptr<Platform> platform, Fn<void()> launch);
void quit();
void on_quit(Fn<void()> f);

struct WindowOptions {
    std::string title;
    Size size{1000, 700}, min_size{};
    std::optional<Point> at{};  // of the screen; empty: wherever the desktop likes
    bool maximized = false;
    bool own_title_bar = true;  // the view draws it, with `area`; else the desktop does
};
Window& open_window(WindowOptions options, Entity<View> view);
std::vector<Window*> windows();
void refresh_windows();  // all draw one more frame

// For actions that no element of the window handles.
void on_action(TypeId type, Fn<void(const void*, Window&)> f);
template <class Action, class F>
void on_action(F f) {
    on_action(type_id<Action>(), [f = std::move(f)](const void* action, Window& window) mutable {
        call(f, *static_cast<const Action*>(action), window);
    });
}

// Of bindings that match, the one with the deepest context wins, then the latest.
void bind_keys(std::vector<KeyBinding> bindings);
// The first keys that send the action, to show them beside its name. Empty where there are none.
std::string keys_of(const AnyAction& action);
// Buttons and menu items are disabled while this refuses their action.
void allow_actions(Fn<bool(const AnyAction&)> f);
bool is_allowed(const AnyAction& action);

// The menus of the application, for whoever draws them.
struct MenuItem {
    enum class Kind : std::uint8_t { action, separator, submenu } kind = Kind::action;
    Text label{};
    AnyAction action{};
    bool checked = false, disabled = false;
    std::vector<MenuItem> items{};
};
struct AppMenu {
    Text name;
    std::vector<MenuItem> items;
};
void set_menus(Fn<std::vector<AppMenu>()> menus);  // asked whenever they are shown
std::vector<AppMenu> menus();

// Choosers of the desktop. f gets nothing when the person cancels.
struct FileFilter {
    std::string name;
    std::vector<std::string> extensions;  // without dots; none: all files
};
struct ChooseFiles {
    std::string title{};
    std::vector<FileFilter> filters{};
    bool several = false, folders = false;
    std::filesystem::path folder{};
};
void choose_files(ChooseFiles options, Fn<void(std::vector<std::filesystem::path>)> f);
struct ChooseSavePath {
    std::string title{};  // empty: "Save"
    std::filesystem::path folder{};
    std::string name{};
};
void choose_save_path(ChooseSavePath options, Fn<void(std::optional<std::filesystem::path>)> f);
void open_url(std::string url);
void reveal(std::filesystem::path file);  // in the file manager

// Holds one content in several forms, each under its MIME type.
struct Clipboard {
    struct Form {
        std::string mime, bytes = {};
        std::function<std::string()> make = {};  // instead of the bytes, once somebody asks for them
    };

    virtual ~Clipboard() = default;
    // Replaces all; false where the desktop refuses. `own` is the same content for this program itself.
    virtual bool write(std::vector<Form> forms, std::any own = {}) = 0;
    virtual std::optional<std::string> read(std::string_view mime) = 0;
    virtual std::any own() = 0;  // empty once another program has written

    void set_text(std::string_view text) { write({{"text/plain;charset=utf-8", std::string(text)}}); }
    std::string text() { return read("text/plain;charset=utf-8").value_or(""); }
};
Clipboard& clipboard();

bool system_is_dark();
bool reduced_motion();
bool system_reduces_motion();
void set_reduced_motion(bool on);  // all windows follow

}  // namespace gui

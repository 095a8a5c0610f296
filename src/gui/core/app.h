// The application: turns, jobs, timers, windows, and what the desktop offers.
//
// An event, a timer or the result of a job runs as one turn on the main thread. When it ends, deferred calls and
// observers run; then the windows that changed draw a frame.
#pragma once

#include <any>
#include <filesystem>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "base/texts.h"
#include "gui/core/action.h"
#include "gui/core/entity.h"
#include "gui/core/style.h"

namespace gui {

class Window;
struct View;
class Platform;

// Runs the application until it quits. `launch` opens the first window.
int run(std::unique_ptr<Platform> platform, Fn<void()> launch);
void quit();
void on_quit(Fn<void()> f);

void defer(Fn<void()> f);                               // at the end of this turn
void post(std::move_only_function<void()> f);           // as a turn of its own, from any thread
Subscription after(double milliseconds, Fn<void()> f);  // once; ends when dropped, unless detached
double now();                                           // milliseconds that only grow

// Work for another thread, which gets copies and hands back a result:
//     background([points] { return simplified(points); }).then(editor, [](Editor& editor, Path path) { ... });
// The result is dropped when its target is gone.
void run_in_background(std::move_only_function<void()> work);
// The same for people's files, whose drive may be slow or gone: these threads have time to wait, and hold up nothing
// else. The program's end waits for what is written, but not for what is read.
void read_in_background(std::move_only_function<void()> work);
void write_in_background(std::move_only_function<void()> work);
// For what the person waits to see. These threads do nothing else, so that long jobs don't hold it up, nor the other
// way round.
void draw_in_background(std::move_only_function<void()> work);
std::size_t drawing_threads();
// Asks to stop when the program ends, which waits for all of these jobs. For long ones that only compute something.
std::stop_token quitting();
using RunWork = void (*)(std::move_only_function<void()>);  // one of the above
template <class Work>
struct Job {
    Work work;
    RunWork run = run_in_background;

    template <class T, class F>
    void then(Weak<T> target, F f) && {
        // What waits on the main thread stays there: the worker only carries its address.
        struct Waiting {
            Weak<T> target;
            F f;
        };
        auto waiting = std::make_unique<Waiting>(target, std::move(f));
        run([work = std::move(work), waiting = std::move(waiting)]() mutable {
            if constexpr (std::is_void_v<std::invoke_result_t<Work&>>) {
                work();
                post([waiting = std::move(waiting)] {
                    if (auto alive = waiting->target.lock()) call(waiting->f, *alive);
                });
            } else {
                post([waiting = std::move(waiting), result = work()]() mutable {
                    if (auto alive = waiting->target.lock()) call(waiting->f, *alive, std::move(result));
                });
            }
        });
    }
    template <class T, class F>
    void then(const Entity<T>& target, F f) && {
        std::move(*this).then(Weak<T>(target), std::move(f));
    }
};
template <class Work>
Job<Work> background(Work work) {
    return {std::move(work)};
}
template <class Work>
Job<Work> reading(Work work) {
    return {std::move(work), read_in_background};
}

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

// A stage for tests: a window without a display, with its own clock and always the same fonts.
//
//     Stage t({420, 200});
//     auto panel = t.open<Panel>();
//     t.click("unit"); t.click("unit/mm");
//
// Elements are named by their ids, or by the end of their id path: "margin", "unit/mm", "doc-tab#2". Where one is
// missing, ambiguous, clipped or covered, the test fails and says why.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "gui/gui.h"
#include "raster/canvas.h"

namespace gui {

class HeadlessPlatform;

class Stage {
public:
    explicit Stage(Size size, double scale = 1);
    ~Stage();

    template <std::derived_from<View> V, class... Args>
    Entity<V> open(Args&&... args) {
        Entity<V> view = make<V>(std::forward<Args>(args)...);
        open(view);
        return view;
    }
    void open(Entity<View> view);
    Window& window();  // the one in front, where all that follows happens

    void click(std::string_view id, Modifiers modifiers = {});
    void double_click(std::string_view id, Modifiers modifiers = {});
    void right_click(std::string_view id);
    void hover(std::string_view id);
    void press(Point at, MouseButton button = MouseButton::left, Modifiers modifiers = {});
    void move(Point to, Modifiers modifiers = {});
    void release(Modifiers modifiers = {});  // the button that was pressed last
    void wheel(std::string_view id, Point by, Modifiers modifiers = {});
    void drag(std::string_view from, std::string_view to);
    void drag(Point from, Point to);
    void wheel(Point at, Point by, Modifiers modifiers = {});
    void drop_files(Point at, std::vector<std::filesystem::path> paths);
    void key(std::string_view keys);  // "ctrl-shift-z"
    void type(std::string_view text);
    void advance(double milliseconds);
    void settle();  // until jobs are done and no frame is due

    void answer(std::string_view button);                   // to the open prompt, by the text of the answer
    void choose(std::vector<std::filesystem::path> paths);  // in the open file chooser; none cancels it

    bool shows(std::string_view id);
    std::string text(std::string_view id);  // all texts in the element, with spaces between them
    std::vector<std::string> cut_texts();   // those that have too little room
    Rect bounds(std::string_view id);
    Point reach(std::string_view id);  // where a person would click it
    std::string ids();                 // a line for each that shows, with its words
    raster::Pixmap pixels();           // as shown, until the next frame
    void png(const std::filesystem::path& file);
    HeadlessPlatform& platform();

private:
    struct Running;

    const Element& find(std::string_view id);
    void press_and_release(std::string_view id, Modifiers modifiers);
    void send(Mouse mouse, Modifiers modifiers);
    void send(Key key);

    Size size_;
    std::unique_ptr<Running> running_;
    Point pointer_{};
    std::vector<MouseButton> held_;  // the latest last
};

}  // namespace gui

// A menu while it is open, with its submenus.
#pragma once

#include "gui/kit/menu.h"

namespace gui {

class OpenMenu final : public View {
public:
    struct Place {
        std::optional<Point> at{};  // else below the element that shows the menu
        double min_width = 0;
        bool by_pointer = true;  // by a press that is still held: letting go over an item chooses it
    };
    OpenMenu(Window& window, const Menu::Fill& fill, Place place);

    El render(Window& window) override;
    bool closed() const { return closed_; }

private:
    // A menu or an open submenu; the submenu belongs to the chosen item of the one before.
    struct Level {
        Menu menu;
        std::vector<double> tops{};  // of the items, and the end of the last one
        double width = 0, height = 0;
        bool marks = false;  // some item has a check mark or an icon
        int chosen = -1;
        State<double> scrolled{};
    };

    void open(const Menu::Fill& fill, Window& window);
    void open_submenu();
    void close();
    void point_at(std::size_t level, int index);
    void hover(std::size_t level, int index, bool inside, Window& window);
    void choose(std::size_t level, int index);
    void key(Key& key);
    void step(int by, int from);
    void find(std::string_view typed);
    void reveal(int index);
    void follow(Mouse& mouse);

    El panel(std::size_t level);
    El item(std::size_t level, int index);

    Window& window_;
    Place place_;
    Focus before_, focus_ = new_focus();
    std::vector<Level> levels_;
    std::string typed_;
    double typed_time_ = 0;
    Point pointer_;         // before its latest move, while the items hear of it
    bool pointed_ = false;  // the pointer chose the item
    bool closed_ = false;
    Subscription waiting_, focus_watch_, active_watch_;
};

}  // namespace gui

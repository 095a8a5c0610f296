// Opens an empty window, says so once its first frame is shown, and ends.
#include <cstdio>

#include "gui/gui.h"
#include "gui/platform/desktop.h"

struct Empty : gui::View {
    gui::El render(gui::Window&) override {
        gui::defer([] {
            std::puts("shown");
            std::fflush(stdout);
            gui::quit();
        });
        return gui::row().bg(gui::white);
    }
};

int main(int argc, char** argv) {
    return gui::run(gui::desktop_platform(argc, argv, "org.vorm.illustration"), [] {
        gui::open_window({.title = "Empty"}, gui::make<Empty>());
    });
}

#include <gtest/gtest.h>

#include "gui/platform/desktop.h"
#include "gui/test/described.h"

using namespace gui;

TEST(DesktopWindow, StaysMaximizedWhileMinimized) {
    const auto launch = [] {
        Window& window = open_window({.maximized = true}, make<Described>([](Window&) { return El(); }));
        window.minimize();
        std::_Exit(window.maximized() ? EXIT_SUCCESS : EXIT_FAILURE);
    };
    char name[] = "test";
    char* arguments[] = {name, nullptr};
    EXPECT_EXIT(run(desktop_platform(1, arguments, "test"), launch), testing::ExitedWithCode(EXIT_SUCCESS), "");
}

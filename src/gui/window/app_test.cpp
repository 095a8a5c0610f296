#include "gui/window/app.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <iostream>
#include <thread>

#include "gui/platform/headless.h"
#include "gui/test/stage.h"

using namespace gui;

TEST(App, EndsAfterWhatItWritesWithoutWhatItReads) {
    struct Impatient : HeadlessPlatform {
        int run(Fn<void()> launch) override { return launch(), 7; }
    };
    const auto launch = [] {
        static std::atomic<bool> reads = false;
        read_in_background([] {
            reads = true;
            while (true) pause();  // for a drive that is gone
        });
        while (!reads) std::this_thread::yield();
        write_in_background([] {
            usleep(50'000);
            std::cerr << "written";
        });
    };
    EXPECT_EXIT(std::exit(run(std::make_unique<Impatient>(), launch)), testing::ExitedWithCode(7), "written");
}

TEST(App, ViewsMayRefreshTheWindowsThatAreLeftWhenTheyGo) {
    struct Leaving final : View {
        std::vector<std::size_t>& windows_left;
        explicit Leaving(std::vector<std::size_t>& windows_left) : windows_left(windows_left) {}
        ~Leaving() override {
            refresh_windows();
            windows_left.push_back(windows().size());
        }
        El render(Window&) override { return {}; }
    };
    std::vector<std::size_t> left;
    {
        Stage t({100, 100});
        t.open<Leaving>(left);
        open_window({}, make<Leaving>(left)).close();
        t.advance(100);
        EXPECT_EQ(left, std::vector<std::size_t>{1});
    }
    EXPECT_EQ(left, (std::vector<std::size_t>{1, 0}));
}

#include "gui/window/app.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <iostream>
#include <thread>

#include "gui/platform/headless.h"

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

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "base/temporary_folder.h"
#include "shell/hand_over.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(HandOver, FilesReachTheRunningProgramInOrder) {
    const TemporaryFolder inbox;
    std::ofstream(inbox.path / "1.json") << "[\"/first\"] ";
    std::ofstream(inbox.path / "2.json") << "not a list";
    std::ofstream(inbox.path / "3.JSON") << "[\"/never\"]";
    fs::last_write_time(inbox.path / "1.json", fs::file_time_type() + 1h);

    bool taken = false;
    std::thread later([&] { taken = hand_over(inbox.path, {{"/a \"b\".qvec", "here"}, "token"}, 10s); });
    std::vector<HandOver> launches;
    while (launches.size() < 2)
        for (HandOver& launch : take_hand_overs(inbox.path)) launches.push_back(std::move(launch));
    later.join();
    EXPECT_TRUE(taken);
    EXPECT_THAT(launches[0].files, ElementsAre("/first"));
    EXPECT_THAT(launches[1].files, ElementsAre("/a \"b\".qvec", fs::current_path() / "here"));
    EXPECT_EQ(launches[1].activation, "token");
}

TEST(HandOver, WithoutAnAnswerTheLaunchGoesOn) {
    const TemporaryFolder inbox;
    EXPECT_FALSE(hand_over(inbox.path, {{"/a"}, "token"}, 20ms));
    EXPECT_TRUE(fs::is_empty(inbox.path));
    EXPECT_FALSE(hand_over(inbox.path, {{"\xff"}, ""}, 10s)) << "a name that JSON can't hold";
    EXPECT_FALSE(hand_over(inbox.path / "missing", {}, 10s));
}

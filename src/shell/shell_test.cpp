#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "base/temporary_folder.h"
#include "gui/test/stage.h"
#include "package/package.h"
#include "shell/hand_over.h"
#include "shell/launch.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;

TEST(HandOver, FilesReachTheRunningProgramInOrder) {
    const TemporaryFolder inbox;
    std::ofstream(inbox.path / "1.json") << "[\"/first\"] ";
    std::ofstream(inbox.path / "2.json") << "not a list";
    std::ofstream(inbox.path / "3.JSON") << "[\"/never\"]";
    fs::last_write_time(inbox.path / "1.json", fs::file_time_type::clock::now() - 1h);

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

TEST(Launch, OpensItsFilesAndThoseOfLaterLaunches) {
    const TemporaryFolder home;
    setenv("XDG_DATA_HOME", home.path.c_str(), 1);  // for the desktop's list of recent files
    gui::Stage stage({1200, 800});
    const fs::path inbox = home.path / "inbox";
    fs::create_directory(inbox);
    for (const char* name : {"one.qvec", "two.qvec"})
        ASSERT_TRUE(write_document_package(home.path / name, write_document_json(DocumentState(), {}), false));

    Launch start{.files = {home.path / "one.qvec"}, .folders = platform::Folders{.data = home.path}};
    start.first = platform::take_lock(inbox / "instance.lock");
    start.state = std::async([&] { return load_app_state(home.path); });
    launch(start);
    stage.settle();
    ASSERT_EQ(gui::windows().size(), 1u);
    EXPECT_EQ(gui::windows()[0]->title(), "one.qvec");

    EXPECT_TRUE(hand_over(inbox, {{home.path / "two.qvec"}, ""}, 10s));
    for (int i = 0; i != 1000 && gui::windows()[0]->title() != "two.qvec"; ++i) {
        std::this_thread::sleep_for(1ms);
        stage.settle();
    }
    EXPECT_EQ(gui::windows()[0]->title(), "two.qvec");
    gui::quit();
    stage.settle();
    EXPECT_TRUE(fs::is_empty(home.path / "recovery"));
}

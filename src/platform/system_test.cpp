#include "platform/system.h"

#include <gtest/gtest.h>

#include <array>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <semaphore>
#include <thread>

#include "base/temporary_folder.h"

using namespace platform;

TEST(System, FoldersAreOursAlone) {
    const TemporaryFolder home;
    setenv("XDG_DATA_HOME", (home.path / "data").c_str(), 1);
    setenv("XDG_CACHE_HOME", "not/absolute", 1);
    setenv("HOME", home.path.c_str(), 1);
    const auto found = folders("org.vorm.test");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->data, home.path / "data/org.vorm.test");
    EXPECT_EQ(found->models, home.path / "data/org.vorm.models");
    EXPECT_EQ(found->temp, home.path / ".cache/org.vorm.test");
    for (const auto& folder : {found->data, found->temp, found->session})
        EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all) << folder;

    std::vector<fs::path> taken;  // by somebody else, wherever the session's folder may be
    for (auto now = found; now && !now->session.empty(); now = folders("org.vorm.test")) {
        fs::remove(taken.emplace_back(now->session));
        std::ofstream(now->session) << "?";
    }
    EXPECT_TRUE(folders("org.vorm.test")) << "the others are there all the same";
    for (const fs::path& file : taken) fs::remove(file);

    fs::remove(found->data);
    fs::create_symlink(home.path, found->data);  // moved to another disk
    EXPECT_TRUE(folders("org.vorm.test"));
    fs::remove(found->data);
    std::ofstream(found->data) << "somebody else's";
    EXPECT_FALSE(folders("org.vorm.test"));
    fs::remove(found->session);
}

TEST(System, ALockHasOneOwner) {
    const TemporaryFolder folder;
    Lock first = take_lock(folder.path / "lock");
    EXPECT_TRUE(first);
    EXPECT_FALSE(take_lock(folder.path / "lock"));
    first.reset();
    EXPECT_TRUE(take_lock(folder.path / "lock"));
}

TEST(System, FilesThatAppearAndRequestsToEndAreNoticed) {
    const TemporaryFolder folder;
    std::binary_semaphore noticed{0};
    const auto notice = [&] { noticed.release(); };
    Watch watch = watch_folder(folder.path, notice);
    std::ofstream(folder.path / "new");
    EXPECT_TRUE(noticed.try_acquire_for(5s));

    watch = watch_end_requests(notice);
    raise(SIGTERM);
    EXPECT_TRUE(noticed.try_acquire_for(5s));

    watch = watch_folder(folder.path / "missing", notice);
    EXPECT_TRUE(noticed.try_acquire_for(5s)) << "where the system tells nothing, we look now and then";
}

TEST(System, ProcessesTalkThroughAPipe) {
    const TemporaryFolder folder;
    EXPECT_FALSE(Pipe::connect(folder.path));
    auto listener = Listener::open(folder.path);
    ASSERT_TRUE(listener) << listener.error().message;
    EXPECT_FALSE(Listener::open(folder.path));
    auto ours = Pipe::connect(folder.path);
    auto theirs = listener->accept();
    ASSERT_TRUE(ours && theirs);
    EXPECT_TRUE(ours->check_peer() && theirs->check_peer());

    std::array<char, 8> buffer{};
    EXPECT_EQ(theirs->read(buffer, 1ms).error().message, "timed out");
    EXPECT_TRUE(ours->write("hello"));
    EXPECT_EQ(theirs->read(buffer), 5);
    std::thread cutter([pipe = *theirs]() mutable { pipe.cut(); });
    EXPECT_EQ(theirs->read(buffer), 0);
    cutter.join();
    EXPECT_FALSE(ours->write("anybody?"));

    listener->stop();
    EXPECT_FALSE(listener->accept());
    EXPECT_FALSE(Pipe::connect(folder.path));
}

TEST(System, ProgramsStartOnTheirOwn) {
    const TemporaryFolder folder;
    setenv("DISPLAY", ":99", 1);
    EXPECT_FALSE(start("no-such-program", {}));
    EXPECT_TRUE(start("touch", {folder.path / "started"}));
    for (int i = 0; i != 500 && !fs::exists(folder.path / "started"); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_TRUE(fs::exists(folder.path / "started"));
}

TEST(System, RecentDocumentsJoinTheDesktopsList) {
    const TemporaryFolder home;
    setenv("XDG_DATA_HOME", home.path.c_str(), 1);
    note_recent("/drawings/ä b.qvec", "Vorm");
    note_recent("/drawings/two.qvec", "Vorm");
    std::ifstream in(home.path / "recently-used.xbel");
    const std::string list(std::istreambuf_iterator<char>(in), {});
    EXPECT_NE(list.find("file:///drawings/%C3%A4%20b.qvec"), list.npos) << list;
    EXPECT_NE(list.find("two.qvec"), list.npos);
}

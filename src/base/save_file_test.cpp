#include "base/save_file.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "base/temporary_folder.h"

namespace fs = std::filesystem;

namespace {
std::string content(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

int files_in(const fs::path& folder) {
    return static_cast<int>(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
}

struct SaveFile : testing::Test {
    TemporaryFolder folder;
    fs::path file = folder.path / "drawing.qvec";

    std::string save(std::string_view bytes) {
        auto saved = write_file_replacing(file, bytes);
        return saved ? "" : saved.error().message;
    }
};
}  // namespace

TEST_F(SaveFile, ANewFileFollowsTheUmaskAndAnOldOneKeepsItsModeAndTags) {
    const mode_t before = umask(027);
    EXPECT_EQ(save("one"), "");
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0640));
    fs::permissions(file, fs::perms(0604));
    const bool takes_tags = setxattr(file.c_str(), "user.xdg.tags", "urgent", 6, 0) == 0;
    EXPECT_EQ(save("two"), "");
    char tag[6];
    EXPECT_EQ(takes_tags, getxattr(file.c_str(), "user.xdg.tags", tag, sizeof tag) == 6);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0604));
    umask(before);
    EXPECT_EQ(content(file), "two");
    EXPECT_EQ(files_in(folder.path), 1);
}

TEST_F(SaveFile, ALinkStaysAndItsFileIsReplaced) {
    save("old");
    const fs::path target = file;
    file = folder.path / "link";
    fs::create_symlink("drawing.qvec", file);
    EXPECT_EQ(save("new"), "");
    EXPECT_TRUE(fs::is_symlink(file));
    EXPECT_EQ(content(target), "new");
}

TEST_F(SaveFile, AFolderThatTakesNoNewFilesKeepsItsFile) {
    save("a longer old text");
    fs::permissions(file, fs::perms(0666));
    fs::permissions(folder.path, fs::perms(0555));
    const uid_t us = geteuid();
    ASSERT_EQ(seteuid(us == 0 ? 65534 : us), 0);  // root may write everywhere
    EXPECT_EQ(save("new"), "");
    ASSERT_EQ(seteuid(us), 0);
    fs::permissions(folder.path, fs::perms(0700));
    EXPECT_EQ(content(file), "new");
    EXPECT_EQ(files_in(folder.path), 1);
}

TEST_F(SaveFile, ColleaguesSaveSharedFilesAndNobodyIsShutOutOrLetIn) {
    if (geteuid() != 0) GTEST_SKIP() << "only root can be several people";
    constexpr uid_t owner = 5001, colleague = 5002, other = 5003;
    constexpr gid_t team = 5000, everybody = 5009;
    // The owner and the colleague may read and write, the group and others nothing.
    constexpr char people[] =
        "\2\0\0\0"
        "\1\0\6\0\377\377\377\377"
        "\2\0\6\0\212\23\0\0"  // 5002
        "\4\0\0\0\377\377\377\377"
        "\20\0\6\0\377\377\377\377"
        "\40\0\0\0\377\377\377";
    std::string people_of_folder(people, sizeof people);
    people_of_folder[people_of_folder.find('\212')] = '\213';  // 5003
    const auto as = [&](uid_t who, const auto& f) {
        EXPECT_EQ(setgroups(who == other ? 0 : 1, &team) + setegid(everybody) + seteuid(who), 0);
        const auto result = f();
        EXPECT_EQ(seteuid(0) + setegid(0) + setgroups(0, nullptr), 0);
        return result;
    };
    const struct {
        const char* name;
        mode_t folder, mode;
        bool names_people;
        uid_t who;
        int files;
    } cases[] = {
        {"saved by its owner", 0777, 0660, false, owner, 2},
        {"saved by its owner, names people", 0777, 0600, true, owner, 2},
        {"saved by somebody in its group", 0777, 0660, false, colleague, 2},
        {"saved by somebody it names", 0777, 0600, true, colleague, 2},
        {"in a folder where nobody may replace it", 01777, 0660, false, colleague, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const TemporaryFolder shared;
        file = shared.path / "drawing.qvec";
        std::ofstream(file) << "a longer old text";
        ASSERT_EQ(chown(file.c_str(), owner, team) + chmod(file.c_str(), c.mode), 0);
        ASSERT_EQ(chmod(shared.path.c_str(), c.folder), 0);
        if ((c.names_people && setxattr(file.c_str(), "system.posix_acl_access", people, sizeof people, 0) != 0) ||
            setxattr(shared.path.c_str(), "system.posix_acl_default", people_of_folder.data(), sizeof people, 0) != 0)
            GTEST_SKIP() << "this file system names nobody";
        std::ifstream old(file);  // stays whole where the file is replaced
        EXPECT_TRUE(as(c.who, [&] {
            auto replacement = FileReplacement::begin(file);
            return replacement && replacement->write("new") && replacement->keep_backup() && replacement->finish();
        }));
        EXPECT_EQ(content(file), "new");
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(old), {}), c.files == 1 ? "new" : "a longer old text");
        EXPECT_EQ(files_in(shared.path), c.files);
        for (const auto& each : fs::directory_iterator(shared.path))
            for (const uid_t who : {owner, colleague, other})
                EXPECT_EQ(as(who, [&] { return faccessat(AT_FDCWD, each.path().c_str(), W_OK, AT_EACCESS) == 0; }),
                          who != other)
                    << each.path() << who;
    }
}

TEST_F(SaveFile, RefusesWhatItMustNotReplace) {
    save("old");
    fs::permissions(file, fs::perms(0444));
    EXPECT_EQ(save("new"), "the file is read-only");
    EXPECT_EQ(content(file), "old");
    file = folder.path;
    EXPECT_EQ(save("new"), "the target is a folder");
    file = "/dev/null";
    EXPECT_EQ(save("new"), "the target is not a file");
}

TEST_F(SaveFile, KeepsABackupWhenAsked) {
    for (const char* text : {"one", "two", "three"}) {
        auto replacement = FileReplacement::begin(file);
        ASSERT_TRUE(replacement && replacement->write(text) && replacement->keep_backup() && replacement->finish());
    }
    EXPECT_EQ(content(file), "three");
    EXPECT_EQ(content(folder.path / "drawing.bak.qvec"), "two");
    EXPECT_EQ(files_in(folder.path), 2);
}

TEST_F(SaveFile, LongNamesLeaveRoomForTheirBackup) {
    const auto times = [](int count, const char* text) {
        std::string all;
        while (count-- != 0) all += text;
        return all;
    };
    for (const std::string& name : {times(250, "a") + ".qvec", times(125, "é") + ".qvec", "a." + times(253, "b")}) {
        file = folder.path / name;
        ASSERT_EQ(save("old"), "") << name;
        auto replacement = FileReplacement::begin(file);
        ASSERT_TRUE(replacement && replacement->write("new"));
        EXPECT_TRUE(replacement->keep_backup() && replacement->finish()) << name;
    }
    EXPECT_EQ(files_in(folder.path), 6);
    EXPECT_EQ(content(folder.path / (times(123, "é") + ".bak.qvec")), "old");
}

TEST_F(SaveFile, AFullDiskLeavesTheOldFileWhole) {
    save("old");
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit unlimited{};
    getrlimit(RLIMIT_FSIZE, &unlimited);
    const rlimit full{10'000, unlimited.rlim_max};  // the disk takes this much and no more
    setrlimit(RLIMIT_FSIZE, &full);
    const std::string failure = save(std::string(100'000, 'x'));
    setrlimit(RLIMIT_FSIZE, &unlimited);
    EXPECT_EQ(failure, "the disk takes no files of this size");
    EXPECT_EQ(content(file), "old");
    EXPECT_EQ(files_in(folder.path), 1);
}

TEST_F(SaveFile, AProgramKilledHalfWayLeavesTheOldFileWhole) {
    save("old");
    const pid_t child = fork();
    if (child == 0) {
        auto replacement = FileReplacement::begin(file);
        if (replacement && replacement->write("half")) raise(SIGKILL);
        _exit(1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status));
    EXPECT_EQ(content(file), "old");
    const int nameless = open(folder.path.c_str(), O_TMPFILE | O_WRONLY, 0600);
    if (nameless < 0) return;  // a file system without such files
    close(nameless);
    EXPECT_EQ(files_in(folder.path), 1);
}

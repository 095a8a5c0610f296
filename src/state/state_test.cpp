/*
 * Tests the settings files from outside: most cases put a text into a temporary folder, load the
 * whole state and compare the part concerned. The last one writes through a StateWriter and reads
 * the files back.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "base/temporary_folder.h"
#include "state/state_files.h"

namespace fs = std::filesystem;

struct State : testing::Test {
    TemporaryFolder home;
    const fs::path& folder = home.path;

    // The stream is a temporary, closed at the end of its statement, so the text is complete
    // before loading. Removing the file lets each case start from an empty folder.
    AppState load(const char* name, const char* text) {
        std::ofstream(folder / name) << text;
        AppState state = load_app_state(folder);
        fs::remove(folder / name);
        return state;
    }
};

TEST_F(State, PreferencesAreAllOrNothing) {
    const Preferences fresh;
    auto with = [](auto change) {
        Preferences p;
        change(p);
        return p;
    };
    // An unknown key such as "theme" is skipped, but one bad value costs the whole file, so
    // "advanced" is lost with it: an unknown language, 10.0 for a whole number, a key given twice,
    // or 256 for a byte. A limit of 50 is cut to 20 instead. The list at the end fills the fields
    // in the order of their record.
    const struct {
        const char* text;
        Preferences expected;
    } cases[] = {
        {"", fresh},
        {"{}", fresh},
        {R"({"units":"inches","theme":1})", with([](auto& p) { p.units = LengthUnit::inches; })},
        {R"({"language":"it","advanced":true})", fresh},
        {R"({"recent_limit":10.0,"advanced":true})", fresh},
        {R"({"recent_limit":50})", with([](auto& p) { p.recent_limit = 20; })},
        {R"({"nudge":2})", with([](auto& p) { p.nudge = 2; })},
        {R"({"nudge":2,"nudge":3})", fresh},
        {R"({"recent_colors":[null,[255,0,0],null,null,null,null]})", with([](auto& p) {
             p.recent_colors[1] = {255, 0, 0};
         })},
        {R"({"recent_colors":[null,[256,0,0],null,null,null,null]})", fresh},
        {R"(["dark","de","last_document"])", with([](auto& p) {
             p.appearance = AppearanceMode::dark;
             p.language = Language::de;
             p.on_launch = OnLaunch::last_document;
         })},
    };
    for (const auto& c : cases) EXPECT_EQ(load("preferences.json", c.text).preferences, c.expected) << c.text;
}

TEST_F(State, WindowsOfUnusableSizeAreForgotten) {
    // The smallest size allowed, at a negative position. Below, one unit less in width fails, then
    // 1e39, which is too large for a float, and last a text that lacks "maximized".
    EXPECT_TRUE(load("window.json", R"({"x":-5,"y":0,"width":600,"height":440,"maximized":false})").window);
    EXPECT_FALSE(load("window.json", R"({"x":0,"y":0,"width":599,"height":440,"maximized":false})").window);
    EXPECT_FALSE(load("window.json", R"({"x":0,"y":0,"width":1e39,"height":440,"maximized":false})").window);
    EXPECT_FALSE(load("window.json", R"({"x":0,"y":0,"width":900,"height":700})").window);
}

TEST_F(State, ToolsStayWithinTheirLimits) {
    // Numbers out of range move to the nearest limit, and a font name of blanks counts as none.
    const ToolMemory tools =
        load("tool-memory.json", R"({"polygon_sides":2,"star_points":500,"brush_size":0,"font_family":"  "})").tools;
    EXPECT_EQ(tools.polygon_sides, 3u);
    EXPECT_EQ(tools.star_points, 100u);
    EXPECT_EQ(tools.brush_size, 0.1);
    EXPECT_FALSE(tools.font_family);
    // "Circle" is not among the names of shapes, so the valid 9 is dropped along with it.
    EXPECT_EQ(load("tool-memory.json", R"({"shape":"Circle","polygon_sides":9})").tools, ToolMemory{});
}

TEST_F(State, RecentFilesKeepTheirOrderOnceEach) {
    EXPECT_EQ(load("recent.json", R"({"paths":["/none/a","/none/b","/none/a"]})").recent,
              (RecentFiles{"/none/a", "/none/b"}));
    // One entry that isn't a string damages the whole list.
    EXPECT_TRUE(load("recent.json", R"({"paths":["/none/a",3]})").recent.empty());
    RecentFiles files;
    // With a limit of 2 the list goes a; b, a; c, b; a, c. So b is pushed out and a comes back to
    // the front.
    for (const char* name : {"/none/a", "/none/b", "/none/c", "/none/a"}) add_recent(files, name, 2);
    EXPECT_EQ(files, (RecentFiles{"/none/a", "/none/c"}));
    // The byte 0xff never occurs in UTF-8, so this path is left out on writing and the other two
    // stay.
    files.push_back("/none/\xff");
    EXPECT_EQ(read_recent_files(write_recent_files(files)), (RecentFiles{"/none/a", "/none/c"}));
}

TEST_F(State, TheNewestOfQuickSavesLasts) {
    Preferences preferences;
    {
        StateWriter writer(folder / "new");
        // The comma sets nudge before the whole structure is passed, so 100 is the value that must
        // last. The folder doesn't exist yet; the writer makes it.
        for (int i = 0; i <= 100; ++i) writer.save((preferences.nudge = i, preferences));
        writer.finish();
        EXPECT_EQ(load_app_state(folder / "new").preferences, preferences);
        // No finish() follows: the writer's destructor has to bring this one to the disk.
        writer.save(ToolMemory{.shape = ShapeKind::polar_grid});
    }
    EXPECT_EQ(load_app_state(folder / "new").tools.shape, ShapeKind::polar_grid);
}

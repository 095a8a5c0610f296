#include <gtest/gtest.h>

#include "editor/files/recent.h"
#include "editor/preferences.h"
#include "editor/window/window.h"
#include "gui/platform/headless.h"
#include "gui/test/stage.h"
#include "shell/actions.h"
#include "shell/settings/pages.h"
#include "shell/settings/window.h"

struct SettingsTest : testing::Test {
    gui::Stage stage{{1200, 800}};
    const gui::Entity<Editor> editor = gui::make<Editor>();

    void SetUp() override {
        use_preferences({});
        use_actions(editor, shell_actions());
        gui::on_action<EditorAction>(on(*editor, run_action));
        stage.open(gui::make<EditorWindow>(editor));
        editor->window = &stage.window();
        stage.key("ctrl-,");
    }
    void TearDown() override { set_language(Language::en); }
};

TEST_F(SettingsTest, EachRowChangesItsPreference) {
    const auto changed = [](auto change) {
        Preferences p;
        p.language = Language::en;  // whatever the system speaks
        change(p);
        return p;
    };
    using P = Preferences;
    const struct {
        const char *page, *click, *then;
        Preferences expected;
    } cases[] = {
        {"General", "on-launch", "on-launch/Open the last document",
         changed([](P& p) { p.on_launch = OnLaunch::last_document; })},
        {"General", "recent-limit", "recent-limit/20", changed([](P& p) { p.recent_limit = 20; })},
        {"General", "setting-mode/#1", nullptr, changed([](P& p) { p.advanced = true; })},
        {"General", "show-guides", nullptr, changed([](P& p) { p.show_guides = false; })},
        {"Appearance", "appearance/#2", nullptr, changed([](P& p) { p.appearance = AppearanceMode::dark; })},
        {"Appearance", "reduce-motion", nullptr, changed([](P& p) { p.reduce_motion = true; })},
        {"Canvas", "units", "units/Centimetres", changed([](P& p) { p.units = LengthUnit::centimetres; })},
        {"Canvas", "nudge", "nudge/0.1 pt", changed([](P& p) { p.nudge = 0.1; })},
        {"Canvas", "smart-guides", nullptr, changed([](P& p) { p.smart_guides = false; })},
        {"Canvas", "snap-points", nullptr, changed([](P& p) { p.snap_points = false; })},
        {"Canvas", "hints", nullptr, changed([](P& p) { p.hints = false; })},
        {"Canvas", "backup", nullptr, changed([](P& p) { p.backup_on_save = true; })},
        {"Canvas", "transform-patterns", nullptr, changed([](P& p) { p.transform_patterns = false; })},
    };
    stage.platform().active->resize({760, 1000});
    for (const auto& c : cases) {
        change_preferences([&](Preferences& p) { p = changed([](P&) {}); });
        stage.click(std::string("settings-") + c.page);
        stage.click(c.click);
        if (c.then) stage.click(c.then);
        EXPECT_EQ(preferences(), c.expected) << c.click;
    }
}

TEST_F(SettingsTest, LanguagesActAtOnce) {
    stage.click("language");
    stage.click("language/Magyar");
    EXPECT_EQ(stage.window().title(), "Beállítások");
    EXPECT_EQ(preferences().language, Language::hu);
}

TEST_F(SettingsTest, FewerRecentDocumentsForgetTheOthers) {
    use_recent_files({"/a", "/b", "/c", "/d", "/e", "/f"});
    stage.click("recent-limit");
    stage.click("recent-limit/5");
    EXPECT_EQ(recent_files().size(), 5u);
    stage.click("clear-recent-list");
    EXPECT_TRUE(recent_files().empty());
}

TEST_F(SettingsTest, ThereIsOneWindowWithItsOwnClose) {
    open_settings(*editor, "Canvas");
    stage.settle();
    EXPECT_EQ(gui::windows().size(), 2u);
    EXPECT_TRUE(stage.shows("units"));
    stage.key("ctrl-w");
    ASSERT_EQ(gui::windows().size(), 1u);
    open_settings(*editor);
    EXPECT_TRUE(stage.shows("language"));
}

TEST_F(SettingsTest, NothingIsCutInAnyLanguage) {
    for (const double width : {480.0, 760.0}) {
        stage.platform().active->resize({width, 540});
        for (int i = 0; i != 7; ++i) {
            change_preferences([i](Preferences& p) { p.language = static_cast<Language>(i); });
            for (const SettingsPage& page : settings_pages()) {
                open_settings(*editor, page.id);
                EXPECT_TRUE(stage.cut_texts().empty()) << page.id << i << ' ' << stage.cut_texts()[0];
            }
        }
    }
}

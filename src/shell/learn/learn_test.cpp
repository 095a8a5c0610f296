#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "editor/window/window.h"
#include "gui/test/stage.h"
#include "shell/learn/markup.h"
#include "shell/learn/panel.h"

TEST(LessonMarkup, NamesAndKeysAreMarked) {
    const MarkedText shown = read_marked("Pick [Shapes] on the tool rail, or press {key:m}.");
    EXPECT_EQ(shown.text, "Pick Shapes on the tool rail, or press \u202fM\u202f.");
    EXPECT_THAT(shown.marks, testing::ElementsAre(MarkedText::Mark{5, 11, false}, MarkedText::Mark{39, 46, true}));
    EXPECT_EQ(read_marked("{app}, {key:secondary-shift-e}").text, "Vorm Illustration, \u202fCtrl+Shift+E\u202f");
    EXPECT_EQ(read_marked("[Select {key:v}]").text, "Select {key:v}");
    for (const char* plain : {"", "a [b", "{key:m", "{App}", "{app"}) {
        EXPECT_EQ(read_marked(plain).text, plain);
        EXPECT_TRUE(read_marked(plain).marks.empty());
    }
}

struct LearnTest : testing::Test {
    gui::Stage stage{{340, 800}};
    const gui::Entity<Editor> editor = gui::make<Editor>();
    const Lesson& last = lessons().back();

    gui::Entity<LearnPanel> open(bool wide) { return stage.open<LearnPanel>(editor, wide); }
};

TEST_F(LearnTest, ALessonIsFoundReadAndTicked) {
    const auto panel = open(false);
    EXPECT_FALSE(is_read(last));
    stage.click("learn-search");
    stage.type(last.title.english);
    stage.click(last.id);
    EXPECT_TRUE(is_read(last));
    EXPECT_NE(stage.text("learn-article").find(last.summary), std::string::npos);
    stage.click("learn-back");
    EXPECT_NE(stage.text(last.id).find("Read"), std::string::npos) << "the search goes on";

    stage.click("learn-search");
    stage.key("ctrl-a");
    stage.type("xyzzy");
    EXPECT_TRUE(stage.shows("learn-empty"));
}

TEST_F(LearnTest, KeysOpenAndClose) {
    const auto panel = open(false);
    stage.click("learn-search");
    stage.key("tab");
    stage.key("shift-enter");
    EXPECT_EQ(panel->shown, nullptr);
    stage.key("enter");
    ASSERT_NE(panel->shown, nullptr);
    panel->open(&lessons().front());
    EXPECT_NE(stage.text("learn-next").find(lessons()[1].title), std::string::npos);
    EXPECT_FALSE(stage.shows("learn-previous"));
}

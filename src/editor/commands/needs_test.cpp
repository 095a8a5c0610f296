#include "editor/commands/needs.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "document/paints.h"
#include "editor/editor_testing.h"
#include "geometry/path_testing.h"

TEST(Needs, CommandsThatWouldDoNothingAreGrey) {
    Node line{.kind = PathObject{path_of("M0,0 L9,0 M0,5 L9,5"), {}, plain_stroke(Color())}};
    TestEditor editor(
        {box(0, {0, 0, 9, 9}), line, Node{.kind = TextObject{}}, group(0, {}),
         Node{.kind = PathObject{path_of("M0,0 L9,0 L9,9")}}, Node{.kind = ClipGroup{Node{.kind = TextObject{}}, {}}},
         Node{.kind = ClipGroup{line, {}}, .effects = {BlendEffect()}}});
    const Id shape = 2, lines = 3, text = 4, empty = 5, curve = 6, letters_around = 7, clip = 8;
    const struct {
        const char* command;
        std::vector<Id> works, idle;
    } cases[] = {
        {"vector::Ungroup", {shape, empty}, {shape, clip}},
        {"vector::Ungroup", {clip}, {shape}},
        {"vector::ReleaseClip", {clip}, {empty}},
        {"vector::ReleaseBlend", {clip}, {shape}},
        {"vector::ReleaseCompound", {lines}, {shape}},
        {"vector::OutlineStroke", {lines, text}, {shape, text}},
        {"vector::AddAnchors", {shape}, {text, clip}},
        {"vector::OffsetPath", {text}, {empty}},
        {"vector::ClosePath", {shape, curve}, {shape, lines}},
        {"vector::Join", {lines, shape}, {lines}},
        {"vector::TurnIntoRect", {lines}, {text, clip}},
        {"vector::BringForward", {shape}, {clip}},
        {"vector::SplitIntoGrid", {shape, text}, {text, clip}},
        {"vector::SendToBack", {lines}, {shape}},
        {"vector::Greyscale", {shape, empty}, {empty}},
        {"vector::ExpandAppearance", {clip}, {shape}},
        {"vector::CreateOutlines", {text, clip}, {shape}},
        {"vector::CreateOutlines", {letters_around}, {clip}},
        {"vector::CaseUpper", {text}, {shape}},
        {"vector::MakeClip", {shape, text}, {shape}},
        {"vector::DistributeH", {shape, lines, clip}, {shape, lines}},
    };
    for (const auto& c : cases) {
        editor->select(c.works);
        EXPECT_TRUE(can_run(*editor, action_named(c.command))) << c.command;
        editor->select(c.idle);
        EXPECT_FALSE(can_run(*editor, action_named(c.command))) << c.command;
    }

    editor->select({empty});
    run(*editor, "vector::FlipHorizontal");
    EXPECT_FALSE(can_run(*editor, action_named("vector::TransformAgain"))) << "it takes no room: nothing was flipped";

    const Action& select_all = action_named("vector::SelectAll");
    EXPECT_TRUE(can_run(*editor, select_all));
    run(*editor, select_all.name);
    run(*editor, "vector::Lock");
    EXPECT_FALSE(can_run(*editor, select_all)) << "all is locked";
}

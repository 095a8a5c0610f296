#include <gtest/gtest.h>

#include "document/text/text_edit.h"
#include "editor/actions.h"
#include "editor/editor_testing.h"

TEST(ReplaceWords, ChangesEveryTextAndKeepsItsStyles) {
    const auto text = [](std::vector<TextRun> runs) {
        return Node{.kind = TextObject{PointFrame{{50, 50}}, {Paragraph{{}, std::move(runs)}}, false, {}}};
    };
    Node locked = text({{"in 2025", {}}});
    locked.locked = true;
    TestEditor editor({text({{"2025, ", {}}, {"end of 20", {.size = 30}}, {"25", {.size = 40}}}), locked});
    editor.open_window();
    run(*editor, "vector::ReplaceWords");
    editor.stage.settle();
    editor.stage.type("2025");
    editor.stage.click("replace-by");
    editor.stage.type("2026/27");
    editor.stage.click("sheet-ok");
    const auto& changed = std::get<TextObject>(editor.node(2).kind);
    EXPECT_EQ(plain_text(changed), "2026/27, end of 2026/27");
    EXPECT_EQ(changed.paragraphs[0].runs.back().style.size, 30);
    EXPECT_EQ(plain_text(std::get<TextObject>(editor.node(3).kind)), "in 2025");
    run(*editor, "vector::Undo");
    EXPECT_EQ(plain_text(std::get<TextObject>(editor.node(2).kind)), "2025, end of 2025");
}

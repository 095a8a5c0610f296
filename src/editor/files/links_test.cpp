#include "editor/files/links.h"

#include <gmock/gmock.h>

#include <fstream>

#include "base/temporary_folder.h"
#include "editor/editor_testing.h"
#include "editor/window/window.h"
#include "pictures/encode.h"

namespace fs = std::filesystem;

TEST(Links, KeepTheFileAndACopy) {
    TemporaryFolder folder;
    TestEditor editor;
    editor.stage.open(gui::make<EditorWindow>(editor.entity));
    const fs::path picture = folder.path / "dot.png", drawing = folder.path / "dot.svg";
    std::ofstream(picture) << *encode_png({2, 2, std::vector<std::uint8_t>(16, 255)});
    std::ofstream(drawing) << "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><path d='M0 0H9V9Z'/></svg>";
    place_linked(*editor);
    editor.stage.choose({picture, drawing});
    editor.stage.settle();
    ASSERT_EQ(editor->selection().size(), 1u);
    const ImageObject& placed = std::get<ImageObject>(editor.node(editor->selection()[0]).kind);
    const LinkedSource& link = std::get<LinkedSource>(placed.source);
    EXPECT_EQ(link.path, picture.string());
    EXPECT_TRUE(editor.drawing().assets->contains(link.cached.value_or("")));
    EXPECT_THAT(editor.stage.text("toast"), testing::HasSubstr("Only PNG and JPEG pictures can be linked"));
}

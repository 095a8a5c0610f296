#include "editor/inspector/info.h"

#include <gmock/gmock.h>

#include "document/drawing_testing.h"
#include "editor/editor_testing.h"
#include "editor/tools/measure.h"
#include "gui/test/described.h"

using testing::HasSubstr;

TEST(InfoSection, TellsWhatIsThere) {
    Node hidden_fill = box(0, {0, 0, 100, 50});
    std::get<Fill>(appearance(hidden_fill)->items[0]).visible = false;
    appearance(hidden_fill)->items.push_back(Stroke{.paint = Solid{{1, 0.5f, 0, 0.5f}}});
    TestEditor editor({hidden_fill, group(0, {box(50, {0, 0, 72, 72}), box(51, {0, 0, 72, 72})})});
    editor.stage.open<gui::Described>([&] {
        const Inspected inspected{.selection = editor->selection(), .bounds = editor->selection_bounds()};
        return gui::col().id("info").w(304).add(info_section(*editor, inspected));
    });
    const auto shown = [&] {
        editor->notify();
        editor.stage.settle();
        return editor.stage.text("info");
    };
    EXPECT_EQ(shown(), "Info Objects in the file 4");

    editor->select({2});
    EXPECT_EQ(
        shown(), "Info Objects in the file 4 Selected 1 Size 100 x 50 px Points 4 Path length 300 px Outline #FF8000");
    preview(*editor, [](Edit& e) { e.nodes().at(0)->transform = scaling(2, 2); });
    EXPECT_THAT(shown(), HasSubstr("Size 100 x 50 px")) << "a preview is no step yet";
    end_preview(*editor);
    edit(*editor, "Units", [](Edit& e) { e.state.settings.edit().units = LengthUnit::millimetres; });
    EXPECT_THAT(shown(), HasSubstr("Size 35.28 x 17.64 mm"));
    editor->select({3});
    EXPECT_EQ(shown(), "Info Objects in the file 4 Selected 1 Size 25.4 x 25.4 mm");

    const struct {
        Point to;
        const char* text;
    } measured[] = {
        {{72, -72}, "Measured distance 35.92 mm Measured angle 45.0° Across / down 25.4 / -25.4 mm"},
        {{0, 72}, "Measured distance 25.4 mm Measured angle 270.0° Across / down 0 / 25.4 mm"},
    };
    for (const auto& m : measured) {
        editor->document()->own<LastMeasurement>() = Measurement{{}, m.to};
        EXPECT_THAT(shown(), HasSubstr(m.text));
    }
}

#include "editor/inspector/blend.h"

#include <gtest/gtest.h>

#include "document/drawing_testing.h"
#include "editor/editor_testing.h"

TEST(BlendSection, KeepsSpacingWithinLimits) {
    Node blended = group(0, {box(50, {0, 0, 10, 10}), box(51, {50, 0, 60, 10})});
    blended.effects = {BlendEffect()};
    const TestEditor editor({blended, box(0, {0, 0, 10, 10})});
    const auto blend = [&] { return std::get<BlendEffect>(editor.node(2).effects.at(0)); };

    editor->select({3});
    set_blend_steps(*editor, 5);
    EXPECT_EQ(editor->document()->history.steps.size(), 1u) << "it is no blend";
    editor->select({2, 3});
    const struct { double typed, steps, gap; } cases[] = {{0, 1, 0.1}, {3.5, 4, 3.5}, {20'000, 200, 10'000}};
    for (const auto& c : cases) {
        set_blend_steps(*editor, c.typed);
        set_blend_gap(*editor, c.typed);
        EXPECT_EQ(blend().steps, c.steps) << c.typed;
        EXPECT_EQ(blend().distance, c.gap) << c.typed;
    }
}

/*
 * Holds both palettes to contrast limits: 4.5 for texts on the background and the surface, 3 for
 * the focus ring.
 */
#include <gtest/gtest.h>

#include "ui/appearance.h"
#include "ui/colors.h"

TEST(UiColors, TextsAndRingsStandOutInBothPalettes) {
    for (const bool dark : {false, true}) {
        const UiColors& c = UiColors::for_mode(dark);
        EXPECT_EQ(c.accent, gui::hex(dark ? "#cf3236" : "#d70a0f"));
        EXPECT_EQ(c.accent_foreground, gui::hex("#ffffff"));
        for (const gui::Hsla background : {c.background, c.surface}) {
            for (const gui::Hsla text : {c.text, c.text_muted, c.accent_text})
                EXPECT_GE(contrast_ratio(text, background), 4.5);
            EXPECT_GE(contrast_ratio(c.focus_ring, background), 3);
        }
    }
    // Black and white have the highest ratio there is, so this checks contrast_ratio itself.
    EXPECT_NEAR(contrast_ratio(gui::black, gui::white), 21, 1e-4);
}

/*
 * Checks that the foreground and background colours, their HSV forms, the brush and the
 * preferences stay in step. The state is global, with two pointers that say which colour is being
 * edited, so the fixture sets it up before a test and resets it after.
 */
#include "Source/Colour/ColourState.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "Source/Program/Preferences.h"
#include "Source/strokes/BrushStartUp.h"

#include <gtest/gtest.h>

namespace {

struct Colours : testing::Test {
    Colours() {
        InitBrushEngine();
        init_color_picker();
    }
    ~Colours() override { init_color_picker(); }

    // Both pointers must move together, or an edit would write the RGB of one colour and the HSV
    // of the other.
    static void Edit(bool current) {
        cur_rgb_color = current ? &fore_rgb_color : &back_rgb_color;
        cur_hsv_color = current ? &fore_hsv_color : &back_hsv_color;
    }
};

} // namespace

TEST_F(Colours, ReachTheBrush) {
    EXPECT_EQ(pBSR->color, 0u);
    EXPECT_EQ(pBSR->bkg_color, 0xFFFFFFu);
    set_color_rgb(0x808080, false);
    EXPECT_EQ(fore_hsv_color, 0x00008000u);
    EXPECT_EQ(pBSR->color, 0x808080u);

    Edit(false);
    set_color_rgb(0xE01D2D, false);
    EXPECT_EQ(pBSR->bkg_color, 0xE01D2Du);
    EXPECT_EQ(pBSR->color, 0x808080u);
    EXPECT_EQ(fore_rgb_color, 0x808080u);

    // Swapping exchanges the colours but not which one is edited: that is still the background.
    swap_colors();
    EXPECT_EQ(pBSR->color, 0xE01D2Du);
    EXPECT_EQ(fore_rgb_color, 0xE01D2Du);
    EXPECT_EQ(back_hsv_color, 0x00008000u);
    EXPECT_FALSE(editing_current_color());

    set_fg_bg_colors(0x112233, 0x445566);
    EXPECT_EQ(pBSR->color, 0x112233u);
    EXPECT_EQ(pBSR->bkg_color, 0x445566u);
    EXPECT_FALSE(editing_current_color());
    update_color_prefs();
    EXPECT_EQ(prefs.foreground_color, 0x112233u);
    EXPECT_EQ(prefs.background_color, 0x445566u);
}

// Palettes store the value themselves before they tell.
TEST_F(Colours, FollowAStoredValue) {
    Edit(false);
    fore_rgb_color = 0x808080;
    total_rgb_change(e_color_selector::current);
    EXPECT_EQ(fore_hsv_color & 0xFFFFFF, 0x008000u); // a grey keeps the hue that was there
    EXPECT_EQ(pBSR->color, 0x808080u);
    EXPECT_EQ(pBSR->bkg_color, 0xFFFFFFu);
}

TEST_F(Colours, ComeFromTheSlidersRounded) {
    set_color_rgb(0x102030, false);
    EXPECT_EQ(green_fixed, 0x20 * kFixedOne);
    // Just half rounds up and anything less rounds down: red becomes 0x80, blue 0x7F, and the
    // untouched green stays 0x20.
    set_red_fixed(0x7F8000); // 127.5
    set_blue_fixed(0x7F7FFF);
    rgb_respond();
    EXPECT_EQ(fore_rgb_color, 0x80207Fu);
}

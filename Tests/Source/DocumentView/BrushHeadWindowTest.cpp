/*
 * Shows a brush head over an open document, checks that more than 50 pixels take its steel colour,
 * and then that the screen is as before once the head is gone.
 */
#include "Source/DocumentView/Overlays/BrushHeadWindow.h"

#include "Tests/Source/DocumentView/OpenDocument.h"
#include "Tests/Source/strokes/PaintingBrush.h"

TEST_F(OpenDocument, BrushHeadShowsOverThePictureAndLeavesNoTrace) {
    StartBrushes();
    Open(400, 300);
    const auto before = Screen();
    {
        const HeadSettings settings{.size = 30, .roundness = 1, .profile = 1, .length = 2, .rigidity = 0.5};
        CDeformableMedia head(settings, {}, std::make_unique<BrushHeadWindow>());
        head.Update({200, -150, 50}, {.tilt = 0.5}, 1, true, true);
        constexpr uint32_t kSteel = 0xD2D2C8;
        EXPECT_GT(std::ranges::count_if(Screen(), [](uint32_t pixel) { return (pixel & 0xFFFFFF) == kSteel; }), 50);
    }
    // The head went with the block above; pending redraws must run before the screens are
    // compared.
    Serve();
    EXPECT_TRUE(Screen() == before);
}

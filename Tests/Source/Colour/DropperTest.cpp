/*
 * Presses, drags and releases the dropper over a picture in two colours, and checks which colour
 * the foreground and the brush receive. Events are given in picture coordinates and turned into
 * window coordinates, as real ones come from a window.
 */
#include "Source/Colour/Dropper.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourState.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/strokes/BrushStartUp.h"
#include "Tests/Source/DocumentView/OpenDocument.h"

namespace {

class DropperTest : public OpenDocument {
protected:
    void SetUp() override {
        OpenDocument::SetUp();
        InitBrushEngine();
        init_color_picker();
        area = &Open(300, 200);
        doc = area->GetCanvas();
        // Columns 0 to 149 are dark blue, the rest red, so a place's column alone tells the colour
        // to expect.
        std::vector<uint32_t> row(300, 0xFFE01D2D);
        std::fill_n(row.begin(), 150, 0xFF112233);
        for (int16_t y = 0; y < 200; ++y)
            doc->color_plane->pb_put(y, 0, 300, row.data());
    }
    // A Point takes the row first, so x and y change places here.
    DocEvent At(int16_t x, int16_t y, uint32_t modifiers = 0) const {
        Point place;
        area->picture_point_to_window_point({y, x}, &place);
        return {area->GetWindow(), WinPoint(place), true, modifiers};
    }

    UmbrEditArea* area = nullptr;
    canvas* doc = nullptr;
};

} // namespace

TEST_F(DropperTest, TakesTheColourUnderThePointer) {
    dropper_down(At(50, 100), false);
    EXPECT_EQ(fore_rgb_color, 0x112233u);
    EXPECT_EQ(pBSR->color, 0x112233u);
    dropper_move(At(200, 100));
    EXPECT_EQ(fore_rgb_color, 0xE01D2Du);
    dropper_move(At(310, 100)); // beyond the picture its edge counts
    EXPECT_EQ(fore_rgb_color, 0xE01D2Du);
    dropper_up();
    EXPECT_FALSE(droppering);
    EXPECT_EQ(back_rgb_color, 0xFFFFFFu);
}

TEST_F(DropperTest, TakesTheMasksGreyWithShift) {
    user_mask* channel = new_user_mask(doc, doc, nullptr);
    ASSERT_TRUE(channel);
    select_mask(doc, get_mask_line(doc, channel));
    // The mask packs four values in a word, so column 50 is in word 12, which covers 48 to 51. All
    // four are alike, and their order in the word doesn't matter.
    const uint32_t fourValues = 0x80808080;
    channel->pixels->pb_put(100, 50 / 4, 1, &fourValues);
    dropper_down(At(50, 100, shiftKey), false);
    EXPECT_EQ(fore_rgb_color, 0x808080u);
    dropper_up();
    // With the command key added, the picture counts again instead of the mask.
    dropper_down(At(50, 100, shiftKey | cmdKey), false);
    EXPECT_EQ(fore_rgb_color, 0x112233u);
    dropper_up();
}

// A brush that carries several colours is loaded instead.
TEST_F(DropperTest, ChangesNoColourWhileLoading) {
    // The brush definition is global, so it is copied here and put back at the end for the tests
    // that follow.
    const BrushDefinition own = bdef;
    bdef.behavior_flags |= BehaviorFlag::TwoDimensionalWell;
    bdef.resat = 0.5f;
    dropper_down(At(50, 100), true);
    dropper_move(At(200, 100));
    dropper_up();
    EXPECT_EQ(fore_rgb_color, 0u);
    bdef = own;
}

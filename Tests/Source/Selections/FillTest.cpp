/*
 * Checks region searches, the colour cube, and mask channels against results worked out in the
 * tests. The tests paint pixels or selection bytes directly, run one operation, then read back the
 * picture, the selection or a layer mask. Selection lives in the top byte of a pixel, where
 * kUnselected means not selected and 0 fully selected, so a byte of 155 stands for an amount of
 * 100. Mask tests save a selection into a mask entry first and load it back to compare.
 */
#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Source/BrushLibrary/BrushFields.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/ColourCube.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/Masks/MaskCombination.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Tests/Source/Selections/Support.h"

namespace {

using FillTest = SelectionTest;

TEST_F(FillTest, BothSearchesFindWhatHangsTogether) {
    constexpr int kHeight = 60, kWidth = 300;
    const Rect limit{2, 3, 57, 290};
    canvas* doc = Open(kHeight, kWidth);
    for (uint32_t walls = 2; walls < 46; ++walls) {
        // The start pixel is kept open whatever the random draw, so the region is not empty even
        // when about 46 in 100 pixels are walls.
        Paint(doc, doc->whole(),
              [&](int x, int y) { return (x == 150 && y == 30) || random() % 100 > walls ? 0x10u : 0xF0F0F0u; });
        std::vector<bool> wanted(kHeight * kWidth);
        // A plain four-neighbour fill with its own stack gives the reference. Limits are tested
        // before indexing, so neighbours outside the rectangle do not reach the vector; right and
        // bottom are exclusive.
        for (std::vector<std::pair<int, int>> open{{150, 30}}; !open.empty();) {
            const auto [x, y] = open.back();
            open.pop_back();
            if (x < limit.left || x >= limit.right || y < limit.top || y >= limit.bottom) continue;
            if (wanted[y * kWidth + x] || doc->color_plane->GetPixel(y, x) != 0x10) continue;
            wanted[y * kWidth + x] = true;
            open.insert(open.end(), {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}});
        }
        for (const auto search : {&FillRegion::flood_search, &FillRegion::seed_fill_search}) {
            // The tolerance of 32 keeps 0x10 apart from 0xF0F0F0, so both searches must stop
            // exactly where the reference does. The start is given as row, then column.
            FillRegion region({{*doc, *doc}, limit, Match::tolerance, LayerReading::stored, 32});
            (region.*search)({30, 150});
            std::vector<bool> found;
            for (int i = 0; i < kHeight * kWidth; ++i)
                found.push_back(region.is_marked(i % kWidth, i / kWidth));
            ASSERT_TRUE(found == wanted) << walls;
        }
    }
}

TEST_F(FillTest, TheColourCubeSpreadsToItsEdgesAndFades) {
    Color_cube sample, map;
    sample.add_to_set(0xFCFC00);
    map.build_map_cube(sample, 2, 255);
    // Two steps of 4 per channel are in reach: 0xF4 is 8 below 0xFC and belongs, while blue 0x10
    // is 16 away and does not. Red 0x04 would match only if the spread wrapped past 0xFF.
    for (const auto& [colour, in] : {std::pair(0xF4FC00u, true),
                                     {0x04FC00, false},
                                     {0xFCF400, true},
                                     {0xFC0000, false},
                                     {0xFCFC08, true},
                                     {0xFCFC10, false}})
        EXPECT_EQ(map.c_in_set(colour), in) << std::hex << colour;
    // One step of 4 away leaves 255 - 191 = 64, two steps leave nothing, and 0xFA, midway between
    // steps, gets about the mean of 64 and full.
    map.build_map_cube(sample, 0, 191);
    EXPECT_EQ(map.amount(0xF8FC00), 64u);
    EXPECT_EQ(map.amount(0xFAFC00), 160u);
    EXPECT_EQ(map.amount(0xF4FC00), 0u);
}

TEST_F(FillTest, ChannelsCombineWithTheSelectionInBothPolarities) {
    // The mask holds 255 - 155 = 100 and the selection 255 - 200 = 55. Adding gives 155,
    // subtracting 45, and intersecting 100 * 55 / 255, rounded to 22. The polarity of the mask
    // must not change these.
    for (const bool view_masked : {false, true})
        for (const auto& [op, amount] :
             {std::pair(kMaskReplace, 55u), {kMaskAdd, 155}, {kMaskSubtract, 45}, {kMaskIntersect, 22}}) {
            canvas* doc = Open(4, 1000);
            mask_entry* entry = add_channel(doc, nullptr, token_new_mask);
            entry->mask->view_masked = view_masked;
            Fill(doc, doc->whole(), 155u << 24);
            save_mask_from_selection(doc, entry, kMaskReplace, nullptr);
            Fill(doc, doc->whole(), 200u << 24);
            save_mask_from_selection(doc, entry, op, nullptr);
            load_mask_to_selection(doc, entry, kMaskReplace);
            EXPECT_EQ(kUnselected - ByteAt(990, 3), amount) << op;
        }
}

TEST_F(FillTest, ALayerMaskShowsTheSavedSelectionAndGivesItBack) {
    canvas* doc = Open(60, 100);
    layer* item = AddLayer({10, -10, 30, 60}, 0x00E01D2D);
    set_floating_picture(doc, item);
    new_layer_mask();
    Fill(doc, doc->whole(), 55u << 24);
    save_mask_from_selection(doc, get_nth_mask(doc, 1), kMaskReplace, nullptr);
    EXPECT_EQ(*item->layer_mask->GetApplyTile(15, 25), 200);
    // The layer starts at column -10, so this point is inside the layer but has no selection to
    // copy; it must hide.
    EXPECT_EQ(*item->layer_mask->GetApplyTile(15, -5), 0) << "beyond the page";
    select_mask(doc, get_nth_mask(doc, 1));
    do_duplicate_mask(true, nullptr);
    for (const int from : {1, 2}) {
        // Selecting everything first means the 55 can come only from the loaded mask. Row 3 lies
        // above the layer's top at 10, so the mask must also keep what was saved outside the
        // layer.
        Fill(doc, doc->whole(), 0);
        load_mask_to_selection(doc, get_nth_mask(doc, from), kMaskReplace);
        EXPECT_EQ(ByteAt(25, 3), 55u) << from;
    }
}

TEST_F(FillTest, ALayerMaskTakesTheTransparencyAndUndoGivesItBack) {
    canvas* doc = Open(60, 100);
    layer* item = AddLayer({10, 20, 30, 60}, 0x40E01D2D);
    set_floating_picture(doc, item);
    // The layer's pixels are addressed from its own corner, so page positions have the offsets
    // taken off.
    const auto pixel = [&] { return item->color_plane->GetPixel(15 - item->offset_v, 25 - item->offset_h); };
    const auto shown = [&](int x, int y) { return *item->layer_mask->GetApplyTile(y, x); };
    new_layer_mask_from_trans(nullptr);
    EXPECT_EQ(pixel(), 0xE01D2Du);
    select_mask(doc, get_nth_mask(doc, 1));

    // Mirroring about x = 70 takes columns 20 to 59 to 80 to 119. The opacity there is 0xFF - 0x40
    // = 0xBF, and the columns just outside stay 0.
    item->layer_mask->FlipHorizontal(70);
    EXPECT_EQ((std::array{shown(79, 15), shown(80, 15), shown(119, 15), shown(120, 15)}),
              (std::array<uint8_t, 4>{0, 0xBF, 0xBF, 0}));
    undo(false);
    EXPECT_EQ(pixel(), 0x40E01D2Du);
    EXPECT_FALSE(item->layer_mask);
    EXPECT_EQ(num_masks(doc), 1);
    EXPECT_EQ(doc->get_selected_mask(), get_nth_mask(doc, 0));
}

} // namespace

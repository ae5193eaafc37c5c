/*
 * Checks tone and colour effects, mostly on small painted pictures whose results can be worked out
 * by hand. A test paints a picture, sets what the effect reads from its global settings, runs it
 * and reads the colours back. Effects started through run_effect are also checked for fading, undo
 * and failure. The tables, the placing of elements and the lighting are tested without a document,
 * while mosaic tiles are laid, moved and taken back in one.
 */
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/AdjustColours.h"
#include "Source/ToneEffects/AdjustSelected.h"
#include "Source/ToneEffects/ApplyScreen.h"
#include "Source/ToneEffects/Equalize.h"
#include "Source/ToneEffects/Fade.h"
#include "Source/ToneEffects/Lights.h"
#include "Source/ToneEffects/PlaceElements.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Tests/Source/ToneEffects/EffectPicture.h"

#include <numeric>

namespace {

class ToneEffects : public EffectPicture {
protected:
    // The simplest worker for run_effect: its result is that of change_rows, so it reports success
    // only if the rows were changed.
    static bool Blacken(const EffectPass& pass) {
        return change_rows(pass, {}, [](int, std::span<uint32_t> pixels) {
            for (uint32_t& pixel : pixels)
                pixel = with_colour(pixel, 0);
        });
    }
};

} // namespace

TEST_F(ToneEffects, BrightnessAndContrastAtTheirEnds) {
    const int levels[] = {1, 16, 64, 128, 192, 254};
    // The brightness row follows a power curve with an exponent of a quarter: 16 becomes 255 * (16
    // / 255)^0.25, about 128. Contrast drives levels away from the middle, so 64 falls to 8 and
    // 192 rises to 247. With both at zero nothing may change.
    const struct {
        Fixed brightness, contrast;
        int expected[6];
    } cases[] = {{90832, 0, {64, 128, 180, 215, 238, 255}},
                 {0, 90832, {0, 0, 8, 129, 247, 255}},
                 {0, 0, {1, 16, 64, 128, 192, 254}}};
    for (const auto& c : cases) {
        // Painted anew for each case, as the effect changes the picture itself.
        const EffectPass pass = Painted(6, 1, [&](int x, int) { return Grey(levels[x]); });
        bc_selection(true, &c.brightness, &c.contrast);
        for (int x = 0; x < 6; ++x)
            EXPECT_EQ(Colours(pass)[x], Grey(c.expected[x]))
                << c.brightness << ' ' << c.contrast << " at " << levels[x];
        EXPECT_TRUE(unity_transfer);
    }
}

TEST(Equalize, StretchesBetweenItsPoints) {
    uint8_t table[256];
    // With this gamma the table is a straight line between the points: 100 lies a third of the way
    // from 50 to 200 and gives 85. Levels outside the points stay at 0 or 255.
    compute_equalize_table({.black = 50, .white = 200, .gamma = 89}, table);
    for (const auto& [from, to] : {std::pair{0, 0}, {50, 0}, {100, 85}, {125, 128}, {150, 170}, {200, 255}, {255, 255}})
        EXPECT_EQ(table[from], to);
}

TEST(Equalize, OneToneStillGivesTwoPoints) {
    // At 0 and at 255 there is room on one side only, so the points have to move inwards to stay
    // one apart and within the range.
    for (const int level : {0, 100, 255}) {
        histogram counts{};
        counts[level] = 1000;
        equalization found;
        find_equalize_points(counts, found);
        EXPECT_EQ(found.white - found.black, 1);
        EXPECT_TRUE(found.black >= 0 && found.white <= 255);
    }
}

TEST_F(ToneEffects, FadeWorksFromWhatIsThereAndUndoTakesBackAll) {
    const EffectPass pass = Painted(200, 150, [](int, int) { return Grey(200); });
    ASSERT_TRUE(run_effect({token_equalize, Blacken}, true));
    // Each fade goes half the way back to the original 200 from what is there: black becomes 100,
    // and 100 becomes 150.
    for (const int expected : {100, 150}) {
        ASSERT_TRUE(partial_undo(0.5));
        EXPECT_NEAR(Colours(pass).back() & 255, expected, 1);
    }
    // A single undo takes back the effect together with both fades.
    undo(false);
    EXPECT_EQ(Colours(pass), std::vector(200 * 150, Grey(200)));
}

TEST_F(ToneEffects, AWorkerThatDoesNotFinishLeavesNoTrace) {
    const EffectPass pass = Painted(200, 150, [](int x, int y) { return x << 8 | y; });
    const auto before = Colours(pass);
    // Cleared after painting, so that a set flag could only come from the effect.
    pass.doc->dirty = false;
    // The worker blackens the picture and then reports failure by turning the result round. The
    // pixels must come back, and the last function, which is for recording, must not be called.
    EXPECT_FALSE(run_effect(
        {token_equalize, [](const EffectPass& p) { return !Blacken(p); }, [] { ADD_FAILURE() << "recorded"; }}, true));
    EXPECT_EQ(Colours(pass), before);
    EXPECT_FALSE(pass.doc->dirty);
    EXPECT_FALSE(partial_undo(1)); // no step was kept
    // The failure must not keep the next effect from running.
    EXPECT_TRUE(run_effect({token_equalize, Blacken}, true));
}

TEST_F(ToneEffects, HueAndSaturation) {
    const EffectPass pass = Painted(2, 1, [](int x, int) { return x ? 0x3080C0 : 0xFF0000; });
    // Half a turn of hue takes red to its opposite, cyan.
    shift_colours(pass, 0.5, 0, 0);
    EXPECT_EQ(Colours(pass)[0], 0x00FFFFu);
    // At the lowest saturation the three channels are equal, whatever level they end at.
    shift_colours(pass, 0, -kLargestCorrection, 0);
    for (const uint32_t colour : Colours(pass))
        EXPECT_EQ(colour, Grey(colour & 255));
}

TEST_F(ToneEffects, OnlyTheColoursNearTheChosenOneAreShifted) {
    const EffectPass pass = Painted(2, 1, [](int x, int) { return x ? 0x00FF00 : 0xFF0000; });
    // Half a turn again, but only near red: the red pixel becomes cyan, while green, a third of a
    // turn away, stays as it is.
    const ScopedValue settings(selcc_settings, {.shift = {.hue = kFixedOne / 2}, .colour = 0xFF0000});
    ASSERT_TRUE(selcc_rect(pass));
    EXPECT_EQ(Colours(pass), (std::vector<uint32_t>{0x00FFFF, 0x00FF00}));
}

TEST_F(ToneEffects, AScreenGivesThreeColours) {
    // The greys are 100, 121 and 142, which fall below, between and above the two default
    // thresholds, so each gets a colour of its own.
    const EffectPass pass = Painted(3, 1, [](int x, int) { return Grey(100 + 21 * x); });
    const ScopedValue settings(gs_settings, {.source = 2});
    ASSERT_TRUE(apply_screen(pass));
    EXPECT_EQ(Colours(pass), (std::vector<uint32_t>{0, 0x008000, 0xFFFFFF}));
}

TEST_F(ToneEffects, PopArtDotsGrowWithTheDark) {
    InstallFlippers();
    const ScopedValue resources(application_rsrcid, OpenProgramResources());
    // The mean over all 10000 pixels tells how much of the area is dark, wherever the dots lie.
    // The bounds are loose because dots only come near the painted tone.
    const auto mean_at = [](int level) {
        const EffectPass pass = Painted(100, 100, [=](int, int) { return Grey(level); });
        EXPECT_TRUE(pop_art_fill(pass));
        double sum = 0;
        for (const uint32_t colour : Colours(pass))
            sum += colour & 255;
        return sum / 10000;
    };
    EXPECT_LT(mean_at(20), 60);
    EXPECT_NEAR(mean_at(128), 128, 70);
    EXPECT_GT(mean_at(235), 195);
}

TEST(PlacedElements, SpreadEvenlyAndHiddenOnesAreLeftOut) {
    const Rect area{0, 0, 200, 200};
    const std::vector<pe_sort> ball = grow_elements({.levels = 1}, area);
    ASSERT_EQ(ball.size(), 53u);
    for (const pe_sort& one : ball)
        for (const pe_sort& other : ball)
            if (&one != &other) {
                // For normals of unit length the product is the cosine of the angle between them,
                // so below 0.95 means more than 18 degrees apart.
                ASSERT_LT(std::inner_product(one.normal.begin(), one.normal.end(), other.normal.begin(), 0.0), 0.95);
            }
    // A second level with 53 elements on each of the first 53 would make 2809; about 1601 are left
    // once the hidden ones are out.
    EXPECT_NEAR(grow_elements({}, area).size(), 53 * 53 * 0.57, 150);
}

TEST(Lighting, AmbientLightAndASpot) {
    // Shades row 50 of a square of 100 and returns its middle pixel, right under the light that is
    // created below.
    const auto middle = [](const lighting& lights, uint32_t colour) {
        std::vector<uint32_t> row(100, colour);
        LitRectangle(lights, {0, 0, 100, 100}).Shade(50, row);
        return row[50];
    };
    lighting lights;
    // Before any light is created the ambient light alone takes 200 down to 60, three tenths, and
    // leaves the top byte as it was.
    EXPECT_EQ(middle(lights, 0xFFC8C8C8), 0xFF3C3C3C);
    create_light(lights, {.x = 0.5, .y = 0.5, .vz = 1});
    EXPECT_NEAR(middle(lights, 0x646464) & 255, 130, 1);
}

TEST_F(ToneEffects, MosaicTilesMoveScaleAndLieOnGrout) {
    const EffectPass pass = Painted(40, 40, [](int, int) { return 0; });
    const auto at = [](int x, int y) { return CFixedPoint2(x * kFixedOne, y * kFixedOne); };
    const tile_boundary square{at(1, 1), at(5, 1), at(5, 5), at(1, 5)};
    add_mosaic_tile(*pass.doc, square, square, 0xFF0000);
    // The square spans 1 to 5 both ways. Moving it by 4 gives x from 5 to 9, and doubling the size
    // then gives x from 10 to 18 and y from 2 to 10. Scaled first, it would end at x from 6 to 14.
    translate_mosaic_tiles(pass.doc, 4, 0);
    resize_mosaic_tiles(pass.doc, 20, 20, 40, 40);
    // Draws the moved tile into the pixels; everything around it becomes white grout, though the
    // picture was painted black.
    rerender_mosaic_rect(*pass.doc, {0, 0, 40 * kFixedOne, 40 * kFixedOne});
    const auto colours = Colours(pass);
    for (int i = 0; i < 1600; ++i)
        ASSERT_EQ(colours[i], i % 40 >= 10 && i % 40 < 18 && i / 40 >= 2 && i / 40 < 10 ? 0xFF0000u : 0xFFFFFFu) << i;
}

TEST_F(ToneEffects, LaidTilesAreTakenBackAndLaidAgain) {
    const EffectPass pass = Painted(8, 8, [](int, int) { return 0; });
    const tile_boundary corner{{0, 0}, {8 * kFixedOne, 0}, {0, 8 * kFixedOne}};
    ASSERT_TRUE(init_other_undo(pass.doc, kUndoTilesLaid, token_lay_tiles, false));
    // The record must join the step while it is open, between init_other_undo and done_with_undo,
    // as it tells undo and redo which tile to handle.
    insqueue(&open_undo_step->mosaic_tiles,
             new mosaic_record{.tile = add_mosaic_tile(*pass.doc, corner, corner, 0xFF0000)});
    done_with_undo();
    undo(false);
    // White is the grout: taking the tile back draws the place again without it and does not bring
    // back the painted black.
    EXPECT_EQ(Colours(pass)[0], 0xFFFFFFu);
    EXPECT_TRUE(emptyqueue(&pass.doc->mosaic_tiles));
    redo();
    EXPECT_EQ(Colours(pass)[0], 0xFF0000u);
}

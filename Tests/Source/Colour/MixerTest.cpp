/*
 * Checks the mixer pad: how strokes mix paint and load the brush, how its picture and colours are
 * packed and read back, and how changes from two sides are merged. The strokes go through stroke,
 * which sets the global brush colour before it paints.
 */
#include "Source/Colour/ColourState.h"
#include "Source/Colour/Mixer/MixerFiles.h"
#include "Source/Colour/Mixer/MixerPad.h"

namespace {

void stroke(CColorMixCanvas& pad, uint32_t color, gCRPoint from, gCRPoint to) {
    fore_rgb_color = color;
    cur_rgb_color = &fore_rgb_color;
    // The wells are invalidated after the colour changes, so that the stroke does not paint with
    // what they held from the one before.
    pad.InvalidateWells();
    pad.oil_paint.ToolDown(pad, {from});
    // Makes 32 moves, from t = 0 to 31/32; the end point itself is left to ToolUp.
    for (float t = 0; t < 1; t += 1.0f / 32)
        pad.oil_paint.ToolMove(pad, {from + (to - from) * t});
    pad.oil_paint.ToolUp(pad, {to});
}

} // namespace

TEST(Mixer, PaintDraggedThroughPaintHoldsBothAndLoadsTheBrush) {
    CColorMixCanvas pad;
    stroke(pad, 0x0000FF, {400, 340}, {401, 460});
    EXPECT_EQ(pad.Sample({400, 400}) & 0xF8F8F8, 0x0000F8u);
    // Red crosses the blue line near 400 from left to right. At 370 it is still pure; at 425 it
    // carries blue along, and so does the well.
    stroke(pad, 0xFF0000, {340, 395}, {460, 405});
    const CPixel before(pad.Sample({370, 398})), after(pad.Sample({425, 402})), loaded(pad.MixerWellColor(0, 0));
    EXPECT_LT(before.Blue(), 8);
    EXPECT_GT(after.Blue(), 40);
    EXPECT_GT(after.Red(), 10);
    EXPECT_GT(loaded.Blue(), 40);
}

TEST(Mixer, FilesBringItBackAndDamagedOnesDoNoHarm) {
    CColorMixCanvas pad, read;
    pad.Pixels().front() = 0x0A0D0A0D; // looks like line ends
    pad.Pixels().back() = 0xFF123456;
    pad.scale = 2, pad.pan = {0.25f, 1}, pad.background = 0xFF102030, pad.swatches[10] = 0x010203;
    const std::string file = pack_mixer_scratch(pad);
    // One byte too few, and nothing of the picture may be taken over.
    unpack_mixer_scratch(read, std::string_view(file).substr(0, file.size() - 1));
    EXPECT_EQ(read.Pixels().front(), 0u);
    unpack_mixer_scratch(read, file);
    // The line added at the end is one colour more than there are swatches and must change
    // nothing.
    unpack_mixer_colors(read, pack_mixer_colors(pad) + "R: 9, G: 9, B: 9\n");
    EXPECT_TRUE(std::ranges::equal(read.Pixels(), pad.Pixels()));
    EXPECT_EQ(read.swatches, pad.swatches);
    EXPECT_EQ(read.background, pad.background);
    EXPECT_EQ(read.pan, pad.pan);
    // A scale of 0, a pan that is no number and one far out of range fall back to 1 and 0.5.
    unpack_mixer_scratch(read, "Scale: 0,  PanX: nan, PanY: 7\n");
    EXPECT_EQ(read.scale, 1);
    EXPECT_EQ(read.pan, (gCRPoint{0.5f, 0.5f}));
}

TEST(Mixer, KeepsWhatAnotherProgramMixedMeanwhile) {
    CColorMixCanvas before, ours, theirs;
    theirs.Pixels()[7] = theirs.Pixels()[8] = 0xFF00FF00;
    ours.Pixels()[8] = ours.Pixels()[9] = 0xFFFF0000;
    theirs.swatches[2] = theirs.swatches[3] = 0x00FF00;
    ours.swatches[3] = 0xFF0000;
    // Pixel 7 was changed only by theirs and is taken in; 8 was changed by both, and ours wins; 9
    // is ours alone. The swatches follow the same rule.
    take_in_mixer_changes(ours, before, theirs);
    EXPECT_TRUE(std::ranges::equal(ours.Pixels().subspan(7, 3), std::array{0xFF00FF00, 0xFFFF0000, 0xFFFF0000}));
    EXPECT_EQ(ours.swatches[2], 0x00FF00u);
    EXPECT_EQ(ours.swatches[3], 0xFF0000u);
}

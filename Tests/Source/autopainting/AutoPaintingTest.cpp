/*
 * Exercises the steps of automatic painting one by one on computed pictures whose right answer is
 * known. Colour matching and blur work on an effect pass and are judged by its pixels, the
 * underpainting outline and the stroke walker by the points they return, and the custom style by
 * writing and reading it back.
 */
#include "Source/autopainting/ColourMatch.h"
#include "Source/autopainting/SmartBlur.h"
#include "Source/autopainting/SmartStrokes.h"
#include "Source/autopainting/Styles.h"
#include "Source/autopainting/Underpainting.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Source/ToneEffects/EffectPicture.h"

#include <cmath>
#include <numbers>
#include <random>

using AutoPaintingPicture = EffectPicture;

TEST_F(AutoPaintingPicture, ASchemeGivesItsStatistics) {
    // White is 235 in luma with both chroma channels at their middle, 128, as in video range.
    EXPECT_EQ(RGB2YCbCr(0xFFFFFF), 0xEB8080u);
    EXPECT_EQ(YCbCr2RGB(0xEB8080), 0xFFFFFFu);
    // Grey rises with x from 40 to 166, red with y and blue in a saw of 16 steps, so brightness
    // and both colour channels all have some spread that can be matched.
    const EffectPass pass = Painted(64, 64, [](int x, int y) { return Grey(40 + x * 2) + (y / 4 << 16) + x % 16; });
    ASSERT_TRUE(DoColorMatch(pass, 5));
    const ColourStatistics found = GetChannelStatistics(pass);
    EXPECT_NEAR(found[0].mean, 162.97, 2);
    EXPECT_NEAR(found[0].deviation, 43.19, 2);
    EXPECT_NEAR(found[1].mean, 124.27, 2);
    EXPECT_NEAR(found[2].mean, 130.44, 2);
}

TEST_F(AutoPaintingPicture, SmartBlurFlattensNoiseAndKeepsAnEdge) {
    // The generator starts from its default seed, so the noise is the same in each run. It lies
    // between -8 and 8 around 40 and 200.
    std::minstd_rand random;
    const EffectPass pass = Painted(64, 64, [&](int x, int) { return Grey((x < 32 ? 40 : 200) + random() % 17 - 8); });
    ASSERT_TRUE(SmartBlur(pass, false, 0.5));
    const auto colours = Colours(pass);
    double error = 0;
    for (int i = 0; i < 64 * 64; ++i) {
        const int off = std::abs(static_cast<int>(colours[i] & 255) - (i % 64 < 32 ? 40 : 200));
        // No pixel may be 24 or more off its side's level. The sides are 160 apart, so a smeared
        // edge would fail here even if the average stayed low.
        ASSERT_LT(off, 24) << i;
        error += off / 4096.0;
    }
    EXPECT_LT(error, 2.5); // the noise had 4.2
}

TEST(Underpainting, TheJaggedEdgeIsClosedAndRepeats) {
    const auto outline = [] { return jagged_outline({200, 200, 600, 800}, 100, 1.0); };
    const auto first = outline(), second = outline();
    // The outline is rough but not random from call to call: the same arguments give the same 45
    // points, the last equal to the first.
    ASSERT_EQ(first.size(), 45u);
    const auto same = [](CFixedPoint2 a, CFixedPoint2 b) { return a.x == b.x && a.y == b.y; };
    EXPECT_TRUE(same(first.front(), first.back()));
    EXPECT_TRUE(std::ranges::equal(first, second, same));
}

TEST(SmartStrokes, FollowRings) {
    const LightMap rings(200, 200, [](int16_t y, uint32_t* pixels) {
        for (int x = 0; x < 200; ++x)
            pixels[x] = 0x010101 * static_cast<uint32_t>(128 + 120 * std::sin(std::hypot(x - 100, y - 100) / 6));
    });
    ContourWalker walker(rings);
    const SmartStrokeRules rules({}, 4, false, 200, 200);
    for (int eighth = 0; eighth < 8; ++eighth) {
        // The radius is about 56.5, where the sine is at 3 pi and crosses zero, so the light is
        // 128 and changes fastest. The eight starts are spread evenly round the ring.
        const double radius = 18 * std::numbers::pi, angle = 0.3 + eighth * std::numbers::pi / 4; // on a steep slope
        const auto& way = walker.Walk(100 + radius * std::cos(angle), 100 + radius * std::sin(angle), rules);
        ASSERT_GE(way.size(), 8u);
        for (const BrushSavePnt& point : way)
            EXPECT_NEAR(std::hypot(point.x / 65536.0 - 100, point.y / 65536.0 - 100), radius, 4) << eighth;
    }
}

using StyleFiles = FolderTest;

TEST_F(StyleFiles, TheCustomStyleKeepsAnyBrushName) {
    AutoPaintingStyle style;
    // The names hold characters that mean something in XML, and the byte 8E, which is no valid
    // UTF-8 by itself.
    style.brush = {"Pens & <Inks>", "\"Caf\x8E\""};
    style.color_scheme = 7;
    ASSERT_TRUE(WriteCustomStyle(At("Custom.xml"), style));
    const auto read = ReadCustomStyle(At("Custom.xml"));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->brush, style.brush);
    EXPECT_EQ(read->color_scheme, 7);
    // A file that ends within its first tag gives no style at all.
    EXPECT_FALSE(ReadCustomStyle(Put("Broken.xml", "<auto-painting")));
}

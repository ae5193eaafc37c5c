/*
 * Checks the engine's arithmetic against known numbers: the random generator, fixed-point powers,
 * logarithms and roots, the mixing and conversion of colours, and how a brush definition judges
 * its kind by its dab and pen types. The tests call plain functions or fill in a single record, so
 * they need no stroke and no picture. The first sets the generator's shared state itself before it
 * draws.
 */
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <random>

TEST(EngineMath, GeneratorIsTheMinimalStandard) {
    std::minstd_rand0 standard(1);
    seed = 1;
    random_going = true;
    for (int i = 0; i < 10000; ++i)
        ASSERT_EQ(static_cast<uint32_t>(rnd()), standard());
    // rnd() returns the new seed itself, so after 10000 equal draws seed holds the last of them.
    EXPECT_EQ(seed, 1043618065);
}

TEST(EngineMath, FixedFunctionsRoundAndSaturate) {
    EXPECT_EQ(FixedPower(20, kFixedOne), 0);
    EXPECT_EQ(FixedPower(3 * kFixedOne, 2 * kFixedOne), 9 * kFixedOne);
    // 200 cubed is 8,000,000, beyond the 32767 that 16.16 can hold, so the result stops at the
    // largest value instead of wrapping.
    EXPECT_EQ(FixedPower(200 * kFixedOne, 3 * kFixedOne), INT32_MAX);
    EXPECT_EQ(FixLog(0), INT32_MIN);
    EXPECT_NEAR(FixLog(FixExp(kFixedOne)), kFixedOne, 1);
    for (double x : {0.01, 1.0, 2.0, 900.0})
        EXPECT_NEAR(fsqrtrecip(x, 0.5f, 3), 1 / std::sqrt(x), 0.01 / std::sqrt(x));
}

TEST(EngineMath, ColoursMixAndConvert) {
    EXPECT_EQ(mix_colors(0, 0xFFFFFFFF, 0xFFFF), 0x00FFFFFFu);
    EXPECT_EQ(mix_colors(0, 0xFFFFFFFF, 0x8000), 0x007F7F7Fu);
    EXPECT_EQ(mix_colors_mask(0, 0xFFFFFFFF, 0xFFFF), 0xFFFFFFFFu);
    // The pixel's top byte, 0x7F, moves to the bottom, below hue, saturation and value.
    EXPECT_EQ(rgb2hsv(0x7FFF0000), 85u << 24 | 255 << 16 | 128 << 8 | 0x7F);
    EXPECT_EQ(rgb2hsv(0x00808080) >> 16, 0u);
    // There and back stays close in both forms.
    for (uint32_t pixel = 0x12000000; pixel < 0x13000000; pixel += 0x070B0D) {
        uint16_t wide[3];
        rgb2hsv2(pixel, wide);
        const uint32_t narrow = hsv2rgb(rgb2hsv(pixel)), precise = hsv2rgb2(wide);
        EXPECT_EQ(narrow >> 24, 0x12u);
        for (int shift : {16, 8, 0}) {
            EXPECT_NEAR(int(narrow >> shift & 255), int(pixel >> shift & 255), 9) << std::hex << pixel;
            EXPECT_NEAR(int(precise >> shift & 255), int(pixel >> shift & 255), 2) << std::hex << pixel;
        }
    }
}

TEST(BrushDefinition, KnowsItsKind) {
    const auto brush = [](int32_t dab_type, int16_t pen_type) {
        BrushDefinitionRecord b;
        b.dab_type = dab_type;
        b.pen_type = pen_type;
        return b;
    };
    EXPECT_TRUE(brush(2, 23).is_wet_brush());
    EXPECT_FALSE(brush(5, 23).is_wet_brush());
    EXPECT_TRUE(brush(25, 2).is_flat_brush() && brush(25, 2).is_digital_oil_brush() && !brush(25, 2).uses_grain());
    EXPECT_FALSE(brush(40, 2).uses_head_rotation());
    EXPECT_TRUE(brush(0, PenMethod::GrainDrop).uses_grain());
    EXPECT_FALSE(brush(0, PenMethod::Opacity).uses_grain());
}

/*
 * Pins down colour conversions, mixes, rectangles and fixed-point arithmetic with worked values.
 * Several operations exist in two forms that round differently, and the tests keep them apart.
 * Fixed numbers have 16 bits of fraction, so 0x10000 is one.
 */
#include "RIPLib/Source/Combine/ColourModels.h"

namespace {
// The first byte ends up highest. An RGB word has its spare byte there, while the converted words
// carry it lowest, as the 18 in the cases shows.
constexpr uint32_t Word(int a, int b, int c, int d) { return a << 24 | b << 16 | c << 8 | d; }

TEST(ColourModels, KnownWords) {
    struct Case {
        uint32_t (*convert)(uint32_t);
        uint32_t from, to;
    };
    // Hue runs round a circle of 256 from blue at 0 over red at 85 to green at 171. Grey has none
    // and gets 0. The way back isn't exact: 128 returns as 126.
    for (const Case& c : {Case{RIP_rgb2hsb, Word(0, 128, 128, 128), Word(0, 0, 128, 0)},
                          {RIP_rgb2hsb, Word(0, 255, 0, 0), Word(85, 255, 255, 0)},
                          {RIP_rgb2hsb, Word(0, 0, 255, 0), Word(171, 255, 255, 0)},
                          {RIP_rgb2hsb, Word(0, 0, 0, 255), Word(0, 255, 255, 0)},
                          {RIP_rgb2hsb, Word(0, 255, 255, 0), Word(127, 255, 255, 0)},
                          {RIP_rgb2hsb, Word(0, 255, 0, 255), Word(43, 255, 255, 0)},
                          {RIP_rgb2hsb, Word(18, 255, 128, 64), Word(99, 191, 255, 18)},
                          {RIP_hsb2rgb, Word(99, 191, 255, 18), Word(18, 255, 126, 64)},
                          {RIP_hsb2rgb, Word(127, 255, 255, 0), Word(0, 255, 251, 0)},
                          {RIP_rgb2hsv, Word(0, 255, 0, 0), Word(85, 255, 128, 0)},
                          {RIP_hsv2rgb, Word(85, 255, 128, 0), Word(0, 255, 1, 1)},
                          {RIP_hsv2rgb, Word(42, 255, 128, 0), Word(0, 252, 1, 255)}})
        EXPECT_EQ(c.convert(c.from), c.to) << std::hex << c.from;
}

TEST(ColourModels, BothLightnessModelsComeBack) {
    // The step is 0x1003, so both lower channels change each time and about four thousand colours
    // cover the range.
    for (uint32_t colour = 0; colour < 0x1000000; colour += 4099) {
        const uint32_t exact = hsv2rgb(RGBToHSV(CPixel(colour | 0x12000000))).Get();
        EXPECT_EQ(exact >> 24, 0x12u);
        // The integer form loses more, hence its wider limit of 13 against 7.
        const uint32_t integer = RIP_hsv2rgb(RIP_rgb2hsv(colour));
        for (int shift : {0, 8, 16}) {
            const int channel = colour >> shift & 0xFF;
            ASSERT_NEAR(static_cast<int>(exact >> shift & 0xFF), channel, 7) << std::hex << colour;
            ASSERT_NEAR(static_cast<int>(integer >> shift & 0xFF), channel, 13) << std::hex << colour;
        }
    }
}

TEST(ColourModels, TheMixesDifferInRoundingAndTopByte) {
    const CPixel a(Word(16, 32, 48, 64)), b(Word(32, 255, 0, 255));
    // Red is 143.5 and rounds up to 144, and the top byte stays that of a. RIP_mix_colors below
    // cuts to 143 and clears the top byte.
    EXPECT_EQ(mix(a, b, 32768).Get(), Word(16, 144, 24, 160));
    EXPECT_EQ(mix(a, b, 65535).Get(), Word(16, 255, 0, 255));
    // From 65536 on the result is b itself, top byte included; at 65535 it has just b's colours.
    EXPECT_EQ(mix(a, b, 65536), b);
    EXPECT_EQ(mix(a, b, 1), a);
    EXPECT_EQ(mix_float(a, b, 0.5f), mix(a, b, 32768));
    EXPECT_EQ(mix_float(a, b, 0.9999999f), b);
    EXPECT_EQ(RIP_mix_colors(a.Get(), b.Get(), 32768), Word(0, 143, 24, 159));
    EXPECT_EQ(RIP_unpremultiply_alpha(0, 1, 2, 3), 0xFF000000);
}

TEST(RasterTypes, RectanglesAndBounds) {
    const CRect r(10, 20, 30, 60);
    CRect sum;
    // An empty rectangle takes over the first one added instead of reaching to the origin.
    sum.Nullify();
    EXPECT_EQ(sum.Width(), 0);
    sum.Add(r);
    EXPECT_EQ(sum, r);
    // They share the edge at 60, which belongs to neither's overlap.
    EXPECT_TRUE(r.Outside(CRect(10, 60, 30, 70)));
    EXPECT_TRUE(r.Inside(r));

    CBounds bounds{0x18000, 0x20000, 0x34000, 0x40000};
    CRect pixels;
    bounds.ConvertToRect(pixels);
    // Rounded outwards: x from 1.5 to 3.25 becomes 1 to 4. The rectangle's order is top, left,
    // bottom, right.
    EXPECT_EQ(pixels, CRect(2, 1, 4, 4));
    bounds = {100, 200, 300, 400};
    bounds.ScaleAboutCenter(0x20000);
    // The centre is 200, 300 and each half side of 100 doubles to 200.
    EXPECT_EQ((std::array{bounds.min_x, bounds.min_y, bounds.max_x, bounds.max_y}), (std::array{0, 100, 400, 500}));
}

TEST(RasterTypes, FixedNumbers) {
    EXPECT_EQ(DoubleToFixed(0.5 / 65536), 0);
    // Halves go to the even neighbour: 0.5 to 0, 1.5 to 2.
    EXPECT_EQ(DoubleToFixed(1.5 / 65536), 2);
    EXPECT_EQ(DoubleToFixed(-1.25), -0x14000);
    // -1.5 is cut towards zero, and the transform below does the same on both sides of it.
    EXPECT_EQ(ZFixMul(-3, 0x8000), -1);
    const CAffine2D half{0x8000, 0, 0, 0x8000, 0, 0};
    CFixedPoint2 p(3, -3);
    half.Transform(p);
    EXPECT_EQ(p, CFixedPoint2(1, -1));
    EXPECT_EQ(sqrt_(-1), 0);
    for (double x : {1e-30, 0.5, 4.0, 12345.678, 1e20})
        EXPECT_NEAR(sqrt_(x) / std::sqrt(x), 1, 1e-12);

    CFixedVector2 v(0x30000, 0x40000);
    EXPECT_EQ(v.Length(), 0x50000);
    v.Normalize();
    EXPECT_NEAR(v.x, 0.6 * 65536, 1);
    EXPECT_NEAR(v.y, 0.8 * 65536, 1);
    // The cross product, which is one for these two; their dot product would be zero.
    EXPECT_EQ(CFixedVector2(0x10000, 0) & CFixedVector2(0, 0x10000), 0x10000);
}

} // namespace

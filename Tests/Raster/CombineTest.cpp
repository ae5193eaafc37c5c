/*
 * Checks how a source row is combined into a destination row, method by method. A setup picks a
 * procedure from opacity, flags and method and leaves it in the shared IRIP instance, together
 * with the opacity; the caller then sets coordinates where they matter and runs the procedure over
 * the pixels. The top byte of a pixel counts clearness: 0 covers fully, 255 not at all. As this
 * state is shared, a setup has to come before a run.
 */
#include "RIPLib/Source/Combine/CombineProcedures.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Combine/CombineAlpha.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Tests/Raster/Pixels.h"

namespace {
using Blend = int (*)(int d, int s);
constexpr CombineMethod kLaneMethods[] = {kCombineReverseOut, kCombineMultiply,  kCombineScreen, kCombineOverlay,
                                          kCombineSoftLight,  kCombineHardLight, kCombineDarken, kCombineLighten};
// Same order as kLaneMethods, since the test uses one index for both. The formulas keep the
// rounding of the real procedures: multiply shifts by 8, so 255 times 255 gives 254.
constexpr Blend kBlends[] = {
    [](int d, int) { return 255 - d; },
    [](int d, int s) { return d * s >> 8; },
    [](int d, int s) { return 255 - (255 - d) * (255 - s) / 255; },
    [](int d, int s) { return d > 127 ? 255 - (255 - s) * (511 - 2 * d) / 255 : 2 * d * s / 255; },
    [](int d, int s) { return s > 127 ? d + (s - 128) * (255 - d) / 510 : d - d * (128 - s) / 510; },
    [](int d, int s) { return s > 127 ? 255 - (255 - d) * (511 - 2 * s) / 255 : 2 * d * s / 255; },
    [](int d, int s) { return std::min(d, s); },
    [](int d, int s) { return std::max(d, s); },
};

// Works out the weight in 16 bits. Up to mode 5 the quotient by 3 chooses the source's part and
// the remainder the destination's: mode 4 is st * dt. The factor 257 stretches a byte to the full
// range, 255 * 257 = 65535, while two full bytes reach just 65025.
uint32_t Cover(int mode, uint32_t st, uint32_t dt) {
    const uint32_t by_source[] = {255 - st, st, 255}, by_selection[] = {257, dt, 255 - dt};
    if (mode == 6) return 65535;
    return mode > 6 ? by_selection[mode % 3] * 257 : by_source[mode / 3] * by_selection[mode % 3];
}

// The vector forms against the plain formulas, at every alignment of the last pixels.
TEST(Combine, EveryModeWeightsTheBlend) {
    for (int mode = 0; mode < 9; ++mode)
        for (size_t m = 0; m < std::size(kBlends); ++m)
            for (int count : {0, 3, 8, 1021}) {
                auto destination = Noise(1100, 5);
                auto source = Noise(1100, 6);
                for (int i = 0; i < 1100; i += 5)
                    source[i] |= 0xFF000000, source[i + 1] &= 0x00FFFFFF;
                const auto before = destination;
                // The procedures read the opacity from this shared field, not from an argument.
                const uint32_t op = IRIP::float_combine_opacity = 40000;
                FindCombineProcedure(kLaneMethods[m], static_cast<CombineMode>(mode),
                                     false)(destination.data(), source.data(), static_cast<int16_t>(count));
                for (int i = 0; i < 1100; ++i) {
                    const uint32_t d = before[i], s = source[i];
                    // Mode 6 takes the opacity as it is; going through 65535 would turn 40000 into
                    // 39999.
                    const uint32_t w = mode == 6 ? op : Cover(mode, s >> 24, d >> 24) * op >> 16;
                    uint32_t expected = d & 0xFF000000;
                    for (int shift : {0, 8, 16}) {
                        const int dc = d >> shift & 0xFF, sc = s >> shift & 0xFF;
                        // With d at 100, a blend of 200 and a weight of 40000 this is (100 * 20000
                        // + 16383) >> 15 = 61, so 161. The added 16383 is just under a half, so an
                        // exact half rounds down.
                        const int mixed = dc + (((kBlends[m](dc, sc) - dc) * static_cast<int>(w >> 1) + 16383) >> 15);
                        expected |= static_cast<uint32_t>(mixed) << shift;
                    }
                    // Pixels from count on must be untouched, or a procedure has written past its
                    // row.
                    ASSERT_EQ(destination[i], i < count ? expected : d)
                        << "method " << kLaneMethods[m] << " mode " << mode;
                }
            }
}

TEST(Combine, ThePlainMethodIsExactAtBothEnds) {
    struct Case {
        CombineMode mode;
        bool full;
        uint16_t opacity;
        uint32_t d, s, expected;
    };
    using enum CombineMode;
    // A flat mask with a clearness of 0 reaches white exactly. The norm case multiplies two full
    // bytes, 65025, and so stops at 0xFD. In all of them the destination keeps its own top byte.
    for (const Case& c : {Case{mask_flat, true, 65535, 0x10000000, 0x00FFFFFF, 0x10FFFFFF},
                          {mask_flat, true, 65535, 0x10102030, 0xFFFFFFFF, 0x10102030},
                          {mask_flat, false, 65535, 0, 0x01FFFFFF, 0x00FEFEFE},
                          {mask_flat, false, 65535, 0, 0x00FFFFFF, 0x00FFFFFF},
                          {mask_norm, true, 65535, 0xFF000000, 0x00FFFFFF, 0xFFFDFDFD},
                          {unmask_flat, true, 65535, 0x12345678, 0xFFABCDEF, 0x12ABCDEF},
                          {unmask_norm, false, 65535, 0x00345678, 0xFFABCDEF, 0x00345678}}) {
        IRIP::float_combine_opacity = c.opacity;
        uint32_t d = c.d;
        FindCombineProcedure(kCombineNormal, c.mode, c.full)(&d, &c.s, 1);
        EXPECT_EQ(d, c.expected) << std::hex << c.s;
    }
}

uint32_t Combined(int16_t method, uint16_t opacity, uint32_t d, uint32_t s, bool alpha = false) {
    RIP_float_combine_setup(opacity, false, method, true, false, false, false, alpha);
    // Fixed, because some methods depend on the place as well as on the colours.
    RIP_instance()->SetCombineCoordinates(3, 5);
    RIP_instance()->GetFloatCombineProc()(&d, &s, 1);
    return d;
}

TEST(Combine, SetupChoosesByFlagsAndMethod) {
    IRIP* rip = RIP_instance();
    const auto chosen = [&] { return rip->GetFloatCombineProc(); };
    for (int16_t method : {7, 10, 16, 20, -1, 26}) { // such numbers come from files
        // A known method goes first, so that the unknown one is seen to replace it and not merely
        // to leave the old choice standing.
        rip->float_combine_setup(65535, false, 4, true, false, false, false, false);
        rip->float_combine_setup(65535, false, method, true, false, false, false, false);
        EXPECT_EQ(chosen(), RIP_fc_zero_opacity);
        EXPECT_EQ(KnownCombineMethod(method), kCombineDefault);
    }
    EXPECT_EQ(KnownCombineMethod(kCombineGel), kCombineGel);
    // With the second argument set the method isn't looked at, so even 30 does no harm to the
    // choice. An opacity of 0 still comes first.
    rip->float_combine_setup(65535, true, 30, true, false, false, false, false);
    EXPECT_EQ(chosen(), RIP_fc_max_viewmask_flat);
    rip->float_combine_setup(0, true, 4, true, false, false, false, false);
    EXPECT_EQ(chosen(), RIP_fc_zero_opacity);
    // The last argument asks for the alpha form and outweighs the second; method 8 is looked up
    // there as 0.
    rip->float_combine_setup(65535, true, 8, true, false, false, false, true);
    EXPECT_EQ(chosen(), FindAlphaCombineProcedure(0));
    // With the fifth and sixth arguments set, methods 4 and 11 change places, and the plain form
    // is chosen in spite of the last argument.
    rip->float_combine_setup(65535, false, 4, false, true, true, true, true);
    EXPECT_EQ(chosen(), FindCombineProcedure(11, CombineMode::unmask_inv, true));
    rip->float_combine_setup(1, false, 11, true, true, true, false, true);
    // The third argument tells whether the opacity is full; at 1 it isn't.
    EXPECT_EQ(chosen(), FindCombineProcedure(4, CombineMode::invmask_norm, false));
    rip->float_combine_setup_shapes(65535, kCombineGel);
    EXPECT_EQ(chosen(), FindCombineProcedure(kCombineGel, CombineMode::mask_flat, true));
}

TEST(Combine, DissolveDependsOnThePlaceOnly) {
    const auto source = Noise(400, 9);
    std::vector<uint32_t> whole(400, 0), pieces(400, 0);
    RIP_float_combine_setup(30000, false, kCombineDissolve, false, false, false, false, false);
    IRIP* rip = RIP_instance();
    rip->SetCombineCoordinates(100, 7);
    rip->GetFloatCombineProc()(whole.data(), source.data(), 400);
    for (int i = 0; i < 400; i += 37) {
        // Each piece starts at its own x. A pattern that ran on from call to call, or began anew
        // with each, would differ from the whole row.
        rip->SetCombineCoordinates(100 + i, 7);
        rip->GetFloatCombineProc()(&pieces[i], &source[i], static_cast<int16_t>(std::min(37, 400 - i)));
    }
    EXPECT_EQ(whole, pieces);
    const auto replaced = 400 - std::count(whole.begin(), whole.end(), 0u);
    // The opacity is the share of pixels replaced, about 183 of 400, with room for chance.
    EXPECT_NEAR(replaced, 400 * 30000 / 65536, 40);
}

TEST(Combine, DifferenceAndLuminanceAndGreySources) {
    EXPECT_EQ(Combined(kCombineDifference, 65535, 0x00FFFFFF, 0x00FF0080), 0x0001FF80u); // 255 counts as 254
    EXPECT_EQ(Combined(kCombineMagic, 65535, 0x00808080, 0x00808080), 0x00808080u);
    // The source wins as a whole pixel. Taking the lighter of each channel would have kept 0x10 in
    // green and blue.
    EXPECT_EQ(Combined(kCombineMagic, 65535, 0x00101010, 0x00FF0000), 0x00FF0000u);
    // Grey has no hue to give or to strengthen.
    EXPECT_EQ(Combined(kCombineSaturation, 65535, 0x00AA5511, 0x00808080), 0x00AA5511u);
    EXPECT_EQ(Combined(kCombineSaturation, 65535, 0x00808080, 0x00D04020), 0x00808080u);
    EXPECT_EQ(Combined(kCombineHue, 65535, 0x00D04020, 0x00808080), 0x00D04020u);
}

TEST(Combine, MergedLayersKeepTheirColours) {
    const auto noise = Noise(600, 5);
    for (size_t i = 0; i < noise.size(); i += 2) {
        // The masks make the lower pixel never fully clear and the covering one fully solid, so
        // exact results can be asked for.
        const uint32_t below = noise[i] & 0x7FFFFFFF, covering = noise[i + 1] & 0xFFFFFF, clear = 0xFF000000;
        EXPECT_EQ(Combined(kCombineDefault, 65535, below, covering, true), covering);
        EXPECT_EQ(Combined(kCombineDefault, 65535, below, clear, true), below);
    }
}

TEST(Combine, OverOpaqueGroundTheAlphaFormAgreesWithThePlainOne) {
    // The tables have to be in place before the loop, as methods in it may read them.
    HostInfoStorage::absorption_table = Renderer::getAbsorptionTable();
    HostInfoStorage::density_table = Renderer::getDensityTable();
    const auto noise = Noise(600, 11);
    for (int16_t method : {0, 1, 2, 3, 4, 5, 6, 9, 12, 13, 15, 17, 18, 19, 21, 23, 24, 25})
        for (size_t i = 0; i < noise.size(); i += 2) {
            // Both top bytes are cleared, which means solid. There the two forms may differ by
            // rounding, up to 3, but the result has to stay fully solid.
            const uint32_t d = noise[i] & 0xFFFFFF, s = noise[i + 1] & 0xFFFFFF;
            const uint32_t plain = Combined(method, 65535, d, s), alpha = Combined(method, 65535, d, s, true);
            EXPECT_EQ(alpha >> 24, 0u);
            for (int shift : {0, 8, 16})
                ASSERT_NEAR(static_cast<int>(plain >> shift & 0xFF), static_cast<int>(alpha >> shift & 0xFF), 3)
                    << "method " << method << std::hex << " " << d << " " << s;
        }
}

TEST(Combine, SoftLightDarkensAndLightensWithoutSteps) {
    for (bool alpha : {false, true})
        for (uint32_t d = 1; d < 255; ++d) {
            uint32_t below = 0;
            for (uint32_t s = 0; s < 256; s += 5) {
                // Just the lowest channel carries values; the other two are 0 throughout.
                const uint32_t result = Combined(kCombineSoftLight, 65535, d, s, alpha) & 0xFF;
                EXPECT_TRUE(s < 127 ? result <= d : result + 1 >= d) << d << ' ' << s << ' ' << alpha;
                // From one source value to the next, 5 apart, the result may not fall or jump by
                // more than 6. The first has nothing before it, so any value passes.
                EXPECT_TRUE(result >= below && result <= below + (s ? 6 : 255)) << d << ' ' << s << ' ' << alpha;
                below = result;
            }
        }
}

TEST(Combine, ClearPixelsStayClearOrTakeTheSource) {
    for (int16_t method : {0, 1, 2, 3, 4, 5, 6, 9, 12, 13, 14, 15, 17, 18, 19, 21, 22, 23, 24, 25}) {
        // Clear over clear stays clear, whatever colours the two hold.
        EXPECT_EQ(Combined(method, 65535, 0xFF123456, 0xFFABCDEF, true) >> 24, 255u) << method;
        EXPECT_EQ(Combined(method, 65535, 0xFF123456, 0x00804020, true) >> 24, 0u) << method;
    }
    const uint32_t taken = Combined(0, 65535, 0xFF123456, 0x00804020, true);
    // A clear pixel's own 0x12 must not be mixed in.
    EXPECT_NEAR(static_cast<int>(taken >> 16 & 0xFF), 0x80, 1);
}
} // namespace

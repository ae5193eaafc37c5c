/*
 * Checks pixel routines for pigment tables, lit relief, stacked depth and wet paint. They work on
 * rows of 32-bit pixels and change the first row in place. Some need preparation: the light map
 * must be computed before impasto, and the depth method must be set before rows are combined. The
 * last test ties the parts together by using the tables to turn a dye layer into the colour seen
 * on white.
 */
#include "Frameworks/Renderer/Renderer.h"
#include "Frameworks/Renderer/Emap.h"

#include <cmath>

TEST(PigmentTables, DensityUndoesAbsorption) {
    // The tables run in opposite directions: 255 absorbs nothing and 0 absorbs the most. Going
    // through both must give back each of the 256 values exactly.
    const int16_t* absorption = Renderer::getAbsorptionTable();
    const uint8_t* density = Renderer::getDensityTable();
    for (int value = 0; value < 256; ++value)
        EXPECT_EQ(density[absorption[value]], value);
    EXPECT_EQ(absorption[255], 0);
    EXPECT_EQ(absorption[0], Renderer::kLargestAbsorption);
    // More absorption may never look lighter, over the whole length of the table.
    for (int sum = 1; sum < Renderer::kDensityEntries; ++sum)
        EXPECT_LE(density[sum], density[sum - 1]);
}

TEST(Impasto, FlatReliefKeepsColours) {
    CEmap emap;
    // The light must be set before the map is computed, and apply_impasto needs the finished map.
    emap.init_lightvec();
    ASSERT_TRUE(emap.compute_map());
    std::vector<uint32_t> depth(300, 0xFF080000), pixels(300, 0x12C06020);
    // The same row serves as the current and the previous one, so there is no slope in any
    // direction and the pixels must not change.
    Renderer::apply_impasto(&emap, pixels.data(), depth.data(), depth.data(), 300, true);
    EXPECT_EQ(pixels, std::vector<uint32_t>(300, 0x12C06020));
}

TEST(Impasto, BallIsBrightestTowardsTheLight) {
    CEmap emap;
    emap.init_lightvec();
    ASSERT_TRUE(emap.compute_map());
    constexpr int kSide = 101, kRadius = 45;
    std::vector<uint32_t> depth(kSide * kSide);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            // Squared height of a ball around 50, 50. It is negative outside the rim, where the
            // maximum turns it into flat ground. At the centre the root is 45, which adds 45 * 256
            // = 11520 to the depth.
            const double square = kRadius * kRadius - (x - 50) * (x - 50) - (y - 50) * (y - 50);
            depth[y * kSide + x] = 0xFF080000 + int(256 * std::sqrt(std::max(square, 0.0)));
        }
    int brightest = 0, at_x = 0, at_y = 0;
    // Begins at 1 because each row is lit by comparing it with the row above.
    for (int y = 1; y < kSide; ++y) {
        std::vector<uint32_t> row(kSide, 0x00808080);
        Renderer::apply_impasto(&emap, row.data(), &depth[y * kSide], &depth[(y - 1) * kSide], kSide, true);
        for (int x = 0; x < kSide; ++x)
            if (int(row[x] & 255) > brightest) brightest = row[x] & 255, at_x = x, at_y = y;
    }
    // The light stands at the upper left. Slopes count half, so it is mirrored near the rim.
    EXPECT_LT(at_x, 50 - kRadius / 2);
    // Half the radius is 22 in whole numbers, so both coordinates must be below 28.
    EXPECT_LT(at_y, 50 - kRadius / 2);
    EXPECT_GT(brightest, 140);
}

TEST(Relief, LayersCombine) {
    // Heights of +500, +500 and -500, stored around 0x8000 so that they stay positive.
    const uint32_t depth[3] = {0x8000 + 500, 0x8000 + 500, 0x8000 - 500};
    // A top byte of 0xFF marks a clear pixel. Only replacing heeds it and keeps the old depth
    // there, while adding and subtracting use the height all the same.
    const uint32_t colors[3] = {0x00000000, 0xFF000000, 0x00000000}; // the middle one is clear
    struct Case {
        int16_t method;
        uint32_t expected[3];
    } const cases[] = {
        {Renderer::kIgnoreDepth, {0xAB080064, 0xAB080064, 0xAB080064}},
        {Renderer::kAddDepth, {0xAB080064 + 500, 0xAB080064 + 500, 0xAB080064 - 500}},
        {Renderer::kSubtractDepth, {0xAB080064 - 500, 0xAB080064 - 500, 0xAB080064 + 500}},
        {Renderer::kReplaceDepth, {0xAB080000 + 500, 0xAB080064, 0xAB080000 - 500}},
    };
    for (const Case& c : cases) {
        // The depth is 0x64, or 100, above the level 0x080000, and the top byte 0xAB must survive.
        // Adding -500 gives 0xAB07FE70, below the level but without touching the top byte.
        uint32_t row[3] = {0xAB080064, 0xAB080064, 0xAB080064};
        // Chooses the method that the following call uses, so it has to come first for every case.
        Renderer::depth_combine_setup(c.method);
        Renderer::call_depth_combine_proc(row, depth, colors, Renderer::kStackedDepthOffset, 3);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(row[i], c.expected[i]) << "method " << c.method << ", pixel " << i;
    }
}

TEST(WetPaint, DarkensLikeADyeAndCoversClearLayers) {
    const uint32_t wet[3] = {0, 0x41FF0000, 0xFFFF8080}; // dry, even red, gathered pink
    uint32_t canvas[3] = {0x00FFFFFF, 0x00FFFFFF, 0x00FFFFFF};
    Renderer::applyWetPaint(canvas, wet, 3, 0);
    EXPECT_EQ(canvas[0], 0x00FFFFFFu);
    EXPECT_EQ(canvas[1], 0x00FF0000u);
    EXPECT_EQ(canvas[2], 0x00FF8080u);
    uint32_t fringed = 0x00FFFFFF;
    Renderer::applyWetPaint(&fringed, wet + 2, 1, 1);
    // The last argument of 1 darkens the gathered paint: its blue falls below the 0x80 that the
    // same paint gave with 0.
    EXPECT_LT(fringed & 255, 0x80u);

    uint32_t layer[2] = {0xFFFFFFFF, 0xFFFFFFFF};
    Renderer::applyWetPaintLayer(layer, wet, 2, 0, false);
    // The top byte of a layer is its transparency. Dry paint leaves the pixel clear, and the even
    // red makes it opaque.
    EXPECT_EQ(layer[0], 0xFFFFFFFFu);
    EXPECT_EQ(layer[1], 0x00FF0000u);
}

TEST(WetPaint, LooksOnADyeLayerAsOnTheCanvas) {
    for (const uint32_t paint : {0x412A4F8Au, 0x41D8C8F0u, 0x20FFB070u}) {
        uint32_t canvas = 0x00FFFFFF, layer = 0xFFFFFFFF;
        // The second stroke meets paint that is already there, on the canvas and on the layer.
        for (int stroke = 0; stroke < 2; ++stroke) {
            Renderer::applyWetPaint(&canvas, &paint, 1, 0);
            Renderer::applyWetPaintLayer(&layer, &paint, 1, 0, true);
            for (const int shift : {0, 8, 16}) {
                const int absorbed = Renderer::getAbsorptionTable()[layer >> shift & 255];
                // Shows the layer on white: its absorption is weakened by the share that is not
                // transparent. A top byte of 255 gives absorption 0 and so white, and a top byte
                // of 0 gives the full colour.
                const int seen = Renderer::getDensityTable()[absorbed * static_cast<int>(255 - (layer >> 24)) / 255];
                // The two ways round differently, so a difference of up to 3 is allowed.
                EXPECT_NEAR(seen, static_cast<int>(canvas >> shift & 255), 3) << std::hex << paint;
            }
        }
    }
}

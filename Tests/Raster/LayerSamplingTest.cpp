/*
 * Samples a noise plane through the layer samplers and compares the results with blends computed
 * in floating point. Positions are 16.16 fixed point with pixel centres at a half, so (x << 16) +
 * 0x8000 hits pixel x exactly and a fraction added to it moves towards the next pixel. The fixture
 * shows one plane as both colour and depth, and the tests alter view to try wrapping, tiny
 * pictures and clear pixels. At gives the expected pixel straight from the noise without going
 * through the database.
 */
#include "RIPLib/Source/Raster/LayerSampling.h"

#include "Tests/Raster/Pixels.h"

namespace {
constexpr int kWidth = 500, kHeight = 300; // three tiles by two

class LayerSampling : public testing::Test {
protected:
    const std::vector<uint32_t> cells = Noise(kWidth * kHeight);
    const Database plane = NoiseDatabase(kWidth, kHeight, cells);
    PictureView view;
    void SetUp() override {
        view.width = kWidth;
        view.height = kHeight;
        view.color = view.depth = plane.get();
        view.wrap_shift = 30;
    }
    uint32_t At(int x, int y) const { return cells[static_cast<size_t>(y) * kWidth + x]; }
    static int Channel(uint32_t pixel, int k) { return pixel >> 8 * k & 0xFF; }
};

TEST_F(LayerSampling, CentresGiveThePixelAndBetweenThemItIsBlended) {
    std::mt19937 random(3);
    view.kind = CruiserKind::LiquidInk; // has pixels like any layer
    for (int i = 0; i < 20000; ++i) {
        // Many positions near the tile edges.
        const int x = i % 2 ? 1 + random() % (kWidth - 4) : 237 + random() % 6;
        const int y = i % 3 ? 1 + random() % (kHeight - 4) : 237 + random() % 6;
        const Fixed fx = random() & 0xFFFF, fy = random() & 0xFFFF;
        const Fixed cx = (x << 16) + 0x8000, cy = (y << 16) + 0x8000;
        ASSERT_EQ(pb_get_tmap_alpha(view, cx, cy), At(x, y));
        ASSERT_EQ(pb_get_tmap(view, cx, cy), At(x, y) & 0xFFFFFF);
        ASSERT_EQ(pb_get_cubic_tmap_alpha(view, cx, cy), At(x, y));

        const uint32_t blended = pb_get_tmap_alpha(view, cx + fx, cy + fy);
        const double u = fx / 65536.0, v = fy / 65536.0;
        for (int k = 0; k < 4; ++k) {
            const double expected = (Channel(At(x, y), k) * (1 - u) + Channel(At(x + 1, y), k) * u) * (1 - v) +
                                    (Channel(At(x, y + 1), k) * (1 - u) + Channel(At(x + 1, y + 1), k) * u) * v;
            // The tolerance covers the rounding of the fixed-point steps.
            ASSERT_NEAR(Channel(blended, k), expected, 2.05) << x << ' ' << y;
        }
    }
}

TEST_F(LayerSampling, CubicBlendFollowsTheCurveThroughFourPoints) {
    std::mt19937 random(4);
    for (int i = 0; i < 5000; ++i) {
        const int x = 1 + random() % (kWidth - 4), y = 1 + random() % (kHeight - 4);
        const int fx = random() & 0xFFF0, fy = random() & 0xFFF0;
        // Weights of the cubic through the points -1, 0, 1 and 2. They sum to 1: t = 0 gives 0, 1,
        // 0, 0 and t = 0.5 gives -1/16, 9/16, 9/16, -1/16. The negative ones can push a sum
        // outside a byte, hence the clamp below.
        const auto weights = [](double t) {
            return std::array{-t * (t - 1) * (t - 2) / 6, (t + 1) * (t - 1) * (t - 2) / 2, -(t + 1) * t * (t - 2) / 2,
                              (t + 1) * t * (t - 1) / 6};
        };
        const auto wx = weights(fx / 65536.0), wy = weights(fy / 65536.0);
        const uint32_t sample = pb_get_cubic_tmap_alpha(view, (x << 16) + 0x8000 + fx, (y << 16) + 0x8000 + fy);
        for (int k = 0; k < 4; ++k) {
            double sum = 0;
            for (int b = 0; b < 4; ++b)
                for (int a = 0; a < 4; ++a)
                    sum += wx[a] * wy[b] * Channel(At(x - 1 + a, y - 1 + b), k);
            ASSERT_NEAR(Channel(sample, k), std::clamp(sum, 0.0, 255.0), 0.51);
        }
    }
}

TEST_F(LayerSampling, EdgesGoOnOrRepeat) {
    // Position 0 lies half a pixel before the first centre, so the block reaches beyond the corner
    // and the edge pixel fills it.
    EXPECT_EQ(pb_get_tmap_alpha(view, 0, 0), At(0, 0));
    EXPECT_EQ(load_pixel(view, -5, 1000), At(0, kHeight - 1));
    view.wrap_on = true;
    struct Case {
        int16_t kind;
        int x, y, in_x, in_y;
    };
    // Kind 1 repeats plainly. Kind 2 moves x by wrap_shift for a step over the bottom or top: (5,
    // 300) becomes (35, 0), and (5, -1) becomes x = 5 - 30 + 500 = 475 in the last row. Kind 3
    // does the same to y when x crosses a side.
    for (const Case& c : {Case{1, -1, -1, kWidth - 1, kHeight - 1},
                          {1, 2 * kWidth + 3, kHeight, 3, 0},
                          {2, 5, kHeight, 35, 0},
                          {2, 5, -1, kWidth - 25, kHeight - 1},
                          {3, kWidth, 5, 0, 35},
                          {3, -1, 5, kWidth - 1, kHeight - 25}}) {
        view.wrap_kind = c.kind;
        EXPECT_EQ(load_pixel(view, c.x, c.y), At(c.in_x, c.in_y)) << c.kind;
        // The samplers see the same pattern, also where a block lies across the seam.
        const Fixed x = (c.x << 16) + 0x8000, y = (c.y << 16) + 0x8000;
        EXPECT_EQ(pb_get_tmap_alpha(view, x, y), At(c.in_x, c.in_y)) << c.kind;
        EXPECT_EQ(pb_get_cubic_tmap_alpha(view, x, y), At(c.in_x, c.in_y)) << c.kind;
        uint32_t top[2], bottom[2];
        uint16_t fx, fy;
        pb_get_tmap_neighborhood(view, kColorPlane, x, y, top, bottom, fx, fy, nullptr, 0);
        // Each pixel of the block has to be wrapped for itself, since its neighbour may lie on the
        // other side of the seam.
        EXPECT_EQ(bottom[1], load_pixel(view, c.x + 1, c.y + 1)) << c.kind;
    }
}

TEST_F(LayerSampling, PicturesSmallerThanTheBlockStayInside) {
    // The plane behind the view is still 500 by 300, so a read past the tiny picture would return
    // real noise and show up in the comparison.
    view.width = 1;
    view.height = 2;
    for (Fixed y = -0x20000; y <= 0x40000; y += 0x3333) {
        EXPECT_LE(Channel(pb_get_tmap_alpha(view, 0, y), 0), std::max(Channel(At(0, 0), 0), Channel(At(0, 1), 0)));
        EXPECT_TRUE(load_pixel(view, 3, y >> 16) == At(0, 0) || load_pixel(view, 3, y >> 16) == At(0, 1));
    }
    EXPECT_EQ(pb_get_cubic_tmap_alpha(view, 0x8000, 0x8000), At(0, 0));
}

TEST_F(LayerSampling, ClearPixelsLendNoColour) {
    const uint32_t row[] = {0x00FF0000, 0xFF00FF00, 0xFF0000FF, 0xFF123456};
    // The same values go into two rows, so blending downwards changes nothing.
    plane->pb_put(10, 10, 4, row);
    plane->pb_put(11, 10, 4, row);
    const Fixed y = (10 << 16) + 0x8000;
    // Halfway between solid red and clear green: the alpha byte is half of 0xFF, and the colour is
    // red alone. Between two clear pixels, in the next check, no colour is left at all.
    EXPECT_EQ(pb_get_tmap_alpha_transparent(view, 11 << 16, y), 0x7FFF0000u);
    EXPECT_EQ(pb_get_tmap_alpha_transparent(view, 12 << 16, y), 0xFF000000u);
    int16_t colour[3];
    pb_get_tmap_color(view, (10 << 16) + 0x8000, y, colour);
    // Colours come out multiplied by 16: 255 * 16 = 4080.
    EXPECT_EQ(colour[0], 4080);
    // At a size of about 1.4 the pixel still comes back without averaging.
    EXPECT_EQ(load_averaged_pixel(view, 11, 20, 0x16666), At(11, 20));
}

TEST(SignedPlanes, KeepNegativeValuesAndTheirRange) {
    const Database plane = SmallBudgetDatabase(20, 20, static_cast<uint32_t>(-1000), kLongData);
    PictureView view;
    view.width = view.height = 20;
    view.depth = plane.get();
    // The position has real fractions, so a blend takes place, and equal cells must give exactly
    // -1000 with the sign intact.
    EXPECT_EQ(static_cast<int32_t>(pb_get_tmap_dd(view, 0xA1234, 0xA4321)), -1000);
}
} // namespace

/*
 * Resamples one-row pictures and compares the new pixels with values worked out by hand. A helper
 * builds both planes, runs the resampler between them and frees them, so a test only states
 * pixels, scale and starting column.
 */
#include "Source/CanvasOps/Resampling.h"

#include "Tests/Source/Document/Support.h"

namespace {

constexpr uint32_t kClear = 0xFF000000, kRed = 0xE01D2D;

class Resampled : public DocumentTest {
protected:
    // A row of pixels, of which one copy is made in another scale.
    std::vector<uint32_t> Scale(const std::vector<uint32_t>& pixels, double scale, int from_start = 0) {
        const auto count = static_cast<int>(pixels.size());
        // Rounding the start down and the end up keeps partly covered pixels: four columns from 1
        // on at scale 0.5 span 0.5 to 2.5, which gives pixels 0 to 2.
        const int to_start = static_cast<int>(std::floor(from_start * scale));
        const int size = static_cast<int>(std::ceil((from_start + count) * scale)) - to_start;
        layer* old = make_picture_scrap(1, static_cast<int16_t>(count), kClear);
        layer* made = make_picture_scrap(1, static_cast<int16_t>(size), kClear);
        old->color_plane->pb_put(0, 0, count, pixels.data());
        resample(old->color_plane, made->color_plane, Samples::transparent, {0, 1, 0, 1, 1},
                 {from_start, count, to_start, size, scale});
        std::vector<uint32_t> result(static_cast<size_t>(size));
        made->color_plane->pb_get(0, 0, size, result.data());
        dispose_picture_scrap(old);
        dispose_picture_scrap(made);
        return result;
    }
};

TEST_F(Resampled, KeepsOneColourInEveryScale) {
    for (const double scale : {0.07, 0.5, 0.73, 1.0, 1.3, 4.0})
        for (const uint32_t pixel : Scale(std::vector<uint32_t>(50, kRed), scale))
            EXPECT_EQ(pixel, kRed) << scale;
}

TEST_F(Resampled, FadesEdgesWithoutDarkeningThem) {
    // Red beside clear becomes half transparent, 0x7F in the top byte, yet stays full red: the
    // clear pixel's black must not enter the colour.
    EXPECT_EQ(Scale({kRed, kClear, kClear, kClear, kRed, kRed}, 0.5),
              (std::vector<uint32_t>{0x7F000000 | kRed, kClear, kRed}));
}

TEST_F(Resampled, FollowsThePlaceInTheDocument) {
    // From column 1 on: the first and the last new pixel are met by half.
    EXPECT_EQ(Scale({0x000000, 0x404040, 0x808080, 0xC0C0C0}, 0.5, 1),
              (std::vector<uint32_t>{0x000000, 0x606060, 0xC0C0C0}));
}

} // namespace

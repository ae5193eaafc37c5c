/*
 * Checks the picture resizer for each kind of entry it handles, and the solver for cubic
 * equations. Resized() feeds an image to resizepic() through row callbacks and collects the rows
 * that come back. The expected numbers follow from simple slopes or even areas, so they can be
 * worked out without the filter itself.
 */
#include "Source/CanvasOps/Engines/Resample.h"

#include "Source/CanvasOps/Engines/RootSolvers.h"

#include <bit>
#include <cmath>

namespace {

using Entries = std::vector<uint32_t>;

// Serves as source and as target; next is the row to be read next and matters for the source
// alone.
struct Image {
    int rows, columns;
    Entries entries;
    int next = 0;
};

// Takes the source by value, so reading moves the row counter of a copy and the caller's image can
// be used again.
Entries Resized(Image from, int rows, int columns, tile_data_type kind, bool bicubic = true) {
    Image to{rows, columns, {}};
    // The lambdas capture nothing, as they must to become plain callbacks, and reach their image
    // through the data pointer. Returning 0 lets the resize go on.
    const row_callback get = [](void* data, uint32_t* row) -> int16_t {
        auto& image = *static_cast<Image*>(data);
        std::copy_n(&image.entries.at(image.next++ * image.columns), image.columns, row);
        return 0;
    };
    const row_callback put = [](void* data, uint32_t* row) -> int16_t {
        auto& image = *static_cast<Image*>(data);
        image.entries.insert(image.entries.end(), row, row + image.columns);
        return 0;
    };
    EXPECT_EQ(resizepic(bicubic, from.rows, from.columns, rows, columns, get, &from, put, &to, false, kind, 0, 65535),
              kResized);
    return to.entries;
}

// Each kind with a way to put a number into an entry and to take it out.
struct Kind {
    tile_data_type type;
    uint32_t (*entry)(uint32_t);
    double (*number)(uint32_t);
};
// The order matters: the whole number kinds come first and floats last, because a later test takes
// the first four.
const Kind kKinds[] = {
    {kPixelData, [](uint32_t v) { return v << 8 | 0xFF000000; }, [](uint32_t e) -> double { return e >> 8 & 255; }},
    {kMaskSamples, [](uint32_t v) { return v << 24; }, [](uint32_t e) -> double { return e >> 24; }},
    {kDyeData, [](uint32_t v) { return v << 10 | 1023; }, [](uint32_t e) -> double { return e >> 10 & 1023; }},
    {kLongData, [](uint32_t v) { return v; }, [](uint32_t e) -> double { return e; }},
    {kFloatData, [](uint32_t v) { return std::bit_cast<uint32_t>(static_cast<float>(v)); },
     [](uint32_t e) -> double { return std::bit_cast<float>(e); }},
};

Image Slope(const Kind& kind, int rows, int columns) {
    Image image{rows, columns, {}};
    for (int i = 0; i < rows * columns; ++i)
        image.entries.push_back(kind.entry(4 * (i % columns) + 8 * (i / columns)));
    return image;
}

TEST(Resample, ShrinkingAveragesAndEnlargingKeepsTheEndsInEveryKind) {
    for (const Kind& kind : kKinds) {
        SCOPED_TRACE(int{kind.type});
        const Entries third = Resized(Slope(kind, 12, 18), 4, 6, kind.type);
        ASSERT_EQ(third.size(), 24u);
        // Each result averages a block of 3 by 3, which on a slope equals its middle entry. The
        // first is 4 * 1 + 8 * 1 = 12.
        for (int i = 0; i < 24; ++i)
            EXPECT_NEAR(kind.number(third[i]), 4 * (3 * (i % 6) + 1) + 8 * (3 * (i / 6) + 1), 1.01) << i;
        const double tolerance = kind.type == kLongData ? 2.01 : 1.01; // whole numbers are cut off in both passes
        for (const bool bicubic : {true, false}) {
            const Entries larger = Resized(Slope(kind, 6, 7), 11, 25, kind.type, bicubic);
            // First and last entries stay in place, so a step across is 6 / 24 of a column, worth
            // 1, and a step down is 5 / 10 of a row, worth 4.
            for (int i = 0; i < 11 * 25; ++i)
                EXPECT_NEAR(kind.number(larger.at(i)), i % 25 + 4 * (i / 25), tolerance) << i;
        }
    }
}

TEST(Resample, WhatIsEvenStaysSoAtAnySize) {
    constexpr size_t kOfWholeNumbers = 4;
    for (const Kind& kind : std::span(kKinds).first(kOfWholeNumbers))
        for (const auto& [rows, columns] : {std::pair(44, 48), {64, 70}, {1, 1}, {63, 69}, {63, 70}, {90, 100}}) {
            SCOPED_TRACE(testing::Message() << int{kind.type} << ": " << rows << " x " << columns);
            // At the highest value tried, weights that add up to slightly less than one would
            // already lower the result, and here it must match exactly.
            const uint32_t most = kind.type == kLongData ? 65535 : 255;
            const Entries even(64 * 70, kind.entry(most));
            for (const uint32_t entry : Resized({64, 70, even}, rows, columns, kind.type))
                ASSERT_EQ(kind.number(entry), most);
        }
}

TEST(Resample, CubicOvershootStopsAtTheEndsOfTheRange) {
    const Entries row = Resized({1, 4, {0, 0, 0xFFFFFFFF, 0xFFFFFFFF}}, 1, 7, kPixelData);
    // Seven entries from four lie half a step apart. The second and sixth fall beside the jump,
    // where a cubic swings below 0 and above 255; without a stop the bytes would wrap or spill
    // into their neighbours.
    EXPECT_EQ(row, (Entries{0, 0, 0, 0x80808080, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF}));
    EXPECT_EQ(Resized({1, 4, {0, 0, 1023, 1023}}, 1, 7, kDyeData)[5], 1023u);
}

TEST(Resample, SumsHoldAReductionOfHundreds) {
    // Each result gathers 256 rows of 512 columns, and the sums must hold that many without
    // overflow.
    EXPECT_EQ(Resized({512, 1024, Entries(512 * 1024, 0xC8FF6400)}, 2, 2, kPixelData), Entries(4, 0xC8FF6400));
}

TEST(RootSolvers, CubicsWithThreeTwoAndOneRealRoots) {
    const struct {
        double b, c, d;
        int real;
    } cases[] = {{-6, 11, -6, 3}, {0, 0, -8, 1}, {-3, 3, -1, 2}, {-1.5, 0, 0, 3}, {1, 1, 0, 1}};
    // The cases are x³ + bx² + cx + d, passed on doubled to see that the solver divides by the
    // leading coefficient. The first has the roots 1, 2 and 3; the third has 1 three times over
    // and is reported as 2.
    for (const auto& [b, c, d, real] : cases) {
        double x[3] = {}, y2 = 0, y3 = 0;
        ASSERT_EQ(solve_cubic(2, 2 * b, 2 * c, 2 * d, &x[0], &x[1], &x[2], &y2, &y3), real);
        // The roots give the coefficients back.
        EXPECT_NEAR(x[0] + x[1] + x[2], -b, 1e-7);
        // y2 and y3 are the imaginary parts of the second and third root, opposite in sign for a
        // pair. For x³ - 8 the roots are 2 and -1 ± 1.732i, so the pair's product is 1 + 3 = 4 and
        // the sum here is 2 * -2 + 4 = 0.
        EXPECT_NEAR(x[0] * (x[1] + x[2]) + x[1] * x[2] - y2 * y3, c, 1e-7);
        EXPECT_NEAR(x[0] * (x[1] * x[2] - y2 * y3), -d, 1e-7);
    }
}

} // namespace

/*
 * Runs the raster filters, the float plane conversions and the database copying helpers on small
 * databases and compares the cells with values worked out by hand or by a plain reference kernel.
 * The fixture answers the view_picture call with the global shown, so a test sets wrapping there
 * before it calls a filter. Fill writes target, the filter changes it in place with work and
 * backup as further databases, and Result or GetPixel reads it back. The float tests use the same
 * cells to hold the bits of floats.
 */
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/PicDB/DatabaseConversion.h"
#include "RIPLib/Source/PicDB/FloatDatabase.h"
#include "RIPLib/Source/PicDB/PixelDatabase.h"
#include "Tests/Raster/Pixels.h"

#include <bit>

namespace {
PictureView shown;

class Filters : public testing::Test {
protected:
    static constexpr int kWidth = 300, kHeight = 260;
    // The order is top, left, bottom, right, and the last two are exclusive.
    static constexpr Rect kAll{0, 0, kHeight, kWidth};
    picture_database target = Make(), work = Make(), backup = Make();
    // Serves only as a handle to pass on: the view_picture set in SetUp ignores its argument and
    // returns shown.
    picture* const any = reinterpret_cast<picture*>(&shown);

    static picture_database Make(uint32_t value = 0) {
        picture_database handle;
        picture_database::new_database(handle, nullptr, kWidth, kHeight, value, kPixelData, false, 0, 0);
        return handle;
    }
    void SetUp() override {
        shown = {};
        shown.width = kWidth;
        shown.height = kHeight;
        glbFunc.view_picture = [](picture*) { return shown; };
    }
    void Fill(const std::vector<uint32_t>& cells) {
        for (int y = 0; y < kHeight; ++y)
            target->pb_put(y, 0, kWidth, &cells[y * kWidth]);
    }
    std::vector<uint32_t> Result() { return ReadAll(target, kWidth, kHeight); }
};

// One pass of the kernel over whole pixels, columns first, with the edge pixels going on.
std::vector<uint32_t> Soften121(const std::vector<uint32_t>& in, int width, int height, bool wrap) {
    // Bytes are weighted 1, 2, 1 and rounded separately: 0, 255, 0 gives (510 + 2) / 4 = 128. A
    // sum is at most 1022, so the result fits its byte and |= can join them. The second pass reads
    // the rounded output of the first, so swapping the passes can change the last bit.
    auto pass = [&](const std::vector<uint32_t>& from, int dx, int dy) {
        std::vector<uint32_t> to(from.size());
        const auto at = [&](int x, int y) {
            // Offsets are at most one pixel, so adding the width once is enough to keep the
            // remainder from going negative.
            x = wrap ? (x + width) % width : std::clamp(x, 0, width - 1);
            y = wrap ? (y + height) % height : std::clamp(y, 0, height - 1);
            return from[y * width + x];
        };
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                for (int s = 0; s < 32; s += 8)
                    to[y * width + x] |= ((at(x - dx, y - dy) >> s & 255) + 2 * (at(x, y) >> s & 255) +
                                          (at(x + dx, y + dy) >> s & 255) + 2) /
                                             4
                                         << s;
        return to;
    };
    return pass(pass(in, 0, 1), 1, 0);
}

TEST_F(Filters, RadiusTwoIsOnePassOfTheKernel) {
    const auto cells = Noise(kWidth * kHeight);
    for (bool wrap : {false, true}) {
        shown.wrap_on = wrap;
        Fill(cells);
        CPixelDatabase().Soften(any, target, work, &kAll, 2, nullptr, true);
        EXPECT_EQ(Result(), Soften121(cells, kWidth, kHeight, wrap));
    }
    Fill(cells);
    // Radii up to and including 1 must leave the picture exactly as it was.
    for (float nothing : {0.0f, 0.5f, 1.0f})
        CPixelDatabase().Soften(any, target, work, &kAll, nothing, nullptr, true);
    EXPECT_EQ(Result(), cells);
}

TEST_F(Filters, OnlyTheRectangleAndTheAskedBytesChange) {
    const auto cells = Noise(kWidth * kHeight);
    const Rect r{20, 30, 250, 260};
    struct Case {
        int kind;
        uint32_t kept;
    };
    // Kind 0 softens the colours and must keep the alpha byte; kind 1 does the reverse. Outside
    // the rectangle the mask is ~0u, so a single changed bit fails.
    for (const Case& c : {Case{0, 0xFF000000}, {1, 0x00FFFFFF}}) {
        Fill(cells);
        if (c.kind == 0) CPixelDatabase().Soften(any, target, work, &r, 20, nullptr, false);
        if (c.kind == 1) CPixelDatabase().SoftenAlpha(any, target, work, &r, 20, nullptr);
        const auto result = Result();
        for (int y = 0; y < kHeight; ++y)
            for (int x = 0; x < kWidth; ++x) {
                const bool inside = y >= r.top && y < r.bottom && x >= r.left && x < r.right;
                const uint32_t changed = result[y * kWidth + x] ^ cells[y * kWidth + x];
                ASSERT_EQ(changed & (inside ? c.kept : ~0u), 0u) << x << ' ' << y;
            }
    }
}

TEST_F(Filters, AWideBlurIsSmoothAcrossTiles) {
    std::vector<uint32_t> cells(kWidth * kHeight, 0);
    cells[130 * kWidth + 150] = 0xFFFFFFFF;
    for (int y = 100; y < 160; ++y)
        for (int x = 120; x < 180; ++x)
            cells[y * kWidth + x] = 0xFFFFFFFF;
    Fill(cells);
    CPixelDatabase().Soften(any, target, work, &kAll, 24, nullptr, true);
    const auto result = Result();
    for (int y = 1; y < kHeight; ++y)
        for (int x = 1; x < kWidth; ++x) {
            const int here = result[y * kWidth + x] & 0xFF;
            // Before the blur the border of the square is a step of 255; afterwards neighbours may
            // differ by 12 at most, so a visible seam would fail.
            ASSERT_NEAR(here, static_cast<int>(result[y * kWidth + x - 1] & 0xFF), 12);
            ASSERT_NEAR(here, static_cast<int>(result[(y - 1) * kWidth + x] & 0xFF), 12);
        }
}

TEST_F(Filters, ARadiusBeyondTheRectangleWrapsNoColours) {
    std::vector<uint32_t> cells(kWidth * kHeight, 0x00101010);
    // The width is a multiple of 3, so the bright cells line up as vertical stripes.
    for (size_t i = 0; i < cells.size(); i += 3)
        cells[i] = 0x00F0F0F0;
    // A block of 20 by 20 and a single row, both far smaller than the radius. A weighted mean
    // cannot leave the range of its inputs, so a byte below 0x10 or above 0xF0 means that a sum
    // overflowed or went negative.
    for (const Rect& r : {Rect{10, 10, 30, 30}, Rect{10, 10, 11, 30}}) {
        Fill(cells);
        CPixelDatabase().Soften(any, target, work, &r, 500, nullptr, false);
        for (uint32_t cell : Result())
            ASSERT_TRUE((cell & 0xFF) >= 0x10 && (cell & 0xFF) <= 0xF0);
    }
}

TEST_F(Filters, HighpassAndSharpenCompareWithTheSurroundings) {
    Fill(std::vector<uint32_t>(kWidth * kHeight, 0x12345678));
    CPixelDatabase().Highpass(any, target, work, backup, &kAll, 10, nullptr, false);
    // A pixel equal to its surroundings becomes the middle value 0x80 in each colour, while the
    // alpha byte 0x12 stays.
    EXPECT_EQ(Result(), std::vector<uint32_t>(kWidth * kHeight, 0x12808080));

    std::vector<uint32_t> cells(kWidth * kHeight, 0x00404040);
    cells[100 * kWidth + 100] = 0x00606060;
    Fill(cells);
    // Radius 2 is one pass of the 1, 2, 1 kernel each way, so the bright pixel softens to 0x40 +
    // 0x20 / 4 = 0x48. The middle one of the three colour flags is off, which is why the green
    // byte keeps 0x60.
    CPixelDatabase().Sharpen(any, target, work, backup, &kAll, 2, 1, 0, true, false, true, nullptr, false);
    const auto result = Result();
    EXPECT_EQ(result[100 * kWidth + 100], 0x00786078u); // 0x60 + (0x60 - 0x48)
    EXPECT_EQ(result[100 * kWidth + 101], 0x00404040u); // darker than around it, and shadows stay
}

TEST_F(Filters, ClearPixelsLendNoColourToASoftenedEdge) {
    std::vector<uint32_t> cells(kWidth * kHeight, 0xFF00FF00);
    // An alpha byte of 0 is full paint here and 0xFF is clear, so the left 150 columns are solid
    // red and the green on the right must never show.
    for (int y = 0; y < kHeight; ++y)
        std::fill_n(&cells[y * kWidth], 150, 0x00FF0000);
    Fill(cells);
    CPixelDatabase().MaskedSoften(any, target, work, &kAll, 8, nullptr);
    // Either some red reached the cell and its colour is pure red, or none did and it is clear
    // with its colour set to 0.
    for (uint32_t cell : Result())
        ASSERT_TRUE((cell & 0xFFFFFF) == 0xFF0000 || cell == 0xFF000000) << std::hex << cell;
}

TEST_F(Filters, MasksAreSoftenedValueByValue) {
    // Columns count mask values here, four to a cell, so 1000 values take 250 cells and a tile
    // holds 960 of them in a row.
    const Rect r{0, 0, 50, 1000};
    uint8_t row[1000] = {};
    row[960] = 200; // the first value of the second tile
    for (int y = 0; y < 50; ++y)
        target->pb_put_mask_packed(y, 0, 1000, row);
    CPixelDatabase().SoftenUserMask(any, target, work, &r, 2, nullptr);
    uint8_t result[3];
    target->pb_get_mask_packed(20, 959, 3, result, false);
    // The rows are alike, so only the horizontal pass shows: (200 + 2) / 4 = 50 beside the value
    // and (2 * 200 + 2) / 4 = 100 on it.
    EXPECT_EQ((std::array{result[0], result[1], result[2]}), (std::array<uint8_t, 3>{50, 100, 50}));
}

TEST_F(Filters, ProgressRunsOnceFromStartToEnd) {
    // Static because the callback captures nothing, and therefore cleared for repeated runs.
    static std::vector<float> seen;
    seen.clear();
    CPixelDatabase().Highpass(
        any, target, work, backup, &kAll, 9, [](float f) { seen.push_back(f); }, false);
    EXPECT_EQ(seen.front(), 0);
    EXPECT_TRUE(std::is_sorted(seen.begin(), seen.end()));
    EXPECT_GT(seen.back(), 0.98);
    // Leaves room for the rounding of summed float steps.
    EXPECT_LE(seen.back(), 1.0001);
}

class FloatPlanes : public Filters {
protected:
    void Put(int row, int col, float value) {
        const auto bits = std::bit_cast<uint32_t>(value);
        target->pb_put(row, col, 1, &bits);
    }
    float Get(int row, int col) { return std::bit_cast<float>(target->GetPixel(row, col)); }
};

TEST_F(FloatPlanes, PixelsBecomeLuminanceAndGreyAgain) {
    Fill(std::vector<uint32_t>(kWidth * kHeight, 0x77FFFFFF));
    convert_to_luminance(target, &kAll, nullptr);
    EXPECT_NEAR(Get(0, 0), 1, 1e-6);
    Put(0, 1, -3);
    Put(0, 2, 7);
    Put(0, 3, 0.5f);
    convert_to_pixel_classic(target, &kAll, nullptr);
    // Values outside 0 to 1 are clamped, and 0.5 * 255 = 127.5 rounds up to 0x80.
    EXPECT_EQ(target->GetPixel(0, 1), 0u);
    EXPECT_EQ(target->GetPixel(0, 2), 0xFFFFFFu);
    EXPECT_EQ(target->GetPixel(0, 3), 0x808080u);
}

TEST_F(FloatPlanes, ThresholdsHaveSmoothEdges) {
    struct Case {
        float a, b, c, d;
        uint32_t grey;
    };
    // The grey is the share of the square between four cells that lies above the threshold. With a
    // alone above, the border crosses two sides halfway and cuts off a triangle of 1/8: 255 / 8
    // rounds to 32. Two opposite corners give two triangles, 64, and three corners leave 7/8, 223.
    for (const Case& k : {Case{0.75f, 0.25f, 0.25f, 0.25f, 32},
                          {0.25f, 0.25f, 0.25f, 0.75f, 32},
                          {0.75f, 0.75f, 0.25f, 0.25f, 128},
                          {0.25f, 0.75f, 0.75f, 0.75f, 223},
                          {0.75f, 0.25f, 0.25f, 0.75f, 64},
                          {0.9f, 0.9f, 0.9f, 0.9f, 255},
                          {0, 0, 0, 0, 0}}) {
        for (bool masked : {false, true}) {
            // The conversion overwrites the cells in place, so the floats are put back for each
            // run.
            Put(5, 5, k.a), Put(5, 6, k.b), Put(6, 5, k.c), Put(6, 6, k.d);
            const Rect r{5, 5, 7, 7};
            if (masked)
                convert_to_masked_pixel(target, &r, 0.5f, 0x99123456, nullptr);
            else
                convert_to_pixel(target, &r, 0.5f, nullptr);
            // The masked form puts the grey into the alpha byte and takes only the colour of its
            // argument; the 0x99 is dropped.
            EXPECT_EQ(target->GetPixel(5, 5), masked ? k.grey << 24 | 0x123456 : k.grey * 0x010101);
            // The last cell has no neighbours inside the rectangle, so it gets a hard threshold
            // without a smooth edge.
            EXPECT_EQ(target->GetPixel(6, 6) & 0xFF, masked ? 0x56u : k.d > 0.5f ? 255u : 0u);
        }
    }
}

TEST_F(FloatPlanes, EdgesAndNeighbourhoods) {
    Put(10, 10, 1);
    CFloatDatabase().EdgeDetect(target, &kAll, 1, nullptr);
    // Flat ground comes out as 1 and an edge as 0. The lone spike has equal neighbours on opposite
    // sides and also gives 1.
    EXPECT_EQ(Get(10, 10), 1);
    EXPECT_EQ(Get(11, 11), 0);
    EXPECT_EQ(Get(50, 50), 1);

    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x)
            Put(y, x, 0.5f);
    Put(1, 1, 0.8f);
    Put(3, 3, 0.8f);
    const Rect corner{0, 0, 4, 4};
    CFloatDatabase().HysteresisThreshold(target, &corner, 0.7f, 0.4f, nullptr);
    EXPECT_EQ(Get(1, 1), 1);
    EXPECT_EQ(Get(3, 3), 1); // at the corner the cells themselves stand for those beyond
    EXPECT_EQ(Get(2, 2), 0.5f);
    // 0.5 equals the upper bound now and is still kept, so a cell must exceed that bound to become
    // 1.
    CFloatDatabase().HysteresisThreshold(target, &corner, 0.5f, 0.4f, nullptr);
    EXPECT_EQ(Get(2, 2), 0.5f);
}

TEST_F(FloatPlanes, FlatPlanesStayFlat) {
    Fill(std::vector<uint32_t>(kWidth * kHeight, std::bit_cast<uint32_t>(0.25f)));
    CFloatDatabase().Soften(target, work, &kAll, 100, nullptr);
    EXPECT_EQ(Get(130, 200), 0.25f);
    CFloatDatabase().Highpass(target, work, backup, &kAll, 10, 1, nullptr);
    EXPECT_EQ(Get(0, 0), 0.5f);
    transfer_database(target, &kAll, 0.2f, 0.6f, nullptr);
    // The high pass left 0.5 everywhere on the flat plane, and the range 0.2 to 0.6 is stretched
    // to 0 to 1: (0.5 - 0.2) / 0.4 = 0.75.
    EXPECT_NEAR(Get(0, 0), 0.75, 1e-6);
}

TEST_F(Filters, RowsMoveBetweenDatabases) {
    const auto cells = Noise(kWidth * kHeight);
    Fill(cells);
    copy_database(target, work, &kAll, nullptr, false);
    swap_databases(work, backup, &kAll, nullptr);
    EXPECT_EQ(ReadAll(backup, kWidth, kHeight), cells);
    // The zeros that backup was created with have moved into work.
    EXPECT_EQ(work->GetPixel(5, 5), 0u);
}

TEST_F(Filters, TheQuantizerIsAlwaysLetGo) {
    static int open;
    open = 0;
    // The first hook opens only if nothing is open, the third reports failure and the last closes.
    // A count of 0 afterwards shows that the failure path closes too, and the caller's colour
    // stays 5.
    HostInfoStorage::quantizer = {[](int16_t) { return ++open == 1; }, [](const uint32_t*, int32_t, int16_t) {},
                                  [](uint32_t*, int16_t, int16_t) { return false; }, [] { --open; }};
    uint32_t colour = 5;
    compute_color_set_database(target, &kAll, 1, &colour, nullptr);
    EXPECT_EQ(open, 0);
    EXPECT_EQ(colour, 5u);
    // The hooks are global, so they are removed before other tests run.
    HostInfoStorage::quantizer = {};
}
} // namespace

/*
 * Builds mip pyramids over small pictures and checks the layout of the levels and the averaged
 * samples. MakePyramid puts the plane into the global shown, which the view_picture hook returns,
 * then creates the pyramid and updates all of it before a test samples. The third argument of
 * MipSample is the level in 16.16 fixed point and the last one picks the cell when the picture is
 * divided into several.
 */
#include "RIPLib/Source/Raster/MipPyramid.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "Tests/Raster/Pixels.h"

namespace {
// The picture that the host shows to the pyramid.
PictureView shown;

Mip MakePyramid(IPictureDatabase* plane, int width, int height, bool weighted, int across = 1, int down = 1) {
    shown = {};
    shown.width = static_cast<int16_t>(width);
    shown.height = static_cast<int16_t>(height);
    shown.color = plane;
    glbFunc.view_picture = [](picture*) { return shown; };
    // Only its address is used, as a handle; the hook ignores it.
    static char any;
    Mip mip;
    mip.Create(reinterpret_cast<picture*>(&any), weighted, across, down);
    mip.UpdateAll(nullptr);
    return mip;
}

TEST(MipPyramid, HalvesDownToOnePixel) {
    const Database plane = SmallBudgetDatabase(8, 8);
    const uint32_t row[8] = {0, 1, 0, 0, 0x40404040, 0x40404040, 0x40404040, 0x40404040};
    const uint32_t next[8] = {2, 3, 0, 0, 0x40404040, 0x40404040, 0x40404040, 0x40404040};
    for (int y = 0; y < 8; y += 2)
        plane->pb_put(y, 0, 8, row), plane->pb_put(y + 1, 0, 8, next);
    Mip mip = MakePyramid(plane.get(), 8, 8, false);

    ASSERT_EQ(mip.LevelCount(), 4);
    // The sides 4, 2 and 1 of the reduced levels each get one extra row and column. Level 0 has
    // its own space, while the others follow one another: 0 to 5, 5 to 8, 8 to 10.
    const CRect expected[] = {{0, 0, 8, 8}, {0, 0, 5, 5}, {5, 0, 8, 3}, {8, 0, 10, 2}};
    for (int k = 0; k < 4; ++k)
        EXPECT_EQ(mip.LevelRect(k, 0), expected[k]);
    EXPECT_EQ(mip.MipSample(0, 0, 0x6666, 0), 0u);               // level 0
    EXPECT_EQ(mip.MipSample(0x10000, 0, 0x10000, 0) & 0xFF, 0u); // between 1 and 0
    EXPECT_EQ(mip.MipSample(0, 0, 0x10000, 0), 1u);              // the floor of 1.5
    // A level past the last one gives the last: the left half averages to 0 and the right to 0x40,
    // so the single pixel is 0x20.
    EXPECT_EQ(mip.MipSample(0, 0, 20 << 16, 0), 0x20202020u);
}

TEST(MipPyramid, ClearPixelsLendNoColour) {
    const Database plane = SmallBudgetDatabase(2, 2, 0xFF00FF00);
    const uint32_t red = 0x00FF0000;
    plane->pb_put(0, 0, 1, &red);
    Mip mip = MakePyramid(plane.get(), 2, 2, true);
    // Only one of four pixels is painted: 255 / 4 is 63 rounded down, and 255 - 63 = 0xC0 is the
    // clear share. The colour stays pure red.
    EXPECT_EQ(mip.MipSample(0, 0, 0x10000, 0), 0xC0FF0000u);
}

// So many cells that one band of their levels would be wider than positions reach.
TEST(MipPyramid, ManyCellsKeepTheirOwnLevels) {
    constexpr int kCells = 20000, kSide = 2;
    const Database plane = SmallBudgetDatabase(200 * kSide, 100 * kSide);
    for (int y = 0; y < 200; ++y) {
        std::vector<uint32_t> row(400);
        for (int x = 0; x < 400; ++x)
            row[x] = static_cast<uint32_t>(y / 2 * 200 + x / 2);
        plane->pb_put(y, 0, 400, row.data());
    }
    Mip mip = MakePyramid(plane.get(), 400, 200, false, 200, 100);
    for (int cell = 0; cell < kCells; cell += 997)
        EXPECT_EQ(mip.MipSample(0, 0, 0x10000, cell), static_cast<uint32_t>(cell));
}
} // namespace

/*
 * Checks regions against plain bitmaps of 40 by 40 pixels. Random rectangles are set both as a
 * region and as bits, each operation is done on both, and the region's rectangles, turned back
 * into bits, must give the same picture. A second test takes rectangle calls to the limits of
 * 16-bit coordinates.
 */
#include "Platform/Drawing/Regions.h"

#include <bitset>
#include <random>

namespace {

constexpr int kSide = 40;
using Plain = std::bitset<kSide * kSide>;

Plain pixelsOf(const Region& region) {
    Plain plain;
    for (const Rect& r : region.rects())
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x) {
                EXPECT_FALSE(plain[y * kSide + x]) << "rectangles overlap";
                plain.set(y * kSide + x);
            }
    return plain;
}

struct Sample {
    Region region;
    Plain plain;
};

Sample randomSample(std::mt19937& random) {
    // Up to 7 rectangles, which may overlap or be empty. Coordinates stop at 39, and right and
    // bottom are exclusive, so row and column 39 stay clear.
    std::vector<Rect> rects(random() % 8);
    Plain plain;
    for (Rect& r : rects) {
        auto at = [&] { return static_cast<int>(random() % kSide); };
        Pt2Rect({static_cast<int16_t>(at()), static_cast<int16_t>(at())},
                {static_cast<int16_t>(at()), static_cast<int16_t>(at())}, &r);
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                plain.set(y * kSide + x);
    }
    Sample sample{{}, plain};
    sample.region.setRects(rects);
    return sample;
}

} // namespace

TEST(Regions, EqualPlainBitmaps) {
    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        Sample a = randomSample(random), b = randomSample(random);
        ASSERT_EQ(pixelsOf(a.region), a.plain);
        ASSERT_EQ(pixelsOf(a.region | b.region), a.plain | b.plain);
        ASSERT_EQ(pixelsOf(a.region & b.region), a.plain & b.plain);
        ASSERT_EQ(pixelsOf(a.region - b.region), a.plain & ~b.plain);
        ASSERT_EQ(pixelsOf(a.region ^ b.region), a.plain ^ b.plain);
        // Equal sets have equal lists, whatever way they were made.
        ASSERT_EQ((a.region - b.region) | (a.region & b.region), a.region);
        ASSERT_EQ(a.region ^ b.region, (a.region | b.region) - (a.region & b.region));

        Region inside = a.region;
        // A pixel stays only if its neighbors up to 1 across and 2 up or down are in the region
        // too; beyond the grid counts as outside. A 5 by 5 square keeps 3 by 1.
        InsetRgn(&inside, 1, 2);
        Plain shrunk = a.plain;
        for (int y = 0; y < kSide; ++y)
            for (int x = 0; x < kSide; ++x)
                for (int dy = -2; dy <= 2; ++dy)
                    for (int dx = -1; dx <= 1; ++dx) {
                        int u = x + dx, v = y + dy;
                        if (u < 0 || v < 0 || u >= kSide || v >= kSide || !a.plain[v * kSide + u])
                            shrunk.reset(y * kSide + x);
                    }
        ASSERT_EQ(pixelsOf(inside), shrunk);
    }
}

TEST(Rectangles, StayWithin16Bits) {
    Rect r{0, 0, 100, 100};
    // The right edge would be 32860 and is pinned at 32767, which leaves a width of 7. Taking 4
    // off each side then crosses the edges and gives the empty rectangle.
    OffsetRect(&r, 32760, 0);
    EXPECT_EQ(r, (Rect{0, 32760, 100, 32767}));
    InsetRect(&r, 4, 4);
    EXPECT_EQ(r, Rect{});

    Rect a{0, 0, 10, 10}, touching{0, 10, 10, 20}, united;
    EXPECT_FALSE(SectRect(&a, &touching, &united));
    EXPECT_EQ(united, Rect{});
    // Edges at the opposite extremes add nothing to a union, so such a rectangle can start off a
    // growing one.
    Rect inverted{32767, 32767, -32767, -32767};
    UnionRect(&inverted, &a, &united);
    EXPECT_EQ(united, a);
}

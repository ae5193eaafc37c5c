/*
 * Checks how brush records in the old packed layout are read into a brush, and how the painted
 * area is worked out. Records are built byte by byte at fixed offsets and handed to
 * convert_unaligned_to_aligned. Its result depends on the version number in the record and on how
 * many bytes there are.
 */
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/strokes/BrushStartUp.h"

#include <cstring>
#include <gtest/gtest.h>
#include <numbers>

namespace {

// Copies bytes, since offsets such as 6 and 22 are not aligned for four-byte values. The record
// must be long enough for offset and value.
template <typename T>
void Put(std::vector<uint8_t>& record, size_t offset, T value) {
    std::memcpy(&record[offset], &value, sizeof value);
}

} // namespace

TEST(OldBrushRecord, KeepsItsNumbersByVersion) {
    for (const int16_t version : {5, 6}) {
        std::vector<uint8_t> record(452);
        Put<int16_t>(record, 114, version);
        Put<int16_t>(record, 118, 1);     // grain
        Put<uint8_t>(record, 200, 1 | 8); // depth and third rank are turned round
        Put<int16_t>(record, 176, -1);
        if (version == 5)
            Put<Fixed>(record, 6, 0x18000);
        else
            Put<float>(record, 6, 1.5f);
        Put<float>(record, 22, 0.25f);

        BrushDefinition brush;
        brush.spread = 7;
        convert_unaligned_to_aligned(record, brush);
        EXPECT_EQ(brush.radius, 1.5f);
        // Version 5 has the radius in fixed point, where 0x18000 is 1.5, and gives no spread, so
        // the 7 set before stays. Version 6 has both as floats.
        EXPECT_EQ(brush.spread, version == 5 ? 7 : 0.25f);
        EXPECT_EQ(brush.resat, 0);
        EXPECT_EQ(brush.behavior_flags, BehaviorFlag::Grain | BehaviorFlag::DepthInvert | BehaviorFlag::Rank3Invert);
    }
}

TEST(OldBrushRecord, MayBeCutShort) {
    // The radius starts at byte 6 and needs four bytes, of which only one is there. It keeps its
    // 3, while the flags at the start are read.
    const std::vector<uint8_t> record(7, 0x11);
    BrushDefinition brush;
    brush.radius = 3;
    convert_unaligned_to_aligned(record, brush);
    EXPECT_EQ(brush.dab_flags, 0x1111u);
    EXPECT_EQ(brush.radius, 3);
}

TEST(BrushArea, FollowsTheProfile) {
    bdef.radius = 10;
    bdef.thinness = 1;
    bdef.profile = DabProfile::Cubic;
    // The cubic profile counts a quarter of the full circle, 25 pi for a radius of 10, and the
    // trapezoid all of it.
    EXPECT_FLOAT_EQ(get_brush_area(), 25 * std::numbers::pi_v<float>);
    bdef.profile = DabProfile::Trapezoid;
    EXPECT_FLOAT_EQ(get_brush_area(), 100 * std::numbers::pi_v<float>);
}

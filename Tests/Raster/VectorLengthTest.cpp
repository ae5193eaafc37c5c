/*
 * Compares quick_length, whose results count 65536 to the unit, with the exact root for vectors in
 * all four quadrants, allowing 0.03 percent.
 */
#include "RIPLib/Source/Raster/VectorLength.h"

namespace {
TEST(VectorLength, IsCloseToTheRoot) {
    EXPECT_EQ(quick_length(0, 0), 0);
    EXPECT_EQ(quick_length(3, 0), 3 * 65536);
    EXPECT_EQ(quick_length(-3, 4), quick_length(4, 3));
    for (int x = -3000; x <= 3000; x += 77)
        for (int y = -3000; y <= 3000; y += 71)
            ASSERT_NEAR(quick_length(x, y) / 65536.0, std::hypot(x, y), 0.0003 * std::hypot(x, y) + 1e-4)
                << x << ' ' << y;
}
} // namespace

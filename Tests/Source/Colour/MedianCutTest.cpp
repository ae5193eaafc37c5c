#include "Source/Colour/MedianCut.h"

#include <gtest/gtest.h>

TEST(MedianCut, FindsTheColoursThatAreThere) {
    using Colours = std::vector<uint32_t>;
    const std::pair<Colours, Colours> cases[] = {
        {{0x808080, 0x818283}, {0x818182, 1, 1}},                    // one cell: the other entries stay
        {{0x020202, 0xFAFAFA, 0xFF800000}, {0, 0x800000, 0xFFFFFF}}, // the corners are pure
        {{0x404040, 0x484040, 0x504040, 0x40C040, 0x4040C0},
         {0x484040, 0x4040C0, 0x40C040}}}; // neighbours share their mean
    for (auto [pixels, expected] : cases) {
        Colours table(3, 1);
        ASSERT_TRUE(init_quantize(5));
        for (int i = 0; i < 10; ++i)
            add_popularity(pixels.data(), static_cast<int32_t>(pixels.size()), 5);
        EXPECT_TRUE(do_median_cut(table.data(), 3, 5));
        term_quantize();
        std::ranges::sort(table);
        std::ranges::sort(expected);
        EXPECT_EQ(table, expected);
    }
}

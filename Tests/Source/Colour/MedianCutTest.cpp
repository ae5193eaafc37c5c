/*
 * Checks the reduction of many colours to a small table. The calls keep their counts between them,
 * so the order is fixed: init_quantize, add_popularity as often as needed, do_median_cut, then
 * optionally keep_rare_colours, and term_quantize last.
 */
#include "Source/Colour/MedianCut.h"

#include <gtest/gtest.h>

TEST(MedianCut, FindsTheColoursThatAreThere) {
    using Colours = std::vector<uint32_t>;
    // Colours that agree in their upper five bits share a cell, and its entry is their rounded
    // mean: red 0x80 and 0x81 give 0x81, blue 0x80 and 0x83 give 0x82. The top byte of 0xFF800000
    // is ignored.
    const std::pair<Colours, Colours> cases[] = {
        {{0x808080, 0x818283}, {0x818182, 1, 1}},                    // one cell: the other entries stay
        {{0x020202, 0xFAFAFA, 0xFF800000}, {0, 0x800000, 0xFFFFFF}}, // the corners are pure
        {{0x404040, 0x484040, 0x504040, 0x40C040, 0x4040C0},
         {0x484040, 0x4040C0, 0x40C040}}}; // neighbours share their mean
    for (auto [pixels, expected] : cases) {
        Colours table(3, 1);
        ASSERT_TRUE(init_quantize(5));
        // Counts add up over the calls; ten equal rounds must not move the means.
        for (int i = 0; i < 10; ++i)
            add_popularity(pixels.data(), static_cast<int32_t>(pixels.size()), 5);
        EXPECT_TRUE(do_median_cut(table.data(), 3, 5));
        term_quantize();
        std::ranges::sort(table);
        std::ranges::sort(expected);
        EXPECT_EQ(table, expected);
    }
}

// A small mouth among the many browns of a nest.
TEST(MedianCut, KeepsARareColourAmongManyShades) {
    constexpr uint32_t kRare = 0x842C2C, kGround = 0xB0D6E0;
    std::vector<uint32_t> pixels(40000, kGround);
    pixels.insert(pixels.end(), 20, kRare);
    for (uint32_t i = 0; i < 40000; ++i) {
        const uint32_t light = i % 120;
        pixels.push_back((70 + light) << 16 | (40 + light + i % 9) << 8 | (20 + light + i % 13));
    }
    std::vector<uint32_t> table(32);
    ASSERT_TRUE(init_quantize(5));
    add_popularity(pixels.data(), static_cast<int32_t>(pixels.size()), 5);
    ASSERT_TRUE(do_median_cut(table.data(), 32, 5));
    // The plain cut loses the 20 rare pixels among some 80000; this makes sure that the next step
    // has something to do.
    EXPECT_FALSE(std::ranges::count(table, kRare) > 0);
    keep_rare_colours(table);
    term_quantize();
    EXPECT_TRUE(std::ranges::count(table, kRare) > 0);
    EXPECT_TRUE(std::ranges::count(table, kGround) > 0);
}

/*
 * Checks the allocator by its answers: how sizes are rounded, what bad pointers and impossible
 * sizes give, and which codes system errors turn into.
 */
#include "Source/Core/Allocator.h"

#include <cstring>
#include <gtest/gtest.h>

TEST(Allocator, RoundsToItsSizeClasses) {
    // Above 32 the expected blocks lie four to a doubling: 33 goes to 40, 65 to 80, 2049 to 2560.
    // Past 4096 a size stays as it is.
    const std::pair<size_t, size_t> sizes[] = {{1, 4},     {4, 4},       {5, 8},      {32, 32},     {33, 40},
                                               {41, 48},   {64, 64},     {65, 80},    {4096, 4096}, {3585, 4096},
                                               {100, 112}, {2049, 2560}, {4097, 4097}};
    for (const auto& [size, block] : sizes)
        EXPECT_EQ(QzBlockSize(size), block) << size;
}

TEST(Allocator, TellsBadBlocksApart) {
    EXPECT_EQ(Qzmalloc(0), nullptr);
    void* block = Qzmalloc(100000);
    Qzfree(block);
    // Nothing may be allocated between the two frees, or the address could belong to a new block.
    Qzfree(block);
    EXPECT_EQ(QzMemGetLastError(), kQzFreedTwice);
    int foreign = 0;
    Qzfree(&foreign);
    EXPECT_EQ(QzMemGetLastError(), kQzNoMemory);
    EXPECT_EQ(Qzrealloc(&foreign, 8), nullptr);
    // Rounding this size up to a multiple of four would wrap round to 0.
    EXPECT_EQ(Qzmalloc(SIZE_MAX - 2), nullptr);
}

TEST(Allocator, KeepsContentsWhenResized) {
    auto* text = static_cast<char*>(Qzmalloc(6));
    std::memcpy(text, "brush", 6);
    text = static_cast<char*>(Qzrealloc(text, 9000));
    EXPECT_STREQ(text, "brush");
    EXPECT_EQ(Qzrealloc(text, 0), nullptr);
}

TEST(Allocator, MapsSystemErrors) {
    // Where the number is kept, the low half is the error without its sign: -34 gives 0x22. Others
    // share a code, as -120 does with -43.
    const std::pair<OSErr, uint32_t> errors[] = {{0, 0},
                                                 {-43, 0x8001002B},
                                                 {-120, 0x8001002B},
                                                 {-122, 0xFFFFFFDC},
                                                 {-5000, 0x80010001},
                                                 {-34, 0x80010022},
                                                 {-39, 0x80010027},
                                                 {-192, 0x800100C0},
                                                 {-48, 0x80010001},
                                                 {-113, 0x80010002}};
    for (const auto& [error, code] : errors)
        EXPECT_EQ(static_cast<uint32_t>(OSErrToQzErr(error)), code) << error;
}

/*
 * Checks the drawing of paths, clips and images against pixels worked out by hand. Bitmap contexts
 * count y upwards while their memory starts with the top row, so in a picture 20 high, row r
 * covers y from 19 - r to 20 - r. Colours in memory are multiplied by their alpha.
 */
#include "Platform/Drawing/CoreGraphics.h"

TEST(Vectors, CoverageIsTheExactArea) {
    CGContextRef context = CGBitmapContextCreate(nullptr, 20, 20, 8, 0, nullptr, 0);
    auto at = [&](int x, int y) { return static_cast<uint32_t*>(CGBitmapContextGetData(context))[y * 20 + x]; };
    CGContextSetRGBFillColor(context, 1, 0, 0, 1);
    CGContextFillRect(context, CGRectMake(2.5f, 3, 4, 5.25f)); // y upwards
    // The left edge at 2.5 covers half of column 2, so alpha and red are both 0x80.
    EXPECT_EQ(at(2, 16), 0x80800000u);
    EXPECT_EQ(at(3, 16), 0xFFFF0000u);
    // Row 11 is y 8 to 9 and the top edge lies at 8.25: a quarter, 0x40.
    EXPECT_EQ(at(3, 11), 0x40400000u);
    EXPECT_EQ(at(7, 16), 0u);
    CGContextClearRect(context, CGRectMake(0, 0, 20, 20));

    // A ring by directions, clipped, then filled: the hole stays clear.
    CGContextSaveGState(context);
    CGContextAddArc(context, 10, 10, 8, 0, 6.2831853f, 0);
    CGContextClosePath(context);
    // Starts the inner circle at its own first point, so no line joins it to the outer one. It
    // runs the other way round, and the windings cancel in the hole.
    CGContextMoveToPoint(context, 14, 10);
    CGContextAddArc(context, 10, 10, 4, 0, -6.2831853f, 1);
    CGContextClosePath(context);
    CGContextClip(context);
    CGContextFillRect(context, CGRectMake(0, 0, 20, 20));
    CGContextRestoreGState(context);
    EXPECT_EQ(at(10, 10), 0u);
    EXPECT_EQ(at(10, 4), 0xFFFF0000u);
    double area = 0;
    for (int i = 0; i < 400; ++i)
        area += at(i % 20, i / 20) >> 24;
    // Summed alpha over 255 is the area in pixels, here that between radius 8 and 4.
    EXPECT_NEAR(area / 255, 3.14159 * (64 - 16), 1);
    CGContextRelease(context);
}

TEST(Vectors, ClearingKeepsToTheClip) {
    CGContextRef context = CGBitmapContextCreate(nullptr, 20, 20, 8, 0, nullptr, 0);
    auto at = [&](int x, int y) { return static_cast<uint32_t*>(CGBitmapContextGetData(context))[y * 20 + x]; };
    CGContextSetRGBFillColor(context, 1, 0, 0, 1);
    CGContextFillRect(context, CGRectMake(0, 0, 20, 20));
    CGContextAddArc(context, 10, 10, 8, 0, 6.2831853f, 0);
    CGContextClip(context);
    CGContextClearRect(context, CGRectMake(0, 0, 20, 20));
    EXPECT_EQ(at(10, 10), 0u);
    // The pixel's nearest corner is about 8.5 from the centre, outside the radius of 8.
    EXPECT_EQ(at(3, 3), 0xFFFF0000u); // in a corner of the clip's bounds
    CGContextRelease(context);
}

TEST(Vectors, ImagesStandUprightAndExact) {
    CGrafPtr port = NewPort(20, 20);
    std::vector<uint32_t> image;
    for (uint32_t i = 0; i < 24; ++i)
        image.push_back(0xFF000000 | i * 0x050A03);
    CGImageRef picture = CGImageFromPixels(image.data(), 6, 4, 6);
    for (bool flipped : {false, true}) {
        CGContextRef context = nullptr;
        QDBeginCGContext(port, &context);
        if (flipped) FlipContext(context);
        // Unflipped, y 11 with height 4 leaves 5 rows above, so both passes land on rows 5 to 8.
        CGContextDrawImage(context, CGRectMake(3, flipped ? 5 : 11, 6, 4), picture);
        QDEndCGContext(port, &context);
        for (int i = 0; i < 24; ++i)
            ASSERT_EQ(port->pixels[(5 + i / 6) * 20 + 3 + i % 6], image[i] & 0xFFFFFF) << flipped << i;
        Rect place{5, 3, 9, 9};
        EXPECT_EQ(TakePortDamage(port), Region(place));
        // Emptied so that the second pass can't succeed on the first one's pixels.
        std::fill(port->pixels.begin(), port->pixels.end(), 0);
    }
    CGImageRelease(picture);
    DisposePort(port);
}

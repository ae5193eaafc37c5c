/*
 * Checks slices of pixel and mask buffers, the blurs of masks and the scan line combining methods.
 * Slices share the memory of their parent, so the tests write or copy through a slice and look at
 * the result through the parent or the raw array. The blur tests start from a single full value
 * and read the spread around it. The combining tests fix single pixels first, then require the
 * flat colour form to agree with the row form.
 */
#include "RIPLib/Source/Raster/PictureBuffers.h"

#include "RIPLib/Source/Combine/ScanLineCombine.h"
#include "Tests/Raster/Pixels.h"

namespace {
TEST(PictureBuffers, SlicesLookIntoTheSameMemory) {
    // Rectangles are top, left, bottom, right. The frame gives the parent's own position, so the
    // slice starts at row 25 - 20 = 5 and column 15 - 10 = 5 and covers 20 rows of 10 pixels.
    const CRect frame(20, 10, 70, 110), sub(25, 15, 45, 25);
    for (bool top_down : {true, false}) {
        std::vector<uint32_t> memory(100 * 50);
        TQzPixelBucket bucket;
        bucket.BuildCore(memory.data(), 400, 100, 50, 32, 4, top_down, kPixelBucketPicture);
        CPicture whole(&bucket), part;
        whole.SubSlice(&frame, &sub, &part);
        EXPECT_EQ(part.Width(), 10);
        EXPECT_EQ(part.Height(), 20);
        part.Fill(CPixel(7));
        EXPECT_EQ(std::count(memory.begin(), memory.end(), 7u), 200);
        EXPECT_EQ(whole.RowPointer(5)[5].Get(), 7u);
        EXPECT_EQ(whole.RowPointer(24)[14].Get(), 7u);
        EXPECT_EQ(whole.RowPointer(25)[14].Get(), 0u);
    }
}

TEST(PictureBuffers, MasksCopyOntoThemselves) {
    // The target lies one column to the right and above, on, just below or clear of the source.
    // Overlapping rows and bytes must be read before they are overwritten, so the copying order
    // has to follow the shift.
    for (int down : {-1, 0, 1, 3}) {
        uint8_t memory[16 * 10];
        for (int i = 0; i < 160; ++i)
            memory[i] = static_cast<uint8_t>(i);
        CMask8 whole, from, to;
        whole.Init(10, 16, memory);
        const CRect frame(0, 0, 10, 16), source(3, 2, 6, 12), target(3 + down, 3, 6 + down, 13);
        whole.SubSlice(&frame, &source, &from);
        whole.SubSlice(&frame, &target, &to);
        from.Copy(&to);
        // The memory started as row * 16 + column, so the expected values are those of the source
        // before the copy.
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 10; ++x)
                ASSERT_EQ(to.RowPointer(y)[x], (y + 3) * 16 + x + 2) << down;
    }
}

TEST(MaskConvolution, DefocusSpreadsOnePixel) {
    const CRect size(0, 0, 9, 9);
    CMask8 mask(&size);
    mask.Fill(0);
    mask.RowPointer(4)[4] = 255;
    // Sizes up to 1.0 do nothing.
    for (Fixed none : {0, 0x8000, 0x10000})
        mask.Defocus(none);
    EXPECT_EQ(mask.RowPointer(4)[4], 255);
    mask.Defocus(0x20000);
    // A size of 2.0 weights the neighbours 1, 2, 1 both ways and rounds down: 255 * 4 / 16 = 63,
    // beside it 255 * 2 / 16 = 31, and at the corner 255 / 16 = 15.
    EXPECT_EQ(mask.RowPointer(4)[4], 63);
    EXPECT_EQ(mask.RowPointer(3)[4], 31);
    EXPECT_EQ(mask.RowPointer(4)[5], 31);
    EXPECT_EQ(mask.RowPointer(3)[3], 15);
    EXPECT_EQ(CMask8::DefocusSidebearing(0x40000), 6);
}

TEST(MaskConvolution, NarrowMasksAreNotReadBeyondTheirEdges) {
    const CRect size(0, 0, 3, 2);
    CMask8 mask(&size);
    mask.Fill(255);
    mask.Defocus(0x100000);
    // What lies outside counts as empty, so even a completely filled mask loses strength.
    EXPECT_LT(mask.RowPointer(1)[1], 255);
    mask.MotionBlur(0x100000, 0x8000);
}

TEST(MaskConvolution, MotionBlurGoesOneWay) {
    const CRect size(0, 0, 21, 41);
    for (Fixed length : {0x20000, 0x40000, 0x60000}) {
        CMask8 mask(&size);
        mask.Fill(0);
        mask.RowPointer(10)[20] = 255;
        uint8_t* memory = mask.RowPointer(0);
        mask.MotionBlur(length, 0);
        // The blurred result must end up in the mask's own memory, since slices and callers may
        // hold pointers into it.
        EXPECT_EQ(mask.RowPointer(0), memory);
        EXPECT_GT(mask.RowPointer(10)[21], 0);
        EXPECT_EQ(mask.RowPointer(10)[21], mask.RowPointer(10)[19]);
        // Direction 0 runs along the row and leaves the rows beside it empty.
        EXPECT_EQ(mask.RowPointer(11)[20], 0);
    }
    int16_t h, v;
    CMask8::MotionBlurSidebearing(0x40000, 0, h, v);
    EXPECT_EQ(h, 6);
    EXPECT_EQ(v, 1);
}

TEST(ScanLineCombine, KnownPixels) {
    const auto scan = [](int16_t method, Fixed opacity, uint32_t d, uint32_t s, Fixed coverage) {
        CPixel pixel(d), source(s);
        composite_scan(method, opacity, &pixel, &source, &coverage, 1);
        return pixel.Get();
    };
    const auto scan8 = [](int16_t method, Fixed opacity, uint32_t d, uint32_t s, uint8_t coverage) {
        CPixel pixel(d), source(s);
        composite_scan8(method, opacity, &pixel, &source, &coverage, 1);
        return pixel.Get();
    };
    const auto flat = [](uint32_t d, uint32_t s, Fixed coverage) {
        CPixel pixel(d);
        composite_flat_color(kScanReplace, kFixedOne, &pixel, CPixel(s), &coverage, 1);
        return pixel.Get();
    };
    // Multiplying rounds down, 0x80 * 0xFF >> 8 = 0x7F. The Fixed form at full strength takes the
    // alpha byte of the source, whereas the byte form keeps that of the destination.
    EXPECT_EQ(scan(kScanMultiply, kFixedOne, 0x11808080, 0x22FF8000, kFixedOne), 0x227F4000u);
    EXPECT_EQ(scan8(kScanMultiply, kFixedOne, 0x11808080, 0x22FF8000, 255), 0x117F4000u);
    EXPECT_EQ(scan8(kScanReplace, kFixedOne, 0x11808080, 0x22FF8000, 255), 0x22FF8000u);
    // In the byte form, replacing takes the source alpha only at exactly full opacity; one step
    // less keeps 0x11.
    EXPECT_EQ(scan8(kScanReplace, kFixedOne - 1, 0x11808080, 0x22FF8000, 255) >> 24, 0x11u);
    EXPECT_EQ(scan(kScanReverse, kFixedOne, 0x000A141E, 0, kFixedOne), 0xFFF5EBE1u);
    EXPECT_EQ(scan(kScanReverse, kFixedOne, 0x000A141E, 0, 0x8000) >> 24, 0u);
    EXPECT_EQ(scan(kScanLuminanceReplace, kFixedOne, 0x00101010, 0x55101010, kFixedOne), 0x00101010u);
    EXPECT_EQ(scan(kScanDifference, kFixedOne, 0x33102030, 0x00FF2000, kFixedOne), 0x33EF0030u);
    // A grey on either side of the saturation method leaves the destination as it was, and a grey
    // source has no hue to give.
    EXPECT_EQ(scan(kScanSaturation, kFixedOne, 0x00AA5511, 0x00808080, kFixedOne), 0x00AA5511u);
    EXPECT_EQ(scan(kScanSaturation, kFixedOne, 0x00808080, 0x00D04020, kFixedOne), 0x00808080u);
    EXPECT_EQ(scan(kScanHue, kFixedOne, 0x00D04020, 0x00808080, kFixedOne), 0x00D04020u);
    // Black rounds the half of 0xFF up to 0x80, while a colour of 1 gives 0x7F, so flat black has
    // rounding of its own.
    EXPECT_EQ(flat(0x00FF0000, 0, 32768), 0x00800000u);
    EXPECT_EQ(flat(0x00FF0000, 1, 32768), 0x007F0000u);
    // Methods run from 0 to 17; a number outside that range leaves the pixel alone.
    for (int16_t method : {-1, 18})
        EXPECT_EQ(scan(method, kFixedOne, 1, 2, kFixedOne), 1u);
}

// What depends on the colour alone is worked out once in the flat forms.
TEST(ScanLineCombine, AFlatColourIsARowOfEqualPixels) {
    const auto noise = Noise(200);
    std::vector<Fixed> coverage(200);
    for (int i = 0; i < 200; ++i)
        coverage[i] = i * 328;
    for (int16_t method = 0; method < 18; ++method) {
        if (method == kScanDissolve) continue;
        for (uint32_t colour : {0x00FF8040u, 0x7F123456u, 0x00808080u}) {
            std::vector<CPixel> a(200), b(200), source(200, CPixel(colour));
            for (int i = 0; i < 200; ++i)
                a[i] = b[i] = CPixel(noise[i]);
            composite_scan(method, 50000, a.data(), source.data(), coverage.data(), 200);
            composite_flat_color(method, 50000, b.data(), CPixel(colour), coverage.data(), 200);
            EXPECT_EQ(a, b) << method;
        }
    }
}
} // namespace

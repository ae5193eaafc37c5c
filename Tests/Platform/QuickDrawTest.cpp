/*
 * Checks drawing by its exact pixels. The fixture makes a port of 100 by 80 and sets it as
 * current, so drawing calls, which name no port, land in its pixel vector, where the tests read
 * 32-bit values back. Pen, pattern, clip and colors stay set between calls, so the steps of a test
 * build on one another, but each test gets a new port. Random cases come from a fixed seed.
 */
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Basics/Text.h"

#include <random>

namespace {

class QuickDraw : public testing::Test {
protected:
    QuickDraw() { SetPort(port); }
    ~QuickDraw() override { DisposePort(port); }

    std::vector<uint32_t> pixels() const { return port->pixels; }
    uint32_t at(int h, int v) const { return port->pixels[v * 100 + h]; }
    int changed(uint32_t color = 0) const {
        return static_cast<int>(std::count(port->pixels.begin(), port->pixels.end(), color));
    }

    CGrafPtr port = NewPort(100, 80);
    std::mt19937 random{7};
    int upTo(int n) { return static_cast<int>(random() % n); }
    // Corners run from -10 to 89 down and -10 to 109 across, past the port on each side, so
    // clipping to its edges is tested too. Two corners in line give an empty rectangle.
    Rect anyRect() {
        Rect r;
        Pt2Rect({static_cast<int16_t>(upTo(100) - 10), static_cast<int16_t>(upTo(120) - 10)},
                {static_cast<int16_t>(upTo(100) - 10), static_cast<int16_t>(upTo(120) - 10)}, &r);
        return r;
    }
};

} // namespace

TEST_F(QuickDraw, ExclusiveOrTwiceRestoresEveryPixel) {
    for (uint32_t& pixel : port->pixels)
        pixel = random();
    const std::vector<uint32_t> before = pixels();
    const int fonts[] = {0, 3, 4, 21};
    int drawn = 0;
    for (int i = 0; i < 1000; ++i) {
        Region clip(anyRect());
        if (i % 3) clip = clip ^ Region(anyRect());
        SetClip(&clip);
        Pattern pattern;
        for (uint8_t& row : pattern.pat)
            row = i % 4 ? static_cast<uint8_t>(random()) : 0xFF;
        PenPat(&pattern);
        PenMode(i % 2 ? patXor : notPatXor);
        TextMode(srcXor);
        PenSize(1 + upTo(4), 1 + upTo(4));
        TextFont(fonts[upTo(4)]);
        Rect r = anyRect();
        int shape = upTo(7);
        auto draw = [&] {
            switch (shape) {
            case 0:
                MoveTo(r.left, r.top), LineTo(r.right, r.bottom);
                break;
            case 1:
                MoveTo(r.right, r.bottom), LineTo(r.left, r.top);
                break; // erased from the other end
            case 2:
                FrameRect(&r);
                break;
            case 3:
                FrameOval(&r);
                break;
            case 4:
                PaintOval(&r);
                break;
            case 5:
                MoveTo(r.left, r.bottom), DrawString(PStr("Agfy 12"));
                break;
            case 6:
                InvertRect(&r);
                break;
            }
            // Turns a line round for the second call, so it must cover the same pixels from either
            // end. After two calls shape has its first value again, which the failure message
            // prints.
            if (shape < 2) shape = 1 - shape;
        };
        draw();
        for (size_t p = 0; p < before.size(); ++p)
            ASSERT_EQ((port->pixels[p] ^ before[p]) >> 24, 0u);
        drawn += pixels() != before;
        draw();
        ASSERT_EQ(pixels(), before) << "case " << i << ", shape " << shape;
    }
    // A case may change nothing, as when clip and shape don't meet; this floor keeps the test from
    // passing without drawing.
    EXPECT_GT(drawn, 400);
}

TEST_F(QuickDraw, LinesDrawBothEndsAndHangFromThePen) {
    MoveTo(10, 10);
    LineTo(10, 10);
    EXPECT_EQ(changed(), 1);
    EXPECT_EQ(at(10, 10), 0u);
    MoveTo(20, 20);
    LineTo(26, 23);
    EXPECT_EQ(changed(), 8);
    EXPECT_EQ(at(26, 23), 0u);
    PenSize(2, 3);
    MoveTo(40, 40);
    Line(-2, 0);
    // The pen hangs right and down from its point: going from 40 to 38 it covers columns 38 to 41
    // and rows 40 to 42, 12 pixels.
    EXPECT_EQ(changed(), 8 + 4 * 3);
    EXPECT_EQ(at(41, 42), 0u);
}

TEST_F(QuickDraw, ShapesHaveTheirExactPixels) {
    auto picture = [&](int width, int height) {
        std::string rows;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                rows += at(x, y) ? '.' : '#';
            rows += '\n';
        }
        // White again, so that the next picture shows only its own shape.
        std::fill(port->pixels.begin(), port->pixels.end(), 0xFFFFFF);
        return rows;
    };
    Rect r{0, 0, 5, 5};
    PaintOval(&r);
    EXPECT_EQ(picture(5, 5), ".###.\n#####\n#####\n#####\n.###.\n");
    r = {0, 0, 7, 7};
    FrameOval(&r);
    EXPECT_EQ(picture(7, 7), "..###..\n.#...#.\n#.....#\n#.....#\n#.....#\n.#...#.\n..###..\n");
    // Until CloseRgn, outlines are collected instead of drawn. The inner square lies within the 6
    // by 4 rectangle and so becomes a hole.
    OpenRgn();
    r = {0, 0, 4, 6};
    FrameRect(&r);
    MoveTo(2, 1), LineTo(4, 1), LineTo(4, 3), LineTo(2, 3), LineTo(2, 1);
    Region ring;
    CloseRgn(&ring);
    PaintRgn(&ring);
    EXPECT_EQ(picture(6, 4), "######\n##..##\n##..##\n######\n");
}

TEST_F(QuickDraw, PatternsJoinAcrossOrigins) {
    Pattern gray;
    PenPat(GetQDGlobalsGray(&gray));
    // The seam at 13 is no multiple of the pattern's 8, so a pattern begun anew at each
    // rectangle's corner would not match the one painted across both.
    Rect left{0, 0, 8, 13}, right{0, 13, 8, 26}, both{0, 0, 8, 26};
    PaintRect(&left);
    PaintRect(&right);
    auto pieces = pixels();
    PaintRect(&both);
    EXPECT_EQ(pixels(), pieces);
    EXPECT_EQ(changed(), 8 * 26 / 2);
}

TEST_F(QuickDraw, CopiesScaleTintAndKeepTheTopByte) {
    uint32_t source[4] = {0x11000000, 0x22FFFFFF, 0x33FF0000, 0x44808080};
    PixMap map;
    map.baseAddr = reinterpret_cast<Ptr>(source);
    map.rowBytes = 8;
    map.bounds = {0, 0, 2, 2};
    const BitMap* screen = GetPortBitMapForCopyBits(port);
    // At twice the size each source pixel fills a 2 by 2 block: column 11, row 13 falls on source
    // column 0, row 1.
    Rect twice{10, 10, 14, 14}, once{20, 10, 22, 12};
    CopyBits(&map, screen, &map.bounds, &twice, srcCopy, nullptr);
    EXPECT_EQ(at(11, 11), 0x11000000u);
    EXPECT_EQ(at(12, 11), 0x22FFFFFFu);
    EXPECT_EQ(at(11, 13), 0x33FF0000u);
    EXPECT_EQ(TakePortDamage(port), Region(twice));

    auto before = pixels();
    CopyBits(&map, screen, &map.bounds, &once, srcXor, nullptr);
    EXPECT_NE(pixels(), before);
    CopyBits(&map, screen, &map.bounds, &once, srcXor, nullptr);
    EXPECT_EQ(pixels(), before);

    RGBColor red{0xFFFF, 0, 0};
    RGBForeColor(&red);
    CopyBits(&map, screen, &map.bounds, &once, srcCopy, nullptr);
    // Copying tints: black takes the foreground color and white the background, while the top byte
    // comes from the source.
    EXPECT_EQ(at(10, 20), 0x11FF0000u);
    EXPECT_EQ(at(11, 20), 0x22FFFFFFu);

    ForeColor(blackColor);
    Rect pixel{40, 40, 41, 41}; // shrinking with dither mixes what falls together
    CopyBits(&map, screen, &map.bounds, &pixel, ditherCopy, nullptr);
    // The mean of all four pixels: red is (0 + 255 + 255 + 128) / 4 = 159.5, rounded to 0xA0;
    // green and blue are 383 / 4 = 95.75, rounded to 0x60.
    EXPECT_EQ(at(40, 40) & 0xFFFFFF, 0xA06060u);
    RGBForeColor(&red);

    // The highest bit is the leftmost pixel: 0x80 sets column 0 of row 0, and 0x40 column 1 of row
    // 1. srcOr paints set bits in the foreground color and leaves the rest, so the value put at
    // 30, 31 survives.
    uint8_t bits[] = {0x80, 0, 0, 0, 0x40, 0, 0, 0};
    BitMap oneBit{reinterpret_cast<Ptr>(bits), 4, {0, 0, 2, 2}};
    Rect place{30, 30, 32, 32};
    port->pixels[31 * 100 + 30] = 0x123456;
    CopyBits(&oneBit, screen, &oneBit.bounds, &place, srcOr, nullptr);
    EXPECT_EQ(at(30, 30), 0xFF0000u);
    EXPECT_EQ(at(30, 31), 0x123456u);
}

// A selection's outline is drawn many times a second: what it encloses must not be shown anew each time.
TEST_F(QuickDraw, DamageLeavesOutWhatAFrameEncloses) {
    CGrafPtr large = NewPort(1000, 800);
    SetPort(large);
    Rect frame{100, 100, 700, 900};
    std::vector<uint8_t> bits(128 * 800);
    BitMap map{reinterpret_cast<Ptr>(bits.data()), 128, large->portRect};
    for (int v = 100; v < 700; ++v)
        for (int h = 100; h < 900; ++h)
            if (v == 100 || v == 699 || h == 100 || h == 899) bits[v * 128 + h / 8] |= 0x80 >> h % 8;
    for (bool asBits : {false, true}) {
        if (asBits)
            CopyBits(&map, GetPortBitMapForCopyBits(large), &map.bounds, &map.bounds, srcXor, nullptr);
        else
            FrameRect(&frame);
        Region damage = TakePortDamage(large);
        EXPECT_EQ(damage.bounds(), frame);
        int area = 0;
        for (const Rect& r : damage.rects())
            area += RectWidthOf(r) * RectHeightOf(r);
        // The outline has 2 * 800 + 2 * 598 = 2796 pixels, the whole frame 480000. The limit
        // allows somewhat coarse rectangles but not the inside.
        EXPECT_LT(area, 10000);
    }
    // The bitmap goes by exclusive-or right over the black frame, so no black is left if both
    // cover the same pixels.
    EXPECT_EQ(std::count(large->pixels.begin(), large->pixels.end(), 0u), 0) << "drawn twice";
    SetPort(port);
    DisposePort(large);
}

TEST_F(QuickDraw, WorldsHoldBytesAndTheMainRoadConverts) {
    GWorldPtr world = nullptr;
    Rect bounds{0, 0, 4, 4};
    ASSERT_EQ(NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0), noErr);
    SetGWorld(world, nullptr);
    RGBColor color{0x1234, 0x5678, 0x9ABC};
    RGBForeColor(&color);
    PaintRect(&bounds);
    const auto* bytes = reinterpret_cast<const uint8_t*>(GetPixBaseAddr(GetGWorldPixMap(world)));
    // Bytes lie in the order top, red, green, blue, and each 16-bit part keeps its high byte:
    // 0x1234 gives 0x12. Copying to the port must turn them into its 32-bit value.
    EXPECT_EQ(bytes[1], 0x12);
    EXPECT_EQ(bytes[3], 0x9A);
    SetPort(port);
    CopyBits(GetPortBitMapForCopyBits(world), GetPortBitMapForCopyBits(port), &bounds, &bounds, srcCopy, nullptr);
    EXPECT_EQ(at(0, 0), 0x12569Au);
    DisposeGWorld(world);
}

TEST_F(QuickDraw, ScrollingMovesWhatIsThereAndErasesTheRest) {
    for (Point by : {Point{-2, 3}, Point{4, -1}, Point{0, 5}, Point{0, -5}, Point{90, 0}})
        for (bool holed : {false, true}) {
            // Each pixel holds its own index, so a moved one tells where it came from.
            for (int i = 0; i < 8000; ++i)
                port->pixels[i] = i;
            auto before = pixels();
            Rect r{10, 10, 30, 30};
            Region clip(r), update;
            if (holed) clip = clip - Region({15, 15, 20, 18});
            SetClip(&clip);
            ScrollRect(&r, by.h, by.v, &update);
            for (int v = 0; v < 80; ++v)
                for (int h = 0; h < 100; ++h) {
                    Point to{static_cast<int16_t>(v), static_cast<int16_t>(h)}, from = to;
                    SetPt(&from, h - by.h, v - by.v);
                    // A pixel is moved only if it and its source are both in the clip; the rest of
                    // the clip turns white and joins update. With by at v -2, h 3, the pixel at h
                    // 13, v 10 gets that of h 10, v 12.
                    bool moves = clip.contains(to) && clip.contains(from);
                    ASSERT_EQ(update.contains(to), clip.contains(to) && !moves);
                    ASSERT_EQ(at(h, v), moves               ? before[from.v * 100 + from.h]
                                        : clip.contains(to) ? 0xFFFFFF
                                                            : before[v * 100 + h])
                        << h << ' ' << v;
                }
        }
}

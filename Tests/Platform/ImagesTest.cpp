/*
 * Sends pictures through DecodeImage from several sources and compares the pixels that come back.
 * PNG files come from the encoder under test or from Qt; drawings are recorded, made from pixels,
 * or written by hand with BigWriter, opcode by opcode. Drawings in memory pass through the helper
 * stored first, since the decoder wants their file form. The last tests damage such files and pack
 * random rows, with fixed seeds so that each run sees the same data.
 */
#include "Platform/Drawing/Images.h"
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/PackBits.h"

#include <QBuffer>
#include <QImage>

#include <random>

namespace {

// Red grows by 5 a column and blue by 9 a row, so a misplaced pixel shows. From column 52 on, 52 *
// 5 = 260 no longer fits a byte and spills into the top one; the tests compare whole values, so
// this does no harm.
ImagePixels sample(int width, int height, uint32_t top = 0xFF000000) {
    ImagePixels image{width, height, {}};
    for (int i = 0; i < width * height; ++i)
        image.pixels.push_back(top | static_cast<uint32_t>(i % width * 5) << 16 | static_cast<uint32_t>(i / width * 9));
    return image;
}

std::vector<uint8_t> encoded(const char* format) {
    ImagePixels image = sample(40, 20);
    // QImage uses these pixels in place, so the vector has to outlive the save. A row is 40 * 4 =
    // 160 bytes.
    QImage picture(reinterpret_cast<const uchar*>(image.pixels.data()), 40, 20, 160, QImage::Format_RGB32);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    picture.save(&buffer, format);
    return {bytes.begin(), bytes.end()};
}

// The bytes of a drawing as files hold it.
std::vector<uint8_t> stored(PicHandle picture) {
    auto bytes = HandleBytes(reinterpret_cast<Handle>(picture));
    BigWriter out;
    // Size and frame are fields in the machine's own byte order and are written anew, big end
    // first. What follows the header is copied as it is.
    out.Short((*picture)->picSize).PutRect((*picture)->picFrame).Bytes(bytes.subspan(sizeof(Picture)));
    return out.Release();
}

// Starts a drawing of version 1, whose opcodes are single bytes. The size is left at 0, and the
// caller adds the opcodes and the closing 0xFF.
BigWriter oldDrawing(const Rect& frame) {
    BigWriter out;
    out.Short(0).PutRect(frame).Byte(0x11).Byte(0x01);
    return out;
}

} // namespace

TEST(Images, PngKeepsEveryPixelAndTheResolution) {
    ImagePixels image = sample(7, 5, 0x80000000);
    image.hasAlpha = true;
    image.dotsPerInch = 300;
    auto back = DecodeImage(EncodePNG(image));
    ASSERT_TRUE(back);
    EXPECT_EQ(back->pixels, image.pixels);
    // PNG counts whole pixels per metre: 300 dots an inch are stored as 11811, which comes back as
    // slightly less than 300.
    EXPECT_NEAR(back->dotsPerInch, 300, 0.1);
    EXPECT_TRUE(back->hasAlpha);
}

TEST(Images, RecordedDrawingPlaysTheSamePixels) {
    CGrafPtr port = NewPort(60, 40), copy = NewPort(60, 40);
    SetPort(port);
    Rect frame{0, 0, 40, 60}, shape{5, 5, 20, 30};
    auto draw = [&] {
        PaintOval(&shape);
        MoveTo(0, 39);
        LineTo(59, 0);
    };
    PicHandle picture = OpenPicture(&frame);
    draw();
    ClosePicture();
    // Black is 0 in the port's pixels, so a count of zero shows that the shapes went into the
    // recording and not onto the port.
    EXPECT_EQ(std::count(port->pixels.begin(), port->pixels.end(), 0u), 0) << "recording draws nothing";
    draw();
    SetPort(copy);
    EXPECT_EQ(DrawPicture(picture, &frame), noErr);
    EXPECT_EQ(copy->pixels, port->pixels);
    KillPicture(picture);
    DisposePort(port);
    DisposePort(copy);
}

TEST(Images, DirectPixelsSurviveAnyWidth) {
    // Rows run from 4 bytes to 20000. The top byte 0x40 in the samples shows that it is stored
    // along with the colours.
    for (int width : {1, 2, 40, 5000}) {
        ImagePixels image = sample(width, 3, 0x40000000);
        PicHandle picture = PictureFromPixels(image.pixels.data(), width, 3, width);
        auto back = DecodeImage(stored(picture));
        ASSERT_TRUE(back) << width;
        EXPECT_EQ(back->pixels, image.pixels) << width;
        KillPicture(picture);
    }
}

TEST(Images, OldDrawingsPlayTheirShapes) {
    // The frame starts at 10, 10 and is 8 by 8, so coordinate 10 is the first row or column of the
    // image.
    BigWriter out = oldDrawing({10, 10, 18, 18});
    out.Byte(0x31).PutRect({10, 10, 12, 18});           // paint
    // Inverts rows 1 and 2 of the image. Row 1 was painted black and turns white, row 2 was white
    // and turns black.
    out.Byte(0x33).PutRect({11, 10, 13, 18});           // invert
    out.Byte(0x09).Int(0xAA55AA55).Int(0xAA55AA55);     // pattern
    out.Byte(0x81).Short(36).PutRect({14, 10, 16, 18}); // a region: two rows with a hole
    // Each group is a row, the columns where the region switches on and off, and 0x7FFF; one more
    // 0x7FFF ends it. Row 14 opens 10 to 12 and 14 to 18, and the same columns at 16 close them.
    // The 13 words and the 10 bytes of size and bounds make the 36 above.
    for (int word : {14, 10, 12, 14, 18, 0x7FFF, 16, 10, 12, 14, 18, 0x7FFF, 0x7FFF})
        out.Short(word);
    out.Byte(0xFF);
    auto image = DecodeImage(out.Data());
    ASSERT_TRUE(image);
    std::string rows;
    for (int i = 0; i < 64; ++i)
        rows += image->pixels[i] == 0xFF000000 ? '#' : '.';
    EXPECT_EQ(rows, "########"
                    "........"
                    "########"
                    "........"
                    "#...#.#."
                    ".#...#.#"
                    "........"
                    "........");
}

// Other programs store three planes, or fewer bits a pixel.
TEST(Images, OtherLayoutsOfStoredPixelsAreRead) {
    constexpr int kWidth = 70;
    const Rect frame{0, 0, 1, kWidth};
    // Writes the pixel map header from rowBytes to the colour table field. The top bit of rowBytes
    // tells a pixel map from a plain bitmap.
    auto layout = [&](BigWriter& out, int rowBytes, int packType, int depth, int planes) {
        out.Short(rowBytes | 0x8000).PutRect(frame).Short(0).Short(packType).Zeros(12).Short(depth > 8 ? 16 : 0);
        out.Short(depth).Short(planes).Short(8).Zeros(12);
    };
    auto ends = [](const BigWriter& out) {
        auto image = DecodeImage(out.Data());
        // A failed decode gives two zeros, which no expected pair below equals.
        return image ? std::pair(image->pixels.front(), image->pixels.back()) : std::pair(0u, 0u);
    };
    BigWriter planes = oldDrawing(frame);
    planes.Byte(0x9A).Int(0xFF);
    layout(planes, kWidth * 4, 4, 32, 3);
    // The packed row is 6 bytes: three planes of two bytes each. A lead byte of 257 - 70 = 187
    // repeats the next byte 70 times, once for each column.
    planes.PutRect(frame).PutRect(frame).Short(srcCopy).Short(6);
    for (int value : {0x12, 0x34, 0x56})
        planes.Byte(257 - kWidth).Byte(value);
    planes.Byte(0xFF);
    EXPECT_EQ(ends(planes), std::pair(0xFF123456u, 0xFF123456u));

    BigWriter indexed = oldDrawing(frame);
    indexed.Byte(0x98);
    layout(indexed, 36, 0, 4, 1);
    // The table's count is stored less one, so 1 means two entries: index 3 is red and index 5
    // green.
    indexed.Int(0).Short(0).Short(1).Short(3).Short(0xFFFF).Short(0).Short(0).Short(5).Short(0).Short(0xFFFF).Short(0);
    indexed.PutRect(frame).PutRect(frame).Short(srcCopy);
    // Five packed bytes make a row of 36: 34 times 0x35, then the two literal bytes 0x35 and 0.
    // The 70 pixels fill 35 bytes, so the first is the high half, 3, and the last the low half, 5.
    indexed.Byte(5).Byte(257 - 34).Byte(0x35).Byte(1).Byte(0x35).Byte(0).Byte(0xFF);
    EXPECT_EQ(ends(indexed), std::pair(0xFFFF0000u, 0xFF00FF00u));
}

TEST(Images, CutAndDamagedFilesEndInAnError) {
    ImagePixels image = sample(40, 20);
    PicHandle picture = PictureFromPixels(image.pixels.data(), 40, 20, 40);
    BigWriter shapes = oldDrawing({0, 0, 50, 50});
    shapes.Byte(0x0B).Short(8).Short(8).Byte(0x40).PutRect({1, 1, 30, 30}).Byte(0x48);
    shapes.Byte(0x61).PutRect({1, 1, 30, 30}).Short(30).Short(100).Byte(0x28).Short(9).Short(9).Pascal("Text");
    shapes.Byte(0x71).Short(22).PutRect({0, 0, 9, 9}).Int(0).Int(9).Int(0x90009).Byte(0x22).Int(0).Short(0x0505);
    shapes.Byte(0x90).Short(2).PutRect({0, 0, 2, 16}).PutRect({0, 0, 2, 16}).PutRect({5, 5, 9, 37}).Short(0).Int(~0u);
    shapes.Byte(0xFF);
    std::vector<std::vector<uint8_t>> files{stored(picture), shapes.Data(), encoded("PNG"), encoded("JPEG"),
                                            encoded("BMP")};
    KillPicture(picture);
    for (const auto& file : files) {
        EXPECT_TRUE(DecodeImage(file));
        // An eighth of a file has to end in an error, whatever its format.
        EXPECT_FALSE(DecodeImage(std::span(file).first(file.size() / 8)));
    }
    std::mt19937 random(3);
    for (int i = 0; i < 3000; ++i) {
        // Takes the two drawings in turn; the files made by Qt stay out of this part.
        auto damaged = files[i % 2];
        for (int k = 0; k < 1 + i % 4; ++k)
            damaged[12 + random() % (damaged.size() - 12)] = random();
        if (i % 5 == 0) damaged.resize(random() % damaged.size());
        auto result = DecodeImage(damaged).value_or(ImagePixels{}); // whatever comes is whole
        ASSERT_EQ(result.pixels.size(), static_cast<size_t>(result.width) * result.height);
    }
}

TEST(Images, PackedRowsUnpack) {
    std::mt19937 random(5);
    for (int i = 0; i < 200; ++i) {
        std::vector<uint8_t> row(1 + random() % 600), packed;
        // About two bytes in three are 7, so a row mixes repeats with literal stretches. Rows of
        // up to 600 bytes also exceed the 128 that one packed run can cover.
        for (uint8_t& b : row)
            b = random() % 3 ? 7 : static_cast<uint8_t>(random());
        PackBytes(row, packed);
        std::vector<uint8_t> back(row.size());
        ASSERT_TRUE(UnpackBytes(packed, back));
        ASSERT_EQ(back, row);
    }
}

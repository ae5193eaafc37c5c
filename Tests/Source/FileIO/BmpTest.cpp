/*
 * Checks the reading and writing of BMP pictures against bytes built by hand. File puts a header
 * before a palette and rows, Read hands such bytes to open_BMP as a stream, and the last test
 * compares what create_Bitmap wrote with a File of the same picture.
 */
#include "Source/FileIO/Bmp/Bmp.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/Source/Document/Support.h"

#include <fstream>
#include <sstream>

namespace {

class Bmp : public DocumentTest {
protected:
    Bmp() { NoAlerts = true; }
    ~Bmp() override { NoAlerts = false; }

    canvas* Read(const std::string& bytes) {
        std::istringstream in(bytes);
        return open_BMP(in, {.file = file});
    }
    // Lowest byte first: Number(0x112233, 3) gives 33 22 11, which is also the blue, green, red
    // order of a pixel.
    static std::string Number(uint32_t value, int size) {
        std::string bytes;
        for (; size > 0; --size, value >>= 8)
            bytes += static_cast<char>(value);
        return bytes;
    }
    // As other programs write them, at 2835 pixels a metre.
    static std::string File(int width, int height, int depth, const std::string& palette, const std::string& rows,
                            int compression = 0) {
        // A file header of 14 bytes and an info header of 40 make the 54, so with two palette
        // entries the pixels start at 62. The sizes of file and image stay 0, and reading has to
        // do without them.
        return "BM" + Number(0, 8) + Number(54 + static_cast<uint32_t>(palette.size()), 4) + Number(40, 4) +
               Number(static_cast<uint32_t>(width), 4) + Number(static_cast<uint32_t>(height), 4) + Number(1, 2) +
               Number(static_cast<uint32_t>(depth), 2) + Number(static_cast<uint32_t>(compression), 4) + Number(0, 4) +
               Number(2835, 4) + Number(2835, 4) + Number(0, 8) + palette + rows;
    }

    FSSpec file;
};

} // namespace

TEST_F(Bmp, ReadsEveryDepthFromTheLowestRowUp) {
    std::string palette = Number(0x112233, 4) + Number(0x445566, 4);
    std::string nibbles, indexes, colours;
    for (int row = 0; row < 5; ++row) {
        const bool second = row == 0; // the lowest is of the second colour but for its last pixel
        // Five pixels of four bits, padded to four bytes: 1 1 1 1 0, then an F that lies past the
        // width and must not matter.
        nibbles += second ? std::string("\x11\x11\x0F\0", 4) : std::string(4, '\0');
        indexes += second ? std::string("\1\1\1\1\0\0\0\0", 8) : std::string(8, '\0');
        for (int x = 0; x < 5; ++x)
            colours += Number(second && x < 4 ? 0x445566 : 0x112233, 3);
        colours += '\0';
    }
    for (const std::string& bytes :
         {File(5, 5, 4, palette, nibbles), File(5, 5, 8, palette, indexes), File(5, 5, 24, "", colours)}) {
        canvas* doc = Read(bytes);
        ASSERT_TRUE(doc);
        EXPECT_EQ(doc->color_plane->GetPixel(4, 3), 0xFF445566u);
        EXPECT_EQ(doc->color_plane->GetPixel(4, 4), 0xFF112233u);
        EXPECT_EQ(doc->color_plane->GetPixel(3, 0), 0xFF112233u);
        // 2835 pixels a metre times 0.0254 is 72.009 an inch, just within the tolerance.
        EXPECT_NEAR(doc->resolution, 72, 0.01);
        dispose_cruiser(doc);
    }
}

TEST_F(Bmp, RefusesWhatItCannotRead) {
    const std::string rows(4000, '\0');
    EXPECT_FALSE(Read(File(4, 100, 24, "", rows)));
    EXPECT_FALSE(Read(File(10, -10, 24, "", rows)));
    EXPECT_FALSE(Read(File(10, 10, 16, "", rows)));
    EXPECT_FALSE(Read(File(10, 10, 8, "", rows, 1)));
    EXPECT_FALSE(Read(File(70000, 10, 24, "", rows)));
    EXPECT_FALSE(Read("BM"));
}

TEST_F(Bmp, WritesWhatOthersRead) {
    const TemporaryFolder folder;
    canvas* doc = Open(5, 5, 0xFF112233);
    const uint32_t corner = 0xFF445566;
    // Row 4, column 0 is the lower left corner, which the file holds first; hence i == 0 below.
    doc->color_plane->pb_put(4, 0, 1, &corner);
    doc->setPathPOSIX(TQzStringUTF8::FromUTF8(folder.path + '/'));
    doc->setNameOnDisk(TQzStringUTF8::FromUTF8("small.bmp"));
    ASSERT_EQ(create_Bitmap({.doc = *doc, .document_name = doc->getFileName(), .with_resources = false}), 0);
    std::vector<uint8_t> written;
    ReadFile(folder.path + "/small.bmp", &written);
    std::string rows;
    for (int i = 0; i < 25; ++i)
        rows += Number(i == 0 ? 0x445566 : 0x112233, 3) + (i % 5 == 4 ? std::string(1, '\0') : "");
    std::string expected = File(5, 5, 24, "", rows);
    // The writer does fill in the sizes that File leaves at 0: 25 pixels of 3 bytes and 5 bytes of
    // padding make 80.
    expected.replace(2, 4, Number(54 + 80, 4)).replace(34, 4, Number(80, 4));
    EXPECT_EQ(std::string(written.begin(), written.end()), expected);
}

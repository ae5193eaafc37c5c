/*
 * Reads and writes TIFF, JPEG and GIF files and writes image maps. Bytes come from files of other
 * programs, from the writers by way of Written, or are put together in a test; Read chooses the
 * reader by how they begin, and the document it makes stays in doc, where At samples it. Several
 * switches are global, among them gif_choice, jpeg_options and read_in_part, so tests set them
 * before the step they steer and reset the options afterwards.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/FileIO/Gif/GifExport.h"
#include "Source/FileIO/Gif/GifFile.h"
#include "Source/FileIO/ImageMaps.h"
#include "Source/FileIO/Jpeg/JpegCodec.h"
#include "Source/FileIO/Jpeg/JpegDocument.h"
#include "Source/FileIO/Jpeg/JpegOptions.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Tiff/TiffReader.h"
#include "Source/FileIO/Tiff/TiffWriter.h"
#include "Tests/Basics/TestFolder.h"
#include "Tests/MostMemory.h"
#include "Tests/Source/Document/Support.h"

#include <fstream>
#include <map>
#include <sstream>

namespace {

class PictureFiles : public DocumentTest {
protected:
    PictureFiles() { NoAlerts = true; }
    ~PictureFiles() override {
        NoAlerts = false;
        dispose_picture(doc);
    }

    // As another program has written it.
    static std::string Fixture(const std::string& name) {
        std::ifstream in(std::string(TEST_FOLDER) + "/" + name, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    canvas* Read(const std::string& bytes) {
        dispose_picture(doc);
        std::istringstream in(bytes);
        const read_request wishes{.file = file};
        // Whatever begins like neither GIF nor JPEG goes to the TIFF reader, and so does a GIF or
        // JPEG file whose very first byte is damaged.
        const auto open = bytes.starts_with("GIF") ? open_GIF : bytes.starts_with("\xFF\xD8") ? open_JPEG : open_TIFF;
        return doc = open(in, wishes);
    }
    static std::string Written(canvas* source, int16_t (*write)(const write_request&)) {
        std::string folder = (std::filesystem::temp_directory_path() / "written-XXXXXX").string();
        EXPECT_TRUE(mkdtemp(folder.data()));
        source->setPathPOSIX(TQzStringUTF8::FromUTF8(folder + "/"));
        source->setNameOnDisk(TQzStringUTF8::FromUTF8("a"));
        EXPECT_EQ(
            write({.doc = *source, .document_name = source->getFileName(), .with_resources = false, .ask = false}), 0);
        std::vector<uint8_t> bytes;
        ReadFile(folder + "/a", &bytes);
        std::filesystem::remove_all(folder);
        return {bytes.begin(), bytes.end()};
    }
    uint32_t At(int x, int y) const { return doc->color_plane->GetPixel(y, x) & 0xFFFFFF; }
    // What the colour fixtures hold at each place. With x up to 18 and y up to 10 the parts reach
    // 234, 230 and 180, so none spills into the next byte.
    static uint32_t Colour(int x, int y) { return static_cast<uint32_t>(x * 13 << 16 | y * 23 << 8 | x * y); }

    FSSpec file;
    canvas* doc = nullptr;
};

} // namespace

TEST_F(PictureFiles, OfOthersShowTheirPixels) {
    for (const char* name : {"lzw.tif", "packbits.tif", "fax.tif", "small.jpg", "small.gif"}) {
        SCOPED_TRACE(name);
        const std::string kind = name;
        ASSERT_TRUE(Read(Fixture(name)));
        ASSERT_EQ(doc->width, 19);
        ASSERT_EQ(doc->height, 11);
        int wrong = 0;
        for (int y = 0; y < 11; ++y)
            for (int x = 0; x < 19; ++x) {
                // The fax picture has only black and white, hence a pattern of its own. JPEG
                // changes colours, so there only green is compared, and within 12.
                const uint32_t fax = (x * x + 3 * y) % 11 < 5 ? 0 : 0xFFFFFF;
                const int lossy = std::abs(static_cast<int>(At(x, y) >> 8 & 255) - y * 23);
                wrong += kind == "small.jpg" ? lossy > 12 : At(x, y) != (kind == "fax.tif" ? fax : Colour(x, y));
            }
        EXPECT_EQ(wrong, 0);
    }
}

TEST_F(PictureFiles, AsTiffAreReadRightOrNotAtAll) {
    using Tags = std::map<int, int>;
    constexpr int64_t kRefused = -1;
    // Each case is a picture of two pixels in one row, with its own tags laid over the common
    // ones. With two samples a pixel, the second pixel starts at 0x30. With bits counted from the
    // lowest, the one set in 0x02 is the second pixel, which is white.
    const struct {
        const char* what;
        Tags tags;
        std::string bytes;
        int64_t second_pixel;
    } cases[] = {
        {"grey with a channel", {{277, 2}}, "\x10\x20\x30\x40", 0x303030},
        {"lowest bit first", {{258, 1}, {266, 2}}, "\x02", 0xFFFFFF},
        {"tiles", {{322, 16}}, "\x10\x20", kRefused},
        {"a channel in a plane of its own", {{277, 2}, {284, 2}}, "\x10\x20\x30\x40", kRefused},
        {"early LZW", {{259, 5}}, std::string("\0\1\2\3", 4), kRefused},
    };
    for (auto [what, tags, bytes, second_pixel] : cases) {
        // merge leaves entries alone that are already there, so the case's own tags win over
        // these. The map also keeps the tags ascending, as the format wants them.
        tags.merge(Tags{{256, 2}, {257, 1}, {258, 8}, {262, 1}, {273, 8}});
        BigWriter file;
        // Eight bytes of header name the directory at 12. The pixels lie between, at 8 as tag 273
        // says, and are filled up to four bytes.
        file.Int(0x4D4D002A).Int(12).Bytes({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        file.Zeros(4 - bytes.size()).Short(static_cast<int>(tags.size()));
        for (const auto& [tag, value] : tags)
            file.Short(tag).Short(3).Int(1).Short(value).Short(0);
        file.Int(0);
        EXPECT_EQ(Read({file.Data().begin(), file.Data().end()}) ? int64_t{At(1, 0)} : kRefused, second_pixel) << what;
    }
}

TEST_F(PictureFiles, HaveImageMapsThatNoTextBreaksOutOf) {
    const TemporaryFolder folder;
    canvas* source = Open(200, 200);
    source->setPathPOSIX(TQzStringUTF8::FromUTF8(folder.path + "/"));
    const auto add = [&](Rect area, uint32_t flags, const char* address) {
        layer* item = AddLayer(area, 0);
        item->flags |= flags;
        SetPascal(item->name, "A\rB");
        item->AddNote(PStr(address));
    };
    add({0, 0, 50, 100}, kMapArea | kMapOval, "flat");
    add({10, 0, 100, 100}, kMapArea | kMapOval, "a\"><b>&\r");
    // Has a shape but not kMapArea, so it counts among the three floaters and not among those with
    // URLs.
    add({0, 0, 9, 9}, kMapRectangle, "off");
    const auto written = [&](auto save, const char* suffix) {
        EXPECT_EQ(save(*source, "p.jpg"), 0);
        std::vector<uint8_t> bytes;
        ReadFile(folder.path + "/p.jpg" + suffix, &bytes);
        return std::string(bytes.begin(), bytes.end());
    };
    // The returns in the name and in the address are left out, as either would end a line of the
    // map. A circle is given by its centre and a point on its edge: the shorter side of 50 gives a
    // radius of 25, so 50,25 and 75,25.
    EXPECT_TRUE(written(save_NCSA_map_data, ".NCSA.map")
                    .ends_with("# AB\rcircle flat 50,25 75,25\r# AB\rcircle a\"><b>& 50,55 95,55\r\r# 3 total "
                               "floaters, 2 have URLs\r\r"));
    EXPECT_NE(written(save_CERN_map_data, ".CERN.map").find("default\r# AB\rcircle (50,25) 25 flat\r"),
              std::string::npos);
    // Here quotes and angle brackets must be escaped, or the address would end its attribute
    // early. The oval of 100 by 50 becomes a rectangle, while that of 100 by 90 stays a circle
    // with radius 45.
    EXPECT_NE(written(save_client_side_map_data, ".CS.htm")
                  .find("<area shape=\"circle\" href=\"a&quot;&gt;&lt;b&gt;&amp;\" coords=\"50,55,45\">\r"
                        "<area shape=\"rect\" href=\"flat\" coords=\"0,0,100,50\">\r</map>"),
              std::string::npos);
}

TEST_F(PictureFiles, WithSeveralPicturesAreNotReplacedBySave) {
    const std::string still = Fixture("small.gif"), page = Fixture("lzw.tif");
    // Leaves out the closing byte and begins another picture: a control block of eight bytes and
    // the separator 0x2C.
    const std::string animation = still.substr(0, still.size() - 1) + std::string("\x21\xF9\4\0\0\0\0\0\x2C", 9);
    std::string pages = page; // its directory names itself as the next
    const auto number = [&](size_t at) { return size_t{uint8_t(page[at])} | size_t{uint8_t(page[at + 1])} << 8; };
    ASSERT_TRUE(page.starts_with("II"));
    // The directory has a count of two bytes and then 12 bytes an entry; the four after that point
    // to the next one. A reader that just followed them would never finish.
    pages.replace(number(4) + 2 + 12 * number(number(4)), 4, page.substr(4, 4));
    for (const auto& [bytes, more] : {std::pair{still, false}, {animation, true}, {page, false}, {pages, true}}) {
        read_in_part = false;
        ASSERT_TRUE(Read(bytes));
        EXPECT_EQ(read_in_part, more);
    }
}

TEST_F(PictureFiles, SavedAsPartsShareTheirColours) {
    constexpr uint32_t kParts[] = {0xFFFC0404, 0xFF0404FC}; // each in the middle of what is told apart
    // Two bits a pixel make four colours, or 12 bytes of table. In the file they follow 13 bytes
    // of header, which is where substr takes them out below.
    set_GIF_options(2, false, false, false, true, true);
    ASSERT_TRUE(start_create_gif_color_table());
    // Both parts have to be counted before the first is written, or its table could not allow for
    // the colour of the second.
    for (const uint32_t colour : kParts)
        add_one_part_to_popularity(*Open(8, 8, colour));
    std::set<std::string> tables;
    for (const uint32_t colour : kParts) {
        const std::string bytes = Written(Open(8, 8, colour), create_GIF);
        tables.insert(bytes.substr(13, 12));
        ASSERT_TRUE(Read(bytes));
        EXPECT_EQ(At(3, 3), colour & 0xFFFFFF);
    }
    end_create_gif_color_table();
    gif_choice = {};
    EXPECT_EQ(tables.size(), 1u);
}

// What a damaged file still has is shown, and Save does not take its place.
TEST_F(PictureFiles, MayBeDamaged) {
    for (const char* name : {"lzw.tif", "packbits.tif", "fax.tif", "small.jpg", "small.gif"}) {
        const std::string whole = Fixture(name);
        int opened = 0;
        for (size_t i = 0; i < whole.size(); i += 3) {
            std::string changed = whole;
            changed[i] = static_cast<char>(~changed[i]);
            opened += Read(changed) != nullptr;
            Read(whole.substr(0, i));
        }
        EXPECT_GT(opened, 0) << name;
    }
    // The damaged files above may have set it.
    read_in_part = false;
    ASSERT_TRUE(Read(Fixture("small.jpg").substr(0, Fixture("small.jpg").size() - 30)));
    EXPECT_TRUE(read_in_part);
}

TEST_F(PictureFiles, WrittenAsTiffComeBackWithTheirChannel) {
    canvas* source = Open(50, 1000, 0xFF336699);
    user_mask* mask = new_user_mask(source, source, nullptr);
    const std::vector<uint8_t> row(1000, 77);
    mask->pixels->pb_put_mask_packed(49, 0, 1000, row.data());
    const std::string bytes = Written(source, create_TIFF);
    // The pixels start at 260 and take four bytes each, red first and the channel last.
    ASSERT_EQ(bytes.size(), 260u + 4000 * 50);
    EXPECT_EQ(bytes[260], 0x33);
    // Tag 338 with one 16-bit value, low byte first. The 2 says that the extra sample is
    // transparency; it is changed to 0 below, meaning unspecified, and writing the document again
    // must keep that.
    const size_t meaning = bytes.find(std::string("\x52\x01\x03\0\x01\0\0\0\x02", 9));
    ASSERT_NE(meaning, bytes.npos) << "where other programs see that the channel is the transparency";

    ASSERT_TRUE(Read(bytes));
    EXPECT_EQ(At(999, 49), 0x336699u);
    EXPECT_EQ(doc->resolution, 72);
    ASSERT_FALSE(emptyqueue(&doc->user_masks));
    uint8_t value = 0;
    static_cast<user_mask*>(doc->user_masks.next)->pixels->pb_get_mask_packed(49, 999, 1, &value, false);
    EXPECT_EQ(value, 77);

    std::string without = bytes;
    without[meaning + 8] = 0;
    ASSERT_TRUE(Read(without));
    EXPECT_TRUE(Written(doc, create_TIFF) == without) << "a channel that was no transparency is none now";
}

TEST_F(PictureFiles, AsExcellentJpegKeepTheColourOfEachLine) {
    canvas* source = Open(32, 32);
    // Storing colour at half the width would blend the red and blue columns into one purple. Red
    // and blue are 176 apart here, and more than 160 of that must be left.
    Paint(source, source->whole(), [](int x, int) { return x % 2 ? 0xD02020u : 0x2020D0u; });
    const jpeg_quality before = std::exchange(jpeg_options, {.quality = 1});
    ASSERT_TRUE(Read(Written(source, create_JPEG)));
    jpeg_options = before;
    for (const int x : {10, 11}) {
        const int red = static_cast<int>(At(x, 16) >> 16), blue = static_cast<int>(At(x, 16) & 0xFF);
        EXPECT_GT(x % 2 ? red - blue : blue - red, 160) << x;
    }
}

TEST_F(PictureFiles, AsJpegTakeNoMemoryForPixelsThatTheyOnlyPromise) {
    const jpeg_quality before = std::exchange(jpeg_options, {.progressive = true});
    std::string bytes = Written(Open(32, 32), create_JPEG);
    jpeg_options = before;
    ASSERT_TRUE(Read(bytes));
    // Marks the frame of a progressive file. After the marker come two bytes of length and one of
    // depth, so height and width are at 5 and 7. Decoding such a file takes the coefficients of
    // the whole picture in memory, here for 16000 by 16000 pixels.
    const size_t frame = bytes.find("\xFF\xC2");
    ASSERT_NE(frame, bytes.npos);
    for (const size_t side : {frame + 5, frame + 7})
        PutBig<uint16_t>(&bytes[side], 16000);
    const int64_t memory = MostMemory();
    EXPECT_FALSE(Read(bytes));
    EXPECT_LT(MostMemory() - memory, 100000);
}

// Large enough for codes to start anew; black, white and greys near the middle of what is told apart stay themselves.
TEST_F(PictureFiles, WrittenAsGifKeepTheirFewColours) {
    const gif_options before = gif_choice;
    for (const bool interlace : {false, true})
        for (const int bits : {2, 8}) {
            // Only the rounds with 8 bits save transparency, which is taken from the selection,
            // here the four columns at the left.
            gif_choice = {.bits = bits, .interlace = interlace, .transparent = bits == 8};
            canvas* source = Open(150, 301);
            constexpr uint32_t kColours[] = {0, 0x848484, 0xFFFFFF};
            std::vector<uint32_t> pixels;
            Paint(source, source->whole(), [&](int x, int) {
                // Relies on Paint going row by row from the left, as the comparison looks up y *
                // 301 + x.
                pixels.push_back(kColours[random() % 3]);
                return pixels.back() | (x < 4 ? 0xFF000000 : 0);
            });
            source->selection_active = source->selection_pixels = true;
            const std::string file = Written(source, create_GIF);
            gif_choice.transparent = false; // a file with transparency asks for it again
            ASSERT_TRUE(Read(file));
            EXPECT_EQ(has_selection, bits == 8);
            EXPECT_EQ(gif_choice.transparent, bits == 8);
            int wrong = 0;
            for (int y = 0; y < 150; ++y)
                for (int x = gif_choice.transparent ? 4 : 0; x < 301; ++x)
                    wrong += At(x, y) != pixels[static_cast<size_t>(y * 301 + x)];
            EXPECT_EQ(wrong, 0) << bits << interlace;
            // Row 5, column 3 is in the transparent strip, which the count of wrong pixels leaves
            // out.
            EXPECT_EQ(doc->color_plane->GetPixel(5, 3) == 0xFFC0C0C0, gif_choice.transparent);
            has_selection = false;
        }
    gif_choice = before;
}

// No pixel stands out from the colours that are mixed around it.
TEST_F(PictureFiles, DitheredAsGifKeepASkySmooth) {
    const auto channel = [](uint32_t colour, int i) { return static_cast<int>(colour >> 8 * i & 255); };
    // Red climbs from 140 to 219 and green from 160 to 191, while blue falls from 215 to 200, so
    // no channel leaves its byte.
    const auto sky = [](int y) {
        return static_cast<uint32_t>((140 + y / 2) << 16 | (160 + y / 5) << 8 | (215 - y / 10));
    };
    canvas* source = Open(160, 160);
    Paint(source, source->whole(), [&](int, int y) { return sky(y); });
    const gif_options before = std::exchange(gif_choice, {.bits = 8, .diffuse = true});
    const std::string file = Written(source, create_GIF);
    gif_choice = before;
    ASSERT_TRUE(Read(file));
    // Takes the worst of all pixels and not the mean, in which a single stray dot would be lost.
    int most = 0;
    for (int y = 0; y < 160; ++y)
        for (int x = 0; x < 160; ++x)
            for (int i = 0; i < 3; ++i)
                most = std::max(most, std::abs(channel(At(x, y), i) - channel(sky(y), i)));
    EXPECT_LE(most, 10);
}

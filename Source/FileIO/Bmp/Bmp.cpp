/*
 * Reads and writes uncompressed Windows bitmaps. One table of header fields, BmpHeader::Visit,
 * serves both directions, so Read and Write can't disagree about a place. Reading goes from the
 * header through ProblemWith, which must pass before sizes are used, then the palette for 4 and 8
 * bits, then the rows from the lowest up. Writing makes 24-bit files only, from the composited
 * rows, in the same upward order.
 */
#include "Source/FileIO/Bmp/Bmp.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/SavedFile.h"

#include <array>
#include <istream>

namespace {

constexpr double kInchesPerMetre = 100 / 2.54;

// Both headers, little-endian: 'BM', sizes and offsets, then what the pixels are like.
struct BmpHeader {
    static constexpr size_t kSize = 54, kFileHeader = 14;

    // Stored low byte first, this gives 42 4D, the letters BM.
    uint16_t signature = 0x4D42;
    uint32_t file_size = 0;
    uint32_t pixels = kSize; // where they begin
    uint32_t info_size = kSize - kFileHeader;
    int32_t width = 0, height = 0;
    uint16_t planes = 1, depth = 24;
    uint32_t compression = 0;
    uint32_t image_size = 0;
    int32_t across = 0, down = 0; // pixels in a metre

    // Calls the field function with each value's place in the file. The header is a template
    // parameter so that a constant one can be visited too. Bytes 6 to 9 and 46 to 53 have no
    // entry: Read ignores them and Write leaves them zero.
    template <class Header, class Field>
    static void Visit(Header& h, Field field) {
        field(0, h.signature);
        field(2, h.file_size);
        field(10, h.pixels);
        field(14, h.info_size);
        field(18, h.width);
        field(22, h.height);
        field(26, h.planes);
        field(28, h.depth);
        field(30, h.compression);
        field(34, h.image_size);
        field(38, h.across);
        field(42, h.down);
    }

    // Rows end at a whole group of four bytes.
    size_t RowSize() const { return (size_t(width) * depth + 31) / 32 * 4; }
};

bool Read(std::istream& in, BmpHeader& header) {
    std::array<uint8_t, BmpHeader::kSize> bytes{};
    if (!in.seekg(0).read(reinterpret_cast<char*>(bytes.data()), bytes.size())) return false;
    BmpHeader::Visit(header, [&](size_t place, auto& value) {
        std::remove_reference_t<decltype(value)> read = 0;
        // From the highest byte down, each one pushing the others up; the cast to the field's own
        // type gives negative numbers their sign back.
        for (size_t i = sizeof value; i-- > 0;)
            read = static_cast<std::remove_reference_t<decltype(value)>>(uint64_t(read) << 8 | bytes[place + i]);
        value = read;
    });
    return header.signature == BmpHeader().signature;
}

void Write(std::ostream& out, const BmpHeader& header) {
    std::array<uint8_t, BmpHeader::kSize> bytes{};
    BmpHeader::Visit(header, [&](size_t place, auto value) {
        for (size_t i = 0; i < sizeof value; ++i)
            bytes[place + i] = static_cast<uint8_t>(uint64_t(value) >> 8 * i);
    });
    out.write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
}

// The message that says why such a file can't be read; 0 when it can.
int16_t ProblemWith(const BmpHeader& header) {
    constexpr int32_t kTooSmall = 4;
    constexpr int16_t kNoBmp = 144, kOtherKind = 147, kTopDown = 1913, kTiny = 1914;
    // The order matters: a negative height means rows stored from the top and has its own message,
    // so it must be caught before the test for tiny pictures.
    if (header.width <= 0 || header.height == 0) return kNoBmp;
    if (header.height < 0) return kTopDown;
    if (header.width <= kTooSmall || header.height <= kTooSmall) return kTiny;
    const bool known = header.depth == 4 || header.depth == 8 || header.depth == 24;
    if (header.planes != 1 || !known || header.compression != 0) return kOtherKind;
    return header.width > kLargestSide || header.height > kLargestSide ? kTooLargeFileMessage : int16_t{0};
}

using Palette = std::array<uint32_t, 256>;

Palette ReadPalette(std::istream& in, const BmpHeader& header) {
    std::array<uint8_t, 4 * 256> bytes{};
    // The palette follows the info header, whose length is taken from the file, as it may be
    // longer than 40 bytes.
    in.seekg(BmpHeader::kFileHeader + std::streamoff{header.info_size});
    // Always asks for 256 entries. With 4 bits the surplus is no palette, but an index never
    // exceeds 15.
    in.read(reinterpret_cast<char*>(bytes.data()), bytes.size());
    in.clear(); // a short one may end the file of a tiny picture
    Palette palette;
    // The file has blue, green, red and an unused byte: 10 20 30 00 becomes 0x302010.
    for (size_t i = 0; i < palette.size(); ++i)
        palette[i] = bytes[4 * i + 2] << 16 | bytes[4 * i + 1] << 8 | bytes[4 * i];
    return palette;
}

uint32_t PixelOf(const uint8_t* row, int x, uint16_t depth, const Palette& palette) {
    if (depth == 24) return row[3 * x + 2] << 16 | row[3 * x + 1] << 8 | row[3 * x];
    // With 4 bits the left pixel of a pair is in the upper half: for x = 5 it is the lower half of
    // row[2].
    return palette[depth == 8 ? row[x] : x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4];
}

} // namespace

bool read_BMP_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    BmpHeader header;
    // Fails without an alert, unlike open_BMP.
    if (!Read(in, header) || ProblemWith(header)) return false;
    rows = static_cast<int16_t>(header.height);
    columns = static_cast<int16_t>(header.width);
    return true;
}

canvas* open_BMP(std::istream& in, const read_request& wishes) {
    constexpr int16_t kNoBmp = 144, kDamaged = 17, kReading = 113;
    BmpHeader header;
    if (const int16_t problem = Read(in, header) ? ProblemWith(header) : kNoBmp) return stop_alert(problem), nullptr;
    const uint32_t unselected = wishes.placing ? 0 : kUnselectedBits;
    canvas* doc = make_picture(static_cast<int16_t>(header.height), static_cast<int16_t>(header.width), &wishes.file,
                               unselected | kWhitePixel, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;

    const Palette palette = header.depth == 24 ? Palette{} : ReadPalette(in, header);
    std::vector<uint8_t> bytes(header.RowSize());
    std::vector<uint32_t> pixels(static_cast<size_t>(header.width));
    in.seekg(header.pixels);
    {
        const ProgressScope progress(kReading);
        for (int row = header.height - 1; row >= 0; --row) { // the lowest comes first
            // A short read leaves the stream failed, which is tested after the loop; the rows read
            // so far stay in the document.
            if (!in.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()))) break;
            for (int x = 0; x < header.width; ++x)
                pixels[static_cast<size_t>(x)] = unselected | PixelOf(bytes.data(), x, header.depth, palette);
            doc->color_plane->pb_put(row, 0, header.width, pixels.data());
            // Stopped by the user: the unfinished document must be disposed of here, since the
            // caller gets only null.
            if (wk_fraction(1 - double(row) / header.height, true)) return dispose_picture(doc), nullptr;
        }
    }
    // Only the horizontal value counts: 2835 pixels in a metre are about 72 in an inch. Zero or
    // less leaves the document's own resolution.
    if (header.across > 0) doc->resolution = static_cast<float>(header.across / kInchesPerMetre);
    if (!in) {
        read_in_part = true;
        stop_alert(kDamaged);
    }
    return doc;
}

int16_t create_Bitmap(const write_request& wishes) {
    constexpr int16_t kSaving = 136;
    canvas& doc = wishes.doc;
    set_wait_cursor();
    if (doc.width <= 0 || doc.height <= 0) return stop_alert(kEmptyPictureMessage), kWriteFailed;
    BmpHeader header{.width = doc.width, .height = doc.height};
    // For 100 by 50 pixels a row takes 300 bytes, the image 15000 and the file 15054.
    header.image_size = static_cast<uint32_t>(header.RowSize() * size_t(doc.height));
    header.file_size = header.image_size + BmpHeader::kSize;
    header.across = header.down = RoundHalfUp(doc.resolution * kInchesPerMetre);
    SavedFile out(doc, header.file_size, 'BMP ');
    if (!out) return kWriteFailed;

    Write(*out, header);
    // Starts as zeros, and the loop never reaches the padding, so that stays zero in every row.
    std::vector<uint8_t> bytes(header.RowSize());
    CompositedRows rows(doc);
    {
        const ProgressScope progress(kSaving);
        for (int row = doc.height - 1; row >= 0; --row) {
            uint8_t* byte = bytes.data();
            for (const uint32_t pixel : rows.At(row))
                for (const int shift : {0, 8, 16})
                    *byte++ = static_cast<uint8_t>(pixel >> shift);
            out->write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
            wk_fraction(1 - double(row) / doc.height, false);
        }
    }
    // Resources are written only once the file has been closed successfully.
    if (!out.Close()) return kWriteFailed;
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}

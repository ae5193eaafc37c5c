/*
 * Writes a picture as a PICT file and reads such files into new documents. save_PICT builds the
 * whole file in memory: a header, then bands of packed rows, each band with its own opcode, then
 * the end mark; the file is written in one go afterwards. open_PICT leaves the decoding to the
 * platform's image reader and turns the pixels into a document, with a channel where the alpha
 * says something. read_PICT_size looks at the first bytes and decodes no pixels.
 */
#include "Source/FileIO/Frames/PictFile.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Drawing/PackBits.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>
#include <fstream>

namespace {

enum Message : int16_t { kSaving = 30, kTooWide = 219, kUnreadable = 930 };
enum Opcode : int { kClip = 0x01, kVersion = 0x11, kDirectBits = 0x9A, kEnd = 0xFF, kHeader = 0x0C00 };
constexpr int kVersionTwo = 0x02FF, kExtended = 0xFFFE, kTopByte = 3;
constexpr size_t kFileHeader = 512;

uint32_t Resolution(const canvas& doc) {
    // Fixed point with 16 bits of fraction: 72 becomes 4718592. The cap keeps the result within a
    // signed 32-bit number.
    return static_cast<uint32_t>(std::min(doc.resolution, 32767.f) * 65536.0 + 0.5);
}

void PutHeader(BigWriter& out, const canvas& doc) {
    const auto points = [&](int pixels) {
        // The frame is in points, 72 to the inch: 3000 pixels at 300 per inch give 720. At least 1
        // is kept so that a tiny picture has no empty frame.
        return static_cast<int>(std::clamp(pixels * 72.0 / doc.resolution + 0.5, 1.0, 32767.0));
    };
    // The first short after the 512 empty bytes is the size, which save_PICT fills in at the end.
    out.Zeros(kFileHeader).Short(0).Int(0).Short(points(doc.height)).Short(points(doc.width));
    out.Short(kVersion).Short(kVersionTwo).Short(kHeader).Short(kExtended).Short(0);
    out.Int(Resolution(doc)).Int(Resolution(doc)).PutRect(doc.whole()).Int(0);
    out.Short(kClip).Short(10).PutRect(doc.whole());
}

// Opcodes of a version 2 picture begin at even positions, and packed rows can end at an odd one,
// so a zero byte is put in where needed.
void PutOpcode(BigWriter& out, Opcode opcode) { out.Zeros(out.Size() % 2).Short(opcode); }

void PutBand(BigWriter& out, const canvas& doc, int16_t top, int16_t rows) {
    constexpr int kIsPixMap = 0x8000, kPackedPlanes = 4, kDirectColour = 16, kDitherCopy = 64;
    // Every band counts its own rows from 0 and only the destination moves: with bands of 65 rows
    // the second has source rows 0 to 65 and goes to 65 to 130.
    const Rect bounds{0, 0, rows, doc.width};
    PutOpcode(out, kDirectBits);
    out.Int(0xFF).Short(doc.width * 4 | kIsPixMap).PutRect(bounds).Short(0).Short(kPackedPlanes).Int(0);
    out.Int(Resolution(doc)).Int(Resolution(doc)).Short(kDirectColour).Short(32).Short(4).Short(8).Zeros(12);
    out.PutRect(bounds).PutRect({top, 0, static_cast<int16_t>(top + rows), doc.width}).Short(kDitherCopy);
}

void putPICTscan(BigWriter& out, std::span<const uint32_t> row) {
    constexpr size_t kLeastPacked = 8, kLongestPiece = 127, kLongestWithByteCount = 250;
    std::vector<uint8_t> planes, packed;
    // The row is stored plane by plane, all top bytes first, then red, green and blue; equal
    // neighbours make it pack better.
    for (const int shift : {24, 16, 8, 0})
        for (const uint32_t pixel : row)
            planes.push_back(static_cast<uint8_t>(pixel >> shift));
    // Rows under 8 bytes go out unpacked and without a count: a width of 1 gives 4 bytes, a width
    // of 2 is packed already.
    if (planes.size() < kLeastPacked) return static_cast<void>(out.Bytes(planes));
    // Packed in pieces of at most 127 bytes: a row of 100 pixels, 400 bytes, goes as 127, 127, 127
    // and 19.
    for (size_t at = 0; at < planes.size(); at += kLongestPiece) {
        std::vector<uint8_t> piece;
        PackBytes(std::span(planes).subspan(at, std::min(kLongestPiece, planes.size() - at)), piece);
        packed.insert(packed.end(), piece.begin(), piece.end());
    }
    // The size of the count depends on the unpacked length, which a reader knows beforehand: 62
    // pixels, 248 bytes, have a count of one byte, 63 pixels, 252 bytes, one of two.
    planes.size() > kLongestWithByteCount ? out.Short(static_cast<int>(packed.size()))
                                          : out.Byte(static_cast<uint8_t>(packed.size()));
    out.Bytes(packed);
}

} // namespace

int16_t save_PICT(const write_request& wishes) {
    // The row length shares its 16 bits with flags and must stay below 16384: 4095 pixels take
    // 16380 bytes, 4096 would be too many.
    constexpr int kWidest = 4095, kBandBytes = 262144;
    canvas& doc = wishes.doc;
    set_wait_cursor();
    if (doc.width < 1 || doc.height < 1) return stop_alert(kEmptyPictureMessage), kWriteFailed;
    if (doc.width > kWidest) return stop_alert(kTooWide), kWriteFailed;
    SavedFile file(doc, int64_t{doc.width} * doc.height * 3 + 2048, 'PICT');
    if (!file) return kWriteFailed;

    const ProgressScope progress(kSaving);
    user_mask* alpha = emptyqueue(&doc.user_masks) ? nullptr : *listed<user_mask>(doc.user_masks).begin();
    // At 1000 pixels a band has 262144 / 4000 = 65 rows. The widest picture still gets 16, so the
    // remainder below never divides by 0.
    const int band = kBandBytes / (doc.width * 4);
    std::vector<uint8_t> values(static_cast<size_t>(doc.width));
    BigWriter out;
    PutHeader(out, doc);
    for_composited_rows(doc, [&](int16_t y, std::span<uint32_t> row) {
        // Relies on the rows coming from the top in order. The last band is cut to the rows that
        // are left.
        if (y % band == 0) PutBand(out, doc, y, static_cast<int16_t>(std::min(band, doc.height - y)));
        // The channel's values replace the top byte of each pixel, which becomes the first plane
        // of the row.
        if (alpha) {
            get_mask_span_packed(alpha, y, 0, doc.width, values.data());
            std::ranges::transform(row, values, row.begin(), with_top_byte);
        }
        putPICTscan(out, row);
        wk_fraction(double(y) / doc.height, false);
    });
    PutOpcode(out, kEnd);
    // Has to wait until everything is written. The field holds just the low 16 bits: a length of
    // 70000 is stored as 4464.
    out.PatchAt<uint16_t>(kFileHeader, static_cast<uint16_t>(out.Size() - kFileHeader));
    file->write(reinterpret_cast<const char*>(out.Data().data()), static_cast<std::streamsize>(out.Size()));
    // Closing tells whether the file was written; the resources follow only when it was.
    if (!file.Close()) return kWriteFailed;
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}

bool read_PICT_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    char bytes[40];
    if (!in.seekg(kFileHeader).read(bytes, sizeof bytes)) return false;
    BigReader head(bytes, sizeof bytes);
    head.Skip(2);
    Rect frame = head.GetRect();
    // The tests read on from value to value, so their order is the order in the file. If one
    // fails, the frame read first gives the size.
    if (head.UShort() == kVersion && head.UShort() == kVersionTwo && head.UShort() == kHeader &&
        head.UShort() == kExtended) {
        // Passes a reserved short and the two resolutions to reach the rectangle in pixels, which
        // can differ from the frame in points. The 2 + 8 + 8 + 10 + 8 = 36 bytes used fit into the
        // 40 that were read.
        head.Skip(10);
        frame = head.GetRect();
    }
    rows = static_cast<int16_t>(frame.bottom - frame.top), columns = static_cast<int16_t>(frame.right - frame.left);
    return rows > 0 && columns > 0;
}

canvas* open_PICT(std::istream&, const read_request& wishes) {
    std::optional<ImagePixels> image = ReadImageFile(PathFromSpec(wishes.file));
    // When the user has stopped the reading, no alert follows.
    if (PictureWasStopped()) return nullptr;
    // The sides are tested here because they are cut to 16 bits when the document is made.
    if (!image || image->width > kLargestSide || image->height > kLargestSide) return stop_alert(kUnreadable), nullptr;
    canvas* doc = make_picture(static_cast<int16_t>(image->height), static_cast<int16_t>(image->width), &wishes.file,
                               kColourBits | (wishes.placing ? 0 : kUnselectedBits), true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;
    // An opaque picture has an alpha plane too, and no channel for it.
    const auto is_opaque = [](uint32_t pixel) { return top_byte(pixel) == 0xFF; };
    // An alpha of zero everywhere counts as none, as does one that is opaque everywhere; just a
    // mixture makes a channel.
    const bool has_channel = image->hasAlpha && std::ranges::any_of(image->pixels, top_byte) &&
                             !std::ranges::all_of(image->pixels, is_opaque);
    user_mask* alpha = has_channel ? new_user_mask(doc, doc, nullptr) : nullptr;
    if (has_channel && !alpha) return dispose_picture(doc), nullptr;
    for (int y = 0; y < doc->height; ++y) {
        const auto width = static_cast<size_t>(doc->width);
        const std::span row = std::span(image->pixels).subspan(static_cast<size_t>(y) * width, width);
        // The alpha must be taken out before the loop below, which writes the selection state over
        // the same top byte.
        if (alpha) put_mask_span(alpha, y, 0, doc->width, row.data(), kTopByte);
        for (uint32_t& pixel : row)
            pixel = with_top_byte(pixel, wishes.placing ? 0 : kUnselected);
        doc->color_plane->pb_put(y, 0, doc->width, row.data());
    }
    doc->resolution = static_cast<float>(image->dotsPerInch);
    return doc;
}

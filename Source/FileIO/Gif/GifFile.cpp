#include "Source/FileIO/Gif/GifFile.h"

#include "Platform/Basics/Endian.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Gif/GifExport.h"
#include "Source/FileIO/Gif/Lzw.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/Shell/Cursors.h"

#include <algorithm>
#include <fstream>

namespace {

enum Message : int16_t { kNoMemory = 11, kNoGif = 408, kOtherVersion, kDamaged };
enum Block : uint8_t { kExtension = 0x21, kImage = 0x2C, kEnd = 0x3B, kGraphicControl = 0xF9 };
enum Flag : uint8_t { kHasColours = 0x80, kInterlaced = 0x40 };

int Little(BigReader& in) {
    const int low = in.Byte();
    return low | in.Byte() << 8;
}

std::vector<uint8_t> ReadAll(std::istream& in) {
    in.seekg(0, std::ios::end);
    std::vector<uint8_t> bytes(static_cast<size_t>(std::max<std::streamoff>(in.tellg(), 0)));
    in.seekg(0);
    in.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return bytes;
}

// The data of small blocks, joined.
std::vector<uint8_t> ReadBlocks(BigReader& in) {
    std::vector<uint8_t> data;
    while (const uint8_t size = in.Byte()) {
        const auto part = in.Bytes(std::min<size_t>(size, in.Left()));
        data.insert(data.end(), part.begin(), part.end());
    }
    return data;
}

// The first image of a file, as far as its pixels.
struct GifImage {
    int width = 0, height = 0, clear_index = -1;
    bool interlaced = false;
    std::vector<uint32_t> colours = std::vector<uint32_t>(256);

    int16_t Read(BigReader& in) {
        if (in.Text(3) != "GIF") return kNoGif;
        const std::string_view version = in.Text(3);
        if (version != "87a" && version != "89a") return kOtherVersion;
        in.Skip(4);
        const uint8_t flags = in.Byte();
        in.Skip(2);
        ReadColours(in, flags);
        for (uint8_t block = in.Byte(); block != kImage; block = in.Byte()) {
            if (block != kExtension) return kNoGif;
            const bool is_control = in.Byte() == kGraphicControl;
            const std::vector<uint8_t> data = ReadBlocks(in);
            constexpr size_t kControlSize = 4;
            if (is_control && data.size() >= kControlSize && data[0] & 1) clear_index = data[3];
        }
        in.Skip(4);
        width = Little(in);
        height = Little(in);
        const uint8_t image_flags = in.Byte();
        interlaced = image_flags & kInterlaced;
        ReadColours(in, image_flags);
        return in.Good() && width > 0 && height > 0 ? 0 : int16_t{kNoGif};
    }

private:
    void ReadColours(BigReader& in, uint8_t flags) {
        for (int i = 0; flags & kHasColours && i < 2 << (flags & 7); ++i) {
            const uint32_t red = in.Byte(), green = in.Byte();
            colours[static_cast<size_t>(i)] = red << 16 | green << 8 | in.Byte();
        }
    }
};

// Interlaced images come in four passes, each with the rows between those before.
std::vector<int> RowOrder(int height, bool interlaced) {
    std::vector<int> rows;
    const auto pass = [&](int first, int step) {
        for (int row = first; row < height; row += step)
            rows.push_back(row);
    };
    if (!interlaced) {
        pass(0, 1);
        return rows;
    }
    pass(0, 8), pass(4, 8), pass(2, 4), pass(1, 2);
    return rows;
}

} // namespace

bool read_GIF_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    const std::vector<uint8_t> bytes = ReadAll(in);
    BigReader file(bytes);
    GifImage image;
    if (image.Read(file) != 0) return false;
    rows = static_cast<int16_t>(std::min(image.height, INT16_MAX));
    columns = static_cast<int16_t>(std::min(image.width, INT16_MAX));
    return true;
}

canvas* open_GIF(std::istream& in, const read_request& wishes) {
    const std::vector<uint8_t> bytes = ReadAll(in);
    BigReader file(bytes);
    GifImage image;
    if (const int16_t problem = image.Read(file)) return stop_alert(problem), nullptr;
    const int bits = file.Byte();
    if (bits < 1 || bits > 8) return stop_alert(kNoGif), nullptr;
    const bool fits = image.width <= kLargestSide && image.height <= kLargestSide;
    canvas* doc = fits ? make_picture(static_cast<int16_t>(image.height), static_cast<int16_t>(image.width),
                                      &wishes.file, wishes.placing ? 0xFFFFFF : 0xFFFFFFFF, true)
                       : nullptr;
    if (!doc) return stop_alert(kNoMemory), nullptr;

    // What isn't transparent is selected.
    constexpr uint32_t kUnselected = 0xFF000000;
    const bool has_clear = image.clear_index >= 0;
    for (size_t i = 0; i < image.colours.size(); ++i)
        if (has_clear ? static_cast<int>(i) == image.clear_index : !wishes.placing) image.colours[i] |= kUnselected;
    if (has_clear) has_selection = true;

    const auto width = static_cast<size_t>(image.width);
    const size_t count = width * static_cast<size_t>(image.height);
    const std::vector<uint8_t> pixels = unpack_indices(ReadBlocks(file), bits, count);
    std::vector<uint32_t> row(width);
    size_t at = 0;
    for (const int y : RowOrder(image.height, image.interlaced)) {
        if (at + width > pixels.size()) break;
        for (uint32_t& pixel : row)
            pixel = image.colours[pixels[at++]];
        doc->color_plane->pb_put(y, 0, image.width, row.data());
    }
    if (pixels.size() < count) {
        read_in_part = true;
        stop_alert(kDamaged);
    }
    return doc;
}

int16_t create_GIF(const write_request& wishes) {
    constexpr int16_t kEmpty = 43, kSaving = 405;
    canvas& doc = wishes.doc;
    if (wishes.ask && !save_as_GIF_options(doc)) return kWriteCancelled;
    set_wait_cursor();
    if (doc.width <= 0 || doc.height <= 0) return stop_alert(kEmpty), kWriteFailed;
    const gif_options& options = gif_choice;
    std::unique_ptr<std::ofstream> out = hsave_open(&doc, int64_t{doc.width} * doc.height + 1024, 'GIFf', 'KVPC');
    if (!out) return kWriteFailed;

    const ProgressScope progress(kSaving);
    const indexed_picture picture = make_indexed_picture(doc, options);
    BigWriter head;
    const auto little = [&](int number) {
        head.Byte(static_cast<uint8_t>(number)).Byte(static_cast<uint8_t>(number >> 8));
    };
    constexpr uint8_t kSortedEightBits = 0x78, kSquarePixels = 49;
    head.Text(options.transparent || options.interlace ? "GIF89a" : "GIF87a");
    little(doc.width), little(doc.height);
    head.Byte(static_cast<uint8_t>(kHasColours | kSortedEightBits | (options.bits - 1))).Byte(0).Byte(kSquarePixels);
    for (const uint32_t colour : picture.colours)
        for (const int shift : {16, 8, 0})
            head.Byte(static_cast<uint8_t>(colour >> shift));
    if (options.transparent) {
        head.Byte(kExtension).Byte(kGraphicControl).Byte(4).Byte(1).Short(0).Byte(options.ClearIndex()).Byte(0);
    }
    head.Byte(kImage).Zeros(4);
    little(doc.width), little(doc.height);
    head.Byte(options.interlace ? kInterlaced : 0);
    out->write(reinterpret_cast<const char*>(head.Data().data()), static_cast<std::streamsize>(head.Size()));

    LzwWriter codes(*out, options.bits);
    const auto width = static_cast<size_t>(doc.width);
    int written = 0;
    for (const int y : RowOrder(doc.height, options.interlace)) {
        codes.Write(std::span(picture.pixels).subspan(static_cast<size_t>(y) * width, width));
        wk_fraction(static_cast<double>(++written) / doc.height, false);
    }
    codes.Close();
    out->put(static_cast<char>(kEnd));
    if (!hsave_close(&doc, std::move(out))) return kWriteFailed;
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}

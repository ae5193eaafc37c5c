/*
 * Decodes image files and stored drawings into plain ARGB words, and encodes such words as PNG or
 * JPEG. DecodeImage first turns away bitmaps that are cut short, then lets Qt's reader recognise
 * the data, and tries it as a stored drawing only when the reader can't. Failure travels as an
 * empty optional when decoding and as an empty byte vector when encoding, which the writing
 * functions turn into false.
 */
#include "Platform/Drawing/Images.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/MachineMemory.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Drawing/PortDrawing.h"

#include <QBuffer>
#include <QByteArray>
#include <QImage>
#include <QImageReader>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

constexpr size_t kPictureHead = 512; // of a drawing in a file of its own
constexpr int kMegabytesAllowed = 2048;
constexpr double kInchesPerMetre = 39.3700787;

QByteArray bytesOf(std::span<const uint8_t> data) {
    // Nothing is copied, so the data must outlive the array and whatever reads from it.
    return QByteArray::fromRawData(reinterpret_cast<const char*>(data.data()), static_cast<qsizetype>(data.size()));
}

std::optional<ImagePixels> pixelsOf(QImage image) {
    if (image.isNull()) return std::nullopt;
    ImagePixels result;
    // Asked before the conversion, after which the format has an alpha channel in any case.
    result.hasAlpha = image.hasAlphaChannel();
    // Files count dots per metre: 2835 gives about 72 per inch. Without a value the default stays.
    if (image.dotsPerMeterX() > 0) result.dotsPerInch = image.dotsPerMeterX() / kInchesPerMetre;
    image = std::move(image).convertToFormat(QImage::Format_ARGB32); // in its place, where it can be
    // The conversion gives a null image when it can't get memory.
    if (image.isNull()) return std::nullopt;
    result.width = result.wholeWidth = image.width();
    result.height = result.wholeHeight = image.height();
    result.pixels.reserve(static_cast<size_t>(result.width) * result.height);
    for (int y = 0; y < result.height; ++y) {
        const auto* row = reinterpret_cast<const uint32_t*>(image.constScanLine(y));
        result.pixels.insert(result.pixels.end(), row, row + result.width);
    }
    return result;
}

// A stored drawing with or without the head of its file.
std::optional<ImagePixels> decodeDrawing(std::span<const uint8_t> data) {
    for (size_t head : {kPictureHead, size_t{0}}) {
        // Size (2 bytes), frame (8) and the first four code bytes must be there. The place after a
        // file head is tried first, then the very start.
        if (data.size() < head + 14) continue;
        const uint8_t* codes = &data[head + 10];
        bool second = std::memcmp(codes, "\x00\x11\x02\xFF", 4) == 0, first = codes[0] == 0x11 && codes[1] == 0x01;
        if (!first && !second) continue;
        Handle handle = nullptr;
        if (PtrToHand(&data[head], &handle, static_cast<int32_t>(data.size() - head)) != noErr) return std::nullopt;
        auto picture = reinterpret_cast<PicHandle>(handle);
        // The copy in the handle still has its size and frame big-endian; they are read again here
        // and stored as native words, as a Picture needs them.
        BigReader reader(data.subspan(head));
        (*picture)->picSize = reader.Short();
        (*picture)->picFrame = reader.GetRect();
        // An extended header tells the resolution, and the size in pixels; the frame is counted in points.
        constexpr uint64_t kExtendedHeader = 0x001102FF0C00FFFE;
        Fixed resolution = 0;
        if (reader.Get<uint64_t>() == kExtendedHeader) {
            // Past two bytes comes the horizontal resolution; the vertical one is skipped. The
            // frame after it is in pixels, so a drawing of 72 points at 144 dots per inch comes
            // out 144 pixels wide.
            reader.Skip(2);
            resolution = reader.Int();
            reader.Skip(4);
            (*picture)->picFrame = reader.GetRect();
        }
        std::optional<ImagePixels> pixels = PixelsFromPicture(picture);
        // 16.16 fixed point: 0x00900000 is 144.
        if (pixels && resolution > 0) pixels->dotsPerInch = resolution / 65536.0;
        KillPicture(picture);
        return pixels;
    }
    return std::nullopt;
}

// The image library fills missing rows of such a file without a word.
bool isCutBitmap(std::span<const uint8_t> data) {
    // 14 bytes of file header and 40 of picture header hold the fields read below.
    if (data.size() < 54 || data[0] != 'B' || data[1] != 'M') return false;
    // Little-endian, so it goes from the last byte down to the first: 36 00 gives 0x36, or 54.
    auto field = [&](size_t at, int bytes) {
        uint64_t value = 0;
        while (bytes-- > 0)
            value = value << 8 | data[at + bytes];
        return value;
    };
    if (field(14, 4) < 40 || field(30, 4) != 0) return false; // old or packed
    // Rows are padded to four bytes: 5 pixels of 24 bits are 120 bits, which take 16 bytes.
    uint64_t rowBytes = (field(18, 4) * field(28, 2) + 31) / 32 * 4;
    // A negative height means rows from the top down. It is widened before abs, as the smallest
    // 32-bit number has no positive counterpart.
    auto height = static_cast<uint64_t>(std::abs(static_cast<int64_t>(static_cast<int32_t>(field(22, 4)))));
    return field(10, 4) + rowBytes * height > data.size();
}

} // namespace

std::optional<ImagePixels> DecodeImage(std::span<const uint8_t> data, int longestSide) {
    if (isCutBitmap(data)) return std::nullopt;
    QImageReader::setAllocationLimit(kMegabytesAllowed);
    QByteArray bytes = bytesOf(data);
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true); // a camera held upright
    QSize size = reader.size(), held = size;
    if (longestSide > 0 && std::max(size.width(), size.height()) > longestSide) {
        // A side may round down to nothing: 4000 by 1 reduced to 100 would be 100 by 0, and is
        // kept at 100 by 1.
        reader.setScaledSize(size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
        if (reader.format() == "jpeg") held = reader.scaledSize(); // reduced while it is read
    }
    if (!reader.canRead()) return decodeDrawing(data);
    constexpr uint64_t kBytes = 2 * sizeof(uint32_t); // the library's picture and ours
    // Checked before reading: 4000 by 3000 pixels need 96 million bytes for both copies. Formats
    // other than JPEG count at full size even when reduced. An unknown size passes unchecked.
    if (held.isValid() && !HasRoomFor(kBytes * static_cast<uint64_t>(held.width()) * held.height()))
        return std::nullopt;
    std::optional<ImagePixels> image = pixelsOf(reader.read());
    // The reader tells its size before turning. This bit is also set for 270 degrees, so a photo
    // stored as 4000 by 3000 and turned upright gets a whole size of 3000 by 4000.
    if (reader.transformation() & QImageIOHandler::TransformationRotate90) size.transpose();
    if (image && size.isValid()) image->wholeWidth = size.width(), image->wholeHeight = size.height();
    return image;
}

std::optional<ImagePixels> ReadImageFile(const std::string& path, int longestSide) {
    std::vector<uint8_t> data;
    return ReadFile(path, &data) == noErr ? DecodeImage(data, longestSide) : std::nullopt;
}

bool IsTooLargeToPreview(const std::string& path) {
    constexpr uintmax_t kMostBytes = 1 << 29;
    // With an error code file_size doesn't throw; a file whose size can't be found isn't called
    // too large.
    std::error_code isMissing;
    const uintmax_t size = std::filesystem::file_size(path, isMissing);
    return !isMissing && size > kMostBytes;
}

static std::vector<uint8_t> encode(const ImagePixels& image, const char* format, int quality = -1) {
    // The QImage borrows the pixels instead of copying them. Without alpha the top bytes are
    // ignored.
    QImage picture(reinterpret_cast<const uchar*>(image.pixels.data()), image.width, image.height, image.width * 4,
                   image.hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    picture.setDotsPerMeterX(static_cast<int>(std::lround(image.dotsPerInch * kInchesPerMetre)));
    picture.setDotsPerMeterY(picture.dotsPerMeterX());
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    if (!picture.save(&buffer, format, quality)) return {};
    return {bytes.begin(), bytes.end()};
}

static bool write(const std::string& path, const std::vector<uint8_t>& bytes) {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing writes out what is still buffered, so good() afterwards also tells of a full disk.
    file.close();
    return !bytes.empty() && file.good();
}

// For whoever waits for it: four times as fast as the smallest.
std::vector<uint8_t> EncodePNG(const ImagePixels& image) { return encode(image, "PNG", 80); }
std::vector<uint8_t> EncodeJPEG(const ImagePixels& image) { return encode(image, "JPEG", 100); }
bool WritePNG(const std::string& path, const ImagePixels& image) { return write(path, encode(image, "PNG")); }
bool WriteJPEG(const std::string& path, const ImagePixels& image) { return write(path, EncodeJPEG(image)); }

// ---- Importer

struct GraphicsImporter {
    ImagePixels image;
    CGrafPtr port = nullptr;
};

/*
 * Turns a TIFF picture into a document in three stages. The directories are searched for a picture
 * in full size, its tags are checked and gathered into an Image, and its rows are then pulled one
 * by one from the strips, turned into pixels, converted in colour and stored upright. The strips
 * may only be read once Describe has returned 0, since it finds their places and refuses the
 * layouts that the row code can't handle. Rows must be asked for from the top, as a plane holds
 * just its current strip.
 */
#include "Source/FileIO/Tiff/TiffReader.h"
#include "Source/FileIO/Photographs.h"

#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/FileIO/Tiff/TiffCodecs.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <optional>

namespace {

// A name without a number is one more than the name before it, so kWidth is 256 and kStripSizes
// 279; a name put in between shifts those that follow.
enum Tag : uint16_t {
    kNewSubfileType = 254,
    kSubfileType,
    kWidth,
    kLength,
    kBits,
    kCompression,
    kPhotometric = 262,
    kFillOrder = 266,
    kStripPlaces = 273,
    kOrientation,
    kSamples = 277,
    kRowsPerStrip,
    kStripSizes,
    kResolution = 282,
    kPlanar = 284,
    kResolutionUnit = 296,
    kPredictor = 317,
    kPalette = 320,
    kTileWidth = 322,
    kMeaningOfChannel = 338,
    kColourProfile = 34675,
};
enum Photometric : uint32_t { kWhiteIsZero, kBlackIsZero, kRgb, kPaletteColours, kCmyk = 5 };
enum Message : int16_t {
    kReading = 27,
    kNoImage = 36,
    kOtherCompression,
    kOtherBits,
    kOtherPlanes,
    kNoTiff,
    kPrivateCompression,
    kDamaged,
    kOtherColours = 211,
    kTiles = 1911,
    kEarlyLzw = 1918,
    kPages = 1925,
};

// Numbers in the byte order of the file. What lies beyond its end is 0.
class File {
public:
    // The size must be known before the first call of Bytes, which cuts its count by it, and the
    // byte order before the version is read. A stream that can't tell its end gives -1, taken as
    // an empty file.
    explicit File(std::istream& stream) : in(stream) {
        in.seekg(0, std::ios::end);
        size = static_cast<uint32_t>(std::clamp<int64_t>(in.tellg(), 0, UINT32_MAX));
        const std::vector<uint8_t> mark = Bytes(0, 2);
        big = mark == std::vector<uint8_t>{'M', 'M'};
        const uint32_t version = big || mark == std::vector<uint8_t>{'I', 'I'} ? Number(2, 2) : 0;
        sound = version == 42;
        large_variant = version == 43;
    }

    // Gives fewer bytes than asked for when the file ends first. The cut also keeps a damaged
    // count from taking more memory than the file is long.
    std::vector<uint8_t> Bytes(uint32_t place, uint32_t count) {
        std::vector<uint8_t> bytes(std::min(count, place < size ? size - place : 0));
        in.clear();
        in.seekg(place);
        in.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        return bytes;
    }
    uint32_t Number(uint32_t place, int width) {
        const std::vector<uint8_t> bytes = Bytes(place, static_cast<uint32_t>(width));
        uint32_t number = 0;
        for (size_t i = 0; i < bytes.size(); ++i)
            number = number << 8 | bytes[big ? i : bytes.size() - 1 - i];
        return number;
    }

    uint32_t size = 0;
    bool sound = false, large_variant = false;

private:
    std::istream& in;
    bool big = false;
};

// A value of the directory: its numbers stand in the entry when they fit, else elsewhere.
struct Entry {
    uint32_t count = 0, place = 0;
    int width = 4;
};

// Holds the entries of one directory at a time. A Find that reads another directory drops them, so
// what is needed of a picture must be read before the next call.
class Directory {
public:
    // The first that describes a picture in full size; asked again, the next.
    bool Find(File& file) {
        for (uint32_t place = next.value_or(file.Number(4, 4)), tried = 0; place && tried < 100; ++tried) {
            const uint32_t count = file.Number(place, 2);
            entries.clear();
            for (uint32_t i = 0; i < count; ++i)
                Read(file, place + 2 + 12 * i);
            // Stored before the test below, so that another call goes on behind the directory
            // found here. Behind the last one it is 0, and a further call returns false instead of
            // starting over.
            next = place = file.Number(place + 2 + 12 * count, 4);
            constexpr uint32_t kReduced = 1, kMask = 4, kFullSize = 1;
            const bool full = Value(file, kSubfileType, kFullSize) == kFullSize;
            if (full && !(Value(file, kNewSubfileType) & (kReduced | kMask))) return true;
        }
        return false;
    }
    std::vector<uint8_t> Data(File& file, Tag tag) const { // of an entry in bytes
        const auto found = entries.find(tag);
        return found == entries.end() ? std::vector<uint8_t>() : file.Bytes(found->second.place, found->second.count);
    }
    uint32_t Count(Tag tag) const { return entries.contains(tag) ? entries.at(tag).count : 0; }
    // The index counts single numbers, so 0 and 1 are the upper and lower part of the first
    // fraction. The default stands in for a missing tag or an index beyond the count, not for a
    // number beyond the end of the file.
    uint32_t Value(File& file, Tag tag, uint32_t otherwise = 0, uint32_t index = 0) const {
        const auto found = entries.find(tag);
        if (found == entries.end() || index >= found->second.count) return otherwise;
        return file.Number(found->second.place + index * static_cast<uint32_t>(found->second.width),
                           found->second.width);
    }

private:
    void Read(File& file, uint32_t place) {
        constexpr int kWidths[] = {1, 1, 1, 2, 4, 4}; // of types; a fraction is two numbers of 4
        const uint32_t type = file.Number(place + 2, 2);
        Entry entry{file.Number(place + 4, 4), place + 8, type < std::size(kWidths) ? kWidths[type] : 4};
        if (type == 5) entry.count = entry.count < UINT32_MAX / 2 ? entry.count * 2 : 0;
        // Two numbers of 2 bytes fill the 4 bytes of the entry; three need 6 and stand elsewhere.
        // The product is taken in 64 bits, as a large count would wrap in 32 and seem to fit.
        if (uint64_t{entry.count} * static_cast<uint64_t>(entry.width) > 4) entry.place = file.Number(place + 8, 4);
        entries.emplace(static_cast<uint16_t>(file.Number(place, 2)), entry);
    }

    std::map<uint16_t, Entry> entries;
    std::optional<uint32_t> next;
};

// What the tags say about the picture, filled in by Describe. strip_rows is 0 until FindStrips has
// run, and StripsInPlane divides by it.
struct Image {
    uint32_t width = 0, height = 0, bits = 1, samples = 1, photometric = 0, planes = 1, predictor = 1;
    uint16_t compression = 1;
    bool lowest_bit_first = false; // in the bytes of the strips
    int orientation = 1;
    uint32_t strip_rows = 0;
    std::vector<uint32_t> places, sizes; // of the strips, those of a plane together
    uint32_t palette[256] = {};

    uint32_t Colours() const { return photometric == kRgb ? 3 : photometric == kCmyk ? 4 : 1; }
    bool HasChannel() const { return samples > Colours(); }
    uint32_t RowSize() const { return (width * bits * (planes > 1 ? 1 : samples) + 7) / 8; }
    // Rounded up, as the last strip may be short: 100 rows in strips of 30 make 129 / 30 = 4, the
    // last with 10 rows.
    uint32_t StripsInPlane() const { return (height + strip_rows - 1) / strip_rows; }
};

// The next three give the message that says why the picture can't be read; 0 when it can.

int16_t DescribeCompression(File& file, const Directory& tags, Image& image) {
    constexpr uint16_t kPrivate = 32865;
    constexpr uint16_t kKnown[] = {TiffCompression::None, TiffCompression::Huffman, TiffCompression::Lzw,
                                   TiffCompression::PackBits, TiffCompression::ThunderScan};
    image.compression = static_cast<uint16_t>(tags.Value(file, kCompression, 1));
    image.lowest_bit_first = tags.Value(file, kFillOrder) == 2;
    if (image.compression == kPrivate) return kPrivateCompression;
    if (std::ranges::find(kKnown, image.compression) == std::end(kKnown)) return kOtherCompression;
    if (image.compression == TiffCompression::Lzw) image.predictor = tags.Value(file, kPredictor, 1);
    return image.predictor > 2 ? kOtherCompression : 0;
}

int16_t DescribeColours(File& file, const Directory& tags, Image& image) {
    image.photometric = tags.Value(file, kPhotometric);
    image.samples = tags.Value(file, kSamples, 1);
    image.bits = tags.Value(file, kBits, 1);
    image.planes = tags.Value(file, kPlanar, 1);
    const bool grey = image.photometric <= kBlackIsZero, palette = image.photometric == kPaletteColours;
    if (image.photometric > kPaletteColours && image.photometric != kCmyk) return kOtherColours;
    if (image.samples < image.Colours() || image.samples > 16) return kOtherColours;
    // 8 bits go with all the accepted colours, 4 with grey and palettes, 6 and 1 with grey only.
    // An extra channel needs 8 bits, because FromBits steps through smaller samples as if each
    // pixel had just one.
    const bool known =
        image.bits == 8 || (image.bits == 4 && (grey || palette)) || (grey && (image.bits == 6 || image.bits == 1));
    if (!known || (image.HasChannel() && image.bits != 8)) return kOtherBits;
    if (image.planes == 2 && image.samples == 1) image.planes = 1;
    // ReadRow takes three planes for red, green and blue, so planes apart are accepted for these
    // alone, without an extra channel.
    const bool apart = image.planes == 2 && image.photometric == kRgb && image.samples == 3;
    return image.planes == 1 || apart ? 0 : kOtherPlanes;
}

// There the code that begins a strip has its lowest bit first.
bool HasEarlyLzw(File& file, const Image& image) {
    // A usual strip starts with the clear code 256 in 9 bits, highest bit first, which makes its
    // first byte 0x80. With the lowest bit first the same code gives 0x00 and then a second byte
    // whose lowest bit is set.
    if (image.compression != TiffCompression::Lzw || image.lowest_bit_first) return false;
    const std::vector<uint8_t> start = file.Bytes(image.places[0], 2);
    return start.size() == 2 && start[0] == 0 && start[1] & 1;
}

void FindStrips(File& file, const Directory& tags, Image& image) {
    // A count of 0 or one beyond the height is brought into the range from 1 to the height, which
    // must not be 0 itself.
    image.strip_rows = std::clamp(tags.Value(file, kRowsPerStrip, image.height), 1u, image.height);
    const uint32_t strips = image.StripsInPlane() * (image.planes > 1 ? image.samples : 1);
    // With fewer places than strips the list ends early, and Plane then reports the rows of the
    // others as damaged.
    for (uint32_t i = 0; i < std::min(strips, tags.Count(kStripPlaces)); ++i) {
        image.places.push_back(tags.Value(file, kStripPlaces, 0, i));
        image.sizes.push_back(tags.Value(file, kStripSizes, file.size, i));
    }
}

void ReadPalette(File& file, const Directory& tags, Image& image) {
    // The file keeps all the reds, then the greens, then the blues, in 16 bits of which the upper
    // 8 are used. With 4 bits there are 16 colours, so the green of colour 1 is number 16 + 1 =
    // 17.
    const uint32_t colours = 1u << image.bits;
    for (uint32_t i = 0; i < colours; ++i)
        for (uint32_t channel = 0; channel < 3; ++channel)
            image.palette[i] = image.palette[i] << 8 | tags.Value(file, kPalette, 0, channel * colours + i) >> 8;
}

// The order of the steps matters: FindStrips needs a height above 0 and the number of planes
// settled, and HasEarlyLzw looks at the first strip, so there must be one.
int16_t Describe(File& file, const Directory& tags, Image& image) {
    image.width = tags.Value(file, kWidth);
    image.height = tags.Value(file, kLength);
    image.orientation = static_cast<int>(std::min(tags.Value(file, kOrientation, 1), 9u));
    if (!image.width || !image.height) return kNoImage;
    if (image.width > kLargestSide || image.height > kLargestSide) return kTooLargeFileMessage;
    if (tags.Count(kTileWidth)) return kTiles;
    if (const int16_t problem = DescribeCompression(file, tags, image)) return problem;
    if (const int16_t problem = DescribeColours(file, tags, image)) return problem;
    FindStrips(file, tags, image);
    if (image.places.empty()) return kDamaged;
    if (HasEarlyLzw(file, image)) return kEarlyLzw;
    if (image.photometric == kPaletteColours) ReadPalette(file, tags, image);
    return 0;
}

// --- Rows

uint8_t Mirrored(uint8_t byte) {
    int mirrored = 0;
    for (int bit = 0; bit < 8; ++bit)
        mirrored = mirrored << 1 | (byte >> bit & 1);
    return static_cast<uint8_t>(mirrored);
}

// The bytes of one plane, strip after strip.
class Plane {
public:
    Plane(File& file, const Image& image, uint32_t number) : file(file), image(image), number(number) {}

    // Rows that the file lacks are white.
    std::span<const uint8_t> Next(bool& damaged) {
        // Each call moves on by one row, and the bytes it gives last until the next call. damaged
        // is set but never cleared, so one flag can serve all planes and rows.
        const size_t size = image.RowSize();
        if (row % image.strip_rows == 0) Load();
        const size_t at = row++ % image.strip_rows * size;
        if (at + size <= strip.size()) return {strip.data() + at, size};
        damaged = true;
        missing.assign(size, image.photometric == kWhiteIsZero ? 0 : 255);
        return missing;
    }

private:
    void Load() {
        // The strips of plane 0 come first, then those of plane 1. With 4 strips of 30 rows in a
        // plane, row 60 of plane 1 is in strip 1 * 4 + 2 = 6.
        const size_t index = size_t{number} * image.StripsInPlane() + row / image.strip_rows;
        strip.clear();
        if (index >= image.places.size()) return;
        const size_t rows = std::min(image.strip_rows, image.height - row), size = image.RowSize();
        std::vector<uint8_t> packed = file.Bytes(image.places[index], image.sizes[index]);
        if (image.lowest_bit_first) std::ranges::transform(packed, packed.begin(), Mirrored);
        strip = unpack_strip(image.compression, packed, rows, size, static_cast<int>(image.width));
        if (image.predictor != 2) return;
        const size_t step = image.planes > 1 ? 1 : image.samples;
        // Samples are stored as the difference from the same sample of the pixel to the left,
        // which is already summed when going forward. With a step of 3, the bytes 10 20 30 1 2 3
        // become 10 20 30 11 22 33. Sums wrap at 256, and the first pixel of a row stays as it is.
        for (size_t i = 0; i < strip.size(); ++i)
            if (i % size >= step) strip[i] = static_cast<uint8_t>(strip[i] + strip[i - step]);
    }

    File& file;
    const Image& image;
    const uint32_t number;
    uint32_t row = 0;
    std::vector<uint8_t> strip, missing;
};

uint32_t Grey(uint32_t value) { return value * 0x010101; }

// A pixel of pictures with one sample for their colour, of any number of bits.
uint32_t FromBits(const Image& image, std::span<const uint8_t> row, uint32_t x) {
    uint32_t value = image.bits == 8 ? row[x * image.samples] : 0;
    // Smaller samples are gathered from the highest bit down: pixel 3 of 4 bits is bits 12 to 15,
    // the lower half of byte 1.
    for (uint32_t bit = x * image.bits; image.bits < 8 && bit < (x + 1) * image.bits; ++bit)
        value = value << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
    if (image.photometric == kPaletteColours) return image.palette[value];
    const uint32_t most = (1u << image.bits) - 1;
    if (image.photometric == kWhiteIsZero) value = most - value;
    // A 4-bit 8 becomes 8 * 256 / 16 = 128. By this rule a 1-bit 1 would also give only 128, so it
    // is multiplied by 255 instead.
    return Grey(image.bits == 1 ? value * 255 : value * 256 / (most + 1));
}

// Moves every plane on by one row, so it must be called once for each row, in order.
void ReadRow(const Image& image, std::vector<Plane>& planes, std::vector<uint32_t>& pixels, std::vector<uint8_t>& extra,
             bool& damaged) {
    std::vector<std::span<const uint8_t>> rows;
    for (Plane& plane : planes)
        rows.push_back(plane.Next(damaged));
    for (uint32_t x = 0; x < image.width; ++x) {
        const uint8_t* s = rows[0].data() + size_t{x} * image.samples;
        if (rows.size() == 3)
            pixels[x] = static_cast<uint32_t>(rows[0][x] << 16 | rows[1][x] << 8 | rows[2][x]);
        else if (image.photometric == kRgb)
            pixels[x] = static_cast<uint32_t>(s[0] << 16 | s[1] << 8 | s[2]);
        else if (image.photometric == kCmyk)
            pixels[x] = GetBig<uint32_t>(s);
        else
            pixels[x] = FromBits(image, rows[0], x);
        if (image.HasChannel()) extra[x] = s[image.Colours()];
    }
}

// False when the user has stopped it.
bool ReadPixels(File& file, const Directory& tags, const Image& image, canvas& doc, user_mask* channel, bool placing,
                bool& damaged) {
    std::vector<Plane> planes;
    for (uint32_t i = 0; i < (image.planes > 1 ? image.samples : 1); ++i)
        planes.emplace_back(file, image, i);
    std::vector<uint32_t> pixels(image.width);
    std::vector<uint8_t> extra(image.width);
    std::optional<StandardInks> inks;
    if (image.photometric == kCmyk) inks.emplace();
    const ImportedColours colours(tags.Data(file, kColourProfile), inks ? CMMSpace::cmyk : CMMSpace::rgb);
    const bool has_colours = image.photometric != kWhiteIsZero && image.photometric != kBlackIsZero;
    const int width = static_cast<int>(image.width), height = static_cast<int>(image.height);
    UprightRows<uint32_t> upright(
        image.orientation, width, height, [&](int row, int column, std::span<const uint32_t> piece) {
            doc.color_plane->pb_put(row, column, static_cast<int>(piece.size()), piece.data());
        });
    UprightRows<uint8_t> upright_mask(
        image.orientation, width, height, [&](int row, int column, std::span<const uint8_t> piece) {
            channel->pixels->pb_put_mask_packed(row, column, static_cast<int>(piece.size()), piece.data());
        });
    const ProgressScope progress(kReading);
    for (int row = 0; row < height; ++row) {
        ReadRow(image, planes, pixels, extra, damaged);
        const bool converted = has_colours && colours.Convert(pixels);
        // The standard inks serve when the profile gives no conversion. Ink fills all 32 bits of a
        // pixel, so the top byte can only be set after this step.
        if (inks && !converted) inks->ToColours(pixels);
        for (uint32_t& pixel : pixels)
            pixel = (pixel & 0xFFFFFF) | (placing ? 0 : 0xFF000000);
        upright.Add(pixels);
        if (channel) upright_mask.Add(extra);
        if (wk_fraction(double(row) / height, true)) return false;
    }
    return true;
}

void ReadResolution(File& file, const Directory& tags, canvas& doc) {
    constexpr uint32_t kCentimetres = 3;
    constexpr float kCentimetresInInch = 2.54f, kUsual = 72;
    const bool metric = tags.Value(file, kResolutionUnit, 2) == kCentimetres;
    const uint32_t divisor = tags.Value(file, kResolution, 0, 1);
    const auto resolution =
        static_cast<float>(divisor ? tags.Value(file, kResolution) / static_cast<double>(divisor) : 0);
    // 118 to the centimetre are 118 * 2.54, or about 300 to the inch. A missing tag, a divisor of
    // 0 or a value below 1 gives 72.
    doc.resolution = resolution < 1 ? kUsual : resolution * (metric ? kCentimetresInInch : 1);
    doc.units[3] = metric ? 2 : 1;
}

} // namespace

// Looks at the tags only, so it can give a size for pictures that open_TIFF refuses. Longer sides
// are given as 32767, and both numbers are left alone when it returns false.
bool read_TIFF_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    File file(in);
    Directory tags;
    if (!file.sound || !tags.Find(file)) return false;
    rows = static_cast<int16_t>(std::min<uint32_t>(tags.Value(file, kLength), INT16_MAX));
    columns = static_cast<int16_t>(std::min<uint32_t>(tags.Value(file, kWidth), INT16_MAX));
    if (is_on_its_side(static_cast<int>(tags.Value(file, kOrientation, 1)))) std::swap(rows, columns);
    return true;
}

// Shows no alert: a file that can't be read counts as one without a channel. Find must come before
// Describe, which reads the directory it found.
bool TIFF_has_channel(std::istream& in) {
    File file(in);
    Directory tags;
    Image image;
    return file.sound && tags.Find(file) && !Describe(file, tags, image) && image.HasChannel();
}

// Returns null after an alert or when the user stops. A damaged picture is still returned, with
// its missing rows filled in.
canvas* open_TIFF(std::istream& in, const read_request& wishes) {
    File file(in);
    Directory tags;
    Image image;
    const int16_t problem = file.large_variant ? kLargeVariantMessage
                            : !file.sound      ? int16_t{kNoTiff}
                            : !tags.Find(file) ? int16_t{kNoImage}
                                               : Describe(file, tags, image);
    if (problem) return stop_alert(problem), nullptr;
    constexpr int16_t kOnlyFirstChannel = 584;
    if (image.samples > image.Colours() + 1) caution_alrt(kOnlyFirstChannel);
    set_wait_cursor();
    const auto [tall, wide] =
        is_on_its_side(image.orientation) ? std::pair(image.width, image.height) : std::pair(image.height, image.width);
    canvas* doc = make_picture(static_cast<int16_t>(tall), static_cast<int16_t>(wide), &wishes.file,
                               wishes.placing ? 0 : kUnselectedBits, true);
    if (!doc) return stop_alert(kNoMemoryMessage), nullptr;
    user_mask* channel = image.HasChannel() ? new_user_mask(doc, doc, nullptr) : nullptr;
    if (channel) channel->is_transparency = tags.Value(file, kMeaningOfChannel) != 0;

    bool damaged = false;
    if (!ReadPixels(file, tags, image, *doc, channel, wishes.placing, damaged)) return dispose_picture(doc), nullptr;
    // Must come before the Find below, which replaces the entries of this picture.
    ReadResolution(file, tags, *doc);
    if (damaged) {
        read_in_part = true;
        stop_alert(kDamaged);
    } else if (tags.Find(file) && tags.Count(kWidth)) {
        // A further picture in full size is reported but not opened; when placing, only the flag
        // is set.
        read_in_part = true;
        if (!wishes.placing) note_alert(kPages);
    }
    return doc;
}

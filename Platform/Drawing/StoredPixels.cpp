/*
 * Reads a stored image in two steps: readHead takes the layout and colours, then readRows reads,
 * unpacks and converts the pixels by that layout. One-bit images keep their bytes, and other kinds
 * become 32-bit words. The finished map points into vectors of the same object, so it is usable
 * only while that object lives.
 */
#include "Platform/Drawing/StoredPixels.h"

#include "Platform/Drawing/PackBits.h"
#include "Platform/Drawing/PortDrawing.h"

namespace {

// Checked before buffers are sized; 10,000 by 10,000 pixels still pass.
constexpr size_t kMostPixels = 100'000'000;
constexpr int kShortestPackedRow = 8;

} // namespace

bool StoredPixels::readHead(BigReader& in, bool direct) {
    int flags = in.UShort();
    rowBytes_ = flags & 0x3FFF;
    map_.bounds = in.GetRect();
    // A plain one-bit image ends its head here and relies on the members' initial values for kind
    // and depth, so each image needs a new object.
    if (!direct && !(flags & 0x8000)) return in.Good();

    in.Skip(2);
    packType_ = in.Short();
    in.Skip(4 + 8 + 2);
    depth_ = in.Short();
    planes_ = in.Short();
    in.Skip(2 + 12);
    if (direct) {
        kind_ = depth_ == 16 ? Kind::words16 : Kind::words32;
        return in.Good() && (depth_ == 16 || depth_ == 32);
    }
    kind_ = Kind::indexed;
    in.Skip(4);
    bool inOrder = in.UShort() & 0x8000;
    int last = in.Short();
    // Pixels have at most 8 bits, so 256 entries let convertRow look up colours without a check.
    // Entries that the table leaves out stay 0.
    colors_.resize(256);
    for (int i = 0; i <= last && in.Good(); ++i) {
        size_t value = in.UShort();
        RGBColor color{in.UShort(), in.UShort(), in.UShort()};
        // With this flag the position in the table counts, not the stored value.
        if (inOrder) value = i;
        if (value >= colors_.size()) return false;
        colors_[value] = WordOf(color);
    }
    return in.Good() && (depth_ == 1 || depth_ == 2 || depth_ == 4 || depth_ == 8);
}

bool StoredPixels::readRows(BigReader& in, bool mayBePacked) {
    int width = RectWidthOf(map_.bounds), height = RectHeightOf(map_.bounds);
    // The row must hold width * depth_ bits, or convertRow would read past its end: 10 pixels of 4
    // bits need 5 bytes. Asking for at least one byte per row rejects cut-off data before memory
    // is taken.
    if (width <= 0 || height <= 0 || static_cast<size_t>(width) * height > kMostPixels ||
        rowBytes_ * 8 < width * depth_ || in.Left() < static_cast<size_t>(height))
        return false;
    packed_ = mayBePacked && rowBytes_ >= kShortestPackedRow && packType_ != 1;
    size_t length = rowBytes_;
    // Rows of 32-bit pixels are stored in other forms here: three bytes per pixel without packing,
    // or one packed run of bytes per colour plane. The unpacked length follows the form, so 100
    // pixels in three planes take 300 bytes.
    if (packed_ && kind_ == Kind::words32) {
        kind_ = packType_ == 2 ? Kind::triples : planes_ == 4 ? Kind::planes4 : Kind::planes3;
        length = width * (kind_ == Kind::planes4 ? 4 : 3);
        packed_ = kind_ != Kind::triples;
    }
    if (kind_ == Kind::bits) {
        bits_.resize(length * height);
        for (int y = 0; y < height; ++y)
            if (!readRow(in, std::span(bits_).subspan(y * length, length))) return false;
        map_.pixelSize = 1;
        map_.rowBytes = rowBytes_;
        map_.baseAddr = reinterpret_cast<Ptr>(bits_.data());
        return true;
    }
    std::vector<uint8_t> row(length);
    words_.resize(static_cast<size_t>(width) * height);
    for (int y = 0; y < height; ++y) {
        if (!readRow(in, row)) return false;
        convertRow(row, &words_[static_cast<size_t>(y) * width]);
    }
    map_.rowBytes = width * 4;
    map_.baseAddr = reinterpret_cast<Ptr>(words_.data());
    return true;
}

bool StoredPixels::readRow(BigReader& in, std::span<uint8_t> row) const {
    // A packed row begins with its own packed size, in two bytes if rowBytes_ is above 250 and
    // otherwise in one. The choice depends on the head's row size, not on the unpacked length.
    size_t size = !packed_ ? row.size() : rowBytes_ > 250 ? in.UShort() : in.Byte();
    std::span<const uint8_t> data = in.Bytes(size);
    if (!in.Good()) return false;
    if (packed_) return UnpackBytes(data, row, kind_ == Kind::words16 ? 2 : 1);
    std::copy(data.begin(), data.end(), row.begin());
    return true;
}

void StoredPixels::convertRow(const std::vector<uint8_t>& row, uint32_t* to) const {
    int width = RectWidthOf(map_.bounds);
    auto word = [](uint32_t red, uint32_t green, uint32_t blue) { return red << 16 | green << 8 | blue; };
    for (int x = 0; x < width; ++x)
        switch (kind_) {
        case Kind::bits:
            break;
        case Kind::indexed: {
            int bit = x * depth_;
            // The leftmost pixel is in the highest bits. At depth 2, pixel 5 starts at bit 10, so
            // it is byte 1 shifted right by 4 and masked with 3.
            to[x] = colors_[row[bit >> 3] >> (8 - depth_ - (bit & 7)) & ((1 << depth_) - 1)];
            break;
        }
        case Kind::words16: {
            uint32_t c = GetBig<uint16_t>(&row[2 * x]);
            // Repeating the top bits at the bottom spreads 0 to 31 over 0 to 255: 16 becomes 132,
            // and 31 becomes 255.
            auto wide = [](uint32_t five) { return five << 3 | five >> 2; };
            to[x] = word(wide(c >> 10 & 31), wide(c >> 5 & 31), wide(c & 31));
            break;
        }
        case Kind::words32:
            to[x] = GetBig<uint32_t>(&row[4 * x]);
            break;
        case Kind::triples:
            to[x] = word(row[3 * x], row[3 * x + 1], row[3 * x + 2]);
            break;
        case Kind::planes3:
            // The row holds all red bytes, then all green, then all blue.
            to[x] = word(row[x], row[width + x], row[2 * width + x]);
            break;
        case Kind::planes4:
            to[x] = uint32_t{row[x]} << 24 | word(row[width + x], row[2 * width + x], row[3 * width + x]);
            break;
        }
}

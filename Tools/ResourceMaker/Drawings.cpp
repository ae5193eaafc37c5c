// Cursors and icons, drawn in the source with one sign for each pixel.
#include "Tools/ResourceMaker/Records.h"

#include <algorithm>

namespace {

// The width and the height of a cursor, and with one byte for each pixel also the length of a row
// in its colour form.
constexpr size_t kCursorSize = 16;
// The bytes that PutPixelMap writes: 22 in its first chain and 28 in its second. MakeCursor
// reckons its offsets with it, so the two change together.
constexpr int kPixelMapSize = 50;

struct Colour {
    char sign;
    uint32_t rgb;
};

// Weighs red, green and blue by 30, 59 and 11 parts of a hundred and compares the mean with 128.
// 0xD03020 gives 6240 + 2832 + 352 = 9424, which is below 12800 and so dark.
bool IsLight(uint32_t rgb) { return 30 * (rgb >> 16) + 59 * (rgb >> 8 & 255) + 11 * (rgb & 255) >= 100 * 128; }

class Drawing {
public:
    explicit Drawing(const Element& e) : rows_(Words(e.rawText)) {
        // White, then the source's own colours, then black: the program tints the first that is not white.
        colours_.push_back({'o', 0xFFFFFF});
        for (const std::string& word : Words(e.Attribute("colours"))) {
            // Nine letters are the sign, "=#" and six digits, so a shorter form of a colour is a
            // Fault.
            if (word.size() != 9 || word[1] != '=' || word[2] != '#') throw Fault(e, "a colour is written a=#D03020");
            colours_.push_back({word[0], static_cast<uint32_t>(ParseNumber(e, "0x" + word.substr(3), 0, 0xFFFFFF))});
        }
        colours_.push_back({'#', 0});
        // Without rows the loop does not run, so rows_[0] is not touched. MakeCursor and MakeIcon
        // refuse such a drawing by its size.
        for (const std::string& row : rows_) {
            if (row.size() != rows_[0].size()) throw Fault(e, "the rows are not equally long");
            for (const char sign : row)
                if (sign != '.' && sign != 'x' && !Find(sign))
                    throw Fault(e, std::string("no colour for the sign ") + sign);
        }
    }

    size_t Width() const { return rows_.empty() ? 0 : rows_[0].size(); }
    size_t Height() const { return rows_.size(); }
    Rect Bounds() const { return RectOf(0, 0, static_cast<int>(Width()), static_cast<int>(Height())); }
    // Rows of bits fill whole words of 16: a width of 16 takes 2 bytes, one of 17 takes 4.
    int BitRowSize() const { return static_cast<int>((Width() + 15) / 16 * 2); }

    // A bit for each pixel: what is dark, with the signs that invert, and what is not clear.
    std::vector<uint8_t> Ink() const {
        // An 'x' is set here but not in Mask, unless the source gives it a colour; ink outside the
        // mask is what inverts.
        return Bits([&](char sign) { return sign == 'x' || (Find(sign) && !IsLight(Find(sign)->rgb)); });
    }
    std::vector<uint8_t> Mask() const {
        return Bits([&](char sign) { return Find(sign) != nullptr; });
    }

    // The colour form: a byte for each pixel, its description, its colours.
    void PutPixelMap(BigWriter& out, int colourTable) const {
        // The top bit tells a pixel map from a plain bitmap. The rest is the length of a row,
        // which equals the width at a byte for each pixel.
        out.Int(0).Short(0x8000 | static_cast<int>(Width())).PutRect(Bounds()).Short(0).Short(0).Int(0);
        out.Int(72 << 16)
            .Int(72 << 16)
            .Short(0)
            .Short(8)
            .Short(1)
            .Short(8)
            .Int(0)
            .Int(static_cast<uint32_t>(colourTable))
            .Int(0);
    }
    // A pixel is the place of its colour in colours_, the order in which PutColours writes them.
    // Signs without a colour become 0, white, and the mask keeps them from showing.
    void PutPixels(BigWriter& out) const {
        for (const std::string& row : rows_)
            for (const char sign : row)
                out.Byte(static_cast<uint8_t>(Find(sign) ? Find(sign) - colours_.data() : 0));
    }
    void PutColours(BigWriter& out) const {
        // The table states its last index, not its length: white and black alone give 1.
        out.Int(0).Short(0).Short(static_cast<int>(colours_.size()) - 1);
        for (size_t i = 0; i < colours_.size(); ++i) {
            out.Short(static_cast<int>(i));
            // Times 257 repeats the byte, so 0xD0 becomes 0xD0D0 and 255 becomes 65535, the full
            // 16 bits.
            for (const int shift : {16, 8, 0})
                out.Short(static_cast<int>(colours_[i].rgb >> shift & 255) * 257);
        }
    }

private:
    const Colour* Find(char sign) const {
        // The first match counts, so a source can give '#' another colour, since black comes last,
        // but not 'o'.
        const auto found = std::ranges::find(colours_, sign, &Colour::sign);
        return found == colours_.end() ? nullptr : &*found;
    }

    template <typename IsSet>
    std::vector<uint8_t> Bits(IsSet isSet) const {
        std::vector<uint8_t> bits;
        for (const std::string& row : rows_) {
            const size_t start = bits.size();
            bits.resize(start + static_cast<size_t>(BitRowSize()));
            // The leftmost pixel is the highest bit: x = 10 sets 0x20 in the second byte of its
            // row.
            for (size_t x = 0; x < row.size(); ++x)
                if (isSet(row[x])) bits[start + x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        }
        return bits;
    }

    std::vector<std::string> rows_;
    std::vector<Colour> colours_;
};

} // namespace

void MakeCursor(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "hot", "colours"});
    const Drawing drawing(e);
    if (drawing.Width() != kCursorSize || drawing.Height() != kCursorSize)
        throw Fault(e, "a cursor has 16 rows of 16 signs");
    const std::vector<int> hot = e.Numbers("hot", 2);
    if (std::ranges::any_of(hot, [](int place) { return place < 0 || place > 15; }))
        throw Fault(e, "the hot spot lies outside the cursor");
    BigWriter cursor;
    // The point is stored with its vertical part first, hence the exchange.
    cursor.Bytes(drawing.Ink()).Bytes(drawing.Mask()).Short(hot[1]).Short(hot[0]);
    const std::vector<uint8_t> plain = cursor.Data();
    Add(output, e, 'CURS', cursor);
    if (!e.Has("colours")) return;

    // The head is 20 bytes, the 68 of the plain cursor and 8 more. So the pixels begin at 146 and
    // the colours at 402.
    constexpr int kHeadSize = 96, kPixels = kHeadSize + kPixelMapSize, kTable = kPixels + kCursorSize * kCursorSize;
    BigWriter colour;
    colour.Short(0x8001).Int(kHeadSize).Int(kPixels).Int(0).Short(0).Int(0).Bytes(plain).Int(0).Int(0);
    drawing.PutPixelMap(colour, kTable);
    drawing.PutPixels(colour);
    drawing.PutColours(colour);
    Add(output, e, 'crsr', colour);
}

void MakeIcon(const Element& e, Output& output) {
    e.Allow({"id", "name", "use", "colours"});
    const Drawing drawing(e);
    if (drawing.Width() == 0 || drawing.Width() > 64 || drawing.Height() > 64)
        throw Fault(e, "an icon has up to 64 rows of up to 64 signs");
    BigWriter icon;
    drawing.PutPixelMap(icon, 0);
    for (int form = 0; form < 2; ++form)
        icon.Int(0).Short(drawing.BitRowSize()).PutRect(drawing.Bounds());
    // Here the colours precede the pixels, the reverse of the colour cursor.
    icon.Int(0).Bytes(drawing.Mask()).Bytes(drawing.Ink());
    drawing.PutColours(icon);
    drawing.PutPixels(icon);
    Add(output, e, 'cicn', icon);
    // An 'ICON' has one fixed size, 32 rows of 4 bytes, so other sizes get the colour form alone.
    if (drawing.Width() != 32 || drawing.Height() != 32) return;
    BigWriter plain;
    plain.Bytes(drawing.Ink());
    Add(output, e, 'ICON', plain);
}

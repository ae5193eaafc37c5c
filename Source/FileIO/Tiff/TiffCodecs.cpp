/*
 * Turns the packed bytes of one strip of a TIFF picture back into rows. unpack_strip picks the
 * method by the compression number, and each method reads from front to back and returns a new
 * vector. LZW and PackBits know only how many bytes are wanted and may stop within a row, while
 * ThunderScan and fax count pixels and return whole rows. Data that ends early is not reported:
 * the result is then shorter than rows times row_size, and its length is the only sign.
 */
#include "Source/FileIO/Tiff/TiffCodecs.h"

#include <algorithm>
#include <map>
#include <string_view>

namespace {

using Packed = std::span<const uint8_t>;

// --- LZW, from the highest bit down

// Strings are kept as places in what has been unpacked already.
std::vector<uint8_t> UnpackLzw(Packed packed, size_t size) {
    // Two codes of 12 bits take three bytes and each stands for fewer than 4096 bytes, so a packed
    // byte yields at most about 2730. This keeps a large size with little data behind it from
    // reserving memory for nothing.
    constexpr size_t kClear = 256, kEnd = 257, kFirst = 258, kMost = 4096, kMostGrowth = 2 * kMost / 3;
    struct String {
        size_t place, length;
    };
    std::vector<uint8_t> out;
    out.reserve(std::min(size, kMostGrowth * packed.size()));
    std::vector<String> strings;
    strings.reserve(kMost);
    String last{};
    size_t bits = 0, at = 0;
    uint32_t window = 0;
    // Before each code, next is the size that the table will have once this code is handled. With
    // 253 strings and a string before, it is 512, so this code is already read with 10 bits.
    while (out.size() < size) {
        // Codes grow one entry before they must.
        const size_t next = kFirst + strings.size() + (last.length ? 1 : 0);
        const size_t width = next < 512 ? 9 : next < 1024 ? 10 : next < 2048 ? 11 : 12;
        while (bits < width) {
            if (at == packed.size()) return out;
            window = window << 8 | packed[at++];
            bits += 8;
        }
        // The bits not yet used stay at the low end of window. Older ones above them are masked
        // away here and need no clearing.
        const size_t code = window >> (bits -= width) & ((1u << width) - 1);
        if (code == kEnd) return out;
        if (code == kClear) {
            strings.clear();
            // An empty last keeps the first code after a clear from adding a string, as none came
            // before it to be extended.
            last = {};
            continue;
        }
        // The string before, with the first byte of this one, is new. This one may be that very string.
        if (last.length && kFirst + strings.size() < kMost) strings.push_back({last.place, last.length + 1});
        const size_t place = out.size();
        if (code < kClear) {
            out.push_back(static_cast<uint8_t>(code));
        } else {
            // A code beyond the table makes no sense, so what was unpacked before it is returned.
            // This also catches a string code right after a clear, when the table is empty.
            if (code - kFirst >= strings.size()) return out;
            const String& known = strings[code - kFirst];
            // This must go forward byte by byte, because the newest string ends with a byte that
            // is only written here. The codes 97 and 258 show it: string 258 is place 0 with
            // length 2, its second byte is the copy of the first just made, and out holds 97 three
            // times.
            for (size_t i = 0; i < known.length; ++i)
                out.push_back(out[known.place + i]);
        }
        last = {place, out.size() - place};
    }
    out.resize(size);
    return out;
}

// --- Runs of bytes

std::vector<uint8_t> UnpackBits(Packed packed, size_t size) {
    constexpr size_t kMostGrowth = 64; // 128 bytes from two
    std::vector<uint8_t> out;
    out.reserve(std::min(size, kMostGrowth * packed.size()));
    // A count of 2 is followed by three bytes to copy, and a count of -3 by one byte to repeat
    // four times. The count -128 does nothing, and the byte after it is the next count.
    for (size_t at = 0; at < packed.size() && out.size() < size;) {
        const int count = static_cast<int8_t>(packed[at++]);
        if (count >= 0) {
            // Data that ends within a copied run gives what is left of it.
            const size_t length = std::min<size_t>(static_cast<size_t>(count) + 1, packed.size() - at);
            out.insert(out.end(), packed.begin() + static_cast<ptrdiff_t>(at),
                       packed.begin() + static_cast<ptrdiff_t>(at + length));
            at += length;
        } else if (count != -128 && at < packed.size()) {
            out.insert(out.end(), static_cast<size_t>(1 - count), packed[at++]);
        }
    }
    // The last run may go beyond size and is cut here. A result that is too short is not filled
    // up.
    out.resize(std::min(out.size(), size));
    return out;
}

// --- Differences of four-bit greys

std::vector<uint8_t> UnpackThunderScan(Packed packed, size_t rows, size_t row_size, int width) {
    // Each place in these tables is a code and its value the step from the grey before; kSkip
    // stands for no pixel at all.
    constexpr int kSkip = 99, kTwoBits[] = {0, 1, kSkip, -1}, kThreeBits[] = {0, 1, 2, 3, kSkip, -3, -2, -1};
    std::vector<uint8_t> out;
    size_t at = 0;
    for (size_t y = 0; y < rows; ++y) {
        // The row must have room for width pixels at two to the byte, the left one in the high
        // half. It has to start as zeros since emit only sets bits.
        std::vector<uint8_t> row(row_size);
        int x = 0, value = 0;
        const auto emit = [&] {
            if (x >= width) return;
            row[static_cast<size_t>(x / 2)] |= static_cast<uint8_t>((value & 15) << (x % 2 ? 0 : 4));
            ++x;
        };
        const auto change = [&](int by) {
            if (by == kSkip) return;
            value += by;
            emit();
        };
        // Pixels beyond width are dropped, and the next row begins with a new byte and from grey
        // 0. If the data ends here, the unfinished row is left out.
        while (x < width) {
            if (at == packed.size()) return out;
            const int code = packed[at++];
            switch (code >> 6) {
            case 0:
                for (int i = code & 63; i > 0; --i)
                    emit();
                break;
            // Three steps, the highest bits first. From grey 0, the byte 0x5B holds 1, kSkip and
            // -1, and gives the two pixels 1 and 0.
            case 1:
                for (const int shift : {4, 2, 0})
                    change(kTwoBits[code >> shift & 3]);
                break;
            case 2:
                for (const int shift : {3, 0})
                    change(kThreeBits[code >> shift & 7]);
                break;
            default:
                value = code & 15;
                emit();
            }
        }
        out.insert(out.end(), row.begin(), row.end());
    }
    return out;
}

// --- Fax: the lengths of white and black runs in turn

// Codes for runs of 0 to 63 pixels, then for 64, 128 and so on.
constexpr std::string_view kWhite =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 101010 101011 "
    "0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 00000010 00000011 "
    "00011010 "
    "00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 00101001 00101010 00101011 00101100 "
    "00101101 00000100 00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 01011000 "
    "01011001 01011010 01011011 01001010 01001011 00110010 00110011 00110100 "
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 011010010 "
    "011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011 ";
// The place of a code gives its run, so none may be added, dropped or moved. The space at the end
// matters too: ReadCodes stores a code when it meets one.
constexpr std::string_view kBlack =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 000011000 "
    "0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 00000010111 "
    "00000011000 000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 000001101010 "
    "000001101011 000011010010 000011010011 000011010100 000011010101 000011010110 000011010111 000001101100 "
    "000001101101 000011011010 000011011011 000001010100 000001010101 000001010110 000001010111 000001100100 "
    "000001100101 000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 000000101000 "
    "000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 "
    "0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 0000001110100 "
    "0000001110101 0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 "
    "0000001011011 0000001100100 0000001100101 ";
constexpr std::string_view kLong = // from 1792 on, of either colour
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 000000010111 "
    "000000011100 000000011101 000000011110 000000011111 ";

// By their bits behind a leading one.
using RunCodes = std::map<uint32_t, int>;

// The leading one keeps zeros in front significant: "11" becomes 7 and "011" becomes 11. Index 64
// stands for a run of 64 and index 65 for 128; the 91 codes before kLong make its first 1792.
RunCodes ReadCodes(std::string_view text) {
    RunCodes codes;
    int index = 0;
    uint32_t code = 1;
    for (const std::string_view part : {text, kLong})
        for (const char bit : part) {
            if (bit != ' ') {
                code = code << 1 | (bit == '1');
                continue;
            }
            codes[code] = index < 64 ? index : (index - 63) * 64;
            ++index;
            code = 1;
        }
    return codes;
}

// Keeps the place in the bits from one row to the next, so rows can only be read in order.
class FaxRows {
public:
    explicit FaxRows(Packed packed) : packed(packed) {}

    // White pixels are 0. False when the data has ended or makes no sense.
    bool Read(std::span<uint8_t> row, int width) {
        // Each row begins at a whole byte: after bit 13 the next one starts at bit 16.
        at = (at + 7) / 8 * 8;
        bool black = false;
        // A row begins with white, so one that starts black has a white run of 0 first. With a
        // width of 8, the byte 0x83 is white 3 (1000) and black 5 (0011), which gives 0x1F. The
        // row must come in as zeros, as white only moves x.
        for (int x = 0; x < width; black = !black) {
            const int run = Run(black);
            if (run < 0) return false;
            const int end = std::min(x + run, width);
            for (; x < end; ++x)
                if (black) row[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>(128 >> x % 8);
        }
        return true;
    }

private:
    int Run(bool black) {
        static const RunCodes codes[] = {ReadCodes(kWhite), ReadCodes(kBlack)};
        constexpr uint32_t kLineEnd = 0x1001, kTooLong = 1 << 14; // eleven zeros and a one
        int whole = 0;
        for (uint32_t code = 1; at < packed.size() * 8;) {
            code = code << 1 | (packed[at / 8] >> (7 - at % 8) & 1);
            ++at;
            // A line end may stand before a run and is passed over, without changing the colour or
            // the sum so far.
            if (code == kLineEnd) {
                code = 1;
                continue;
            }
            // The longest code has 13 bits, so 14 without a match can no longer become one.
            if (code >= kTooLong) return -1;
            const auto found = codes[black].find(code);
            if (found == codes[black].end()) continue;
            // Runs from 64 on are followed by more codes of the same colour, until one below 64
            // ends the sum. White 130 is 10010 for 128 and then 0111 for 2.
            whole += found->second;
            if (found->second < 64) return whole;
            code = 1;
        }
        return -1;
    }

    Packed packed;
    size_t at = 0; // in bits
};

std::vector<uint8_t> UnpackFax(Packed packed, size_t rows, size_t row_size, int width) {
    std::vector<uint8_t> out;
    FaxRows fax(packed);
    for (size_t y = 0; y < rows; ++y) {
        std::vector<uint8_t> row(row_size);
        // The row that failed is dropped with all after it, since the place where the next one
        // starts is unknown.
        if (!fax.Read(row, width)) break;
        out.insert(out.end(), row.begin(), row.end());
    }
    return out;
}

} // namespace

std::vector<uint8_t> unpack_strip(uint16_t compression, Packed packed, size_t rows, size_t row_size, int width) {
    switch (compression) {
    case TiffCompression::Lzw:
        return UnpackLzw(packed, rows * row_size);
    case TiffCompression::PackBits:
        return UnpackBits(packed, rows * row_size);
    case TiffCompression::ThunderScan:
        return UnpackThunderScan(packed, rows, row_size, width);
    case TiffCompression::Huffman:
        return UnpackFax(packed, rows, row_size, width);
    default:
        // Any other number is taken as bytes that are not packed, and what goes beyond the rows is
        // left out.
        return {packed.begin(), packed.begin() + static_cast<ptrdiff_t>(std::min(packed.size(), rows * row_size))};
    }
}

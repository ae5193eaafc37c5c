/*
 * Packs colour indices into the LZW codes of GIF and unpacks them. Both sides begin with one
 * string for each index, leave two codes for clear and end, and learn a longer string with nearly
 * each code. They have to widen their codes at the same place in the stream, or all that follows
 * is misread. A writer sends its first clear code when it is made, and needs Close after the last
 * Write.
 */
#include "Source/FileIO/Gif/Lzw.h"

#include <algorithm>
#include <ostream>

namespace {
constexpr int kMostCodes = 4096, kWidest = 12;
}

// Stops at the end mark, at an impossible code or when the data runs out, so fewer than count
// numbers mean damage to the caller.
std::vector<uint8_t> unpack_indices(std::span<const uint8_t> codes, int bits, size_t count) {
    struct String {
        int before = -1; // the string without its last number
        uint8_t first = 0, last = 0;
        size_t length = 1;
    };
    // With 8 bits, 256 is clear, 257 is end and 258 is the first string to be learned.
    const int clear = 1 << bits, end = clear + 1;
    std::vector<String> strings(kMostCodes);
    for (int i = 0; i < clear; ++i)
        strings[i].first = strings[i].last = static_cast<uint8_t>(i);

    std::vector<uint8_t> out;
    int free = end + 1, width = bits + 1, previous = -1, held = 0;
    uint32_t waiting = 0;
    for (auto next = codes.begin(); out.size() < count;) {
        for (; held < width && next != codes.end(); held += 8)
            waiting |= uint32_t{*next++} << held;
        if (held < width) break;
        const int code = static_cast<int>(waiting & ((1u << width) - 1));
        waiting >>= width;
        held -= width;
        if (code == end) break;
        if (code == clear) {
            free = end + 1;
            width = bits + 1;
            previous = -1;
            continue;
        }
        // The string that this code completes may be its own.
        if (previous < 0 ? code > end : code > free || (code == free && free == kMostCodes)) break;
        if (previous >= 0 && free < kMostCodes) {
            const String& start = strings[previous];
            // The new string is the previous one plus the first number of this one. If the code is
            // the new string itself, that number is the previous string's own first: after 5, it
            // stands for 5, 5.
            strings[free] = {previous, start.first, code == free ? start.first : strings[code].first, start.length + 1};
            if (++free == 1 << width && width < kWidest) ++width;
        }
        previous = code;
        out.resize(out.size() + strings[code].length);
        auto last = out.rbegin();
        // Strings are linked from their end, so they are filled in backwards. The last may run
        // past count and is cut below.
        for (int at = code; at >= 0; at = strings[at].before)
            *last++ = strings[at].last;
    }
    out.resize(std::min(out.size(), count));
    return out;
}

LzwWriter::LzwWriter(std::ostream& out, int bits) : out(out), bits(bits), width(bits + 1) {
    out.put(static_cast<char>(bits));
    Clear();
}

void LzwWriter::Clear() {
    constexpr int kStringStore = 512000;
    // The clear code still goes out in the old width, as the reader changes after seeing it.
    Put(1 << bits);
    width = bits + 1;
    free = (1 << bits) + 2;
    room = kStringStore - (1 << bits);
    // A 0 means that a string isn't known; no learned code can be 0.
    longer.assign(size_t{kMostCodes} << bits, 0);
}

void LzwWriter::PutByte(uint32_t byte) {
    constexpr size_t kBlock = 255;
    block.push_back(static_cast<char>(byte));
    if (block.size() < kBlock) return;
    out.put(static_cast<char>(kBlock)).write(block.data(), kBlock);
    block.clear();
}

void LzwWriter::Put(int code) {
    waiting |= static_cast<uint32_t>(code) << held;
    for (held += width; held >= 8; held -= 8, waiting >>= 8)
        PutByte(waiting);
}

// Readers learn a string one code later, so they may want the code behind this one wider.
void LzwWriter::PutLastString() {
    if (string >= 0) Put(string);
    if (free == 1 << width && width < kWidest) ++width;
    string = -1;
}

void LzwWriter::Write(std::span<const uint8_t> indices) {
    constexpr int kFull = kMostCodes - 2, kLeastRoom = 2000;
    for (const uint8_t index : indices) {
        if (free == kFull || room < kLeastRoom) {
            PutLastString();
            Clear();
        }
        if (string >= 0) {
            uint16_t& known = longer[static_cast<size_t>(string) << bits | index];
            ++length;
            if (known) {
                string = known;
                continue;
            }
            Put(string);
            known = static_cast<uint16_t>(free++);
            room -= (length * bits + 7) / 8;
            // When 512 has been given out, the reader has just learned 511 and goes on with 10
            // bits.
            if (free - 1 == 1 << width) ++width;
        }
        string = index;
        length = 1;
    }
}

void LzwWriter::Close() {
    constexpr int kReadAhead = 5; // codes that some readers want to see behind the end
    PutLastString();
    Put((1 << bits) + 1);
    // These zeros also push out the remaining bits of the end code, at most seven.
    for (int i = 0; i < kReadAhead; ++i)
        Put(0);
    if (!block.empty())
        out.put(static_cast<char>(block.size())).write(block.data(), static_cast<std::streamsize>(block.size()));
    out.put(0);
}

#include "Source/FileIO/Native/RowRecords.h"

#include "Platform/Basics/Endian.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <algorithm>
#include <bit>

namespace {

// The first byte of a record's head; with Huffman codes it is 0.
enum : uint8_t { kHuffmanRecord = 0, kRawRecord = 1, kRunRecord = 2 };
constexpr size_t kHead = 4;
constexpr size_t kLongestRecord = 0xFFFF;

// Eight bytes as one number. The general functions take them one by one.
uint64_t word_at(const uint8_t* from) {
    uint64_t word;
    std::memcpy(&word, from, sizeof word);
    return std::endian::native == std::endian::little ? __builtin_bswap64(word) : word;
}
void put_word(uint8_t* to, uint64_t word) {
    if (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
    std::memcpy(to, &word, sizeof word);
}

// Each byte of a pixel becomes the sum of those up to it, and of a first pixel.
void sum_up(std::span<uint32_t> pixels, uint32_t before) {
    using Words = uint32_t __attribute__((vector_size(16)));
    using Bytes = uint8_t __attribute__((vector_size(16))); // of which each adds up alone
    constexpr Words kNone = {};
    const auto add = [](Words a, Words b) { return (Words)((Bytes)a + (Bytes)b); };
    Words total = {before, before, before, before};
    size_t i = 0;
    for (; i + 4 <= pixels.size(); i += 4) {
        Words sums;
        std::memcpy(&sums, &pixels[i], sizeof sums);
        sums = add(sums, __builtin_shuffle(kNone, sums, Words{0, 4, 5, 6}));
        sums = add(sums, __builtin_shuffle(kNone, sums, Words{0, 0, 4, 5}));
        sums = add(sums, total);
        std::memcpy(&pixels[i], &sums, sizeof sums);
        total = __builtin_shuffle(sums, Words{3, 3, 3, 3});
    }
    for (; i < pixels.size(); ++i) {
        total = add(total, Words{pixels[i]});
        pixels[i] = total[0];
    }
}

// The loops over a row's bytes stand apart from the buffers' owner, whose fields any stored byte might otherwise
// change.

// One plane of a row, from its second pixel on.
EACH_PROCESSOR void difference_of_plane(const uint32_t* __restrict from, int shift, size_t columns,
                                        uint8_t* __restrict out, uint8_t* __restrict above) {
    for (size_t i = 1; i < columns; ++i) {
        const auto left = static_cast<uint8_t>((from[i] >> shift) - (from[i - 1] >> shift));
        out[i] = static_cast<uint8_t>(left - above[i]);
        above[i] = left;
    }
}

// Returns the sum of the new bytes.
EACH_PROCESSOR uint8_t add_bytes(uint8_t* __restrict to, const uint8_t* __restrict from, size_t count) {
    uint8_t total = 0;
    for (size_t i = 0; i < count; ++i)
        total += to[i] += from[i];
    return total;
}

EACH_PROCESSOR void join_planes(const uint8_t* __restrict planes, size_t columns, uint32_t* __restrict to) {
    for (size_t i = 0; i < columns; ++i)
        to[i] = uint32_t{planes[i]} << 24 | uint32_t{planes[columns + i]} << 16 |
                uint32_t{planes[2 * columns + i]} << 8 | planes[3 * columns + i];
}

// --- Codes

constexpr int kLongestCode = 28; // two fit into the encoder's word

struct tree_node {
    uint32_t count = 0;
    bool taken = false;
    int16_t child[2] = {-1, -1}; // -1: a leaf, whose number is its byte
};

// Joins the two rarest nodes until one is left, the last; of equal ones the lowest comes first.
std::vector<tree_node> grow_tree(const byte_counts& counts) {
    std::vector<tree_node> nodes(256);
    for (size_t i = 0; i < 256; ++i)
        nodes[i] = {.count = counts[i], .taken = counts[i] == 0};
    const auto take_rarest = [&] {
        int rarest = -1;
        for (size_t i = 0; i < nodes.size(); ++i)
            if (!nodes[i].taken && (rarest < 0 || nodes[i].count < nodes[rarest].count)) rarest = static_cast<int>(i);
        if (rarest >= 0) nodes[rarest].taken = true;
        return static_cast<int16_t>(rarest);
    };
    for (;;) {
        const int16_t first = take_rarest();
        const int16_t second = take_rarest();
        if (second < 0) return nodes;
        nodes.push_back({.count = nodes[first].count + nodes[second].count, .child = {first, second}});
    }
}

// --- Runs

bool run_at(const uint8_t* p) { return p[0] == p[1] && p[0] == p[2] && p[0] == p[3]; }

// The first run from a place on, or the end. Two neighbours that differ rule out all runs that would hold both.
const uint8_t* find_run(const uint8_t* p, const uint8_t* end) {
    while (end - p > 3) {
        if (p[2] != p[3])
            p += 3;
        else if (p[1] != p[2])
            p += 2;
        else if (p[0] != p[1])
            ++p;
        else
            return p;
    }
    return end;
}

// The bytes behind the first, as runs and literal stretches; stops and answers false when the record gets longer than
// the limit.
bool rlescan(std::span<const uint8_t> differences, size_t limit, std::vector<uint8_t>& record) {
    record.assign({kRunRecord, differences[0], 0, 0});
    const uint8_t* p = differences.data() + 1;
    const uint8_t* const end = differences.data() + differences.size();
    while (p < end) {
        if (record.size() > limit) return false;
        const bool is_run = end - p > 3 && run_at(p);
        const uint8_t* q = p + std::min<ptrdiff_t>(4, end - p);
        if (is_run) {
            while (end - q >= 8 && word_at(q) == *p * 0x0101010101010101u)
                q += 8;
            while (q < end && *q == *p)
                ++q;
        } else {
            q = find_run(q, end - p > static_cast<ptrdiff_t>(limit) ? p + limit : end);
        }
        while (p < q) {
            const auto count = std::min<ptrdiff_t>(256, q - p);
            record.push_back(is_run);
            record.push_back(static_cast<uint8_t>(count - 1));
            record.insert(record.end(), p, is_run ? p + 1 : p + count);
            p += count;
        }
    }
    if (record.size() & 1) record.push_back(0);
    if (record.size() > limit) return false;
    PutBig<uint16_t>(record.data() + 2, static_cast<uint16_t>(record.size()));
    return true;
}

bool unrlescan(std::span<const uint8_t> blocks, std::span<uint8_t> out) {
    while (blocks.size() > 1 && !out.empty()) {
        const bool is_run = blocks[0] == 1;
        const size_t count = blocks[1] + size_t{1};
        const size_t stored = is_run ? 1 : count;
        if (blocks[0] > 1 || blocks.size() < 2 + stored || count > out.size()) return false;
        if (is_run)
            std::fill_n(out.begin(), count, blocks[2]);
        else
            std::copy_n(blocks.begin() + 2, count, out.begin());
        blocks = blocks.subspan(2 + stored);
        out = out.subspan(count);
    }
    return out.empty();
}

// --- Huffman records

// The length of the record, or more than any record has when a byte has no code.
size_t huffman_length(const huffman_code& code, std::span<const uint8_t> differences) {
    constexpr uint32_t kNoCode = kLongestRecord * 8; // one is enough
    std::array<uint32_t, 256> lengths;
    for (size_t i = 0; i < 256; ++i)
        lengths[i] = code.lengths[i] ? code.lengths[i] : kNoCode;
    uint64_t sums[4] = {};
    size_t i = 1;
    for (; i + 4 <= differences.size(); i += 4)
        for (size_t lane = 0; lane < 4; ++lane)
            sums[lane] += lengths[differences[i + lane]];
    for (; i < differences.size(); ++i)
        sums[0] += lengths[differences[i]];
    const uint64_t bits = sums[0] + sums[1] + sums[2] + sums[3];
    const size_t bytes = kHead + (bits + 7) / 8;
    return bits >= kNoCode ? SIZE_MAX : (bytes + 1) & ~size_t{1};
}

void huffscan(const huffman_code& code, std::span<const uint8_t> differences, size_t length,
              std::vector<uint8_t>& record) {
    // Both halves of a code in one word: its bits from the top, its length at the bottom.
    std::array<uint64_t, 256> codes;
    for (size_t i = 0; i < 256; ++i)
        codes[i] = code.lengths[i] ? uint64_t{code.bits[i]} << (64 - code.lengths[i]) | code.lengths[i] : 0;

    record.resize(length + 8); // whole words are stored
    record[0] = kHuffmanRecord;
    record[1] = differences[0];
    PutBig<uint16_t>(record.data() + 2, static_cast<uint16_t>(length));
    uint8_t* to = record.data() + kHead;
    uint64_t word = 0; // its top `used` bits
    unsigned used = 0;
    constexpr uint64_t kLength = 0x3F;
    const auto put = [&](uint8_t byte) {
        const uint64_t next = codes[byte];
        word |= (next & ~kLength) >> used;
        used += next & kLength;
    };
    const auto flush = [&] {
        put_word(to, word);
        to += used >> 3;
        word <<= used & 0x38;
        used &= 7;
    };
    size_t i = 1;
    for (; i + 2 <= differences.size(); i += 2) {
        put(differences[i]);
        put(differences[i + 1]);
        flush();
    }
    if (i < differences.size()) put(differences[i]);
    flush();
    put_word(to, word);
    record.resize(length);
}

// Entries of the decoder's table: up to six bytes that the next bits stand for, how many, and their bits. With no byte,
// the code is longer, and the entry holds the node that it has reached.
constexpr int kTableBits = 11;
constexpr int kMostBytes = 6;

} // namespace

huffman_code::huffman_code(byte_counts counts) {
    // Never a tree without a branch.
    counts[0] = std::max(counts[0], 1u);
    counts[1] = std::max(counts[1], 1u);
    for (bool too_long = true; too_long;) {
        const std::vector<tree_node> nodes = grow_tree(counts);
        *this = huffman_code();
        too_long = false;
        struct place {
            int16_t node;
            uint8_t length;
            uint32_t bits;
            int parent; // entry that waits for this node's number
        };
        std::vector<place> stack{{static_cast<int16_t>(nodes.size() - 1), 0, 0, -1}};
        while (!stack.empty()) {
            const place at = stack.back();
            stack.pop_back();
            const tree_node& node = nodes[at.node];
            const bool leaf = node.child[0] < 0;
            const auto name = static_cast<uint16_t>(leaf ? kLeaf | at.node : dictionary.size());
            if (at.parent >= 0) dictionary[at.parent].next[at.bits & 1] = name;
            if (leaf) {
                lengths[at.node] = at.length;
                bits[at.node] = at.bits;
                too_long |= at.length > kLongestCode;
                continue;
            }
            dictionary.emplace_back();
            for (const uint32_t bit : {1u, 0u})
                stack.push_back({node.child[bit], static_cast<uint8_t>(at.length + 1), at.bits << 1 | bit, name});
        }
        if (too_long)
            for (uint32_t& count : counts)
                count = (count + 1) / 2;
    }
}

std::optional<huffman_decoder> huffman_decoder::Make(std::vector<dictent> dictionary) {
    if (dictionary.empty() || dictionary.size() > kLargestDictionary) return std::nullopt;
    for (const dictent& entry : dictionary)
        for (const uint16_t word : entry.next)
            if (!(word & kLeaf) && word >= dictionary.size()) return std::nullopt;

    huffman_decoder decoder;
    decoder.table.resize(1 << kTableBits);
    for (uint32_t bits = 0; bits < decoder.table.size(); ++bits) {
        uint64_t entry = 0;
        int count = 0, length = 0;
        uint16_t node = 0;
        for (int taken = 0; taken < kTableBits && count < kMostBytes;) {
            node = dictionary[node].next[bits >> (kTableBits - 1 - taken++) & 1];
            if (!(node & kLeaf)) continue;
            entry |= uint64_t{node & 0xFFu} << (8 * count++);
            length = taken;
            node = 0;
        }
        if (count == 0) entry = node, length = kTableBits;
        decoder.table[bits] = entry | static_cast<uint64_t>(count) << 48 | static_cast<uint64_t>(length) << 56;
    }
    decoder.dictionary = std::move(dictionary);
    return decoder;
}

bool huffman_decoder::Decode(std::span<const uint8_t> from, std::span<uint8_t> out) const {
    const uint8_t* next = from.data();
    const uint8_t* const end = next + from.size();
    uint8_t* to = out.data();
    uint8_t* const to_end = to + out.size();
    uint64_t word = 0; // its top `held` bits are the next ones
    int held = 0;

    // Bit by bit from a node to the byte; nothing when the bits end before.
    const auto follow = [&](uint16_t node) -> std::optional<uint8_t> {
        while (!(node & kLeaf)) {
            if (held == 0) {
                if (next == end) return std::nullopt;
                word = uint64_t{*next++} << 56;
                held = 8;
            }
            node = dictionary[node].next[word >> 63];
            word <<= 1;
            --held;
        }
        return static_cast<uint8_t>(node);
    };

    // Whole words in and out, while there is room for them.
    constexpr int kHeld = 56;
    const int common_bit = dictionary[0].next[0] & kLeaf ? 0 : 1;
    const uint16_t commonest = dictionary[0].next[common_bit];
    const uint64_t stretch = commonest & kLeaf ? ((uint64_t{1} << kHeld) - 1) * common_bit : UINT64_MAX;
    const uint64_t* const entries = table.data();
    while (end - next >= 8 && to_end - to >= kHeld) {
        word |= word_at(next) >> held;
        next += (63 - held) >> 3;
        held |= kHeld;
        // Where nothing is painted, a byte with a code of one bit fills long stretches.
        if (word >> (64 - kHeld) == stretch) {
            to = std::fill_n(to, kHeld, static_cast<uint8_t>(commonest));
            word <<= kHeld;
            held -= kHeld;
            continue;
        }
        for (int step = 0; step < 4; ++step) { // 4 * 11 bits are there
            const uint64_t entry = entries[word >> (64 - kTableBits)];
            const auto count = entry >> 48 & 0xFF;
            const int length = static_cast<int>(entry >> 56);
            word <<= length;
            held -= length;
            if (count == 0) {
                const auto byte = follow(static_cast<uint16_t>(entry));
                if (!byte) return false;
                *to++ = *byte;
                break;
            }
            if constexpr (std::endian::native == std::endian::little) {
                std::memcpy(to, &entry, 8);
            } else {
                for (uint64_t i = 0; i < count; ++i)
                    to[i] = static_cast<uint8_t>(entry >> (8 * i));
            }
            to += count;
        }
    }
    while (to < to_end) {
        const auto byte = follow(0);
        if (!byte) return false;
        *to++ = *byte;
    }
    return true;
}

void row_buffers::Start(bool are_pixels, int wanted_columns) {
    pixels = are_pixels;
    columns = static_cast<size_t>(wanted_columns);
    current.assign(pixels ? columns * 4 : columns, 0);
    previous.assign(current.size(), 0);
}

std::span<const uint8_t> row_buffers::Difference(const void* row) {
    // The difference to the left is what the next row compares itself with.
    uint8_t* const out = current.data();
    uint8_t* const above = previous.data();
    if (pixels) {
        const auto* from = static_cast<const uint32_t*>(row);
        uint8_t before = 0;
        for (int plane = 0; plane < 4; ++plane) {
            const int shift = 24 - 8 * plane;
            uint8_t* const o = out + plane * columns;
            uint8_t* const a = above + plane * columns;
            const auto first = static_cast<uint8_t>((from[0] >> shift) - before);
            o[0] = static_cast<uint8_t>(first - a[0]);
            a[0] = first;
            difference_of_plane(from, shift, columns, o, a);
            before = static_cast<uint8_t>(from[columns - 1] >> shift);
        }
    } else {
        const auto* from = static_cast<const uint8_t*>(row);
        for (size_t i = 0; i < columns; ++i) {
            const auto left = static_cast<uint8_t>(from[i] - (i ? from[i - 1] : 0));
            out[i] = static_cast<uint8_t>(left - above[i]);
            above[i] = left;
        }
    }
    return current;
}

void row_buffers::Restore(void* row) {
    uint8_t* const above = previous.data();
    // Every plane goes on from the end of the one before: with those ends known, all four are summed up side by side.
    uint8_t sums[5] = {};
    for (size_t plane = 0; plane < (pixels ? 4 : 1); ++plane)
        sums[plane + 1] = sums[plane] + add_bytes(above + plane * columns, current.data() + plane * columns, columns);
    if (!row) return;
    if (!pixels) {
        auto* to = static_cast<uint8_t*>(row);
        uint8_t sum = 0;
        for (size_t i = 0; i < columns; ++i)
            to[i] = sum = static_cast<uint8_t>(sum + above[i]);
        return;
    }
    auto* const to = static_cast<uint32_t*>(row);
    join_planes(above, columns, to);
    sum_up({to, columns}, uint32_t{sums[0]} << 24 | uint32_t{sums[1]} << 16 | uint32_t{sums[2]} << 8 | sums[3]);
}

void count_bytes(std::span<const uint8_t> bytes, byte_counts& counts) {
    // Equal neighbours would wait for each other's count.
    std::array<byte_counts, 4> lanes = {};
    size_t i = 0;
    for (; i + 4 <= bytes.size(); i += 4)
        for (size_t lane = 0; lane < 4; ++lane)
            ++lanes[lane][bytes[i + lane]];
    for (; i < bytes.size(); ++i)
        ++lanes[0][bytes[i]];
    for (size_t value = 0; value < 256; ++value)
        counts[value] += lanes[0][value] + lanes[1][value] + lanes[2][value] + lanes[3][value];
}

void encode_row(const huffman_code& code, std::span<const uint8_t> differences, size_t stride,
                std::vector<uint8_t>& record) {
    const size_t huffman = huffman_length(code, differences);
    const bool huffman_fits = huffman <= stride && huffman <= kLongestRecord;
    if (rlescan(differences, huffman_fits ? huffman - 1 : stride, record)) return;
    if (huffman_fits) return huffscan(code, differences, huffman, record);
    record.assign(stride, 0);
    record[0] = kRawRecord;
    record[1] = differences[0];
    PutBig<uint16_t>(record.data() + 2, static_cast<uint16_t>(stride));
    std::copy(differences.begin() + 1, differences.end(), record.begin() + kHead);
}

bool decode_row(const huffman_decoder* decoder, std::span<const uint8_t> record, std::span<uint8_t> differences) {
    differences[0] = record[1];
    const std::span<const uint8_t> body = record.subspan(kHead);
    const std::span<uint8_t> out = differences.subspan(1);
    switch (record[0]) {
    case kHuffmanRecord:
        return decoder && decoder->Decode(body, out);
    case kRunRecord:
        return unrlescan(body, out);
    case kRawRecord:
        if (body.size() < out.size()) return false;
        std::copy_n(body.begin(), out.size(), out.begin());
        return true;
    default:
        return false;
    }
}

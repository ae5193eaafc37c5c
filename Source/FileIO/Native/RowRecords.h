// The coding of pixel rows: bytes become differences to their neighbours on the left and above, which a Huffman code
// made for the section, or runs, store in few bits. Every record begins with the row's first byte and its own length.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

using byte_counts = std::array<uint32_t, 256>;

// Two words for each inner node, for bit 0 and bit 1: another node's number, or a byte with the top bit set.
struct dictent {
    uint16_t next[2] = {};
};
inline constexpr uint16_t kLeaf = 0x8000;
inline constexpr int kLargestDictionary = 511;

// The code of a section, from how often each byte occurs. Bytes that never occur have none.
struct huffman_code {
    std::array<uint32_t, 256> bits = {}; // right-aligned
    std::array<uint8_t, 256> lengths = {};
    std::vector<dictent> dictionary; // node 0 is the root

    explicit huffman_code(const byte_counts& counts);
    huffman_code() = default;
};

class huffman_decoder {
public:
    // Every word must name a node that is there.
    static std::optional<huffman_decoder> Make(std::vector<dictent> dictionary);
    // Fills out; false when the bits end before it is full.
    bool Decode(std::span<const uint8_t> bits, std::span<uint8_t> out) const;

private:
    struct entry; // what the next bits of the stream stand for
    std::vector<dictent> dictionary;
    std::vector<uint32_t> table;
};

// The bytes of a row: pixels as four planes, most significant first, masks as they are.
class row_buffers {
public:
    void Start(uint16_t kind, int columns); // a chunk
    size_t Length() const { return current.size(); }
    size_t Stride() const { return (current.size() + 4) & ~size_t{1}; }

    // From a row to its differences, and back.
    std::span<const uint8_t> Difference(const void* row);
    std::span<uint8_t> Coded() { return current; }
    void Restore(void* row);

private:
    bool planes = false;
    int columns = 0;
    bool first_row = true;
    std::vector<uint8_t> current;
    std::vector<uint8_t> previous;
};

// Appends the shortest record for a row of differences.
void encode_row(const huffman_code& code, std::span<const uint8_t> differences, size_t stride,
                std::vector<uint8_t>& record);
// head: the first four bytes; body: the rest of the record. False for unknown codes and records that do not fill the
// row.
bool decode_row(const huffman_decoder& decoder, const uint8_t* head, std::span<const uint8_t> body,
                std::span<uint8_t> differences);

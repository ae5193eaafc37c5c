// The coding of pixel rows: bytes become differences to their neighbours on the left and above, which a Huffman code
// made for the section, or runs, store in few bits. Every record begins with the row's first byte and its own length.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

using byte_counts = std::array<uint32_t, 256>;

// A node of the code's tree, for bit 0 and bit 1: another node's number, or a byte with the top bit set.
struct dictent {
    uint16_t next[2] = {};
};
inline constexpr uint16_t kLeaf = 0x8000;
inline constexpr size_t kLargestDictionary = 511;

// The code of a section, from how often each byte occurs. Bytes that never occur have none, and a length of 0.
struct huffman_code {
    std::array<uint32_t, 256> bits = {}; // right-aligned
    std::array<uint8_t, 256> lengths = {};
    std::vector<dictent> dictionary; // node 0 is the root

    huffman_code() = default;
    explicit huffman_code(byte_counts counts);
};

class huffman_decoder {
public:
    // Nothing when a word names a node that is not there.
    static std::optional<huffman_decoder> Make(std::vector<dictent> dictionary);
    // Fills out; false when the bits end before it is full.
    bool Decode(std::span<const uint8_t> bits, std::span<uint8_t> out) const;

private:
    std::vector<dictent> dictionary;
    std::vector<uint64_t> table; // what the next bits of a stream stand for
};

// The bytes of one row after another. Pixels are four planes, most significant first; masks are as they are.
class row_buffers {
public:
    void Start(bool pixels, int columns); // a chunk
    size_t Length() const { return current.size(); }
    size_t Stride() const { return (current.size() + 4) & ~size_t{1}; } // no record is longer

    // A row as differences.
    std::span<const uint8_t> Difference(const void* row);
    // And back, after the differences were put here. Null: the row is not wanted.
    std::span<uint8_t> Differences() { return current; }
    void Restore(void* row);

private:
    bool pixels = false;
    size_t columns = 0;
    std::vector<uint8_t> current;
    std::vector<uint8_t> previous; // differences to the left, of the row above
};

void count_bytes(std::span<const uint8_t> bytes, byte_counts& counts);

// The shortest record for a row of differences.
void encode_row(const huffman_code& code, std::span<const uint8_t> differences, size_t stride,
                std::vector<uint8_t>& record);
// A whole record, its head of four bytes included. False for unknown codes and for records that do not fill the row.
bool decode_row(const huffman_decoder* decoder, std::span<const uint8_t> record, std::span<uint8_t> differences);

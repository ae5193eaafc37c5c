// The codes in which GIF files keep the colour numbers of their pixels.
#pragma once

#include "Platform/Basics/Types.h"

#include <iosfwd>
#include <span>
#include <vector>

// The numbers of an image, of 1 to 8 bits; those behind damaged codes are missing.
std::vector<uint8_t> unpack_indices(std::span<const uint8_t> codes, int bits, size_t count);

// Writes the data of one image in its blocks, the size of the codes before them.
class LzwWriter {
public:
    LzwWriter(std::ostream& out, int bits); // 2 to 8
    void Write(std::span<const uint8_t> indices);
    void Close();

private:
    void Put(int code);
    void PutLastString();
    void PutByte(uint32_t byte);
    void Clear();

    std::ostream& out;
    const int bits;
    int width;    // of a code now
    int free = 0; // the next code
    int string = -1;
    int length = 0;               // of the string
    int room = 0;                 // bytes left to readers that keep every string whole, in a store of fixed size
    std::vector<uint16_t> longer; // by string and the number behind it; 0 where there is none
    uint32_t waiting = 0;         // bits, and how many they are
    int held = 0;
    std::vector<char> block;
};

// The ways in which TIFF files pack their rows.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>
#include <vector>

namespace TiffCompression {
enum : uint16_t { None = 1, Huffman = 2, Lzw = 5, PackBits = 32773, ThunderScan = 32809 };
}

// The rows of a strip, of this many bytes each; those of damaged and unfinished strips are missing at the end. Only two
// of the ways ask for the pixels in a row.
std::vector<uint8_t> unpack_strip(uint16_t compression, std::span<const uint8_t> packed, size_t rows, size_t row_size,
                                  int width);

// Pixels as stored drawings hold them, made into pixels that can be copied.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Platform/Drawing/QuickDraw.h"

class StoredPixels {
public:
    // Layout and colours. False for a damaged or unknown layout.
    bool readHead(BigReader& in, bool direct);
    bool readRows(BigReader& in, bool mayBePacked);
    const BitMap& map() const { return map_; }

private:
    bool readRow(BigReader& in, std::span<uint8_t> row) const;
    void convertRow(const std::vector<uint8_t>& row, uint32_t* to) const;

    enum class Kind { bits, indexed, words16, words32, triples, planes3, planes4 };
    Kind kind_ = Kind::bits;
    int rowBytes_ = 0, depth_ = 1, packType_ = 0, planes_ = 1;
    bool packed_ = false;
    std::vector<uint32_t> colors_;
    std::vector<uint8_t> bits_;
    std::vector<uint32_t> words_;
    PixMap map_;
};

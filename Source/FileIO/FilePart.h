// A part of a file that is read piece by piece: opening a large one takes no room for all of it.
#pragma once

#include "Platform/Basics/Endian.h"

#include <iosfwd>

class FilePart {
public:
    FilePart() = default;                // without a byte
    explicit FilePart(std::istream& in); // the whole file

    int64_t Left() const { return end_ - place_; }
    // The next bytes, fewer at the end. They stay until the next call.
    std::span<const uint8_t> Take(size_t count);
    BigReader Fields(size_t count) { return BigReader(Take(count)); }
    // The next bytes as a part of their own; without a byte when they are not all there.
    FilePart Part(int64_t size);

private:
    std::istream* in_ = nullptr;
    int64_t place_ = 0, end_ = 0;
    std::vector<uint8_t> held_;
    size_t used_ = 0; // bytes of what is held
};

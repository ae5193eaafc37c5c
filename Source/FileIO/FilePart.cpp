/*
 * Hands out a stretch of a file in order from a buffer, which is refilled out of a stream that
 * parts have in common, so a refill first seeks to its own place.
 */
#include "Source/FileIO/FilePart.h"

#include <algorithm>
#include <istream>

FilePart::FilePart(std::istream& in) : in_(&in) {
    in.seekg(0, std::ios::end);
    end_ = std::max<int64_t>(in.tellg(), 0);
}

std::span<const uint8_t> FilePart::Take(size_t count) {
    // The first pieces are small: of many parts only the start is looked at.
    constexpr size_t kFirstPiece = 1 << 12, kLargestPiece = 1 << 18;
    count = static_cast<size_t>(std::min<uint64_t>(count, static_cast<uint64_t>(Left())));
    if (held_.size() - used_ < count) {
        // Doubles from 4096 bytes up to 262144; a larger count gets its full size.
        const size_t piece = std::clamp(2 * held_.size(), kFirstPiece, kLargestPiece);
        held_.resize(static_cast<size_t>(std::min<int64_t>(std::max<int64_t>(piece, count), Left())));
        used_ = 0;
        in_->clear();
        // place_ is the next byte to hand out, so held bytes not yet used are read again.
        in_->seekg(place_).read(reinterpret_cast<char*>(held_.data()), std::ssize(held_));
        held_.resize(static_cast<size_t>(in_->gcount()));
        if (held_.size() < count) count = held_.size(), end_ = place_ + std::ssize(held_); // the disk gives no more
    }
    place_ += static_cast<int64_t>(count);
    used_ += count;
    return {held_.data() + used_ - count, count};
}

FilePart FilePart::Part(int64_t size) {
    FilePart part;
    part.in_ = in_;
    part.place_ = place_;
    part.end_ = place_ + (size <= Left() ? size : 0);
    place_ = size <= Left() ? part.end_ : end_;
    // The held bytes belong to the old place.
    held_.clear();
    used_ = 0;
    return part;
}

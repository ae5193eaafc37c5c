/*
 * Turns the rows of a source image into 32-bit colour words, stretched to a destination rectangle.
 * A Stretch for each axis maps destination places to source places and finds the part that has
 * source pixels; callers must ask only for places in that part. PixelRows::row then takes the
 * first way that fits: the kept copy, an averaged row, the source row itself or single columns
 * picked from it.
 */
#include "Platform/Drawing/PixelRows.h"

#include "Platform/Drawing/PortDrawing.h"

// step_ has 32 bits of fraction, and the destination must not be empty as its length is the
// divisor. Stretching 0 to 3 over 0 to 6 gives a step of one half, so places 0 to 5 read 0, 0, 1,
// 1, 2, 2.
Stretch::Stretch(int from, int fromEnd, int to, int toEnd, int low, int high)
    : from_(from), to_(to), step_((int64_t{fromEnd - from} << 32) / (toEnd - to)), first_(to), last_(toEnd) {
    while (first_ < last_ && (*this)[first_] < low)
        ++first_;
    while (first_ < last_ && (*this)[last_ - 1] >= high)
        --last_;
}

PixelRows::PixelRows(const BitMap& source, const Rect& from, const Rect& to, bool smooth)
    : source_(source), columns_(from.left, from.right, to.left, to.right, source.bounds.left, source.bounds.right),
      rows_(from.top, from.bottom, to.top, to.bottom, source.bounds.top, source.bounds.bottom),
      averages_(smooth && (RectWidthOf(from) > RectWidthOf(to) || RectHeightOf(from) > RectHeightOf(to))) {
    // Only maps with more than one bit are full PixMaps, so only then is the cast allowed.
    if (source.pixelSize != 1) {
        const auto& map = static_cast<const PixMap&>(source);
        order_ = map.order;
        table_ = map.pmTable ? *map.pmTable : nullptr;
    }
    SetRect(&covered_, columns_.first(), rows_.first(), columns_.last(), rows_.last());
}

const uint32_t* PixelRows::sourceRow(int v, int h, int count, uint32_t* buffer) const {
    const char* row = source_.baseAddr + static_cast<ptrdiff_t>(v - source_.bounds.top) * source_.rowBytes;
    int x = h - source_.bounds.left;
    if (source_.pixelSize == 32) {
        const auto* words = reinterpret_cast<const uint32_t*>(row) + x;
        if (order_ == PixelOrder::Native) return words;
        for (int i = 0; i < count; ++i)
            buffer[i] = __builtin_bswap32(words[i]);
        return buffer;
    }
    const auto* bytes = reinterpret_cast<const uint8_t*>(row);
    for (int i = 0; i < count; ++i, ++x) {
        // The highest bit is the leftmost pixel, and a set bit is black. Without a table, bytes
        // are greys: 0x7F becomes 0x7F7F7F.
        if (source_.pixelSize == 1)
            buffer[i] = bytes[x >> 3] >> (7 - (x & 7)) & 1 ? 0 : 0xFFFFFF;
        else if (!table_)
            buffer[i] = bytes[x] * 0x010101u;
        else
            buffer[i] = bytes[x] <= table_->ctSize ? WordOf(table_->ctTable[bytes[x]].rgb) : 0;
    }
    return buffer;
}

const uint32_t* PixelRows::row(int v, int h, int count, uint32_t* buffer) {
    if (!kept_.empty())
        return &kept_[static_cast<size_t>(v - covered_.top) * RectWidthOf(covered_) + h - covered_.left];
    if (averages_) {
        if (averagedRow_ != v) average(v);
        return &averaged_[h - covered_.left];
    }
    if (columns_.plain()) return sourceRow(rows_[v], columns_[h], count, buffer);
    int first = columns_[h], length = columns_[h + count - 1] - first + 1;
    line_.resize(length);
    const uint32_t* line = sourceRow(rows_[v], first, length, line_.data());
    for (int i = 0; i < count; ++i)
        buffer[i] = line[columns_[h + i] - first];
    return buffer;
}

void PixelRows::average(int v) {
    int width = RectWidthOf(covered_), first = columns_[covered_.left];
    int end = std::min<int>(source_.bounds.right, columns_[covered_.right]);
    // When enlarging, the place behind the last one can map to the last source column itself,
    // which must still be read.
    end = std::max(end, columns_[covered_.right - 1] + 1);
    int top = rows_[v], bottom = std::clamp<int>(rows_[v + 1], top + 1, std::max<int>(top + 1, source_.bounds.bottom));
    struct Sum {
        uint32_t channel[4] = {};
    };
    std::vector<Sum> sums(end - first);
    line_.resize(end - first);
    for (int y = top; y < bottom; ++y) {
        const uint32_t* line = sourceRow(y, first, end - first, line_.data());
        for (int i = 0; i < end - first; ++i)
            for (int c = 0; c < 4; ++c)
                sums[i].channel[c] += line[i] >> (8 * c) & 0xFF;
    }
    averaged_.resize(width);
    for (int i = 0; i < width; ++i) {
        // Groups have whole source pixels: five columns shrunk to two give groups of two and
        // three.
        int from = columns_[covered_.left + i] - first;
        int to = std::clamp(columns_[covered_.left + i + 1] - first, from + 1, end - first);
        uint32_t total = static_cast<uint32_t>((to - from) * (bottom - top)), pixel = 0;
        for (int c = 0; c < 4; ++c) {
            // Starting from half the total makes the division round.
            uint32_t sum = total / 2;
            for (int x = from; x < to; ++x)
                sum += sums[x].channel[c];
            pixel |= sum / total << (8 * c);
        }
        averaged_[i] = pixel;
    }
    averagedRow_ = v;
}

void PixelRows::readAll() {
    if (EmptyRect(&covered_)) return;
    int width = RectWidthOf(covered_);
    // Filled apart from kept_, because row would read from kept_ as soon as it had anything in it.
    std::vector<uint32_t> all(static_cast<size_t>(width) * RectHeightOf(covered_));
    for (int v = covered_.top; v < covered_.bottom; ++v) {
        uint32_t* to = &all[static_cast<size_t>(v - covered_.top) * width];
        const uint32_t* from = row(v, covered_.left, width, to);
        if (from != to) std::copy_n(from, width, to);
    }
    kept_ = std::move(all);
}

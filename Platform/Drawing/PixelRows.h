// Reads rows of any pixel map as native colour words, stretched to a destination rectangle.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

// Which source place stands at each destination place, along one axis. Only places inside the source's bounds count.
class Stretch {
public:
    Stretch(int from, int fromEnd, int to, int toEnd, int low, int high);
    int first() const { return first_; }
    int last() const { return last_; } // behind the last place
    int operator[](int place) const { return from_ + static_cast<int>((place - to_) * step_ >> 32); }
    bool plain() const { return step_ == int64_t{1} << 32; }

private:
    int from_, to_;
    int64_t step_;
    int first_, last_;
};

class PixelRows {
public:
    // Smooth: shrinking averages the pixels that fall together.
    PixelRows(const BitMap& source, const Rect& from, const Rect& to, bool smooth);

    // The part of the destination rectangle that has source pixels.
    const Rect& covered() const { return covered_; }
    // Colours of a destination row. The answer is either `buffer` or the source itself.
    const uint32_t* row(int v, int h, int count, uint32_t* buffer);
    // Keeps a copy, so that the source may change.
    void readAll();

private:
    const uint32_t* sourceRow(int v, int h, int count, uint32_t* buffer) const;
    void average(int v);

    const BitMap source_;
    const ColorTable* table_ = nullptr;
    PixelOrder order_ = PixelOrder::Native;
    Stretch columns_, rows_;
    Rect covered_;
    bool averages_;
    int averagedRow_ = INT32_MAX;
    std::vector<uint32_t> line_, averaged_, kept_;
};

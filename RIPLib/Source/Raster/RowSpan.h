#pragma once

#include <algorithm>
#include <cstdint>

// A stretch of a row of pixels, from `begin` to before `end`; empty at first.
struct RowSpan {
    int begin = INT16_MAX, end = 0;

    int count() const { return std::max(end - begin, 0); }
    void Add(const RowSpan& other) { *this = {std::min(begin, other.begin), std::max(end, other.end)}; }
};

// Blurs a rectangle of heights or of pixels by any amount, in a time that grows with its logarithm.
#pragma once

#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

// A row of means of three cells, [1 2 1].
void soften_row(const float* before, const float* row, const float* after, int count, float* soft);
void soften_row(const uint32_t* before, const uint32_t* row, const uint32_t* after, int count, uint32_t* soft);
// Goes a share of the way to another row.
void approach_row(float* row, const float* wanted, int count, float share);
void approach_row(uint32_t* row, const uint32_t* wanted, int count, float share);

template <typename Cell>
class SoftenLayer {
public:
    SoftenLayer(int height, int width)
        : height_(height), width_(width), cells_(static_cast<size_t>(height) * width), work_(cells_.size()),
          row_(3 * static_cast<size_t>(width)) {}

    Cell* RowPointer(int row) { return &cells_[static_cast<size_t>(row) * width_]; }

    bool Even() const {
        return std::ranges::all_of(cells_, [first = cells_[0]](Cell cell) { return cell == first; });
    }

    // Passes of [1 2 1] whose taps lie ever farther apart; the last counts only in part. Below 2 nothing changes.
    void Soften(float amount) {
        const int side = std::min(height_, width_);
        if (!(amount >= 2) || side < 2) return;
        if (Even()) return;
        const float wanted = std::log2(amount);
        const int passes = Truncate(std::min(wanted, std::log2(static_cast<float>(side / 2))));
        for (int k = 0; k < passes; ++k)
            SoftenConvolution(1 << k, 1);
        SoftenConvolution(1 << passes, std::min(wanted - static_cast<float>(passes), 1.0f));
    }

private:
    void SoftenConvolution(int distance, float share) {
        for (int y = 0; y < height_; ++y)
            soften_row(RowPointer(std::max(y - distance, 0)), RowPointer(y),
                       RowPointer(std::min(y + distance, height_ - 1)), width_,
                       &work_[static_cast<size_t>(y) * width_]);
        const int beside = std::min(distance, width_); // the row's ends go on beyond it
        Cell* row = row_.data() + beside;
        for (int y = 0; y < height_; ++y) {
            const Cell* in = &work_[static_cast<size_t>(y) * width_];
            std::fill_n(row_.data(), beside, in[0]);
            std::copy_n(in, width_, row);
            std::fill_n(row + width_, beside, in[width_ - 1]);
            Cell *out = RowPointer(y), *soft = share == 1 ? out : &work_[static_cast<size_t>(y) * width_];
            soften_row(row - beside, row, row + beside, width_, soft);
            if (share != 1) approach_row(out, soft, width_, share);
        }
    }

    int height_, width_;
    std::vector<Cell> cells_, work_, row_;
};

using CFloatLayer = SoftenLayer<float>;
using CPixelLayer = SoftenLayer<uint32_t>;

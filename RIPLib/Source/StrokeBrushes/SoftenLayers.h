// Blurs a rectangle of heights or of pixels by any amount, in a time that grows with its logarithm.
#pragma once

#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <span>
#include <vector>

template <typename Cell>
class SoftenLayer {
public:
    SoftenLayer(int height, int width)
        : height_(height), width_(width), cells_(static_cast<size_t>(height) * width), work_(cells_.size()) {}

    Cell* RowPointer(int row) { return &cells_[static_cast<size_t>(row) * width_]; }

    // Passes of [1 2 1] whose taps lie ever farther apart; the last counts only in part. Below 2 nothing changes.
    void Soften(float amount) {
        const int side = std::min(height_, width_);
        if (!(amount >= 2) || side < 2) return;
        const float wanted = std::log2(amount);
        const int passes = Truncate(std::min(wanted, std::log2(static_cast<float>(side / 2))));
        for (int k = 0; k < passes; ++k)
            SoftenConvolution(1 << k, 1);
        SoftenConvolution(1 << passes, std::min(wanted - static_cast<float>(passes), 1.0f));
    }

private:
    static float Filter(float a, float b, float c) { return static_cast<float>((double{a} + 2.0 * b + c) * 0.25); }
    static float Toward(float from, float to, float share) { return from + (to - from) * share; }
    static uint32_t Filter(uint32_t a, uint32_t b, uint32_t c) {
        const auto pair = [&](int shift) {
            constexpr uint32_t kTwo = 0x00FF00FF;
            return (((a >> shift & kTwo) + 2 * (b >> shift & kTwo) + (c >> shift & kTwo) + 0x20002) >> 2 & kTwo)
                   << shift;
        };
        return pair(0) | pair(8);
    }
    static uint32_t Toward(uint32_t from, uint32_t to, float share) {
        const int weight = Truncate(share * 65536 + 0.5f);
        uint32_t mixed = 0;
        for (int shift = 0; shift < 32; shift += 8) {
            const int a = from >> shift & 255, b = to >> shift & 255;
            mixed |= static_cast<uint32_t>(a + (((b - a) * weight + 32768) >> 16)) << shift;
        }
        return mixed;
    }

    void SoftenConvolution(int distance, float share) {
        for (int y = 0; y < height_; ++y) {
            const Cell *above = RowPointer(std::max(y - distance, 0)), *row = RowPointer(y);
            const Cell* below = RowPointer(std::min(y + distance, height_ - 1));
            for (int x = 0; x < width_; ++x)
                work_[static_cast<size_t>(y) * width_ + x] = Filter(above[x], row[x], below[x]);
        }
        for (int y = 0; y < height_; ++y) {
            const Cell* in = &work_[static_cast<size_t>(y) * width_];
            Cell* out = RowPointer(y);
            for (int x = 0; x < width_; ++x) {
                const Cell soft = Filter(in[std::max(x - distance, 0)], in[x], in[std::min(x + distance, width_ - 1)]);
                out[x] = share == 1 ? soft : Toward(out[x], soft, share);
            }
        }
    }

    int height_, width_;
    std::vector<Cell> cells_, work_;
};

using CFloatLayer = SoftenLayer<float>;
using CPixelLayer = SoftenLayer<uint32_t>;

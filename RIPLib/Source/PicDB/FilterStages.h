// What the soften filters of colour and float planes share: a wide blur is made of passes of a 1-2-1 kernel whose outer
// taps lie 1, 2, 4... cells from the middle, the last pass blended in by a fraction.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <cmath>

// Takes the fraction done, from 0 on; null for no reports.
using ProgressCallback = void (*)(float);

struct SoftenLevels {
    int32_t whole;  // passes at spacings 1, 2, ... 2^(whole - 1)
    float fraction; // of the last pass, at spacing 2^whole

    // The rectangle's smaller side limits the spacing to half of it.
    SoftenLevels(const Rect& r, float radius) {
        const auto log2 = [](double x) { return std::log(x) / std::log(2.0); };
        const double half = std::min(r.bottom - r.top, r.right - r.left) * 0.5;
        const int32_t cap = half > 1 ? static_cast<int32_t>(std::floor(log2(half))) : 0;
        const float level = radius > 1 ? static_cast<float>(log2(radius)) : 0;
        whole = std::min(cap, static_cast<int32_t>(std::floor(level)));
        fraction = std::clamp(level - static_cast<float>(whole), 0.0f, 1.0f);
    }
};

// Maps the fractions of one stage after another into those of the whole operation.
class StageProgress {
public:
    StageProgress(ProgressCallback callback, int32_t stages)
        : callback_(callback), share_(1.0f / static_cast<float>(stages)) {}
    void Report(float fraction) const {
        if (callback_) callback_(fraction * share_ + done_);
    }
    void NextStage() { done_ += share_; }

private:
    ProgressCallback callback_;
    float share_;
    float done_ = 0;
};

// The chance by which water finds its way, pixel by pixel: cheap, and the same whenever a stroke is played again.
#pragma once

#include <cstdint>

class Chance {
public:
    explicit Chance(uint32_t seed) : state_(seed) {}
    // Well mixed, or the same few columns would go the same way at every step.
    Chance(uint32_t seed, int row) : state_(seed * 2654435769u ^ static_cast<uint32_t>(row) * 2246822519u) {
        for (const uint32_t factor : {0x85EBCA6Bu, 0xC2B2AE35u})
            state_ = (state_ ^ state_ >> 15) * factor;
        state_ ^= state_ >> 16;
    }
    uint32_t Next16Bits() {
        state_ = state_ * 1664525 + 1013904223;
        return state_ >> 16;
    }
    // Whether what came has the pixel, of all that is there now: the more often the more it is.
    bool Wins(float came, float all) { return static_cast<float>(Next16Bits()) * all < 65536 * came; }

private:
    uint32_t state_;
};

// Numbers that belong to places: the same place always has the same, and between whole places they flow smoothly.
#pragma once

#include <cstdint>

// Draws pseudo-random numbers in two ways from one seed. Rand() steps z_ and w_, so its answer
// depends on how often it was called; the forms that take a place change nothing and hash it with
// z_ alone. Places therefore keep their numbers only as long as neither SetSeed nor Rand() is
// called in between.
class gCRandom {
public:
    explicit gCRandom(uint64_t seed = 0) { SetSeed(seed); }
    void SetSeed(uint64_t seed) {
        z_ = static_cast<uint32_t>(seed);
        w_ = static_cast<uint32_t>(seed >> 32);
    }

    // All answers lie between 0 and 65535.
    uint32_t Rand() {
        z_ = 36969 * (z_ & 0xFFFF) + (z_ >> 16) + kAdd;
        w_ = 18000 * (w_ & 0xFFFF) + (w_ >> 16) + kGolden;
        return (z_ ^ w_) & 0xFFFF;
    }
    uint32_t Rand(uint32_t x) const { return fold(hash(x)); }
    uint32_t Rand(uint32_t x, uint32_t y) const {
        const uint32_t h = hash(x);
        return fold(((y * kAdd + kGolden) * h * (y + kGolden)) ^ h);
    }
    // Places are 16.16.
    uint32_t SNoise(uint32_t x) const {
        const uint32_t cell = x >> 16;
        return between(Rand(cell), Rand(cell + 1), x & 0xFFFF);
    }
    int32_t SNoise(int32_t x, int32_t y) const {
        // The shift rounds down below 0 too, so the noise runs on across it: -0x8000 lies half way
        // between cells -1 and 0.
        const auto h = static_cast<uint32_t>(x >> 16), v = static_cast<uint32_t>(y >> 16);
        const uint32_t down = static_cast<uint32_t>(y) & 0xFFFF;
        return static_cast<int32_t>(between(between(Rand(h, v), Rand(h, v + 1), down),
                                            between(Rand(h + 1, v), Rand(h + 1, v + 1), down),
                                            static_cast<uint32_t>(x) & 0xFFFF));
    }

private:
    static constexpr uint32_t kAdd = 214013, kGolden = 0x9E3779B9;

    uint32_t hash(uint32_t x) const { return ((x * kAdd + z_) * 0xD5B132B9u + 1103501489u) * (x + kGolden); }
    static uint32_t fold(uint32_t hash) { return (hash ^ (hash >> 16)) & 0xFFFF; }
    static uint32_t between(uint32_t a, uint32_t b, uint32_t t) {
        // Eases in and out, and 0x8000 stays 0x8000. Where b is below a the difference wraps, and
        // the last mask undoes that: from 100 to 0, half way gives 50.
        const uint32_t smooth = ((t * t >> 16) * (0x30000 - 2 * t)) >> 16;
        return (a + (((b - a) * smooth) >> 16)) & 0xFFFF;
    }

    uint32_t z_, w_;
};

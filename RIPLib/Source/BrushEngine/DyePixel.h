// A pixel of a watercolour layer: the amounts of three dyes, 0 to 1023 each.
#pragma once

#include <algorithm>
#include <cstdint>

class dyePixel {
public:
    static constexpr uint32_t kMost = 1023;

    dyePixel() = default;
    explicit dyePixel(uint32_t value) : value_(value) {}

    uint32_t Get() const { return value_; }
    void Put(uint32_t value) { value_ = value; }
    uint32_t GetCyan() const { return value_ >> 20 & kMost; }
    uint32_t GetMagenta() const { return value_ >> 10 & kMost; }
    uint32_t GetYellow() const { return value_ & kMost; }

    // The amounts must be in range.
    void Store(uint32_t cyan, uint32_t magenta, uint32_t yellow) { value_ = cyan << 20 | magenta << 10 | yellow; }
    // Larger amounts, and amounts below 0 with them, become the most there can be.
    void StoreLimit(uint32_t cyan, uint32_t magenta, uint32_t yellow) {
        Store(std::min(cyan, kMost), std::min(magenta, kMost), std::min(yellow, kMost));
    }

    // Where there is no room for all, the mixture keeps its hue.
    void Add(uint32_t cyan, uint32_t magenta, uint32_t yellow) {
        cyan += GetCyan(), magenta += GetMagenta(), yellow += GetYellow();
        const uint32_t most = std::max({cyan, magenta, yellow, kMost});
        Store(cyan * kMost / most, magenta * kMost / most, yellow * kMost / most);
    }

private:
    uint32_t value_ = 0;
};

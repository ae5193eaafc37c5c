// Values for places of a picture, of which a stroke comes to a few. They are 0 at first.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

template <typename Value>
class PlaceValues {
public:
    static constexpr int kSide = 64;
    using Block = std::array<Value, kSide * kSide>; // row by row

    Value& At(int x, int y) {
        return At(x, y, [](Block&, int, int) {});
    }
    // begin(block, x, y) sets the values of a new block, which begins there.
    template <typename Begin>
    Value& At(int x, int y, Begin begin) {
        const auto h = static_cast<uint16_t>(x), v = static_cast<uint16_t>(y);
        if (const int key = v / kSide << 16 | h / kSide; !last_ || key != last_key_) {
            const auto [found, is_new] = blocks_.try_emplace(last_key_ = key);
            last_ = &found->second;
            if (is_new) begin(*last_, x - h % kSide, y - v % kSide);
        }
        return (*last_)[v % kSide * kSide + h % kSide];
    }
    size_t blocks() const { return blocks_.size(); }

private:
    std::unordered_map<int, Block> blocks_;
    Block* last_ = nullptr;
    int last_key_ = 0;
};

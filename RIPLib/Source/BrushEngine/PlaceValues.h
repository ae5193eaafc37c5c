// Values for places of a picture, of which a stroke comes to a few. They are 0 at first.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

template <typename Value>
class PlaceValues {
public:
    Value& At(int x, int y) {
        const auto h = static_cast<uint16_t>(x), v = static_cast<uint16_t>(y);
        if (const int key = v / kSide << 16 | h / kSide; !last_ || key != last_key_) last_ = &blocks_[last_key_ = key];
        return (*last_)[v % kSide * kSide + h % kSide];
    }
    size_t blocks() const { return blocks_.size(); }

private:
    static constexpr int kSide = 64;
    using Block = std::array<Value, kSide * kSide>;

    std::unordered_map<int, Block> blocks_;
    Block* last_ = nullptr;
    int last_key_ = 0;
};

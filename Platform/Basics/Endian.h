// Stored records are big-endian. They are read and written field by field with these, never by copying a struct.
#pragma once

#include "Platform/Basics/Types.h"

#include <bit>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

// One number at any address, aligned or not. T is an integer or a floating-point type.
template <typename T>
T GetBig(const void* from) {
    const auto* bytes = static_cast<const uint8_t*>(from);
    if constexpr (std::is_floating_point_v<T>) {
        return std::bit_cast<T>(GetBig<std::conditional_t<sizeof(T) == 8, uint64_t, uint32_t>>(from));
    } else {
        std::make_unsigned_t<T> value = 0;
        for (size_t i = 0; i < sizeof(T); ++i)
            value = static_cast<std::make_unsigned_t<T>>((uint64_t{value} << 8) | bytes[i]);
        return static_cast<T>(value);
    }
}

template <typename T>
void PutBig(void* to, std::type_identity_t<T> value) {
    auto* bytes = static_cast<uint8_t*>(to);
    if constexpr (std::is_floating_point_v<T>) {
        using Bits = std::conditional_t<sizeof(T) == 8, uint64_t, uint32_t>;
        PutBig<Bits>(to, std::bit_cast<Bits>(value));
    } else {
        auto bits = static_cast<uint64_t>(value);
        for (size_t i = sizeof(T); i-- > 0; bits >>= 8)
            bytes[i] = static_cast<uint8_t>(bits);
    }
}

// Reads fields one after another. Beyond the end it yields zeros and remembers it in `Good`, so that a record can be
// read whole and judged once.
class BigReader {
public:
    BigReader(const void* data, size_t size) : data_(static_cast<const uint8_t*>(data)), size_(size) {}
    explicit BigReader(std::span<const uint8_t> data) : BigReader(data.data(), data.size()) {}

    template <typename T>
    T Get() {
        const uint8_t* at = Take(sizeof(T));
        return at ? GetBig<T>(at) : T{};
    }
    uint8_t Byte() { return Get<uint8_t>(); }
    int16_t Short() { return Get<int16_t>(); }
    uint16_t UShort() { return Get<uint16_t>(); }
    int32_t Int() { return Get<int32_t>(); }
    uint32_t UInt() { return Get<uint32_t>(); }
    Rect GetRect() {
        Rect r;
        r.top = Short(), r.left = Short(), r.bottom = Short(), r.right = Short();
        return r;
    }
    // The bytes behind a length byte; empty when they are cut off.
    std::string_view Pascal() { return Text(Byte()); }
    std::string_view Text(size_t count) {
        const uint8_t* at = Take(count);
        return at ? std::string_view(reinterpret_cast<const char*>(at), count) : std::string_view();
    }
    std::span<const uint8_t> Bytes(size_t count) {
        const uint8_t* at = Take(count);
        return at ? std::span(at, count) : std::span<const uint8_t>();
    }

    void Skip(size_t count) { Take(count); }
    void Seek(size_t position) {
        good_ = good_ && position <= size_;
        position_ = good_ ? position : size_;
    }
    size_t Position() const { return position_; }
    size_t Left() const { return size_ - position_; }
    bool Good() const { return good_; }

private:
    const uint8_t* Take(size_t count) {
        if (!good_ || count > size_ - position_) {
            good_ = false;
            position_ = size_;
            return nullptr;
        }
        position_ += count;
        return data_ + position_ - count;
    }

    const uint8_t* data_;
    size_t size_;
    size_t position_ = 0;
    bool good_ = true;
};

// Builds a record field by field.
class BigWriter {
public:
    template <typename T>
    BigWriter& Put(std::type_identity_t<T> value) {
        bytes_.resize(bytes_.size() + sizeof(T));
        PutBig<T>(bytes_.data() + bytes_.size() - sizeof(T), value);
        return *this;
    }
    BigWriter& Byte(uint8_t value) { return Put<uint8_t>(value); }
    BigWriter& Short(int value) { return Put<uint16_t>(static_cast<uint16_t>(value)); }
    BigWriter& Int(uint32_t value) { return Put<uint32_t>(value); }
    BigWriter& PutRect(const Rect& r) { return Short(r.top).Short(r.left).Short(r.bottom).Short(r.right); }
    BigWriter& Text(std::string_view text) {
        bytes_.insert(bytes_.end(), text.begin(), text.end());
        return *this;
    }
    BigWriter& Bytes(std::span<const uint8_t> data) {
        bytes_.insert(bytes_.end(), data.begin(), data.end());
        return *this;
    }
    // A length byte and the text, cut at 255 bytes.
    BigWriter& Pascal(std::string_view text) {
        text = text.substr(0, 255);
        return Byte(static_cast<uint8_t>(text.size())).Text(text);
    }
    BigWriter& Zeros(size_t count) {
        bytes_.resize(bytes_.size() + count);
        return *this;
    }

    // Fills in a count or offset that was not known when its place was written.
    template <typename T>
    void PatchAt(size_t position, std::type_identity_t<T> value) {
        PutBig<T>(bytes_.data() + position, value);
    }
    size_t Size() const { return bytes_.size(); }
    const std::vector<uint8_t>& Data() const { return bytes_; }
    std::vector<uint8_t> Release() { return std::move(bytes_); }

private:
    std::vector<uint8_t> bytes_;
};

/*
 * Turns items between their native layout in memory and the bytes that a session holds, so that
 * the stored form doesn't depend on the machine's byte order or on struct padding. Whole numbers
 * are stored high byte first, doubles as 80-bit numbers. store_item and restore_item choose by the
 * same type codes and must keep matching layouts, and stored_size has to agree with what
 * store_item appends.
 */
#include "Source/Scripting/ItemFormat.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FixMath.h"

#include <cstring>

namespace {

constexpr int32_t kStoredDistortionSize = 4 + 33 * kStoredDoubleSize;

// The words of an 80-bit number have their low byte first.
void store_double(std::vector<uint8_t>& out, double value) {
    // A word 0x3FFF goes out as FF, then 3F, the opposite of the order in store_numbers.
    Extended80 extended;
    dtox80(&value, &extended);
    for (const uint16_t word : extended.words) {
        out.push_back(static_cast<uint8_t>(word));
        out.push_back(static_cast<uint8_t>(word >> 8));
    }
}

double restore_double(const uint8_t* stored) {
    Extended80 extended;
    for (int i = 0; uint16_t & word : extended.words) {
        word = static_cast<uint16_t>(stored[i] | stored[i + 1] << 8);
        i += 2;
    }
    return x80tod(&extended);
}

template <typename T>
void store_numbers(std::vector<uint8_t>& out, const void* data, int32_t size) {
    // The old end is noted before the resize, since the numbers go behind what out already holds.
    // A remainder smaller than T isn't stored: 7 bytes of 16-bit numbers give 3 numbers, 6 bytes.
    const size_t at = out.size(), count = static_cast<size_t>(size) / sizeof(T);
    out.resize(at + count * sizeof(T));
    for (size_t i = 0; i < count; ++i) {
        T value;
        // Copied bytewise, so data needn't be aligned for T.
        std::memcpy(&value, static_cast<const char*>(data) + i * sizeof(T), sizeof(T));
        PutBig<T>(out.data() + at + i * sizeof(T), value);
    }
}

template <typename T>
void restore_numbers(const uint8_t* stored, void* destination, int32_t size) {
    for (size_t i = 0; i < static_cast<size_t>(size) / sizeof(T); ++i) {
        const T value = GetBig<T>(stored + i * sizeof(T));
        std::memcpy(static_cast<char*>(destination) + i * sizeof(T), &value, sizeof(T));
    }
}

} // namespace

// For a double, a distortion or a header the size argument is ignored, as their stored length is
// fixed.
int32_t stored_size(int32_t size, int16_t type) {
    switch (type) {
    case kItemDouble:
        return kStoredDoubleSize;
    case kItemDistortion:
        return kStoredDistortionSize;
    case kItemHeader:
        return kTokenHeaderSize;
    default:
        return size;
    }
}

void store_item(std::vector<uint8_t>& out, const void* data, int32_t size, int16_t type) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    switch (type) {
    case kItemShorts:
        return store_numbers<uint16_t>(out, data, size);
    case 2:
    case kItemLongs:
    case 4:
        return store_numbers<uint32_t>(out, data, size);
    case kItemDouble:
        return store_double(out, *static_cast<const double*>(data));
    // The fields go out one by one: token at byte 0, flags at 2, length at 4. restore_item reads
    // the same places.
    case kItemHeader: {
        const auto& header = *static_cast<const token_header*>(data);
        store_numbers<int16_t>(out, &header.token, 2);
        store_numbers<uint16_t>(out, &header.flags, 2);
        return store_numbers<int32_t>(out, &header.length, 4);
    }
    case kItemDistortion:
        // Four zero bytes stand for the head, whose value isn't kept; restore_item sets it to 0.
        out.insert(out.end(), 4, 0);
        for (const double value : static_cast<const distortion_item*>(data)->values)
            store_double(out, value);
        return;
    default:
        out.insert(out.end(), bytes, bytes + size);
    }
}

void restore_item(const uint8_t* stored, void* destination, int32_t size, int16_t type) {
    switch (type) {
    case kItemShorts:
        return restore_numbers<uint16_t>(stored, destination, size);
    case 2:
    case kItemLongs:
    case 4:
        return restore_numbers<uint32_t>(stored, destination, size);
    case kItemDouble:
        *static_cast<double*>(destination) = restore_double(stored);
        return;
    case kItemHeader:
        *static_cast<token_header*>(destination) = {GetBig<int16_t>(stored), GetBig<uint16_t>(stored + 2),
                                                    GetBig<int32_t>(stored + 4)};
        return;
    case kItemDistortion: {
        auto& item = *static_cast<distortion_item*>(destination);
        item.head = 0;
        // Value n starts at 4 + n * kStoredDoubleSize, behind the bytes of the head.
        for (int i = 0; double& value : item.values)
            value = restore_double(stored + 4 + kStoredDoubleSize * i++);
        return;
    }
    default:
        std::memcpy(destination, stored, static_cast<size_t>(size));
    }
}

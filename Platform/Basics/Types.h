// The value types that every layer shares. Old "long" is 32 bits here, and the word does not appear in our code.
// A guard by name: the compiler does not know this file again in a precompiled header that comes out of its cache.
#ifndef PLATFORM_BASICS_TYPES_H
#define PLATFORM_BASICS_TYPES_H

#include <cstddef>
#include <cstdint>

using Boolean = bool;
using Fixed = int32_t; // 16.16
using Fract = int32_t; // 2.30
using OSErr = int16_t;
using OSStatus = int32_t;
using OSType = uint32_t; // four characters, the first in the highest byte
using ResType = OSType;
using UniChar = char16_t;
using UInt8 = uint8_t;
using SInt16 = int16_t;
using UInt16 = uint16_t;
using SInt32 = int32_t;
using UInt32 = uint32_t;

using Ptr = char*;
using Handle = char**; // a master pointer to a block that keeps its size; see Memory.h

// Text of at most 255 Mac Roman bytes behind a length byte.
using StringPtr = unsigned char*;
using ConstStr255Param = const unsigned char*;
using Str255 = unsigned char[256];
using Str63 = unsigned char[64];
using Str31 = unsigned char[32];

struct Point {
    int16_t v = 0;
    int16_t h = 0;
    friend bool operator==(const Point&, const Point&) = default;
};

// Right and bottom lie outside.
struct Rect {
    int16_t top = 0;
    int16_t left = 0;
    int16_t bottom = 0;
    int16_t right = 0;
    friend bool operator==(const Rect&, const Rect&) = default;
};

struct RGBColor {
    uint16_t red = 0;
    uint16_t green = 0;
    uint16_t blue = 0;
    friend bool operator==(const RGBColor&, const RGBColor&) = default;
};

// Result codes that callers compare with; each manager's header adds its own.
inline constexpr OSErr noErr = 0;
inline constexpr OSErr paramErr = -50;
inline constexpr OSErr memFullErr = -108;

inline constexpr int32_t kFixedOne = 0x10000;

#endif

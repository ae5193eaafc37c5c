// A pixel as a word 0xTTRRGGBB. The top byte tells how far it lies outside the selection in a document, and how clear
// it is in a layer.
#pragma once

#include <cstdint>

inline constexpr uint32_t kColourBits = 0x00FFFFFF;
inline constexpr uint32_t kTopBits = 0xFF000000;
inline constexpr uint32_t kUnselectedBits = kTopBits; // with a colour: a document's pixel outside the selection

inline constexpr uint32_t kWhitePixel = 0x00FFFFFF;
inline constexpr uint32_t kClearPixel = 0xFF000000;
inline constexpr uint32_t kClearWhitePixel = 0xFFFFFFFF;

constexpr uint32_t top_byte(uint32_t pixel) { return pixel >> 24; }
constexpr uint32_t with_top_byte(uint32_t pixel, uint32_t byte) { return (pixel & kColourBits) | byte << 24; }

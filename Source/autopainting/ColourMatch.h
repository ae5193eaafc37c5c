// Moves the mean and the spread of a picture's lightness and colour differences towards those of another picture or of
// a scheme.
#pragma once

#include "Source/ToneEffects/EffectFrame.h"

#include <array>

struct ChannelStatistics {
    double mean = 0, deviation = 0;
    bool operator==(const ChannelStatistics&) const = default;
};
using ColourStatistics = std::array<ChannelStatistics, 3>; // of Y, Cb and Cr, from 0 to 255

struct UnderpaintingColorScheme {
    ColourStatistics aim;
    // How far the picture goes towards the aim, and factors on the resulting deviations.
    double lumWeight = 1, lumSpread = 1, colourWeight = 1, colourSpread = 1;
};

// Y stands in the place of red, Cb of green and Cr of blue; the top byte stays.
uint32_t RGB2YCbCr(uint32_t pixel);
uint32_t YCbCr2RGB(uint32_t pixel);
ColourStatistics GetChannelStatistics(const EffectPass& pass);

bool MatchColourToPreset(const UnderpaintingColorScheme& scheme, const EffectPass& pass, bool show_progress = false);
// 2 to 7 are the built-in schemes, and from 9 on the open documents; other numbers change nothing.
inline constexpr int kFirstDocumentScheme = 9;
bool DoColorMatch(const EffectPass& pass, int scheme);
ColourStatistics ColoursOfDocument(int scheme);            // all 0 for other schemes
void MatchSample(std::span<uint32_t> colours, int scheme); // for a small picture of a built-in one

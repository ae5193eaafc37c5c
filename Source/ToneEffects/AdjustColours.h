// Shifts hue, saturation and lightness, everywhere alike or as strongly as a second picture says. All three count in
// twelve bits, as rgb2hsv2 gives them.
#pragma once

#include "Source/ToneEffects/EffectSources.h"

#include <array>

struct hue_shift_settings {
    Fixed hue = 0;                   // in turns
    Fixed saturation = 0, value = 0; // logarithms of factors
    int16_t source = 1;              // 1 none, 2 paper, 3 luminance, 4 that of the clone source, from 6 on the masks
};

class HueShift {
public:
    explicit HueShift(const hue_shift_settings& settings);

    // The weights of a row, or none when the shift is the same everywhere.
    std::span<const uint8_t> Weights(const EffectPass& pass, int row, std::span<const uint32_t> pixels);
    uint32_t Shifted(const uint16_t* hsv) const;
    uint32_t Shifted(const uint16_t* hsv, int weight) const;

private:
    using Table = std::array<uint16_t, 4096>;
    static Table PowerTable(Fixed amount);
    static Table SaturationTable(Fixed amount);

    int32_t hue_;
    Table sat_gamma_table, val_gamma_table;
    EffectSource source_;
};

// A source that is gone meanwhile, like a deleted channel, gives way to none.
void forget_missing_source(hue_shift_settings& settings);

// Everywhere by as much, without undo and progress.
void shift_colours(const EffectPass& pass, double hue, double saturation, double value);

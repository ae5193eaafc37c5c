// How near colours are to a chosen one, and the shift of those that are near.
#pragma once

#include "Source/ToneEffects/AdjustColours.h"

// In levels of 4096: all within extent - soft is near, nothing beyond extent + soft.
struct colour_reach {
    int extent = 0, soft = 0;
};

class NearColours {
public:
    NearColours(uint32_t colour, const std::array<colour_reach, 3>& reaches); // of hue, saturation and value
    // From 16.16 extents, each followed by the share of it that is soft.
    static NearColours Around(uint32_t colour, const Fixed (&extents_and_edges)[6]);

    Fixed Nearness(uint32_t pixel, const uint16_t* hsv) const; // 0 to 1.0

private:
    std::array<std::array<Fixed, 4096>, 3> tables_;
    bool is_grey_ = false, has_hue_ = false; // the chosen colour; a dark one may pass for both
    Fixed any_hue_ = 0;                      // how near the opposite hue is
};

struct selected_shift_settings {
    hue_shift_settings shift;
    Fixed reach[6] = {13107, 6554, 65536, 32768, 65536, 32768};
    uint32_t colour = 0;
};
extern selected_shift_settings selcc_settings;

bool selcc_rect(const EffectPass& pass);

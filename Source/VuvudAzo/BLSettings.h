// What the brush creator remembers from run to run, in the settings file.
#pragma once

#include "Platform/Basics/Types.h"

struct BLSettings {
    int32_t version = 1;
    int32_t current_tab = 0;
    float randomizer_amount = 0;
    Rect window_bounds;
    uint32_t user_color = 0;
    int32_t panel_count = 0;
    int32_t panel_order[20] = {}; // numbers of cards
    int32_t selected_panel = 0;
    Str63 target_category = {}, target_variant = {}; // of the transposer
};
static_assert(sizeof(BLSettings) == 240);

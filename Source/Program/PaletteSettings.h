// The record of the settings file that holds the colour around pictures.
#pragma once

#include <cstdint>

struct palettes_settings {
    static constexpr uint32_t kUsualBackground = 0xCACACA; // stands for the colour of the present look

    int16_t options[5] = {1, 1, 1, 0, 0}; // only kept
    uint32_t background = kUsualBackground;
};

palettes_settings read_palettes_settings();
void write_palettes_settings(const palettes_settings& settings);

// Shows that colour around all pictures: at the start, in another workspace, and when the look may have changed.
void apply_window_background();

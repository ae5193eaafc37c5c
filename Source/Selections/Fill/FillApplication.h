// Filling areas, and what a click of the paint bucket fills. Places are those of the document.
#pragma once

#include "Source/Selections/Fill/FillBitset.h"

enum class Through : uint8_t { everything, selection, outside_of_selection };

// Fills pixels with the source, and a mask with its luminance: as one step of undo, or into the preview of a dialog. A
// gradient spans what is filled. False when the source cannot be had.
bool fill_area(const PixelTarget& target, const Rect& area, Through through, double opacity, bool preview,
               int16_t command);

enum class WhatToFill : uint8_t { document, selection, region, cel, rectangle, channel_selection, channel_rectangle };

struct bucket_settings {
    int16_t layer_to_fill = 0; // 1 cels, else the image
    int16_t tolerance = 32;
    int16_t feather = 0;
    bool antialias = true;
    bool do_lockout = false;
    uint32_t lockout_pix = 0;
    Fixed mask_threshold = kFixedOne * 3 / 5; // how clear a cel must be, 0 to 1: thin lines half cover two pixels
    bool operator==(const bucket_settings&) const = default;
};
extern bucket_settings bucket;

// Regions are searched within the limit. Without from_click the seed is tested against the selection's paths instead of
// its pixels, and what lies between lines is filled past the selection. False when nothing could be done. Around a
// region that was found lies `found`.
bool fillmain(const PixelTarget& target, WhatToFill what, Point seed, const Rect& limit, bool from_click,
              Rect* found = nullptr);

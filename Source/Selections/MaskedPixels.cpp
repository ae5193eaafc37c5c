#include "Source/Selections/MaskedPixels.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"

namespace {

uint16_t weight_of(uint32_t pixel) { return static_cast<uint16_t>((pixel >> 24) * 257); }

} // namespace

void mask_restore(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n) {
    for (int i = 0; i < n; ++i)
        new_row[i] = (old_row[i] & 0xFF000000) | mix_colors(new_row[i], old_row[i], weight_of(mask_row[i]));
}

void mask_restore(uint32_t* new_row, const uint32_t* old_row, int16_t n) { mask_restore(new_row, old_row, old_row, n); }

void mask_restore_alpha(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n) {
    for (int i = 0; i < n; ++i)
        new_row[i] = mix_colors_mask(new_row[i], old_row[i], weight_of(mask_row[i]));
}

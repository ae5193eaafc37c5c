// Putting old pixels back where a mask protects them.
#pragma once

#include <cstdint>

// The top bytes of mask_row, or of old_row, say how much of the old colour comes back: 255 all of it.
void mask_restore(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n);
void mask_restore(uint32_t* new_row, const uint32_t* old_row, int16_t n);
void mask_restore_alpha(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n);

// Filling and copying the pixels of pictures.
#pragma once

#include "Source/Document/Picture.h"

void fill_picture_rect(picture* p, const Rect* r, uint32_t color, bool replace_transparency, bool progress);

// Copies a rectangle of colours, with wet paint; only the bits of channel_mask change.
void blit_pd(const Rect* src_rect, int dst_h, int dst_v, uint32_t channel_mask, picture* src, picture* dst);

// Row writers that obey the selection of the active document.
void pic_put_obey_frisket(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* mask_row);
void restore_frisket_mask(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* saved,
                          bool alpha);

// A row as it was before the newest undo step.
void pb_get_xundo(canvas* doc, int16_t row, int16_t col, int16_t n, uint32_t* out);

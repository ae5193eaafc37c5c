// Filling and copying the pixels of pictures.
#pragma once

#include "RIPLib/Source/Raster/PixelWords.h"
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

// Between the document and the planes of a picture.
Rect own_rect(const picture& p, Rect in_document);
Rect document_rect(const picture& p, Rect own);

// A layer's pixel made clearer or less clear. Where nothing was painted it stays the plain clear pixel, which hidden
// paint never is.
constexpr uint32_t with_transparency(uint32_t pixel, uint32_t byte) {
    constexpr uint32_t kHiddenBlack = kClearPixel + 1;
    if (pixel == kClearPixel) return pixel;
    const uint32_t changed = with_top_byte(pixel == kHiddenBlack ? 0 : pixel, byte);
    return changed == kClearPixel ? kHiddenBlack : changed;
}

// Two pixels of a layer: a colour counts as much as it covers, and what is clear has none.
uint32_t mix_paint(uint32_t from, uint32_t to, uint16_t weight);

// The top bytes of mask_row, or of old_row, say how much of the old colour comes back: 255 all of it.
void mask_restore(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n);
void mask_restore(uint32_t* new_row, const uint32_t* old_row, int16_t n);
void mask_restore_alpha(uint32_t* new_row, const uint32_t* old_row, const uint32_t* mask_row, int16_t n);

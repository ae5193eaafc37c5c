// What is selected in a document.
#pragma once

#include "RIPLib/Source/Raster/PixelWords.h"

struct canvas;
struct picture;

// The top byte of a document's pixel tells how far it lies outside the selection.
inline constexpr uint32_t kUnselected = 255;
constexpr uint32_t selected_amount(uint32_t pixel) { return kUnselected - top_byte(pixel); }
constexpr bool counts_as_selected(uint32_t pixel) { return top_byte(pixel) < 128; } // for outlines and hits

// is_rect tells whether the selection is a plain rectangle.
bool is_selection(canvas* doc, bool* is_rect);
bool is_floating(canvas* doc); // a layer is current
// Whether any selection path, also inside groups, is selected or part of the selection.
bool are_selected_friskets(const picture* p);
bool are_rendered_friskets(const picture* p);

// Whether painting keeps to the selection.
enum DrawingMode : int16_t { kDrawAnywhere, kDrawOutside, kDrawInside };
// Of the current document. Where nothing is selected it is always kDrawAnywhere.
int16_t get_pencil_value();

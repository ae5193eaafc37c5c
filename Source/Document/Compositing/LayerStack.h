// The flattened image of a document, a row, a column, a rectangle or a few pixels at a time. The window has its own
// way, see CanvasDisplay.h.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;
struct cruiser_group;
struct layer;
struct layer_mask;
struct picture;

// Start-up: the span buffers. A span has at most 16384 pixels.
bool composite_init();
// Before each pass over a document.
void composite_start();

// A hidden canvas is bare paper here, unless its paint is to count all the same.
extern bool hidden_canvas_counts;
bool canvas_counts(const canvas& doc);

// One row. With marked_only, shapes and text come only when they carry the raster mark.
void pb_get_composited(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out, bool marked_only);
// The rows of a whole document, which doesn't change meanwhile. They are made tile by tile, layer after layer: when
// memory is short, the tiles that a single row needs of all layers aren't there together, and would be read for each
// row.
class CompositedRows {
public:
    explicit CompositedRows(canvas& doc) : doc_(doc) {}
    std::span<uint32_t> At(int y);

private:
    canvas& doc_;
    int top_ = -1;
    std::vector<uint32_t> rows_, block_;
};
// All of them, from the top.
void for_composited_rows(canvas& doc, const std::function<void(int16_t y, std::span<uint32_t> row)>& take);
// The row may reach beyond the document, where the window background shows.
void pb_get_composited_extended(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out);
// Only what lies below an item; everything when the item is not in the document.
void pb_get_composited_below_floater(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count,
                                     uint32_t* out);

// One row without the light of impasto, below an item or all of it.
void pb_get_colors_composited(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count, uint32_t* out);

// A whole row for the document's thumbnail: unlit, no layer shown as its mask, and a hidden canvas as white.
void pb_get_thumbnail_row(canvas* doc, int16_t row, uint32_t* out);

// What a group holds at one pixel of the document, on white.
uint32_t composite_group_pixel(cruiser_group* group, int16_t row, int16_t col);
// Lays what an item, or all of a group, shows of a row of the document, which begins at the column, onto these pixels.
void lay_item(cruiser* item, int16_t row, int16_t col, std::span<uint32_t> onto);
// How clear an item is where it was laid on black and on white: the less it covers, the more the two differ.
uint32_t clear_between(uint32_t on_black, uint32_t on_white);
// The same for a row of items, from the bottom up, along a row of the document: 255 where all below them shows.
std::vector<uint8_t> clear_along(std::span<cruiser* const> items, int16_t row, int16_t col, int count);

// Down a column from row.
void pb_get_column_composited(canvas* doc, int16_t row, int16_t col, int16_t count, uint32_t* out, bool marked_only);
void pb_get_column_composited_below_floater(canvas* doc, cruiser* stop, int16_t row, int16_t col, int16_t count,
                                            uint32_t* out);

// A rectangle of the document, as large as the bitmap.
void pb_get_composited_bitmap(canvas* doc, uint32_t* out, int16_t height, int16_t width, const Rect* area);
// The same with the result of an effect in place of the pixels of one item. The preview's top bytes are filled in.
void pb_get_composited_bitmap_preview(canvas* doc, uint32_t* out, int16_t height, int16_t width, const Rect* area,
                                      uint32_t* preview, bool modifies_mask, picture* previewed);

// The 2 by 2 pixels around a 16.16 position, below an item, with the fractions for blending them.
void pb_get_tmap_comp_neighborhood_below_floater(canvas* doc, cruiser* stop, Fixed x, Fixed y, uint32_t* upper,
                                                 uint32_t* lower, uint16_t* fx, uint16_t* fy);

// The mask that hides parts of an item; null without one in force.
const layer_mask* mask_in_force(const cruiser* item);
// Whether a layer covers what is below with its clear pixels, up to its bounds.
bool shows_clear_pixels(const layer& item);
// What is drawn for an item: shapes and texts under a mask have a picture of themselves, which is made anew
// when they have changed.
cruiser* drawn_item(cruiser* item);

// One layer by itself, lit by its own depth.
void pb_get_layer_rendered(canvas* doc, picture* layer, int16_t row, int16_t col, int16_t count, uint32_t* out);

// The span buffers, shared with the depth compositing.
inline constexpr int kLongestSpan = 16384;
extern uint32_t* itembuf;
extern uint32_t* itembuf2;
extern uint32_t* itemdepth;

// Making, reverting and measuring pictures. Sizes are height first; a document
// has 1 to 16382 pixels on each side.
#pragma once

#include "Platform/Basics/Files.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/Picture.h"

inline constexpr int16_t kLargestSide = 16382;

// A new document, or null.
canvas* make_picture(int16_t height, int16_t width, const FSSpec* file, uint32_t color, bool busy_cursor);
canvas* make_picture_givendb(int16_t height, int16_t width, const FSSpec* file, picture_database db, uint32_t color,
                             bool busy_cursor);

// A layer without margin; the second form builds it in a layer object that the caller made.
layer* make_picture_scrap(int16_t height, int16_t width, uint32_t color);
layer* make_picture_scrap(layer* target, int16_t height, int16_t width, uint32_t color);

// A layer for a rectangle of the document, whose planes reach at least 50 pixels beyond both. The caller sets its
// offsets to the rectangle's corner less origin_h and origin_v, and its bounds to the rectangle.
layer* make_floating_picture(canvas* doc, const Rect* r, uint32_t color);

// An empty layer with these bounds and a margin, linked nowhere; null when memory is short or it would be too large.
layer* make_layer_over(canvas* doc, const Rect& bounds, uint32_t fill = kClearPixel);

inline void dispose_picture(picture* p) { dispose_cruiser(p); }
inline void dispose_picture_scrap(picture* p) { dispose_cruiser(p); }

// A source of reference layers and its halved copies.
struct pyramid {
    std::vector<picture*> levels; // the source first, shared; each of the others is half as large as the one before
    int use_count = 1;
};
void share_pyramid(pyramid* levels);   // one more layer shows them
void dispose_pyramid(pyramid* levels); // one less

bool new_pixels(picture_database& db, picture* owner, int height, int width, uint32_t color); // false without memory
void database_new_picture(picture_database& db, picture* owner);

// The smallest document rectangle with all pixels that are not clear, nor hidden by the mask; false when all are.
bool compute_minimum_picture_bounds(picture* p, Rect* out, const layer_mask* mask = nullptr);
// First and last tiles with content in any plane.
bool find_layer_tile_bounds(picture* p, int& top, int& left, int& bottom, int& right);
// Shrinks r to the values whose masked bits differ from the database's background.
bool find_database_bounds(picture_database& db, Rect& r, uint32_t mask);
// Whether any value's masked bits differ from it, also where tiles remain of paint that was undone or erased.
bool has_content(const picture_database& db, uint32_t mask = 0xFFFFFFFF);
bool is_blank(const layer& item); // without paint of any kind
// Where a layer's planes have paint, be it only thick or wet; empty where there is none. Tiles that are left of undone
// paint don't count.
Rect painted_part(layer& item);
// No work to lose: a page without a file, with nothing on it or to redo but perhaps a selection.
bool is_blank_page(const canvas& doc);

void recompute_mask_bounds(layer* item, bool keep_mask);

// Keep the planes of a floating layer between 50 and 289 pixels beyond the document on every side.
void normalize_orphan_layer_border(layer* item, int doc_height, int doc_width);
void normalize_layer_border(layer* item);
// Adds rows and columns of tiles on the sides of a layer, or takes them away; its pixels stay in place.
void add_layer_tiles(layer* item, int above, int before, int below, int after);

void resume_mem_with_mainbuf();

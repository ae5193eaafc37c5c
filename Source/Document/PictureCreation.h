// Making, reverting and measuring pictures, and filling and copying their pixels. Sizes are height first; a document
// has 1 to 16382 pixels on each side.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Document/Picture.h"

class ITile;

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

inline void dispose_picture(picture* p) { dispose_cruiser(p); }
inline void dispose_picture_scrap(picture* p) { dispose_cruiser(p); }

void database_new_picture(picture_database& db, picture* owner);

// Empties the active document so that a file can be read into it again.
canvas* revert_picture(int16_t height, int16_t width, const FSSpec* file, bool force);

// The smallest document rectangle with all pixels that are not clear; false when all are.
bool compute_minimum_picture_bounds(picture* p, Rect* out);
// First and last tiles with content in any plane.
bool find_layer_tile_bounds(picture* p, int& top, int& left, int& bottom, int& right);
// Shrinks r to the values whose masked bits differ from the database's background.
bool find_database_bounds(picture_database& db, Rect& r, uint32_t mask);

void recompute_mask_bounds(layer* item, bool keep_mask);

// Keep the planes of a floating layer between 50 and 289 pixels beyond the document on every side.
void normalize_orphan_layer_border(layer* item, int doc_height, int doc_width);
void normalize_layer_border(layer* item);
// Adds rows and columns of tiles on the sides of a layer, or takes them away; its pixels stay in place.
void add_layer_tiles(layer* item, int above, int before, int below, int after);

void fill_picture_rect(picture* p, const Rect* r, uint32_t color, bool replace_transparency, bool progress);

// Copies a rectangle of colour pixels; only the bits of channel_mask change.
void blit_pd(const Rect* src_rect, int dst_h, int dst_v, uint32_t channel_mask, picture* src, picture* dst);

// Row writers that obey the selection of the active document.
void pic_put_obey_frisket(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* mask_row);
void restore_frisket_mask(picture* p, int16_t row, int16_t col, int16_t n, uint32_t* pixels, uint32_t* saved,
                          bool alpha);

// A row as it was before the newest undo step.
void pb_get_xundo(canvas* doc, int16_t row, int16_t col, int16_t n, uint32_t* out);

// Whether a long redraw should stop: a click or a key waits. Spaces are swallowed.
bool test_view_abort();

void draw_ghosts(canvas* doc);
void resume_mem_with_mainbuf();
void memory_info();

// Two scratch buffers borrowed as whole tiles.
class CBufferGuard {
public:
    CBufferGuard() = default;
    CBufferGuard(const CBufferGuard&) = delete;
    CBufferGuard& operator=(const CBufferGuard&) = delete;
    ~CBufferGuard() = default;

    bool CreateBuffers();
    void DestroyBuffers();
    uint32_t* Pixels() const;
    uint8_t* MaskBytes() const;

private:
    ITile* tiles[2] = {};
};

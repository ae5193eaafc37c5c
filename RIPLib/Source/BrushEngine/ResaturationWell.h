// The colour that a brush carries from dab to dab, the colour that it takes from a clone source, and the paper and
// clone offsets of each dab.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/Raster/PictureView.h"

struct BrushDefinitionRecord;

// On a layer that stays as clear as it is, a brush takes up the layer's own paint, however thin, and none where there
// is none. The paint that brushes carry has its clearness in the top byte there, and 0 elsewhere.
bool keeps_clear();
Selected selected_at(int h, int v); // a place of the document
// What a selection protects gives off no paint either: it would stain what is selected. Nor does the rim, where a
// smooth outline keeps nearly all of the colour outside.
bool gives_off_paint(int h, int v);
bool only_changes_paint(const BrushDefinitionRecord&); // makes it lighter or darker
float opacity_of_paint(uint32_t paint);
inline constexpr uint32_t kNoPaint = 0xFF000000;

// The well's colour at a stroke's start. map: the point must be mapped into the clone source first.
uint32_t well_init(BrushSavePnt*, uint32_t color, bool from_clone, bool map);
// Before a dab: mixes the colour left by the last one into the brush colour.
void well_preproc(Point, Fixed radius, uint32_t last_color, float resat, BrushTrackingState*);
bool brush_carries_paint(); // for this dab
// After a dab: takes up colour from under it. Answers what is left for the next dab.
uint32_t well_postproc(BrushTrackingState*);
void clone_sample_color(const FixedPoint* position);

// The clone source's colour that belongs to a place on the drawing picture, averaged over the dab's radius, and how
// light it is, up to 1.0. There must be a clone source.
uint32_t clone_color_under(Point);
Fixed clone_lightness(uint32_t color);
// A place on the drawing picture as one of its document.
Point to_document(Point);
// A pixel's colour as it looks on white paper.
uint32_t over_white(uint32_t pixel);

int32_t update_grain_offsets();
int32_t update_clone_offsets(Point, bool jitter);
// How far the clone source runs ahead along the stroke while clone following is on.
extern Fixed clone_following_amount;
// n paper values from a picture position on; good until the next call.
const uint8_t* brush_get_grain(int h, int v, int n);

int32_t get_clone_info(picture** source, int16_t* delta_h, int16_t* delta_v, bool* wraps);
int32_t get_brush_buffers(uint32_t** clone, int16_t* height, int16_t* width, uint32_t** composite,
                          int16_t* composite_width);

// Rectangles of a plane; nothing happens unless they lie inside it.
void pb_get_rect(IPictureDatabase*, const Rect*, uint32_t* pixels);
void pb_put_rect(IPictureDatabase*, const Rect*, const uint32_t* pixels);

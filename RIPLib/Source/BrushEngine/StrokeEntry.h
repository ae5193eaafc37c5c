// How a stroke enters the engine: its first point, every further point, its end. Points become evenly spaced dabs, and
// every dab goes the same way down:
//
//   StrokeEntry     spaces the dabs along the stroke
//   DabPlacing      gives a dab its pen, colour and strength, and stores it, on all sides where the picture repeats
//   TileWalk        goes through the tiles that it touches and saves each for undo: the store procedures
//   SpanProcedures  cut it into runs of pixels within a tile: the tile procedures
//   CanvasVectors   mix its paint into a run: the vector procedures; dyes, wet paint, depth and masks have their own
//
// PenType chooses the procedures by the brush's method, and DabBuilding makes the pens, whenever the brush changes.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/ImageHose.h"

// What the stroke driver says with every point.
struct StrokeParams {
    Fixed ox = 0; // offset of a played-back stroke
    Fixed oy = 0;
    Fixed px = 0; // offset of a sub-stroke, in dab radii
    Fixed py = 0;
    uint32_t color = 0;               // of the sub-stroke being replayed
    Fixed* direc = nullptr;           // the engine writes the stroke's direction here
    bool playback = false;            // with an offset
    bool replaying = false;           // a recorded stroke
    bool stroking_selections = false; // no undo step is opened
    bool faint_erasers = false;       // as older scripts know them
};

Point nearest_pixel(const BrushSavePnt&);

// Before the first point: what the brush carries is what lies there. map: a clone source has that in another place.
void load_wells(BrushSavePnt first, uint32_t color, bool from_clone, bool map);
// option: the option key is down.
void BrushEngine_brush_first_point(BrushSavePnt*, StrokeParams&, StructuredCloneParams&, bool option);
void BrushEngine_brush_next_point(BrushSavePnt*, StrokeParams&, StructuredCloneParams&, bool option);
void BrushEngine_brush_draw_end();

// One dab for effects that paint without a stroke. Size, angle, grain, opacity and ranks are fractions from 0 to 1.0;
// painted receives the dab's rectangle.
void dab_of_paint(const FixedPoint* position, Rect* painted, Fixed size, Fixed angle, Fixed grain, Fixed opacity,
                  uint32_t rank1, uint32_t rank2, uint32_t rank3, bool keep_angle, StructuredCloneParams&);
// The largest rectangle that a dab can cover around its point; an image hose item has the given width and height.
void dab_max_rect(Rect*, int16_t width, int16_t height);
// Tells a watercolour layer that a part of it got wet.
void dab_wet_paint_update(Rect*);

// Lays one dab of a stroke. evaluate_pen picks its size and angle: null while an angle has no direction yet.
void output_point(BrushTrackingState*, StrokeParams&, StructuredCloneParams&);
const aa_pen* evaluate_pen(BrushTrackingState*);
bool has_directed_dabs(); // which turn with the stroke
// The whole pixel and the shifted dab for a position.
void aa_brush_coerce(const FixedPoint* position, const aa_pen*, Point*, const pen_header**);
bool normal_store(const pen_header*, Point, const FixedPoint* position, picture*, Rect*);
void store_with_wrap(const pen_header*, const FixedPoint* position, Point, int16_t flag);

// Calls back at a position and, when the picture repeats as a pattern, at its eight copies around.
using SymmetryProc = void (*)(picture*, Point, const FixedPoint* position, void* context);
void enumerate_pattern_symmetries(picture*, Point, const FixedPoint* position, void* context, SymmetryProc);
void enumerate_pattern_symmetries_fixed(picture*, const FixedPoint* position, void* context, SymmetryProc);

// The dab's rows within a clip rectangle. start gets the clipped rectangle, the same relative to the dab, the dab's top
// left corner and its hot spot; each procedure may be null.
using SpanStartProc = void (*)(const Rect* clipped, const Rect* in_dab, Point corner, int16_t center_h,
                               int16_t center_v, void* context);
using SpanRowProc = void (*)(int16_t row, void* context);
using SpanProc = void (*)(const uint8_t* coverage, int16_t count, int16_t first_column, int16_t row, void* context);
int32_t for_all_pen_spans(const pen_header*, Point, const Rect* clip, void* context, SpanStartProc, SpanRowProc,
                          SpanProc);

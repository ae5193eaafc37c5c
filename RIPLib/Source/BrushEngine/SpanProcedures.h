// Tile procedures: they lay the part of a dab that falls into one tile, run by run, through the vector procedure in
// force. They differ in the rows that a run carries along.
#pragma once

#include "RIPLib/Source/BrushEngine/TileWalk.h"

// The point is the dab's top left corner in the tile.
void regular_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void regular_mask_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void grain_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void grain_mask_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void grain_wet_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void grain_digital_wet_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void regular_clone_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void regular_clone_depth_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void grain_clone_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
void drop_clone_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);
// Erases whatever the tile holds: colour or transparency, depth, wet paint.
void eraser_tile(const pen_header* dab, Point, tileinfo*, picture* target, BrushStateRec*);

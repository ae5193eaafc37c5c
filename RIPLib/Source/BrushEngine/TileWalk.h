// The way of a dab into the tiles of a picture: the walk over the tiles that a rectangle touches, and the plain store
// procedures, which save each tile for undo and hand it to the tile procedure in force.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/Raster/PictureView.h"

class ITile;

// One dab: a block of coverage bytes with a hot spot. The rows follow the record directly.
struct pen_header {
    int16_t nrows = 0;
    int16_t ncols = 0;
    int16_t center_v = 0;
    int16_t center_h = 0;

    uint8_t* coverage() { return reinterpret_cast<uint8_t*>(this + 1); }
    const uint8_t* coverage() const { return reinterpret_cast<const uint8_t*>(this + 1); }
};

// Which planes a walk visits.
namespace WalkKind {
enum : int16_t {
    Color = 0,      // and the digital-wet plane for digital-wet brushes
    WaterColor = 1, // the three planes of a watercolour or liquid ink layer
    Mask = 2,       // the mask being painted
    DigitalWet = 3,
    Depth = 4,     // colour and depth
    AllPlanes = 6, // those that the picture has
};
}

// A request to the walk. Callers outside the dab engine may keep data of their own in state and pen.
struct contextinfo {
    ::picture* picture = nullptr;
    int16_t kind = WalkKind::Color;
    const Rect* rect = nullptr;
    BrushStateRec* state = nullptr;
    const pen_header* pen = nullptr;
};

// The tile being visited, with the tile at the same place in up to four databases.
struct tileinfo {
    IPictureDatabase* db[4] = {};
    ITile* tile[4] = {}; // null where it can't be had
    int16_t kind = 0;
    int16_t h = 0; // left edge in the picture
    int16_t v = 0;
    int16_t width = 0; // 240, or 960 mask pixels
    int16_t height = 0;
    int16_t col = 0;
    int16_t row = 0;
};

using PerTileProc = void (*)(contextinfo*, tileinfo*);
void for_all_tiles_touching_rect(contextinfo*, PerTileProc);
// For the procedure of a walk: saves its tile i for undo into the copy of a plane, and makes it ready for a change.
// False: the tile must stay as it is.
bool open_tile(tileinfo*, int i, PictureLayerType copy, bool may_skip_saving = true);
// For each dab, so that those close to each other round no pixel alike, however far the brush moves between them.
void move_roundings_on();

void pen_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void pen_depth_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void pen_mask_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void wet_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void digital_wet_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);
void eraser_store(const pen_header* dab, Point, const FixedPoint*, picture* target, BrushStateRec*);

// What the stores do with each tile; other stores share them.
void pen_store_tile_proc(contextinfo*, tileinfo*);
void pen_depth_store_tile_proc(contextinfo*, tileinfo*);
void pen_mask_store_tile_proc(contextinfo*, tileinfo*);
void wet_store_tile_proc(contextinfo*, tileinfo*);
void digital_wet_store_tile_proc(contextinfo*, tileinfo*);
void eraser_store_tile_proc(contextinfo*, tileinfo*);

// The average depth under the dab, for the depth vector procedures.
extern Fixed z_average;
// Sets it for a dab that lands at a point.
void update_z_average(picture* target, Point);

// Fills the brush state's table of 256 colours from background to paint.
void build_mask_table();

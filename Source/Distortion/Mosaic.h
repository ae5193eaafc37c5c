// The mosaic of a document: tiles that lie on grout of the paper's colour. No command lays any; these serve what
// resizes, moves and undoes documents.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Queue.h"

#include <vector>

struct canvas;
struct undo_stack_entry;

using tile_boundary = std::vector<CFixedPoint2>;

struct mosaic_tile : queue {
    CBounds bounds;
    uint32_t attribute = 0; // its colour
    tile_boundary face;     // what shows of it
    tile_boundary reach;    // with its share of the grout
};

// What an undo step keeps of one tile: where it lay in the list, or its other attribute.
struct mosaic_record : queue {
    mosaic_tile* tile = nullptr; // owned while it is out of the mosaic
    bool owns_tile = false;
    queue* predecessor = nullptr;
    uint32_t attribute = 0;
    ~mosaic_record();
};

mosaic_tile* add_mosaic_tile(canvas& doc, tile_boundary face, tile_boundary reach, uint32_t attribute);
void free_mosaic_tile(queue* tile);
void free_mosaic_attributes(queue* record);

// Copies of the document's tiles and records are added to the lists.
void copy_mosaic(canvas* doc, queue* tiles, queue* attributes);
void translate_mosaic_tiles(canvas* doc, int dh, int dv); // by pixels
void resize_mosaic_tiles(canvas* doc, int old_height, int old_width, int new_height, int new_width);
void rerender_mosaic_rect(canvas& doc, const CBounds& area);

// Undoes or redoes a step that laid, erased or coloured tiles, or changed the grout.
void restore_mosaic(undo_stack_entry& step);

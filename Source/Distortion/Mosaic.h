// The mosaic of a document: tiles that lie on grout of the paper's colour. No command lays any; these serve what
// resizes, moves and undoes documents.
#pragma once

#include "Source/Document/MosaicTiles.h"

struct canvas;
struct undo_stack_entry;

mosaic_tile* add_mosaic_tile(canvas& doc, tile_boundary face, tile_boundary reach, uint32_t attribute);

// Copies of the document's tiles and records are added to the lists.
void copy_mosaic(canvas* doc, queue* tiles, queue* attributes);
void translate_mosaic_tiles(canvas* doc, int dh, int dv); // by pixels
void resize_mosaic_tiles(canvas* doc, int old_height, int old_width, int new_height, int new_width);
void rerender_mosaic_rect(canvas& doc, const CBounds& area);

// Undoes or redoes a step that laid, erased or coloured tiles, or changed the grout.
void restore_mosaic(undo_stack_entry& step);

// Pixels that stand in for shapes and text where something can only handle pixels.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser_group;
struct picture;
struct text_cruiser;

// Temporary raster copies of shapes and text, for composite methods that need pixels. Marking returns the number of
// items left unmarked; making returns the number of layers made.
int16_t mark_cruisers_needing_rasterization(picture* doc, bool release);
int16_t rasterize_shape_list(picture* doc, bool needed_only, bool include_hidden);
int16_t rasterize_needed_shapes_temporary(picture* doc);
int16_t rasterize_all_shapes_temporary(picture* doc, bool include_hidden);
int16_t release_all_shapes_temporary(picture* doc);
void convert_text_to_shapes_temporary(text_cruiser* text, cruiser_group* into);

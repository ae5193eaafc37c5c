// The image hose lays items of a nozzle, a picture cut into a grid of them, instead of dabs.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

struct StructuredCloneParams {
    int16_t columns = 0; // items in a row of the nozzle
    int16_t item_width = 0;
    int16_t item_height = 0;
    int16_t rank1_count = 0;
    int16_t rank2_count = 0;
    int16_t rank3_count = 0;
    int16_t ranks = 0; // in use
    bool align_to_grid = false;
    uint16_t* rank1_next = nullptr; // the next item in sequence
    uint16_t* rank2_next = nullptr;
    uint16_t* rank3_next = nullptr;
    picture* nozzle = nullptr;
};

// Lays one item centred on the position; advance lets sequential ranks step on. Answers whether something was painted,
// and where.
bool structured_clone_store(picture* target, const FixedPoint* position, uint32_t rank1, uint32_t rank2, uint32_t rank3,
                            uint16_t angle, Fixed scale, Rect* painted, bool advance, StructuredCloneParams&);

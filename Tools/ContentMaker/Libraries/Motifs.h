// Small pictures of leaves, pebbles and the like, and the grounds on which they lie.
#pragma once

#include "Tools/ResourceMaker/Source.h"

#include <vector>

// Pixels as layers hold them: the top byte is their transparency.
struct Sheet {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;
};

// Draws what an entry's children name, one over the other; throws Fault. `repeats`: what leaves an edge comes back at
// the other. `variant` tells the items of one nozzle apart.
//   <ground colour="f0e8d8" mottle="0.1" clear="yes"/>
//   <bands colour="204080" every="32" width="12" way="across|down|slanted" opacity="0.5"/>
//   <leaf colours="508030 a0b040" size="0.9" columns="3" rows="3" stray="0.2" turn="180" angle="0" stagger="yes"/>
// The motifs are leaf, pebble, blade, flower, dot, ring, star, puff and brick. Their size counts in cells of the grid;
// `stray` is how far size and place vary, `turn` how many degrees they lean, `count` how many lie in each cell. A clear
// ground is seen only by what ignores transparency.
Sheet draw_sheet(const Element& entry, int width, int height, bool repeats, int variant);

std::vector<uint32_t> colours_of(const Element& e, const std::string& attribute);

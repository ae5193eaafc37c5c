// Papers made from what is painted.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <vector>

struct picture;

void do_capture_texture(); // the selected rectangle of the canvas, or all of it; asks for the name

struct PaperCells {
    int columns = 0, rows = 0;
    std::vector<uint8_t> cells;
};
// Grey, and as many pixels smaller as its edges are blended over, so that it repeats without a seam.
PaperCells capture_texture(picture& from, const Rect& rect, int crossfade);
// Adds a paper to the current library, in place of one of that name; false when it can't be written.
bool save_texture(const PaperCells& paper, const std::string& name);
// The same for the user, who is asked before another one goes; it becomes the current paper.
void keep_paper(const PaperCells& paper, const std::string& name);

// Papers made from what is painted.
#pragma once

#include "Source/ContentLibraries/PaperRecord.h"

#include <string>
#include <vector>

struct picture;

void do_capture_texture(); // the selected rectangle of the canvas or the current layer, or all of it; asks for the name

// Grey, and as many pixels smaller as its edges are blended over, so that it repeats without a seam.
PaperCells capture_texture(picture& from, const Rect& rect, int crossfade);
void spread_greys(PaperCells& paper); // over all there are, so that pale parchment has a grain, too
// Adds a paper to the current library, in place of one of that name; false when it can't be written.
bool save_texture(const PaperCells& paper, const std::string& name);
// The same for the user, who is asked before another one goes, and told when it fails.
bool keep_paper(const PaperCells& paper, const std::string& name);
bool paper_library_takes_more(); // false after a message

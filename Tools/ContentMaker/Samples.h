// Pictures of what brushes do, painted by the brush engine itself.
#pragma once

#include "Platform/Drawing/Images.h"
#include "Tools/ContentMaker/Brushes.h"
#include "Tools/ContentMaker/Libraries/Motifs.h"
#include "Tools/ContentMaker/Papers.h"

// Loads what the engine needs of the program's resource file; false when it isn't there. The pattern is that of pens
// which paint with one.
bool prepare_engine(const std::string& resource_file, const Sheet& pattern);

// A waved stroke, pressed harder towards its middle, on a card of white paper. Large brushes are painted smaller.
ImagePixels stroke_sample(const LibraryBrush& brush, const Paper& paper, uint32_t color, int width, int height);

// For those who tune brushes: a row for each, with strokes of changing pressure, a scribble and a crossing.
ImagePixels sample_sheet(const std::vector<BrushCategory>& categories, const std::vector<Paper>& papers);
// Each paper from above, and the brush on it with growing pressure.
ImagePixels paper_sheet(const std::vector<Paper>& papers, const LibraryBrush& brush);
const Paper& paper_of(const LibraryBrush& brush, const std::vector<Paper>& papers);

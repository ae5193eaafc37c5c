// Brushes of the rake stroke type: a row of bristles, each with its own colour and its own evenly spaced dabs.
#pragma once

#include "RIPLib/Source/BrushEngine/StrokeEntry.h"

struct BrushDefinitionRecord;

bool init_bristles(); // false when memory is short
void new_brush_first_point(BrushSavePnt*, StrokeParams&);
void new_brush_next_point(BrushSavePnt*, StrokeParams&);

// Computed dabs make single strokes, whatever a script asks for.
bool rakes(const BrushDefinitionRecord&);
// How far it paints to the side, in the brush's radii, which are those of one bristle.
double reach_of_rake(const BrushDefinitionRecord&);

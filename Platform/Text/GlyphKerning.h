// Kerning as font files keep it, today's tables and the old one.
#pragma once

struct FT_FaceRec_;

// What is added between two glyphs, in units of the font.
int KerningUnits(FT_FaceRec_* face, unsigned left, unsigned right);

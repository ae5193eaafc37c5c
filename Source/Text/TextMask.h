// A text's mask follows its letters.
#pragma once

struct text_cruiser;
struct text_parameters;

// Once the letters were set larger, turned or slanted, in their step of undo. Along a curve it stays.
void take_mask_along(text_cruiser& item, const text_parameters& before);

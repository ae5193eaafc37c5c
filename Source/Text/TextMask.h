// A text's mask follows its letters.
#pragma once

#include "Source/Text/TextOnCurve.h"

struct text_cruiser;

// Where the letters of a text are.
struct text_stand {
    explicit text_stand(const text_cruiser& item);

    text_parameters parameters;
    DTCurve curve;
    DTBounds letters;
    float line_length;
};

// Once the letters were set larger, turned or slanted, in their step of undo. It stays while their curve is bent.
void take_mask_along(text_cruiser& item, const text_stand& before);

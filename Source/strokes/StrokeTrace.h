// What a stroke has changed on the picture that it paints on, and whether that can be seen.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct cruiser;
struct picture;
struct undo_stack_entry;

struct StrokeTrace {
    enum Sight {
        Unchanged, // not a pixel
        Seen,
        Masked,      // the layer's own mask hides all of it
        BlendedAway, // as white is on a layer that only darkens
        Covered,     // by what lies above
    };
    Sight sight = Unchanged;
    cruiser* cover = nullptr; // the item that covers it most
};

// The step has saved what the stroke has changed within this rectangle of the target's own pixels.
StrokeTrace trace_of_stroke(canvas& doc, picture& target, const undo_stack_entry& step, const Rect& stroke);

// What most of an area of the document shows: an item, the canvas, or null for bare paper.
cruiser* seen_most_in(canvas& doc, const Rect& area);

// The record of what has changed since the program last showed it. Whoever changes something notes it here and
// refreshes nothing: the event loops bring everything that shows it up to date, once, before they wait
// (Shell/ShowChanges.h).
#pragma once

#include <cstdint>

// Of the current document.
enum class Change : uint8_t {
    commands = 1,    // what can be chosen: the selection, the tool, a setting, the clipboard; every change notes it too
    pixels = 2,      // what the canvas, a layer or a mask looks like; `dirty = true` notes it
    layers = 4,      // the layer tree, a layer's attributes, which layers are chosen
    masks = 8,       // masks and channels, their attributes, which one is chosen
    document = 16,   // another document has come to the front, or it has another size or resolution
    mask_lines = 32, // which masks there are; whoever reads them notes it
    clone_source = 64, // the layer that it is cloned from is gone
};

// Costs next to nothing, however often it is called.
void note_change(Change change);
bool has_changed(Change change);

bool anything_changed();
// For the one who shows it: whether it was noted since the last call.
bool take_change(Change change);

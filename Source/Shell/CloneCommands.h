// Clones: new documents from the active one, to be painted over with the brushes that clone.
#pragma once

#include "Platform/Basics/Files.h"

// The active document as one image.
void do_clone();
// Another file takes the clone's place; null: the user chooses one.
void clone_open(const FSRef* file, bool fromScript);

struct QuickClone {
    bool clearImage = false; // starts with empty paper
    bool tracingPaper = false;
    bool switchBrush = false; // to the cloner tool
    bool cloneColor = false;  // or the brush takes its colours from the source
};
void quick_clone(const QuickClone& options);

// A saved selection that can be put back into its document, any number of times.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Selections/Paths/PackedPaths.h"

struct canvas;

struct frisket_backup {
    bool had_paths = false;
    bool had_pixels = false;
    bool had_rect = false;
    bool was_in_force = false; // paint kept to it, or out of it
    bool was_inverted = false;
    Rect area; // the page as it was
    Rect saved_bounds;
    picture_database saved_mask; // four bytes to a cell
    owned_paths saved_paths;
    canvas* owner = nullptr;

    explicit frisket_backup(canvas* doc);

    bool can_reselect() const { return had_pixels || !emptyqueue(&saved_paths); }
    void restore();
    void RestoreAndActivate(); // shows it too, without keeping painting to it
    void RestoreAsItWas();     // in force or not
};

// Whether the active document can have its last selection back.
bool can_reselect();

// A saved selection that can be put back into its document.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Core/Queue.h"

struct canvas;

struct frisket_backup {
    bool had_paths = false;
    bool had_pixels = false;
    bool had_rect = false;
    Rect area;
    Rect saved_bounds;
    picture_database saved_mask;
    queue saved_paths; // owned
    canvas* owner = nullptr;

    frisket_backup(canvas* doc, bool whole_canvas);
    frisket_backup(const frisket_backup&) = delete;
    frisket_backup& operator=(const frisket_backup&) = delete;
    ~frisket_backup();
};

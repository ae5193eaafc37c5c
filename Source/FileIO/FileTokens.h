// The recorded commands that open, save, revert and close documents.
#pragma once

#include "Platform/Basics/Files.h"

struct playback_state;

// Paths as `filepath` makes them.
void rec_open(const unsigned char* path);
void rec_save();
void rec_numbered_copy();
enum SavedFlags : int16_t {
    kKeepMask = 1,
    kUncompressed = 2,
    kMergedCopy = 4, // beside the picture's own file, which has what this one lacks
};
void rec_save_as(const unsigned char* path, int16_t file_type, int16_t flags);
void rec_revert();
// notCurrent: the document has to be named, as it is not the current one.
void rec_close(bool notCurrent, const unsigned char* name);

// Saves the current document as a script asks for it; it keeps the name and format only when it was saved. Kinds that
// the program doesn't have leave the format as it is. False when the user doesn't allow it.
bool save_for_script(playback_state& state, const unsigned char* path, int16_t kind, int16_t flags);

// The recorded commands that open, save, revert and close documents.
#pragma once

#include "Platform/Basics/Files.h"

struct canvas;

// Paths as `filepath` makes them.
void rec_open(const unsigned char* path);
void rec_save();
void rec_numbered_copy();
void rec_save_as(const unsigned char* path, int16_t file_type, int16_t flags); // flags: 1 keep the mask, 2 uncompressed
void rec_revert();
// notCurrent: the document has to be named, as it is not the current one.
void rec_close(bool notCurrent, const unsigned char* name);

// Saves a document as a script asks for it; the document keeps the name and format only when it was saved. Kinds that
// the program doesn't have leave the format as it is. flags: as above.
void save_for_script(canvas& doc, const FSSpec& file, int16_t kind, int16_t flags);

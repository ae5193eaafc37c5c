// The top bytes of a database's pixels: on a document they are its selection. Tiles whose bytes stay as they are aren't
// written, and even ones need no memory.
#pragma once

#include "Platform/Basics/Types.h"

class IPictureDatabase;

void ReadTopBytes(IPictureDatabase& pixels, int row, int col, int count, uint8_t* bytes);
void WriteTopBytes(IPictureDatabase& pixels, const Rect& area, const uint8_t* bytes); // row by row
void FillTopBytes(IPictureDatabase& pixels, const Rect& area, uint8_t value);
void InvertTopBytes(IPictureDatabase& pixels, const Rect& area);

// Copies those of an area into a new database of 8-bit masks that is as large as the pixels; false when there is no
// memory for it.
bool KeepTopBytes(IPictureDatabase& pixels, const Rect& area, IPictureDatabase& masks);
void RestoreTopBytes(IPictureDatabase& pixels, const Rect& area, IPictureDatabase& masks);

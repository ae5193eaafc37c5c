// Writing native documents.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct FSSpec;

// Writes the file that the document names: 0, or 1 after a message.
int16_t save_data(canvas* doc, bool with_resources);

// The document's companions of pixels in files of other kinds: paper colour, note, wrap-around.
void write_resources(canvas* doc);

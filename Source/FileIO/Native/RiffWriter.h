// Writing native documents, and what all writers of documents need.
#pragma once

#include "Platform/Basics/Types.h"

#include <fstream>
#include <memory>

struct canvas;

// Writes the file that the document names: 0, or 1 after a message.
int16_t save_data(canvas* doc, bool with_resources);

// The document's companions of pixels in files of other kinds: paper colour, note, wrap-around.
void write_resources(canvas* doc);

// Makes the document's file, empty, when there is room for it; the sign of the size does not matter. A message says why
// not.
bool validate_file(canvas* doc, int64_t size, OSType type, OSType creator);
std::unique_ptr<std::ofstream> hsave_open(canvas* doc, int64_t size, OSType type, OSType creator);
// Ends what hsave_open began: closes the file with all of it on the disk. When anything failed, says so and deletes it.
bool hsave_close(canvas* doc, std::unique_ptr<std::ofstream> out);

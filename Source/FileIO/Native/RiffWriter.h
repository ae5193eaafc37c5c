// Writing native documents, and what all writers of documents need.
#pragma once

#include "Platform/Basics/Types.h"

#include <fstream>
#include <memory>
#include <string>

struct canvas;

// Writes the file that the document names: 0, or 1 after a message.
int16_t save_data(canvas* doc, bool with_resources);

// The document's companions of pixels in files of other kinds: paper colour, note, wrap-around.
void write_resources(canvas* doc);

// While a document has a name for the time being: the one that its file will have on the disk.
extern std::string name_being_saved;

// Says that a file cannot be made, and why if that can be told.
void say_not_created(const std::string& folder, const std::string& name);

// Makes the document's file, empty, when there is room for it; the sign of the size does not matter. A message says why
// not.
bool validate_file(canvas* doc, int64_t size, OSType type, OSType creator);
std::unique_ptr<std::ofstream> hsave_open(canvas* doc, int64_t size, OSType type, OSType creator);
// Ends what hsave_open began: closes the file with all of it on the disk. When anything failed, says so and deletes it.
bool hsave_close(canvas* doc, std::unique_ptr<std::ofstream> out);

// Finding libraries, and items that a script names.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

// Lets the user choose a library while seeing its items, or make a new one. False when none was chosen.
bool library_browser(LibraryKind kind, FSSpec& chosen);
bool create_library(LibraryKind kind, const LibraryPlace& file); // an empty one, in place of any file of that name

// Asks the user about an item that is not there; true when the script goes on. Mode 1 is for brushes.
bool handle_lost_lib_item(LibraryKind kind, const std::string& name, int mode = 0);

// Finding libraries, and items that a script names.
#pragma once

#include <string>

enum class LibraryKind {
    Papers = 1,
    Selections,
    Looks,
    Scripts,
    Portfolio,
    Gradients,
    Weaves,
    Lighting,
    Patterns,
    Nozzles,
    BrushLibrary,
    BrushVariant
};

// Asks the user about an item that is not there; true when the script goes on.
bool handle_lost_lib_item(LibraryKind kind, const std::string& name, int mode = 0);

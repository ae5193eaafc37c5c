// Libraries that are opened as files.
#pragma once

#include "Platform/Basics/Files.h"

// Makes a library of brushes, papers and so on the current one of its kind; takes over colours and workspaces. False
// after a message.
bool open_library_file(OSType type, const FSSpec& file);

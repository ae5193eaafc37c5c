// What becomes of a library when another takes its place, and what the user is told of it.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

class ResourceFile;

// Puts a copy of a file in place of the user's own of that name, and opens it. The one before is kept beside it as
// "Previous ...", unless it is as it shipped, and stays in use when anything fails.
bool replace_user_library(ResourceFile& content, const std::string& name, const LibraryPlace& source);

// Tells where the library in use can be found again, and asks. True at once when the user has no other than what ships.
bool may_restore_default_library(LibraryKind kind);

std::string title_of_own_libraries(); // as choosers name their folder; UTF-8

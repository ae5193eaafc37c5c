// What any library file holds, for showing it before it is opened.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/ContentLibraries/LibraryKinds.h"

#include <string>
#include <vector>

struct ListedItem {
    std::string name;
    OwnedHandle icon; // a pic; null when it has none
};

// In the order of the file, which is left as open or closed as it was. Empty for one that cannot be read.
std::vector<ListedItem> library_listing(LibraryKind kind, const LibraryPlace& file);

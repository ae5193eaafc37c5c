// The brushes of a library, from a source that names only what sets each of them apart.
#pragma once

#include "Source/BrushLibrary/BrushDefinition.h"

#include <string>
#include <vector>

struct LibraryBrush {
    std::string name;  // in Mac Roman, as in the definition
    std::string paper; // on which its sample is painted
    BrushDefinition brush;
    std::vector<uint8_t> dab; // of a captured brush: a square, 255 where most paint goes
};
struct BrushCategory {
    std::string name;
    uint32_t color = 0; // of its pictures
    std::vector<LibraryBrush> brushes;
};

std::vector<BrushCategory> read_brushes(const std::string& source); // throws Fault

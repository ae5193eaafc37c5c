// Icons: a small part of SVG, drawn into the pixels of a 'K7PC' picture.
#pragma once

#include "Tools/ResourceMaker/Source.h"

struct Icon {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels; // the top byte is the transparency
};

Icon DrawIcon(const Element& svg); // throws Fault

// Documents from layered Photoshop files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

canvas* open_PhotoShop(std::istream& in, const read_request& wishes);
bool read_plopper_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);

// Documents in PICT files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

canvas* open_PICT(std::istream& in, const read_request& wishes);
bool read_PICT_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
int16_t save_PICT(const write_request& wishes); // the first channel goes along as its alpha

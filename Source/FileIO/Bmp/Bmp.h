// Documents in BMP files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

// Reads, measures and writes documents as BMP files for the table of document kinds.
canvas* open_BMP(std::istream& in, const read_request& wishes);
bool read_BMP_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
int16_t create_Bitmap(const write_request& wishes);

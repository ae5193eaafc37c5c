// Documents in GIF files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

canvas* open_GIF(std::istream& in, const read_request& wishes);
bool read_GIF_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
int16_t create_GIF(const write_request& wishes);
// Asks for a file and options, and writes all frames of the current movie.
int16_t create_GIF_animation();

// Documents from TIFF files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

// Opens, measures or probes a TIFF for a channel; failure gives null or false.
canvas* open_TIFF(std::istream& in, const read_request& wishes);
bool read_TIFF_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
bool TIFF_has_channel(std::istream& in);

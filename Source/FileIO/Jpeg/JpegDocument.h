// Documents in JPEG files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

canvas* open_JPEG(std::istream& in, const read_request& wishes);
bool read_JPEG_size(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
int16_t create_JPEG(const write_request& wishes);

struct jpeg_quality;
// The document as it looks, without what belongs to files.
bool write_JPEG_pixels(std::ostream& out, canvas& doc, const jpeg_quality& wanted);

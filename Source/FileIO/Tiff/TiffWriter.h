// Documents as TIFF files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

int16_t create_TIFF(const write_request& wishes);

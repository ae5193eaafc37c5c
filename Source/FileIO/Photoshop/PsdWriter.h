// Documents as layered Photoshop files.
#pragma once

#include "Source/FileIO/DocumentKinds.h"

int16_t create_PhotoShop(const write_request& wishes);

// Files that hold a library of scripts.
#pragma once

#include "Platform/Basics/Types.h"

struct scr_file; // an open library

// Null when the file is missing or damaged; one that is open already is shared.
scr_file* open_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, int16_t permission);
void create_script_file(const unsigned char* name, int16_t vRefNum, int32_t dirID); // an empty one

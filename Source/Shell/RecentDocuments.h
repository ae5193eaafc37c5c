// The documents that were opened or saved last.
#pragma once

#include "Platform/Basics/Types.h"

void add_file_to_recent_documents_list(int16_t vRefNum, int32_t dirID, const unsigned char* name);

// Container files of images, patterns and nozzles.
#pragma once

#include "Platform/Basics/Types.h"

struct portfolio_port; // an open container file

// Null when the file cannot be opened.
portfolio_port* open_port_file(const unsigned char* name, int16_t vRefNum, int32_t dirID);
void close_port_file(portfolio_port* port); // null is fine

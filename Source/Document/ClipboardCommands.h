// What was cut or copied inside the program.
#pragma once

#include "Platform/Basics/Types.h"

struct cruiser;

extern cruiser* scrap_cruiser;
extern Handle private_scrap_handle; // a picture

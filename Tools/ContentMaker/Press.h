// The printing device that separations are made for without a colour profile: four inks on coated paper.
#pragma once

#include "Tools/ResourceMaker/Records.h"

std::vector<Record> press_records();

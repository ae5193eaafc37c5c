// The method of the current brush.
#pragma once

#include <cstdint>

int16_t get_methods_category(); // 5 for the cloning methods

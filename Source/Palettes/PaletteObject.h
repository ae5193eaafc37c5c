#pragma once

#include <cstdint>

extern uint32_t window_background_color; // what shows around documents

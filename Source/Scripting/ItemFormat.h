// Items as sessions store them.
#pragma once

#include "Source/Scripting/Recording.h"

#include <cstdint>
#include <vector>

// Appends an item in its stored form.
void store_item(std::vector<uint8_t>& out, const void* data, int32_t size, int16_t type);

// How many bytes an item takes in the session; `size` counts for plain arrays only.
int32_t stored_size(int32_t size, int16_t type);

// Puts an item of `size` native bytes together again from its stored bytes.
void restore_item(const uint8_t* stored, void* destination, int32_t size, int16_t type);

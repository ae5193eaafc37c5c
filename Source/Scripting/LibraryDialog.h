// The store of scripts: the resource file that holds them.
#pragma once

#include <cstdint>

int16_t GetSessionRsrcid(); // -1 while none is open
void SetSessionRsrcid(int16_t file);

int32_t get_session_size(int16_t number); // in bytes

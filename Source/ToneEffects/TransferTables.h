// The colour-correction preview: a byte table for each channel, in force unless unity_transfer is set.
#pragma once

#include <cstdint>

extern bool unity_transfer;
extern uint8_t transfer_table_red[256];
extern uint8_t transfer_table_green[256];
extern uint8_t transfer_table_blue[256];
extern uint8_t transfer_table_alpha[256];

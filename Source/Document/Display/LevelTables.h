// Tables that map each level of a channel to another. Unless unity_transfer is set, documents are shown through them,
// which is the preview of colour corrections.
#pragma once

#include "Platform/Basics/Types.h"

extern bool unity_transfer;
extern uint8_t transfer_table_red[256];
extern uint8_t transfer_table_green[256];
extern uint8_t transfer_table_blue[256];
extern uint8_t transfer_table_alpha[256];

extern bool transfer_everywhere; // the display shows it beyond the selection too

// The colours; the top bytes of `to` stay.
void transfer_pixels(const uint32_t* from, uint32_t* to, int32_t count);

/*
 * Holds the tables and puts rows of colours through them, channel by channel.
 */
#include "Source/Document/Display/LevelTables.h"

#include "RIPLib/Source/Raster/PixelWords.h"

bool unity_transfer = true;
bool transfer_everywhere = false;
uint8_t transfer_table_red[256];
uint8_t transfer_table_green[256];
uint8_t transfer_table_blue[256];
uint8_t transfer_table_alpha[256];

void transfer_pixels(const uint32_t* from, uint32_t* to, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        // The pixel is read before its place is written, so both rows may be the same.
        const uint32_t pixel = from[i];
        to[i] = (to[i] & ~kColourBits) | transfer_table_red[pixel >> 16 & 255] << 16 |
                transfer_table_green[pixel >> 8 & 255] << 8 | transfer_table_blue[pixel & 255];
    }
}

// The rows of the list of layers, and which of them are in sight. They stay there by themselves while others come and
// go above them, while a command chooses another layer that is seen anyway, and when the list has its room again.
#pragma once

#include <cstdint>

struct cruiser;

void init_flo_list();  // after changes of the layers: scrolls only when the row of a new choice is out of sight
void flo_accomodate(); // the chosen layer's row is to be in sight, as after a new choice

// --- For the list itself. Rows are counted from the top.

namespace LayerRows {
inline constexpr int kMargin = 3; // around a thumbnail
int16_t thumbnail_size();
int16_t height(); // of each
int16_t count();  // with the canvas; 0 without a document
int16_t first();  // in sight
int16_t in_sight();

void scroll_to(int row);
void list_opens(int16_t list_height);
void list_resizes(int16_t list_height);

cruiser* chosen(); // whose row shows what is chosen: an open group's member, or the closed group where it lies unseen
void chosen_by_hand(); // in the list, and so in sight
} // namespace LayerRows

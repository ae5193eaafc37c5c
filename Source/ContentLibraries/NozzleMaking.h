// Nozzles as documents: their note tells how they are cut into items, and their selection what is clear.
#pragma once

#include "Source/ContentLibraries/NozzleLayout.h"

struct canvas;
struct cruiser_group;

// A grid with at least so many cells that is not far from square.
struct NozzleGrid {
    int rows = 1, columns = 1;
};
NozzleGrid nozzle_grid(int items);

// A document with an item for each layer of a group, from the top down; without a window. Null when there is none to
// be made, after a message where that is the user's doing.
canvas* nozzle_from_group(cruiser_group& group);
void group_to_structured_clone(cruiser_group& group); // and opens its window

// Makes the document of that name in the folder of nozzles the hose's source, or one that the user finds instead. False
// after a message.
bool load_nozzle_playback(const std::string& name);
void rec_nozzle_load();

// The file that the hose's source was loaded from; empty for a nozzle of the library.
std::string loaded_nozzle_path();
// Loads it at the next start; one that is gone is passed over in silence.
void reload_nozzle(const std::string& path);

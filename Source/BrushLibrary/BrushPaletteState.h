// What the program remembers of the chosen brush from run to run, and the brushes that it takes by itself.
#pragma once

#include "Source/Framework/DataSource.h"
#include "Source/Framework/NativePicture.h"

class BLTrackerBuddy;

// Keys of categories and variants that ship.
enum class StandardBrush : int16_t { firstCategory = 1, firstVariant, cloners, softCloner, hardCloner };
std::string key_of(StandardBrush brush);

// Opens the library of last time and takes the brush that was used last; at the first start, the standard ones.
void init_brushes();
void save_MRUB(); // remembers the category; each category remembers its variant itself

// For layouts: the place of the listed category among the categories, and whether the brush drawer is open.
extern Tessary::Umbrane::Framework::DataSource<int16_t> categoryDS;
extern Tessary::Umbrane::Framework::DataSource<bool> drawerStateDS;
void update_brush_datasources(); // the picture and name of the current variant, and what it paints with
const Tessary::Umbrane::Framework::NativePicture* picture_of_current_variant(); // may be null

void add_first_favorites(BLTrackerBuddy& favorites); // those that a new user finds

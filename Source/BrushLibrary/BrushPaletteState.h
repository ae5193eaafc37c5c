// What the program remembers of the chosen brush from run to run, and the brushes that it takes by itself.
#pragma once

#include <cstdint>
#include <string>

// Keys of categories and variants that ship.
enum class StandardBrush : int16_t { firstCategory = 1, firstVariant, cloners, softCloner, hardCloner };
std::string key_of(StandardBrush brush);

// Opens the library of last time and takes the brush that was used last; at the first start, the standard ones.
void init_brushes();
void save_MRUB(); // remembers the category; each category remembers its variant itself

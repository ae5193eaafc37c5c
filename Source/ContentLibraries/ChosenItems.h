// What is chosen from the libraries and how it is set. Each workspace keeps it among its settings, by the items' names:
// the libraries may change in between.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

#include <cstdint>
#include <vector>

struct PairItem;

// The current item's name with its settings; nothing while its library is not open. The second takes it up again, and
// is false when the current library has no such item.
std::vector<uint8_t> chosen_item(LibraryKind kind);
bool take_chosen_item(LibraryKind kind, const std::vector<uint8_t>& choice, const PairItem* which = nullptr);
// Libraries may have several items of a name.
PairItem item_in_use(LibraryKind kind);

void store_chosen_items();
// Takes it up again, or else the first item; in place of a paper that is gone, that of the style of automatic painting
// stays.
void recall_chosen_item(LibraryKind kind);

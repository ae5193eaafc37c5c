// What is chosen from the libraries and how it is set. Each workspace keeps it among its settings, by the items' names:
// the libraries may change in between.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

void store_chosen_items();
// Takes it up again, or else the first item; in place of a paper that is gone, that of the style of automatic painting
// stays.
void recall_chosen_item(LibraryKind kind);

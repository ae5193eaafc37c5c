// The lists from which the current paper, gradient, weave, pattern and nozzle are chosen.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Palettes/Lists/DropDownList.h"

CDropDownListControl& library_selector(LibraryKind kind);
// All items, whatever the workspace hides; null for kinds without such a list.
std::unique_ptr<CDropDownListControl> unfiltered_library_list(LibraryKind kind);

// Lists the current library anew; the selection stays with its item. The second then takes the selected item.
void refill_library_selector(LibraryKind kind);
void update_library_selector(LibraryKind kind);
// Makes an item current; false when it is not listed.
bool goto_library_item(LibraryKind kind, const std::string& name);
void set_library_item_by_index(LibraryKind kind, int index);
void show_new_library_item(LibraryKind kind, const std::string& name); // that has just been stored; it becomes current
void show_current_item(LibraryKind kind);                              // that became current by another road

// Draws anew the gradients that are made of the two colours in hand.
void follow_colours_in_gradients();
// Hands the layouts the picture of an item that has become current.
void update_selector_picture(LibraryKind kind, const std::string& name);

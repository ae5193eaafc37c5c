// What patterns and nozzles share: they are pictures from a pair of libraries, used at a scale, and can be opened as
// documents.
#pragma once

#include "Source/ContentLibraries/ItemCapture.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/PortfolioItems.h"

// By which an item is found again, also after its library has changed.
struct PairItem {
    std::string name;
    bool users = false;     // of the two libraries
    CarriedItemPtr carried; // of none

    static PairItem of(LibraryKind kind, const StoredItem& item);
    StoredItem find(LibraryKind kind) const;
    bool operator==(const PairItem&) const = default;
};

Fixed buildable_scale(Fixed scale); // the nearest that can be built; the sliders end at 4
// An item at a 16.16 scale, no side above 8191 pixels; null as for floating_item_picture. Without memory for that it
// comes at its own size. For a nozzle, give a place for its layout.
layer* scaled_library_picture(const StoredItem& item, Fixed scale, NozzleLayout* nozzle = nullptr);
// The same as a document under the item's name, without a window yet.
canvas* checked_out_document(const StoredItem& item, Fixed scale, NozzleLayout* nozzle = nullptr);

// The selection cuts out a nozzle's items, and what masked pens paint of a pattern. Without any it is all.
void select_all_unless_some(picture& image);
// All that a picture shows, in one; null without memory.
OwnedLayer flat_copy(canvas& doc);

// Asks for a name in a dialog, and whether an item that has it shall go, then stores a picture in the user's library
// and makes it current. False when nothing was stored.
bool add_document_to_library(LibraryKind kind, canvas& doc, int16_t dialog, int16_t question,
                             const ItemExtras& extras = {});
// The same for a layer or a group of the document, into the image portfolio; all that are selected must be image
// layers.
bool save_cruiser_to_portfolio(canvas* doc, cruiser* item);

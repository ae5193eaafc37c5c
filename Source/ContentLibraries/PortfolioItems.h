// The items of container files: layers and groups in an image portfolio, patterns, and nozzles.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/NozzleLayout.h"
#include "Source/ContentLibraries/PortfolioFile.h"

struct canvas;
struct cruiser;
struct layer;
struct picture;
struct queue;

inline constexpr int kItemThumbnailSide = 32;
using ItemThumbnail = std::vector<uint32_t>; // so many rows of so many pixels; empty for none

// An item with the library that holds it.
struct StoredItem {
    portfolio_port* port = nullptr;
    attr_pointer place;
    std::string name;
    CarriedItemPtr carried; // in place of the two

    explicit operator bool() const { return carried || (port && place); }
};

// --- Finding them. A null port holds nothing.

std::vector<StoredItem> portfolio_items(portfolio_port* port); // without the members of groups
StoredItem lookup_FLOT_resource(portfolio_port* port, const std::string& name);
ItemThumbnail pf_get_pict_resource(const StoredItem& item);
Point stored_item_size(const StoredItem& item); // in pixels; 0 by 0 when it cannot be read

// --- Storing

struct ItemExtras {
    NozzleLayout nozzle;     // for a library of nozzles
    ItemThumbnail thumbnail; // made from the item when there is none
};
// In place of an item of that name. False after a message; the library is then as it was.
bool save_floating_item(portfolio_port& port, cruiser& item, const std::string& name, const ItemExtras& extras = {});
bool delete_data_portfolio_item(portfolio_port& port, const std::string& name);
// `on_white`: what is clear in a layer shows white.
ItemThumbnail make_floating_item_pict(cruiser& item, bool on_white);

// --- Reading. Each gives null after a message when the item is damaged or memory is short; without one when there is
// no item. What they give is the caller's.

// A layer or group for the current document, linked nowhere, with its top left corner at a point.
cruiser* floating_item_instance(const StoredItem& item, Point where);
// A picture that stands alone, or a document without a window.
layer* floating_item_picture(const StoredItem& item, NozzleLayout* layout = nullptr);
canvas* floating_item_document(const StoredItem& item, NozzleLayout* layout = nullptr);

// The paths that are selected become part of the selection.
void convert_selected_to_rendered(queue& paths);

// Two measures in pixels that a pattern carries through libraries and scripts.
std::array<int16_t, 2> pattern_measures(const picture& pattern);
// Gives a pattern or nozzle its smaller sizes, item by item, and a pattern its measures.
void prepare_library_picture(picture& p, const NozzleLayout* nozzle, std::array<int16_t, 2> measures = {});

// --- The flat form in which scripts carry an item: a header by the kind of library, then the pixels, all big-endian. A
// group's holds those of its members.

std::vector<uint8_t> item_payload(const StoredItem& item); // empty when it cannot be had
bool is_item_payload(OSType kind, std::span<const uint8_t> payload);
// False after a message.
bool save_item_payload(portfolio_port& port, const std::string& name, std::span<const uint8_t> payload);

// Libraries that are resource files: papers, gradients and weaves. An item is a named record with an icon of the same
// name and number. Records come and go in their stored order of bytes; names are compared byte for byte.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/ContentLibraries/LibraryKinds.h"

#include <span>
#include <vector>

inline constexpr int16_t kLibraryIconSide = 30;

struct LibraryEntry {
    int16_t id = 0;
    std::string name;

    bool operator==(const LibraryEntry&) const = default;
};
// In the order of the file; none for file -1.
std::vector<LibraryEntry> library_entries(int16_t file, ResType type);
bool has_library_record(int16_t file, ResType type, const std::string& name);
std::vector<uint8_t> library_record(int16_t file, ResType type, const std::string& name); // empty when it is missing
// A copy of a record that is a small picture; null when it is missing or damaged.
OwnedHandle library_picture(int16_t file, ResType type, const std::string& name);

// The icon of a record; null for one that is damaged.
OwnedHandle library_item_icon(LibraryKind kind, std::span<const uint8_t> record);
// What lists show. Libraries from elsewhere may have no icons: these are then made of the records.
std::vector<LibraryEntry> listed_library_entries(LibraryKind kind, int16_t file);
OwnedHandle listed_item_icon(LibraryKind kind, int16_t file, const std::string& name);
OwnedHandle library_item_square(LibraryKind kind, std::span<const uint8_t> record); // of gradients and weaves, larger
// That of an item of a container file: its thumbnail without the rim.
OwnedHandle stored_item_icon(const struct StoredItem& item);

// With its icon, in place of an item of that name. False when it cannot be written; the old one then stays.
bool store_library_item(LibraryKind kind, int16_t file, const std::string& name, std::span<const uint8_t> record);
// Makes the icons that are missing and removes those whose item is gone.
void build_library_icons(LibraryKind kind, int16_t file);

// For writing where that is allowed, else for reading; -1 when it cannot be opened. The current file stays.
int16_t open_library_rsrc_file(const LibraryPlace& place);

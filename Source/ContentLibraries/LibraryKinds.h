// The kinds of libraries, and what tells one from another.
#pragma once

#include "Platform/Basics/Files.h"

#include <memory>
#include <string>
#include <vector>

// Scripts' messages and the remembered folders go by these numbers.
enum class LibraryKind : int16_t {
    Papers = 1,
    Selections,
    Looks,
    Scripts,
    Portfolio,
    Gradients,
    Weaves,
    Lighting,
    Patterns,
    Nozzles,
    BrushLibrary, // these two have no files to browse
    BrushVariant,
};

OSType get_library_ostype(LibraryKind kind);           // of its files; 0 when it has none
OSType get_library_item_ostype(LibraryKind kind);      // of its items' records; 0 in container files
OSType get_library_item_icon_ostype(LibraryKind kind); // of their icons, which libraries from elsewhere may lack
std::string get_library_item_str(LibraryKind kind);    // the word for one of them
std::string default_library_name(LibraryKind kind);    // of the file that is in use at first; empty when there is none

// A library's file. All names of libraries and items are in Mac Roman.
struct LibraryPlace {
    std::string name;
    int16_t vRefNum = 0;
    int32_t dirID = 0;

    static LibraryPlace of(const FSSpec& file);
    std::string path() const; // empty for a name that could lead out of the folder
    bool exists() const;
    bool is_shipped() const; // and so never to be written
    LibraryPlace beside(const std::string& other) const { return {other, vRefNum, dirID}; }
    friend bool operator==(const LibraryPlace&, const LibraryPlace&) = default;
};

// An item that came along with a script, and that no library holds.
struct CarriedItem {
    LibraryKind kind{};
    std::string name;
    std::vector<uint8_t> record; // as in its library, or the flat form of a picture
    std::vector<uint8_t> digest; // of the record
};
using CarriedItemPtr = std::shared_ptr<const CarriedItem>;

// Scripts name libraries alike on all systems; these lead from their names to those of our files, and back.
std::string library_name_from_script(LibraryKind kind, const std::string& name);
std::string library_name_for_script(LibraryKind kind, const std::string& name);
// The key under which an item is stored that once shipped with this name; empty for other names.
std::string legacy_item_key(LibraryKind kind, const std::string& name);

enum class LibraryMessage : int16_t { DamagedItem = 1, DamagedLibrary, NotCreated, InUse, GroupInNozzle };
void library_alert(LibraryMessage message);

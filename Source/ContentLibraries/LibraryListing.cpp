/*
 * Reads the names and icons out of a library file without making it current. library_listing picks
 * one of three readers: script files, resource files, or container files with a port. The resource
 * and script readers note whether the file was open beforehand and close it only if it was not,
 * since the current library may be the very file being listed.
 */
#include "Source/ContentLibraries/LibraryListing.h"

#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/ResourceQueries.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Selections/Paths/PathLibrary.h"

#include <algorithm>

namespace {

using enum LibraryKind;
using Listing = std::vector<ListedItem>;

// Most kinds find their picture by the item's name; scripts go by the resource number.
OwnedHandle resource_icon(LibraryKind kind, int16_t file, const LibraryEntry& entry) {
    const auto record = [&](ResType type) { return library_record(file, type, entry.name); };
    switch (kind) {
    case Papers:
        return library_item_icon(kind, record(get_library_item_ostype(kind)));
    case Selections:
        return OwnedHandle(render_frisket_bw(record(kPackedPaths)));
    case Looks:
        return brush_look_picture(file, entry.name);
    case Scripts: {
        // Get1Resource searches only the current resource file, so this one is made current for as
        // long as the scope lasts.
        const ResFileScope current(file);
        return convertSESP(Get1Resource('SESP', entry.id));
    }
    case Lighting:
        return PICT_to_PIKT(record('LITP'));
    default:
        return listed_item_icon(kind, file, entry.name);
    }
}

Listing resource_listing(LibraryKind kind, const LibraryPlace& place) {
    constexpr int16_t kNotUnderstood = 19;
    // Has to be known before the next line opens the file.
    const bool was_open = IsResourceFileOpen(place.path());
    const int16_t file = open_library_rsrc_file(place);
    if (file == -1) {
        stop_alert(kNotUnderstood);
        return {};
    }
    Listing items;
    for (const LibraryEntry& entry : listed_library_entries(kind, file))
        items.push_back({entry.name, resource_icon(kind, file, entry)});
    // Comes after the loop because the icons are still read from the open file there.
    if (!was_open) CloseResFile(file);
    return items;
}

Listing container_listing(LibraryKind kind, const LibraryPlace& place) {
    // Owned by this function, so the port must outlast the loop that reads icons through its
    // items.
    const OwnedPort port = open_library_port(place, get_library_ostype(kind));
    Listing items;
    for (const StoredItem& item : portfolio_items(port.get()))
        items.push_back({item.name, stored_item_icon(item)});
    return items;
}

// Without the script that is being recorded.
Listing script_listing(const LibraryPlace& place) {
    const bool was_open = is_open_script_file(place.path());
    scr_file* file = open_script_file(PStr(place.name), place.vRefNum, place.dirID, fsRdPerm);
    // Unlike a resource file, a script file that does not open gives an empty list without an
    // alert.
    if (!file) return {};
    Listing items;
    for (const int16_t slot : script_slots(file))
        if (!(get_script_flags(file, slot) & kScriptBeingRecorded))
            items.push_back({get_script_name(file, slot), script_thumbnail_pic(file, slot)});
    if (!was_open) close_script_file(file);
    return items;
}

// Older libraries of scripts are resource files.
bool is_script_library(const LibraryPlace& place) {
    FInfo info;
    // Zero matches no script type, so an extension that sets nothing leaves the decision to the
    // file's own type.
    OSType by_name = 0;
    GetFileTypeFromExt(PStr(place.name), by_name);
    const OSType wanted = get_library_ostype(Scripts);
    // The file itself is asked only when its extension has not settled the matter.
    return by_name == wanted || (GetFileInfo(place.path(), &info) == noErr && info.fdType == wanted);
}

} // namespace

Listing library_listing(LibraryKind kind, const LibraryPlace& file) {
    if (kind == Scripts && is_script_library(file)) return script_listing(file);
    // An item type of 0 marks the container kinds: portfolio, patterns and nozzles. Scripts do
    // have an item type, so their older libraries land among the resource files.
    return get_library_item_ostype(kind) ? resource_listing(kind, file) : container_listing(kind, file);
}

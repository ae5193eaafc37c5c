/*
 * Reads and writes library items that are kept as named resources, and makes the small pictures
 * that stand for them in lists. A name is first turned into a resource number by id_of; load uses
 * that to hand out a detached copy, on which library_record and library_picture build. Storing
 * runs the other way: the bytes are swapped, scrambled if they are a paper, and written, then an
 * icon follows under the same number and name. That shared pair is how build_library_icons tells
 * which icon belongs to which item. Lookups and listings treat file -1 as a library with nothing
 * in it.
 */
#include "Source/ContentLibraries/LibraryResources.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/PaperRecord.h"
#include "Source/ContentLibraries/PortfolioItems.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Digest.h"
#include "Source/Core/ResourceHelpers.h"

#include <optional>

namespace {

bool is_scrambled(ResType type) { return type == get_library_item_ostype(LibraryKind::Papers); }

// Loading is switched off during the lookup, so no record is read from disk just to learn its
// number. If nothing is found, known stays empty and cannot equal name, which was checked not to
// be empty.
std::optional<int16_t> id_of(int16_t file, ResType type, const std::string& name) {
    if (file == -1 || name.empty()) return std::nullopt;
    const ResFileScope library(file);
    const ResLoadScope names_only(false);
    Str255 known = {};
    int16_t id = 0;
    if (const Handle record = Get1NamedResource(type, PStr(name))) GetResInfo(record, &id, nullptr, known);
    return TextOf(known) == name ? std::optional(id) : std::nullopt; // any case would do for the call
}

// In the order of bytes that the program works with.
OwnedHandle load(int16_t file, ResType type, const std::string& name) {
    const auto id = id_of(file, type, name);
    if (!id) return nullptr;
    const ResourceHelper library(file, true);
    const Handle record = Get1Resource(type, *id);
    // Once detached, the handle no longer belongs to the Resource Manager, so it outlives the file
    // and OwnedHandle may dispose of it.
    if (record) DetachResource(record);
    return OwnedHandle(record);
}

bool write(int16_t file, ResType type, int16_t id, const std::string& name, const OwnedHandle& record) {
    return record && add_resource(file, GetHandleSize(record.get()), *record.get(), type, id, PStr(name), true);
}

// Unique1ID looks only in the current resource file, so the library has to be made current first.
int16_t fresh_id(int16_t file, ResType type) {
    const ResFileScope library(file);
    return Unique1ID(type); // from 1024 on: those below are for what ships
}

} // namespace

std::vector<LibraryEntry> library_entries(int16_t file, ResType type) {
    std::vector<LibraryEntry> entries;
    if (file == -1) return entries;
    const ResFileScope library(file);
    const ResLoadScope names_only(false);
    for (int index = 1, count = Count1Resources(type); index <= count; ++index) {
        Str255 name = {};
        int16_t id = 0;
        if (const Handle record = Get1IndResource(type, static_cast<int16_t>(index)))
            GetResInfo(record, &id, nullptr, name);
        if (name[0]) entries.push_back({id, std::string(TextOf(name))});
    }
    return entries;
}

bool has_library_record(int16_t file, ResType type, const std::string& name) {
    return id_of(file, type, name).has_value();
}

// Unscrambling and swapping are done in place on the copy from load. Their order mirrors
// store_library_item, which swaps first and scrambles last; changing one side alone would make
// stored papers unreadable.
std::vector<uint8_t> library_record(int16_t file, ResType type, const std::string& name) {
    const OwnedHandle record = load(file, type, name);
    if (!record || (is_scrambled(type) && !DecryptHandle(record.get()))) return {};
    const std::span<uint8_t> bytes = HandleBytes(record.get());
    ByteSwapRecord(kNativeToStored, type, static_cast<int32_t>(bytes.size()), bytes.data());
    return {bytes.begin(), bytes.end()};
}

OwnedHandle library_picture(int16_t file, ResType type, const std::string& name) {
    OwnedHandle pic = load(file, type, name);
    return PicView(pic.get()) ? std::move(pic) : nullptr;
}

OwnedHandle library_item_square(LibraryKind kind, std::span<const uint8_t> record) {
    if (kind == LibraryKind::Gradients) {
        const auto ramp = unpack_ramp(record);
        return ramp ? ramp_square(*ramp) : nullptr;
    }
    const auto cloth = unpack_weaving(record);
    return cloth ? weaving_square(*cloth) : nullptr;
}

OwnedHandle stored_item_icon(const StoredItem& item) {
    const ItemThumbnail thumbnail = pf_get_pict_resource(item);
    OwnedHandle icon(thumbnail.empty() ? nullptr : make_new_pic(kLibraryIconSide, kLibraryIconSide));
    // Skips one pixel of rim on each side: icon row 0 starts at thumbnail offset
    // kItemThumbnailSide + 1, which is one full row down and one pixel in.
    for (int row = 0; icon && row < kLibraryIconSide; ++row)
        std::copy_n(thumbnail.begin() + (row + 1) * kItemThumbnailSide + 1, kLibraryIconSide,
                    PicView(icon.get()).row(row));
    return icon;
}

OwnedHandle library_item_icon(LibraryKind kind, std::span<const uint8_t> record) {
    if (kind == LibraryKind::Papers) {
        const auto paper = unpack_paper(record);
        return paper ? paper_picture(*paper, kLibraryIconSide, kLibraryIconSide) : nullptr;
    }
    const OwnedHandle square = library_item_square(kind, record);
    return square ? OwnedHandle(resize_pic(square.get(), kLibraryIconSide, kLibraryIconSide)) : nullptr;
}

std::vector<LibraryEntry> listed_library_entries(LibraryKind kind, int16_t file) {
    std::vector<LibraryEntry> items = library_entries(file, get_library_item_ostype(kind));
    // Coloured papers are of another type.
    if (items.empty()) items = library_entries(file, get_library_item_icon_ostype(kind));
    return items;
}

OwnedHandle listed_item_icon(LibraryKind kind, int16_t file, const std::string& name) {
    OwnedHandle stored = library_picture(file, get_library_item_icon_ostype(kind), name);
    return stored ? std::move(stored)
                  : library_item_icon(kind, library_record(file, get_library_item_ostype(kind), name));
}

bool store_library_item(LibraryKind kind, int16_t file, const std::string& name, std::span<const uint8_t> record) {
    const ResType type = get_library_item_ostype(kind);
    // The icon is made before anything is written, so a record that cannot be drawn is refused
    // while the file is still untouched.
    const OwnedHandle icon = library_item_icon(kind, record);
    const auto size = static_cast<int32_t>(record.size());
    Handle copy = nullptr;
    if (file == -1 || !icon || PtrToHand(record.data(), &copy, size) != noErr) return false;
    const OwnedHandle native(copy);
    ByteSwapRecord(kStoredToNative, type, size, *copy);
    if (is_scrambled(type) && !EncryptHandle(copy)) return false;
    const auto known = id_of(file, type, name);
    const int16_t id = known.value_or(fresh_id(file, type));
    if (!write(file, type, id, name, native)) return false;
    // An item that was already there counts as stored even if its icon cannot be written. A new
    // one is taken out again below.
    if (write(file, get_library_item_icon_ostype(kind), id, name, icon) || known) return true;
    // Nothing stays of what could not be written whole.
    const ResourceHelper library(file, true);
    DestroyResourceAndHandle(Get1Resource(type, id));
    UpdateResFile(file);
    return false;
}

void build_library_icons(LibraryKind kind, int16_t file) {
    const ResType type = get_library_item_ostype(kind), icon_type = get_library_item_icon_ostype(kind);
    const std::vector<LibraryEntry> items = library_entries(file, type), icons = library_entries(file, icon_type);
    // A library may hold nothing but entries of the icon type, as listed_library_entries allows
    // for. Without this return the loop below would delete them all.
    if (items.empty()) return;
    const ResourceHelper library(file, true);
    const ResUpdateScope at_once;
    // Entries match by number and name together. An item 1030 "Linen" beside an icon 1031 "Linen"
    // loses that icon here and gets a new one numbered 1030 in the next loop.
    for (const LibraryEntry& icon : icons)
        if (!std::ranges::count(items, icon)) DestroyResourceAndHandle(Get1Resource(icon_type, icon.id));
    for (const LibraryEntry& item : items)
        if (!std::ranges::count(icons, item))
            write(file, icon_type, item.id, item.name, library_item_icon(kind, library_record(file, type, item.name)));
    UpdateResFile(file);
}

int16_t open_library_rsrc_file(const LibraryPlace& place) {
    if (!place.exists()) return -1;
    const ResFileScope current(-1);
    const auto open = [&](int8_t permission) {
        return open_resource_file(place.vRefNum, place.dirID, PStr(place.name), permission, true, true);
    };
    // Shipped libraries are not even tried for writing. Others fall back to reading when writing
    // is refused.
    const int16_t writable = place.is_shipped() ? int16_t{-1} : open(fsRdWrPerm);
    return writable != -1 ? writable : open(fsRdPerm);
}

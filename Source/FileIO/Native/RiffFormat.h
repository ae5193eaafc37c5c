// What the native document file holds: the canvas, then a section for each item of the layer tree, each with records of
// its properties. The reader and the writer share the layouts here.
#pragma once

#include "Source/Document/Picture.h"
#include "Source/FileIO/Native/RowCodec.h"

// Versions of sections; those with an extended one may hold impasto, and their image layers have members.
inline constexpr uint32_t kRiffPlain = 0x20000;
inline constexpr uint32_t kRiffExtended = 0x22000;

// Flags of section headers, besides those of RowCodec.h.
namespace RiffFlag {
enum : uint16_t {
    Canvas = 0x0002,
    Centimetres = 0x0004,
    WaterColor = 0x0008, // in the canvas: an older file's wet paint in chunk 1
    LiquidInk = 0x0020,
    LayerMask = 0x0040,
    Text = 0x0080,
    Item = 0x0100,
    Selected = 0x0200,
    KeepsPaths = 0x0400,
    Plugin = 0x8000,
};
}

// What is in a file and not understood by this program: it goes back into the file as it was.
struct kept_records : picture_attachment {
    std::vector<stored_record> records;
};
// An item of that kind, which shows as an empty group.
struct kept_item : cruiser_group {
    std::vector<uint8_t> header; // of the section
    std::vector<uint8_t> body;   // a shape
    std::vector<stored_record> records;
};

// --- The records, each with its functions for both directions

// Records that belong to a document or layer. pack answers nothing when there is nothing to store.
struct record_handler {
    OSType type;
    const char* name;
    enum Place : uint8_t { OfCanvas = 1, OfLayer = 2 } place;
    std::optional<std::vector<uint8_t>> (*pack)(picture* p);
    bool (*unpack)(picture* p, std::span<const uint8_t> data); // false: damaged
};
std::span<const record_handler> record_handlers();
const record_handler* find_record_handler(OSType type, bool of_canvas);

// Properties of a layer or group.
std::vector<uint8_t> pack_IPAR(const cruiser* item);
// Its nesting depth, at least 1.
int unpack_IPAR(cruiser* item, std::span<const uint8_t> data);

// Settings and name of a channel.
std::vector<uint8_t> pack_MASK(const user_mask* mask);
// Whether its values are stored plainly.
bool unpack_MASK(user_mask* mask, std::span<const uint8_t> data);

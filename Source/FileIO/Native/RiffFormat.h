// What the native document file holds: the canvas, then a section for each item of the layer tree, each with records of
// its properties. The reader and the writer share the layouts here.
#pragma once

#include "Source/Document/Picture.h"
#include "Source/FileIO/Native/RowCodec.h"

// Versions of sections; those with an extended one may hold impasto, and their image layers have members.
inline constexpr uint32_t kRiffPlain = 0x20000;
inline constexpr uint32_t kRiffExtended = 0x22000;

inline constexpr int kRiffFirstChannel = 3; // its chunk; the others follow
// Longer rows do not fit into coded records.
inline constexpr int kRiffLongestCodedRow = 16382;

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
    Selected = 0x0200, // in the canvas: a selection is in force, which the bytes of a whole page don't tell
    KeepsPaths = 0x0400,
    MaskOn = 0x0800, // in the canvas: it is hidden
    MaskInverted = 0x1000,
    MaskVisible = 0x2000,
    Plugin = 0x8000,
};
}

// Settings of a layer mask, a whole number in its section's gamma; the low byte is the value outside.
inline constexpr int kMaskStoredFlag = 0x100;
inline constexpr int kMaskEnabled = 0x200;

// Records that this program does not understand: they go back into the file as they were.
struct kept_records : picture_attachment {
    std::vector<stored_record> records;
};

// Records of an item, one of each type. pack answers nothing when there is nothing to store; unpack refuses what is
// damaged.
struct record_handler {
    enum Place : uint8_t { OfCanvas = 1, OfLayer = 2, OfGroup = 4, OfShape = 8 };

    OSType type;
    const char* name;
    uint8_t places;
    std::vector<uint8_t> (*pack)(const cruiser& item);
    bool (*unpack)(cruiser& item, std::span<const uint8_t> data);
};
std::span<const record_handler> record_handlers();

// Properties of a layer or group.
struct stored_place {
    int depth = 1;           // in the tree
    bool has_source = false; // of a reference layer, in the next section
    Fixed source_x = 0;      // relative to its corner
    Fixed source_y = 0;
};
std::vector<uint8_t> pack_IPAR(const cruiser& item);
std::optional<stored_place> unpack_IPAR(cruiser& item, std::span<const uint8_t> data);

// Settings and name of a channel. The values of a channel that is not view_masked are stored inverted.
std::vector<uint8_t> pack_MASK(const user_mask& mask);
bool unpack_MASK(user_mask& mask, std::span<const uint8_t> data);

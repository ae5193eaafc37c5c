/*
 * Turns the properties of canvases, layers, groups, shapes and channels into records of the native
 * file and back. The table pairs a pack and an unpack function for each record type and the places
 * it may occur in; the general properties of tree items and the settings of channels have
 * functions of their own. Both directions rely on the same sizes and offsets, so a change to one
 * side needs the same change on the other. Several functions cast the item without a check, so
 * they may be called only for the places that the table names.
 */
#include "Source/FileIO/Native/RiffFormat.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/FileIO/Native/ViewRecords.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"

#include <algorithm>

namespace {

constexpr size_t kNote = 256;

std::vector<uint8_t> pack_note(const cruiser& item) {
    if (!item.note || !item.note[0]) return {};
    // All 256 bytes go out, however short the text is, so the note's buffer must be at least that
    // long. A first byte of 0 counts as no note.
    return {item.note.get(), item.note.get() + kNote};
}
bool unpack_note(cruiser& item, std::span<const uint8_t> data) {
    if (data.size() != kNote) return false;
    item.AddNote(data.data());
    return true;
}

std::vector<uint8_t> pack_paper(const cruiser& item) {
    return BigWriter().Int(static_cast<const canvas&>(item).paper_color).Release();
}
bool unpack_paper(cruiser& item, std::span<const uint8_t> data) {
    if (data.size() < 4) return false;
    // The top byte is dropped, so the paper colour has nothing above its lower 24 bits.
    static_cast<canvas&>(item).paper_color = GetBig<uint32_t>(data.data()) & 0xFFFFFF;
    return true;
}

// How the picture repeats: six numbers with their low byte first, of which the last three are of no use here.
constexpr size_t kWrap = 12;
std::vector<uint8_t> pack_wrap(const cruiser& item) {
    const auto& doc = static_cast<const canvas&>(item);
    std::vector<uint8_t> data;
    for (const int value : {int{doc.wrap_on}, int{doc.wrap_kind}, int{doc.wrap_shift}, 0, 0, 0}) {
        // 300, or 0x012C, becomes the bytes 2C 01.
        data.push_back(static_cast<uint8_t>(value));
        data.push_back(static_cast<uint8_t>(value >> 8));
    }
    return data;
}
bool unpack_wrap(cruiser& item, std::span<const uint8_t> data) {
    if (data.size() != kWrap) return false;
    // The cast brings back the sign: the bytes FE FF give 0xFFFE, which is -2.
    const auto value = [&](size_t i) { return static_cast<int16_t>(data[2 * i] | data[2 * i + 1] << 8); };
    auto& doc = static_cast<canvas&>(item);
    doc.wrap_on = value(0) != 0;
    // Numbers outside 1 to 3 go to the nearer end: 0 becomes 1, and 7 becomes 3.
    doc.wrap_kind = std::clamp<int16_t>(value(1), 1, 3);
    doc.wrap_shift = value(2);
    return true;
}

std::vector<uint8_t> pack_paths(const cruiser& item) {
    const auto& p = static_cast<const picture&>(item);
    const queue& paths = p.friskets;
    owned_paths copies; // packing brings their polygons in step
    copy_frisket_queue(&copies, &paths);
    const auto [dv, dh] = way_to_opened_planes(p);
    // The way comes with the vertical part first, but the translation takes the horizontal one
    // first. Only the copies are moved; the picture's own paths stay where they are.
    const Fixed by[2] = {dh * kFixedOne, dv * kFixedOne};
    translate_frisket_queue(&copies, by);
    return emptyqueue(&paths) ? path_block() : pack_frisket_queue(&copies, 0, true);
}
bool unpack_paths(cruiser& item, std::span<const uint8_t> data) {
    // Data that is no path block is passed over without an error, and the picture keeps the paths
    // it has.
    return !is_path_block(data) || unpack_frisket_queue(&static_cast<picture&>(item).friskets, data, true, nullptr);
}

// Only older files have paths of the canvas; its selection is in its pixels.
std::vector<uint8_t> pack_nothing(const cruiser&) { return {}; }
bool unpack_old_paths(cruiser& item, std::span<const uint8_t> data) {
    auto& doc = static_cast<canvas&>(item);
    install_frisket_from_file(&doc, data);
    doc.selection_pixels = false; // until the pixels are found to hold a selection
    return true;
}

// For each tile its colour and its two boundaries, each with the number of its corners first.
std::vector<uint8_t> pack_mosaic_tiles(const cruiser& item) {
    BigWriter data;
    for (const mosaic_tile* tile : listed<const mosaic_tile>(static_cast<const canvas&>(item).mosaic_tiles)) {
        // A tile whose two boundaries have 4 corners each takes 76 bytes: 4 for the colour, and
        // twice 4 for the count and 32 for the corners.
        data.Int(tile->attribute);
        for (const tile_boundary* boundary : {&tile->face, &tile->reach}) {
            data.Int(static_cast<uint32_t>(boundary->size()));
            for (const CFixedPoint2 corner : *boundary)
                data.Int(static_cast<uint32_t>(corner.x)).Int(static_cast<uint32_t>(corner.y));
        }
    }
    return data.Release();
}
bool unpack_mosaic_tiles(cruiser& item, std::span<const uint8_t> data) {
    constexpr size_t kCorner = 8;
    for (BigReader in(data); in.Left();) {
        const uint32_t colour = in.UInt();
        tile_boundary face, reach;
        for (tile_boundary* boundary : {&face, &reach}) {
            const uint32_t count = in.UInt();
            // The count is checked against the bytes that are left before memory is taken for it:
            // 40 bytes allow 5 corners at most. A boundary without corners is refused as damaged.
            if (count == 0 || count > in.Left() / kCorner) return false;
            boundary->resize(count);
            for (CFixedPoint2& corner : *boundary)
                corner.x = in.Int(), corner.y = in.Int();
        }
        // Tiles join the canvas as they are read, so those before a damaged one are already there
        // when the record is refused.
        add_mosaic_tile(static_cast<canvas&>(item), std::move(face), std::move(reach), colour);
    }
    return true;
}

std::vector<uint8_t> pack_impasto(const cruiser& item) {
    const CEmap* light = static_cast<const canvas&>(item).impasto;
    return light ? pack_emap_impasto(*light) : std::vector<uint8_t>();
}
bool unpack_impasto(cruiser& item, std::span<const uint8_t> data) {
    auto& doc = static_cast<canvas&>(item);
    // The impasto must exist before its data can be unpacked into it. When either step fails, the
    // map is not computed and the shown flag stays as it was.
    if (!create_impasto(&doc) || !unpack_emap_impasto(*doc.impasto, data)) return false;
    doc.impasto->compute_map();
    doc.impasto_shown = true;
    return true;
}

using Of = record_handler::Place;
// A type alone does not identify an entry: kPackedPaths stands here twice, with other functions
// for a layer than for the canvas. Whoever looks one up must compare the place as well.
constexpr record_handler kHandlers[] = {
    {'PCOL', "Paper Color", Of::OfCanvas, pack_paper, unpack_paper},
    {'LIPR', "", Of::OfLayer, pack_liquid_ink, unpack_liquid_ink},
    {'ANNO', "Annotations", Of::OfCanvas | Of::OfLayer, pack_annotations, unpack_annotations},
    {kPackedPaths, "Friskets", Of::OfLayer, pack_paths, unpack_paths},
    {kPackedPaths, "Friskets", Of::OfCanvas, pack_nothing, unpack_old_paths},
    {'NOTE', "Note Text", Of::OfCanvas | Of::OfLayer | Of::OfGroup | Of::OfShape, pack_note, unpack_note},
    {'WRAP', "", Of::OfCanvas, pack_wrap, unpack_wrap},
    {'MOSA', "", Of::OfCanvas, pack_mosaic_tiles, unpack_mosaic_tiles},
    {'RULR', "", Of::OfCanvas, pack_ruler_guide_prefs, unpack_ruler_guide_prefs},
    {'GUID', "", Of::OfCanvas, pack_guides, unpack_guides},
    {'EIMP', "", Of::OfCanvas, pack_impasto, unpack_impasto},
    {'GGIO', "", Of::OfCanvas, pack_golden_grid, unpack_golden_grid},
    {'LGIO', "", Of::OfCanvas, pack_layout_grid, unpack_layout_grid},
};

constexpr size_t kProperties = 544;
// Applied both when packing and when unpacking, so kCruiserRaster neither reaches the file nor
// comes from one.
constexpr uint32_t kStoredFlags = ~kCruiserRaster;

// Places in the record of properties.
enum : size_t {
    kFeather = 0,
    kSelected = 8,
    kOpen = 9, // 0 in older files
    kIsReference = 10,
    kMethod = 12,
    kRetainMask = 14,
    kInterpolation = 18,
    kDepth = 28,
    kOpacity = 30,
    kName = 32,
    kSourceX = 288, // these two with their low byte first
    kSourceY = 292,
    // Ten numbers of four bytes, which end just where the flags begin: 296 + 40 = 336.
    kTransform = 296,
    kFlags = 336,
    kDepthMethod = 346
};

// This one list sets the order of the transform's numbers for both reading and writing. Another
// order would make existing files come out wrong. The source position is not among them, as it is
// stored apart and relative.
template <typename Transform, typename Field>
void for_each_of(Transform& t, Field field) {
    for (auto* value : {&t.forwards_xx, &t.forwards_xy, &t.forwards_yx, &t.forwards_yy, &t.backwards_xx,
                        &t.backwards_xy, &t.backwards_yx, &t.backwards_yy, &t.dest_x, &t.dest_y})
        field(*value);
}

// The number is read with its high byte first and then turned round: 01 00 00 00 gives 0x01000000,
// and after the swap 1.
Fixed low_byte_first(const uint8_t* from) { return static_cast<Fixed>(__builtin_bswap32(GetBig<uint32_t>(from))); }
void put_low_byte_first(uint8_t* to, int64_t value) {
    PutBig<uint32_t>(to, __builtin_bswap32(static_cast<uint32_t>(value)));
}

} // namespace

std::span<const record_handler> record_handlers() { return kHandlers; }

std::vector<uint8_t> pack_IPAR(const cruiser& item) {
    // The record starts out as zeros, so whatever is not set below, such as everything that only
    // layers have, reads back as zero.
    std::vector<uint8_t> data(kProperties);
    data[kSelected] = item.selected;
    data[kOpen] = item.open;
    PutBig<int16_t>(&data[kDepth], item.level);
    SetPascal(&data[kName], TextOf(item.name), sizeof item.name - 1); // and nothing of a longer one before it
    PutBig<uint32_t>(&data[kFlags], item.flags & kStoredFlags);

    const auto* image = dynamic_cast<const layer*>(&item);
    if (!image) return data;
    // There is no separate mark for the feather being on: 0 means off, and unpack_IPAR turns it on
    // for any number above 0. The width of a feather that is off is therefore not kept.
    if (image->feather_state) PutBig<int32_t>(&data[kFeather], image->feather);
    PutBig<int16_t>(&data[kMethod], image->method);
    PutBig<uint16_t>(&data[kOpacity], image->opacity);
    PutBig<int16_t>(&data[kDepthMethod], image->depth_method);
    if (!image->is_reference()) return data;

    const ref_trans& transform = image->ref_transform;
    const Rect& source = reference_source(image)->bounds;
    data[kIsReference] = 1;
    data[kRetainMask] = image->ref_retain_mask;
    PutBig<int16_t>(&data[kInterpolation], image->ref_interpolation);
    // Stored relative to the source's corner: with left at 10, a position of 12.5 is written as
    // 2.5, or 163840. The difference is taken in 64 bits because it may exceed a Fixed; its low 32
    // bits are stored.
    put_low_byte_first(&data[kSourceX], transform.source_x - int64_t{source.left} * kFixedOne);
    put_low_byte_first(&data[kSourceY], transform.source_y - int64_t{source.top} * kFixedOne);
    uint8_t* to = &data[kTransform];
    for_each_of(transform, [&](Fixed value) {
        PutBig<Fixed>(to, value);
        to += sizeof value;
    });
    return data;
}

std::optional<stored_place> unpack_IPAR(cruiser& item, std::span<const uint8_t> data) {
    // A record of another size is refused before the item is touched, and every offset below
    // relies on this size.
    if (data.size() != kProperties) return std::nullopt;
    const auto number = [&](size_t at) { return GetBig<int16_t>(&data[at]); };
    stored_place place;
    // Depths of 0 or less become 1.
    place.depth = std::max<int>(1, number(kDepth));
    item.selected = data[kSelected] != 0;
    item.open = data[kOpen] != 0;
    SetPascal(item.name, TextOf(&data[kName]).substr(0, sizeof item.name - 1), sizeof item.name - 1);
    item.flags = GetBig<uint32_t>(&data[kFlags]) & kStoredFlags;
    if (auto* drawn = dynamic_cast<shape*>(&item)) drawn->keep_known_methods();

    auto* image = dynamic_cast<layer*>(&item);
    if (!image) return place;
    constexpr int16_t kLastDepthMethod = 3;
    const int16_t depth_method = number(kDepthMethod);
    image->method = KnownCombineMethod(number(kMethod));
    // Unknown numbers fall back to 0: 3 is kept, while 7 or -1 becomes 0.
    image->depth_method = depth_method >= 0 && depth_method <= kLastDepthMethod ? depth_method : 0;
    image->opacity = GetBig<uint16_t>(&data[kOpacity]);
    image->feather = std::max(0, GetBig<int32_t>(&data[kFeather]));
    image->feather_state = image->feather > 0;
    place.has_source = data[kIsReference] == 1;
    if (!place.has_source) return place;

    image->ref_retain_mask = data[kRetainMask] != 0;
    image->ref_interpolation = number(kInterpolation);
    // These are handed back instead of being put into the transform, since they count from the
    // corner of a source that only the next section brings.
    place.source_x = low_byte_first(&data[kSourceX]);
    place.source_y = low_byte_first(&data[kSourceY]);
    const uint8_t* from = &data[kTransform];
    for_each_of(image->ref_transform, [&](Fixed& value) {
        value = GetBig<Fixed>(from);
        from += sizeof value;
    });
    return place;
}

namespace {
// The settings take the first 8 bytes and zeros follow up to 40, where the name begins. That
// leaves 64 bytes for the name with its length byte, and it must not need more.
constexpr size_t kChannel = 104, kChannelName = 40;
}

std::vector<uint8_t> pack_MASK(const user_mask& mask) {
    BigWriter data;
    data.Byte(mask.view_masked).Byte(mask.visible).Short(mask.opacity).Int(mask.color).Zeros(kChannelName - 8);
    data.Pascal(TextOf(mask.name));
    // Fills the record up to its full size, since unpack_MASK accepts no other.
    data.Zeros(kChannel - data.Size());
    return data.Release();
}

bool unpack_MASK(user_mask& mask, std::span<const uint8_t> data) {
    if (data.size() != kChannel) return false;
    BigReader in(data);
    mask.view_masked = in.Byte() != 0;
    mask.visible = in.Byte() != 0;
    mask.opacity = in.UShort();
    mask.color = in.UInt();
    // Skips the zeros between the settings and the name.
    in.Seek(kChannelName);
    SetPascal(mask.name, in.Pascal().substr(0, sizeof mask.name - 1), sizeof mask.name - 1);
    return true;
}

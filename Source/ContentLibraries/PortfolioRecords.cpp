/*
 * Turns an item's record into bytes and back, in two forms: the one kept in a container file
 * (packed and read_record) and the header of the flat form (payload_values and payload_record).
 * Nothing in the bytes names a field, so both sides of a pair must keep to one order. Nozzles
 * borrow fields of the image record, which nozzle_of and set_nozzle_values translate.
 * payload_record checks its result with is_sound_image, while read_record only makes sure that the
 * bytes suffice and leaves the values to its caller.
 */
#include "Source/ContentLibraries/PortfolioRecords.h"

#include "Platform/Basics/Endian.h"
#include "Source/Document/PictureCreation.h"

#include <algorithm>

namespace {

// The name takes a length byte and 63 bytes of text; the tiles or members begin at byte 248,
// however short the name is.
constexpr size_t kNameSize = 64, kFixedPartSize = 248;

} // namespace

std::vector<uint8_t> packed(const item_attr_record& r) {
    BigWriter out;
    out.Int(r.flags).Short(r.height).Short(r.width);
    // A group has no tiles of its own, so the number of its members stands where an image has its
    // rows of tiles, with zero for the columns.
    if (r.flags & r.kGroup)
        out.Short(static_cast<int>(r.members.size())).Short(0);
    else
        out.Short(tiles_for(r.height)).Short(tiles_for(r.width));
    out.Int(r.resolution).Short(r.values[0]).Short(r.values[1]).Int(r.opacity).Int(r.feather).Int(kFixedOne);
    for (const attr_pointer place : {r.paths, r.thumbnail, r.spare})
        out.Int(place.tile).Int(place.offset);
    const std::string name = r.name.substr(0, kNameSize - 1);
    out.Pascal(name).Zeros(kNameSize - 1 - name.size()).Short(r.values[2]).Short(r.values[3]);
    out.Zeros(kFixedPartSize - out.Size());
    for (const int32_t tile : r.tiles)
        out.Int(tile);
    for (const attr_pointer place : r.members)
        out.Int(place.tile).Int(place.offset);
    return out.Release();
}

std::optional<item_attr_record> read_record(const portfolio_port& port, attr_pointer place) {
    const auto body = read_attr(port, place, kItemRecord);
    if (!body) return {};
    BigReader in(*body);
    item_attr_record r{.flags = in.UInt(), .height = in.Short(), .width = in.Short()};
    const int rows = in.Short(), columns = in.Short();
    r.resolution = in.Int();
    r.values[0] = in.Short(), r.values[1] = in.Short();
    r.opacity = in.Int(), r.feather = in.Int();
    in.Skip(sizeof(Fixed));
    for (attr_pointer* pointer : {&r.paths, &r.thumbnail, &r.spare})
        *pointer = {in.Int(), in.Int()};
    // A damaged length byte can say up to 255, so it is held to the field. The whole field is read
    // in any case, which leaves the reader at the next value.
    const size_t length = std::min<size_t>(in.Byte(), kNameSize - 1);
    r.name = in.Text(kNameSize - 1).substr(0, length);
    r.values[2] = in.Short(), r.values[3] = in.Short();
    in.Seek(kFixedPartSize);
    // The counts come from the file and may promise more than the body holds; Good() ends the
    // loops then, and the record is refused below.
    if (r.flags & r.kGroup)
        for (int i = 0; i < rows && in.Good(); ++i)
            r.members.push_back({in.Int(), in.Int()});
    else if (rows > 0)
        for (int i = 0; i < rows * columns && in.Good(); ++i)
            r.tiles.push_back(in.Int());
    return in.Good() ? std::optional(r) : std::nullopt;
}

// The opacity field holds the item width in its upper half and the height in its lower: 40 by 30
// is 40 * 65536 + 30 = 2621470.
NozzleLayout nozzle_of(const item_attr_record& r) {
    return {static_cast<int16_t>(r.opacity >> 16),
            static_cast<int16_t>(r.opacity),
            r.values[3],
            {r.values[0], r.values[1], r.values[2]},
            (r.flags & r.kNozzleGrid) != 0};
}

bool is_sound_image(const item_attr_record& r, OSType kind) {
    // One tile in many places could fill the memory from a small file.
    std::vector<int32_t> tiles = r.tiles;
    // Sorting brings equal tiles together. It works on a copy because the order of r.tiles is
    // their place in the image.
    std::ranges::sort(tiles);
    if (std::ranges::adjacent_find(tiles) != tiles.end()) return false;
    const auto is_side = [](int side) { return side >= 1 && side <= kLargestSide; };
    return !(r.flags & r.kGroup) && is_side(r.height) && is_side(r.width) &&
           (kind != kNozzleLibraryType || nozzle_of(r).fits(r.height, r.width));
}

void set_nozzle_values(item_attr_record& r, const NozzleLayout& nozzle) {
    r.values = {nozzle.counts[0], nozzle.counts[1], nozzle.counts[2], nozzle.ranks};
    // Without the cast a negative height would spread its sign bits over the width.
    r.opacity = nozzle.item_width << 16 | static_cast<uint16_t>(nozzle.item_height);
    // The grid shares its bit with kFeathered, so the old bit is cleared first; the other flags
    // stay.
    r.flags = (r.flags & ~r.kNozzleGrid) | (nozzle.grid ? r.kNozzleGrid : 0);
}

size_t payload_header_size(OSType kind) {
    return kind == kPatternLibraryType ? 88 : kind == kNozzleLibraryType ? 112 : 96;
}

// The order here is the one that payload_record reads. A nozzle's item width and height must not
// be zero, since the columns and rows come from dividing by them.
std::vector<int32_t> payload_values(const item_attr_record& r, OSType kind) {
    const auto flag = [&](uint32_t bit) -> int32_t { return (r.flags & bit) != 0; };
    if (kind == kPatternLibraryType) return {r.values.begin(), r.values.end()};
    if (kind != kNozzleLibraryType)
        return {flag(r.kMaskOn), flag(r.kMaskInverted), flag(r.kFeathered), r.opacity, r.feather, r.values[r.kMethod]};
    const NozzleLayout n = nozzle_of(r);
    return {n.item_width,
            n.item_height,
            n.ranks,
            n.counts[0],
            n.counts[1],
            n.counts[2],
            r.width / n.item_width,
            r.height / n.item_height,
            n.grid};
}

std::optional<item_attr_record> payload_record(OSType kind, std::span<const uint8_t> payload) {
    BigReader in(payload);
    // Clamped, not just cast: a cast would turn 70000 into 4464, which could pass for a real side.
    const auto small = [&] { return static_cast<int16_t>(std::clamp<int32_t>(in.Int(), INT16_MIN, INT16_MAX)); };
    item_attr_record r{.height = small(), .width = small()};
    if (kind == kPatternLibraryType) {
        r.values = {small(), small(), small(), small()};
    } else if (kind == kNozzleLibraryType) {
        NozzleLayout layout{small(), small(), small(), {small(), small(), small()}};
        in.Skip(2 * sizeof(int32_t)); // columns and rows follow from the sizes
        layout.grid = in.Int();
        set_nozzle_values(r, layout);
    } else {
        for (const uint32_t flag : {r.kMaskOn, r.kMaskInverted, r.kFeathered})
            r.flags |= in.Int() ? flag : 0;
        r.opacity = in.Int(), r.feather = in.Int(), r.values[r.kMethod] = small();
    }
    // The sides are checked first, so that the product is of positive numbers. The exact length
    // also catches a payload that ended while its header was read: a pattern of 10 by 20 needs 88
    // + 4 * 200 = 888 bytes.
    const bool sound =
        is_sound_image(r, kind) &&
        payload.size() == payload_header_size(kind) + sizeof(uint32_t) * size_t(r.height) * size_t(r.width);
    return sound ? std::optional(r) : std::nullopt;
}

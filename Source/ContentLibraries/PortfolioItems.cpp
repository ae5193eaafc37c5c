/*
 * Moves items between open library files, pictures in memory and a flat byte form that needs no
 * file. Saving runs inside a PortfolioChange: an item of the same name is deleted, then ItemWriter
 * writes pixels, paths and members before the records that point to them. Loading goes the other
 * way, through a checked record, a new picture, its pixels, then attributes and paths. Groups
 * recurse in each direction and are bounded by depth; in files, a list of places already seen also
 * guards against loops. Thumbnails are drawn when an item is saved and later read back as stored.
 */
#include "Source/ContentLibraries/PortfolioItems.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/MipPyramid.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/PortfolioRecords.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/CompositedLoads.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

// The limit given to SetPascal for names that come from records or payloads, which may be longer
// than a layer's name can be.
constexpr size_t kLongestLayerName = 31;

// --- Between records and pictures

struct LibraryAttachment : picture_attachment, Mip {
    // The picture owns this through its attachment pointer, so the Mip's storage goes when the
    // attachment is replaced or the picture is disposed of.
    ~LibraryAttachment() override { Destroy(); }
    // Nothing here computes with these. They are kept so that a pattern loaded and saved again
    // writes back the two values it was read with.
    std::array<int16_t, 2> measures{};
};

// All but where its parts lie in the file.
item_attr_record describe(const cruiser& item, OSType kind, Point reference, const NozzleLayout& nozzle) {
    item_attr_record r{.flags = item.is_hidden() ? item_attr_record::kHidden : 0u};
    r.height = static_cast<int16_t>(RectHeightOf(item.bounds));
    r.width = static_cast<int16_t>(RectWidthOf(item.bounds));
    // Without a current document there is no resolution to take, so 72 stands in.
    r.resolution = to_fixed(canvas::main_buffer ? canvas::main_buffer->resolution : 72);
    r.name = TextOf(item.name);
    // Places are relative to the outermost group's corner. With that corner at left 100, a member
    // at left 130 stores 30, and an instance placed at 500 puts it at 530.
    r.values = {static_cast<int16_t>(item.bounds.left - reference.h),
                static_cast<int16_t>(item.bounds.top - reference.v)};
    // A group has no pixels or picture fields, so it must leave before the cast below, which is
    // valid for images alone.
    if (item.kind == CruiserKind::Group) {
        r.flags |= r.kGroup;
        return r;
    }
    const auto& image = static_cast<const picture&>(item);
    r.feather = image.feather;
    if (const auto* own = dynamic_cast<const layer*>(&item)) {
        r.flags |= (own->mask_on ? r.kMaskOn : 0u) | (own->mask_inverted ? r.kMaskInverted : 0u) |
                   (own->feather_state ? r.kFeathered : 0u);
        r.opacity = own->opacity;
        r.values[r.kMethod] = own->method;
    }
    // This replaces all four values, the place and the method included. In a pattern library the
    // same slots mean tiling, shift and measures, so a reader must know the library's kind before
    // it uses them.
    if (kind == kPatternLibraryType) {
        const auto measures = pattern_measures(image);
        r.values = {image.wrap_kind, image.wrap_shift, measures[0], measures[1]};
    }
    if (kind == kNozzleLibraryType) set_nozzle_values(r, nozzle);
    return r;
}

// The counterpart of describe for an image that already has its pixels. The order matters to
// callers: for patterns and nozzles it ends by building the attachment from the picture, so the
// planes must be filled first.
void take_attributes(picture& image, const item_attr_record& r, OSType kind) {
    const bool is_image = kind == kImagePortfolioType;
    SetPascal(image.name, r.name, kLongestLayerName);
    image.feather_state = kind != kNozzleLibraryType && (r.flags & r.kFeathered);
    image.feather = r.feather;
    // A layer and a document keep their mask switches in different fields, and the same record may
    // be loaded as either.
    if (auto* own = dynamic_cast<layer*>(&image)) {
        own->mask_on = r.flags & r.kMaskOn;
        own->mask_inverted = r.flags & r.kMaskInverted;
        // Opacity and method count in image libraries alone. Elsewhere the picture comes out fully
        // opaque with method 0, whatever the record holds.
        own->opacity = is_image ? static_cast<uint16_t>(r.opacity) : uint16_t{UINT16_MAX};
        own->method = is_image ? KnownCombineMethod(r.values[r.kMethod]) : int16_t{0};
    } else if (canvas* doc = as_document(&image)) {
        doc->floater_mask_on = r.flags & r.kMaskOn;
        doc->floater_mask_inverted = r.flags & r.kMaskInverted;
    }
    if (kind == kPatternLibraryType) {
        image.wrap_on = true;
        // The value comes from a file, so one outside the known tilings is drawn to the nearest
        // known one.
        image.wrap_kind = std::clamp<int16_t>(r.values[r.kTiling], kPlainGrid, kColumnsShifted);
        image.wrap_shift = r.values[r.kShift];
        prepare_library_picture(image, nullptr, {r.values[r.kFirstMeasure], r.values[r.kSecondMeasure]});
    } else if (kind == kNozzleLibraryType) {
        const NozzleLayout layout = nozzle_of(r);
        prepare_library_picture(image, &layout);
    }
}

// Where a picture's bounds begin in its planes.
Point corner_in_planes(const cruiser& item) {
    // Bounds are in document coordinates and planes start at the item's offset. With bounds.top 40
    // and offset_v 35, the first row to read is row 5 of the planes.
    return {static_cast<int16_t>(item.bounds.top - item.offset_v),
            static_cast<int16_t>(item.bounds.left - item.offset_h)};
}

// Stored paths count from the item's corner, those in memory from the origin of its planes. A sign
// of -1 turns memory form into stored form and 1 turns it back, so the two calls around packing
// cancel out.
void move_paths(picture& image, int sign) {
    const Point corner = corner_in_planes(image);
    const Fixed by[2] = {sign * corner.h * kFixedOne, sign * corner.v * kFixedOne};
    translate_frisket_queue(&image.friskets, by);
}

// What its mask hides is clear. Of a layer that stands alone too.
void read_rendered(picture& image, int row, int column, int count, uint32_t* out) {
    // With no wet or depth plane the colour plane is already the final picture and can be copied
    // directly. Otherwise the layers of paint have to be rendered together.
    if (!image.wet_plane.valid() && !image.digital_wet_plane.valid() && !image.depth_plane.valid())
        image.color_plane->pb_get(row, column, count, out);
    else
        pb_get_layer_rendered(canvas::main_buffer, &image, static_cast<int16_t>(row), static_cast<int16_t>(column),
                              static_cast<int16_t>(count), out);
    const layer_mask* mask = mask_in_force(&image);
    if (!mask) return;
    const auto* own = dynamic_cast<const layer*>(&image);
    // For an inverted mask the top bits are flipped before masking and flipped back after, so that
    // mask_span can work in its one sense. With no inversion the value is 0 and both turns change
    // nothing.
    const uint32_t inverted = own && own->mask_inverted ? kTopBits : 0;
    const auto turn = [&] { std::ranges::for_each(std::span(out, count), [&](uint32_t& p) { p ^= inverted; }); };
    turn();
    // The mask is addressed in document coordinates, so the offsets that corner_in_planes took
    // away are added again.
    mask_span(*mask, {false, row + image.offset_v, column + image.offset_h, count}, out);
    turn();
}

// --- Writing

class ItemWriter {
public:
    // Both are held by reference and must outlive the writer.
    ItemWriter(portfolio_port& port, const ItemExtras& extras) : port(port), extras(extras) {}

    // Bounds are trimmed first because the reference corner, the record's size and the thumbnail
    // all depend on them. The item's own record is written last, when the places of its parts are
    // known, and the count goes up after that. On failure the parts already written stay in the
    // port, so the caller must hold a PortfolioChange that it does not commit.
    bool Add(cruiser& item, const std::string& name) {
        TrimBounds(item);
        if (item.kind == CruiserKind::Group) reference = {item.bounds.top, item.bounds.left};
        auto record = Store(item);
        if (!record) return false;
        // Set here and not in Store, so that members of a group lack the flag and portfolio_items
        // does not list them.
        record->flags |= record->kTopLevel;
        record->name = name;
        BigWriter thumbnail;
        // A thumbnail handed in by the caller wins over a drawn one. Patterns are drawn without a
        // white ground.
        for (const uint32_t pixel : extras.thumbnail.empty()
                                        ? make_floating_item_pict(item, port.header.kind != kPatternLibraryType)
                                        : extras.thumbnail)
            thumbnail.Int(pixel);
        record->thumbnail = add_attr_record(port, thumbnail.Data(), kThumbnailRecord);
        if (!record->thumbnail || !add_attr_record(port, packed(*record), kItemRecord)) return false;
        ++port.header.item_count;
        return write_port_header(port);
    }

private:
    static void TrimBounds(cruiser& item) {
        if (item.kind == CruiserKind::Group) {
            auto& group = static_cast<cruiser_group&>(item);
            // Members come first, since the group's rectangle is computed from theirs.
            for (cruiser* member : listed<cruiser>(group.children))
                TrimBounds(*member);
            compute_group_rect(&group);
        } else if (auto* own = dynamic_cast<layer*>(&item); own && own->floating) {
            // The clear border of a pattern or nozzle is part of it.
            recompute_mask_bounds(own, false);
        }
    }

    // Writes all that the item's record points to.
    std::optional<item_attr_record> Store(cruiser& item) {
        // Returns the record without writing it: Add still has to complete a top-level one, while
        // StoreMembers writes a member's at once. Nothing comes back when an image has no pixels,
        // fails is_sound_image or cannot be written.
        const OSType kind = port.header.kind;
        if (item.kind != CruiserKind::Group && !item.has_pixels()) return {};
        item_attr_record record = describe(item, kind, reference, extras.nozzle);
        const bool stored = item.kind == CruiserKind::Group
                                ? StoreMembers(static_cast<cruiser_group&>(item), record)
                                : is_sound_image(record, kind) && StorePixels(static_cast<picture&>(item), record) &&
                                      StorePaths(static_cast<picture&>(item), record);
        return stored ? std::optional(record) : std::nullopt;
    }

    bool StoreMembers(cruiser_group& group, item_attr_record& record) {
        for (cruiser* member : listed<cruiser>(group.children)) {
            const auto stored = Store(*member);
            // A member that could not be stored gives an empty place, so the one test below
            // catches both that and a record that could not be added.
            record.members.push_back(stored ? add_attr_record(port, packed(*stored), kItemRecord) : attr_pointer{});
            if (!record.members.back()) return false;
        }
        return true;
    }

    bool StorePixels(picture& image, item_attr_record& record) {
        // Room for the whole image is made in one step, so a lack of space shows before any tile
        // is written. An image of 250 by 300 needs 3 rows of 3 tiles, 9 in all.
        if (!extend_portfolio(port, tiles_for(record.height) * tiles_for(record.width))) return false;
        const Point corner = corner_in_planes(image);
        std::vector<uint32_t> block(kDataTilePixels);
        for (int top = 0; top < record.height; top += kDataTileSide)
            for (int left = 0; left < record.width; left += kDataTileSide) {
                // The block is used again for each tile. Without this, an edge tile would keep
                // pixels of the tile before it: at width 300 the third column fills just 60 of its
                // 120 pixels a row.
                std::ranges::fill(block, kWhitePixel);
                for (int y = 0; y < std::min(kDataTileSide, record.height - top); ++y)
                    read_rendered(image, corner.v + top + y, corner.h + left,
                                  std::min(kDataTileSide, record.width - left), block.data() + y * kDataTileSide);
                // Tiles are listed row by row from the top left. load_pixels walks them in the
                // same order, and nothing else in the record tells where a tile belongs.
                record.tiles.push_back(alloc_port_tile(port, 1));
                if (!write_data_tile(port, record.tiles.back(), std::span(block).first<kDataTilePixels>()))
                    return false;
            }
        return true;
    }

    bool StorePaths(picture& image, item_attr_record& record) {
        // No paths is no failure: the record's place for them stays empty.
        if (emptyqueue(&image.friskets)) return true;
        move_paths(image, -1);
        const path_block paths = pack_frisket_queue(&image.friskets, 0, false);
        // The paths belong to the live item, so they are moved back before any result is looked at
        // and every way out leaves them as they were.
        move_paths(image, 1);
        if (paths.empty()) return true;
        record.paths = add_attr_record(port, paths, kPathsRecord);
        return static_cast<bool>(record.paths);
    }

    portfolio_port& port;
    const ItemExtras& extras;
    // The top left corner of the outermost group. It is set once, in Add, so members of inner
    // groups are also measured from the outermost one.
    Point reference;
};

// Removes an item with all it points to. It stops at the first failure with some parts already
// gone, so it has to run inside a PortfolioChange.
bool delete_dp_item_by_addr(portfolio_port& port, attr_pointer place, bool top) {
    const auto record = read_record(port, place);
    // Its own record goes first, so that a group that holds itself comes to an end.
    if (!record || !delete_attr_record(port, place)) return false;
    for (const attr_pointer member : record->members)
        if (!delete_dp_item_by_addr(port, member, false)) return false;
    for (const int32_t tile : record->tiles)
        if (!free_tile(port, tile)) return false;
    for (const attr_pointer part : {record->paths, record->thumbnail, record->spare})
        if (part && !delete_attr_record(port, part)) return false;
    // `top` counts as 1 or 0, which matches Add: members were never counted, so deleting them
    // takes nothing off.
    port.header.item_count -= top;
    return write_port_header(port);
}

// --- Reading

using OwnedItem = std::unique_ptr<cruiser, decltype([](cruiser* item) { dispose_cruiser(item); })>;

bool load_pixels(const portfolio_port& port, const item_attr_record& record, picture& image) {
    // The list comes from the file, and the loop below takes one tile per step without looking for
    // its end, so the count must match the size exactly.
    if (std::ssize(record.tiles) != tiles_for(record.height) * tiles_for(record.width)) return false;
    const Point corner = corner_in_planes(image);
    std::vector<uint32_t> block(kDataTilePixels);
    auto tile = record.tiles.begin();
    for (int top = 0; top < record.height; top += kDataTileSide)
        for (int left = 0; left < record.width; left += kDataTileSide) {
            if (!read_data_tile(port, *tile++, std::span(block).first<kDataTilePixels>())) return false;
            for (int y = 0; y < std::min(kDataTileSide, record.height - top); ++y)
                image.color_plane->pb_put(corner.v + top + y, corner.h + left,
                                          std::min(kDataTileSide, record.width - left),
                                          block.data() + y * kDataTileSide);
        }
    return true;
}

void load_paths(const portfolio_port& port, const item_attr_record& record, picture& image) {
    // Paths that are absent or cannot be unpacked do not fail the load; the image then comes
    // without them.
    const auto paths = read_attr(port, record.paths, kPathsRecord);
    if (paths && unpack_frisket_queue(&image.friskets, *paths, false, nullptr)) move_paths(image, 1);
}

// The result converts to any pointer type, so functions that give a layer, a canvas or a cruiser
// can all end with it.
std::nullptr_t damaged() {
    library_alert(LibraryMessage::DamagedItem);
    return nullptr;
}

// `make` gives a picture with the record's size as its bounds.
template <class Make>
auto load_image(const portfolio_port& port, const std::optional<item_attr_record>& record, Make make)
    -> decltype(make()) {
    // The size is checked before `make` allocates a picture from it. The alert is shown here, so
    // callers can pass the null on in silence.
    if (!record || !is_sound_image(*record, port.header.kind)) return damaged();
    const WaitCursor wait;
    auto* image = make();
    if (!image) {
        stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    if (!load_pixels(port, *record, *image)) {
        dispose_picture(image);
        return damaged();
    }
    // Must follow load_pixels, because the attachment of a pattern or nozzle is built from the
    // pixels.
    take_attributes(*image, *record, port.header.kind);
    load_paths(port, *record, *image);
    return image;
}

// The same of an item's flat form.
template <class Make>
auto payload_image(OSType kind, std::span<const uint8_t> payload, Make make) -> decltype(make(item_attr_record())) {
    const auto record = payload_record(kind, payload);
    if (!record) return damaged();
    auto* image = make(*record);
    if (!image) {
        stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    // Pixels start at a fixed distance for each kind and follow row by row, four bytes each, with
    // no tiles and no padding between rows.
    BigReader in(payload.subspan(payload_header_size(kind)));
    const Point corner = corner_in_planes(*image);
    std::vector<uint32_t> row(static_cast<size_t>(record->width));
    for (int y = 0; y < record->height; ++y) {
        std::ranges::generate(row, [&] { return in.UInt(); });
        image->color_plane->pb_put(corner.v + y, corner.h, record->width, row.data());
    }
    take_attributes(*image, *record, kind);
    return image;
}

// An item that is used by itself, in a picture that `make` gives.
template <class Make>
auto image_of(const StoredItem& item, NozzleLayout* layout, Make make) -> decltype(make(item_attr_record())) {
    if (!item) return nullptr;
    const OSType kind = item.carried ? get_library_ostype(item.carried->kind) : item.port->header.kind;
    const auto record = item.carried ? payload_record(kind, item.carried->record) : read_record(*item.port, item.place);
    // The layout is filled from the record before any pixels are read, so the caller may find it
    // set even when the result is null.
    if (record && layout) *layout = nozzle_of(*record);
    return item.carried ? payload_image(kind, item.carried->record, make)
                        : load_image(*item.port, record, [&] { return make(*record); });
}

layer* standing_alone(const item_attr_record& record) {
    layer* image = make_picture_scrap(record.height, record.width, kClearPixel);
    if (image) image->bounds = image->whole();
    return image;
}

layer* floating_at(const item_attr_record& record, int top, int left) {
    // The sums are made as int and checked before they are narrowed to 16 bits. A top of 32000
    // with a height of 1000 ends at 33000, past 32767, and gives null, which the loaders report
    // with kNoMemoryMessage.
    if (std::max(top + record.height, left + record.width) > INT16_MAX || std::min(top, left) < INT16_MIN)
        return nullptr;
    const Rect place{static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + record.height),
                     static_cast<int16_t>(left + record.width)};
    return make_layer_over(canvas::main_buffer, place);
}

// `seen` keeps a damaged group from holding an item twice, or itself.
cruiser* instance(const portfolio_port& port, attr_pointer place, Point where, int16_t level,
                  std::vector<attr_pointer>& seen) {
    const auto record = read_record(port, place);
    if (!record || std::ranges::count(seen, place)) return damaged();
    seen.push_back(place);
    OwnedItem item;
    if (record->flags & record->kGroup) {
        // The outermost item is level 1, and each group hands level + 1 to its members.
        if (level > kDeepestGroup) return damaged();
        cruiser_group* group = make_empty_cruiser_group();
        item.reset(group);
        group->selected = group->open = false;
        SetPascal(group->name, record->name, kLongestLayerName);
        for (const attr_pointer member : record->members) {
            cruiser* made = instance(port, member, where, static_cast<int16_t>(level + 1), seen);
            // The failure was reported where it arose. Leaving here lets OwnedItem dispose of the
            // group built so far, so no half-filled group gets out.
            if (!made) return nullptr;
            // Inserting after the last child appends, which keeps the members in the order of the
            // record.
            insqueue(group->children.prev, made);
        }
        compute_group_rect(group);
    } else {
        // The place stored with a top-level item is ignored, so its corner lands on `where`.
        // Members add their stored distance from the outermost corner, at whatever depth they lie.
        const int left = level == 1 ? 0 : record->values[record->kLeft],
                  top = level == 1 ? 0 : record->values[record->kTop];
        item.reset(load_image(port, record, [&] { return floating_at(*record, where.v + top, where.h + left); }));
    }
    if (!item) return nullptr;
    item->level = level;
    // An item placed by itself is shown even if it was hidden when stored; members keep their
    // state.
    if (level > 1 && record->flags & record->kHidden) item->flags |= kCruiserHidden;
    return item.release();
}

// The flat form of a group: this, where an image has its height, and then its members.
constexpr int32_t kGroupForm = -1;

struct flat_member {
    Point place; // in the outermost group
    bool hidden = false;
    std::string name;
    // A view into the payload being read, whose bytes must outlive this.
    std::span<const uint8_t> payload;
};

// Nothing for an image, and when one is damaged.
std::optional<std::vector<flat_member>> flat_members(std::span<const uint8_t> payload) {
    BigReader in(payload);
    std::vector<flat_member> members;
    if (in.Int() != kGroupForm) return {};
    // The braces fix the order of the reads from left to right: top, left, hidden, name, length,
    // bytes. flat_group writes the same order, and the two must change together. One byte left
    // over is padding and ends the loop.
    while (in.Good() && in.Left() > 1) // tokens are even
        members.push_back({{in.Short(), in.Short()}, in.Byte() != 0, std::string(in.Pascal()), in.Bytes(in.UInt())});
    return in.Good() ? std::optional(std::move(members)) : std::nullopt;
}

cruiser* flat_instance(std::span<const uint8_t> payload, Point where, Point place, int16_t level) {
    OwnedItem item;
    // Nothing here means an image or damage. Both go on to payload_image, which gives the alert if
    // the bytes are no image either. No list of seen items is needed, as a member lies within its
    // group's bytes and is shorter than it.
    if (const auto members = flat_members(payload)) {
        if (level > kDeepestGroup) return damaged();
        cruiser_group* group = make_empty_cruiser_group();
        item.reset(group);
        group->selected = group->open = false;
        for (const flat_member& member : *members) {
            cruiser* made = flat_instance(member.payload, where, member.place, static_cast<int16_t>(level + 1));
            if (!made) return nullptr;
            // The flat form has no name of its own for an item, so the group that holds it sets
            // the name and the hidden state.
            SetPascal(made->name, member.name, kLongestLayerName);
            if (member.hidden) made->flags |= kCruiserHidden;
            insqueue(group->children.prev, made);
        }
        compute_group_rect(group);
    } else {
        item.reset(payload_image(kImagePortfolioType, payload, [&](const item_attr_record& record) {
            return floating_at(record, where.v + place.v, where.h + place.h);
        }));
    }
    if (!item) return nullptr;
    item->level = level;
    return item.release();
}

// --- Thumbnails

// What is clear shows the ground, if there is one.
uint32_t thumbnail_pixel(cruiser& item, int x, int y, Fixed radius, std::optional<uint32_t> ground) {
    if (item.kind == CruiserKind::Group)
        return load_pixel_composited_group(static_cast<cruiser_group*>(&item), static_cast<int16_t>(x),
                                           static_cast<int16_t>(y));
    auto& image = static_cast<picture&>(item);
    const auto* own = dynamic_cast<const layer*>(&item);
    const Point corner = corner_in_planes(item);
    // From here on x and y count in the planes and no longer from the item's corner.
    x += corner.h, y += corner.v;
    const canvas* doc = canvas::main_buffer;
    const bool is_wet = image.wet_plane.valid() || image.digital_wet_plane.valid();
    const bool is_thick = image.depth_plane.valid() && doc && doc->impasto_shown && (!own || own->depth_method);
    uint32_t pixel = 0, stored = 0;
    // Wet paint, shown depth or a mask need the rendered pixel. Otherwise an average over the
    // radius smooths the reduction, while the coverage is still taken from the one exact pixel.
    if (is_wet || is_thick || mask_in_force(&item)) {
        read_rendered(image, y, x, 1, &pixel);
        stored = pixel >> 24; // wet paint covers, too
    } else {
        pixel = load_averaged_pixel(view_picture(&image), x, y, radius);
        stored = image.color_plane->GetPixel(y, x) >> 24;
    }
    if (!ground || (own && !own->mask_on && emptyqueue(&image.friskets))) return pixel;
    // A top byte of 0 covers fully and 255 is clear, unless the mask is inverted.
    const uint32_t cover = own && own->mask_inverted ? stored : UINT8_MAX - stored;
    const uint32_t opacity = own ? own->opacity : UINT16_MAX;
    // Multiplying by 257 stretches 255 to 65535. The greatest product, 65535 * 65535, still fits
    // in 32 unsigned bits. A clear pixel gives the ground the weight 65535; a covering one at full
    // opacity gives it 1.
    return mix_colors(pixel, *ground, static_cast<uint16_t>(UINT16_MAX - (cover * 257 * opacity >> 16)));
}

} // namespace

std::vector<StoredItem> portfolio_items(portfolio_port* port) {
    std::vector<StoredItem> items;
    if (!port) return items;
    for (const attr_pointer place : item_records(*port))
        if (const auto record = read_record(*port, place); record && (record->flags & record->kTopLevel))
            items.push_back({port, place, record->name});
    return items;
}

StoredItem lookup_FLOT_resource(portfolio_port* port, const std::string& name) {
    const std::vector<StoredItem> items = portfolio_items(port);
    // The match is exact, and of several items with one name the first in the file is taken.
    const auto found = std::ranges::find(items, name, &StoredItem::name);
    return found == items.end() ? StoredItem{} : *found;
}

ItemThumbnail pf_get_pict_resource(const StoredItem& item) {
    const auto record = item.port ? read_record(*item.port, item.place) : std::nullopt;
    const auto body = record ? read_attr(*item.port, record->thumbnail, kThumbnailRecord) : std::nullopt;
    if (!body) return {};
    BigReader in(*body);
    ItemThumbnail pixels(kItemThumbnailSide * kItemThumbnailSide);
    std::ranges::generate(pixels, [&] { return in.UInt(); });
    // A body too short for the whole square makes the reader fail, and then no thumbnail is given
    // rather than a part of one.
    return in.Good() ? pixels : ItemThumbnail();
}

Point stored_item_size(const StoredItem& item) {
    const auto record = item.port ? read_record(*item.port, item.place) : std::nullopt;
    return record ? Point{record->height, record->width} : Point{};
}

bool save_floating_item(portfolio_port& port, cruiser& item, const std::string& name, const ItemExtras& extras) {
    constexpr int16_t kNotStored = 246;
    {
        PortfolioChange change(port);
        // Any step that fails skips the rest, and the change ends without its Commit. So the old
        // item of that name, deleted first, is lost only if the new one was stored.
        if (change && delete_data_portfolio_item(port, name) && ItemWriter(port, extras).Add(item, name) &&
            change.Commit())
            return true;
    }
    // Outside the block, so the change has ended before the alert waits for the user.
    stop_alert(kNotStored);
    return false;
}

bool delete_data_portfolio_item(portfolio_port& port, const std::string& name) {
    PortfolioChange change(port);
    const StoredItem item = lookup_FLOT_resource(&port, name);
    // A name that is not there counts as success, which lets save_floating_item call this for new
    // items too.
    return !item || (change && delete_dp_item_by_addr(port, item.place, true) && change.Commit());
}

ItemThumbnail make_floating_item_pict(cruiser& item, bool on_white) {
    constexpr int kSide = kItemThumbnailSide;
    ItemThumbnail pixels(kSide * kSide, kWhitePixel);
    const int height = RectHeightOf(item.bounds), width = RectWidthOf(item.bounds), longer = std::max(height, width);
    if (height < 1 || width < 1) return pixels;
    // Half of `longer` rounds to the nearest pixel, and the clamp leaves a very thin item at least
    // one row or column.
    const auto reduced = [&](int side) { return std::clamp((kSide * side + longer / 2) / longer, 1, kSide); };
    const int rows = reduced(height), columns = reduced(width);
    // Steps through the item in 16.16 fixed point. A step of 2.5 is 163840, so row 3 reads source
    // row 491520 >> 16 = 7.
    const Fixed down = FixRatio(height, rows), across = FixRatio(width, columns);
    // Centres the reduced picture in the square; the margin keeps what the square was filled with.
    uint32_t* first = pixels.data() + (kSide - rows) / 2 * kSide + (kSide - columns) / 2;
    const auto draw = [&](std::optional<uint32_t> ground) {
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                first[row * kSide + column] =
                    thumbnail_pixel(item, column * across >> 16, row * down >> 16, down / 3, ground) & kWhitePixel;
    };
    draw(on_white ? std::optional(kWhitePixel) : std::nullopt);
    constexpr uint32_t kGrey = 0xA0A0A0, kLightBits = 0xE0E0E0;
    // The mask holds the three top bits of each channel, so a pixel counts as white when all
    // channels are at least 224: 0xE1F0FF does, 0xDFFFFF does not.
    const auto is_white = [](uint32_t pixel) { return (pixel & kLightBits) == kLightBits; };
    if (on_white && std::ranges::all_of(pixels, is_white)) { // snow, which no white ground shows
        std::ranges::fill(pixels, kGrey);
        draw(kGrey);
    }
    return pixels;
}

cruiser* floating_item_instance(const StoredItem& item, Point where) {
    std::vector<attr_pointer> seen;
    // A carried item has its bytes with it and needs no port.
    if (item.carried) return flat_instance(item.carried->record, where, {}, 1);
    return item.port ? instance(*item.port, item.place, where, 1, seen) : nullptr;
}

layer* floating_item_picture(const StoredItem& item, NozzleLayout* layout) {
    return image_of(item, layout, standing_alone);
}

canvas* floating_item_document(const StoredItem& item, NozzleLayout* layout) {
    return image_of(item, layout, [](const item_attr_record& record) {
        Str255 name;
        get_untitled_name(name);
        const ContentsManager& contents = *ContentsManager::GetInstance();
        FSSpec file;
        FSMakeFSSpec(contents.GetVolRefNum(ContentDomain::User), contents.GetDirID(ContentDomain::User), name, &file);
        return make_picture(record.height, record.width, &file, kWhitePixel, false);
    });
}

void convert_selected_to_rendered(queue& paths) {
    for (frisket* path : listed<frisket>(paths)) {
        if (path->flags & frisket::kSelected) path->flags |= frisket::kRendered;
        // Holes are visited whether or not the path around them is selected, since they may be
        // selected by themselves.
        if (path->group) convert_selected_to_rendered(path->holes);
    }
}

std::array<int16_t, 2> pattern_measures(const picture& pattern) {
    // With no attachment, or one of another type, both measures are 0.
    const auto* attached = dynamic_cast<const LibraryAttachment*>(pattern.attachment.get());
    return attached ? attached->measures : std::array<int16_t, 2>{};
}

void prepare_library_picture(picture& p, const NozzleLayout* nozzle, std::array<int16_t, 2> measures) {
    auto attached = std::make_unique<LibraryAttachment>();
    attached->measures = measures;
    // The divisions give how many nozzle items lie across and down: 300 wide with items of 100
    // makes 3. The layout's item sizes must not be zero.
    attached->Create(&p, nozzle != nullptr, nozzle ? p.width / nozzle->item_width : 1,
                     nozzle ? p.height / nozzle->item_height : 1);
    attached->UpdateAll(nullptr);
    // Replaces any earlier attachment, and its measures with it. To keep those, a caller has to
    // pass them in.
    p.attachment = std::move(attached);
}

static std::vector<uint8_t> flat_group(portfolio_port& port, const item_attr_record& group,
                                       std::vector<attr_pointer>& seen, int level) {
    BigWriter out;
    out.Int(static_cast<uint32_t>(kGroupForm));
    for (const attr_pointer place : group.members) {
        const auto member = read_record(port, place);
        // One bad member empties the whole result, and each group above passes that on, so a group
        // is never flattened in part. `seen` starts with the outermost group, so one that holds
        // itself is caught.
        if (!member || level > kDeepestGroup || std::ranges::count(seen, place)) return {};
        seen.push_back(place);
        const std::vector<uint8_t> payload =
            member->flags & member->kGroup ? flat_group(port, *member, seen, level + 1) : item_payload({&port, place});
        if (payload.empty()) return {};
        out.Short(member->values[member->kTop]).Short(member->values[member->kLeft]);
        out.Byte((member->flags & member->kHidden) != 0).Pascal(member->name);
        out.Int(static_cast<uint32_t>(payload.size())).Bytes(payload);
    }
    return out.Release();
}

std::vector<uint8_t> item_payload(const StoredItem& item) {
    if (item.carried) return item.carried->record;
    const auto record = item ? read_record(*item.port, item.place) : std::nullopt;
    if (record && record->flags & record->kGroup) {
        std::vector<attr_pointer> seen{item.place};
        return flat_group(*item.port, *record, seen, 1);
    }
    layer* image = floating_item_picture(item);
    if (!image) return {};
    const OwnedItem owned(image);
    const OSType kind = item.port->header.kind;
    BigWriter out;
    out.Int(image->height).Int(image->width);
    // The record is there: without it no image could have been loaded above.
    for (const int32_t value : payload_values(*record, kind))
        out.Int(value);
    // Fills the header to the fixed size that payload_image skips before it reads pixels.
    out.Zeros(payload_header_size(kind) - out.Size());
    std::vector<uint8_t> payload = out.Release();
    std::vector<uint32_t> row(static_cast<size_t>(image->width));
    size_t at = payload.size();
    // Sized once for all pixels: 100 by 50 adds 4 * 100 * 50 = 20000 bytes after the header.
    payload.resize(at + sizeof(uint32_t) * row.size() * static_cast<size_t>(image->height));
    for (int y = 0; y < image->height; ++y) {
        image->color_plane->pb_get(y, 0, image->width, row.data());
        for (const uint32_t pixel : row)
            PutBig<uint32_t>(&payload[at], pixel), at += sizeof pixel;
    }
    return payload;
}

static bool is_sound_group(std::span<const uint8_t> payload, int level) {
    const auto members = flat_members(payload);
    // Each member must be an image or a group that passes the same test one level deeper. A group
    // with no members passes.
    return members && level <= kDeepestGroup && std::ranges::all_of(*members, [=](const flat_member& member) {
               return payload_record(kImagePortfolioType, member.payload) || is_sound_group(member.payload, level + 1);
           });
}

bool is_item_payload(OSType kind, std::span<const uint8_t> payload) {
    // Groups are accepted for image libraries alone.
    return payload_record(kind, payload) || (kind == kImagePortfolioType && is_sound_group(payload, 1));
}

bool save_item_payload(portfolio_port& port, const std::string& name, std::span<const uint8_t> payload) {
    const OSType kind = port.header.kind;
    NozzleLayout layout;
    layer* image = payload_image(kind, payload, [&](const item_attr_record& record) {
        // payload_image keeps the record to itself, so the layout is copied out while `make` has
        // it in hand.
        layout = nozzle_of(record);
        return standing_alone(record);
    });
    if (!image) return false;
    const OwnedItem owned(image);
    if (kind == kNozzleLibraryType) image->mask_on = true; // its thumbnail shows clear parts white
    return save_floating_item(port, *image, name, {.nozzle = layout});
}

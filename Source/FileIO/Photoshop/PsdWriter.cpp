/*
 * Writes a canvas as an 8-bit RGB Photoshop document: header, image resources, layers, then one
 * flattened picture. create_PhotoShop builds the resources in memory and hands the open stream
 * first to LayerWriter, then to WriteMerged. LayerWriter plans its list of records from the bottom
 * up when it is constructed, and its Write walks that list twice, for the records and for their
 * pixels, so the order of the list is the order in the file. Many sizes are known only after the
 * data, so zeros are written first and patched later, which needs a stream that can seek. Both
 * writers send their samples through PlaneWriter and hold back planes in WaitingRows.
 */
#include "Source/FileIO/Photoshop/PsdWriter.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/MachineMemory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Compositing/TileParts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/FileIO/Native/RiffWriter.h"
#include "Source/FileIO/Photoshop/PsdFormat.h"
#include "Source/FileIO/Photoshop/PsdPaths.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Masks/GroupMasks.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextLayer.h"

#include <cmath>
#include <fstream>

namespace {

constexpr int16_t kShadow = 259, kOutline = 806; // what the names of parts end with

void Write(std::ostream& out, std::span<const uint8_t> bytes) {
    out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

// Rows of samples that wait for those of the plane before.
struct WaitingRows {
    std::vector<uint8_t> bytes;
    // Running ends within bytes, not sizes: rows packed to 10 and 7 bytes leave 10 and 17 here.
    std::vector<size_t> ends;

    void Add(std::span<const uint8_t> row, bool packs) {
        if (packs)
            psd_pack_row(row, bytes);
        else
            bytes.insert(bytes.end(), row.begin(), row.end());
        ends.push_back(bytes.size());
    }
};

// Rows of samples. When they are packed, a table of their sizes stands before them, which is filled in at the end.
class PlaneWriter {
public:
    // The start is taken before the compression word, so Close counts that word and the table too.
    // The rows given here must match the rows added later, as the table is laid out now, two bytes
    // for each. Without packing there is no table and sizes stays empty.
    PlaneWriter(std::ostream& out, bool packs, size_t rows) : out(out), packs(packs), start(out.tellp()) {
        if (packs) sizes.Zeros(2 * rows);
        Write(out, BigWriter().Short(packs).Bytes(sizes.Data()).Data());
    }
    // Clearing keeps the buffer's capacity, so a plane written row by row need not allocate for
    // each one.
    void Row(std::span<const uint8_t> row) {
        next.bytes.clear(), next.ends.clear();
        next.Add(row, packs);
        Add(next);
    }
    // The rows must have been added with the same packing as this plane, since neither side
    // checks. Each size is the distance from the end before: ends of 10 and 17 give 10 and 7.
    void Add(const WaitingRows& rows) {
        for (size_t begin = 0; const size_t end : rows.ends) {
            if (packs) sizes.PatchAt<uint16_t>(2 * rows_written++, static_cast<uint16_t>(end - begin));
            begin = end;
        }
        Write(out, rows.bytes);
    }
    // Goes back over the two bytes of the compression word to fill in the table, then returns to
    // the end so that the next data follows on. The result is the length of the whole plane,
    // compression word and table included, as a channel's length field wants it.
    uint32_t Close() {
        const std::streamoff end = out.tellp();
        constexpr int kCompression = 2;
        out.seekp(start + kCompression);
        Write(out, sizes.Data());
        out.seekp(end);
        return static_cast<uint32_t>(end - start);
    }

private:
    std::ostream& out;
    const bool packs;
    const std::streamoff start;
    BigWriter sizes;
    // Runs on through every Add, so one table can serve several planes in a row, as in
    // WriteMerged.
    size_t rows_written = 0;
    WaitingRows next;
};

// The planes of a picture come from one pass over its pixels. All but the first wait in memory; where there is no room
// for them, none do, and each takes a pass of its own.
void let_planes_wait(std::vector<WaitingRows>& waiting, int planes, size_t samples) {
    // The room is reckoned for unpacked samples. An empty list tells the callers to make another
    // pass for the next plane.
    waiting.resize(HasAmpleRoomFor(static_cast<uint64_t>(planes) * samples) ? static_cast<size_t>(planes) : 0);
    for (WaitingRows& rows : waiting) {
        rows.bytes.clear(), rows.ends.clear();
        rows.bytes.reserve(samples);
    }
}

// --- Image resources

void AddResource(BigWriter& out, int16_t id, BigWriter data) {
    // The second short is an empty Pascal name with its padding. The size leaves out the padding
    // byte after the data: five bytes of data are written as size 5 and take up six.
    out.Int('8BIM').Short(id).Short(0).Int(static_cast<uint32_t>(data.Size())).Bytes(data.Data());
    out.Zeros(data.Size() % 2);
}

BigWriter Resolution(const canvas& doc) {
    constexpr int16_t kPerCentimetre = 2;
    // The unit only chooses how the resolution and lengths are displayed; the number itself stays
    // per inch.
    const bool metric = doc.units[3] == kPerCentimetre;
    BigWriter data;
    for (int direction = 0; direction < 2; ++direction) {
        // Fixed point with 16 bits of fraction, rounded by the added half: 300 becomes 19660800.
        data.Int(static_cast<uint32_t>(doc.resolution * kFixedOne + 0.5)); // always in an inch
        data.Short(metric ? 2 : 1).Short(metric ? 2 : 1);
    }
    return data;
}

// Both lists follow the order of doc.user_masks. create_PhotoShop collects its channels in that
// order too, and WriteMerged writes their planes so; a change to one order would give channels the
// wrong names and colours.
void AddChannels(BigWriter& out, const canvas& doc) {
    BigWriter names, looks;
    for (const user_mask* channel : listed<const user_mask>(doc.user_masks)) {
        names.Pascal(TextOf(channel->name));
        looks.Short(0);
        for (const int shift : {16, 8, 0})
            looks.Short(static_cast<int>(channel->color >> shift & 255) * 257);
        // The zero fills the fourth colour component, which RGB does not use. Opacity goes from a
        // scale of 65536 to per cent: 32768 becomes 50.
        looks.Short(0).Short(static_cast<int>(std::lround(channel->opacity * 100 / 65536.0)));
        looks.Byte(!channel->view_masked).Byte(0);
    }
    // Padding here, rather than leaving it to AddResource, makes the byte count in the resource's
    // size.
    names.Zeros(names.Size() % 2);
    AddResource(out, kPsdChannelNames, std::move(names));
    AddResource(out, kPsdChannelLooks, std::move(looks));
}

void AddGuides(BigWriter& out, const canvas& doc) {
    constexpr int kParts = 32; // of a pixel
    const guide_lists_rec& guides = *doc.guides;
    const int count = countqueue(&guides.vertical_guides) + countqueue(&guides.horizontal_guides);
    // The grid shares this resource, so without guides its spacing is not written either.
    if (count == 0) return;
    const grid_def& grid = global_grid_definition;
    BigWriter data;
    data.Int(1).Int(static_cast<uint32_t>(grid.spacing_x * kParts)).Int(static_cast<uint32_t>(grid.spacing_y * kParts));
    data.Int(static_cast<uint32_t>(count));
    // Vertical guides come first, marked 0, then horizontal ones, marked 1. Positions go from
    // fixed point to 32nds of a pixel: 10.5 pixels is 688128, which divided by 2048 gives 336.
    for (const queue* list : {&guides.vertical_guides, &guides.horizontal_guides})
        for (const queue* at = list->prev; at != list; at = at->prev) // from the last to the first
            data.Int(static_cast<uint32_t>(static_cast<const one_guide_rec*>(at)->position / (kFixedOne / kParts)))
                .Byte(list == &guides.horizontal_guides);
    // The fields before take 16 bytes and each guide 5, so an odd number of guides leaves an odd
    // size.
    data.Zeros(data.Size() % 2);
    AddResource(out, kPsdGridAndGuides, std::move(data));
}

// --- Layers

// Only groups at the top have records of their own, one below their members and one above.
struct record {
    enum Kind : uint8_t { Background, Layer, GroupStart, GroupEnd } kind;
    // The source of the mask and, at first, of the name; for Background it is the canvas itself.
    cruiser* item;
    bool hidden = false;
    // The default is kept by Background alone; the others are numbered from next_id, which starts
    // at 2.
    uint32_t id = 1;
    layer* pixels = nullptr; // of Layer
    // Read from item at construction, so a later change of item leaves the name as it was.
    // PlanParts relies on this.
    std::string name = std::string(TextOf(item->name));
    // An offset into the head that LayerWriter::Write builds, set by AddRecord and used when the
    // channels are written.
    size_t lengths = 0; // where those of its channels stand in the records
    bool has_mask = true;

    bool IsGroup() const { return kind == GroupStart || kind == GroupEnd; }
    // Channels, Extra and WriteMask all ask here, which keeps the channel count, the mask's fields
    // and its samples in step. The mask of a group goes with the upper of its two records only.
    const layer_mask* Mask() const {
        return has_mask && (kind == Layer || kind == GroupEnd) ? item->layer_mask : nullptr;
    }
    // Groups get an empty rectangle, so their channels have no rows.
    Rect Area() const { return pixels ? pixels->bounds : kind == Background ? item->bounds : Rect{}; }
    int Channels() const { return (kind == Background ? 3 : 4) + (Mask() != nullptr); }
};

class LayerWriter {
public:
    LayerWriter(std::ostream& out, canvas& doc) : out(out), doc(doc) {
        // Background is always the first record, so a list of one means that there are no layers.
        records.push_back({record::Background, &doc, doc.is_hidden()});
        Plan(doc.children, true, false);
    }
    LayerWriter(const LayerWriter&) = delete;
    // The records point to these copies, so they must live until the pixels are written.
    ~LayerWriter() {
        for (layer* part : rendered)
            dispose_picture_scrap(part);
    }
    void Write();

private:
    layer* AsShown(layer& item);
    void PlanFloating(layer& holder, bool hidden, bool apart);
    void PlanParts(cruiser& item, std::initializer_list<layer*> parts, const layer* apart, int16_t suffix, bool hidden);
    void PlanText(text_cruiser& item, bool hidden);
    void TellApart(int16_t message);
    void Plan(const queue& items, bool top, bool hidden);
    void AddRecord(BigWriter& to, record& r) const;
    static BigWriter Extra(const record& r);
    void WriteChannels(const record& r, BigWriter& head);
    void WriteMask(const record& r, BigWriter& head);

    std::ostream& out;
    canvas& doc;
    std::vector<record> records;
    std::vector<layer*> rendered; // for this file only
    uint32_t next_id = 2;
    // Kept between records so that the buffers can be used again.
    std::vector<WaitingRows> waiting;
};

// A copy of a layer as it shows, its mask applied, with what floats on it and shows dropped.
layer* LayerWriter::AsShown(layer& item) {
    // The copy must hold the item and all that floats on it, which may reach beyond the item's own
    // bounds.
    Rect area = item.bounds;
    for (const cruiser* above : listed<const cruiser>(item.children))
        UnionRect(&area, &above->bounds, &area);
    layer* copy = make_layer_over(&doc, area);
    if (!copy) return out.setstate(std::ios::failbit), nullptr;
    // Listed at once, so the destructor disposes of it whatever happens later.
    rendered.push_back(copy);
    copy->mask_on = true;
    copy->method = item.method;
    copy->opacity = item.opacity;
    const auto width = static_cast<int16_t>(RectWidthOf(item.bounds));
    std::vector<uint32_t> pixels(static_cast<size_t>(width));
    composite_start();
    for (int y = item.bounds.top; y < item.bounds.bottom; ++y) {
        pb_get_layer_rendered(&doc, &item, static_cast<int16_t>(y - item.offset_v),
                              static_cast<int16_t>(item.bounds.left - item.offset_h), width, pixels.data());
        if (const layer_mask* mask = mask_in_force(&item))
            mask_span(*mask, {false, y, item.bounds.left, width}, pixels.data());
        for (uint32_t& pixel : pixels)
            pixel = !item.mask_on ? pixel & ~kClearPixel : item.mask_inverted ? pixel ^ kClearPixel : pixel;
        copy->color_plane->pb_put(y - copy->offset_v, item.bounds.left - copy->offset_h, width, pixels.data());
    }
    for (cruiser* above : listed<cruiser>(item.children)) {
        // Hidden ones are left out here; PlanFloating gives hidden layers records of their own.
        if (above->is_hidden()) continue;
        // The floating layer's own opacity is replaced only while it is collapsed into the copy,
        // and comes back at the end of each turn of the loop. Items that are not layers leave this
        // empty.
        std::optional<ScopedValue<uint16_t>> within;
        if (auto* floating = dynamic_cast<layer*>(above))
            within.emplace(floating->opacity, opacity_within(item, *floating));
        collapse_proc(above, copy, true, false);
    }
    return copy;
}

// What floats on a layer becomes one of its own when it is hidden, or would be by that layer's mask.
void LayerWriter::PlanFloating(layer& holder, bool hidden, bool apart) {
    // When the holder was rendered by AsShown, its visible floating layers are already in the
    // copy, and a record here would draw them twice. So apart must be true only when the holder is
    // written as it is.
    for (cruiser* above : listed<cruiser>(holder.children))
        if (auto* floating = dynamic_cast<layer*>(above); floating && (floating->is_hidden() || apart))
            records.push_back({record::Layer, floating, hidden || floating->is_hidden(), next_id++, floating});
}

// Each gets a mask of its own: where that of the item is half open, the upper parts go on hiding the lower ones.
void LayerWriter::PlanParts(cruiser& item, std::initializer_list<layer*> parts, const layer* apart, int16_t suffix,
                            bool hidden) {
    // This group exists only so that mask_members can treat the parts as members of one masked
    // group.
    cruiser_group* all = make_empty_cruiser_group();
    for (layer* part : parts) {
        if (!part) continue;
        insqueue(all->children.prev, part);
        records.push_back({record::Layer, &item, hidden, next_id++, part});
        // The record was made with the whole item to take its name; from now on it points to the
        // part, so that Mask finds the part's own mask.
        records.back().item = part;
        if (part == apart) TellApart(suffix);
    }
    if (item.layer_mask) mask_members(*item.layer_mask, all);
    // The group must be emptied before it is disposed of, as the parts do not belong to it and are
    // still to be written.
    initqueue(&all->children);
    dispose_cruiser(all);
}

void LayerWriter::PlanText(text_cruiser& item, bool hidden) {
    layer *body = nullptr, *shadow = nullptr;
    if (!item.text->RasterizeTextIntoLayers(body, shadow)) out.setstate(std::ios::failbit);
    // Either may be null. They are listed before planning so that the destructor disposes of them;
    // the shadow comes first because earlier records lie lower.
    for (layer* part : {shadow, body})
        if (part) rendered.push_back(part);
    PlanParts(item, {shadow, body}, shadow, kShadow, hidden);
}

// One item of the document has become two layers here.
void LayerWriter::TellApart(int16_t message) {
    // Works on the last record, so it must be called right after that is added. The name is cut
    // rather than the suffix, so that both fit the name field: with a field of 32 bytes and a
    // suffix of 7, the first 24 bytes stay.
    const std::string suffix = message_text(message);
    std::string& name = records.back().name;
    name = name.substr(0, sizeof cruiser::name - 1 - suffix.size()) + suffix;
}

// Goes down through the groups. The argument hidden carries the state of enclosing groups that
// have no records to hold it.
void LayerWriter::Plan(const queue& items, bool top, bool hidden) {
    for (cruiser* item : listed<cruiser>(const_cast<queue&>(items))) {
        const bool hides = hidden || item->is_hidden();
        if (item->kind == CruiserKind::Group) {
            // The upper record takes the first of two numbers though it is added last: with
            // next_id at 2, the start gets 3, the end 2, and the members go on from 4.
            const uint32_t id = next_id;
            if (top) records.push_back({record::GroupStart, item, hides, id + 1});
            if (top) next_id += 2;
            // A hidden group at the top is hidden by its own records, so its members keep their
            // own state. A group further in has no record, so its state must pass to its members.
            Plan(static_cast<cruiser_group*>(item)->children, false, !top && hides);
            if (top) records.push_back({record::GroupEnd, item, hides, id});
            continue;
        }
        if (item->kind == CruiserKind::Text) {
            PlanText(*static_cast<text_cruiser*>(item), hides);
            continue;
        }
        // Shapes have been rendered for this.
        if (auto* outlined = dynamic_cast<shape*>(item);
            outlined && outlined->layer_mask && outlined->fill_layer && outlined->stroke_layer) {
            // A copy that could not be made is null here, and PlanParts passes over it.
            layer *fill = AsShown(*outlined->fill_layer), *outline = AsShown(*outlined->stroke_layer);
            PlanParts(*item, {fill, outline}, outline, kOutline, hides);
            continue;
        }
        std::vector<layer*> parts;
        if (item->kind == CruiserKind::Shape)
            parts = {static_cast<shape*>(item)->fill_layer, static_cast<shape*>(item)->stroke_layer};
        else
            parts = {dynamic_cast<layer*>(item)};
        for (layer* part : parts) {
            // Null stands for a shape without a fill or an outline, or for an item that is no
            // layer.
            if (!part) continue;
            if (part->kind == CruiserKind::Layer) recompute_mask_bounds(part, true);
            // There, a mask hides also what an inverse shows.
            const bool masked = mask_in_force(part), applies_mask = masked && (!part->mask_on || part->mask_inverted);
            // A layer whose mask goes out as a channel is written itself, and what floats on it
            // gets records of its own, as that channel would cut it too. Without such a mask, a
            // copy is needed only when something floats on the layer.
            const bool as_it_is = !applies_mask && (masked || emptyqueue(&part->children));
            layer* shown = as_it_is ? part : AsShown(*part);
            if (!shown) continue;
            records.push_back({record::Layer, item, hides, next_id++, shown});
            records.back().has_mask = !applies_mask;
            // Only a shape with both parts needs the suffix; an outline alone keeps the plain
            // name.
            if (parts.size() > 1 && parts.front() && part == parts.back()) TellApart(kOutline);
            // Comes after the part's own record, so what floats lies above it.
            PlanFloating(*part, hides, as_it_is);
        }
    }
}

void PutLongRect(BigWriter& out, const Rect& r) {
    // Sides may be negative where a layer reaches beyond the canvas; the cast keeps the bits, so
    // -5 goes out as 0xFFFFFFFB.
    for (const int side : {r.top, r.left, r.bottom, r.right})
        out.Int(static_cast<uint32_t>(side));
}

BigWriter Text(uint32_t text) { return std::move(BigWriter().Int(text)); }

// What follows the fields that all programs know.
BigWriter LayerWriter::Extra(const record& r) {
    BigWriter out;
    if (const layer_mask* mask = r.Mask()) {
        // Sixteen bytes of rectangle, one for the value outside it, one of flags and two of
        // padding.
        out.Int(20);
        PutLongRect(out, mask->GetFullRect());
        const bool is_off = !mask->enabled || r.IsGroup(); // those of groups are not drawn here
        // Bit 0 is set when stored_flag is clear, bit 1 when the mask is off. A mask that is off
        // with stored_flag set gives 2.
        out.Byte(mask->Outside()).Byte(static_cast<uint8_t>((!mask->stored_flag) | is_off << 1)).Short(0);
    } else {
        out.Int(0);
    }
    constexpr int kRanges = 5;
    // Each range is a pair of integers, for source and destination. Their bytes 0, 0, 255, 255
    // leave the whole range open, so nothing is blended away.
    out.Int(kRanges * 8);
    for (int i = 0; i < kRanges; ++i)
        out.Int(0xFFFF).Int(0xFFFF);

    constexpr int16_t kBackground = 413;
    const std::string name = r.kind == record::Background ? message_text(kBackground) : r.name;
    const size_t start = out.Size();
    out.Pascal(name);
    // Pads the name with its length byte to a multiple of four, by unsigned wrap-around: 6 bytes
    // written give -6, which modulo 4 is 2.
    out.Zeros((start - out.Size()) % 4);

    const auto block = [&](uint32_t key, BigWriter data) {
        // Padded before the size is read, so that the size includes the padding, unlike in
        // AddResource.
        data.Zeros(-data.Size() % 4);
        out.Int('8BIM').Int(key).Int(static_cast<uint32_t>(data.Size())).Bytes(data.Data());
    };
    // The Pascal name holds Mac Roman text; this block repeats it in Unicode, with a count of
    // 16-bit units before the letters.
    BigWriter unicode;
    const std::u16string letters = UTF16FromUTF8(UTF8FromMacRoman(name));
    unicode.Int(static_cast<uint32_t>(letters.size()));
    for (const char16_t letter : letters)
        unicode.Short(letter);
    block('luni', std::move(unicode));
    block('lnsr', Text(r.IsGroup() ? 'lset' : r.kind == record::Background ? 'bgnd' : 'layr'));
    block('lyid', Text(r.id));
    if (r.IsGroup()) {
        const bool start_of_group = r.kind == record::GroupStart;
        BigWriter divider = Text(start_of_group ? kPsdGroupStart : r.item->open ? kPsdOpenGroup : kPsdClosedGroup);
        // Pass-through lets the members blend with what lies beneath the group. The record's own
        // blend key stays 'norm'.
        if (!start_of_group) divider.Int('8BIM').Int('pass');
        block('lsct', std::move(divider));
    } else {
        block('clbl', Text(0x01000000));
        block('infx', Text(0));
        block('knko', Text(0));
    }
    constexpr uint32_t kLocked = 5;
    block('lspf', Text(r.kind == record::Background ? kLocked : 0));
    block('lclr', std::move(BigWriter().Zeros(8)));
    block('fxrp', std::move(BigWriter().Zeros(16)));
    return out;
}

void LayerWriter::AddRecord(BigWriter& to, record& r) const {
    // The order here is the order in which WriteChannels writes the planes, with the mask last.
    constexpr int16_t kIds[] = {0, 1, 2, kPsdTransparency, kPsdLayerMask};
    PutLongRect(to, r.Area());
    to.Short(r.Channels());
    // Skips the first channel's two-byte id. An entry takes six bytes, so the length of channel n
    // stands at lengths + 6 * n.
    r.lengths = to.Size() + 2;
    for (int i = 0; i < r.Channels(); ++i)
        to.Short(kIds[i]).Int(0);
    // Scales 16 bits to 8 without leaving 32 bits: 65535 gives 255 and 32768 gives 127.
    const uint32_t opacity = r.pixels ? r.pixels->opacity * 65281u >> 24 : 255;
    const int flags = kPsdPlainLayer | (r.IsGroup() ? kPsdNoPixels : 0) | (r.kind == record::Background) |
                      (r.hidden ? kPsdHidden : 0);
    to.Int('8BIM').Int(r.pixels ? psd_blend_key(*r.pixels) : 'norm').Byte(static_cast<uint8_t>(opacity)).Byte(0);
    to.Byte(static_cast<uint8_t>(flags)).Byte(0);
    // Built apart because its size goes before it.
    const BigWriter extra = Extra(r);
    to.Int(static_cast<uint32_t>(extra.Size())).Bytes(extra.Data());
}

// The samples of a row: 3 is the transparency.
static std::vector<uint8_t> SamplesOf(const record& r, int plane, std::span<const uint32_t> pixels) {
    constexpr int kTransparency = 3;
    std::vector<uint8_t> values(pixels.size(), 255);
    // A layer without its transparency in use is opaque throughout. Plane 3 needs r.pixels, which
    // groups lack, but they have no rows to ask for.
    if (plane == kTransparency && !r.pixels->mask_on) return values;
    const int shift = plane == kTransparency ? 24 : 16 - 8 * plane;
    // The top byte of a pixel counts how clear it is, the file how opaque, hence the flip:
    // 0x40FF8000 gives 255, 128 and 0 for the colours and 191 for plane 3. An inverted mask needs
    // no flip.
    const uint32_t inverted = plane == kTransparency && !r.pixels->mask_inverted ? 255 : 0;
    std::ranges::transform(pixels, values.begin(),
                           [&](uint32_t pixel) { return static_cast<uint8_t>(pixel >> shift ^ inverted); });
    return values;
}

void LayerWriter::WriteChannels(const record& r, BigWriter& head) {
    const Rect area = r.Area();
    const int rows = RectHeightOf(area), columns = RectWidthOf(area);
    // Without rows there is nothing to pack, so each colour channel of a group is just the two
    // bytes of its compression word.
    const bool packs = !doc.uncompressed && !r.IsGroup();
    const auto begin = [&] { return PlaneWriter(out, packs, static_cast<size_t>(rows)); };
    const auto end = [&](PlaneWriter& plane, int number) {
        head.PatchAt<uint32_t>(r.lengths + 6 * static_cast<size_t>(number), plane.Close());
    };
    const int planes = r.kind == record::Background ? 3 : 4;
    picture& p = r.pixels ? static_cast<picture&>(*r.pixels) : doc;
    for (int number = 0; number < planes; ++number) {
        // With room, one pass serves all the planes left. Without it, waiting is empty and the
        // loop comes round again for each plane.
        let_planes_wait(waiting, planes - number - 1, static_cast<size_t>(rows) * columns);
        PlaneWriter plane = begin();
        composite_start();
        rows_by_tiles(
            area.top - p.offset_v, area.left - p.offset_h, rows, columns,
            [&](int y, int x, int length, uint32_t* to) {
                pb_get_layer_rendered(&doc, &p, static_cast<int16_t>(y), static_cast<int16_t>(x),
                                      static_cast<int16_t>(length), to);
            },
            [&](std::span<const uint32_t> pixels) {
                plane.Row(SamplesOf(r, number, pixels));
                for (int other = number; WaitingRows & others : waiting)
                    others.Add(SamplesOf(r, ++other, pixels), packs);
            });
        // The plane must be closed before the next begins, as both write to the same stream.
        end(plane, number);
        // Moves number on with each plane written, so the loop does not render them again: from 0
        // it reaches 3 and then ends.
        for (const WaitingRows& others : waiting) {
            PlaneWriter next = begin();
            next.Add(others);
            end(next, ++number);
        }
    }
    if (r.Mask()) WriteMask(r, head);
}

void LayerWriter::WriteMask(const record& r, BigWriter& head) {
    // The mask has a rectangle of its own, which need not match that of the layer; its rows are
    // counted from its top.
    const Rect area = r.Mask()->GetFullRect();
    std::vector<uint8_t> values(RectWidthOf(area));
    PlaneWriter plane(out, !doc.uncompressed && !r.IsGroup(), RectHeightOf(area));
    for (int y = 0; y < RectHeightOf(area); ++y) {
        r.Mask()->pixels->pb_get_mask_packed(y, 0, static_cast<int>(values.size()), values.data(), false);
        plane.Row(values);
    }
    // The mask is the last channel, whatever number of planes goes before it.
    head.PatchAt<uint32_t>(r.lengths + 6 * static_cast<size_t>(r.Channels() - 1), plane.Close());
}

// The records go before the pixels, and once more when the sizes of these are known.
void LayerWriter::Write() {
    BigWriter head;
    constexpr size_t kSection = 0, kLayerInfo = 4;
    head.Int(0);
    if (records.size() > 1) {
        head.Int(0).Short(static_cast<int>(records.size()));
        for (record& r : records)
            AddRecord(head, r);
    }
    const std::streamoff start = out.tellp();
    ::Write(out, head.Data());
    // With Background alone, the section is just its zero length, and the picture stands only in
    // the merged planes.
    if (records.size() == 1) return;

    for (size_t i = 0; i < records.size(); ++i) {
        WriteChannels(records[i], head);
        // One step more than there are records leaves a share of the progress for the merged
        // picture.
        wk_fraction(static_cast<double>(i + 1) / static_cast<double>(records.size() + 1), false);
    }
    if (out.tellp() % 2) out.put(0);
    ::Write(out, BigWriter().Int(0).Data()); // no mask for all
    const std::streamoff end = out.tellp();
    const auto size = static_cast<uint32_t>(end - start - 4);
    head.PatchAt<uint32_t>(kSection, size);
    head.PatchAt<uint32_t>(kLayerInfo, size - 6);
    // Only patches have changed the head since it was first written, so it covers exactly the same
    // bytes. Adding to it in between would overwrite the first channels.
    out.seekp(start);
    ::Write(out, head.Data());
    out.seekp(end);
}

// --- The picture as programs show it that know no layers

void WriteMerged(std::ostream& out, canvas& doc, const std::vector<const user_mask*>& channels) {
    // The merged picture has one compression word and one table for all its planes, so a single
    // writer takes the rows of all of them.
    PlaneWriter planes(out, !doc.uncompressed, (3 + channels.size()) * static_cast<size_t>(doc.height));
    std::vector<uint8_t> row(static_cast<size_t>(doc.width));
    std::vector<WaitingRows> waiting;
    for (int shift = 16; shift >= 0; shift -= 8) {
        // The result refers to the shared row, so it must be used before the next call.
        const auto take = [&](std::span<const uint32_t> pixels, int from) -> std::span<const uint8_t> {
            std::ranges::transform(pixels, row.begin(), [=](uint32_t pixel) { return uint8_t(pixel >> from); });
            return row;
        };
        let_planes_wait(waiting, shift / 8, row.size() * static_cast<size_t>(doc.height));
        for_composited_rows(doc, [&](int16_t, std::span<uint32_t> pixels) {
            planes.Row(take(pixels, shift));
            for (int other = shift; WaitingRows & others : waiting)
                others.Add(take(pixels, other -= 8), !doc.uncompressed);
        });
        // Each plane that waited takes one step from the loop: starting at 16 with two waiting,
        // shift reaches 0 here and the loop ends.
        for (const WaitingRows& others : waiting)
            planes.Add(others), shift -= 8;
    }
    for (const user_mask* channel : channels)
        for (int y = 0; y < doc.height; ++y) {
            channel->pixels->pb_get_mask_packed(y, 0, doc.width, row.data(), false);
            planes.Row(row);
        }
    // The length is not needed, as the merged picture runs to the end of the file and has no
    // length field.
    planes.Close();
}

} // namespace

int16_t create_PhotoShop(const write_request& wishes) {
    constexpr int16_t kLosesSelection = 209, kSaving = 35, kTooManyPaths = 597;
    canvas& doc = wishes.doc;
    const bool loses_selection =
        doc.selection_active && (doc.selection_masks || doc.selection_pixels) && !are_rendered_friskets(&doc);
    // Asked before the file is opened, so cancelling leaves nothing to undo.
    if (wishes.ask && loses_selection && caution_alrt(kLosesSelection) == kStdCancelItemIndex) return kWriteCancelled;
    set_wait_cursor();
    std::vector<const user_mask*> channels;
    if (wishes.keep_mask)
        for (const user_mask* channel : listed<const user_mask>(doc.user_masks))
            channels.push_back(channel);

    const auto planes = static_cast<int64_t>(3 + !channels.empty());
    SavedFile out(doc, planes * doc.width * doc.height + 2048, '8BPS');
    if (!out) return kWriteFailed;
    BigWriter resources;
    AddResource(resources, kPsdResolution, Resolution(doc));
    if (!channels.empty()) AddChannels(resources, doc);
    AddGuides(resources, doc);
    if (const std::vector<uint8_t> profile = GetUmbraneCMM()->GetExportProfile(CMMSpace::rgb); !profile.empty())
        AddResource(resources, kPsdProfile, std::move(BigWriter().Bytes(profile)));
    // Paths that do not fit bring up a message, but saving goes on.
    if (!psd_write_paths(resources, doc)) stop_alert(kTooManyPaths);

    constexpr int kRgb = 3;
    BigWriter head;
    // The channel count must agree with the planes that WriteMerged writes: the three colours and
    // each mask kept.
    head.Int('8BPS').Short(1).Zeros(6).Short(static_cast<int>(3 + channels.size()));
    head.Int(static_cast<uint32_t>(doc.height)).Int(static_cast<uint32_t>(doc.width)).Short(8).Short(kRgb);
    // The zero is the length of the colour mode data, which RGB does not have.
    head.Int(0).Int(static_cast<uint32_t>(resources.Size())).Bytes(resources.Data());
    Write(*out, head.Data());
    {
        const ProgressScope progress(kSaving);
        // The writer is a temporary, so its rendered copies are gone before the merged picture
        // begins.
        LayerWriter(*out, doc).Write();
        WriteMerged(*out, doc, channels);
    }
    if (!out.Close()) return kWriteFailed;
    // Done only after the file has closed without failure.
    if (wishes.with_resources) write_resources(&doc);
    return kWritten;
}

/*
 * Reads a Photoshop file into a new picture. Read takes the sections in file order, checks the
 * header, parses layer records and image resources, and asks the user its questions before it
 * makes the document, so a refusal leaves nothing behind. Then the layers are read, bottom first,
 * followed by the merged picture when there are no layers or when it holds further channels. Plane
 * hands out rows of samples, and GoesOn, asked before each row, keeps the progress. Two flags run
 * through all of it: `stopped` throws the document away, `damaged` keeps what could be read.
 */
#include "Source/FileIO/Photoshop/PsdReader.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/MachineMemory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Text/Typing.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/FileIO/FilePart.h"
#include "Source/FileIO/Native/RiffReader.h"
#include "Source/FileIO/Photoshop/PsdFormat.h"
#include "Source/FileIO/Photoshop/PsdPaths.h"
#include "Source/FileIO/Printing/Separation.h"
#include "Source/FileIO/Tiff/TiffCodecs.h"
#include "Source/Selections/Masks/GroupMasks.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Shell/NewPicture.h"

#include <algorithm>
#include <fstream>

namespace {

enum Message : int16_t { kDamaged = 31, kOtherMode = 33, kReading = 34, kZipped = 209, kOtherDepth = 639 };
enum Mode : int16_t { kGrey = 1, kRgb = 3, kCmyk = 4, kMultichannel = 7 };

// Rows of samples as they lie in the file; packed ones have a table of their sizes.
class Plane {
public:
    Plane() = default;
    Plane(FilePart rows, std::span<const uint8_t> sizes, bool packed)
        : rows(std::move(rows)), sizes(sizes.begin(), sizes.end()), packed(packed) {}
    // A channel of a layer, which says itself how it is packed.
    Plane(FilePart data, int64_t height) : packed(data.Fields(2).UShort() == 1) {
        if (packed) {
            // Two bytes for each row. The height may be that of a mask, which nobody has checked
            // yet, so it is held to the most that ToRect lets through, less than three times the
            // largest side.
            const auto table = data.Take(2 * static_cast<size_t>(std::clamp<int64_t>(height, 0, 3 * kLargestSide)));
            sizes.assign(table.begin(), table.end());
        }
        rows = std::move(data);
    }

    bool HasEnded() const { return rows.Left() == 0; }
    // Samples that the file lacks are 0.
    const std::vector<uint8_t>& Next(size_t width, bool& damaged) {
        // A packed row has its size in the table; past the table's end it is 0, so the row comes
        // out as zeros and counts as damage.
        size_t size = width;
        if (packed) {
            size = next_size + 2 > sizes.size() ? 0 : GetBig<uint16_t>(&sizes[next_size]);
            next_size += 2;
        }
        row = unpack_strip(packed ? TiffCompression::PackBits : TiffCompression::None, rows.Take(size), 1, width,
                           static_cast<int>(width));
        // Filled up to the full width, so callers may read `width` samples whatever the file held.
        // The reference holds until the next call.
        damaged |= row.size() < width;
        row.resize(width);
        return row;
    }

private:
    FilePart rows;
    std::vector<uint8_t> sizes;
    size_t next_size = 0;
    bool packed = false;
    std::vector<uint8_t> row;
};

bool HaveData(const std::vector<Plane>& planes) { return !std::ranges::all_of(planes, &Plane::HasEnded); }

// One entry of the layer list: a layer, or a marker where a group begins or ends. Pixels come
// later in the file, channel by channel in the order of `channels`.
struct LayerRecord {
    struct Channel {
        int16_t id;
        uint32_t size;
    };
    long_rect area, mask_area;
    std::vector<Channel> channels;
    uint32_t blend_key = 0;
    uint8_t opacity = 0, flags = 0, mask_value = 0, mask_flags = 0;
    bool has_mask = false;
    bool is_clipped = false; // shows only where the layer below it does, or below others like it
    std::string name;
    bool lacks_letters = false; // the name has question marks in their place
    uint32_t section = kPsdLayer;
    bool is_special = false; // its first block is one that says what else the layer is

    bool Has(int16_t id) const { return std::ranges::find(channels, id, &Channel::id) != channels.end(); }
};

long_rect GetLongRect(BigReader& in) {
    long_rect r;
    r.top = in.Int(), r.left = in.Int(), r.bottom = in.Int(), r.right = in.Int();
    return r;
}

// The sides of a layer; the whole document for one without an area of its own. False beyond what documents can hold.
bool ToRect(const long_rect& from, const canvas& doc, Rect& to) {
    const auto [top, left, bottom, right] = from;
    to = doc.whole();
    // An empty area is no error: the caller gets the whole document, and has to look at the record
    // again to know that there are no rows.
    if (right <= left || bottom <= top) return true;
    if (std::min(top, left) < -kLargestSide || std::max(bottom, right) > 2 * kLargestSide - 2) return false;
    to = {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
          static_cast<int16_t>(right)};
    return true;
}

// The plain name is in whatever letters the writer's system had.
std::string UnicodeName(BigReader in) {
    std::u16string letters;
    for (uint32_t count = in.UInt(); count > 0 && in.Left() >= 2; --count)
        if (const char16_t letter = in.UShort()) letters += letter;
    return UTF8FromUTF16(letters);
}

// Takes one record and leaves `in` at the next. False for a wrong signature, a size beyond the
// section or an unknown section type, and then the whole file is refused.
bool ReadRecord(FilePart& in, LayerRecord& r) {
    constexpr size_t kStart = 18, kChannel = 6, kLook = 16;
    BigReader place = in.Fields(kStart);
    r.area = GetLongRect(place);
    const int count = place.UShort();
    BigReader channels = in.Fields(kChannel * static_cast<size_t>(count));
    for (int i = 0; i < count && channels.Good(); ++i) {
        const int16_t id = channels.Short();
        r.channels.push_back({id, channels.UInt()});
    }
    BigReader look = in.Fields(kLook);
    if (look.UInt() != '8BIM') return false;
    r.blend_key = look.UInt();
    r.opacity = look.Byte();
    r.is_clipped = look.Byte() != 0;
    r.flags = look.Byte();
    look.Skip(1);

    const uint32_t size = look.UInt();
    if (size > in.Left()) return false;
    BigReader extra = in.Fields(size);
    // Mask and blocks get readers of their own over the stated length, so fields in them that
    // aren't read don't shift what follows.
    BigReader mask(extra.Bytes(extra.UInt()));
    r.has_mask = mask.Left() > 0;
    if (r.has_mask) {
        r.mask_area = GetLongRect(mask);
        r.mask_value = mask.Byte();
        r.mask_flags = mask.Byte();
    }
    extra.Skip(extra.UInt()); // ranges in which the layer is blended
    const size_t start = extra.Position();
    r.name = extra.Pascal();
    // The name with its length byte is padded to a multiple of 4. Five letters take 6 bytes; start
    // less position is -6, which as an unsigned number leaves 2 when divided by 4, and 8 bytes are
    // used.
    extra.Skip((start - extra.Position()) % 4);
    constexpr size_t kBlockHead = 12;
    for (bool first = true; extra.Left() >= kBlockHead && extra.UInt() == '8BIM'; first = false) {
        constexpr uint32_t kOrdinary[] = {'luni', 'lrFX', 'tySh', 'TySh', 'lsct', 'lyid', 'lnsr'};
        const uint32_t key = extra.UInt();
        BigReader block(extra.Bytes(extra.UInt()));
        // Just the first block decides. A key that isn't listed makes AcceptsRecords ask the user.
        if (first) r.is_special = std::ranges::find(kOrdinary, key) == std::end(kOrdinary);
        if (key == 'luni') {
            const std::string name = UnicodeName(block);
            r.name = MacRomanFromUTF8(name);
            r.lacks_letters = !FitsMacRoman(name);
        }
        if (key == 'lsct') r.section = block.UInt();
    }
    return r.section <= kPsdGroupStart;
}

struct Header {
    explicit Header(BigReader in) {
        known = in.UInt() == '8BPS';
        version = in.UShort();
        in.Skip(6);
        channels = in.UShort();
        height = in.UInt();
        width = in.UInt();
        depth = in.UShort();
        mode = in.UShort();
    }
    static constexpr size_t kSize = 26;

    // Kinds with one colour, multichannel among them, read the first channel as grey; what follows
    // becomes channels of the document.
    int Colours() const { return mode == kRgb ? 3 : mode == kCmyk ? 4 : 1; }

    bool known = false;
    int version = 0, channels = 0, depth = 0, mode = 0;
    uint32_t height = 0, width = 0;
};

class PsdReader {
public:
    PsdReader(std::istream& in, const read_request& wishes) : wishes(wishes), file(in) {}
    canvas* Read();

private:
    canvas* Fail(int16_t message) const {
        if (wishes.report_errors) stop_alert(message);
        return nullptr;
    }
    bool Accepts(const Header& head, bool whole) const;
    bool ReadRecords(FilePart& in);
    bool HasZippedLayers(FilePart in) const;
    bool AcceptsRecords() const;
    bool ReadPaths(int height, int width, queue& paths) const;
    void ReadResources(BigReader in);
    void UseResources();
    void ReadLayers(FilePart& in);
    void ReadGroupMarker(const LayerRecord& r, Plane mask);
    layer* ReadLayer(const LayerRecord& r, const Rect& area, std::vector<Plane>& planes, Plane* cover);
    void ReadMask(cruiser& item, const LayerRecord& r, Plane values);
    void ReadMerged(FilePart in);
    bool GoesOn(const Rect& area, int row, bool has_data);
    void ReadDocumentRows(std::vector<Plane>& planes);
    void ReadRow(std::vector<Plane>& planes, std::vector<uint32_t>& pixels);
    void ReadChannel(Plane plane, std::string_view name, BigReader& look);

    const read_request& wishes;
    FilePart file;
    int channels = 0, colours = 0;
    canvas* doc = nullptr;
    bool manages_colours = false;
    std::optional<StandardInks> inks; // of a file that has them
    bool damaged = false, stopped = false;
    double parts_read = 0;
    std::vector<std::string> looks_different; // names of layers that mix with those below in ways of their own

    // From the image resources
    float resolution = 72;
    bool metric = false;
    // Owns the bytes that the views below point into, the names of the paths too; it must not
    // change once ReadResources has run.
    std::vector<uint8_t> resources;
    std::span<const uint8_t> channel_names, channel_looks, profile;
    std::vector<std::pair<Fixed, bool>> guides; // their places, and whether they are vertical
    std::optional<std::pair<int32_t, int32_t>> grid;
    std::vector<std::pair<std::string_view, std::span<const uint8_t>>> path_resources;

    std::vector<LayerRecord> records;
    bool merged_is_clear = false;       // the first channel besides the colours is the transparency of all layers
    std::vector<cruiser_group*> groups; // that are open, behind the document
};

void PsdReader::ReadResources(BigReader in) {
    constexpr size_t kSmallest = 12;
    constexpr int kParts = 32; // of a pixel
    while (in.Left() >= kSmallest) {
        const uint32_t type = in.UInt();
        const int16_t id = in.Short();
        const std::string_view name = in.Pascal();
        // Length byte and name fill an even number of bytes, so a name of 4 letters has one more
        // behind it.
        if (name.size() % 2 == 0) in.Skip(1);
        const std::span<const uint8_t> data = in.Bytes(in.UInt());
        if (data.size() % 2 && in.Left()) in.Skip(1);
        // Foreign types are left after their data has been passed, which keeps the next one in
        // step.
        if (type != '8BIM') continue;
        BigReader fields(data);
        switch (id) {
        case kPsdResolution: {
            // Always in an inch; the unit beside it only says how to show it.
            const double value = fields.UInt() / static_cast<double>(kFixedOne);
            metric = fields.Short() == 2;
            // The number has 16 bits of fraction, so 0x012C0000 is 300; with 0 the default of 72
            // stays.
            if (value > 0) resolution = static_cast<float>(value);
            break;
        }
        case kPsdChannelNames:
            channel_names = data;
            break;
        case kPsdChannelLooks:
            channel_looks = data;
            break;
        case kPsdGridAndGuides: {
            fields.Skip(4);
            // Distances are in 32nds of a pixel: 576 is 18 pixels. A grid closer than one pixel is
            // ignored.
            const int32_t x = fields.Int() / kParts, y = fields.Int() / kParts;
            if (x > 0 && y > 0) grid = {x, y};
            constexpr size_t kGuide = 5;
            for (uint32_t count = fields.UInt(); count > 0 && fields.Left() >= kGuide; --count) {
                const int32_t place = fields.Int() / kParts;
                const bool vertical = fields.Byte() == 0;
                // Shifted as an unsigned number, because guides may lie at negative places.
                guides.emplace_back(static_cast<Fixed>(static_cast<uint32_t>(place) << 16), vertical);
            }
            break;
        }
        case kPsdProfile:
            profile = data;
            break;
        default:
            if (id >= kPsdFirstPath && id <= kPsdLastPath) path_resources.emplace_back(name, data);
            break;
        }
    }
}

bool PsdReader::ReadRecords(FilePart& in) {
    const int count = in.Fields(2).Short();
    // A negative count is a sign and not an amount: -3 means three layers, and transparency as the
    // first additional channel of the merged picture.
    merged_is_clear = count < 0;
    records.resize(static_cast<size_t>(std::abs(count)));
    return std::ranges::all_of(records, [&](LayerRecord& r) { return ReadRecord(in, r); });
}

// Walks a copy of the part, so that ReadLayers still finds the channels from their start. A method
// above 1 is one that Plane can't unpack.
bool PsdReader::HasZippedLayers(FilePart in) const {
    for (const LayerRecord& r : records)
        for (const LayerRecord::Channel& channel : r.channels) {
            FilePart data = in.Part(channel.size);
            if (data.Fields(2).UShort() > 1 && data.Left()) return true;
        }
    return false;
}

// False when the user gave up, or after a message.
bool PsdReader::ReadPaths(int height, int width, queue& paths) const {
    if (path_resources.empty() || wishes.placing) return true;
    const auto answer = static_cast<PathsAnswer>(answer_about_paths(wishes.quiet));
    // To drop the paths is an answer to go on with; cancelling ends the reading without a message.
    if (answer == PathsAnswer::drop || answer == PathsAnswer::cancel) return answer == PathsAnswer::drop;
    for (const auto& [name, data] : path_resources)
        if (!psd_read_paths(data, name, height, width, paths)) return Fail(kDamaged), false;
    return true;
}

// Whether the user goes on when not everything comes as it was.
bool PsdReader::AcceptsRecords() const {
    constexpr int16_t kQuestion = 146, kLosesData = 642, kAboutMasks = 2270;
    if (std::ranges::any_of(records, &LayerRecord::is_special)) {
        Str255 text;
        GetIndString(text, kMessageList, kLosesData);
        ParamText(text, nullptr, nullptr, nullptr);
        if (caution_alrt(kQuestion) == kStdCancelItemIndex) return false;
    }
    return NoAlerts || std::ranges::none_of(records, &LayerRecord::has_mask) ||
           ContinueWithLayerConversionDialog(kAboutMasks);
}

void PsdReader::ReadRow(std::vector<Plane>& planes, std::vector<uint32_t>& pixels) {
    const uint8_t* samples[4] = {};
    for (size_t i = 0; i < planes.size(); ++i)
        samples[i] = planes[i].Next(pixels.size(), damaged).data();
    for (size_t x = 0; x < pixels.size(); ++x) {
        uint32_t pixel = 0;
        for (size_t i = 0; i < planes.size(); ++i)
            pixel = pixel << 8 | samples[i][x];
        // The first plane has ended up in the highest byte. Grey 0x80 becomes 0x808080, and four
        // colours are turned round because the file stores full ink as 0.
        pixels[x] = planes.size() == 1 ? pixel * 0x010101 : planes.size() == 4 ? ~pixel : pixel;
    }
    const CMMSpace space = inks ? CMMSpace::cmyk : CMMSpace::rgb;
    const bool converted = manages_colours && GetUmbraneCMM()->ApplyImportTransform(pixels.data(), pixels.data(),
                                                                                    static_cast<int>(pixels.size()),
                                                                                    space) == CMMResult::done;
    // The standard inks step in when the profile could not be used; without this the pixels would
    // stay amounts of ink.
    if (inks && !converted) inks->ToColours(pixels);
}

// Whether there are more rows to read. A few bytes may promise millions of them.
bool PsdReader::GoesOn(const Rect& area, int row, bool has_data) {
    // The regular end comes first, so that data running out together with the rows is no damage.
    if (row == area.bottom) return false;
    damaged |= !has_data;
    const double share = static_cast<double>(row - area.top) / RectHeightOf(area);
    // Halfway through the second of three layers this gives (1 + 0.5) / 4, as the merged picture
    // counts for one more.
    stopped = stopped || wk_fraction((parts_read + share) / (static_cast<double>(records.size()) + 1), true);
    return has_data && !stopped;
}

void PsdReader::ReadDocumentRows(std::vector<Plane>& planes) {
    std::vector<uint32_t> pixels(static_cast<size_t>(doc->width));
    for (int y = 0; GoesOn(doc->bounds, y, HaveData(planes)); ++y) {
        ReadRow(planes, pixels);
        // The document gets the same clear bits as the paper that Read made it with; a picture to
        // be placed gets none.
        for (uint32_t& pixel : pixels)
            pixel = (pixel & ~kClearPixel) | (wishes.placing ? 0 : kClearPixel);
        doc->color_plane->pb_put(y, 0, doc->width, pixels.data());
    }
}

// --- Layers

void PsdReader::ReadGroupMarker(const LayerRecord& r, Plane mask) {
    // Records come from the bottom up, so the start marker is met first and the record with the
    // group's name, opacity and mask last. Until then the group is nameless.
    if (r.section == kPsdGroupStart) {
        // What lies deeper than groups can goes into the last that there is room for.
        cruiser_group* group = groups.back();
        // Where no new group can be made, the current one is pushed once more, so that each
        // closing record still has one to take off.
        if (groups.size() <= kDeepestGroup && (group = make_empty_cruiser_group())) {
            insqueue(groups.back()->children.prev, group);
            group->level = static_cast<int16_t>(groups.size());
        }
        groups.push_back(group ? group : groups.back());
        return;
    }
    // The document itself stays at the bottom of the stack; a closing record without a start is
    // passed over.
    if (groups.size() == 1) return;
    cruiser_group* group = groups.back();
    groups.pop_back();
    // The same group twice stands for one that wasn't made, so its name, mask and opacity have
    // nowhere to go.
    if (group == groups.back()) return;
    CruiserIterator members(&group->children, true, true);
    while (cruiser* member = members.next_item()) { // it is by them that a group hides, or is half clear
        if (r.flags & kPsdHidden) member->flags |= kCruiserHidden;
        // 255 leaves a member's opacity as it is; 128 brings 65535 to 32896.
        if (auto* pixels = dynamic_cast<layer*>(member))
            pixels->opacity = static_cast<uint16_t>(pixels->opacity * r.opacity / 255);
    }
    SetPascal(group->name, r.name, sizeof group->name - 1);
    group->open = r.section == kPsdOpenGroup;
    const bool covers = r.blend_key == 'pass' || r.blend_key == 'norm' || r.flags & kPsdHidden;
    if (!covers) looks_different.push_back(UTF8FromMacRoman(r.name));
    if (r.flags & kPsdHidden) group->flags |= kCruiserHidden;
    if (r.has_mask) ReadMask(*group, r, std::move(mask));
    // A mask that is switched on is worked into the members and then goes; one that is off stays
    // with the group.
    if (!group->layer_mask || !group->layer_mask->enabled) return;
    mask_members(*group->layer_mask, group);
    dispose_layer_mask(group);
}

void PsdReader::ReadMask(cruiser& item, const LayerRecord& r, Plane values) {
    Rect area;
    // An empty mask area turns into the whole document here, with mask_value for it, and the
    // return below then skips rows that don't exist.
    if (!ToRect(r.mask_area, *doc, area) || !new_layer_mask(&item, area, r.mask_value)) {
        damaged = true;
        return;
    }
    layer_mask& mask = *item.layer_mask;
    mask.stored_flag = !(r.mask_flags & 1);
    mask.enabled = !(r.mask_flags & 2);
    if (r.mask_area.bottom <= r.mask_area.top || r.mask_area.right <= r.mask_area.left) return;
    const Rect full = mask.GetFullRect();
    const int width = RectWidthOf(area);
    for (int y = area.top; GoesOn(area, y, !values.HasEnded()); ++y)
        mask.pixels->pb_put_mask_packed(y - full.top, area.left - full.left, width,
                                        values.Next(static_cast<size_t>(width), damaged).data());
}

layer* PsdReader::ReadLayer(const LayerRecord& r, const Rect& area, std::vector<Plane>& planes, Plane* cover) {
    layer* item = make_layer_over(doc, area);
    if (!item) {
        damaged = true;
        return nullptr;
    }
    item->selection_bounds = area;
    // Stretches 0 to 255 over 16 bits: 255 * 257 is 65535.
    item->opacity = static_cast<uint16_t>(r.opacity * 257);
    const std::optional<int16_t> method = psd_composite_method(r.blend_key);
    // A hidden layer shows no difference, so it isn't listed; an unknown key gives method 0 in
    // either case.
    if (!method && !(r.flags & kPsdHidden)) looks_different.push_back(UTF8FromMacRoman(r.name));
    item->method = method.value_or(0);
    item->mask_on = item->selection_pixels = true;
    item->flags |= r.flags & kPsdHidden ? kCruiserHidden : 0;
    item->level = static_cast<int16_t>(groups.size());
    SetPascal(item->name, r.name, sizeof item->name - 1);
    // It is in the document before its pixels are read, so it is disposed of with the picture if
    // the user stops halfway.
    insqueue(groups.back()->children.prev, item);

    std::vector<uint32_t> pixels(RectWidthOf(area));
    // ToRect gave such a layer the size of the document, but the file has no rows for it.
    const bool is_empty = r.area.bottom <= r.area.top || r.area.right <= r.area.left;
    for (int y = area.top; !is_empty && GoesOn(area, y, HaveData(planes) || (cover && !cover->HasEnded())); ++y) {
        ReadRow(planes, pixels);
        const uint8_t* opaque = cover ? cover->Next(pixels.size(), damaged).data() : nullptr;
        // The file says how opaque a pixel is, the top byte here how clear: 200 becomes 55.
        // Without a transparency channel the layer covers fully.
        for (size_t x = 0; x < pixels.size(); ++x)
            pixels[x] = (pixels[x] & ~kClearPixel) | (opaque ? uint32_t{255} - opaque[x] : 0) << 24;
        item->color_plane->pb_put(y - item->offset_v, area.left - item->offset_h, RectWidthOf(area), pixels.data());
    }
    return item;
}

// By a mask, beside the one that it may have.
static void clip_to(layer& below, layer& item) {
    // Put aside, because the transparency of the layer below needs the place. If that fails, the
    // old mask returns and the layer stays unclipped.
    layer_mask* own = std::exchange(item.layer_mask, nullptr);
    if (!copy_transparency_to_layer_mask(&below, &item, item.bounds, false)) return void(item.layer_mask = own);
    for (const layer_mask* other : {own, below.layer_mask})
        if (other && other->enabled) mask_members(*other, &item);
    dispose_layer_mask(own);
    // Both at 65535 give 4294836225, which still fits into 32 bits.
    item.opacity = static_cast<uint16_t>(uint32_t{item.opacity} * below.opacity / UINT16_MAX);
    item.flags |= below.flags & kCruiserHidden;
}

void PsdReader::ReadLayers(FilePart& in) {
    // The document is the outermost group, so layers outside groups go to it by the same path.
    groups = {doc};
    layer* below = nullptr; // to which others may be clipped
    // Bottom first, as the base of clipped layers and the start of a group must be known before
    // what refers to them.
    for (size_t i = 0; i < records.size() && !stopped; parts_read = static_cast<double>(++i)) {
        const LayerRecord& r = records[i];
        // Even one without pixels takes some memory, and a small file may have thousands.
        constexpr uint64_t kMostWithoutPixels = 1 << 20;
        stopped = wk_fraction(parts_read / static_cast<double>(records.size()), true);
        if (stopped || !HasRoomFor(kMostWithoutPixels)) {
            damaged = true;
            break;
        }
        Rect area;
        const bool fits = ToRect(r.area, *doc, area);
        damaged |= !fits;
        std::vector<Plane> planes(static_cast<size_t>(colours));
        Plane transparency, mask;
        for (const LayerRecord::Channel& channel : r.channels) {
            // Taken for every channel, used or not, so that the next one starts at its own data.
            FilePart data = in.Part(channel.size);
            const int rows = RectHeightOf(area);
            // The height is worked out in 64 bits, since the difference of two unchecked 32-bit
            // sides may not fit into 32.
            if (channel.id == kPsdLayerMask)
                mask = Plane(std::move(data), int64_t{r.mask_area.bottom} - r.mask_area.top);
            else if (channel.id == kPsdTransparency && fits)
                transparency = Plane(std::move(data), rows);
            else if (channel.id >= 0 && channel.id < colours && fits)
                planes[static_cast<size_t>(channel.id)] = Plane(std::move(data), rows);
        }
        if (r.section != kPsdLayer) {
            below = nullptr;
            ReadGroupMarker(r, std::move(mask));
        } else if (i == 0 && !r.Has(kPsdTransparency) && EqualRect(&area, &doc->bounds)) {
            // The lowest layer, when it has no transparency and just covers the document, becomes
            // the document's own pixels and no layer.
            ReadDocumentRows(planes);
            doc->flags |= r.flags & kPsdHidden ? kCruiserHidden : 0;
        } else if (fits) {
            layer* item = ReadLayer(r, area, planes, r.Has(kPsdTransparency) ? &transparency : nullptr);
            if (!item) continue;
            if (r.has_mask) ReadMask(*item, r, std::move(mask));
            const bool has_pixels = r.area.bottom > r.area.top || !(r.flags & kPsdNoPixels);
            // A clipped layer leaves the base alone, so a row of them hangs on the same one. With
            // a base that has no pixels they are shown unclipped.
            if (!r.is_clipped) below = has_pixels ? item : nullptr;
            if (below && below != item && !damaged) clip_to(*below, *item);
            normalize_orphan_layer_border(item, doc->height, doc->width);
        }
    }
    for (cruiser* item : listed<cruiser>(doc->children))
        if (item->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(item));
}

// --- The merged picture, and the channels of the document behind it

void PsdReader::ReadChannel(Plane plane, std::string_view name, BigReader& look) {
    Str63 title;
    SetPascal(title, name, sizeof title - 1);
    user_mask* channel = new_user_mask(doc, doc, name.empty() ? nullptr : title);
    if (!channel) {
        damaged = true;
        return;
    }
    constexpr size_t kLook = 14;
    // One look takes 14 bytes: 2 skipped, 3 times 2 of colour, 2 skipped, 2 of opacity, 1 for
    // view_masked and 1 skipped. `look` moves on with it to the next channel.
    if (look.Left() >= kLook) {
        look.Skip(2);
        // Starts at 255 so that three shifts leave it in the top byte; each part is brought from
        // 16 bits to 8, 65535 to 255.
        uint32_t colour = 255;
        for (int i = 0; i < 3; ++i)
            colour = colour << 8 | look.UShort() / 257u;
        look.Skip(2);
        const int percent = std::clamp<int>(look.Short(), 0, 100);
        channel->color = colour;
        channel->opacity = static_cast<uint16_t>(std::min(percent * 65536 / 100, 65535));
        channel->view_masked = look.Byte() == 0;
        look.Skip(1);
    }
    for (int y = 0; GoesOn(doc->bounds, y, !plane.HasEnded()); ++y)
        channel->pixels->pb_put_mask_packed(y, 0, doc->width,
                                            plane.Next(static_cast<size_t>(doc->width), damaged).data());
}

void PsdReader::ReadMerged(FilePart in) {
    constexpr int kMostChannels = 32;
    const bool packed = in.Fields(2).UShort() != 0;
    const size_t height = static_cast<size_t>(doc->height), width = static_cast<size_t>(doc->width);
    const size_t table_size = packed ? 2 * height : 0;
    // The tables of all channels stand before the first channel's data. A table cut short is
    // filled with zeros, and its rows then count as damage.
    const auto head = in.Take(table_size * static_cast<size_t>(channels));
    std::vector<uint8_t> tables(head.begin(), head.end());
    tables.resize(table_size * static_cast<size_t>(channels));
    std::vector<Plane> planes;
    // At most 32 channels beyond colours and transparency become masks of the document.
    for (int i = 0; i < std::min(channels, colours + merged_is_clear + kMostChannels); ++i) {
        const auto sizes = std::span(tables).subspan(table_size * static_cast<size_t>(i), table_size);
        int64_t size = packed ? 0 : static_cast<int64_t>(height * width);
        for (size_t row = 0; row < sizes.size(); row += 2)
            size += GetBig<uint16_t>(&sizes[row]);
        // The planes are cut out in turn, the colours too if layers make them needless, because
        // the channels behind start where these end.
        planes.emplace_back(in.Part(std::min(size, in.Left())), sizes, packed);
    }

    std::vector<Plane> others(planes.begin() + colours, planes.end());
    planes.resize(static_cast<size_t>(colours));
    if (records.empty()) ReadDocumentRows(planes);
    BigReader names(channel_names), looks(channel_looks);
    constexpr size_t kLook = 14;
    // The transparency has a look and a name of its own; both are passed over to keep the lists in
    // step with the channels.
    if (merged_is_clear) looks.Skip(std::min(kLook, looks.Left()));
    for (size_t i = 0; i < others.size(); ++i) {
        const std::string_view name = names.Left() ? names.Pascal() : std::string_view();
        if (i > 0 || !merged_is_clear) ReadChannel(std::move(others[i]), name, looks);
    }
}

// What the image resources say of the document and its colours.
void PsdReader::UseResources() {
    if (grid) {
        global_grid_definition.spacing_x = static_cast<float>(grid->first);
        global_grid_definition.spacing_y = static_cast<float>(grid->second);
    }
    doc->resolution = resolution;
    doc->units[3] = metric ? 2 : 1;
    for (const auto& [place, vertical] : guides)
        add_guide_direct(doc, place, vertical);
    if (doc->guides && !guides.empty()) doc->guides->shown = true;
    CUmbraneCMM& management = GetUmbraneCMM();
    management.SetImportProfile(profile); // without one the style's default counts
    // One colour is left as it is; for three or four, ReadRow converts with what is prepared here.
    manages_colours = colours > 1 && management->PrepareIETransform(colours == 4 ? CMMSpace::cmyk : CMMSpace::rgb,
                                                                    CMMSpace::none) == CMMResult::done;
}

// False after a message. `whole`: all sections of the file are there.
bool PsdReader::Accepts(const Header& head, bool whole) const {
    const auto refuse = [&](int16_t message) { return Fail(message), false; };
    // Asked before soundness, so that the large variant gets its own message and not the one for
    // damage.
    if (head.known && head.version == 2) return refuse(kLargeVariantMessage);
    const bool sound = head.known && head.version == 1 && whole;
    if (!sound || head.channels < head.Colours() || head.height == 0 || head.width == 0) return refuse(kDamaged);
    if (head.mode != kRgb && head.mode != kCmyk && head.mode != kGrey && head.mode != kMultichannel)
        return refuse(kOtherMode);
    if (head.depth != 8) {
        if (wishes.report_errors) say_of_file(kOtherDepth, PathFromSpec(wishes.file).c_str());
        return false;
    }
    return (head.height <= kLargestSide && head.width <= kLargestSide) || refuse(kTooLargeFileMessage);
}

canvas* PsdReader::Read() {
    const Header head(file.Fields(Header::kSize));
    bool whole = true;
    // Takes a length and as many bytes, and moves `file` behind them. After the three sections
    // `file` stands at the merged picture.
    const auto section = [&] {
        BigReader length = file.Fields(4);
        const int64_t size = length.UInt();
        whole = whole && length.Good() && size <= file.Left();
        return file.Part(size);
    };
    section(); // the palette of kinds that aren't read
    FilePart about = section(), layers = section();
    if (!Accepts(head, whole)) return nullptr;
    channels = head.channels;
    colours = head.Colours();
    const int64_t info_size = layers.Fields(4).UInt();
    FilePart info = layers.Part(std::min(info_size, layers.Left()));
    if (info.Left() && !ReadRecords(info)) return Fail(kDamaged);
    if (FilePart(file).Fields(2).UShort() > 1 || HasZippedLayers(info)) return Fail(kZipped);
    const auto all = about.Take(static_cast<size_t>(about.Left()));
    resources.assign(all.begin(), all.end());
    ReadResources(BigReader(resources));
    owned_paths paths;
    const auto height = static_cast<int16_t>(head.height), width = static_cast<int16_t>(head.width);
    if (!ReadPaths(height, width, paths)) return nullptr;
    if (!AcceptsRecords()) return aborted = true, nullptr;
    set_wait_cursor();
    doc = make_picture(height, width, &wishes.file,
                       (last_new_picture().paper_color & 0xFFFFFF) | (wishes.placing ? 0 : kClearPixel), true);
    if (!doc) return Fail(kNoMemoryMessage);

    // ReadRow tells by `inks` that pixels are CMYK, so it must be there before layers are read.
    if (colours == 4) inks.emplace();
    UseResources();
    {
        const ProgressScope progress(kReading);
        ReadLayers(info);
        if (!stopped && (records.empty() || channels > colours + merged_is_clear)) ReadMerged(file);
    }
    if (stopped) return dispose_picture(doc), nullptr;
    convert_frisket_q_to_shapes(&paths, doc);
    // Not a refusal: Fail is called for its message, and the document with what could be read is
    // still returned.
    if (damaged) {
        read_in_part = true;
        Fail(kDamaged);
    }
    if (wishes.report_errors && std::ranges::any_of(records, &LayerRecord::lacks_letters)) RefuseLetters(true);
    constexpr int16_t kMixesOtherwise = 480, kSeveralDo = 481;
    if (wishes.report_errors && !looks_different.empty())
        show_hint(looks_different.size() == 1 ? kMixesOtherwise : kSeveralDo, {looks_different.front()});
    return doc;
}

} // namespace

canvas* open_PhotoShop(std::istream& in, const read_request& wishes) { return PsdReader(in, wishes).Read(); }

// Reads just the header, to measure a picture without opening it. Version 2 gives false; sides are
// cut off at 32767, so 40000 is reported as that.
bool read_plopper_size(std::fstream& in, const FSSpec&, int16_t& rows, int16_t& columns) {
    uint8_t head[26] = {};
    in.read(reinterpret_cast<char*>(head), sizeof head);
    BigReader fields(head);
    if (!in || fields.UInt() != '8BPS' || fields.UShort() != 1) return false;
    fields.Skip(8);
    rows = static_cast<int16_t>(std::min<uint32_t>(fields.UInt(), INT16_MAX));
    columns = static_cast<int16_t>(std::min<uint32_t>(fields.UInt(), INT16_MAX));
    return true;
}

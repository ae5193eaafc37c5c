/*
 * Rebuilds a document from a stream of chained sections: the first holds the canvas, and the later
 * ones hold layers, shapes, texts, groups, plug-ins or masks. document_reader::Read makes the
 * canvas, ReadItems walks the chain, and ReadItem chooses a reader by the section's flags and by
 * what an earlier section announced. The readers share the current section, its records, the place
 * of the last item and the stack of open parents, so a section has to be used up before the next
 * takes its place. Damage is noted and reading goes on with what is left, while lack of memory or
 * a cancel ends it and disposes of the document.
 */
#include "Source/FileIO/Native/RiffReader.h"

#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Text/TextLayer.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

#include <algorithm>
#include <cstring>
#include <istream>

bool has_selection = false;
bool read_in_part = false;
// Starts as convert, so a quiet call before the user was ever asked turns paths into shapes.
int16_t convert_paths_reply = static_cast<int16_t>(PathsAnswer::convert);

namespace {

// These go to stop_alert as they are, so they are message numbers and no order of severity. Zero
// is kept for no problem.
enum Message : int16_t {
    kNone = 0,
    kNoMemory = kNoMemoryMessage,
    kDamaged = 17,
    kUnknownKind = 210,
    kShapeDamaged = 549,
    kNoPlugin = 564
};

// Records with a reader of their own, and thumbnails, which are made anew.
bool is_read_apart(OSType type) {
    // A type in this list that no handler took is dropped instead of kept. The writer makes these
    // records itself, so a kept one would be in the file twice after the next save.
    constexpr OSType kTypes[] = {'MASK', 'IPAR', 'TEXT', 'TXGL', 'PGFL', 'RETP'};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

// The first match wins when type and id occur twice. The pointer goes into the vector, so it is
// void once records are erased, added or read anew.
const stored_record* find_record(const std::vector<stored_record>& records, OSType type, int16_t id = 0) {
    const auto found = std::ranges::find_if(records, [&](const auto& r) { return r.type == type && r.id == id; });
    return found == records.end() ? nullptr : &*found;
}

// Tiles stay without memory where the row is background.
void put_row(picture_database& db, int row, int column, std::span<const uint32_t> pixels) {
    // Leaving out background is right only where the plane holds nothing yet: such a run does not
    // clear what an earlier put left there.
    const uint32_t background = db->GetConstValue();
    while (!pixels.empty()) {
        // A row may begin left of its plane, and % alone gives a negative remainder for a negative
        // column. Column -3 counts as kTileSide - 3 within its tile, which leaves 3 pixels up to
        // the edge at column 0.
        const auto count = std::min<size_t>(pixels.size(), kTileSide - (column % kTileSide + kTileSide) % kTileSide);
        // With a part of one pixel the memcmp below compares zero bytes, which counts as alike, so
        // the first test decides alone.
        const auto part = pixels.first(count);
        // All are alike when each is as its neighbour.
        if (part[0] != background || std::memcmp(part.data(), part.data() + 1, part.size_bytes() - sizeof part[0]) != 0)
            db->pb_put(row, column, static_cast<int>(count), part.data());
        column += static_cast<int>(count);
        pixels = pixels.subspan(count);
    }
}

// Takes the records that this program knows, and keeps the others for the next save. False when one is damaged.
bool unpack_records(cruiser& item, uint8_t place, std::vector<stored_record>& records) {
    // One damaged record does not keep the others from being unpacked: &= still calls the handler,
    // where && would skip it.
    bool good = true;
    auto kept = std::make_unique<kept_records>();
    for (stored_record& record : records) {
        // The place has to fit as well as the type. A record known for the canvas but found on a
        // layer is treated like an unknown one and kept.
        const auto handler = std::ranges::find_if(
            record_handlers(), [&](const auto& h) { return h.type == record.type && h.places & place; });
        if (handler != record_handlers().end())
            good &= handler->unpack(item, record.data);
        else if (!is_read_apart(record.type))
            kept->records.push_back(std::move(record));
    }
    // For an item that is no picture the cast is null, and the records gathered in kept are let
    // go.
    auto* p = dynamic_cast<picture*>(&item);
    if (p && !kept->records.empty()) p->attachment = std::move(kept);
    return good;
}

// Good for one Read of one stream: the members begin at their defaults, and flags such as
// has_profile or problem are not cleared for a second run.
class document_reader {
public:
    explicit document_reader(std::istream& in) : in(in) {}

    canvas* Read(const FSSpec* file, bool with_resources, bool drop_selection);

private:
    void ReadCanvas(bool drop_selection);
    void ReadItems();
    void ReadItem();
    layer* ReadLayer();
    cruiser* ReadShape();
    cruiser* ReadText();
    cruiser* ReadGroup();
    void ReadSource();
    void ReadPlugin();
    void ReadMask(cruiser& owner);
    void Insert(cruiser* item);
    void Finish();

    // Each row of a chunk; stops at the first that cannot be read.
    template <typename Put>
    void ReadRows(Put put);
    void ReadPlane(picture_database& plane, int top, int left, bool colors = false);
    void ReadWetPaint(picture& p, int top, int left);
    void ReadBesides(picture& p, int top, int left);

    // The file's colours may be those of another device.
    void TakeProfile();
    void ConvertColors(std::span<uint32_t> pixels) const;

    // Keeps the first problem, except that lack of memory replaces it, because Stopped looks for
    // that one. Damage found after a missing plug-in changes nothing, so the user is told of the
    // plug-in.
    void Report(Message message) {
        if (problem == kNone || message == kNoMemory) problem = message;
    }
    // Damage alone does not stop the reading. When this is true at the end, Read throws the
    // document away.
    bool Stopped() const { return cancelled || problem == kNoMemory; }

    std::istream& in;
    // Header, chunks and records belong to this one section. ReadItems replaces it, so nothing
    // taken from the old one by reference may be used after that.
    std::unique_ptr<riff_reader> section;
    std::vector<stored_record> records; // of the section
    canvas* doc = nullptr;

    std::vector<cruiser_group*> parents; // the document, and the groups that the next item can go into
    stored_place place;                  // of the last item
    // The owner for a mask or a source that follows; null when that item was lost.
    cruiser* last_item = nullptr;
    // What a section of pixels is: most are layers.
    enum : uint8_t { kLayer, kSourceOfLast, kPluginPixels, kSecondPicture } next_picture = kLayer;

    // Set once from the canvas's records and then used for the layers too, whose own sections are
    // not asked for a profile.
    bool has_profile = false;
    // Grows but does not shrink, so ReadRows passes on just the columns of its chunk.
    std::vector<uint32_t> row;
    // Counts over all sections. Read takes zero as a file that gave nothing, and ReadLayer
    // compares it before and after to find a layer without rows.
    int64_t rows_read = 0;
    Message problem = kNone; // the first, with which a part of the document was lost
    bool cancelled = false;
};

// Feeds rows to put until the chunk has no more. An unreadable row ends this chunk but not the
// document, and the rows before it stay. The span lies in the shared row buffer, so put may change
// it but must not keep it.
template <typename Put>
void document_reader::ReadRows(Put put) {
    const size_t columns = section->chunk_columns();
    row.resize(std::max(row.size(), columns));
    while (!Stopped()) {
        const ScanResult result = section->ri_scan(row.data());
        if (result == kScanNoRows) return;
        if (result != kScanRow) return Report(kDamaged);
        put(std::span(row).first(columns));
        constexpr int64_t kRowsBetweenReports = 16;
        // A cancel takes effect at the next test of Stopped, after the row at hand was put.
        if (++rows_read % kRowsBetweenReports == 0) cancelled = wk_fraction(section->Progress(), true);
    }
}

// colors is set for a layer's color_plane. The canvas converts in its own loop, and wet paint and
// depth go in as they are stored.
void document_reader::ReadPlane(picture_database& plane, int top, int left, bool colors) {
    if (section->chunk_kind() != RiffKind::Grey && !RiffKind::is_pixels(section->chunk_kind())) return Report(kDamaged);
    ReadRows([&](std::span<uint32_t> pixels) {
        if (colors) ConvertColors(pixels);
        put_row(plane, top++, left, pixels);
    });
}

// Has to run before the canvas is read, as its rows are converted on the way in. The record is
// removed only when the profile could be used; otherwise it stays among the records for
// read_resources.
void document_reader::TakeProfile() {
    const stored_record* profile = find_record(records, 'PRFL');
    CUmbraneCMM& colors = GetUmbraneCMM();
    has_profile = profile && colors.SetImportProfile(profile->data) == CMMResult::done &&
                  colors->PrepareIETransform(CMMSpace::rgb, CMMSpace::none) == CMMResult::done;
    if (has_profile) std::erase_if(records, [](const stored_record& record) { return record.type == 'PRFL'; });
}

// Works in place. Without a usable profile the pixels stay as the file has them.
void document_reader::ConvertColors(std::span<uint32_t> pixels) const {
    if (has_profile)
        GetUmbraneCMM()->ApplyImportTransform(pixels.data(), pixels.data(), static_cast<int>(pixels.size()),
                                              CMMSpace::rgb);
}

void document_reader::ReadWetPaint(picture& p, int top, int left) {
    if (!p.digital_wet_plane.valid())
        picture_database::new_database(p.digital_wet_plane, &p, p.width, p.height, 0, kPixelData, false, 0, 0);
    if (!p.digital_wet_plane.valid()) return Report(kNoMemory);
    ReadPlane(p.digital_wet_plane, top, left);
    if (p.kind == CruiserKind::WaterColor) return; // there it is the dye that floats
    constexpr int16_t kWetPaintStep = 0x99;
    // A canvas can bring wet paint in two chunks, so a DigitalWet from the first is kept. The
    // rectangle is set after the rows are in the plane, and again after the second chunk.
    if (!p.digital_wet) p.digital_wet = new DigitalWet(&p, kWetPaintStep);
    p.digital_wet->SetWetRect(&p);
}

// Channels and the depth of the paint. Their first pixel goes to a place in the planes.
void document_reader::ReadBesides(picture& p, int top, int left) {
    // Channels are numbered without a gap, so the first missing chunk ends them, and depth stands
    // one place behind that gap. With two channels they are at kRiffFirstChannel and the next
    // index, and depth is at kRiffFirstChannel + 3.
    int index = kRiffFirstChannel;
    for (; !Stopped() && section->ri_chunk(index); ++index) {
        user_mask* mask = section->chunk_kind() == RiffKind::Mask ? new_user_mask(doc, &p, nullptr) : nullptr;
        if (!mask) return Report(kDamaged);
        // Record ids count from 1: the channel at kRiffFirstChannel has the MASK record with id 1.
        const stored_record* record = find_record(records, 'MASK', static_cast<int16_t>(index - kRiffFirstChannel + 1));
        // Comes before the rows, because they are stored by the mask's view_masked. A missing or
        // damaged record does not cost the channel its rows.
        if (!record || !unpack_MASK(*mask, record->data)) Report(kDamaged);
        ReadRows([&, y = top](std::span<uint32_t> cells) mutable {
            // A channel has one byte for a column, packed at the front of the cells. cells.size()
            // is the number of columns, and so of bytes here.
            auto* values = reinterpret_cast<uint8_t*>(cells.data());
            // Without view_masked the values are turned over: 0 becomes 255, and 200 becomes 55.
            if (!mask->view_masked)
                std::transform(values, values + cells.size(), values, [](uint8_t v) { return uint8_t(~v); });
            mask->pixels->pb_put_mask_packed(y++, left, static_cast<int>(cells.size()), values);
        });
    }
    if (Stopped() || section->header().version < kRiffExtended || !section->ri_chunk(index + 1)) return;
    if (!p.depth_plane.valid() && !(p.is_document ? create_impasto(doc) : create_impasto_db(&p)))
        return Report(kDamaged);
    ReadPlane(p.depth_plane, top, left);
}

// Without chunk 0 the rest of the canvas is given up, but Read still goes on to the items, and
// rows from a layer are enough to keep the document.
void document_reader::ReadCanvas(bool drop_selection) {
    const RIFF_Header& head = section->header();
    doc->uncompressed = head.flags & kRiffRaw;
    // On the canvas MaskOn means hidden; on a layer it turns the mask on.
    if (head.flags & RiffFlag::MaskOn) doc->flags |= kCruiserHidden;
    doc->units[3] = head.flags & RiffFlag::Centimetres ? 2 : 1;
    // A resolution of zero is passed over, and the document keeps the one it was made with.
    if (const double resolution = getPictureResolution(head); resolution > 0)
        doc->resolution = static_cast<float>(resolution);

    if (!section->ri_chunk(0)) return Report(kDamaged);
    // When the header names no selection, the rows below are searched until a pixel has one of the
    // top bits. With drop_selection these bits are cleared before put_row, so that the paper
    // equals the background without them that Read asked for.
    has_selection = !drop_selection && head.flags & RiffFlag::Selected;
    ReadRows([&, y = 0](std::span<uint32_t> pixels) mutable {
        if (drop_selection)
            for (uint32_t& pixel : pixels)
                pixel &= ~kTopBits;
        else if (!has_selection)
            has_selection = std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel & kTopBits; });
        ConvertColors(pixels);
        put_row(doc->color_plane, y++, 0, pixels);
    });
    // Chunk 1 covers just this rectangle, so its size is passed on, and it is read only when it
    // lies wholly on the page. On a page of 100 by 100, a rectangle from 80 to 120 is cut to 80 to
    // 100, differs from the stored one and is left out.
    const Rect& wet = head.wet_rect;
    Rect inside;
    if (head.flags & RiffFlag::WaterColor && SectRect(&wet, &doc->bounds, &inside) && inside == wet &&
        section->ri_chunk(1, RectHeightOf(wet), RectWidthOf(wet)))
        ReadWetPaint(*doc, wet.top, wet.left);
    // Chunk 2 has the size of the page, so it begins at its corner.
    if (section->ri_chunk(2)) ReadWetPaint(*doc, 0, 0);
    ReadBesides(*doc, 0, 0);
}

// Until the document exists a failure gives its message at once and returns null. Later ones are
// gathered in problem and told once, at the end.
canvas* document_reader::Read(const FSSpec* file, bool with_resources, bool drop_selection) {
    has_selection = read_in_part = false;
    section = riff_reader::ri_open(in, 0);
    if (!section || !section->has_rows()) return stop_alert(kDamaged), nullptr;
    const RIFF_Header& head = section->header();
    if (head.kind != RiffKind::Grey && head.kind != RiffKind::Pixels) return stop_alert(kUnknownKind), nullptr;
    // Has to come before make_picture, where the sides are cast to int16_t.
    if (head.rows > kLargestSide || head.columns > kLargestSide) return stop_alert(kTooLargeFileMessage), nullptr;

    if (!section->ri_GetResources(records)) Report(kDamaged);
    // The paper's colour is handed to make_picture, so it is looked up before any row is read. A
    // missing or short record gives white. The bytes 00 FF 80 40 give 0x00FF8040, of which
    // kColourBits are used.
    const stored_record* paper = find_record(records, 'PCOL');
    const uint32_t color = paper && paper->data.size() >= 4 ? GetBig<uint32_t>(paper->data.data()) : 0xFFFFFF;
    const uint32_t unselected = drop_selection ? 0 : kUnselectedBits; // also beyond the page
    doc = make_picture(static_cast<int16_t>(head.rows), static_cast<int16_t>(head.columns), file,
                       (color & kColourBits) | unselected, true);
    if (!doc) return stop_alert(kNoMemory), nullptr;
    {
        constexpr int16_t kReading = 1;
        const ProgressScope progress(kReading);
        TakeProfile();
        ReadCanvas(drop_selection);
        // Has to come before ReadItems, which fills records anew from each section.
        if (with_resources && !Stopped() && !read_resources(doc, file, records)) Report(kDamaged);
        ReadItems();
    }

    // A document without one readable row is not worth opening, even when no problem was noted on
    // the way; the message is then that of damage.
    if (Stopped() || rows_read == 0) {
        dispose_picture(doc);
        if (!cancelled) stop_alert(problem == kNone ? kDamaged : problem);
        return nullptr;
    }
    Finish();
    if (problem != kNone) stop_alert(problem);
    read_in_part = problem != kNone;
    return doc;
}

void document_reader::ReadItems() {
    parents = {doc};
    for (double read = 0; !Stopped();) {
        const int64_t next = section->next_section();
        if (next == 0) break;
        // Sections that share their bytes could make thousands of layers from a few.
        constexpr double kMostOfFile = 2;
        // Asked of the section that was just used, before it is replaced, and the canvas counts
        // too. With shares of 0.9 the sum goes 0.9, 1.8, 2.7, and reading ends at the third with
        // the items so far kept.
        if ((read += section->ShareRead()) > kMostOfFile) return Report(kDamaged);
        cancelled = wk_fraction(section->Progress(), true);
        // Zero was the end of the chain. A negative place opens nothing and is reported as damage.
        section = next > 0 ? riff_reader::ri_open(in, next) : nullptr;
        if (!section) return Report(kDamaged);
        if (!section->ri_GetResources(records)) Report(kDamaged);
        ReadItem();
    }
    // The file ended while a source or a picture of a plug-in was still awaited.
    if (next_picture != kLayer) Report(kDamaged);
}

void document_reader::ReadItem() {
    const uint16_t flags = section->header().flags;
    // A mask has rows as well, so its flag is tested before the rows are; otherwise it would
    // become a layer.
    if (flags & RiffFlag::LayerMask) return last_item ? ReadMask(*last_item) : Report(kDamaged);
    if (!section->has_rows()) {
        // An item whose place cannot be read must not take over that of the one before.
        place = {};
        return flags & RiffFlag::Plugin ? ReadPlugin()
                                        : Insert(flags & kRiffShape       ? ReadShape()
                                                 : flags & RiffFlag::Text ? ReadText()
                                                                          : ReadGroup());
    }
    // What was announced holds for one section of pixels, so it is cleared as it is read.
    switch (std::exchange(next_picture, kLayer)) {
    case kSourceOfLast:
        return ReadSource();
    case kSecondPicture:
        return;
    case kPluginPixels:
        next_picture = kSecondPicture;
        break;
    case kLayer:
        break;
    }
    // Not done before the switch, because ReadSource still needs the place of the layer that came
    // before.
    place = {};
    layer* item = ReadLayer();
    Insert(item);
    // If the layer was lost nothing is awaited, and its source is then read as a layer of its own.
    if (item && place.has_source) next_picture = kSourceOfLast;
}

// A section of pixels; null when none of them can be read.
layer* document_reader::ReadLayer() {
    const RIFF_Header& head = section->header();
    // Summed as int, because a Rect holds no more than 32767: a top of 20000 with 20000 rows ends
    // at 40000, and the layer is refused.
    const int bottom = head.top + head.rows, right = head.left + head.columns;
    if (bottom > INT16_MAX || right > INT16_MAX) return Report(kDamaged), nullptr;
    const Rect area{head.top, head.left, static_cast<int16_t>(bottom), static_cast<int16_t>(right)};
    layer* item = head.flags & RiffFlag::LiquidInk    ? liquid_ink_layer::Create(doc, &area)
                  : head.flags & RiffFlag::WaterColor ? water_color_layer::Create(doc, &area)
                                                      : make_floating_picture(doc, &area, kTopBits);
    if (!item) return Report(kNoMemory), nullptr;

    if (item->kind == CruiserKind::Layer) {
        // Plane position is document position less offset. An area at 100 in a layer whose origin
        // is 4 gives an offset of 96, and the first pixel goes to column 4.
        item->offset_h = static_cast<int16_t>(area.left - item->origin_h);
        item->offset_v = static_cast<int16_t>(area.top - item->origin_v);
        item->mask_on = head.flags & RiffFlag::MaskOn;
        item->mask_inverted = head.flags & RiffFlag::MaskInverted;
    }
    item->mask_visible = head.flags & RiffFlag::MaskVisible;
    item->bounds = area;
    // A layer's section keeps the opacity in the field that holds the resolution on the canvas.
    item->opacity = head.resolution;
    item->selected = head.flags & RiffFlag::Selected;

    const int top = area.top - item->offset_v, left = area.left - item->offset_h;
    const int64_t rows_before = rows_read;
    if (section->ri_chunk(0)) ReadPlane(item->color_plane, top, left, true);
    // On a layer chunk 1 is the wet plane in the size of the section, not a rectangle as on the
    // canvas.
    if (section->ri_chunk(1)) {
        if (!item->wet_plane.valid())
            picture_database::new_database(item->wet_plane, item, item->width, item->height, 0, kPixelData, false, 0,
                                           0);
        if (item->wet_plane.valid())
            ReadPlane(item->wet_plane, top, left);
        else
            Report(kNoMemory);
    }
    if (section->ri_chunk(2)) ReadWetPaint(*item, top, left);
    ReadBesides(*item, top, left);
    if (rows_read == rows_before) {
        dispose_cruiser(item);
        return Report(kDamaged), nullptr;
    }

    const stored_record* properties = find_record(records, 'IPAR');
    const auto stored = properties ? unpack_IPAR(*item, properties->data) : std::nullopt;
    if (stored) place = *stored;
    // Damaged records do not cost the document the layer, as its pixels are there already.
    if (!stored || !unpack_records(*item, record_handler::OfLayer, records)) Report(kDamaged);
    normalize_orphan_layer_border(item, doc->height, doc->width);
    if (item->kind == CruiserKind::WaterColor) static_cast<water_color_layer*>(item)->FindWater();
    return item;
}

// The layer before this section shows this picture through a transform.
void document_reader::ReadSource() {
    // ReadLayer puts the source's own place here, so that of the layer showing it is copied first.
    const stored_place shown = place;
    layer* source = ReadLayer();
    auto* reference = dynamic_cast<layer*>(last_item);
    // A source without a layer to show it, or for a layer that has one already, is not put into
    // the tree and has to be disposed of here.
    if (!source || !reference || reference->ref_source) return dispose_cruiser(source);
    source->use_count = 1; // copies of the layer will hold it too
    reference->ref_kind = 1;
    reference->ref_source = source;
    reference->ref_shown = 1;
    // The stored shift counts from the source's corner. A shift of 3 pixels and a left of 10 give
    // 13 times kFixedOne.
    reference->ref_transform.source_x = shown.source_x + source->bounds.left * kFixedOne;
    reference->ref_transform.source_y = shown.source_y + source->bounds.top * kFixedOne;
}

// The body carries the level, so a shape needs no IPAR record for its depth. Insert takes over the
// item that is released here.
cruiser* document_reader::ReadShape() {
    const std::vector<uint8_t> body = section->Body();
    BigReader in_body(body);
    std::unique_ptr<shape> item = fileunpack_shape(in_body);
    if (!item) return Report(kShapeDamaged), nullptr;
    place.depth = item->level;
    if (!unpack_records(*item, record_handler::OfShape, records)) Report(kDamaged);
    return item.release();
}

cruiser* document_reader::ReadText() {
    const stored_record* text = find_record(records, 'TEXT');
    const stored_record* depth = find_record(records, 'TXGL');
    if (!text || !depth || depth->data.size() < 2) return Report(kDamaged), nullptr;
    // A big-endian number in the first two bytes: 00 03 is depth 3.
    place.depth = GetBig<int16_t>(depth->data.data());
    const RIFF_Header& head = section->header();
    const Fixed corner[] = {head.left * kFixedOne, head.top * kFixedOne};
    text_cruiser* item = new_text(corner, doc);
    if (!item->text->UnpackData(text->data, false)) return dispose_cruiser(item), Report(kDamaged), nullptr;
    update_text_layer_name(item);
    // Records with a curve tell the place exactly; the bounds depend on the font and on the zoom.
    if (!CText::HasCurve(text->data)) {
        // Moves the text by what its laid out corner is off: with a stored left of 50 and bounds
        // that begin at 47 it goes 3 to the right.
        translate_text(item, fixed_pair(corner[0], corner[1]) -
                                 fixed_pair(item->bounds.left * kFixedOne, item->bounds.top * kFixedOne));
    }
    // Unlike for a layer or group, a missing IPAR is no damage here, and the place in it is not
    // used, since TXGL gave the depth.
    const stored_record* properties = find_record(records, 'IPAR');
    if ((properties && !unpack_IPAR(*item, properties->data)) ||
        !unpack_records(*item, record_handler::OfGroup, records))
        Report(kDamaged);
    item->selected = head.flags & RiffFlag::Selected;
    return item;
}

// A group with damaged records is still handed on, as the items behind it go by depth and would
// otherwise land in the container around it. Its bounds wait for Finish, when the members are
// there.
cruiser* document_reader::ReadGroup() {
    cruiser_group* group = make_empty_cruiser_group();
    if (!group) return Report(kNoMemory), nullptr;
    const stored_record* properties = find_record(records, 'IPAR');
    const auto stored = properties ? unpack_IPAR(*group, properties->data) : std::nullopt;
    if (stored) place = *stored;
    if (!stored || !unpack_records(*group, record_handler::OfGroup, records)) Report(kDamaged);
    return group;
}

// Without its plug-in the layer becomes an image of what it showed, which the next section has.
void document_reader::ReadPlugin() {
    Report(kNoPlugin);
    last_item = nullptr; // until its image is there
    const stored_record* plugin = find_record(records, 'PGFL');
    // The plug-in's own pixels come first, and when byte 1 is set a rendered picture follows. Then
    // the first becomes the layer and the second is passed over. With byte 1 zero the next pixels
    // are read like those of any layer.
    if (plugin && plugin->data.size() >= 2 && plugin->data[1]) next_picture = kPluginPixels;
}

void document_reader::ReadMask(cruiser& owner) {
    const RIFF_Header& head = section->header();
    const int bottom = head.top + head.rows, right = head.left + head.columns;
    // An owner takes one mask, so a second is refused. gamma carries the settings as a number, and
    // its range is tested before the cast, since a float beyond the range of int has no defined
    // result.
    const bool sound = section->has_rows() && !owner.layer_mask && bottom <= INT16_MAX && right <= INT16_MAX &&
                       head.gamma >= 0 && head.gamma < 0x10000 && section->ri_chunk(0) &&
                       section->chunk_kind() == RiffKind::Pixels;
    if (!sound) return Report(kDamaged);
    // The low byte is the value outside the mask, and the two flags are taken from the same
    // number.
    const int settings = static_cast<int>(head.gamma);
    const Rect area{head.top, head.left, static_cast<int16_t>(bottom), static_cast<int16_t>(right)};
    if (!new_layer_mask(&owner, area, static_cast<uint8_t>(settings))) return Report(kNoMemory);

    layer_mask& mask = *owner.layer_mask;
    mask.stored_flag = settings & kMaskStoredFlag;
    mask.enabled = settings & kMaskEnabled;
    const Rect full = mask.GetFullRect();
    std::vector<uint8_t> values(RectWidthOf(area));
    ReadRows([&, y = area.top - full.top](std::span<const uint32_t> pixels) mutable {
        // The mask is stored as grey pixels: 0xFF808080 gives 0x80.
        std::ranges::transform(pixels, values.begin(), [](uint32_t pixel) { return static_cast<uint8_t>(pixel >> 8); });
        mask.pixels->pb_put_mask_packed(y++, area.left - full.left, static_cast<int>(values.size()), values.data());
    });
}

void document_reader::Insert(cruiser* item) {
    last_item = item; // none: the mask of a lost item must not cover the one before
    if (!item) return;
    // Closes what is deeper than the item's place. With the document, group A and group B open,
    // depth 2 closes B and puts the item into A. A depth beyond the open ones means the innermost,
    // and zero or less means the document.
    parents.resize(std::min<size_t>(parents.size(), static_cast<size_t>(std::max(place.depth, 1))));
    insqueue(parents.back()->children.prev, item);
    // The level follows the container that was found, not the number in the file.
    item->level = static_cast<int16_t>(parents.size());
    // A Pascal string begins with its length, so zero means that no name was stored.
    if (item->name[0] == 0) {
        Str255 format;
        GetIndString(format, kMessageList, 239);
        set_cruiser_name_to_highest_number(doc, format, item->name);
    }
    if (item->selected) set_floating_picture(doc, item);
    // Also a layer, which what floats on it follows.
    const bool may_hold_floaters = item->kind == CruiserKind::Layer && section->header().version >= kRiffExtended;
    cruiser_group* members = may_hold_floaters ? static_cast<layer*>(item) : as_container(item);
    // At the deepest level no further container is opened, and items meant for it go into the one
    // around it.
    if (members && parents.size() <= kDeepestGroup) parents.push_back(members);
}

// What depends on all items being there.
void document_reader::Finish() {
    for (cruiser* item : listed<cruiser>(doc->children))
        if (item->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(item));
    doc->selection_bounds = doc->bounds;
    // Cleared last, since putting the document together is no change by the user.
    doc->dirty = false;
}

} // namespace

canvas* open_RIFF(std::istream& in, const FSSpec* file, bool with_resources, bool drop_selection) {
    return document_reader(in).Read(file, with_resources, drop_selection);
}

// A quiet call gives the last answer and leaves aborted as it was.
int16_t answer_about_paths(bool quiet) {
    if (quiet) return convert_paths_reply;
    const PathsAnswer answer = ask_to_convert_paths_to_shapes();
    // Giving up on one file says nothing about those that are opened without a question later.
    aborted = answer == PathsAnswer::cancel;
    if (!aborted) convert_paths_reply = static_cast<int16_t>(answer);
    return static_cast<int16_t>(answer);
}

bool settle_stored_paths(canvas& doc, bool quiet) {
    if (emptyqueue(&doc.friskets)) return true;
    const auto answer = static_cast<PathsAnswer>(answer_about_paths(quiet));
    if (answer == PathsAnswer::convert) convert_frisket_q_to_shapes(&doc.friskets, &doc);
    // The shapes are made from this queue, so it is freed after them. Any other answer leaves the
    // paths in the document.
    if (answer == PathsAnswer::convert || answer == PathsAnswer::drop) free_frisket_queue(&doc.friskets);
    return answer != PathsAnswer::cancel;
}

bool read_resources(canvas* doc, const FSSpec* file, std::vector<stored_record>& records) {
    doc->wrap_kind = kPlainGrid;
    // Older files keep these beside the pixels.
    const int16_t fork = file ? open_resource_file(file, fsRdPerm, false, false) : -1;
    if (fork != -1) {
        // Get1Resource looks in the current resource file alone, so the fork has to be current
        // during the loop.
        const ResourceHelper current(fork, true);
        for (const record_handler& handler : record_handlers()) {
            Handle resource = handler.places & record_handler::OfCanvas ? Get1Resource(handler.type, 0) : nullptr;
            if (!resource) continue;
            const auto* bytes = reinterpret_cast<const uint8_t*>(*resource);
            // Copied, because the handle is gone once the fork is closed, and because the bytes
            // are swapped in place next.
            stored_record record{.type = handler.type, .data = {bytes, bytes + GetHandleSize(resource)}};
            ByteSwapRecord(kNativeToStored, record.type, static_cast<int32_t>(record.data.size()), record.data.data());
            // The fork wins: records of this type from the file go, whatever their id.
            std::erase_if(records, [&](const stored_record& r) { return r.type == record.type; });
            records.push_back(std::move(record));
        }
        CloseResFile(fork);
    }
    return unpack_records(*doc, record_handler::OfCanvas, records);
}

/*
 * Writes a document as a chain of sections, and puts what other files have no place for into a
 * resource fork beside them. save_data opens the output and runs a document_writer, which plans
 * the sections, writes the canvas with its records and then one section for each planned entry.
 * Picture rows come through the functions of coded_plane; WriteRows compares digests of them with
 * an earlier save, copies bands that are the same and codes the rest. What it notes in written
 * goes to saved_rows after the output has closed, for a later save to compare with. The order of
 * the plan matters, because the reader ties a source or a mask to the item before it.
 */
#include "Source/FileIO/Native/RiffWriter.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/TileParts.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PackedShape.h"
#include "Source/Text/TextLayer.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <functional>

namespace {

constexpr OSType kDocumentType = 'RIFF';

// Paint that has dried gets no chunk, even when its plane is still there.
bool has_wet_paint(const picture& p) {
    return p.digital_wet && !p.digital_wet->AllDry() && p.digital_wet_plane.valid();
}

// Records of an item as they go into the file, those that were kept for it last.
std::vector<stored_record> pack_records(const cruiser& item, uint8_t place) {
    std::vector<stored_record> records;
    for (const record_handler& handler : record_handlers()) {
        if (!(handler.places & place)) continue;
        std::vector<uint8_t> data = handler.pack(item);
        // Empty data means that the item has nothing to say of this type, so no record is made.
        if (!data.empty()) records.push_back({handler.type, 0, handler.name, std::move(data)});
    }
    const auto* p = dynamic_cast<const picture*>(&item);
    // The attachment can be of another kind, which the cast tells. The records are copied, not
    // moved, as the document stays open and will be saved again.
    if (const auto* kept = p ? dynamic_cast<const kept_records*>(p->attachment.get()) : nullptr)
        records.insert(records.end(), kept->records.begin(), kept->records.end());
    return records;
}

std::vector<uint8_t> pack_thumbnail(canvas& doc) {
    const document_thumbnail thumbnail = createThumbnail(&doc);
    BigWriter data;
    data.PutRect({0, 0, thumbnail.height, thumbnail.width});
    for (const uint32_t pixel : thumbnail.pixels)
        data.Int(pixel);
    return data.Release();
}

// Which pictures follow, and the plug-in's settings.
std::vector<uint8_t> pf_pack_save_obj(const cruiser_plugin& item) {
    // These two bytes have to agree with plan_items, which plans the plug-in's own pixels in any
    // case and a second picture only when rendered is there. The reader goes by byte 1 to pass
    // over the second.
    std::vector<uint8_t> record{true, item.rendered != nullptr};
    if (item.data) std::ranges::copy(HandleBytes(item.data), std::back_inserter(record));
    return record;
}

// The sections of a document in their order.
struct planned_section {
    enum Kind : uint8_t { Pixels, Group, Shape, Text, Plugin, Mask } kind;
    cruiser* item;
    int16_t level; // a source of a reference layer has that of its layer
};

// An item that has no kind of section empties the whole plan. Write tells this from a document
// without items by looking at the children.
std::vector<planned_section> plan_items(canvas& doc) {
    std::vector<planned_section> plan;
    CruiserIterator items(&doc.children, true, true);
    while (cruiser* item = items.next_item()) {
        // Paint beyond a layer's bounds would be left out.
        if (item->kind != CruiserKind::Plugin) recompute_mask_bounds(dynamic_cast<layer*>(item), true);
        switch (item->kind) {
        case CruiserKind::Group:
            plan.push_back({planned_section::Group, item, item->level});
            break;
        case CruiserKind::Text:
            plan.push_back({planned_section::Text, item, item->level});
            break;
        case CruiserKind::Shape:
            plan.push_back({planned_section::Shape, item, item->level});
            break;
        case CruiserKind::Plugin:
            // The bare section comes first, as its record prepares the reader for the pictures
            // behind it.
            plan.push_back({planned_section::Plugin, item, item->level});
            plan.push_back({planned_section::Pixels, item, item->level});
            if (layer* source = static_cast<cruiser_plugin*>(item)->rendered)
                plan.push_back({planned_section::Pixels, source, item->level});
            break;
        default:
            auto* image = dynamic_cast<layer*>(item);
            if (!image) return {};
            plan.push_back({planned_section::Pixels, item, item->level});
            // Has to stand right behind its layer, because the reader takes the next section of
            // pixels as the source.
            if (image->is_reference()) plan.push_back({planned_section::Pixels, reference_source(image), item->level});
        }
        // Comes after the source, which the reader does not count as the last item, so the mask
        // still finds its layer.
        if (item->layer_mask) plan.push_back({planned_section::Mask, item, item->level});
    }
    return plan;
}

using TakeRow = std::function<void(const void*)>;

// A chunk of a section. Its rows are counted from the section's first.
struct coded_plane {
    uint16_t kind;
    int index;
    // Has to take in whatever changes what for_rows hands out. A change that the digest does not
    // show would leave the old rows in the file.
    std::function<void(row_digest&, int from, int rows)> digest;
    std::function<void(int from, int rows, const TakeRow&)> for_rows;
};

class document_writer {
public:
    document_writer(SavedFile& file, canvas& doc) : file(file), out(*file), doc(doc) {}
    // False when something cannot be kept in the file; the stream tells whether it took everything.
    bool Write(bool with_resources);

    // The digests and places of the coded sections, in file order. Raw sections add nothing.
    std::vector<coded_rows> written;

private:
    bool WriteItem(const planned_section& planned, bool has_next);
    bool WriteLayer(layer& item, bool has_next);
    bool WriteMask(const layer_mask& mask, bool has_next);
    bool WritePixels(picture& p, RIFF_Header& head, int top, int left, const std::vector<stored_record>& records,
                     bool has_next);
    bool WriteBare(const RIFF_Header& head, std::span<const uint8_t> body, const std::vector<stored_record>& records,
                   bool has_next);

    // The rows of a section. Those that a file has already are copied.
    void WriteRows(riff_writer& section, const RIFF_Header& head, int top, const std::vector<coded_plane>& planes);
    const coded_rows* BeginRows(riff_writer& section, const coded_plane& first, std::span<const tile_part> parts,
                                const row_digest& layout, std::span<const uint64_t> bands);
    bool CopyBand(int64_t place, int64_t size);
    // Hands some rows of a part of a plane to a function.
    void ForRows(const picture_database& plane, int top, int left, int columns, int rows, const TakeRow& take);
    void NoteProgress(int rows);

    // Bytes that only Reselect would bring back must not open as a selection in force.
    bool HasStaleSelection() const {
        return !doc.selection_active && (doc.selection_from_paths || doc.selection_pixels);
    }
    // A row beyond kRiffLongestCodedRow is written raw even when the document is to be coded.
    uint16_t RawFlag(int columns) const {
        return doc.uncompressed || columns > kRiffLongestCodedRow ? kRiffRaw : uint16_t{0};
    }

    SavedFile& file;
    std::ostream& out;
    canvas& doc;
    saved_rows earlier;
    int64_t rows_done = 0;
    // Starts at 1 so that NoteProgress has something to divide by until Write has counted.
    int64_t rows_to_do = 1;
};

constexpr int kPasses = 2; // over rows that have to be coded

// Rows may come by the band, so a report is due whenever a multiple of 16 was passed, not just
// met. From 10 to 20 the quotient goes from 0 to 1 and is reported; from 20 to 30 it stays 1.
void document_writer::NoteProgress(int rows) {
    constexpr int64_t kRowsBetweenReports = 16;
    const int64_t before = std::exchange(rows_done, rows_done + rows);
    if (before / kRowsBetweenReports != rows_done / kRowsBetweenReports)
        wk_fraction(static_cast<double>(rows_done) / static_cast<double>(rows_to_do), false);
}

// Begins the section with the code of rows that a file has already, when they are much the same; null when none has.
const coded_rows* document_writer::BeginRows(riff_writer& section, const coded_plane& first,
                                             std::span<const tile_part> parts, const row_digest& layout,
                                             std::span<const uint64_t> bands) {
    // The first pass: ro_compute sees the rows of the section's first plane, and the code that
    // comes of it serves the other planes too.
    const TakeRow count = [&](const void* row) { section.ro_compute(static_cast<const uint32_t*>(row)); };
    if (const coded_rows* known = earlier.Find(layout.Value(), bands)) {
        // Bands are listed plane by plane, so the first parts.size() of them are those of this
        // plane and i fits both lists. Only changed bands are counted, since BeginLike has to
        // judge no more than whether the earlier code suits them.
        for (size_t i = 0; i < parts.size(); ++i)
            if (known->bands[i].rows != bands[i]) first.for_rows(parts[i].from, parts[i].count, count);
        // Copied bytes can be read only with the code they were written in, so bands may be copied
        // only when this section begins with the same one.
        if (section.BeginLike(*known)) return known;
    }
    for (const tile_part& part : parts)
        first.for_rows(part.from, part.count, count);
    // The section gets a code of its own, and the null tells WriteRows to copy nothing.
    section.Begin();
    return nullptr;
}

bool document_writer::CopyBand(int64_t place, int64_t size) {
    if (!file.CopyFrom(earlier.File(), place, size)) return false;
    // Asked after the copy, so that a change to the earlier file during the copying is noticed as
    // well.
    if (earlier.IsAsSaved()) return true;
    // Steps back over the copied bytes, and the caller codes the rows in their place.
    out.seekp(-size, std::ios::cur); // others write to it just now
    return false;
}

void document_writer::WriteRows(riff_writer& section, const RIFF_Header& head, int top,
                                const std::vector<coded_plane>& planes) {
    const TakeRow write = [&](const void* row) { section.ro_scan(row); };
    if (head.flags & kRiffRaw) { // as quickly written as compared
        // No digests are made on this way, and nothing is added to written.
        section.Begin();
        for (const coded_plane& plane : planes) {
            section.ro_chunk(plane.kind, plane.index);
            plane.for_rows(0, head.rows, write);
        }
        return;
    }
    // Bands are cut by where the rows lie in the plane, which is why top is needed and the first
    // band may be shorter than the others.
    const std::vector<tile_part> parts = tile_parts(top, head.rows);
    row_digest layout;
    // layout stands for all but the pixels: the sides, the table flag, the first band's height and
    // the planes. Sections with another layout have bands that cannot be compared one by one.
    layout.Note(head.rows, head.columns, static_cast<uint16_t>(head.flags & kRiffNoLevelTable), parts[0].count);
    std::vector<uint64_t> bands;
    // Digests go plane by plane: with 2 planes of 3 parts, the second plane has entries 3 to 5.
    // The writing loop below counts band in the same order.
    for (const coded_plane& plane : planes) {
        layout.Note(plane.kind, plane.index);
        for (const tile_part& part : parts) {
            row_digest rows;
            plane.digest(rows, part.from, part.count);
            bands.push_back(rows.Value());
        }
    }

    const coded_rows* known = BeginRows(section, planes[0], parts, layout, bands);
    int64_t place = known ? known->place : 0;
    size_t band = 0;
    for (const coded_plane& plane : planes) {
        section.ro_chunk(plane.kind, plane.index);
        bool copied = false, same_above = true; // a row is coded by what sets it apart from the one above
        for (const tile_part& part : parts) {
            const coded_band old = known ? known->bands[band] : coded_band();
            const bool same = known && old.rows == bands[band];
            // Told for copied bands too, so that the section's list is complete for the next save.
            section.ro_band(bands[band++]);
            // A band is copied when it and the one above are unchanged. Of four bands with the
            // second changed, the first is copied, the second coded, the third coded because the
            // row above it is new, and the fourth copied again. The order of the tests keeps
            // CopyBand from running for a band that must be coded.
            const bool copied_above = std::exchange(copied, same && same_above && CopyBand(place, old.size));
            if (copied) {
                NoteProgress(part.count);
            } else {
                // After a copy the coder has not seen the row above, so it is shown the last
                // copied row without writing it. Otherwise the next row would be coded against the
                // wrong one.
                if (copied_above) plane.for_rows(part.from - 1, 1, [&](const void* row) { section.ro_pass(row); });
                plane.for_rows(part.from, part.count, write);
            }
            same_above = same;
            // Added for coded bands as well, since place follows the earlier section, not the new
            // one.
            place += old.size;
        }
    }
    written.push_back(section.Coded(layout.Value()));
}

void document_writer::ForRows(const picture_database& plane, int top, int left, int columns, int rows,
                              const TakeRow& take) {
    // Compared by address, so the plane has to come here by reference; a copy would keep the stale
    // bits.
    const bool stale_selection = &plane == &doc.color_plane && HasStaleSelection();
    rows_by_tiles(
        top, left, rows, columns,
        [&](int y, int x, int count, uint32_t* out) { plane->pb_get_extended(y, x, count, out); },
        [&](std::span<uint32_t> row) {
            if (stale_selection)
                for (uint32_t& pixel : row)
                    pixel &= kColourBits;
            take(row.data());
            NoteProgress(1);
        });
}

// A section with all planes of a picture, from a place in them on.
bool document_writer::WritePixels(picture& p, RIFF_Header& head, int top, int left,
                                  const std::vector<stored_record>& records, bool has_next) {
    const int channels = countqueue(&p.user_masks);
    // The document's depth is written only when its impasto is shown or exists, that of a layer
    // whenever there is a plane.
    const bool has_depth = p.depth_plane.valid() && (!p.is_document || doc.impasto_shown || doc.impasto);
    head.version = kRiffExtended;
    head.kind = RiffKind::Pixels;
    head.levels = riff_reader::kLevels;
    const int columns = head.columns;
    std::vector<coded_plane> planes;
    const auto add = [&](const picture_database& plane, uint16_t kind, int index) {
        // The digest leaves out the bits that ForRows clears. Otherwise a selection no longer in
        // force would make rows look changed though the file gets the same ones.
        const uint32_t bits = &plane == &doc.color_plane && HasStaleSelection() ? kColourBits : ~0u;
        planes.push_back({kind, index,
                          [=, &plane](row_digest& digest, int from, int rows) {
                              digest.AddCells(*plane, top + from, left, rows, columns, bits);
                          },
                          [=, this, &plane](int from, int rows, const TakeRow& take) {
                              ForRows(plane, top + from, left, columns, rows, take);
                          }});
    };
    // The indices are those the reader asks for. Index 1 is left out for the canvas, where the
    // reader takes it for paint within the wet rectangle.
    add(p.color_plane, RiffKind::Pixels, 0);
    if (!p.is_document && p.wet_plane.valid()) add(p.wet_plane, RiffKind::Pixels, 1);
    // A watercolour layer writes this plane without being asked whether it is dry.
    if (has_wet_paint(p) || p.kind == CruiserKind::WaterColor) add(p.digital_wet_plane, RiffKind::Pixels, 2);
    int index = kRiffFirstChannel;
    // Shared by the channels' functions below, which hold it by reference, so planes must not
    // outlive this call.
    std::vector<uint8_t> values(columns);
    for (const user_mask* mask : listed<const user_mask>(p.user_masks))
        planes.push_back({RiffKind::Mask, index++,
                          [=](row_digest& digest, int from, int rows) {
                              digest.Note(mask->view_masked, left % 4); // four values lie in a cell
                              // Whole cells are digested, so up to three columns on either side
                              // may count too. A left of 6 with 5 columns takes cells 1 and 2,
                              // which hold columns 4 to 11. Such a neighbour's change costs a
                              // coding but loses nothing.
                              digest.AddCells(*mask->pixels, top + from, left / 4, rows,
                                              (left + columns + 3) / 4 - left / 4);
                          },
                          [=, &values](int from, int rows, const TakeRow& take) {
                              for (int y = top + from; y < top + from + rows; ++y) {
                                  mask->pixels->pb_get_mask_packed(y, left, columns, values.data(), !mask->view_masked);
                                  take(values.data());
                              }
                          }});
    // Index itself stays empty, which ends the reader's loop over the channels.
    if (has_depth) add(p.depth_plane, RiffKind::Depth, index + 1);

    // A layer that was moved far is mostly clear. What would be too large as it is then fits in code, row by row.
    const bool fits = uint64_t{4} * planes.size() * head.rows * head.columns < UINT32_MAX;
    // Has to be set before the section takes the header. Four planes of 20000 by 20000 need 6.4
    // billion bytes, more than 32 bits can count, so they are not written raw. One plane of that
    // size needs 1.6 billion and may be.
    if (fits) head.flags |= RawFlag(columns);
    constexpr int kOtherChunks = 5;
    riff_writer section(out, head, channels + kOtherChunks + has_depth);
    WriteRows(section, head, top, planes);

    int16_t id = 0;
    // The list is walked in the same order as for the chunks, so id 1 belongs to the first
    // channel.
    for (const user_mask* mask : listed<const user_mask>(p.user_masks))
        section.ro_AddResource({'MASK', ++id, "", pack_MASK(*mask)});
    for (const stored_record& record : records)
        section.ro_AddResource(record);
    return section.ro_close(has_next);
}

// A section without rows.
bool document_writer::WriteBare(const RIFF_Header& head, std::span<const uint8_t> body,
                                const std::vector<stored_record>& records, bool has_next) {
    // The body stands between the beginning and the records; of the items only a shape has one.
    riff_writer section(out, head, 0);
    section.Begin();
    section.Write(body);
    for (const stored_record& record : records)
        section.ro_AddResource(record);
    return section.ro_close(has_next);
}

bool document_writer::WriteLayer(layer& item, bool has_next) {
    const Rect& area = item.bounds;
    RIFF_Header head;
    // An empty layer is written as one pixel, since the reader takes a section without rows for a
    // group or another bare item.
    head.rows = static_cast<uint16_t>(std::max(RectHeightOf(area), 1));
    head.columns = static_cast<uint16_t>(std::max(RectWidthOf(area), 1));
    head.top = area.top;
    head.left = area.left;
    // Opacity travels in the field for the resolution, which a layer does not have.
    head.resolution = item.opacity;
    head.flags = RiffFlag::Item | kRiffNoLevelTable | (item.selected ? RiffFlag::Selected : 0) |
                 (item.mask_visible ? RiffFlag::MaskVisible : 0);
    if (item.kind == CruiserKind::WaterColor) {
        head.flags |= RiffFlag::WaterColor;
    } else if (item.kind == CruiserKind::LiquidInk) {
        head.flags |= RiffFlag::LiquidInk;
    } else {
        head.flags |= (item.mask_on ? RiffFlag::MaskOn : 0) | (item.mask_inverted ? RiffFlag::MaskInverted : 0);
        head.marker = item.feather_state ? static_cast<uint32_t>(item.feather) : 0;
        if (has_wet_paint(item)) head.wet_rect = *item.digital_wet->GetWetRect();
    }
    std::vector<stored_record> records = pack_records(item, record_handler::OfLayer);
    if (std::ranges::any_of(records, [](const auto& record) { return record.type == 'KVKT'; }))
        head.flags |= RiffFlag::KeepsPaths;
    // Not made by pack_records, and without it the reader reports the layer as damaged.
    records.insert(records.begin(), {'IPAR', 0, "", pack_IPAR(item)});
    // Turns the document position into one in the planes: a top of 120 with an offset of 100
    // begins at row 20.
    return WritePixels(item, head, area.top - item.offset_v, area.left - item.offset_h, records, has_next);
}

bool document_writer::WriteMask(const layer_mask& mask, bool has_next) {
    const Rect area = mask.GetFullRect();
    RIFF_Header head;
    head.version = kRiffPlain;
    head.kind = RiffKind::Pixels;
    head.levels = riff_reader::kLevels;
    head.rows = static_cast<uint16_t>(RectHeightOf(area));
    head.columns = static_cast<uint16_t>(RectWidthOf(area));
    head.top = area.top;
    head.left = area.left;
    head.flags = RiffFlag::Item | RiffFlag::LayerMask | kRiffNoLevelTable | RawFlag(head.columns);
    // The outside value and two flags go as one sum into gamma. A float holds whole numbers of
    // this size exactly, so the reader gets the same bits back.
    head.gamma = static_cast<float>(mask.Outside() + (mask.stored_flag ? kMaskStoredFlag : 0) +
                                    (mask.enabled ? kMaskEnabled : 0));

    std::vector<uint8_t> values(head.columns);
    std::vector<uint32_t> pixels(head.columns);
    const auto digest = [&](row_digest& to, int from, int rows) {
        // The digest is made from packed bytes, although grey pixels are written. The note sets it
        // apart from a picture whose cells happen to be the same.
        to.Note('MASK');
        // Four values lie in a cell, and a begun cell counts whole: 10 columns take 3 cells.
        to.AddCells(*mask.pixels, from, 0, rows, (head.columns + 3) / 4);
    };
    const auto for_rows = [&](int from, int rows, const TakeRow& take) {
        for (int y = from; y < from + rows; ++y) {
            mask.pixels->pb_get_mask_packed(y, 0, head.columns, values.data(), false);
            // Repeats the value in all three colours: 0x40 becomes 0xFF404040.
            std::ranges::transform(values, pixels.begin(), [](uint8_t v) { return 0xFF000000 | v * 0x010101u; });
            take(pixels.data());
        }
    };
    riff_writer section(out, head, 0);
    WriteRows(section, head, 0, {{RiffKind::Pixels, 0, digest, for_rows}});
    return section.ro_close(has_next);
}

bool document_writer::WriteItem(const planned_section& planned, bool has_next) {
    cruiser& item = *planned.item;
    // Serves the sections without rows. Layers and masks make a header of their own.
    RIFF_Header head;
    head.version = kRiffPlain;
    head.kind = RiffKind::Pixels;
    head.levels = riff_reader::kLevels;
    head.top = item.bounds.top;
    head.left = item.bounds.left;
    head.flags = RiffFlag::Item | kRiffNoLevelTable | (item.selected ? RiffFlag::Selected : 0);
    switch (planned.kind) {
    case planned_section::Pixels:
        // A source gets the level of the layer that shows it, and this has to be set before
        // WriteLayer packs the item.
        item.level = planned.level;
        return WriteLayer(static_cast<layer&>(item), has_next);
    case planned_section::Mask:
        return WriteMask(*item.layer_mask, has_next);
    case planned_section::Group: {
        std::vector<stored_record> records = pack_records(item, record_handler::OfGroup);
        records.insert(records.begin(), {'IPAR', 0, "", pack_IPAR(item)});
        return WriteBare(head, {}, records, has_next);
    }
    case planned_section::Shape: {
        BigWriter body;
        // The level goes with the body, so no IPAR is written.
        filepack_shape(body, static_cast<const shape&>(item));
        head.flags |= kRiffShape;
        return WriteBare(head, body.Data(), pack_records(item, record_handler::OfShape), has_next);
    }
    case planned_section::Plugin:
        head.flags |= RiffFlag::Plugin;
        return WriteBare(head, {}, {{'PGFL', 0, "", pf_pack_save_obj(static_cast<cruiser_plugin&>(item))}}, has_next);
    case planned_section::Text: {
        head.flags |= RiffFlag::Text;
        // Depth has a record of its own here, two bytes with the high one first, which the reader
        // uses in place of the one in IPAR.
        const stored_record depth{'TXGL', 0, "", BigWriter().Short(item.level).Release()};
        // Name, lock and note are kept as a group's are.
        std::vector<stored_record> records = pack_records(item, record_handler::OfGroup);
        records.insert(records.begin(), {{'TEXT', 0, "", static_cast<text_cruiser&>(item).text->PackData()},
                                         depth,
                                         {'IPAR', 0, "", pack_IPAR(item)}});
        return WriteBare(head, {}, records, has_next);
    }
    }
    return false;
}

bool document_writer::Write(bool with_resources) {
    const std::vector<planned_section> plan = plan_items(doc);
    // Refuses the save, as a file with only the canvas would lose the items without a word.
    if (plan.empty() && !emptyqueue(&doc.children)) return false;
    // An estimate for the progress: two passes over one plane. Further planes add rows and copied
    // bands save some.
    rows_to_do = kPasses * doc.height;
    for (const planned_section& planned : plan)
        if (planned.kind == planned_section::Pixels) rows_to_do += kPasses * RectHeightOf(planned.item->bounds);

    RIFF_Header head;
    head.rows = static_cast<uint16_t>(doc.height);
    head.columns = static_cast<uint16_t>(doc.width);
    head.flags = RiffFlag::Canvas | (doc.units[3] == 2 ? RiffFlag::Centimetres : 0) |
                 (doc.selection_active ? RiffFlag::Selected : 0) | (doc.is_hidden() ? RiffFlag::MaskOn : 0);
    // Fixed point with 16 bits for the fraction: 72.5 becomes 0x00488000, so 72 goes into one
    // field and 0x8000 into the other. The clamp keeps the whole part within its 16 bits.
    const auto resolution = static_cast<uint32_t>(std::clamp(doc.resolution, 0.0f, 65535.0f) * 65536.0 + 0.5);
    head.resolution = static_cast<uint16_t>(resolution >> 16);
    head.resolution_fraction = static_cast<uint16_t>(resolution);
    head.gamma = 1.8f;
    std::vector<stored_record> records;
    if (with_resources) {
        records = pack_records(doc, record_handler::OfCanvas);
        records.insert(records.begin(), {'RETP', 0, "Preview", pack_thumbnail(doc)});
    }
    if (std::vector<uint8_t> profile = GetUmbraneCMM()->GetExportProfile(CMMSpace::rgb);
        with_resources && !profile.empty()) {
        // The reader takes the first record of a type, so one left from an earlier file has to go
        // before the present profile is added.
        std::erase_if(records, [](const stored_record& record) { return record.type == 'PRFL'; });
        records.push_back({'PRFL', 0, "", std::move(profile)});
    }
    if (!WritePixels(doc, head, 0, 0, records, !plan.empty())) return false;
    // The last section is told that none follows, which ends the chain. A stream that has failed
    // stops the loop before the next item.
    for (size_t i = 0; i < plan.size(); ++i)
        if (!out.good() || !WriteItem(plan[i], i + 1 < plan.size())) return false;
    return true;
}

} // namespace

// Gives 0 when the file is complete and 1 for any failure, without saying which.
int16_t save_data(canvas* doc, bool with_resources) {
    if (!doc->color_plane.valid()) return 1;
    // A guess at the size from the canvas alone, in 64 bits. 640 by 480 gives 1230560 bytes raw
    // and a third of that, 410186, when coded.
    int64_t size = (4 * int64_t{doc->width} + 3) * doc->height + 320;
    if (!doc->uncompressed) size /= 3;
    SavedFile out(*doc, size, kDocumentType);
    if (!out) return 1;
    document_writer writer(out, *doc);
    {
        constexpr int16_t kSaving = 2;
        const ProgressScope progress(kSaving);
        // Marks the stream as failed, because the answer of Close decides below whether the save
        // counts.
        if (!writer.Write(with_resources)) out->setstate(std::ios::failbit);
    }
    if (!out.Close()) return 1;
    // Only after a good Close, since the noted places are worth something only if the file with
    // them is there.
    saved_rows::Remember(doc->getFullPathPOSIX().UTF8(), doc->getPathPOSIX().UTF8() + final_name_on_disk(*doc),
                         std::move(writer.written));
    return 0;
}

namespace {

constexpr int16_t kNotBeside = 1938;

// What a file has no place for goes beside it, with small pictures of the document if there is one.
bool write_beside(const FSSpec& file, std::vector<stored_record>& records, canvas* doc) {
    FInfo info;
    // Type and creator are read first, to be handed on when the fork is made.
    FSpGetFInfo(&file, &info);
    // Its result is not looked at, as it also fails for a file that has a fork already. The
    // opening below tells whether there is one.
    FSpCreateResFile(&file, info.fdCreator, info.fdType, 0);
    const int16_t fork = open_resource_file(&file, fsRdWrPerm, false, false);
    if (fork == -1) return false;
    {
        // The braces end this before the fork is closed.
        const ResUpdateScope together;
        for (stored_record& record : records) {
            const auto size = static_cast<int32_t>(record.data.size());
            // Swaps in the caller's records, which are in native order afterwards and must not be
            // used as stored ones again.
            ByteSwapRecord(kStoredToNative, record.type, size, record.data.data());
            add_resource(fork, size, record.data.data(), record.type, record.id, PStr(record.name), true);
        }
        if (doc) save_thumbnail_resources(doc, fork);
    }
    CloseResFile(fork);
    // ResError speaks of the last call, here the closing, which writes the changed resources out.
    return ResError() == noErr;
}

} // namespace

void write_resources(canvas* doc) {
    constexpr OSType kTypes[] = {'PCOL', 'ANNO', 'NOTE', 'WRAP'};
    std::vector<stored_record> records = pack_records(*doc, record_handler::OfCanvas);
    // Other records of the canvas, and those kept from a native file, do not go beside it.
    std::erase_if(records, [&](const auto& r) { return std::ranges::find(kTypes, r.type) == std::end(kTypes); });
    // A plain picture needs no companion for its file, and the paper's colour, which the eraser lays bare, a small one.
    const bool says_more = doc->wrap_on || std::ranges::any_of(records, [](const auto& r) {
                               return r.type == 'ANNO' || r.type == 'NOTE';
                           });
    // White paper without a note or wrapping leaves the file alone. Coloured paper by itself gets
    // a fork without thumbnails, and a note or wrapping brings thumbnails and the icon flag too.
    if (!says_more && doc->paper_color == 0xFFFFFF) return;

    FSSpec file;
    if (getCanvasFSSpec(doc, &file) != noErr) return;
    if (!write_beside(file, records, says_more ? doc : nullptr))
        return static_cast<void>(say_of_file(kNotBeside, final_name_on_disk(*doc).c_str()));
    if (!says_more) return;
    FInfo info;
    // Read after the fork was written, so that one flag is added to the file's present state and
    // the others stay.
    FSpGetFInfo(&file, &info);
    constexpr uint16_t kOwnIcon = 0x0400;
    info.fdFlags |= kOwnIcon;
    FSpSetFInfo(&file, &info);
}

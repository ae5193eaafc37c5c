/*
 * Turns rulers, guides, annotations and two kinds of overlay grid into byte records and back. The
 * pack functions return the bytes of a record. The unpack functions answer false when the length
 * does not fit, and for a grid also when a number is not finite. A grid's layout is written down
 * once, as a template over the grid and a field visitor, so that writing and reading go through
 * the same fields in the same order. Guides and annotations are lists of records of fixed size,
 * and unpacking adds to the lists that the item already has.
 */
#include "Source/FileIO/Native/ViewRecords.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/Rulers.h"

#include <cmath>
#include <numbers>

namespace {

// Sizes in bytes, which must change together with the fields below. A golden grid has eight fields
// of 4 bytes, four of 8 and two of 2: 32 + 32 + 4 = 68. A layout grid has 28 + 40 + 6 = 74.
constexpr size_t kRulers = 14, kGuide = 12, kAnnotation = 40, kLabel = 32, kGoldenGrid = 68, kLayoutGrid = 74;

// The cast is unchecked: the item must be a canvas.
const canvas& document(const cruiser& item) { return static_cast<const canvas&>(item); }
canvas& document(cruiser& item) { return static_cast<canvas&>(item); }

// The fields of a record in their order, each with the type that it is stored as; some have their low byte first.
struct FieldWriter {
    BigWriter out;
    template <typename Stored, typename Value>
    void Field(const Value& value) {
        out.Put<Stored>(static_cast<Stored>(value));
    }
    // Reversing the big-endian bytes puts the low one first: 1 as int32_t is stored as 01 00 00
    // 00.
    template <typename Stored, typename Value>
    void Swapped(const Value& value) {
        uint8_t bytes[sizeof(Stored)];
        PutBig<Stored>(bytes, static_cast<Stored>(value));
        std::ranges::reverse(bytes);
        out.Bytes(bytes);
    }
};
struct FieldReader {
    BigReader in;
    // Once false it stays false, so one look after the last field is enough.
    bool sound = true;
    template <typename Stored, typename Value>
    void Field(Value& value) {
        Take<Stored>(value, in.Get<Stored>());
    }
    template <typename Stored, typename Value>
    void Swapped(Value& value) {
        uint8_t bytes[sizeof(Stored)] = {};
        std::ranges::reverse_copy(in.Bytes(sizeof(Stored)), bytes);
        Take<Stored>(value, GetBig<Stored>(bytes));
    }

private:
    template <typename Stored, typename Value>
    void Take(Value& value, Stored stored) {
        // Only floating-point fields are tested; any bits make a valid integer.
        if constexpr (std::is_floating_point_v<Stored>) sound &= std::isfinite(stored);
        value = static_cast<Value>(stored);
    }
};

// Grid is const when writing, and Fields decides the direction. The order of these calls is the
// layout of the record.
template <typename Grid, typename Fields>
void golden_fields(Grid& g, Fields& f) {
    f.template Field<int32_t>(g.on), f.template Field<int32_t>(g.orientation);
    f.template Field<double>(g.size), f.template Field<double>(g.angle);
    f.template Field<int32_t>(g.show_grid), f.template Field<uint32_t>(g.grid_color);
    f.template Field<int32_t>(g.show_spiral), f.template Field<uint32_t>(g.spiral_color);
    f.template Field<int32_t>(g.show_axis), f.template Field<uint32_t>(g.axis_color);
    f.template Field<double>(g.position_x), f.template Field<double>(g.position_y);
    f.template Field<int16_t>(g.opacity), f.template Field<int16_t>(g.levels);
}

template <typename Grid, typename Fields>
void layout_fields(Grid& g, Fields& f) {
    f.template Field<int32_t>(g.on), f.template Field<int16_t>(g.columns), f.template Field<int16_t>(g.rows);
    // Here equal_sizes and the five doubles have their low byte first, while their neighbours do
    // not.
    f.template Field<int32_t>(g.mode), f.template Swapped<int32_t>(g.equal_sizes);
    for (auto* value : {&g.height_size, &g.width_size, &g.position_x, &g.position_y, &g.angle})
        f.template Swapped<double>(*value);
    f.template Field<int32_t>(g.show_lines), f.template Field<uint32_t>(g.lines_color);
    f.template Field<int32_t>(g.show_divisions), f.template Field<uint32_t>(g.divisions_color);
    f.template Field<int16_t>(g.opacity);
}

template <typename Grid>
std::vector<uint8_t> pack_grid(const Grid& grid, void (*fields)(const Grid&, FieldWriter&)) {
    FieldWriter writer;
    // A grid that is off gives an empty record, which unpack_grid refuses because of its size.
    if (grid.on) fields(grid, writer);
    return writer.out.Release();
}

template <typename Grid>
bool unpack_grid(Grid& grid, std::span<const uint8_t> data, size_t size, void (*fields)(Grid&, FieldReader&)) {
    if (data.size() != size) return false;
    FieldReader reader{BigReader(data)};
    // Read into a separate grid, so that a refused record leaves the item's own as it was.
    Grid read;
    fields(read, reader);
    if (!reader.sound) return false;
    constexpr double kTurn = 2 * std::numbers::pi;
    // fmod keeps the sign, so a negative angle needs one more turn: -π/2 becomes 3π/2. An infinite
    // angle would give NaN here, which is why the test for sound comes first.
    read.angle = std::fmod(read.angle, kTurn);
    if (read.angle < 0) read.angle += kTurn;
    grid = read;
    return true;
}

} // namespace

std::vector<uint8_t> pack_ruler_guide_prefs(const cruiser& item) {
    const ruler_rec& rulers = *document(item).rulers;
    const guide_lists_rec& guides = *document(item).guides;
    BigWriter data;
    data.Byte(rulers.shown).Byte(rulers.snap).Short(rulers.unit).Put<Fixed>(rulers.origin_x);
    data.Put<Fixed>(rulers.origin_y).Byte(guides.shown).Byte(guides.snapping);
    return data.Release();
}

bool unpack_ruler_guide_prefs(cruiser& item, std::span<const uint8_t> data) {
    // With the exact size known, the reads below cannot run out of bytes.
    if (data.size() != kRulers) return false;
    ruler_rec& rulers = *document(item).rulers;
    guide_lists_rec& guides = *document(item).guides;
    BigReader in(data);
    rulers.shown = in.Byte() != 0;
    rulers.snap = in.Byte() != 0;
    // A unit outside the known ones becomes the nearest of them.
    rulers.unit = std::clamp<int16_t>(in.Short(), LengthUnit::Pixels, LengthUnit::End - 1);
    rulers.origin_x = in.Int();
    rulers.origin_y = in.Int();
    guides.shown = in.Byte() != 0;
    guides.snapping = in.Byte() != 0;
    return true;
}

std::vector<uint8_t> pack_guides(const cruiser& item) {
    const guide_lists_rec& guides = *document(item).guides;
    BigWriter data;
    for (const queue* list : {&guides.vertical_guides, &guides.horizontal_guides})
        for (const one_guide_rec* guide : listed<const one_guide_rec>(*list)) {
            // The first byte tells the lists apart: 1 for vertical, 0 for horizontal.
            data.Byte(list == &guides.vertical_guides).Byte(0).Put<Fixed>(guide->position).Int(guide->color);
            data.Byte(guide->locked).Byte(0);
        }
    return data.Release();
}

bool unpack_guides(cruiser& item, std::span<const uint8_t> data) {
    guide_lists_rec& guides = *document(item).guides;
    BigReader in(data);
    while (in.Left() >= kGuide) {
        queue& list = in.Byte() ? guides.vertical_guides : guides.horizontal_guides;
        in.Skip(1);
        auto* guide = new one_guide_rec;
        guide->position = in.Int();
        guide->color = in.UInt();
        guide->locked = in.Byte() != 0;
        in.Skip(1);
        // Goes back from the end past guides that lie further on, which keeps a sorted list
        // sorted: 20 goes between 10 and 30. Equal positions stay in the order of the file. The
        // list's head is no guide, so the loop must stop there before reading a position.
        queue* after = list.prev;
        while (after != &list && static_cast<one_guide_rec*>(after)->position > guide->position)
            after = after->prev;
        insqueue(after, guide);
    }
    // Bytes left over mean a broken record, but the guides before them have already been added.
    return in.Left() == 0;
}

// What pack_annotations adds to both ends of an annotation; nothing for a document. With offset_v
// 200 and a top of -30 it is 200 + 30 + 50 = 280; with a top of 10 it is 250, since only negative
// bounds count.
Point way_to_opened_planes(const picture& p) {
    if (p.is_document) return {};
    constexpr int kMargin = 50;
    return {static_cast<int16_t>(p.offset_v - (std::min<int>(0, p.bounds.top) - kMargin)),
            static_cast<int16_t>(p.offset_h - (std::min<int>(0, p.bounds.left) - kMargin))};
}

std::vector<uint8_t> pack_annotations(const cruiser& item) {
    const auto& p = static_cast<const picture&>(item);
    const auto [dv, dh] = way_to_opened_planes(p);
    BigWriter data;
    for (const annotation* label : listed<const annotation>(p.annotations)) {
        for (const Point end : {label->source, label->destination})
            data.Short(static_cast<int16_t>(end.v + dv)).Short(static_cast<int16_t>(end.h + dh));
        const std::string_view text = TextOf(label->label);
        // The text must fit into kLabel bytes, or the unsigned count of zeros would wrap around.
        data.Text(text).Zeros(kLabel - text.size());
    }
    return data.Release();
}

bool unpack_annotations(cruiser& item, std::span<const uint8_t> data) {
    queue& list = static_cast<picture&>(item).annotations;
    BigReader in(data);
    while (in.Left() >= kAnnotation) {
        auto* label = new annotation;
        label->source.v = in.Short(), label->source.h = in.Short();
        label->destination.v = in.Short(), label->destination.h = in.Short();
        const std::string_view text = in.Text(kLabel);
        // The text ends at its first zero, or takes the whole field when there is none; the limit
        // leaves one byte of kLabel for the Pascal length.
        SetPascal(label->label, text.substr(0, text.find('\0')), kLabel - 1);
        insqueue(list.prev, label);
    }
    return in.Left() == 0;
}

std::vector<uint8_t> pack_golden_grid(const cruiser& doc) {
    // Naming the grid's type lets the compiler pick the right instance of the field template for
    // the function pointer.
    return pack_grid<GoldenGridParam>(document(doc).golden_grid, golden_fields);
}
bool unpack_golden_grid(cruiser& doc, std::span<const uint8_t> data) {
    return unpack_grid<GoldenGridParam>(document(doc).golden_grid, data, kGoldenGrid, golden_fields);
}
std::vector<uint8_t> pack_layout_grid(const cruiser& doc) {
    return pack_grid<LayoutGridParam>(document(doc).layout_grid, layout_fields);
}
bool unpack_layout_grid(cruiser& doc, std::span<const uint8_t> data) {
    return unpack_grid<LayoutGridParam>(document(doc).layout_grid, data, kLayoutGrid, layout_fields);
}

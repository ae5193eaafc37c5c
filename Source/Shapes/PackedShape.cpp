/*
 * Turns a vector shape and the shapes inside it into big-endian bytes and back. Writing and
 * reading go through one shared field list, so both directions agree on the layout of the fixed
 * record; the points, the note and the children follow it, the children by recursion. Document
 * files and script blocks use the same code and differ in which count of children is believed.
 * Input that doesn't fit yields a null shape, which is passed up through the recursion.
 */
#include "Source/Shapes/PackedShape.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"

#include <algorithm>

namespace {

constexpr uint16_t kVersion = 2;
constexpr int kDeepest = 64; // shapes in shapes
constexpr size_t kWordsOfPoint = sizeof(control_point) / sizeof(uint32_t);

// The fields in the order in which they are stored, behind the number of children.
template <typename Shape, typename Field, typename Gap>
void for_each_field(Shape& s, Field field, Gap gap) {
    field(s.kind), field(s.level), gap(1), field(s.selected);
    field(s.bounds.top), field(s.bounds.left), field(s.bounds.bottom), field(s.bounds.right);
    field(s.flags);
    field(s.name);
    gap(6);
    field(s.shape_kind), field(s.cap_join), field(s.reserved_byte), field(s.fill_color), field(s.stroke_color);
    field(s.stroke_width), field(s.miter_limit), field(s.flatness), field(s.n_points);
    for (auto& bound : s.bounds_fixed)
        field(bound);
    field(s.fill_opacity), field(s.stroke_opacity);
}

// In a block the children stand behind a count of their own.
enum class Framing { file, block };

std::unique_ptr<shape> unpack(BigReader& in, Framing framing, int depth) {
    auto item = std::make_unique<shape>();
    uint32_t children = 0;
    // The outermost shape has depth 0, so at most 65 levels are read. The limit keeps damaged data
    // from using up the stack.
    if (depth > kDeepest || !input_shape(*item, in, children) || item->n_points < 0 || item->n_points > kMostPoints)
        return nullptr;

    // One point more than n_points is stored: a path of 4 points takes 5 * kWordsOfPoint words.
    const size_t words = (item->n_points + size_t{1}) * kWordsOfPoint;
    const std::span<const uint8_t> points = in.Bytes(words * sizeof(uint32_t));
    // Checked before the allocation, so a point count larger than the data behind it costs no
    // memory.
    if (!in.Good()) return nullptr;
    item->point_handle = NewHandle(static_cast<int32_t>(points.size()));
    if (!item->point_handle) return nullptr;
    for (size_t i = 0; i < points.size(); i += sizeof(uint32_t)) {
        const auto word = GetBig<uint32_t>(&points[i]);
        std::memcpy(*item->point_handle + i, &word, sizeof word);
    }

    item->repeat_first();

    // The stored length includes the length byte of the Pascal string but not the padding: a note
    // of 4 letters has 5 here and takes 6 bytes.
    if (const size_t note = in.UShort()) {
        BigReader text(in.Bytes(note + (note & 1)));
        item->AddNote(PStr(text.Pascal()));
        if (!text.Good()) return nullptr;
    }
    // In a file the count from the record stands; in a block this later one replaces it.
    if (framing == Framing::block) children = in.UShort();
    for (uint32_t i = 0; i < children; ++i) {
        std::unique_ptr<shape> child = unpack(in, framing, depth + 1);
        if (!child) return nullptr;
        // Inserting behind the last child keeps the stored order. The list takes over the pointer.
        insqueue(item->children.prev, child.release());
    }
    return in.Good() ? std::move(item) : nullptr;
}

} // namespace

void externalize_shape(BigWriter& out, const shape& item) {
    out.Short(kShapeRecord).Short(kVersion).Int(static_cast<uint32_t>(countqueue(&item.children)));
    const auto write = [&]<typename T>(const T& field) {
        if constexpr (std::is_array_v<T>)
            out.Pascal(TextOf(field)).Zeros(sizeof field - 1 - field[0]); // nothing of a longer name before it
        else
            out.Put<T>(field);
    };
    for_each_field(item, write, [&](size_t n) { out.Zeros(n); });
}

bool input_shape(shape& item, BigReader& in, uint32_t& children) {
    const uint16_t length = in.UShort();
    const uint16_t version = in.UShort();
    // Length and version are already read, so 104 of the 108 bytes must still be there. This one
    // test covers the fields below, which are read without checks of their own.
    if (length != kShapeRecord || version != kVersion || in.Left() < kShapeRecord - 4) return false;
    children = in.UInt();
    const auto read = [&]<typename T>(T& field) {
        if constexpr (std::is_array_v<T>)
            SetPascal(field, TextOf(in.Bytes(sizeof field).data()), sizeof field - 1);
        else if constexpr (std::is_same_v<T, bool>)
            field = in.Byte() != 0;
        else
            field = in.Get<T>();
    };
    for_each_field(item, read, [&](size_t n) { in.Skip(n); });
    // Whatever kind was stored, the result is a shape, not marked as in use, with offsets that
    // follow from its bounds.
    item.kind = CruiserKind::Shape;
    item.flags &= ~kPathInUse;
    item.offset_h = item.bounds.left;
    item.offset_v = item.bounds.top;
    return true;
}

static void pack(BigWriter& out, const shape& item, Framing framing) {
    externalize_shape(out, item);
    const size_t words = (item.n_points + size_t{1}) * kWordsOfPoint;
    for (size_t i = 0; i < words; ++i) {
        uint32_t word = 0;
        // Without a handle the words are still written, as zeros, because the reader derives their
        // number from n_points.
        if (item.point_handle) std::memcpy(&word, *item.point_handle + i * sizeof word, sizeof word);
        out.Int(word);
    }
    const size_t note = item.note && item.note[0] ? item.note[0] + size_t{1} : 0;
    out.Short(static_cast<int>(note));
    if (note) out.Bytes({item.note.get(), note}).Zeros(note & 1);
    if (framing == Framing::block) out.Short(countqueue(&item.children));
    for (const shape* member : listed<const shape>(item.children))
        pack(out, *member, framing);
}

void filepack_shape(BigWriter& out, const shape& item) { pack(out, item, Framing::file); }

std::unique_ptr<shape> fileunpack_shape(BigReader& in) { return unpack(in, Framing::file, 0); }

std::vector<uint8_t> pack_shapes(const shape* first, int16_t count) {
    BigWriter out;
    out.Short(count);
    // count must not exceed the shapes from first to the end of the list: the walk doesn't stop at
    // the list's head, which is no shape.
    const queue* link = first;
    for (int16_t i = 0; i < count; ++i, link = link->next)
        pack(out, *static_cast<const shape*>(link), Framing::block);
    return out.Release();
}

bool unpack_shapes(std::span<const uint8_t> block, queue* into, void (*callback)(shape*)) {
    constexpr int16_t kDamagedShape = 549;
    BigReader in(block);
    int left = in.Short();
    for (; left > 0; --left) {
        shape* item = unpack(in, Framing::block, 0).release();
        if (!item) break;
        item->keep_known_methods();
        insqueue(into->prev, item);
        if (callback) callback(item);
    }
    // A negative count skips the loop and ends up in the alert too, as does a block too short to
    // hold a count.
    if (left == 0 && in.Good()) return true;
    stop_alert(kDamagedShape);
    return false;
}

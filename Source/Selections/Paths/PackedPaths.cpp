/*
 * Packs trees of paths into byte blocks and reads them back. A block starts with a tag, a count
 * and a table of offsets to its records, and each record has such a table for its holes, so the
 * writing functions and the reading ones both recurse down the tree. The pack functions first
 * renew polygons from their control points. Unpacking collects everything in a queue of its own,
 * completes polygons and bounds, and hands the paths over only when the whole block was good.
 */
#include "Source/Selections/Paths/PackedPaths.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "Source/Core/Queue.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Selections/Paths/SelectionPath.h"

namespace {

// Parts of the third word of a record: the low 16 bits count the holes, the rest are flags.
constexpr uint32_t kNamed = 1u << 30, kOpen = 1u << 29, kGroup = 1u << 28, kChildCount = 0xFFFF;
// Writing and reading share these bit numbers, and stored blocks depend on them. A new flag needs
// a bit that is not used here or in the constants above.
constexpr std::pair<uint16_t, int> kStoredFlags[] = {
    {frisket::kInverted, 31}, {frisket::kBezierClosed, 27},   {frisket::kControlPoints, 26},
    {frisket::kRendered, 25}, {frisket::kRepresentative, 24}, {frisket::kWinding, 23},
    {frisket::kNoInside, 22}, {frisket::kCarried, 21},
};
// A control point is a 4-byte word and three points of 8 bytes. The extension counts only its four
// fixed words, not the name or control points after them.
constexpr size_t kPointSize = 8, kControlPointSize = 28, kExtensionSize = 16;
constexpr int kDeepest = 100;

void put_point(BigWriter& out, CFixedPoint2 p) { out.Put<int32_t>(p.x).Put<int32_t>(p.y); }

CFixedPoint2 get_point(BigReader& in) {
    const Fixed x = in.Int();
    return {x, in.Int()};
}

std::vector<const frisket*> worth_storing(const queue& paths, uint16_t filter = 0) {
    std::vector<const frisket*> found;
    for (const frisket* path : listed<const frisket>(paths))
        if ((!filter || path->has(filter)) && (path->group || path->edge_count() || !path->control_points.empty()))
            found.push_back(path);
    // The count has only 16 bits in the record, so paths beyond 65535 are dropped rather than
    // spilling into the flags.
    found.resize(std::min<size_t>(found.size(), kChildCount));
    return found;
}

void write_records(BigWriter& out, size_t table, std::span<const frisket* const> paths, bool curves_only);

void write_record(BigWriter& out, const frisket& path, bool curves_only) {
    const std::vector<const frisket*> children = worth_storing(path.holes);
    // Left out polygons are rebuilt from the control points by complete when the block is
    // unpacked.
    const bool with_points = !path.group && !(curves_only && !path.control_points.empty());
    uint32_t word = static_cast<uint32_t>(children.size()) | (path.name[0] ? kNamed : 0) | (path.open ? kOpen : 0) |
                    (path.group ? kGroup : 0);
    for (const auto& [flag, bit] : kStoredFlags)
        word |= uint32_t{path.has(flag)} << bit;

    const size_t start = out.Size();
    out.Int(with_points ? static_cast<uint32_t>(path.points.size()) : 0).Int(0).Int(word);
    const size_t table = out.Size();
    out.Zeros(4 * children.size()).Put<int32_t>(path.grouplevel).Int(path.opacity).Put<int32_t>(path.feather_radius);
    out.Int(static_cast<uint32_t>(path.control_points.size()));
    // Length byte, name and zeros fill whole words: a name of 5 letters takes 1 + 5 + 2 = 8 bytes.
    if (path.name[0]) out.Pascal(TextOf(path.name)).Zeros(3 - path.name[0] % 4);
    for (const frisket_control_point& control : path.control_points) {
        out.Int(control.fl);
        for (const CFixedPoint2 point : {control.anchor, control.c1, control.c2})
            put_point(out, point);
    }
    // Patched even when no points follow, because Record tells from this offset that there is an
    // extension.
    out.PatchAt<uint32_t>(start + 4, static_cast<uint32_t>(out.Size()));
    if (with_points)
        for (const CFixedPoint2 point : path.points)
            put_point(out, point);
    // Holes come after the points, so that offsets only ever lead forwards, as BlockReader
    // demands.
    write_records(out, table, children, curves_only);
}

void write_records(BigWriter& out, size_t table, std::span<const frisket* const> paths, bool curves_only) {
    for (const frisket* path : paths) {
        out.PatchAt<uint32_t>(std::exchange(table, table + 4), static_cast<uint32_t>(out.Size()));
        write_record(out, *path, curves_only);
    }
}

path_block write_block(std::span<const frisket* const> paths, bool curves_only) {
    BigWriter out;
    out.Int(kPackedPaths).Int(static_cast<uint32_t>(paths.size())).Zeros(4 * paths.size());
    // The table starts at byte 8, after the tag and the count.
    write_records(out, 8, paths, curves_only);
    return out.Release();
}

void freshen_polygon(frisket* path) {
    // With kControlPoints off the polygon is taken as it stands. bezier_to_frisket clears that
    // flag, so a second call does no work.
    if (!path->has(frisket::kControlPoints) || path->control_points.empty()) return;
    bezier_to_frisket(path);
    frisket_bounds(path);
}

// Reads a block from front to back. An offset that leads backwards is refused, so no byte is read twice.
class BlockReader {
public:
    BlockReader(std::span<const uint8_t> block, const unsigned char* name) : in(block), old_name(name) {}

    bool Read(queue& paths) { return in.UInt() == kPackedPaths && Records(paths, Offsets(in.UInt() & kChildCount), 0); }

private:
    // Callers mask the count to 16 bits, so a damaged one cannot ask for more than 65535 entries.
    std::vector<uint32_t> Offsets(size_t count) {
        std::vector<uint32_t> offsets(count);
        for (uint32_t& offset : offsets)
            offset = in.UInt();
        return offsets;
    }

    bool GoOnTo(size_t offset) {
        if (offset < in.Position()) return false;
        in.Seek(offset);
        return in.Good();
    }

    bool Records(queue& paths, const std::vector<uint32_t>& offsets, int depth) {
        for (const uint32_t offset : offsets) {
            auto* path = new frisket;
            // Appended before it is read, so that the queue frees it if the record turns out to be
            // damaged.
            append_frisket(paths, path);
            // The depth limit keeps a block with endless nesting from using up the stack.
            if (depth > kDeepest || !GoOnTo(offset) || !Record(*path, depth)) return false;
        }
        return in.Good();
    }

    bool Record(frisket& path, int depth) {
        const size_t count = in.UInt(), point_data = in.UInt();
        const uint32_t word = in.UInt();
        const std::vector<uint32_t> children = Offsets(word & kChildCount);
        for (const auto& [flag, bit] : kStoredFlags)
            path.set(flag, word >> bit & 1);
        path.open = word & kOpen;
        path.group = word & kGroup;
        path.opacity = 0;
        // Old records have their points right after the table. If the table ends at byte 24, an
        // offset of 24 means no extension and one of 40 or more means there is one.
        if (point_data >= in.Position() + kExtensionSize) {
            if (!Extension(path, word & kNamed)) return false;
        } else if (depth == 0) {
            SetPascal(path.name, TextOf(old_name), sizeof path.name - 1);
        }
        // Comparing with the points that still fit, before any is read, keeps a damaged count from
        // filling memory.
        if (count && (!GoOnTo(point_data) || count > in.Left() / kPointSize)) return false;
        for (size_t i = 0; i < count; ++i)
            path.points.push_back(get_point(in));
        return Records(path.holes, children, depth + 1);
    }

    bool Extension(frisket& path, bool named) {
        path.grouplevel = static_cast<int16_t>(in.Int());
        path.opacity = static_cast<uint16_t>(in.UInt());
        path.feather_radius = in.Int();
        const size_t count = static_cast<size_t>(std::max(in.Int(), 0));
        if (named) {
            const std::string_view name = in.Pascal();
            in.Skip(3 - name.size() % 4);
            SetPascal(path.name, name, sizeof path.name - 1);
        }
        if (count > in.Left() / kControlPointSize) return false;
        // The braces guarantee evaluation from left to right, which the order of the stored fields
        // needs.
        for (size_t i = 0; i < count; ++i)
            path.control_points.push_back({in.UInt(), get_point(in), get_point(in), get_point(in)});
        return true;
    }

    BigReader in;
    const unsigned char* old_name;
};

void complete(queue& paths, bool as_rendered) {
    for (frisket* path : listed<frisket>(paths)) {
        // Happens when a block was packed with curves_only, or when its polygon was empty.
        if (path->edge_count() == 0 && !path->control_points.empty()) bezier_to_frisket(path);
        complete(path->holes, as_rendered);
        if (!as_rendered) continue;
        path->set(frisket::kRendered | frisket::kSelected, true);
        path->set(frisket::kRepresentative | frisket::kControlPoints, false);
    }
}

} // namespace

path_block pack_frisket_queue(queue* paths, uint16_t filter, bool curves_only) {
    for (frisket* path : listed<frisket>(*paths)) {
        const uint16_t flags = path->flags;
        if (!filter || path->has(filter)) freshen_polygon(path);
        // With no filter the paths get their flags back, so packing all of them does not change
        // which count as control points. This comes before write_block, which thus stores the old
        // flags as well.
        if (!filter) path->flags = flags;
    }
    return write_block(worth_storing(*paths, filter), curves_only);
}

path_block pack_a_frisket(frisket* path, bool curves_only) {
    freshen_polygon(path);
    return write_block({&path, 1}, curves_only);
}

path_block write_path_block(const queue& paths) { return write_block(worth_storing(paths), false); }

bool read_path_block(queue& paths, std::span<const uint8_t> block) { return BlockReader(block, nullptr).Read(paths); }

bool is_path_block(std::span<const uint8_t> block) { return BigReader(block).UInt() == kPackedPaths; }

bool unpack_frisket_queue(queue* paths, std::span<const uint8_t> block, bool as_rendered, const unsigned char* name) {
    // A damaged block leaves the caller's queue as it was; what was read so far is freed with this
    // one. Bounds are not stored and are computed before the move.
    owned_paths read;
    if (!BlockReader(block, name).Read(read)) return SysBeep(1), false;
    complete(read, as_rendered);
    frisket_bounds_queue(&read, false);
    move_records(read, *paths);
    return true;
}

std::unique_ptr<frisket> unpack_a_frisket(std::span<const uint8_t> block) {
    owned_paths read;
    if (!unpack_frisket_queue(&read, block, false, nullptr) || countqueue(&read) != 1) return nullptr;
    auto* path = static_cast<frisket*>(read.next);
    // Has to leave the queue first, or owned_paths would free it as well.
    remqueue(path);
    return std::unique_ptr<frisket>(path);
}

bool unpack_library_item(queue* paths, std::span<const uint8_t> item, const unsigned char* name) {
    if (is_path_block(item)) return unpack_frisket_queue(paths, item, true, name);
    // Old items are bare points of 8 bytes without a tag. Fewer than two make no polygon, and a
    // rest shorter than a point is ignored: 20 bytes give two points.
    if (item.size() < 2 * kPointSize) return false;
    auto* path = new frisket;
    path->flags = frisket::kRendered | frisket::kSelected;
    for (BigReader in(item); in.Left() >= kPointSize;)
        path->points.push_back(get_point(in));
    SetPascal(path->name, TextOf(name), sizeof path->name - 1);
    frisket_bounds(path);
    append_frisket(*paths, path);
    return true;
}

bool frisket_handle_bounds(std::span<const uint8_t> item, Fixed* bounds) {
    owned_paths read;
    if (!unpack_library_item(&read, item, nullptr)) return false;
    compute_frisket_queue_bounds(&read, bounds);
    return true;
}

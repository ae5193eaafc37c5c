/*
 * Turns Photoshop's path resources into friskets and back. A resource is a row of 26-byte records:
 * a header with the number of knots, then the knots, and the same again for the next outline.
 * Reading appends a frisket for each outline to the caller's queue and sorts holes into the
 * outlines round them, across resources too when the queue is shared. Writing puts a path and its
 * holes, one after another, into one resource.
 */
#include "Source/FileIO/Photoshop/PsdPaths.h"

#include "Platform/Basics/Text.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Shapes/ShapeSelections.h"

#include <algorithm>
#include <memory>

namespace {

// A record says how many knots follow, or is one of them: the handle before, the anchor, the handle after.
enum Selector : uint16_t { kClosed, kClosedLinked, kClosedCorner, kOpen, kOpenLinked, kOpenCorner };
constexpr size_t kRecord = 26;
constexpr uint32_t kCorner = 0x100000; // flag of a control point whose handles are not linked
constexpr double kWholeSide = 1 << 24; // places are parts of the picture's sides

// The vertical place comes first. Half of 1 << 24 on a side of 600 pixels gives 300; the clamp
// comes before the cast, so wild numbers can't overflow it.
CFixedPoint2 ps_to_umbrane(BigReader& in, int height, int width) {
    const auto place = [&](int side) {
        constexpr double kFarthest = 16383.0 * kFixedOne; // differences of places fit too
        return static_cast<Fixed>(std::clamp(in.Int() / kWholeSide * side * kFixedOne + 0.5, -kFarthest, kFarthest));
    };
    CFixedPoint2 point;
    point.y = place(height);
    point.x = place(width);
    return point;
}

void umbrane_to_ps(BigWriter& out, CFixedPoint2 point, const canvas& doc) {
    for (const auto& [place, side] : {std::pair{point.y, doc.height}, {point.x, doc.width}}) {
        // A side of 0 counts as 1, to keep the division possible. 150 of 600 pixels is a quarter,
        // stored as 4194304.
        const double part = place / double{kFixedOne} / std::max<int>(side, 1) * kWholeSide;
        out.Int(static_cast<uint32_t>(static_cast<int32_t>(std::clamp<double>(part, INT32_MIN, INT32_MAX))));
    }
}

bool read_knots(BigReader& in, frisket& path, int height, int width) {
    std::vector<frisket_control_point>& points = path.control_points;
    for (size_t i = 0; i < points.size(); ++i) {
        const uint16_t selector = in.UShort();
        // A header among the knots means that the count before them was wrong.
        if (selector == kClosed || selector == kOpen) return false;
        const bool corner = selector == kClosedCorner || selector == kOpenCorner;
        points[i].fl = frisket_control_point::kHasSegment | (corner ? kCorner : 0);
        // The handle before a knot belongs to the segment that ends there, and so to the point
        // before: of four knots, the first one's goes into points[3].c2, the second one's into
        // points[0].c2.
        points[(i ? i : points.size()) - 1].c2 = ps_to_umbrane(in, height, width);
        points[i].anchor = ps_to_umbrane(in, height, width);
        points[i].c1 = ps_to_umbrane(in, height, width);
    }
    if (!path.has(frisket::kBezierClosed)) points.back().fl = frisket_control_point::kHasSegment;
    return true;
}

bool begins_in(const frisket& inner, const frisket& outer) {
    return pt_in_frisket(inner.control_points.front().anchor, &outer);
}

void make_hole(frisket* hole, frisket& outer) {
    // It has to leave its queue first, as its links serve one list at a time.
    remqueue(hole);
    hole->set(frisket::kInverted, true);
    append_frisket(outer.holes, hole);
    orient_frisket(&outer, false);
}

// Of the last path, and those before it.
void find_holes(queue& paths) {
    auto* last = static_cast<frisket*>(paths.prev);
    // Collected beforehand, because make_hole takes paths out of the queue that would be walked.
    std::vector<frisket*> earlier;
    for (queue* at = last->prev; at != &paths; at = at->prev)
        earlier.push_back(static_cast<frisket*>(at));
    // The nearest earlier path wins. Where a path begins decides, so one that crosses an outline
    // counts as inside if its first anchor is.
    for (frisket* path : earlier)
        if (begins_in(*last, *path)) return make_hole(last, *path);
    for (frisket* path : earlier)
        if (begins_in(*path, *last)) make_hole(path, *last);
}

void create_PSPaths(BigWriter& out, const frisket& path, const canvas& doc) {
    const std::vector<frisket_control_point>& points = path.control_points;
    const bool closed = path.has(frisket::kBezierClosed);
    // The count has two bytes in the file, so knots past 65535 are left out.
    const size_t count = std::min<size_t>(points.empty() ? path.edge_count() : points.size(), UINT16_MAX);
    // A polygon always returns to its start.
    out.Short(closed || points.empty() ? kClosed : kOpen).Short(static_cast<int>(count)).Zeros(kRecord - 4);
    const auto knot = [&](Selector selector, std::initializer_list<CFixedPoint2> places) {
        out.Short(selector);
        for (const CFixedPoint2 place : places)
            umbrane_to_ps(out, place, doc);
    };
    for (size_t i = 0; i < count; ++i) {
        if (points.empty()) {
            // A point of a polygon is a corner whose handles lie on it, which makes the sides
            // straight.
            knot(kClosedCorner, {path.points[i], path.points[i], path.points[i]});
            continue;
        }
        const bool corner = points[i].fl & kCorner;
        knot(closed ? (corner ? kClosedCorner : kClosedLinked) : (corner ? kOpenCorner : kOpenLinked),
             {points[(i ? i : count) - 1].c2, points[i].anchor, points[i].c1});
    }
    for (const frisket* hole : listed<const frisket>(path.holes))
        create_PSPaths(out, *hole, doc);
}

bool create_path_rsrc(BigWriter& out, const queue& paths, const canvas& doc, int16_t& id) {
    for (const frisket* path : listed<const frisket>(paths)) {
        // A group is no outline: its members, kept in `holes`, get resources of their own.
        if (path->group) {
            if (!create_path_rsrc(out, path->holes, doc, id)) return false;
            continue;
        }
        if (id == kPsdLastPath) return false;
        BigWriter data;
        create_PSPaths(data, *path, doc);
        // Name and length byte together fill an even number of bytes: 4 letters need one zero
        // more, 3 none. The data needs none, since records have 26 bytes.
        out.Int('8BIM').Short(id++).Pascal(TextOf(path->name)).Zeros(1 - path->name[0] % 2);
        out.Int(static_cast<uint32_t>(data.Size())).Bytes(data.Data());
    }
    return true;
}

} // namespace

bool psd_read_paths(std::span<const uint8_t> data, std::string_view name, int height, int width, queue& paths) {
    for (BigReader in(data); in.Left() >= kRecord;) {
        const uint16_t selector = in.UShort(), count = in.UShort();
        in.Skip(kRecord - 4);
        if (selector > kOpenCorner) continue;
        // Checked before memory is taken for the knots: the count may not promise more records
        // than are left.
        if ((selector != kClosed && selector != kOpen) || count > in.Left() / kRecord) return false;
        if (count == 0) continue;
        auto path = std::make_unique<frisket>();
        path->flags = frisket::kSelected;
        path->set(frisket::kBezierClosed, selector == kClosed);
        path->control_points.resize(count);
        if (!read_knots(in, *path, height, width)) return false;
        SetPascal(path->name, name, sizeof path->name - 1);
        bezier_to_frisket(path.get());
        frisket_bounds(path.get());
        orient_frisket(path.get(), false);
        append_frisket(paths, path.release());
        if (selector == kClosed) find_holes(paths);
    }
    return true;
}

bool psd_write_paths(BigWriter& out, const canvas& doc) {
    owned_paths unpainted; // in the order in which they become shapes again
    for_each_shape(const_cast<canvas*>(&doc), [&](shape* item) {
        std::unique_ptr<frisket> path = item->is_visible() ? nullptr : shape_to_frisket(item, false);
        if (!path) return;
        path->set(frisket::kBezierClosed, !item->is_open());
        // Each goes in at the front, which turns the order of the shapes round.
        insqueue(&unpainted, path.release());
    });
    // Counts on through both calls below, so no two resources share a number.
    int16_t id = kPsdFirstPath;
    // Paths that only Reselect would bring back are nobody's any more.
    const bool written = !doc.selection_active || create_path_rsrc(out, doc.friskets, doc, id);
    return written && create_path_rsrc(out, unpainted, doc, id);
}

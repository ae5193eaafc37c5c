// Selection paths: vector outlines that render into a document's selection.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Queue.h"

#include <vector>

// The curve from this anchor to the next runs by c1 and c2.
struct frisket_control_point {
    static constexpr uint32_t kHasSegment = 0x10000;

    uint32_t fl = 0;
    CFixedPoint2 anchor, c1, c2;
    friend bool operator==(const frisket_control_point&, const frisket_control_point&) = default;
};

struct frisket : queue {
    static constexpr uint16_t kSelected = 0x0002;
    static constexpr uint16_t kInverted = 0x0004;      // takes its inside out of the selection
    static constexpr uint16_t kControlPoints = 0x0008; // they count, and the polygon may be stale
    static constexpr uint16_t kClipsPrint = 0x0020;    // a printer can cut the layer along it
    static constexpr uint16_t kCarried = 0x0200;       // means nothing, but is stored
    static constexpr uint16_t kNoInside = 0x0400;
    static constexpr uint16_t kWinding = 0x0800;        // filled by the nonzero rule instead of even-odd
    static constexpr uint16_t kRepresentative = 0x1000; // stands for a pixel selection, and is not rendered
    static constexpr uint16_t kRendered = 0x2000;       // part of the selection
    static constexpr uint16_t kBezierClosed = 0x8000;

    uint16_t flags = 0;
    std::vector<CFixedPoint2> points; // the polygon; the last point repeats the first
    std::vector<frisket_control_point> control_points;
    queue holes;          // owned; of a group: its members
    Fixed bounds[4] = {}; // left, top, right, bottom
    int16_t grouplevel = 0;
    Fixed feather_radius = 0;
    uint16_t opacity = 65535;
    bool group = false;
    bool open = false; // the members of an open group are picked one by one
    Str63 name = {};

    frisket() { initqueue(&holes); }
    frisket(const frisket& other); // deep, and linked nowhere
    frisket& operator=(const frisket&) = delete;
    ~frisket() { free_records<frisket>(holes); }

    int32_t edge_count() const { return points.empty() ? 0 : static_cast<int32_t>(points.size()) - 1; }
    bool has(uint16_t flag) const { return (flags & flag) != 0; }
    void set(uint16_t flag, bool on) { flags = static_cast<uint16_t>(on ? flags | flag : flags & ~flag); }
    bool is_open_group() const { return group && open; }
};

inline void append_frisket(queue& paths, frisket* path) { insqueue(paths.prev, path); }

#include "Source/Selections/Marquee.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Shell/StartUp.h"

#include <map>

namespace {

constexpr uint32_t kOutside = 0x80; // selection bytes from here on count as outside
constexpr uint32_t kFrame = 4;      // ticks

struct Edge {
    int x0, y0, x1, y1; // between pixels of the picture
};

// Of the current document.
std::vector<Edge> edges;
const canvas* traced = nullptr; // null: they have to be found anew

// Runs along one line between two pixels become one edge.
void TracePixels(const canvas& doc, const Rect& area) {
    const int width = RectWidthOf(area);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    std::vector<bool> above(static_cast<size_t>(width) + 1), here(above.size());
    std::map<int, int> upright; // where a side runs, and the row in which it began
    for (int y = area.top; y <= area.bottom; ++y) {
        if (y < area.bottom) doc.color_plane->pb_get(y, area.left, width, row.data());
        for (int i = 0; i < width; ++i)
            here[static_cast<size_t>(i)] = y < area.bottom && (row[static_cast<size_t>(i)] >> 24) < kOutside;
        int start = -1;
        for (int i = 0; i <= width; ++i) {
            const auto at = static_cast<size_t>(i);
            const bool level = i < width && above[at] != here[at];
            if (level && start < 0) start = i;
            if (!level && start >= 0) edges.push_back({area.left + std::exchange(start, -1), y, area.left + i, y});
            const bool side = (i > 0 && here[at - 1]) != (i < width && here[at]);
            const auto run = upright.find(i);
            if (side && run == upright.end()) upright[i] = y;
            if (side || run == upright.end()) continue;
            edges.push_back({area.left + i, run->second, area.left + i, y});
            upright.erase(run);
        }
        above.swap(here);
    }
}

void Trace(const canvas& doc) {
    edges.clear();
    traced = &doc;
    if (!doc.rect_selection) return TracePixels(doc, doc.selection_bounds);
    const Rect& r = doc.effect_rect;
    edges = {{r.left, r.top, r.right, r.top},
             {r.right, r.top, r.right, r.bottom},
             {r.left, r.bottom, r.right, r.bottom},
             {r.left, r.top, r.left, r.bottom}};
}

} // namespace

void cleanup_edges(canvas* doc) {
    if (traced == doc) traced = nullptr;
}

void inval_marquee_bits() { traced = nullptr; }

void put_marquee(UmbrEditArea& area, bool animate) {
    static uint32_t drawn = 0;
    static int phase = 0;
    const canvas& doc = *area.GetCanvas();
    if (!doc.selection_active || !marquee_patterns || TickCount() - drawn < kFrame) return;
    drawn = TickCount();
    if (animate) phase = (phase + 1) % 8;
    if (traced != &doc) Trace(doc);

    const PortGuard port(GetWindowPort(area.GetWindow()));
    const ClipGuard clip;
    const PenGuard pen;
    Rect visible;
    clip_image_area(area, &visible);
    SectRect(&visible, &doc.image_rect, &visible);
    ClipRect(&visible);
    PenNormal();
    Pattern dashes;
    std::copy_n(marquee_patterns + 8 * phase, 8, dashes.pat);
    PenPat(&dashes);
    // The last row and column lie in the picture.
    const auto shown = [&](int x, int y) {
        Point p;
        area.picture_point_to_window_point({static_cast<int16_t>(y), static_cast<int16_t>(x)}, &p);
        if (doc.angle == 0 && p.h >= doc.image_rect.right) --p.h;
        if (doc.angle == 0 && p.v >= doc.image_rect.bottom) --p.v;
        return p;
    };
    for (const Edge& edge : edges) {
        const Point from = shown(edge.x0, edge.y0), to = shown(edge.x1, edge.y1);
        MoveTo(from.h, from.v);
        LineTo(to.h, to.v);
    }
}

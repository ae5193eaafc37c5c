#include "Source/CanvasOps/Crop.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shell/StartUp.h"

struct crop_info {
    Rect kept; // empty: none chosen
    bool shown = false;
};

namespace {

crop_info& InfoOf(canvas& doc) {
    if (!doc.crop) create_crop_info(&doc);
    return *doc.crop;
}

// On a turned view the rectangle is turned too.
void DrawOutline(UmbrEditArea& area, const Rect& r, int16_t mode, const uint8_t* pattern) {
    const DrawingOverPicture drawing(area);
    PenMode(mode);
    if (pattern) {
        Pattern dashes;
        std::copy_n(pattern, 8, dashes.pat);
        PenPat(&dashes);
    }
    const Fixed pixel = area.one_pixel(), left = r.left * kFixedOne, top = r.top * kFixedOne;
    const Fixed right = r.right * kFixedOne - pixel, bottom = r.bottom * kFixedOne - pixel;
    const Fixed corners[][2] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}};
    for (const Fixed(&corner)[2] : corners) {
        Point p;
        area.picture_fixed_to_window_point(corner, &p);
        &corner == &corners[0] ? MoveTo(p.h, p.v) : LineTo(p.h, p.v);
    }
}

void Cut(canvas& doc) {
    const Rect r = std::exchange(InfoOf(doc).kept, {});
    canvas_size({static_cast<int16_t>(-r.top), static_cast<int16_t>(-r.left),
                 static_cast<int16_t>(r.bottom - doc.height), static_cast<int16_t>(r.right - doc.width)});
}

// The corner between pixels that is nearest.
Point CornerAt(const UmbrEditArea& area, Point local) {
    const canvas& doc = *area.GetCanvas();
    Fixed place[2];
    area.window_point_to_picture_fixed(local, place);
    const auto whole = [](Fixed f, int16_t most) {
        return static_cast<int16_t>(std::clamp<int>((f + kFixedOne / 2) >> 16, 0, most));
    };
    return {whole(place[1], doc.height), whole(place[0], doc.width)};
}

// Which sides a drag moves, by the part of the rectangle that it began at; from nowhere it makes a new one.
struct Sides {
    bool top, left, bottom, right;
};
constexpr Sides kMoved[] = {{false, false, true, true},  {true, true, false, false},  {true, false, false, false},
                            {true, false, false, true},  {false, false, false, true}, {false, false, true, true},
                            {false, false, true, false}, {false, true, true, false},  {false, true, false, false}};

Rect Dragged(Rect r, const Sides& moved, Point to, bool square) {
    if (moved.left) r.left = to.h;
    if (moved.right) r.right = to.h;
    if (moved.top) r.top = to.v;
    if (moved.bottom) r.bottom = to.v;
    if (square && (moved.top || moved.bottom) && (moved.left || moved.right)) {
        const int width = RectWidthOf(r), height = RectHeightOf(r), side = std::min(std::abs(width), std::abs(height));
        const auto dh = static_cast<int16_t>(width < 0 ? -side : side);
        const auto dv = static_cast<int16_t>(height < 0 ? -side : side);
        moved.left ? r.left = static_cast<int16_t>(r.right - dh) : r.right = static_cast<int16_t>(r.left + dh);
        moved.top ? r.top = static_cast<int16_t>(r.bottom - dv) : r.bottom = static_cast<int16_t>(r.top + dv);
    }
    Rect sorted;
    Pt2Rect({r.top, r.left}, {r.bottom, r.right}, &sorted);
    return sorted;
}

} // namespace

void create_crop_info(canvas* doc) {
    destroy_crop_info(doc);
    doc->crop = new crop_info;
}
void destroy_crop_info(canvas* doc) {
    if (doc) delete std::exchange(doc->crop, nullptr);
}
Rect crop_rect(const canvas* doc) { return doc->crop ? doc->crop->kept : Rect{}; }

bool crop_tool_mouse_down(const DocEvent& e) {
    constexpr int16_t kReach = 4, kInside = 9, kMovie = 586;
    canvas& doc = *e.canvas;
    UmbrEditArea& area = *e.area;
    if (doc.frame_stack) return stop_alert(kMovie), false;
    do_selection_none(&doc);
    deselect_floater(&doc, false);
    const int16_t part = point_near_rect(area, e.localPoint, crop_rect(&doc), kReach);
    remove_crop_rect(area);
    if (part == kInside) return Cut(doc), false;

    const WindowRef window = e.window;
    const Point from = CornerAt(area, e.localPoint);
    const Rect start = part == 0 ? Rect{from.v, from.h, from.v, from.h} : crop_rect(&doc);
    Rect shown = part == 0 ? Rect{} : start;
    if (!EmptyRect(&shown)) DrawOutline(area, shown, patXor, nullptr);
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        Point local;
        if (TrackMouseLocation(GetWindowPort(window), &local, &result) != noErr) break;
        if (UmbrEditArea::GetFromWindow(window) != &area) return false;
        if (!EmptyRect(&shown)) DrawOutline(area, shown, patXor, nullptr);
        shown = Dragged(start, kMoved[part], CornerAt(area, local), GetCurrentKeyModifiers() & shiftKey);
        if (!EmptyRect(&shown)) DrawOutline(area, shown, patXor, nullptr);
    }
    if (!EmptyRect(&shown)) DrawOutline(area, shown, patXor, nullptr);
    InfoOf(doc).kept = EmptyRect(&shown) ? Rect{} : shown;
    return false;
}

bool animate_crop(UmbrEditArea& area) {
    constexpr uint32_t kFrame = 4; // ticks
    static uint32_t drawn = 0;
    static int phase = 0;
    crop_info& info = InfoOf(*area.GetCanvas());
    if (EmptyRect(&info.kept) || !marquee_patterns) return false;
    if (TickCount() - drawn < kFrame) return true;
    drawn = TickCount();
    phase = (phase + 1) % 8;
    DrawOutline(area, info.kept, patCopy, marquee_patterns + 8 * phase);
    info.shown = true;
    return true;
}

void remove_crop_rect(UmbrEditArea& area) {
    crop_info& info = InfoOf(*area.GetCanvas());
    if (!std::exchange(info.shown, false) || EmptyRect(&info.kept)) return;
    Rect r;
    area.picture_rect_to_window_rect(&info.kept, &r);
    InsetRect(&r, -2, -2);
    area.InvalidateWindow(r);
}

/*
 * Holds the tools that move and zoom the view, pick and fill colour, crop, and drag the
 * composition grids; MakeNavigationTool picks one by id. Most handlers look at the modifier keys
 * first, since these can turn a press into adjusting a layer or picking a colour, and then hand
 * the work to free functions of the view, fill or crop code. Where a tool follows a drag itself,
 * the press notes the starting place and sets a flag, and moves and releases without that flag do
 * nothing. Cursor tracking repeats the key tests to show what a press would do.
 */
#include "Source/DocumentView/Tools/NavigationTools.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/LateInput.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/ShiftPattern.h"
#include "Source/Colour/Dropper.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/GridPalettes.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/MagicWand.h"
#include "Source/strokes/StrokeDriver.h"

namespace Tessary::Umbrane::Tools {
namespace {

// Leaves just the bits of kToolModifiers, so that comparing with == isn't upset by any others in
// the event.
uint32_t Keys(const DocEvent& e) { return e.modifiers & kToolModifiers; }

// --- The view

class CHandTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override {
        const uint32_t keys = Keys(e);
        if (keys == cmdKey || keys == (cmdKey | optionKey)) mag_tool_hit(e, keys == cmdKey);
        if ((keys & shiftKey) && e.canvas->wrap_on) {
            // Only hand_down sets dragging, so after a pattern shift the move and release handlers
            // here leave the view alone.
            pattern_shift_down(e);
            active = false;
            return;
        }
        hand_down(e);
        active = true;
    }
    void OnMouseMove(const DocEvent& e) override {
        if (dragging) hand_move(e);
    }
    void OnMouseUp(const DocEvent& e) override {
        if (dragging) hand_up(e);
    }
    void OnTrackCursor(const DocEvent& e) override {
        const uint32_t keys = Keys(e);
        CCursor::set_cursor(keys == cmdKey                 ? kZoomInCursor
                            : keys == (cmdKey | optionKey) ? kZoomOutCursor
                                                           : kHandCursor);
    }
    void ResetAction() override { forget_line_origin(); } // of the tool that it stands in for
    bool IsDrawAbortable() const override { return !dragging; }

    // Follows a whole drag within this one call, in its own loop, rather than through the three
    // mouse handlers. An error from TrackMouseLocation ends the loop as well, and hand_up then
    // finishes from the last place known, so dragging can't stay set.
    void UseTool(const DocEvent& e) override {
        const PortGuard port(GetWindowPort(e.window));
        hand_down(e);
        DocEvent drag = e;
        Point where = e.localPoint;
        for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
            if (TrackMouseLocation(GetWindowPort(e.window), &where, &result) != noErr) break;
            drag.SetFromWindowPoint(where, true);
            hand_move(drag);
        }
        hand_up(drag);
        set_arrow_cursor();
    }

private:
    void hand_down(const DocEvent& e) {
        last = first = e.localPoint;
        CCursor::set_cursor(kHandCursor);
        dragging = true;
        // Has to be asked at the press, as hand_up needs to know which button began the drag.
        by_wheel = IsThirdButtonPress();
        pressed = TickCount();
    }
    void hand_move(const DocEvent& e) {
        if (e.localPoint == last) return;
        // The picture goes with the pointer: from h 100 to 110 the window moves by -10. The steps
        // are taken in window points because document points under the pointer change with the
        // scrolling itself.
        e.area->move_window(last.h - e.localPoint.h, last.v - e.localPoint.v);
        last = e.localPoint;
        e.GetDocWindow()->UpdateScrollBarPositions();
        if (e.area->vuvudAzo) update_canvas(*e.area);
        if (e.canvas->rulers && e.canvas->rulers->shown) draw_rulers(*e.area);
    }
    // A short click brings the picture to the middle. Not that of a wheel, which is easily pressed.
    void hand_up(const DocEvent& e) {
        constexpr int kSlop = 2;
        constexpr uint32_t kClick = 29;
        dragging = false;
        // Only the first and last places are compared, so a hand that goes away and returns within
        // 29 ticks, just under half a second, still counts as a click.
        if (!by_wheel && AreOnePlace(first, last, kSlop) && TickCount() - pressed <= kClick) center_window(*e.area);
        e.GetDocWindow()->UpdateScrollBarPositions();
        e.area->Invalidate();
    }

    bool dragging = false, by_wheel = false;
    WinPoint first, last;
    uint32_t pressed = 0;
};

class CMagnifierTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override {
        // Command with Shift, and no other tool key, zooms instead of adjusting a layer where
        // vuvudAzo is set.
        if (IsAdjusterKeys(e.modifiers) && !(Keys(e) == (cmdKey | shiftKey) && e.area->vuvudAzo))
            AdjustLayer(e, true);
        else
            mag_tool_hit(e, !(e.modifiers & optionKey));
    }
    void OnTrackCursor(const DocEvent& e) override {
        if ((e.modifiers & cmdKey) && !e.area->vuvudAzo)
            TrackFloaterAdjuster(e, true);
        else
            CCursor::set_cursor(Keys(e) == optionKey ? kZoomOutCursor : kZoomInCursor);
    }
};

class CRotateTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override { rotate_page_hit(e); }
    void OnTrackCursor(const DocEvent&) override { CCursor::set_cursor(kFingerCursor); }
};

// --- Colour

class CDropperTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override {
        // Returns before active is set, so adjusting a layer doesn't pass for a running dropper.
        if (IsAdjusterKeys(e.modifiers)) return AdjustLayer(e, true);
        dropper_down(e, use_multi_color_loading());
        active = true;
    }
    void OnTrackCursor(const DocEvent& e) override {
        if (IsAdjusterKeys(e.modifiers) && !e.area->vuvudAzo)
            TrackFloaterAdjuster(e, true);
        else
            CCursor::set_cursor(kDropperCursor);
    }
};

class CFillTool : public CTool {
public:
    // The order decides. Picking a colour and adjusting a layer come before the lock is tested, so
    // both still work on a locked layer. Otherwise bucket_down says whether a fill has begun, and
    // if not, active stays false and the move and release are ignored.
    void OnMouseDown(const DocEvent& e) override {
        constexpr int16_t kLocked = 606;
        if (DropperDownIfOptionKey(e)) return;
        if (IsAdjusterKeys(e.modifiers))
            AdjustLayer(e, true);
        else if (IsLayerLocked())
            stop_alert(kLocked);
        else
            active = ::bucket_down(e);
    }
    void OnMouseMove(const DocEvent& e) override {
        // The document's handlers follow the dropper.
        if (active && !droppering) ::bucket_move(e);
    }
    void OnMouseUp(const DocEvent& e) override {
        if (!active || droppering) return;
        // Already false while bucket_up runs, so another release in the meantime would do nothing.
        active = false;
        ::bucket_up(e);
    }
    void OnTrackCursor(const DocEvent& e) override {
        if (Keys(e) == optionKey)
            CCursor::set_cursor(kDropperCursor);
        else if (IsAdjusterKeys(e.modifiers))
            TrackFloaterAdjuster(e, true);
        else if (IsLayerLocked())
            CCursor::set_cursor(kLockedCursor);
        else
            CCursor::set_cursor(kBucketCursor, true);
    }
    bool ChangePaletteState() override {
        init_bucket_palette();
        return true;
    }
};

// --- Crop

class CCropTool : public CTool {
public:
    // Both key combinations are tested before the crop, so neither of them touches the frame.
    void OnMouseDown(const DocEvent& e) override {
        if (IsAdjusterKeys(e.modifiers))
            AdjustLayer(e, true);
        else if (!DropperDownIfOptionKey(e))
            crop_tool_mouse_down(e);
    }
    void OnTrackCursor(const DocEvent& e) override {
        // By handle, from the top left corner clockwise.
        constexpr int kHandles[] = {kPlainCursor,         kScaleLeftTopCursor,    kScaleHeightCursor,
                                    kScaleRightTopCursor, kScaleWidthCursor,      kScaleRightBottomCursor,
                                    kScaleHeightCursor,   kScaleLeftBottomCursor, kScaleWidthCursor};
        constexpr int16_t kReach = 4, kInside = 9;
        if (IsAdjusterKeys(e.modifiers)) return TrackFloaterAdjuster(e, true);
        if (Keys(e) == optionKey) return CCursor::set_cursor(kDropperCursor);
        // The frame is made on the first pass of the pointer, since crop_rect is asked for it
        // right below.
        if (!e.canvas->crop) create_crop_info(e.canvas);
        const int16_t handle = point_near_rect(*e.area, e.localPoint, crop_rect(e.canvas), kReach);
        // Must come before the lookup: kHandles has entries for 0 to 8 only, 0 being away from the
        // frame, and 9 would lie past its end. A handle of 3, for instance, is the top right
        // corner.
        if (handle == kInside)
            Blink();
        else
            CCursor::set_cursor(kHandles[handle]);
    }
    bool ChangePaletteState() override {
        // Without a document there is no selection to put aside, but the crop controls are still
        // updated.
        if (canvas* doc = canvas::main_buffer) put_selection_aside(doc);
        update_crop_info();
        return true;
    }
    void EndTool(int16_t) override { choose_layers_again(canvas::main_buffer); }
    bool OnEnterKey() override {
        // Asked before the crop, so that the answer tells whether there was a frame to use,
        // whatever crop leaves of it.
        const bool framed = has_crop_frame(canvas::main_buffer);
        if (framed) crop(canvas::main_buffer);
        return framed;
    }

private:
    // Swaps the two scissors at most every 31 ticks, about half a second, and only when the
    // pointer is tracked over the frame; there is no timer. Being static, the phase is shared by
    // all crop tools. The unsigned difference survives a wrap of the tick count: from 0xFFFFFFF0
    // to 0x0F is 31.
    static void Blink() {
        constexpr uint32_t kHalfBlink = 31;
        static bool open = true;
        static uint32_t last = 0;
        if (TickCount() - last < kHalfBlink) return;
        CCursor::set_cursor(open ? kScissorsClosedCursor : kScissorsOpenCursor);
        open = !open;
        last = TickCount();
    }
};

// --- Composition grids

// What isn't in the picture can't be dragged there.
bool IsInPicture(bool shown, int16_t how_to_show) {
    if (!shown) show_hint(how_to_show);
    return shown;
}

// One tool for two grids. Param is the type of the settings, Grid the member of the canvas that
// holds them, and UpdateControls what brings the palette into line after a reset.
template <class Param, Param canvas::*Grid, void (*UpdateControls)(bool)>
class CGridTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override {
        constexpr int16_t kTickBox = 259;
        if (!IsInPicture((e.canvas->*Grid).on, kTickBox)) return;
        last = e.docPoint;
        active = true;
    }
    void OnMouseMove(const DocEvent& e) override {
        if (!active) return;
        Param& grid = e.canvas->*Grid;
        // Positions are fractions of the picture: 50 pixels to the right in one 1000 wide add
        // 0.05. Each move adds only the step since the one before, so last has to be renewed at
        // the end.
        grid.position_x -= static_cast<double>(last.h - e.docPoint.h) / e.canvas->width;
        grid.position_y -= static_cast<double>(last.v - e.docPoint.v) / e.canvas->height;
        e.canvas->dirty = true;
        e.canvas->Invalidate();
        last = e.docPoint;
    }
    void OnMouseUp(const DocEvent&) override { active = false; }
    void OnTrackCursor(const DocEvent& e) override {
        if ((e.canvas->*Grid).on) CCursor::set_cursor(kHandCursor);
    }
    void ResetTool() override {
        UmbrEditArea* area = UmbrEditArea::GetCurrent();
        if (!area) return;
        // Replaces all the settings of this grid with their defaults, not just its position.
        area->GetCanvas()->*Grid = Param();
        UpdateControls(true);
        area->Invalidate();
    }

private:
    DocPoint last;
};
using CGoldenTool = CGridTool<GoldenGridParam, &canvas::golden_grid, update_golden_grid_controls>;
using CProportionalGridTool = CGridTool<LayoutGridParam, &canvas::layout_grid, update_layout_grid_controls>;

// Drags the near edge of the floor or of the wall, or both by their corner. From anywhere else it drags the vanishing
// point, with the horizon on which it lies; that is in sight meanwhile.
class CPerspectiveGridTool : public CTool {
public:
    void OnMouseDown(const DocEvent& e) override {
        constexpr int16_t kClickButton = 297;
        if (!IsInPicture(shows_grid(true), kClickButton)) return;
        active = true;
        held = EdgesAt(e);
        // During a drag this flag also says what is held: true means the vanishing point, false an
        // edge or the corner. Start is taken from the point that belongs to it.
        grid.persp_show_horizon = !held.floor && !held.wall;
        start = grid.persp_show_horizon ? grid.persp_point1 : grid.persp_point2;
        press = e.docPoint;
        e.canvas->Invalidate();
    }
    void OnMouseMove(const DocEvent& e) override {
        if (!active) return;
        const auto moved = [](int from, int by) {
            // Reckoned from the press and not from the last move, so the limit loses nothing: from
            // 32000, a drag by 1000 stops at 32767, and going back to 500 gives 32500. Without the
            // clamp the cast to 16 bits would wrap round.
            return static_cast<int16_t>(std::clamp<int>(from + by, -INT16_MAX, INT16_MAX));
        };
        const Point to = {moved(start.v, e.docPoint.v - press.v), moved(start.h, e.docPoint.h - press.h)};
        if (grid.persp_show_horizon) grid.persp_point1 = to;
        // The floor's edge moves only up and down and the wall's only sideways; at the corner both
        // lines apply.
        if (held.floor) grid.persp_point2.v = to.v;
        if (held.wall) grid.persp_point2.h = to.h;
        e.canvas->Invalidate();
    }
    void OnMouseUp(const DocEvent&) override {
        // A release without a drag, as after a press that only showed the hint, changes nothing.
        if (!std::exchange(active, false)) return;
        grid.persp_show_horizon = false;
        PB_update_grid_controls();
    }
    void OnTrackCursor(const DocEvent& e) override {
        if (!shows_grid(true)) return;
        const Edges edges = EdgesAt(e);
        CCursor::set_cursor(edges.floor && edges.wall ? kScaleRightBottomCursor
                            : edges.floor             ? kScaleHeightCursor
                            : edges.wall              ? kScaleWidthCursor
                                                      : kHandCursor);
    }
    bool ChangePaletteState() override {
        init_perspective_grid_palette();
        return true;
    }

private:
    struct Edges {
        bool floor = false, wall = false;
    };
    // An edge that isn't shown can't be caught. The reach follows the zoom: with one_pixel() at
    // 32768, a distance of 2 is still near, as 2 * 65536 equals 4 * 32768, and 3 is not. The
    // product needs 64 bits, since distances from 32768 up would overflow 32.
    Edges EdgesAt(const DocEvent& e) const {
        constexpr int64_t kReach = 4;
        const auto near = [&](int32_t at, int16_t edge) {
            return std::abs(at - edge) * int64_t{kFixedOne} <= kReach * e.area->one_pixel();
        };
        return {grid.persp_show_horizontal && near(e.docPoint.v, grid.persp_point2.v),
                grid.persp_show_vertical && near(e.docPoint.h, grid.persp_point2.h)};
    }

    // The shared definition itself and no copy, so every move takes effect at once and the release
    // has nothing to store.
    grid_def& grid = global_grid_definition;
    Edges held;
    Point start;
    DocPoint press;
};

} // namespace
} // namespace Tessary::Umbrane::Tools

std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeNavigationTool(int16_t id) {
    using namespace Tessary::Umbrane::Tools;
    switch (id) {
    case ToolNumber::Crop:
        return std::make_unique<CCropTool>();
    case ToolNumber::GoldenGrid:
        return std::make_unique<CGoldenTool>();
    case ToolNumber::LayoutGrid:
        return std::make_unique<CProportionalGridTool>();
    case ToolNumber::PerspectiveGrid:
        return std::make_unique<CPerspectiveGridTool>();
    case ToolNumber::Dropper:
        return std::make_unique<CDropperTool>();
    case ToolNumber::Fill:
        return std::make_unique<CFillTool>();
    case ToolNumber::Magnifier:
        return std::make_unique<CMagnifierTool>();
    case ToolNumber::Hand:
        return std::make_unique<CHandTool>();
    case ToolNumber::RotatePage:
        return std::make_unique<CRotateTool>();
    default:
        // An id of some other tool gives an empty pointer, which the caller has to expect.
        return nullptr;
    }
}

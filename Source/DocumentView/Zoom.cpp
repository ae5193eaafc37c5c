/*
 * Sets how large and at what angle a document shows, and keeps the zoom menu, the angle control
 * and the scroll bars in step. Most zooms go through zoom_window, which stores the logarithm and
 * derives doc.zoom from it; the magnifier does the same in ZoomAround to hold a point below the
 * pointer. zoom_to_fit works out a zoom from the room there is and remembers that room, so that
 * KeepPagesFitted can later tell fitted pages from others. Turning goes through SetAngle, which
 * sets angle and matrix together; set_view_transform has to follow before points are converted
 * again.
 */
#include "Source/DocumentView/Zoom.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Look/Look.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/Display/TurningView.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/DocumentMenus.h"

#include <numbers>
#include <optional>

// Position in the zoom menu: 0 to 20 with 11 as 100 %, which is the index of convert_zoom plus 11.
// It is -1 when the zoom is none of the menu's.
int16_t zoom_index = 11;
// The angle of the current page in 16.16 radians, from 0 to a full turn. rot_angle_update_proc
// writes it for the control, and rotation_changeproc reads it back.
Fixed fRotationAngle = 0;

namespace {

constexpr double kFullTurn = 2 * std::numbers::pi;

// Paints straight away instead of waiting for an update event, so that the view keeps up inside
// the tracking loops.
void DrawAtOnce(UmbrEditArea& area) {
    const PortGuard port(GetWindowPort(area.GetWindow()));
    area.draw_gray_area();
    draw_picture(area, nullptr, nullptr);
}

// A direction given by a point, so its length does not matter; at 0, 0 it has none, which
// rotate_page_hit rules out before use.
struct Angle {
    double x = 0, y = 0;
    double Radians() const { return std::atan2(y, x); }
};

// From the middle of the view to a point of it, along the picture's own axes.
Angle FromCentre(const UmbrEditArea& area, Point local) {
    Fixed p[2];
    area.window_point_to_picture_fixed(local, p);
    const canvas& doc = *area.GetCanvas();
    return {static_cast<double>(p[0]) - doc.picture_centre[0], static_cast<double>(p[1]) - doc.picture_centre[1]};
}

// So near to its own size a page would only be blurred.
bool IsNearlyFullSize(double zoom) {
    constexpr double kNear = 0.005;
    return std::abs(zoom - 1) < kNear;
}

// What goes by small steps stops at 100 % where it passes it or comes that near.
Fixed StepTo(Fixed wanted, Fixed now) {
    // A product below zero means the step crosses 100 %: from 95 % to 105.6 % gives 100 %. The
    // near case applies only when moving closer, so a small step from 100 % to 100.3 % is kept and
    // the zoom cannot get stuck there. 64 bits keep the product from overflowing.
    const int64_t before = now - kFixedOne, after = wanted - kFixedOne;
    const bool comes_near = IsNearlyFullSize(wanted / 65536.0) && std::abs(after) < std::abs(before);
    return before * after < 0 || comes_near ? kFixedOne : wanted;
}

} // namespace

// Takes a zoom above zero only, which is why callers raise it to at least 1 first. 100 % gives 0
// and 10 % gives -65536.
Fixed LogZoom(Fixed zoom) { return RoundHalfAway(std::log10(zoom / 65536.0) * 65536.0); }

// Values up to 15 units above one half are taken as exactly one half: 32778 becomes 32768. Because
// the logarithm is rounded, a zoom passed through LogZoom and back may differ by a few units, so
// compare zooms with a tolerance or after the same round trip.
Fixed ZoomOfLog(Fixed logZoom) {
    constexpr Fixed kHalf = kFixedOne / 2, kNearHalf = 15;
    const Fixed zoom = RoundHalfAway(std::pow(10.0, logZoom / 65536.0) * 65536.0);
    return zoom > kHalf && zoom <= kHalf + kNearHalf ? kHalf : zoom;
}

std::string ZoomText(Fixed zoom) {
    constexpr double kWhole = 10;
    // Below 10 % the fraction is kept, as 4.25 and 4 would be different steps; from there on whole
    // numbers do, so 33.33 shows as 33.
    const double percent = zoom * 100.0 / kFixedOne;
    char text[32];
    float_percent_to_cstring_trimmed(static_cast<float>(percent < kWhole ? percent : std::round(percent)), text, true);
    return remove_blanks(text);
}

// The centre is in picture coordinates; null keeps the present one. The zoom is limited through
// its logarithm, so log_zoom and zoom always agree. The window is resized before the transform is
// set, and the scroll bars follow from both.
void zoom_window(Fixed zoom, UmbrEditArea* area, const DocPoint* centre) {
    if (!area) return;
    canvas& doc = *area->GetCanvas();
    if (centre) centre->convert2fixed(doc.picture_centre);
    doc.log_zoom = std::clamp(LogZoom(std::max<Fixed>(zoom, 1)), kSmallestLogZoom, kLargestLogZoom);
    doc.zoom = ZoomOfLog(doc.log_zoom);

    UmbrDocWindow& window = *area->GetDocWindow();
    window.resize_window();
    area->set_view_transform();
    window.UpdateScrollBarPositions();
    window.UpdateZoomControls();
    update_void_dispatcher(UpdateCategory::View, true);
    UmbrEditArea::invalidateBrushGhost();
    reset_standard_state(*area);
    update_zoom_menus();
    area->UpdateWindowTitle();
    redo_windows_menu();
}

// --- The steps of the commands and of the menu

Fixed UmbrEditArea::GetNewScaleFactor(bool zoomOut) const {
    static constexpr std::pair<int16_t, int16_t> kSteps[] = {
        {1, 100}, {3, 200}, {2, 100}, {3, 100}, {1, 25}, {1, 20}, {1, 16}, {1, 12}, {1, 8}, {1, 6}, {1, 4},  {1, 3},
        {1, 2},   {2, 3},   {1, 1},   {2, 1},   {3, 1},  {4, 1},  {5, 1},  {6, 1},  {7, 1}, {8, 1}, {12, 1}, {16, 1}};
    constexpr Fixed kSame = 8;
    const Fixed now = document->zoom;
    Fixed next = now;
    // The steps rise, so zooming in returns the first one above the present zoom, while zooming
    // out runs on and keeps the last one below it. From 50 % that is 66.7 % or 33.3 %. kSame keeps
    // a zoom that rounding has put just beside a step from counting as a step of its own.
    for (const auto& [over, under] : kSteps) {
        const Fixed step = FixRatio(over, under);
        if (zoomOut && step < now - kSame) next = step;
        if (!zoomOut && step > now + kSame) return std::min(step, kLargestZoom);
    }
    return std::clamp(next, kSmallestZoom, kLargestZoom);
}

Fixed convert_zoom(int16_t index) {
    constexpr int16_t kReduced[] = {2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 24};
    constexpr int16_t kEnlarged[] = {2, 3, 4, 5, 6, 8, 10, 12, 16};
    // -1 gives 1/2 and -11 gives 1/24, 1 gives 2 and 9 gives 16. Zero and anything out of range
    // give 100 %.
    if (index < 0 && index >= -11) return FixRatio(1, kReduced[-index - 1]);
    if (index > 0 && index <= 9) return kEnlarged[index - 1] * kFixedOne;
    return kFixedOne;
}

void update_zoom_menus() {
    constexpr int kFullSize = 11;
    constexpr Fixed kSame = 33; // 0.0005
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) {
        zoom_index = kFullSize;
        return;
    }
    for (int16_t i = -kFullSize; i <= 9; ++i) {
        // Looks for the menu entry within the tolerance, since doc.zoom comes from a rounded
        // logarithm and may miss the exact fraction by a little.
        if (std::abs(area->GetCanvas()->zoom - convert_zoom(i)) >= kSame) continue;
        zoom_index = static_cast<int16_t>(i + kFullSize);
        update_short_dispatcher(UpdateCategory::ZoomMenu, zoom_index, true);
        return;
    }
    // None of the menu's: then each of them can be chosen.
    zoom_index = -1;
    update_text_dispatcher(UpdateCategory::ZoomMenu, PStr(ZoomText(area->GetCanvas()->zoom)), true);
    update_short_dispatcher(UpdateCategory::ZoomMenu, zoom_index, true);
}

void zoom_respond_proc() {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const Fixed zoom = convert_zoom(static_cast<int16_t>(zoom_index - 11));
    if (area && zoom != area->GetCanvas()->zoom) zoom_window(zoom, area, nullptr);
}

// --- The picture in its window

void center_window(UmbrEditArea& area) {
    canvas& doc = *area.GetCanvas();
    // Half the size in 16.16: a width of 300 gives 150.0.
    doc.picture_centre[0] = doc.width * (kFixedOne / 2);
    doc.picture_centre[1] = doc.height * (kFixedOne / 2);
    area.GetDocWindow()->resize_window();
    area.set_view_transform();
    area.GetDocWindow()->UpdateScrollBarPositions();
    area.Invalidate();
}

static Rect room_for_page(const UmbrEditArea& area) {
    Rect content;
    // A full screen window also lies beneath the palettes, so there only the space between them
    // counts.
    if (area.isFullScreenMode())
        GetMaxEditWindowRect(content);
    else
        GetWindowBounds(area.GetWindow(), kWindowContentRgn, &content);
    return content;
}

static Fixed fitting_zoom(const UmbrEditArea& area, const Rect& content, bool allowMagnify) {
    const canvas& doc = *area.GetCanvas();
    int16_t height = 0, width = 0;
    compute_picture_needed_size(area, height, width);
    // The rulers lie over the view, whose middle the picture takes: so there must be as much room on the other side.
    const int rulers = doc.rulers && doc.rulers->shown ? 2 * kRulerWidth : 0;
    // The tighter direction decides. If 1000 by 800 is left for a turned picture that needs 2000
    // by 1000, the ratios are 0.5 and 0.8 and the zoom is 0.5. A result within half a percent of
    // full size becomes exactly 100 %.
    float fit = std::min(static_cast<float>(RectWidthOf(content) - window_scroll_bar_width - rulers) / width,
                         static_cast<float>(RectHeightOf(content) - window_scroll_bar_height - rulers) / height);
    if (!allowMagnify) fit = std::min(fit, 1.0f);
    return IsNearlyFullSize(fit) ? kFixedOne : RoundHalfAway(fit * 65536);
}

namespace {

// Still, as by zoom_to_fit, not above 100 %. Its window may have another size by now.
bool IsPageFitted(const UmbrEditArea* area) {
    const canvas& doc = *area->GetCanvas();
    // Measured with the room remembered by zoom_to_fit and not with the window as it is now. The
    // fitting zoom takes the same way through the logarithm as in zoom_window, otherwise the exact
    // comparison with doc.zoom below could fail through rounding alone.
    const Fixed fit = ZoomOfLog(LogZoom(std::max<Fixed>(fitting_zoom(*area, area->fitted_in, false), 1)));
    const auto in_middle = [&](Fixed centre, int side) {
        constexpr double kNear = 2; // pixels of the screen
        return std::abs(centre / 65536.0 - side / 2.0) * doc.zoom / 65536.0 < kNear;
    };
    return !area->isFullScreenMode() && doc.zoom == fit && in_middle(doc.picture_centre[0], doc.width) &&
           in_middle(doc.picture_centre[1], doc.height);
}

} // namespace

void zoom_to_fit(bool allowMagnify, UmbrEditArea* area) {
    if (!area) area = UmbrEditArea::GetCurrent();
    if (!area) return;
    // fitted_in is what IsPageFitted compares with later, so it is set together with each fitting.
    // center_window comes after, because zoom_window without a centre leaves the page where it was
    // scrolled to.
    area->fitted_in = room_for_page(*area);
    zoom_window(fitting_zoom(*area, area->fitted_in, allowMagnify), area, nullptr);
    center_window(*area);
}

// Collects the fitted pages when made and fits them again when it goes, so it has to stand before
// the change of windows in the same scope. It holds plain pointers: no window may close while it
// lives.
KeepPagesFitted::KeepPagesFitted() { std::ranges::copy_if(windows_on_menu, std::back_inserter(fitted), IsPageFitted); }

KeepPagesFitted::~KeepPagesFitted() {
    for (UmbrEditArea* area : fitted)
        zoom_to_fit(false, area);
}

// Sets the size that the window's zoom box goes to: the picture at its present zoom with pad and
// scroll bars, but no more than the free space. As it depends on the zoom, zoom_window renews it
// each time.
void reset_standard_state(UmbrEditArea& area) {
    const canvas& doc = *area.GetCanvas();
    Rect r;
    GetMaxEditWindowRect(r);
    r = {static_cast<int16_t>(r.top + window_top_structure_height + 4), static_cast<int16_t>(r.left + 2),
         static_cast<int16_t>(r.bottom - 2), static_cast<int16_t>(r.right - 2)};
    const Rect pad = area.GetPad();
    const int besideH = Look::kScrollBarWidth + pad.left + pad.right,
              besideV = Look::kScrollBarWidth + pad.top + pad.bottom;
    // Rounds to the nearest pixel in 64 bits. 20000 pixels at 200 % are 20000 * 131072, which is
    // beyond 32 bits.
    const auto shown = [&](int pixels) { return static_cast<int>((int64_t{pixels} * doc.zoom + kFixedOne / 2) >> 16); };
    r.right = static_cast<int16_t>(std::min<int>(r.right, r.left + shown(doc.width) + besideH));
    r.bottom = static_cast<int16_t>(std::min<int>(r.bottom, r.top + shown(doc.height) + besideV));
    SetWindowStandardState(area.GetWindow(), &r);
}

// --- The wheel

void HandleMouseWheel(Point, uint32_t modifiers, int32_t delta, uint16_t axis) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // While a tool is at work, the view must not move beneath its stroke.
    if (!area || Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->IsActive()) return;
    canvas& doc = *area->GetCanvas();
    const uint32_t keys = modifiers & kToolModifiers;
    if (keys == shiftKey) return;
    if (keys == cmdKey) {
        const bool sideways = axis == kEventMouseWheelAxisX;
        constexpr int32_t kNotch = 32;
        area->move_window(sideways ? -delta * kNotch : 0, sideways ? 0 : -delta * kNotch);
        area->GetDocWindow()->UpdateScrollBarPositions();
        if (area->vuvudAzo) update_canvas(*area);
        if (doc.rulers && doc.rulers->shown) draw_rulers(*area);
        return;
    }
    // One degree for each unit of the wheel. The sum is not wrapped here; rot_angle_update_proc
    // does that for the value on show.
    if (keys == (cmdKey | optionKey)) {
        rotate_page(*area, doc.angle / 65536.0 + delta * std::numbers::pi / 180);
        return;
    }
    Fixed zoom = doc.zoom;
    // Each unit of the wheel makes the zoom 10/9 as large, or 9/10 of it, up to the limits. Only
    // the end result goes through StepTo, so several units in one event stop at 100 % if they
    // cross it.
    for (int i = 0; i < delta && zoom < kLargestZoom; ++i)
        zoom = std::min(zoom * 10 / 9, kLargestZoom);
    for (int i = 0; i > delta && zoom > kSmallestZoom; --i)
        zoom = std::max(zoom * 9 / 10, kSmallestZoom);
    zoom_window(StepTo(zoom, doc.zoom), area, nullptr);
}

// --- The magnifier

namespace {

// Drawn once it shows, drawn again it is gone.
void XorMagnified(const UmbrEditArea& area, const Rect& r) {
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    FrameRect(&r);
}

// One step nearer or farther, at most twice or half the size. What lay below the pointer goes with it.
void ZoomAround(UmbrEditArea& area, Point before, Point local, bool zoomIn) {
    canvas& doc = *area.GetCanvas();
    const Fixed most = area.vuvudAzo ? 8 * kFixedOne : kLargestZoom;
    const Fixed least = area.vuvudAzo ? kFixedOne / 4 : kSmallestZoom;
    const Fixed step = prefs.zoom_step - kFixedOne;
    Fixed below[2], now[2];
    area.window_point_to_picture_fixed(before, below);
    // The step is a fixed amount, so it is limited for small zooms. With a step of 0.5 and a zoom
    // of 0.4, nearer adds 0.4 and gives 0.8, while farther takes off 0.2 and gives 0.2.
    const Fixed change = zoomIn ? std::min(step, doc.zoom) : -std::min(step, doc.zoom / 2);
    const Fixed zoom = std::clamp(StepTo(doc.zoom + change, doc.zoom), least, most);
    if (zoom == doc.zoom && EqualPt(before, local)) return;
    doc.log_zoom = std::clamp(LogZoom(zoom), kSmallestLogZoom, kLargestLogZoom);
    doc.zoom = ZoomOfLog(doc.log_zoom);
    // The new zoom is put in with the old centre only to find out which picture point now lies at
    // local. The centre is then shifted by its distance from the point that lay at before, which
    // brings that point below the pointer, and set_view_transform makes it final.
    doc.transforms.Init(doc.picture_centre, doc.window_centre, doc.zoom, doc.matrix);
    area.window_point_to_picture_fixed(local, now);
    for (int i = 0; i < 2; ++i)
        doc.picture_centre[i] += below[i] - now[i];
    area.set_view_transform();
    area.GetDocWindow()->UpdateScrollBarPositions();
    area.GetDocWindow()->UpdateZoomControls();
    DrawAtOnce(area);
    area.UpdateWindowTitle();
    update_void_dispatcher(UpdateCategory::View, true);
    UmbrEditArea::invalidateBrushGhost();
}

void ZoomToRect(UmbrEditArea& area, const Rect& local) {
    constexpr int kSmallestDrag = 15;
    const double width = std::max(1, RectWidthOf(local)), height = std::max(1, RectHeightOf(local));
    // Only a drag that is short both ways is dropped; 200 by 5 still counts. The sides are at
    // least 1, so the division below is never by zero.
    if (width < kSmallestDrag && height < kSmallestDrag) return;
    Point a, b;
    area.window_point_to_picture_point({local.top, local.left}, &a);
    area.window_point_to_picture_point({local.bottom, local.right}, &b);
    Rect view = area.GetCanvas()->view_rect;
    if (area.isFullScreenMode()) GetMaxEditWindowRect(view); // beside the palettes
    // The smaller ratio keeps the whole rectangle in view: 200 by 100 in a view of 800 by 600
    // gives 4 and not 6. The limit is applied in double, before rounding, so that a tiny rectangle
    // cannot overflow the zoom.
    const double nearer = std::min(RectWidthOf(view) / width, RectHeightOf(view) / height);
    const DocPoint centre{(a.h + b.h) / 2, (a.v + b.v) / 2};
    zoom_window(RoundHalfAway(std::min(nearer * area.GetCanvas()->zoom, double{kLargestZoom})), &area, &centre);
}

} // namespace

// A press becomes one of three things. Moving more than kDragSlop within the first 20 ticks starts
// a frame to zoom to; holding longer zooms on step by step, after which no frame can begin;
// letting go before either zooms one step about the point.
void mag_tool_hit(const DocEvent& e, bool zoomIn) {
    constexpr int kDragSlop = 3;
    constexpr uint32_t kHeld = 20; // ticks until a press zooms on by itself
    constexpr double kStep = 1 / 30.0;
    UmbrEditArea& area = *e.area;
    const CGrafPtr port = GetWindowPort(e.window);
    const Point start = e.localPoint;
    const uint32_t began = TickCount();
    bool dragging = false, zoomed = false;
    double zooms_again = 0; // however often the mouse tells of the hand
    Rect framed;
    Point last = start;
    for (;;) {
        Point now = start;
        MouseTrackingResult result = 0;
        // The wait ends after kStep even if the mouse rests, so that holding still is noticed. The
        // window may close meanwhile, and area would be gone with it; hence the check here and
        // again after the loop, before area is used.
        if (TrackMouseLocationWithOptions(port, 0, kStep, &now, nullptr, &result) != noErr ||
            result == kMouseTrackingMouseUp || !IsValidWindowPtr(e.window))
            break;
        if (dragging) {
            XorMagnified(area, framed);
            Pt2Rect(start, {static_cast<int16_t>(now.v + 1), static_cast<int16_t>(now.h + 1)}, &framed);
            XorMagnified(area, framed);
        } else if (TickCount() - began >= kHeld) {
            // Moving the mouse ends the wait early, so without this limit the zoom would run
            // faster the more the hand moves.
            if (GetCurrentEventTime() < zooms_again) continue;
            zooms_again = GetCurrentEventTime() + kStep;
            ZoomAround(area, std::exchange(last, now), now, zoomIn);
            zoomed = true;
        } else if (!AreOnePlace(now, start, kDragSlop)) {
            Tessary::Umbrane::CCursor::set_cursor(kPlainCursor);
            dragging = true;
            Pt2Rect(start, now, &framed);
            XorMagnified(area, framed);
        }
    }
    if (!IsValidWindowPtr(e.window)) return;
    if (dragging) {
        XorMagnified(area, framed);
        ZoomToRect(area, framed);
    } else if (!zoomed) {
        ZoomAround(area, start, start, zoomIn);
    }
    // ZoomAround leaves the menu alone while it repeats, so it is brought up to date once at the
    // end.
    update_zoom_menus();
}

// --- Turning the page

namespace {

// Angle and matrix are set only together. The angle is kept as given, and may be negative or above
// a full turn.
void SetAngle(canvas& doc, double radians) {
    doc.angle = RoundHalfAway(radians * 65536);
    const Fixed cosine = RoundHalfAway(std::cos(radians) * 65536), sine = RoundHalfAway(std::sin(radians) * 65536);
    std::ranges::copy(std::initializer_list<Fixed>{cosine, sine, -sine, cosine}, doc.matrix);
    UmbrEditArea::invalidateBrushGhost();
}

double Wrapped(double radians) {
    // fmod keeps the sign, so -0.1 would stay -0.1; adding a full turn makes it about 6.18.
    const double rest = std::fmod(radians, kFullTurn);
    return rest < 0 ? rest + kFullTurn : rest;
}

// Near upright is upright; with shift held the page turns by quarters.
double Snapped(double radians, bool quarters) {
    constexpr double kUpright = 0.03 * std::numbers::pi, kQuarter = std::numbers::pi / 2;
    // Expects an angle from 0 to a full turn. Within 5.4 degrees of upright it gives 0. By
    // quarters, 100 degrees becomes 90, and 320 rounds to the fourth quarter, which the remainder
    // turns back into 0.
    if (radians < kUpright || radians > kFullTurn - kUpright) return 0;
    return quarters ? std::fmod(std::floor(radians / kQuarter + 0.5), 4) * kQuarter : radians;
}

void TurnView(UmbrEditArea& area, double radians) {
    SetAngle(*area.GetCanvas(), radians);
    area.set_view_transform();
    rot_angle_update_proc(true);
}

// While its value is dragged. The last value comes as a command, by rotate_canvas.
std::optional<TurningView> turned_by_control;

} // namespace

void rotate_page(UmbrEditArea& area, double radians) {
    SetAngle(*area.GetCanvas(), radians);
    area.set_view_transform();
    area.GetDocWindow()->UpdateScrollBarPositions();
    rot_angle_update_proc(true);
    DrawAtOnce(area);
}

void rotate_canvas(double radians) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Comes before the check for a view, so that the turning ends even if no document is open any
    // more.
    turned_by_control.reset();
    if (!area) return;
    TurnView(*area, radians);
    area->Invalidate();
}

void rotate_page_hit(const DocEvent& e) {
    constexpr int kClickSlop = 2;
    constexpr uint32_t kClick = 30;
    Tessary::Umbrane::CCursor::set_cursor(kFingerCursor);
    UmbrEditArea& area = *e.area;
    const Point start = e.localPoint;
    const Angle grasped = FromCentre(area, start);
    // At the very centre there is no direction to turn from.
    if (grasped.x == 0 && grasped.y == 0) return;
    const uint32_t began = TickCount();
    Point now = start;
    std::optional<TurningView> turning;
    for (;;) {
        MouseTrackingResult result = 0;
        uint32_t modifiers = 0;
        if (TrackMouseLocationWithOptions(GetWindowPort(e.window), 0, kEventDurationForever, &now, &modifiers,
                                          &result) != noErr ||
            result == kMouseTrackingMouseUp)
            break;
        // The picture's axes turn with the view, so what is measured here is only what is left to turn.
        const double rest = FromCentre(area, now).Radians() - grasped.Radians();
        // The rest is taken from the angle the page really has. What snapping holds back is
        // therefore not lost: the pointer can move 4 degrees with the page still upright, and past
        // 5.4 degrees the page jumps to where the hand is.
        const double angle = Snapped(Wrapped(area.GetCanvas()->angle / 65536.0 - rest), modifiers & shiftKey);
        if (rest == 0 || RoundHalfAway(angle * 65536) == area.GetCanvas()->angle) continue;
        // Made only at the first real change of angle, so a plain click does not start a turning.
        if (!turning) turning.emplace(*area.GetCanvas());
        rotate_page(area, angle);
    }
    if (turning) {
        turning.reset();
        area.Invalidate();
    }
    // A short press, under 30 ticks or half a second and almost without movement, sets the page
    // upright again.
    const bool clicked = AreOnePlace(now, start, kClickSlop) && TickCount() - began < kClick;
    if (clicked && area.GetCanvas()->angle != 0) rotate_page(area, 0);
}

void rot_angle_update_proc(bool redraw) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    fRotationAngle = area ? RoundHalfAway(Wrapped(area->GetCanvas()->angle / 65536.0) * 65536) : 0;
    update_fixed_dispatcher(UpdateCategory::PageRotation, fRotationAngle, redraw);
}

void rotation_changeproc() {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    // The button is down while the control is dragged, so the turning view starts with the first
    // change and lasts until rotate_canvas ends it. A change without the button goes without one.
    if (!turned_by_control && Button()) turned_by_control.emplace(*area->GetCanvas());
    TurnView(*area, fRotationAngle / 65536.0);
}

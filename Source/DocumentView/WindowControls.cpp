/*
 * Makes the controls at the edges of a document's window: the corner, the scroll bars and the bar
 * with the zoom and the picture's size. Each is a view that owns a place in the window and a
 * system control that is kept at that place. The scroll bars pass their movement to the edit area,
 * and the zoom bar passes its slider or a typed number to zoom_window. A number being typed lives
 * in a field that opens by a click and closes through CommitEditWindowScale, which decides whether
 * it counts.
 */
#include "Source/DocumentView/WindowControls.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/Keys.h"
#include "Platform/Look/Look.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"

// --- Controls as views

UmbrDocWindow& UmbrDocControl::GetDocWindow() { return dynamic_cast<UmbrDocWindow&>(*GetUmbrWindow()); }

// In a very small window the edges can cross. Then the control gets an empty rectangle at its top
// left: with left 100 and right 90 it runs from 100 to 100.
Rect UmbrDocControl::ControlRect() const {
    const Rect r = RectConverter::GetRect(bounds);
    return r.right > r.left && r.bottom > r.top ? r : Rect{r.top, r.left, r.top, r.left};
}

void UmbrDocControl::Invalidate() {
    const Rect r = ControlRect();
    // There is no control before Create, nor when making it failed, so each use asks first.
    if (control) InvalWindowRect(GetControlOwner(control), &r);
}

void UmbrDocControl::Show(bool show) {
    if (control) show ? ShowControl(control) : HideControl(control);
    UmbrView::Show(show);
}

void UmbrDocControl::BoundsChanged() {
    const Rect r = ControlRect();
    if (control) SetControlBounds(control, &r);
}

void UmbrDocCorner::Create() {
    const Rect r = ControlRect();
    CreateUserPaneControl(GetUmbrWindow()->GetWindowRef(), &r, 0, &control);
    // It captures nothing, as the system takes a plain function pointer; the place is read from
    // the pane at each drawing and so follows its bounds.
    const ControlUserPaneDrawUPP draw = [](ControlRef pane, ControlPartCode) {
        Rect area;
        Look::scrollBar(*GetControlBounds(pane, &area), {}, {}, 0);
    };
    SetControlData(control, kControlEntireControl, kControlUserPaneDrawProcTag, sizeof draw, &draw);
}

// --- Scroll bars

void UmbrDocScrollBar::Create() {
    const Rect r = ControlRect();
    // The value 50 and the range 0 to 100 are a mere beginning until UpdateBarPosition sets those
    // of the document.
    CreateScrollBarControl(GetUmbrWindow()->GetWindowRef(), &r, 50, 0, 100, 100, true, Scroll, &control);
    // Scroll is a static function and finds its bar by this reference.
    if (control) SetControlReference(control, this);
}

// Brings the bar in line with the viewport, in units of scroll_divisor. For a raster 3000 wide of
// which 1000 are shown from 500 on, a divisor of 2 gives a maximum of 1000, a view size of 500 and
// a value of 250. When all of it fits, the maximum is 0.
void UmbrDocScrollBar::UpdateBarPosition() {
    const canvas& doc = *GetDocWindow().GetEditArea()->GetCanvas();
    const long_rect& shown = doc.viewport;
    const int32_t start = vertical ? shown.top : shown.left;
    const int32_t visible = vertical ? shown.bottom - shown.top : shown.right - shown.left;
    const int32_t total = vertical ? doc.raster_rect.bottom : doc.raster_rect.right;
    const int32_t most = std::max(0, total - visible) / doc.scroll_divisor;
    // Maximum before value, since the control keeps its value within its range.
    if (GetControl32BitMaximum(control) != most) SetControl32BitMaximum(control, most);
    SetControlViewSize(control, visible / doc.scroll_divisor);
    if (GetControl32BitValue(control) != start / doc.scroll_divisor)
        SetControl32BitValue(control, start / doc.scroll_divisor);
    // Read back from the control, which may have limited it; Scroll reckons its steps from here.
    last_value = GetControl32BitValue(control);
}

void UmbrDocScrollBar::Scroll(ControlRef control, ControlPartCode part) {
    constexpr int32_t kLine = 8, kSmallView = 32, kSmallPage = 16;
    auto& bar = *static_cast<UmbrDocScrollBar*>(GetControlReference(control));
    UmbrEditArea& area = *bar.GetDocWindow().GetEditArea();
    const Rect& view = area.GetCanvas()->view_rect;
    const int32_t extent = bar.vertical ? RectHeightOf(view) : RectWidthOf(view);
    // Half of what is visible, so a page of 600 moves by 300 and half the old view stays in sight.
    // Views under 32 take a fixed 16.
    const int32_t page = extent < kSmallView ? kSmallPage : extent / 2;
    int32_t value = bar.last_value;
    switch (part) {
    case kControlUpButtonPart:
        value -= kLine;
        break;
    case kControlDownButtonPart:
        value += kLine;
        break;
    case kControlPageUpPart:
        value -= page;
        break;
    case kControlPageDownPart:
        value += page;
        break;
    case kControlIndicatorPart:
        // With live tracking the control has already moved its thumb, so the new value comes from
        // it; for arrows and pages it is worked out from last_value.
        value = GetControl32BitValue(control);
        break;
    default:
        return;
    }
    value = std::clamp(value, GetControl32BitMinimum(control), GetControl32BitMaximum(control));
    // At either end of the range nothing is left to move, and the area isn't troubled.
    if (value == bar.last_value) return;
    SetControl32BitValue(control, value);
    // The picture goes against the bar: from 100 down to 108 gives -8. Control and last_value are
    // both set before the viewport moves.
    const int32_t way = bar.last_value - value;
    bar.last_value = value;
    area.MoveViewport(bar.vertical ? 0 : way, bar.vertical ? way : 0);
}

// --- Zoom and size

namespace {

constexpr int kGap = 8;
constexpr int kNumberWidth = 44;
constexpr int kTrackWidth = 120;

// The place runs evenly with the logarithm of the zoom: halfway between smallest and largest gives
// 60 on a track of 120. TrackSlider reckons the reverse, so both have to change together.
int ThumbPlace(const canvas& doc, const Rect& track) {
    const int64_t way = doc.log_zoom - kSmallestLogZoom;
    return static_cast<int>(way * RectWidthOf(track) / (kLargestLogZoom - kSmallestLogZoom));
}

// As the slider and a typed number change it.
void ZoomTo(Fixed logZoom, UmbrEditArea& area) {
    zoom_window(ZoomOfLog(logZoom), &area, nullptr);
    // The slider's loop doesn't return to the main one between two places, so pending updates are
    // handled here.
    MainDispatcher::HandleOldUpdateEvents();
}

} // namespace

UmbrDocScaleSlider::~UmbrDocScaleSlider() {
    // The timer holds a bare pointer to this view and would call it after its end.
    if (caret) RemoveEventLoopTimer(caret);
}

void UmbrDocScaleSlider::Create() {
    control = MakeViewControl(
        GetUmbrWindow()->GetWindowRef(), ControlRect(),
        [](EventHandlerCallRef, EventRef event, void* view) {
            return static_cast<UmbrDocScaleSlider*>(view)->HandleControlEvent(event);
        },
        this);
}

void UmbrDocScaleSlider::BoundsChanged() {
    // The open field was laid out for the old bounds, so it closes first, and what was typed is
    // dropped.
    CommitEditWindowScale(false);
    UmbrDocControl::BoundsChanged();
}

UmbrDocScaleSlider::Parts UmbrDocScaleSlider::GetParts() const {
    const Rect all = RectConverter::GetRect(bounds);
    const auto part = [&](int left, int width) {
        Rect r;
        SetRect(&r, all.left + left, all.top + 1, all.left + left + width, all.bottom);
        return r;
    };
    // The number runs from 8 to 52, the track from 60 to 180, and the size begins at 192 and takes
    // the rest of kWidth.
    constexpr int kTrack = kGap + kNumberWidth + kGap, kSize = kTrack + kTrackWidth + kGap + kGap / 2;
    return {part(kGap, kNumberWidth), part(kTrack, kTrackWidth), part(kSize, kWidth - kSize)};
}

// The parts begin one pixel below the bar's top, and the 1 takes that back. The text of the size
// takes no clicks, so the used part ends where it begins.
bool UmbrDocScaleSlider::IsUsedAt(Point local) const {
    const Parts parts = GetParts();
    return local.v >= parts.track.top - 1 && local.h < parts.size.left;
}

// Three kinds of event come here: drawing needs no pointer and is done first, a click is handled
// next, and what is left sets the cursor.
OSStatus UmbrDocScaleSlider::HandleControlEvent(EventRef event) {
    if (GetEventKind(event) == kEventControlDraw) {
        Draw();
        return noErr;
    }
    Point where;
    uint32_t modifiers = 0;
    if (const OSStatus err = DocEvent::GetMouseFromEvent(event, where, modifiers)) return err;
    if (GetEventKind(event) == kEventControlClick) {
        // GetParts gives places in the window, so the click has to be converted before it is
        // compared with them.
        GetUmbrWindow()->GlobalToLocal(where);
        dispose_global_tool_tip();
        EventRecord click;
        click.where = where;
        click.when = EventTimeToTicks(GetEventTime(event));
        click.modifiers = static_cast<EventModifiers>(modifiers);
        Click(click);
        return noErr;
    }
    const Rect number = GetParts().number;
    Tessary::Umbrane::CCursor::set_cursor(field.IsActive() && PtInRect(where, &number) ? kTextCursor : kArrowCursor);
    return noErr;
}

void UmbrDocScaleSlider::Draw() {
    const PortGuard port(GetWindowPort(GetUmbrWindow()->GetWindowRef()));
    const PenGuard pen;
    const canvas& doc = *GetDocWindow().GetEditArea()->GetCanvas();
    const Look::Palette& colours = Look::colours();
    const Parts parts = GetParts();
    const Rect all = ControlRect();
    Look::scrollBar(all, {}, {}, 0); // one ground for the whole bar

    // An open field keeps what is being typed; a closed one takes the document's zoom at each
    // drawing and needs no other notice of a change.
    if (!field.IsActive()) field.SetText(ZoomText(doc.zoom));
    field.Draw(parts.number, true, true);
    Look::slider(parts.track, ThumbPlace(doc, parts.track), {}, false);
    const std::string size = std::to_string(doc.width) + " × " + std::to_string(doc.height) + " pixels";
    // A narrow window has its corner here.
    Rect window;
    const int corner = GetWindowPortBounds(GetUmbrWindow()->GetWindowRef(), &window)->right - Look::kScrollBarWidth;
    // The size is shown whole or not at all, so that it doesn't run into the corner.
    if (parts.size.left + MeasureText(Look::panelFont(), size) <= corner)
        Look::text(parts.size, size, Look::panelFont(), colours.quiet);
}

void UmbrDocScaleSlider::Click(const EventRecord& event) {
    const Parts parts = GetParts();
    if (PtInRect(event.where, &parts.number)) {
        // Another control that has the keyboard gives it up before the field takes it.
        deactivate_obj_with_focus();
        const PortGuard port(GetWindowPort(GetUmbrWindow()->GetWindowRef()));
        field.IsActive() ? field.Click(event) : OpenField(event);
        return;
    }
    // A press anywhere else in the bar drops what was typed, as the slider is about to set a zoom
    // of its own.
    CommitEditWindowScale(false);
    Rect reach = parts.track;
    // Reaches 4 pixels past both ends, so the thumb can be caught there too; follow limits the
    // place to the track.
    InsetRect(&reach, -4, 0);
    if (PtInRect(event.where, &reach)) TrackSlider(event.where);
}

// Sets the zoom at the press and then at each further place while the button is down. The place of
// the release is left out, so the zoom stays at the last one followed.
void UmbrDocScaleSlider::TrackSlider(Point local) {
    const WindowRef window = GetUmbrWindow()->GetWindowRef();
    const Rect track = GetParts().track;
    const auto follow = [&](Point p) {
        // A step is 1024 in Fixed, a 64th of a doubling if the logarithm is that of base 2, and
        // half a step is added to round: a way of 1500 becomes (1500 + 512) / 1024 = 1 step, or
        // 1024.
        constexpr Fixed kStep = kFixedOne / 64;
        const int place = std::clamp(p.h - track.left, 0, RectWidthOf(track));
        const int64_t way = int64_t{place} * (kLargestLogZoom - kSmallestLogZoom) / RectWidthOf(track);
        // The far end lies between two steps.
        const auto stepped = place == RectWidthOf(track)
                                 ? kLargestLogZoom
                                 : static_cast<Fixed>(kSmallestLogZoom + (way + kStep / 2) / kStep * kStep);
        UmbrEditArea& area = *GetDocWindow().GetEditArea();
        const Fixed now = area.GetCanvas()->log_zoom;
        // A move that would jump over 0 lands on it. The next one starts from 0, which is neither
        // above nor below, and so goes on freely.
        const bool crosses = (now > 0 && stepped < 0) || (now < 0 && stepped > 0); // 100 %, where it stops
        if (stepped != now) ZoomTo(crosses ? 0 : stepped, area);
    };
    follow(local);
    MouseTrackingResult result = 0;
    // The window can close while the loop waits, so it is checked before the view is used again.
    while (result != kMouseTrackingMouseUp && IsValidWindowPtr(window)) {
        if (TrackMouseLocation(GetWindowPort(window), &local, &result) != noErr) return;
        if (result != kMouseTrackingMouseUp) follow(local);
    }
}

// --- Typing a zoom

void UmbrDocScaleSlider::OpenField(const EventRecord& click) {
    constexpr double kBlink = 0.1;
    field.Activate(GetUmbrWindow()->GetWindowRef(), GetParts().number, true);
    if (!field.IsActive()) return;
    // Kept to tell an untouched number from a typed one when the field closes.
    opened_as = field.Text();
    field.OpenedBy(click);
    // Calls Idle ten times a second for the caret. CommitEditWindowScale or the destructor has to
    // remove it.
    InstallEventLoopTimer(
        GetMainEventLoop(), kBlink, kBlink,
        [](EventLoopTimerRef, void* view) { static_cast<UmbrDocScaleSlider*>(view)->field.Idle(); }, this, &caret);
    Invalidate();
}

// True when the key was used up here. Enter, return and tab apply the number, escape drops it, and
// function keys are left to others even while the field is open.
bool UmbrDocScaleSlider::ProcessScaleEdit(const KeyEvent& key) {
    const int character = static_cast<int>(key.message & charCodeMask);
    if (!field.IsActive() || character == kFunctionKeyCharacter) return false;
    if (character == kEnterCharacter || character == kReturnCharacter || character == kTabCharacter ||
        character == kEscapeCharacter) {
        CommitEditWindowScale(character != kEscapeCharacter);
        return true;
    }
    const PortGuard port(GetWindowPort(GetUmbrWindow()->GetWindowRef()));
    EventRecord event;
    event.what = key.repeat ? autoKey : keyDown;
    event.message = key.message;
    event.modifiers = static_cast<EventModifiers>(key.modifiers);
    field.Key(event);
    // Typing the very number that stood there is thus a choice too and is applied.
    opened_as.clear(); // what stands there now is typed
    Invalidate();
    return true;
}

// Closes the field and, if asked, zooms to its number. It does nothing when the field is closed,
// so it can be called at any time. The field is inactive before the zoom changes, so a call that
// comes back here meanwhile returns at once.
void UmbrDocScaleSlider::CommitEditWindowScale(bool apply) {
    if (!field.IsActive()) return;
    // The timer is cleared as it is removed, or the destructor would remove it a second time.
    RemoveEventLoopTimer(std::exchange(caret, nullptr));
    field.Deactivate();
    Invalidate();
    std::string number = field.Text();
    // The text is rounded, so applying it unasked could shift the exact zoom a little.
    if (number == opened_as) return; // rounded or changed by the wheel since, and not typed
    std::ranges::replace(number, ',', '.');
    const double percent = std::strtod(number.c_str(), nullptr);
    // Text without a number reads as 0 and is dropped, and the negated test drops what is no
    // number at all as well.
    if (!apply || !(percent > 0)) return;
    // 250 becomes 2.5, or 163840 in Fixed. Numbers beyond the limits aren't refused but brought to
    // them: 2000 zooms to 1600 %, and 0.5 to 1 %.
    ZoomTo(LogZoom(RoundHalfAway(std::clamp(percent, 1.0, 1600.0) / 100 * kFixedOne)), *GetDocWindow().GetEditArea());
}

void commit_edit_window_scale() {
    const UmbrDocWindow* window = UmbrDocWindow::GetCurrent();
    // There may be no document in front, or a window without this bar; then there is nothing to
    // apply.
    if (window && window->GetDocScaleSlider()) window->GetDocScaleSlider()->CommitEditWindowScale(true);
}

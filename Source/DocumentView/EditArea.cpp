/*
 * Computes which part of a picture shows where in its window, and scrolls, invalidates and titles
 * that window. The state of the view lies in the document, so area and document point at each
 * other and both links must change together. After a change of centre, zoom or angle one of the
 * set_view_transform functions has to run: it rebuilds the conversions, from them the raster
 * space, then the viewport within it and last the picture's rectangle in the window. Scrolling
 * shifts the centre and takes the same path, but moves the pixels already on the screen where it
 * can.
 */
#include "Source/DocumentView/EditArea.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Look/Look.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Rulers.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Controls.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/VuvudAzo/BLWindow.h"

#include <map>

namespace {

// Not owned. The destructor resets it, so it doesn't outlive the area it points to.
UmbrEditArea* current = nullptr;

// Built on first use, so it doesn't depend on the order in which static objects are initialised.
// The constructor enters an area and the destructor takes it out.
std::map<WindowRef, UmbrEditArea*>& Areas() {
    static std::map<WindowRef, UmbrEditArea*> areas;
    return areas;
}

// Rect has 16-bit sides, and at a high zoom the picture's edges may lie far beyond them. A side at
// 50000 becomes 32767 instead of wrapping round to a negative number.
int16_t Clamped(int64_t value) { return static_cast<int16_t>(std::clamp<int64_t>(value, -32767, 32767)); }

} // namespace

// --- Which one

UmbrEditArea* UmbrEditArea::GetCurrent() { return current; }
void UmbrEditArea::SetCurrent(UmbrEditArea* area) { current = area; }

// Looks up with find, since operator[] would enter a null area for each window that is asked
// about.
UmbrEditArea* UmbrEditArea::GetFromWindow(WindowRef window) {
    const auto found = Areas().find(window);
    return found == Areas().end() ? nullptr : found->second;
}

// Of windows that cover each other the front one counts.
UmbrEditArea* UmbrEditArea::GetFromPoint(Point global) {
    // Goes from front to back. Windows without an area are passed over and don't hide one, so a
    // document below them is still found.
    for (WindowRef window = FrontWindow(); window; window = GetNextWindow(window)) {
        UmbrEditArea* area = GetFromWindow(window);
        Rect content;
        if (!area || !IsWindowVisible(window)) continue;
        GetWindowBounds(window, kWindowContentRgn, &content);
        if (PtInRect(global, &content)) return area;
    }
    return nullptr;
}

// The cast to a reference throws std::bad_cast if the area sits in another kind of window; callers
// get no null to test for.
UmbrDocWindow* UmbrEditArea::GetDocWindow() const {
    return &dynamic_cast<UmbrDocWindow&>(*const_cast<UmbrEditArea*>(this)->GetUmbrWindow());
}

bool UmbrEditArea::isFullScreenMode() const { return GetDocWindow()->isFullScreenMode(); }

// The order is top, left, bottom, right: the brush creator keeps 380 pixels free on the left and 9
// on the right.
Rect UmbrEditArea::Pad(bool vuvudAzo) { return vuvudAzo ? Rect{34, 380, 34, 9} : Rect{}; }

// The view starts at 100%, unturned, with the middle of the picture in the middle of the view.
// Nothing is invalidated here.
UmbrEditArea::UmbrEditArea(const TQzRect& bounds, canvas& doc, WindowRef window, bool vuvudAzo)
    : UmbrView(bounds), vuvudAzo(vuvudAzo), document(&doc), window(window) {
    Areas()[window] = this;
    doc.edit_area = this;
    doc.file_type->SetWindow(window, !vuvudAzo);
    Rect& view = doc.view_rect;
    GetWindowPortBounds(window, &view);
    const Rect pad = GetPad();
    view = {static_cast<int16_t>(view.top + pad.top), static_cast<int16_t>(view.left + pad.left),
            static_cast<int16_t>(view.bottom - pad.bottom - Look::kScrollBarWidth),
            static_cast<int16_t>(view.right - pad.right - Look::kScrollBarWidth)};
    // Multiplying the sum by half of one keeps the half pixel that an integer division would lose:
    // sides at 0 and 801 give 400.5. Centres are x first.
    doc.window_centre[0] = (view.left + view.right) * (kFixedOne / 2);
    doc.window_centre[1] = (view.top + view.bottom) * (kFixedOne / 2);
    doc.picture_centre[0] = doc.width * (kFixedOne / 2);
    doc.picture_centre[1] = doc.height * (kFixedOne / 2);
    doc.zoom = kFixedOne;
    doc.log_zoom = 0;
    // The identity matrix, to match a view that isn't turned.
    std::ranges::copy(std::initializer_list<Fixed>{kFixedOne, 0, 0, kFixedOne}, doc.matrix);
    set_view_transform_inval(false);
}

// The timer's callback holds a bare pointer to this area, so the timer must go first. The document
// may meanwhile belong to another area, whose link has to stay.
UmbrEditArea::~UmbrEditArea() {
    if (cursor_timer) RemoveEventLoopTimer(cursor_timer);
    Areas().erase(window);
    if (document->edit_area == this) document->edit_area = nullptr;
    if (current == this) current = nullptr;
}

// The new document takes over the whole view of the old one, including the centre in picture
// coordinates. The values must be copied before set_view_transform, which computes everything else
// from them.
void UmbrEditArea::ShowDocument(canvas& doc) {
    const canvas& old = *document;
    doc.view_rect = old.view_rect;
    doc.zoom = old.zoom;
    doc.log_zoom = old.log_zoom;
    doc.angle = old.angle;
    std::ranges::copy(old.matrix, doc.matrix);
    std::ranges::copy(old.window_centre, doc.window_centre);
    std::ranges::copy(old.picture_centre, doc.picture_centre);
    document->edit_area = nullptr;
    document = &doc;
    doc.edit_area = this;
    doc.file_type->SetWindow(window, !vuvudAzo);
    set_view_transform();
}

// --- Redrawing later

void UmbrEditArea::Invalidate() {
    const Rect r = RectConverter::GetRect(bounds);
    InvalWindowRect(window, &r);
}

void UmbrEditArea::Invalidate(const Rect& picture_rect) { inval_picture_rect(document, &picture_rect); }

// The part outside the area's bounds is cut off; a rectangle entirely outside invalidates nothing.
void UmbrEditArea::InvalidateWindow(const Rect& local) {
    const Rect all = RectConverter::GetRect(bounds);
    if (Rect r; SectRect(&all, &local, &r)) InvalWindowRect(window, &r);
}

void UmbrEditArea::invalidateBrushGhost() {
    if (!current) return;
    if (CBrushGhost* ghost = current->getBrushGhost()) ghost->invalidate();
}

// --- The view

void UmbrEditArea::compute_raster_rect() {
    // A margin of four fifths of the view on either side lets the page be scrolled well away from
    // the middle. For a view 1000 wide and a picture that covers 500, the space is 500 + 2 * 800 =
    // 2100 wide.
    canvas& doc = *document;
    doc.margin_h = RectWidthOf(doc.view_rect) * 4 / 5;
    doc.margin_v = RectHeightOf(doc.view_rect) * 4 / 5;
    // The picture's extent does not depend on where the space lies in which it is measured.
    doc.raster_rect = {0, 0, 30000, 30000};
    long_rect extent;
    raster_bounding_longrect(nullptr, &extent);
    doc.raster_rect = {0, 0, extent.bottom - extent.top + 2 * doc.margin_v,
                       extent.right - extent.left + 2 * doc.margin_h};
    // Keeps scroll bar values within 16 bits: a space of 40000 gives a divisor of 2, and so values
    // up to 20000.
    doc.scroll_divisor = std::max(doc.raster_rect.bottom, doc.raster_rect.right) / 32767 + 1;
}

// The order matters: the raster space is measured with the new transforms, the centre is placed in
// that space, and compute_edit_rect needs the finished viewport.
void UmbrEditArea::set_view_transform_canvas() {
    canvas& doc = *document;
    doc.transforms.Init(doc.picture_centre, doc.window_centre, doc.zoom, doc.matrix);
    compute_raster_rect();
    long_point centre;
    picture_fixed_to_raster_long(doc.picture_centre, &centre);
    const int height = RectHeightOf(doc.view_rect), width = RectWidthOf(doc.view_rect);
    // Puts the viewport where the picture's centre falls on the window's centre, then keeps it
    // inside the space. With a size of 1000 in a space of 2100, middle 1900 and before 500 would
    // start at 1400 and end at 2400, so it starts at 1100. The margins make the space larger than
    // the view, which keeps that result from being negative.
    const auto place = [](int middle, int before, int size, int space) {
        const int start = std::max(0, middle - before);
        return start + size > space ? space - size : start;
    };
    const int above = (doc.window_centre[1] >> 16) - doc.view_rect.top;
    const int beside = (doc.window_centre[0] >> 16) - doc.view_rect.left;
    doc.viewport.top = place(centre.v, above, height, doc.raster_rect.bottom);
    doc.viewport.left = place(centre.h, beside, width, doc.raster_rect.right);
    doc.viewport.bottom = doc.viewport.top + height;
    doc.viewport.right = doc.viewport.left + width;
    compute_edit_rect();
    screen_bounding_rect(&doc.effect_rect, &doc.effect_screen_rect);
}

// Sets image_rect, the part of the window that the picture covers, cut to the view. Raster
// positions become window positions by taking off the viewport's origin and adding the pad.
void UmbrEditArea::compute_edit_rect() {
    canvas& doc = *document;
    long_rect raster;
    raster_bounding_longrect(nullptr, &raster);
    const Rect pad = GetPad();
    // In 64 bits, so that the comparisons with kReach below see the true distances and not clamped
    // ones.
    const int64_t top = int64_t{raster.top} - doc.viewport.top, bottom = int64_t{raster.bottom} - doc.viewport.top;
    const int64_t left = int64_t{raster.left} - doc.viewport.left, right = int64_t{raster.right} - doc.viewport.left;
    const Rect picture{Clamped(top + pad.top), Clamped(left + pad.left), Clamped(bottom + pad.top),
                       Clamped(right + pad.left)};
    Rect& image = doc.image_rect;
    SectRect(&picture, &doc.view_rect, &image);
    if (doc.zoom >= kFixedOne || doc.angle != 0) return;

    // Reduced views end with a whole pixel of the picture.
    constexpr int kReach = 32766;
    Point corner;
    // The window position of the last pixel. If it is in sight, the edge moves to where the next
    // column or row would begin; otherwise the view cuts the picture off and the edge stays.
    picture_point_to_window_point({static_cast<int16_t>(doc.height - 1), static_cast<int16_t>(doc.width - 1)}, &corner);
    Point edge;
    // The converted points have 16-bit coordinates, so they are used only while the picture's
    // sides fit into them.
    if (left > -kReach && right < kReach && corner.h > image.left && corner.h < image.right) {
        picture_point_to_window_point({static_cast<int16_t>(doc.height - 1), doc.width}, &edge);
        image.right = edge.h;
    }
    if (top > -kReach && bottom < kReach && corner.v > image.top && corner.v < image.bottom) {
        picture_point_to_window_point({doc.height, static_cast<int16_t>(doc.width - 1)}, &edge);
        image.bottom = edge.v;
    }
}

void UmbrEditArea::set_view_transform_inval(bool inval) {
    set_view_transform_canvas();
    if (inval) Invalidate();
}

// The marquee's stored bits belong to the old view and have to be made anew.
void UmbrEditArea::set_view_transform() {
    set_view_transform_inval(true);
    inval_marquee_bits();
}

void UmbrEditArea::move_window(int32_t dh, int32_t dv) {
    canvas& doc = *document;
    // Limits a step to what the space leaves. With a viewport from 100 to 1100 in a space of 2100,
    // -300 becomes -100 and 1500 becomes 1000.
    const auto within = [](int32_t by, int32_t near, int32_t far, int32_t space) {
        by = std::max(by, -near);
        return far + by > space ? space - far : by;
    };
    dh = within(dh, doc.viewport.left, doc.viewport.right, doc.raster_rect.right);
    dv = within(dv, doc.viewport.top, doc.viewport.bottom, doc.raster_rect.bottom);
    if (dh == 0 && dv == 0) return;

    inval_marquee_bits();
    const Fixed way[2] = {dh * kFixedOne, dv * kFixedOne};
    Fixed shift[2];
    // The step is in window pixels, but the centre is in picture coordinates, so zoom and angle
    // must be taken out: at 50% a step of 10 moves it by 20.
    window_fixed_to_picture_fixed_vector(way, shift);
    doc.picture_centre[0] += shift[0];
    doc.picture_centre[1] += shift[1];

    // Marks of layers and the perspective grid reach beyond the picture.
    const bool reaches = is_floating(&doc) || shows_grid(true);
    // Must be read before the transform is set, which overwrites image_rect with the new place.
    const Rect before = reaches ? doc.view_rect : doc.image_rect;
    set_view_transform_inval(false);
    // After a step as large as the view none of the old pixels remain in sight, so there is
    // nothing to move.
    if (std::abs(dh) >= RectWidthOf(doc.view_rect) || std::abs(dv) >= RectHeightOf(doc.view_rect)) {
        InvalidateWindow(doc.view_rect);
        return;
    }
    Rect moved;
    // Both places count: the old one holds pixels to move or clear, the new one takes them in.
    UnionRect(&before, &doc.image_rect, &moved);
    InsetRect(&moved, -2, -2); // with the page's rim, which may lie a rounded pixel further out
    move_window_real(moved, dh, dv);
    screen_bounding_rect(&doc.effect_rect, &doc.effect_screen_rect);
}

// Pixels go the opposite way to the viewport, hence the minus signs. The rulers are clipped out
// and stay where they are. The steps fit into 16 bits because move_window has already dealt with
// those as large as the view.
void UmbrEditArea::move_window_real(const Rect& local, int32_t dh, int32_t dv) {
    const PortGuard port(GetWindowPort(window));
    const ClipGuard clip;
    Rect visible;
    clip_image_area(*this, &visible);
    Rect moved;
    if (!SectRect(&local, &visible, &moved)) return;
    ClipRect(&visible);
    const auto h = static_cast<int16_t>(-dh), v = static_cast<int16_t>(-dv);
    // What already waits to be drawn moves along with the pixels.
    OffsetWindowUpdate(window, h, v);
    ScrollWindowRect(window, &moved, h, v, kScrollWindowInvalidate, nullptr);
}

// A positive dx moves the viewport to the left. Overlays come last because they lie on top of the
// picture.
void UmbrEditArea::MoveViewport(int dx, int dy) {
    move_window(-dx * document->scroll_divisor, -dy * document->scroll_divisor);
    const PortGuard port(GetWindowPort(window));
    draw_gray_area();
    draw_picture(*this, nullptr, nullptr);
    draw_overlays(*this);
}

void UmbrEditArea::draw_gray_area() {
    const PortGuard port(GetWindowPort(window));
    const PenGuard pen;
    const Rect& all = document->view_rect;
    // Leaves the picture's rectangle out, so that the ground isn't painted over it.
    Region ground = Region(all) - Region(document->image_rect);
    for (const Rect& r : ground.rects())
        Look::fill(r, window_background_color);
}

void clip_image_area(const UmbrEditArea& area, Rect* out) {
    const canvas* doc = area.GetCanvas();
    *out = doc->view_rect;
    if (!doc->rulers || !doc->rulers->shown) return;
    out->top = static_cast<int16_t>(out->top + kRulerWidth);
    out->left = static_cast<int16_t>(out->left + kRulerWidth);
}

// Rounds to the nearest whole number: at a zoom of 30% a window pixel covers 3.33 picture pixels,
// which gives 3.
int16_t screen_pixel_picture_width(const UmbrEditArea& area) {
    const Fixed zoom = area.GetCanvas()->zoom;
    return zoom >= kFixedOne ? 1 : static_cast<int16_t>((kFixedOne + zoom / 2) / zoom);
}

// Adding a half before the shift rounds to the nearest: a zoom of 150% gives 2.
int16_t picture_pixel_screen_width(const UmbrEditArea& area) {
    const Fixed zoom = area.GetCanvas()->zoom;
    return zoom <= kFixedOne ? 1 : static_cast<int16_t>((zoom + kFixedOne / 2) >> 16);
}

// --- The title

namespace {

// A format that begins with "~" takes the name, which comes first, last.
std::string Titled(int16_t format, std::vector<std::string> values) {
    std::string title = UTF8FromMacRoman(message_text(format));
    if (title.starts_with('~')) {
        title.erase(0, 1);
        // {name, frame, count} becomes {frame, count, name}. The list must not be empty.
        std::ranges::rotate(values, values.begin() + 1);
    }
    return filled_text(title, values);
}

} // namespace

void UmbrEditArea::UpdateWindowTitle() {
    constexpr uint32_t kLongestName = 25;
    constexpr int16_t kFrameTitle = 368, kTitle = 369, kManagedColours = 103, kRecording = 105;
    const std::string recording = full_recording ? UTF8FromMacRoman(IndexedString(kTextList, kRecording)) : "";
    if (const multiframe_file* frames = document->frame_stack) {
        // The current frame counts from 0, the title from 1. The total is raised to the frame
        // shown if it is smaller, so with 4 frames and current at 4 it says 5 of 5.
        const int32_t frame = frames->current + 1;
        SetWindowTitle(window, Titled(kFrameTitle, {frames->name, std::to_string(frame),
                                                    std::to_string(std::max(frame, frames->count()))}) +
                                   recording);
        return;
    }
    TQzStringUTF8 name = document->getNameOnDisk();
    // The brush creator's window shows the plain name, neither shortened nor with a zoom.
    if (vuvudAzoHandler) return SetWindowTitle(window, name.UTF8());
    shortenFileName(name, kLongestName);
    std::string title = Titled(kTitle, {name.UTF8(), ZoomText(document->zoom)});
    if (prefs.color_management) title += UTF8FromMacRoman(IndexedString(kTextList, kManagedColours));
    SetWindowTitle(window, title + recording);
}

void UmbrEditArea::OnActivate(bool active) { document->SwitchCloneSource(active); }

// The menu of windows is redone even when no area shows the document.
void canvas::UpdateWindowTitle() {
    if (edit_area) edit_area->UpdateWindowTitle();
    redo_windows_menu();
}

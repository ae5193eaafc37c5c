/*
 * Places the program's dialogs, reads and changes their items, turns events into item hits and
 * builds pixel maps. The makers of dialogs are layered: GetCenterDialog goes through
 * GetCenterDialogNoShow and GetPositionDialogNoShow to GetCarbonDialog, and a null dialog passes
 * back up. For a floating dialog, myDialogSelect offers the event to the sliders before
 * DialogSelect. Pixel maps either own their pixels, from make_pixmap to free_pixmap, or point at
 * memory that stays the caller's. The one thing kept between calls is the device that enter_mode
 * puts away for leave_mode.
 */
#include "Source/Dialogs/DialogUtilities.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Look/Look.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Fonts/TextDrawing.h"

#include <algorithm>
#include <stdexcept>

namespace {

void PlaceOnMonitor(WindowRef window, int percent) {
    const Rect& monitor = Monitors::instance().getActive();
    Rect bounds;
    GetWindowPortBounds(window, &bounds);
    const int left = monitor.left + (RectWidth(&monitor) - RectWidth(&bounds)) / 2;
    // The percentage divides the free height: a window 400 high on a monitor 1000 high leaves 600,
    // so 50 puts its top 300 below the monitor's. The product is an int, since 600 * 60 would
    // already be too much for 16 bits.
    const int top = monitor.top + (RectHeight(&monitor) - RectHeight(&bounds)) * percent / 100;
    MoveWindow(window, static_cast<int16_t>(left), static_cast<int16_t>(top), true);
}

} // namespace

DialogRef GetCarbonDialog(int16_t id, void* storage, WindowRef behind) {
    DialogRef dialog = GetNewDialog(id, storage, behind);
    if (!dialog) return nullptr;
    WindowRef window = GetDialogWindow(dialog);
    SetWindowClass(window, kMovableModalWindowClass);
    // After the class, so that the window looks like a movable modal dialog but does not itself
    // block the program's other windows.
    SetWindowModality(window, kWindowModalityNone, nullptr);
    SetDialogDefaultItem(dialog, kStdOkItemIndex);
    return dialog;
}

DialogRef GetPositionDialogNoShow(int16_t id, void* storage, WindowRef behind, int16_t percent) {
    DialogRef dialog = GetCarbonDialog(id, storage, behind);
    if (dialog) PlaceOnMonitor(GetDialogWindow(dialog), percent);
    return dialog;
}

DialogRef GetCenterDialogNoShow(int16_t id, void* storage, WindowRef behind) {
    return GetPositionDialogNoShow(id, storage, behind, 50);
}

DialogRef GetCenterDialog(int16_t id, void* storage, WindowRef behind) {
    DialogRef dialog = GetCenterDialogNoShow(id, storage, behind);
    if (!dialog) return nullptr;
    set_arrow_cursor();
    ShowWindow(GetDialogWindow(dialog));
    return dialog;
}

void CenterWindow(WindowRef window) { PlaceOnMonitor(window, 50); }

void SetDialogPosition(DialogRef dialog, int16_t left, int16_t top) {
    WindowRef window = GetDialogWindow(dialog);
    Rect bounds, desktop;
    GetWindowPortBounds(window, &bounds);
    GetRegionBounds(GetGrayRgn(), &desktop);
    // On a desktop that ends at 1440, a dialog 300 wide asked to go to 1300 lands at 1140, and one
    // asked to go to -20 lands at 0.
    const int h = std::min<int>(std::max<int>(left, 0), desktop.right - RectWidth(&bounds));
    const int v = std::min<int>(std::max<int>(top, GetMBarHeight()), desktop.bottom - RectHeight(&bounds));
    MoveWindow(window, static_cast<int16_t>(h), static_cast<int16_t>(v), true);
}

void GetDialogPosition(DialogRef dialog, int16_t* left, int16_t* top) {
    Rect content;
    GetWindowBounds(GetDialogWindow(dialog), kWindowContentRgn, &content);
    *left = content.left;
    *top = content.top;
}

void NSRightAlignControl(DialogRef dialog, int16_t item, const Rect* area) {
    if (!ItemControl(dialog, item)) return;
    const Rect bounds = ItemArea(dialog, item);
    if (RectWidth(&bounds) > RectWidth(area) || RectHeight(&bounds) > RectHeight(area)) return;
    const int top = area->top + RectHeight(area) / 2 - RectHeight(&bounds) / 2;
    MoveDialogItem(dialog, item, static_cast<int16_t>(area->right - RectWidth(&bounds)), static_cast<int16_t>(top));
}

void frame_the_titled_box(DialogRef dialog, Rect area, int16_t item, bool withTitle) {
    Str255 title = {};
    Handle text = nullptr;
    if (withTitle) GetDialogItem(dialog, static_cast<int16_t>(item + 1), nullptr, &text, nullptr);
    if (text) GetDialogItemText(text, title);
    const PortGuard inDialog(GetDialogPort(dialog));
    Look::groupBox(area, UTF8FromPascal(title), Look::dialogFont());
}

Rect ItemArea(DialogRef dialog, int16_t item) {
    Rect area;
    GetDialogItem(dialog, item, nullptr, nullptr, &area);
    return area;
}

ControlRef ItemControl(DialogRef dialog, int16_t item) {
    ControlRef control = nullptr;
    GetDialogItemAsControl(dialog, item, &control);
    // A number past the dialog's last item throws, while an existing item that has no control
    // answers null.
    if (dialog && item > CountDITL(dialog)) {
        Str255 title;
        GetWTitle(GetDialogWindow(dialog), title);
        throw std::out_of_range("The dialog \"" + UTF8FromPascal(title) + "\" has no item " + std::to_string(item) +
                                ".");
    }
    return control;
}

void SetItemDrawing(DialogRef dialog, int16_t item, UserItemProcPtr draw) {
    int16_t kind = 0;
    Rect area;
    // Kind and area are read first and written back unchanged, because SetDialogItem replaces them
    // along with the handle.
    GetDialogItem(dialog, item, &kind, nullptr, &area);
    SetDialogItem(dialog, item, kind, UserItemHandle(draw), &area);
}

void RedrawItem(DialogRef dialog, int16_t item) {
    const Rect area = ItemArea(dialog, item);
    InvalWindowRect(GetDialogWindow(dialog), &area);
}

bool IsActiveButton(DialogRef dialog, int16_t item) {
    int16_t kind = 0;
    GetDialogItem(dialog, item, &kind, nullptr, nullptr);
    const ControlRef control = kind == kButtonDialogItem ? ItemControl(dialog, item) : nullptr;
    return control && GetControlHilite(control) != kControlInactivePart;
}

bool GetModalEvent(EventMask mask, EventRecord* event, int32_t sleep) {
    dialog_hooks.before_waiting();
    Point mouse;
    GetGlobalMouse(&mouse);
    // WaitNextEvent reports a move once the pointer leaves this region, so a single pixel around
    // its present place catches the smallest one.
    Region pixel;
    SetRectRgn(&pixel, mouse.h, mouse.v, mouse.h + 1, mouse.v + 1);
    // Requests from the desktop wait until the dialog is over.
    const bool found = WaitNextEvent(static_cast<EventMask>(mask & ~highLevelEventMask), event,
                                     static_cast<uint32_t>(std::max(sleep, 0)), &pixel);
    // The high byte of the message tells a move from other system events, which pass unchanged.
    // The answer is still that of WaitNextEvent, so callers learn from event->what that nothing
    // else happened.
    if (event->what == osEvt && (event->message >> 24 & 0xFF) == mouseMovedMessage) {
        event->what = nullEvent;
        event->message = 0;
    }
    return found;
}

EventRecord LocalEvent(WindowRef window, const EventRecord& event) {
    // GlobalToLocal converts for the current port, so the window's has to be current here.
    const PortGuard port(GetWindowPort(window));
    EventRecord local = event;
    GlobalToLocal(&local.where);
    return local;
}

bool modal_event_filter(const EventRecord* event, DialogRef dialog, int16_t* item) {
    if (event->what != keyDown) return false;
    // Key code and character together: the Clear key sends the same character with another code
    // and must not cancel.
    constexpr uintptr_t kEscapeKey = 0x351B;
    const int character = static_cast<int>(event->message & 0xFF);
    int16_t hit = 0;
    // Control-C also arrives as character 3, so that counts as Enter only without the Control key.
    // While a button has the keyboard focus, neither key is taken here.
    if (character == 13 || (character == 3 && !(event->modifiers & controlKey)))
        hit = GetDialogFocusedButton(dialog) ? int16_t{0} : kStdOkItemIndex;
    else if ((event->message & 0xFFFF) == kEscapeKey)
        hit = kStdCancelItemIndex;
    if (hit == 0 || !IsActiveButton(dialog, hit)) return false;
    *item = hit;
    return true;
}

bool myDialogSelect(EventRecord* event, DialogRef dialog, int16_t* item) {
    if (type_into_dialog_slider(dialog, *event, item)) return true;
    DialogRef hit = dialog;
    // DialogSelect may answer for another dialog; the item is then not one of this dialog's, and
    // its sliders are left alone.
    if (!DialogSelect(event, &hit, item) || hit != dialog) return false;
    key_dialog_slider(dialog, *item, *event);
    return true;
}

PixMapHandle make_pixmap(int16_t height, int16_t width) {
    // Counted in 64 bits, so that the test below sees the true size: 30000 by 30000 needs 3.6
    // billion bytes, more than an int32_t holds.
    const int64_t size = int64_t{4} * width * height;
    if (width < 0 || height < 0 || size > INT32_MAX) return nullptr;
    PixMapHandle map = make_empty_pixmap();
    if (!map) return nullptr;
    Ptr pixels = NewPtr(static_cast<int32_t>(size));
    if (!pixels) return DisposePixMap(map), nullptr;
    (*map)->baseAddr = pixels;
    adjust_pixmap(map, height, width);
    return map;
}

void free_pixmap(PixMapHandle map) {
    if (!map) return;
    // The map lets go of its pixels before it is disposed of itself. Maps from dummy_up_pixmap
    // must not come here, as their pixels are the caller's.
    DisposePtr(std::exchange((*map)->baseAddr, nullptr));
    DisposePixMap(map);
}

PixMapHandle make_empty_pixmap() { return NewPixMap(); }

// Allocates nothing: the map's pixels must have room for rows of 4 * width bytes without padding,
// 400 for a width of 100.
void adjust_pixmap(PixMapHandle map, int16_t height, int16_t width) {
    (*map)->bounds = {0, 0, height, width};
    (*map)->rowBytes = int32_t{4} * width;
}

void dummy_up_pixmap(PixMapHandle map, int16_t height, int16_t width, uint32_t* pixels) {
    adjust_pixmap(map, height, width);
    (*map)->baseAddr = reinterpret_cast<Ptr>(pixels);
}

// The format is set here alone; dummy_up_8_bit_pixmap adds just size and pixels, so it needs a map
// from this function.
PixMapHandle make_empty_8_bit_pixmap() {
    PixMapHandle map = NewPixMap();
    if (!map) return nullptr;
    (*map)->pixelType = 0;
    (*map)->pixelSize = 8;
    (*map)->cmpCount = 1;
    (*map)->pixelFormat = 8;
    return map;
}

void dummy_up_8_bit_pixmap(PixMapHandle map, int16_t height, int16_t width, uint8_t* pixels) {
    (*map)->bounds = {0, 0, height, width};
    (*map)->rowBytes = width;
    (*map)->baseAddr = reinterpret_cast<Ptr>(pixels);
}

// Holds one device, so pairs of enter_mode and leave_mode must not nest: a second enter_mode would
// overwrite the first one's.
static GDHandle savedDevice = nullptr;

GDHandle enter_mode() {
    savedDevice = GetGDevice();
    GDHandle device = NewGDevice(-99, -1);
    SetGDevice(device);
    return device;
}

void leave_mode(GDHandle device) {
    // The old device returns first, so that the one disposed of is no longer current.
    SetGDevice(savedDevice);
    DisposeGDevice(device);
}

void draw_colour_swatch(const Rect& area, uint32_t colour) { Look::colourField(area, colour & 0xFFFFFF, false); }

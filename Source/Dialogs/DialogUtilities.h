// What the program's own modal dialogs share: placing them, their items, events and keys, and pixel maps over the
// caller's memory.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/QuickDraw.h"

// Dialogs from resources, in front unless told behind which window; null when the resource is missing. The first three
// are not shown yet. Percent is the share of the free height above the dialog.
DialogRef GetCarbonDialog(int16_t id, void* storage = nullptr, WindowRef behind = kFirstWindow);
DialogRef GetPositionDialogNoShow(int16_t id, void* storage, WindowRef behind, int16_t percent);
DialogRef GetCenterDialogNoShow(int16_t id, void* storage = nullptr, WindowRef behind = kFirstWindow);
DialogRef GetCenterDialog(int16_t id, void* storage = nullptr, WindowRef behind = kFirstWindow);
// The platform marks the default button by itself.
inline void HiliteDefault(DialogRef) {}

// On the active monitor.
void CenterWindow(WindowRef window);
// Global places of the dialog's top left; setting keeps it on the desktop.
void SetDialogPosition(DialogRef dialog, int16_t left, int16_t top);
void GetDialogPosition(DialogRef dialog, int16_t* left, int16_t* top);
// Moves a control to the right edge of an area, centred upright, when it fits in.
void NSRightAlignControl(DialogRef dialog, int16_t item, const Rect* area);
// A group box; its title is the text of the item after the given one.
void frame_the_titled_box(DialogRef dialog, Rect area, int16_t item, bool withTitle);

// As GetDialogItem: the handle of a control item is its control.
inline void EmbeddedGetDialogItem(DialogRef dialog, int16_t item, int16_t* kind, Handle* handle, Rect* area) {
    GetDialogItem(dialog, item, kind, handle, area);
}
// One thing of an item.
Rect ItemArea(DialogRef dialog, int16_t item);
ControlRef ItemControl(DialogRef dialog, int16_t item);
void SetItemDrawing(DialogRef dialog, int16_t item, UserItemProcPtr draw); // of a user item
void RedrawItem(DialogRef dialog, int16_t item);                           // with the next update
void draw_colour_swatch(const Rect& area, uint32_t colour);
// Whether an item is a push button that can be pressed.
bool IsActiveButton(DialogRef dialog, int16_t item);

// The next event; every move of the mouse comes back as a null event.
bool GetModalEvent(EventMask mask, EventRecord* event, int32_t sleep);
// The event with its place in the window's coordinates.
EventRecord LocalEvent(WindowRef window, const EventRecord& event);
// Return and Enter hit item 1, Escape item 2, when they are active push buttons. True when it took the event.
bool modal_event_filter(const EventRecord* event, DialogRef dialog, int16_t* item);
// Handles events of a dialog that lives in a floating window. True when an item was hit.
bool myDialogSelect(EventRecord* event, DialogRef dialog, int16_t* item);

// Pixel maps of 32 bits: with pixels of their own (null without memory), or to be pointed at the caller's.
PixMapHandle make_pixmap(int16_t height, int16_t width);
void free_pixmap(PixMapHandle map); // of make_pixmap; null is fine
PixMapHandle make_empty_pixmap();
void adjust_pixmap(PixMapHandle map, int16_t height, int16_t width);
void dummy_up_pixmap(PixMapHandle map, int16_t height, int16_t width, uint32_t* pixels);
// The same with 8 bits of grey.
PixMapHandle make_empty_8_bit_pixmap();
void dummy_up_8_bit_pixmap(PixMapHandle map, int16_t height, int16_t width, uint8_t* pixels);

// Between the two, drawing into pixel maps keeps full colour whatever the screen has.
GDHandle enter_mode();
void leave_mode(GDHandle device);

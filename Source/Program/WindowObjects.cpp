/*
 * Keeps the list of window objects and gives the base classes their behaviour. Init binds an
 * object to its window and lists it, find_object leads from a window back to its object, and
 * Destroy unlists it; the list holds bare pointers and owns nothing. The order changes through
 * MoveForward when a window comes to the front. One shared selector window is made by
 * MakeSelectorWindow and shows whichever selector was attached last.
 */
#include "Source/Program/WindowObjects.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/LateInput.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Shell/EventLoop.h"

std::vector<window_object*> windows;

// In a destructor the call reaches this class's own Destroy, not an override, as the derived part
// is already gone.
window_object::~window_object() { Destroy(); }

void window_object::Init(WindowRef itsWindow) { List(itsWindow, windows.size()); }

void window_object::List(WindowRef itsWindow, size_t place) {
    window = itsWindow;
    shown = false;
    Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->StopAction();
    windows.insert(windows.begin() + static_cast<ptrdiff_t>(place), this);
}

void window_object::Destroy() {
    std::erase(windows, this);
    // session_mouse_event leaves its object here before it passes on a press; the pointer must not
    // outlive the object.
    if (mouse_up_object == this) mouse_up_object = nullptr;
}

void window_object::update_event(const EventRecord&) {}
void window_object::track_cursor(const EventRecord&) { set_arrow_cursor(); }

void window_object::drag(const EventRecord& event) {
    set_arrow_cursor();
    DragWindow(window, event.where, &dragLimitRect);
    MoveForward(this);
}

void MoveForward(window_object* object) {
    // From a, b, c, moving c gives a, c, b, and moving a gives b, a, c. An object that isn't
    // listed stays out, and a sole one goes back to place 0, since there is no place behind a
    // first.
    if (std::erase(windows, object)) windows.insert(windows.begin() + (windows.empty() ? 0 : 1), object);
}

void edit_object::Init(WindowRef itsWindow) {
    const auto isDocument = [](const window_object* object) { return member(object, kEditObject); };
    // Goes before the first document: with two palettes and a document listed, the new one gets
    // place 2. Without a document the search ends at the end of the list, and the new one comes
    // last.
    List(itsWindow, static_cast<size_t>(std::ranges::find_if(windows, isDocument) - windows.begin()));
}

// --- Windows with a menu item

void menu_window_object::show_hide(bool show) { ShowHide(window, show); }

void menu_window_object::go_away() {
    if (menu_item > 0 && menu) CheckMenuItem(menu, menu_item, false);
    if (shown) HideWindow(window);
    // was_shown is cleared as well, so that a window closed on purpose isn't remembered as one to
    // bring back.
    was_shown = shown = false;
}

void menu_window_object::window_menu() {
    // Asks the window itself, not `shown`, whether this choice closes or opens it.
    if (IsWindowVisible(window)) {
        go_away();
        return;
    }
    if (palettes_hidden) end_palettes_hidden();
    BringToFront(window);
    MoveForward(this);
    ShowWindow(window);
    was_shown = shown = true;
}

void windoid_object::update_event(const EventRecord&) {
    if (const DialogRef dialog = GetDialogFromWindow(window)) DrawDialog(dialog);
}

void windoid_object::mouse_down_event(const EventRecord& event) {
    if (event.modifiers & cmdKey) {
        BringToFront(window);
        MoveForward(this);
        return;
    }
    EventRecord record = event;
    // The press comes in local coordinates, but dialog selection works with global ones. The copy
    // is converted, and process_item still gets the local event. The conversion depends on the
    // current port, which must be this window's.
    LocalToGlobal(&record.where);
    int16_t item = 0;
    if (myDialogSelect(&record, GetDialogFromWindow(window), &item)) process_item(item, event);
}

// --- The selector window

void selector_window_object::attach(CSelectorWindow* next) {
    // An event without modifiers lacks activeFlag, so the old selector takes it as its
    // deactivation.
    if (selector) selector->activate_event({.what = activateEvt});
    selector = next;
}

void selector_window_object::update_event(const EventRecord& event) {
    if (selector) selector->update_event(event);
}

void selector_window_object::activate_event(const EventRecord& event) {
    // Losing activation hides the window; the selector hears of it in either case.
    if (!(event.modifiers & activeFlag)) HideWindow(window);
    if (selector) selector->activate_event(event);
}

void selector_window_object::mouse_down_event(const EventRecord& event) {
    BringToFront(window);
    MoveForward(this);
    if (!selector) return;
    selector->update_tooltip(event);
    if (!IsOtherButtonPress()) selector->mouse_down_event(event);
}

void selector_window_object::track_cursor(const EventRecord& event) {
    if (selector) selector->update_tooltip(event);
    set_arrow_cursor();
}

bool selector_window_object::key_down_event(const EventRecord& event) {
    // A plain "b" counts as taken even if the selector has no use for it; Return or Command-B
    // counts when the selector itself takes it.
    const bool types = !std::iscntrl(static_cast<int>(event.message & charCodeMask)) && !(event.modifiers & cmdKey);
    return selector && (selector->key_down_event(event) || types); // no letter is for the tools behind it
}

namespace {
WindowRef selectorWindow = nullptr;
std::unique_ptr<selector_window_object> selectorObject;
} // namespace

WindowRef GetSelectorWindow() { return selectorWindow; }
selector_window_object* GetSelectorWindowObject() { return selectorObject.get(); }
selector_window_object* open_list() {
    return selectorWindow && IsWindowVisible(selectorWindow) ? selectorObject.get() : nullptr;
}

PressClosesList::PressClosesList(const window_object* pressed) {
    selector_window_object* list = open_list();
    if (!list || list == pressed) return;
    HideWindow(list->window);
    // Stays set until the destructor runs, so the object has to live as long as the press is being
    // handled.
    list->closed_by_press = true;
}
PressClosesList::~PressClosesList() {
    if (selectorObject) selectorObject->closed_by_press = false;
}

void MakeSelectorWindow() {
    constexpr int16_t kPopUpFrame = 1104;
    const Rect bounds{0, 0, 1, 1};
    selectorWindow = NewCWindow(nullptr, &bounds, PStr(""), false, kPopUpFrame, kFirstWindow, false, 0);
    // Without a window there is no object either, so GetSelectorWindowObject can give null.
    if (!selectorWindow) return;
    SetWindowClass(selectorWindow, kModalWindowClass);
    selectorObject = std::make_unique<selector_window_object>();
    selectorObject->Init(selectorWindow);
}

// --- Look-up

window_object* find_object(WindowRef window) {
    if (!window || GetWindowKind(window) < 0) return nullptr;
    const auto found = std::ranges::find(windows, window, &window_object::window);
    return found == windows.end() ? nullptr : *found;
}

bool is_editing_window(WindowRef window) {
    const window_object* object = find_object(window);
    return object && member(object, kEditObject);
}

bool is_windoid(WindowRef window) {
    const window_object* object = find_object(window);
    // Tests the bit of menu_window_object, so windows with a menu item count even when they are no
    // floating dialogs.
    return object && member(object, kMenuWindowObject);
}

WindowRef last_windoid() {
    WindowRef last = nullptr;
    // From front to back, palette A, a dialog, palette B, a document: the result is B. The dialog
    // is passed over, and palettes behind the document are not reached.
    for (WindowRef window = FrontWindow(); window && !is_editing_window(window); window = GetNextWindow(window))
        if (is_windoid(window)) last = window;
    return last;
}

WindowRef front_editing_window() {
    WindowRef window = FrontWindow();
    while (window && !is_editing_window(window))
        window = GetNextWindow(window);
    return window;
}

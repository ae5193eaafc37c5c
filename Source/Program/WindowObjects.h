// What the windows do: every window that the main loop serves has an object, whose methods get its events. Each kind of
// window derives its class from one of these and overrides what it does itself.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Windows.h"

#include <vector>

// A kind has its own bit and those of the classes above it.
enum : uint32_t {
    kQueueObject = 0x1,
    kWindowObject = 0x2,
    kMenuWindowObject = 0x4,
    kEditObject = 0x8,
    kWindoidObject = 0x10,
    kSelectorWindowObject = 0x100,
    kColorSetObject = 0x20000,
    kFrameStackObject = 0x100000,
    kCompiledInterfaceObject = 0x80000000,
};

enum class CursorRegion { none, exclude, exact };

class window_object {
public:
    explicit window_object(uint32_t kind = 0) : kind(kQueueObject | kWindowObject | kind) {}
    window_object(const window_object&) = delete;
    window_object& operator=(const window_object&) = delete;
    virtual ~window_object();

    const uint32_t kind;
    WindowRef window = nullptr;
    bool shown = false;

    // Binds the object to its window and lists it; Destroy takes it out of the list again. The window's own reference
    // constant stays the owner's.
    virtual void Init(WindowRef window);
    virtual void Destroy();

    virtual void update_event(const EventRecord& event); // between BeginUpdate and EndUpdate, its port set
    virtual void activate_event(const EventRecord& event) {}
    // The place of the next three is local to the window.
    virtual void mouse_down_event(const EventRecord& event) {}
    virtual void mouse_up_event(const EventRecord& event) {}
    virtual void track_cursor(const EventRecord& event); // the arrow
    // The part of the window in which the pointer may move without being followed.
    virtual CursorRegion cursor_region(Point local, bool underPointer, RgnHandle region) { return CursorRegion::none; }
    virtual void go_away() {}
    virtual void drag(const EventRecord& event);
    virtual void grow(const EventRecord& event) {}
    virtual void zoom(bool out) {}

protected:
    void List(WindowRef window, size_t place);
};

// All of them. New ones come last; the order is that of redrawing and hiding, not that on the screen.
extern std::vector<window_object*> windows;
// To the place behind the first one: what windows do that come to the front.
void MoveForward(window_object* object);

// A document's window. These stand together at the end of the list, the newest first. What happens in one goes to its
// views; the main loop leaves its cursor and its title bar alone.
class edit_object : public window_object {
public:
    edit_object() : window_object(kEditObject) {}
    void Init(WindowRef window) override;
    void track_cursor(const EventRecord&) override {}
    void drag(const EventRecord&) override {}
};

// A window that a menu item shows and hides.
class menu_window_object : public window_object {
public:
    explicit menu_window_object(uint32_t kind = 0) : window_object(kMenuWindowObject | kind) {}

    int16_t menu_item = 0; // 0: none
    MenuRef menu = nullptr;
    bool was_shown = false; // remembered while all palettes are hidden

    void go_away() override;
    virtual void show_hide(bool show);
    virtual void window_menu(); // the item was chosen
};

// A floating dialog.
class windoid_object : public menu_window_object {
public:
    explicit windoid_object(uint32_t kind = 0) : menu_window_object(kWindoidObject | kind) {}

    void update_event(const EventRecord& event) override;
    void mouse_down_event(const EventRecord& event) override;
    virtual void process_item(int16_t item, const EventRecord& event) {}
};

// What the floating selector window shows at the moment.
class CSelectorWindow;
class selector_window_object : public window_object {
public:
    selector_window_object() : window_object(kSelectorWindowObject) {}

    CSelectorWindow* selector = nullptr;
    void attach(CSelectorWindow* next); // the one before lets go of its list
    bool closed_by_press = false;       // which is still going on, and doesn't open the same list again

    void update_event(const EventRecord& event) override;
    void activate_event(const EventRecord& event) override;
    void mouse_down_event(const EventRecord& event) override;
    void track_cursor(const EventRecord& event) override;
    bool key_down_event(const EventRecord& event); // true when the selector took the key
};
WindowRef GetSelectorWindow();
selector_window_object* GetSelectorWindowObject();
selector_window_object* open_list(); // null when none is
// While a press goes on that closes the open list, unless it is in there: it doesn't open the same one again.
class PressClosesList {
public:
    explicit PressClosesList(const window_object* pressed);
    ~PressClosesList();
    PressClosesList(const PressClosesList&) = delete;
    PressClosesList& operator=(const PressClosesList&) = delete;
};
void MakeSelectorWindow();

inline bool member(const window_object* object, uint32_t kinds) { return object->kind & kinds; }
// Null for windows without one, such as dialogs.
window_object* find_object(WindowRef window);
bool is_editing_window(WindowRef window);
bool is_brush_lab_window(WindowRef window); // the brush creator's drawing area
bool is_windoid(WindowRef window);
WindowRef last_windoid(); // the hindmost palette before the front document; null when there is none
WindowRef front_editing_window();

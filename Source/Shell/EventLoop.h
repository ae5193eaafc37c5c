// The main loop: waits for events, brings each to the window or command it concerns, and uses the time between them.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"

#include <functional>

class UmbrEditArea;
class window_object;

// A key as commands get it.
struct KeyEvent {
    uint32_t modifiers = 0;
    uint32_t message = 0; // character, and above it the key's code
    bool repeat = false;

    KeyEvent() = default;
    explicit KeyEvent(const EventRecord& event);
};

// Times in ticks.
struct IdleStateParams {
    bool idle_work_due = false; // background work may run on this null event
    bool had_event = false;     // the event before was neither idle nor a mere movement
    uint32_t last_event_ticks = 0;
    uint32_t sleep_ticks = 0; // how long the next wait may take; every dispatch sets it
    uint32_t wait_ticks = 0;  // how long the wait was to take that brought this event, and when it began
    uint32_t wait_start = 0;
};
extern IdleStateParams idleParams;

class Dispatcher {
public:
    virtual ~Dispatcher() = default;
    // 1: wait again at once, nothing has happened.
    virtual int Dispatch(const EventRecord& event, IdleStateParams* idle) = 0;
};

class MainDispatcher : public Dispatcher {
public:
    static MainDispatcher& instance();
    // Without idle parameters, as inner loops call it, no idle time is reckoned.
    int Dispatch(const EventRecord& event, IdleStateParams* idle) override;
    // Redraws windows that wait for it while a tool follows the pointer.
    static void HandleOldUpdateEvents();
};

// Runs until the program quits.
void main_loop(bool clean);
extern bool gDoneUmbrane; // ends the loop
extern bool were_done;    // everything has been put away

void UpdateWindow(WindowRef window);
void do_mouse_down(const EventRecord& event);
// Sets the cursor for the place of the pointer; answers within how many ticks it wants to be called again.
uint32_t track_cursor(const EventRecord& event);
extern Point cursor_point; // where the pointer was then, on the whole screen

// For modal dialogs: deals with every event that is not the dialog's own.
void process_modal_event(const EventRecord& event, DialogRef dialog);
char key_that_ends_beside_dialog(); // a field's typing or an open list; 0 when there is neither
// The loop of a modal dialog: serves events until an item of the dialog is hit, by this event. `first` sees every event
// before the dialog; one that it takes ends the wait with item 0.
int16_t WaitForItem(DialogRef dialog, EventRecord* event, const std::function<bool(const EventRecord&)>& first = {});
extern bool in_moveable_modal; // a window gets an event while a dialog is up

// Steps that the main loop and the loops of modal dialogs share.
bool IsMouseMoved(const EventRecord& event);
void SuspendOrResume(const EventRecord& event); // the user turns to another program or comes back
void ActivateCurrentDocument(bool active);
void ServePens(); // that came near or went away

extern bool active_layer;              // the program is the one in front
extern bool need_DrawMenuBar;          // the main loop draws the menu bar again
extern bool marquee_animate;           // the selection's outline moves on
extern window_object* mouse_up_object; // had the last press, and gets the release

// Menus that open, the wheel, and the program coming to the front.
void InstallApplicationEventHandlerOnAppTarget();

#include "Source/Shell/EventLoop.h"

#include "Platform/Basics/Time.h"
#include "Platform/Events/AppleEvents.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Host/Host.h"
#include "Platform/Host/KeyTable.h"
#include "Platform/Text/Typing.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/PenEnds.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowControls.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/PaletteSettings.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/Failures.h"
#include "Source/Shell/IdleWork.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/StartUp.h"
#include "Source/Tablet/Tablet.h"
#include "Source/Text/TextTool.h"

IdleStateParams idleParams;
bool gDoneUmbrane = false;
bool were_done = false;
bool active_layer = true;
bool need_DrawMenuBar = false;
window_object* mouse_up_object = nullptr;

KeyEvent::KeyEvent(const EventRecord& event)
    : modifiers(event.modifiers), message(static_cast<uint32_t>(event.message)), repeat(event.what == autoKey) {}

// --- The loop

namespace {

constexpr uint32_t kIdleSleep = 30;
constexpr int16_t kLetterNotKept = 778, kLettersReplaced = 782;

// Where the pointer may move without the program being told: all of the desktop but for what the windows say.
void set_tracking_region(Point global, RgnHandle tracking) {
    WindowRef under = nullptr;
    FindWindow(global, &under);
    EventRecord pointer;
    pointer.where = global;
    const Point local = under ? LocalEvent(under, pointer).where : Point{};
    Region excluded;
    for (window_object* object : windows) {
        if (!IsWindowVisible(object->window)) continue;
        Region region;
        const CursorRegion answer = object->cursor_region(local, object->window == under, &region);
        if (answer == CursorRegion::none) continue;
        const Point corner = LocalEvent(object->window, EventRecord{}).where;
        region.offset(-corner.h, -corner.v);
        if (answer == CursorRegion::exact) {
            *tracking = region;
            return;
        }
        excluded = excluded | region;
    }
    *tracking = *GetGrayRgn() - excluded;
}

void tell_desktop_of_documents() {
    name_window_after(canvas::main_buffer);
    CurrentHost().SetUnsaved(std::ranges::any_of(buffers, [](const canvas* doc) -> bool { return doc->dirty; }));
}

void bring_up_to_date() {
    show_changes();
    if (std::exchange(need_DrawMenuBar, false)) DrawMenuBar();
    for (canvas* doc : buffers)
        doc->dirty.CommandEnds(newest_undo_stamp(doc));
    tell_desktop_of_documents();
    Tessary::Umbrane::Tools::CToolSelector::Instance().DisposeEndedTools();
}

void serve_next_event(EventRecord& event, Region& tracking) {
    if (!were_done && idleParams.sleep_ticks != 0) set_tracking_region(cursor_point, &tracking);
    do {
        idleParams.wait_start = TickCount();
        idleParams.wait_ticks = idleParams.sleep_ticks;
        can_quit = true;
        HoldFiles(full_playback); // they would come between the script and its picture
        WaitNextEvent(everyEvent, &event, idleParams.sleep_ticks, &tracking);
    } while (MainDispatcher::instance().Dispatch(event, &idleParams));
}

} // namespace

void main_loop(bool clean) {
    Region tracking;
    while (!gDoneUmbrane && !CurrentHost().Gone()) {
        EventRecord event;
        outlive_failures(event, bring_up_to_date);
        outlive_failures(event, [&] { serve_next_event(event, tracking); });
    }
    if (clean) clean_up();
}

// --- Steps that the loops of modal dialogs share

bool IsMouseMoved(const EventRecord& event) { return event.what == osEvt && event.message >> 24 == mouseMovedMessage; }

void ActivateCurrentDocument(bool active) {
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (area && area->GetDocWindow()) area->GetDocWindow()->Activate(active);
}

void SuspendOrResume(const EventRecord& event) {
    active_layer = event.message & resumeFlag;
    if (!active_layer && private_scrap_write && write_mac_scrap()) {
        active_layer = true;
        return;
    }
    if (active_layer && (event.message & convertClipboardFlag)) update_private_scrap();
    // The palettes lie within the program's one window, in nobody's way: they stay.
    dispose_global_tool_tip();
    if (active_layer) return ActivateCurrentDocument(true);
    for (const canvas* document : buffers)
        document->GetEditArea()->GetDocWindow()->Activate(false);
}

void ServePens() {
    // While a script plays, the tool and the brush are its own.
    while (!full_playback && tablet && tablet->HasNewProximityEvent())
        process_QzTablet_event(tablet->ProximityChangeHook());
}

// --- One event

MainDispatcher& MainDispatcher::instance() {
    static MainDispatcher dispatcher;
    return dispatcher;
}

namespace {

void Update(WindowRef window) {
    BeginUpdate(window);
    {
        const PortGuard port(GetWindowPort(window));
        EventRecord event;
        event.what = updateEvt;
        event.message = reinterpret_cast<uintptr_t>(window);
        if (window_object* object = find_object(window))
            object->update_event(event);
        else if (const DialogRef dialog = GetDialogFromWindow(window))
            DrawDialog(dialog); // its own loop would not hear of this update any more
    }
    EndUpdate(window);
}

void Activate(const EventRecord& event) {
    if (window_object* object = find_object(reinterpret_cast<WindowRef>(event.message))) object->activate_event(event);
    const WindowRef front = FrontWindow();
    if ((event.modifiers & activeFlag) && front && GetWindowKind(front) > 0) ActivateCurrentDocument(true);
}

// It would stay open below a dialog.
void PutListAway() {
    if (selector_window_object* list = open_list()) list->activate_event({});
}

void ChooseFromMenuBar(const std::function<int32_t()>& select, EventModifiers modifiers) {
    PutListAway();
    set_arrow_cursor();
    update_private_scrap();
    undo_paste_enables();
    deactivate_obj_with_focus();
    commit_edit_window_scale();
    do_menu(select(), static_cast<int16_t>(modifiers), nullptr);
}

// The letter of a menu's title that is pressed with Alt, unless the user has given these keys to a command.
char MenuInitial(const EventRecord& event) {
    constexpr uint32_t kModifiers = cmdKey | shiftKey | optionKey | controlKey;
    const uint16_t alt = UserKeys().Modifiers(desktopAlt);
    const int letter = std::tolower(static_cast<int>(event.message & charCodeMask));
    const bool asks = alt != cmdKey && (event.modifiers & kModifiers) == alt && letter >= 'a' && letter <= 'z';
    return asks && CSCKManager::GetSCKGuid(static_cast<uint32_t>(letter) | uint32_t{alt} << 16).empty()
               ? static_cast<char>(letter)
               : '\0';
}

void Key(const EventRecord& event) {
    constexpr uint32_t kMenuKey = 0x6D10;  // F10
    constexpr uint32_t kPasteKey = 0x7610; // F4
    if (edit_null_active()) return;
    dispose_global_tool_tip(); // the key may open a dialog, below which nothing takes it away
    const uint32_t key = event.message & (charCodeMask | keyCodeMask);
    if (key == kMenuKey && CSCKManager::GetSCKGuid(kMenuKey).empty())
        return ChooseFromMenuBar([] { return MenuSelectByKeyboard(); }, event.modifiers);
    if (const char initial = MenuInitial(event))
        return ChooseFromMenuBar([initial] { return MenuSelectByKeyboard(initial); }, 0);
    if ((event.modifiers & cmdKey) || key == kPasteKey) update_private_scrap(); // the key may paste
    if (selector_window_object* list = open_list(); list && list->key_down_event(event)) return;
    PutListAway();
    edit_key(KeyEvent(event));
}

// A tool that follows the pointer draws by itself; its window's update waits until it has finished.
std::vector<WindowRef> waitingForTool;

bool MustWaitForTool(WindowRef window) {
    const window_object* object = find_object(window);
    if (!object || !member(object, kEditObject) || !edit_null_active()) return false;
    waitingForTool.push_back(window);
    return true;
}

void UpdateAfterTool() {
    if (waitingForTool.empty() || edit_null_active()) return;
    for (const WindowRef window : std::exchange(waitingForTool, {}))
        if (IsValidWindowPtr(window) && IsWindowUpdatePending(window)) Update(window);
}

// A null event: the program plays its script or, once the wait is over, uses the time. True: wait for the rest.
bool Idle(const EventRecord& event, IdleStateParams* idle) {
    if (full_playback) {
        session_idle();
        const uint32_t untilNextToken = global_pbs && global_pbs->resume_tick ? 1 : 0;
        if (idle) idle->sleep_ticks = full_playback ? untilNextToken : kIdleSleep;
        return false;
    }
    if (idle) {
        const uint32_t waited = TickCount() - idle->wait_start;
        if (waited < idle->wait_ticks) {
            idle->sleep_ticks = idle->wait_ticks - waited;
            return true;
        }
        idle->sleep_ticks = kIdleSleep;
    }
    DoIdleWork(event, idle);
    return false;
}

// What the user does puts off the work of quiet times.
void NoteActivity(const EventRecord& event, IdleStateParams& idle) {
    idle.sleep_ticks = 0;
    const bool real = event.what != nullEvent && !IsMouseMoved(event);
    if (!std::exchange(idle.had_event, real) && !real) return;
    idle.idle_work_due = false;
    marquee_animate = false;
    if (event.what != nullEvent && event.what != updateEvt && event.what != osEvt)
        Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), false);
    idle.last_event_ticks = TickCount();
}

} // namespace

int MainDispatcher::Dispatch(const EventRecord& event, IdleStateParams* idle) {
    can_quit = false;
    aborted = false; // who stops some work means that, and not the next command
    if (idle) NoteActivity(event, *idle);
    end_tool_of_space_key();
    UpdateAfterTool();
    // Whatever the user does may decide what can be chosen next.
    if (event.what != nullEvent && event.what != updateEvt && !IsMouseMoved(event)) note_change(Change::commands);
    switch (event.what) {
    case nullEvent:
        ServePens();
        return Idle(event, idle);
    case keyDown:
    case autoKey:
        ServePens(); // a tool that is chosen now isn't for an end that has left
        full_playback ? session_key(event) : Key(event);
        break;
    case mouseDown:
        ServePens();
        full_playback ? session_mouse_event(event) : do_mouse_down(event);
        break;
    case mouseUp:
        if (mouse_up_object) mouse_up_object->mouse_up_event(LocalEvent(mouse_up_object->window, event));
        break;
    case updateEvt:
        if (MustWaitForTool(reinterpret_cast<WindowRef>(event.message))) return Idle(event, idle);
        Update(reinterpret_cast<WindowRef>(event.message));
        break;
    case activateEvt:
        Activate(event);
        break;
    case osEvt:
        if (event.message >> 24 == suspendResumeMessage) SuspendOrResume(event);
        if (!IsMouseMoved(event)) break;
        ServePens();
        if (idle && idle->wait_ticks == 0) return Idle(event, idle);
        if (idle) idle->sleep_ticks = kIdleSleep;
        DoIdleWork(event, idle);
        break;
    case kHighLevelEvent:
        PutListAway();
        AEProcessAppleEvent(&event);
        break;
    default:
        break;
    }
    return 0;
}

// By its small dot, which leaves no trace of it.
static void tell_if_toolbox_closed(WindowRef window) {
    constexpr int16_t kWayBack = 416;
    const palette* p = find_palette(window);
    if (p && p->number == PaletteNumber::Tools) show_hint_once(kWayBack);
}

void do_mouse_down(const EventRecord& event) {
    WindowRef window = nullptr;
    const WindowPartCode part = FindWindow(event.where, &window);
    window_object* object = find_object(window);
    mouse_up_object = nullptr;
    if (part == inMenuBar) {
        ChooseFromMenuBar([&event] { return MenuSelect(event.where); }, event.modifiers);
        return;
    }
    const PressClosesList closes(object);
    if (!object) return deactivate_obj_with_focus();
    switch (part) {
    case inContent:
        mouse_up_object = object;
        SetPortWindowPort(window);
        object->mouse_down_event(LocalEvent(window, event));
        break;
    case inDrag:
        object->drag(event);
        break;
    case inGrow:
        object->grow(event);
        break;
    case inGoAway:
        set_arrow_cursor();
        if (TrackGoAway(window, event.where)) {
            object->go_away();
            tell_if_toolbox_closed(window);
        }
        break;
    case inZoomIn:
    case inZoomOut:
        set_arrow_cursor();
        if (TrackBox(window, event.where, part)) object->zoom(part == inZoomOut);
        break;
    default:
        break;
    }
}

void UpdateWindow(WindowRef window) { Update(window); }

void MainDispatcher::HandleOldUpdateEvents() {
    EventRecord event;
    uintptr_t last = 0;
    while (GetNextEvent(updateMask, &event) && event.message != last) {
        last = event.message;
        Update(reinterpret_cast<WindowRef>(event.message));
    }
}

// --- Events that the application gets as a whole

namespace {

OSStatus MenuOpens(EventHandlerCallRef, EventRef event, void*) {
    const auto menu = EventParameter<MenuRef>(event, kEventParamDirectObject, typeMenuRef);
    if (!menu) return eventNotHandledErr;
    if (menu == GetMenuInfo(kTemplatesMenu).menu) build_templates_menu(); // one may have been saved since
    UpdateMenuRef(menu);
    return eventNotHandledErr;
}

OSStatus WheelTurns(EventHandlerCallRef, EventRef event, void*) {
    const auto where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint);
    const auto notches = EventParameter<int32_t>(event, kEventParamMouseWheelDelta, typeSInt32);
    WindowRef window = nullptr;
    FindWindow(where, &window);
    if (palette_wheel(where, -notches) || GetDialogFromWindow(window)) return noErr;
    HandleMouseWheel(where, EventParameter<uint32_t>(event, kEventParamKeyModifiers, typeUInt32), notches,
                     EventParameter<uint16_t>(event, kEventParamMouseWheelAxis, typeMouseWheelAxis));
    return noErr;
}

constexpr double kLook = 0.1;
EventLoopTimerRef refusal = nullptr;

// It waits until the hand rests, or the rest of the word would be typed into the message; but only as long as the text
// is in hand: who paints by then would wonder.
void tell_of_refused_letter(EventLoopTimerRef timer, void*) {
    constexpr uint32_t kRest = 30; // ticks
    const bool types =
        IsHandOnKeys() || is_typing() || is_typing_in_palette() || GetDialogFromWindow(FrontNonFloatingWindow());
    const bool rests = !Button() && (!types || TickCount() - LastInputTicks() >= kRest);
    if (!rests) return void(SetEventLoopTimerNextFireTime(timer, kLook));
    stop_alert(kLetterNotKept);
    RemoveEventLoopTimer(std::exchange(refusal, nullptr));
}

// Letters that a text or a name can't hold.
void refuse_letters(bool pasted) {
    if (pasted) return void(note_alert(kLettersReplaced));
    if (!refusal) InstallEventLoopTimer(GetMainEventLoop(), kLook, 0, tell_of_refused_letter, nullptr, &refusal);
}

// The documents keep the order in which they lay, whichever of them was clicked.
OSStatus ProgramComesToFront(EventHandlerCallRef, EventRef, void*) {
    active_layer = true; // a dialog that is open keeps the news from the main loop
    apply_window_background();
    for (const UmbrEditArea* area : windows_on_menu)
        if (area) BringToFront(area->GetWindow());
    if (const UmbrEditArea* current = UmbrEditArea::GetCurrent()) SelectWindow(current->GetWindow());
    return eventNotHandledErr;
}

} // namespace

void InstallApplicationEventHandlerOnAppTarget() {
    SetDocumentTyping({.caret = typing_caret, .refuse = refuse_letters});
    SetKeysOfPress(counts_in_press);
    apply_window_background();
    const auto install = [](EventHandlerUPP handler, std::initializer_list<EventTypeSpec> types) {
        InstallApplicationEventHandler(handler, types.size(), types.begin(), nullptr, nullptr);
    };
    install(MenuOpens, {{kEventClassMenu, kEventMenuPopulate}});
    install(WheelTurns, {{kEventClassMouse, kEventMouseWheelMoved}});
    install(ProgramComesToFront, {{kEventClassApplication, kEventAppActivated}});
}

// What dialogs, alerts and the pointer ask of the program around them. Without it they work alone.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"

#include <functional>
#include <string>
#include <string_view>

struct DialogHooks {
    void (*alert_comes)() = [] {};
    void (*before_waiting)() = [] {};     // a dialog waits for the next event
    void (*pointer_changes)() = [] {};    // before it gets another picture
    void (*modal)(bool on) = [](bool) {}; // a modal dialog opens or closes; they may nest
    void (*other_event)(const EventRecord&, DialogRef) = [](const EventRecord&, DialogRef) {}; // not the dialog's own
    char (*end_beside)() = [] { return '\0'; }; // ends the typing or the choice outside the dialog that takes the keys
    void (*update_window)(WindowRef) = [](WindowRef) {};
    WindowRef (*document_window)() = []() -> WindowRef { return nullptr; }; // the current one
    bool (*script_plays)() = [] { return false; };
    bool (*replace_file)(const std::string& path, const std::function<bool()>& make) = // false when none was made
        [](const std::string&, const std::function<bool()>& make) { return make(); };
    std::string (*with_keys)(std::string_view) = [](std::string_view text) { return std::string(text); }; // in force
};
extern DialogHooks dialog_hooks;

// For ModalDialog: what lies behind is drawn, too. Right after the start nothing has been yet.
bool draws_others(DialogRef dialog, EventRecord* event, DialogItemIndex*);

// While a modal dialog is up nothing in the menu bar can be chosen.
class ModalMenus {
public:
    [[nodiscard]] ModalMenus() { dialog_hooks.modal(true); }
    ModalMenus(const ModalMenus&) = delete;
    ModalMenus& operator=(const ModalMenus&) = delete;
    ~ModalMenus() { dialog_hooks.modal(false); }
};

// What the pages of the preferences share: they take each other's place on the screen, and a pop-up leads from one to
// the next. Changes are made to copies, which all pages work on and which count only when the user accepts them.
#pragma once

#include "Platform/Host/KeyTable.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/BrushTracking.h"

#include <functional>

enum class PreferencePage : int16_t { general = 1, brushTracking, memory, accepted, cancelled };

class PageDialog {
public:
    // `pages` is the item with the pop-up of the pages.
    PageDialog(int16_t dialogID, PreferencePage page, int16_t pages);
    ~PageDialog();
    PageDialog(const PageDialog&) = delete;
    PageDialog& operator=(const PageDialog&) = delete;

    DialogRef Dialog() const { return dialog; } // null when it could not be loaded

    // Shows the page until the user leaves it, and tells where to. `hit` gets all other items; `complete` may keep the
    // user from leaving other than by Cancel.
    PreferencePage Run(const std::function<void(int16_t item, const EventRecord& event)>& hit,
                       const std::function<bool()>& complete = {});

private:
    const ModalMenus menus;
    DialogRef dialog;
    PreferencePage page;
    int16_t pages;
};

// The lines between groups of items.
void draw_separator_line_proc(DialogRef dialog, DialogItemIndex item);

// The pages.
PreferencePage prefs_dialog(prefs_record& edited, KeyRoles& keys);
PreferencePage set_scaling(BrushTracking& edited);
PreferencePage do_memory_prefs(prefs_record& edited);

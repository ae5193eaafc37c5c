/*
 * Holds the hooks; draws_others passes on other windows' updates and claims no event.
 */
#include "Source/Dialogs/DialogHooks.h"

constinit DialogHooks dialog_hooks;

bool draws_others(DialogRef dialog, EventRecord* event, DialogItemIndex*) {
    if (event->what == updateEvt && !IsDialogEvent(event)) dialog_hooks.other_event(*event, dialog);
    return false;
}

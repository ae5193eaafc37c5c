/*
 * Runs one page of the preferences as a modal loop and returns where to go next: another page,
 * accepted or cancelled. The destructor stores the dialog's position and the next constructor
 * applies it, so the pages follow each other in one place.
 */
#include "Source/Shell/PreferencePages.h"

#include "Platform/Look/Look.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Shell/EventLoop.h"

namespace {

// The place of all pages, from the first to the last time that one is shown.
struct {
    int16_t left = 0, top = 0;
    bool known = false;
} place;

} // namespace

PageDialog::PageDialog(int16_t dialogID, PreferencePage page, int16_t pages)
    : dialog(GetPositionDialogNoShow(dialogID, nullptr, kFirstWindow, 35)), page(page), pages(pages) {
    set_arrow_cursor();
    if (!dialog) return;
    if (place.known) SetDialogPosition(dialog, place.left, place.top);
    SetControlValue(ItemControl(dialog, pages), static_cast<int16_t>(page));
}

PageDialog::~PageDialog() {
    if (!dialog) return;
    GetDialogPosition(dialog, &place.left, &place.top);
    place.known = true;
    DisposeDialog(dialog);
}

PreferencePage PageDialog::Run(const std::function<void(int16_t, const EventRecord&)>& hit,
                               const std::function<bool()>& complete) {
    ShowWindow(GetDialogWindow(dialog));
    for (EventRecord event;;) {
        const int16_t item = WaitForItem(dialog, &event);
        if (item == kStdCancelItemIndex) return PreferencePage::cancelled;
        const auto chosen = static_cast<PreferencePage>(GetControlValue(ItemControl(dialog, pages)));
        // Picking the page already shown goes to `hit` like an ordinary item; only OK or a
        // different page gets as far as `complete`.
        if (item != kStdOkItemIndex && (item != pages || chosen == page)) {
            hit(item, event);
            continue;
        }
        if (!complete || complete()) return item == kStdOkItemIndex ? PreferencePage::accepted : chosen;
        // Refused: the pop-up may already name the other page and has to name this one again.
        SetControlValue(ItemControl(dialog, pages), static_cast<int16_t>(page));
    }
}

void draw_separator_line_proc(DialogRef dialog, DialogItemIndex item) { Look::separator(ItemArea(dialog, item)); }

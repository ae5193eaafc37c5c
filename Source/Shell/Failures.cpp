#include "Source/Shell/Failures.h"

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Controls.h"

#include <exception>
#include <new>

namespace {

// What fails while the program rests would fail again and again: it is told once.
bool is_worth_telling(const EventRecord& cause, const std::string& failure) {
    static std::string told;
    const bool asked_for = cause.what != nullEvent && cause.what != updateEvt && cause.what != osEvt;
    return asked_for || std::exchange(told, failure) != failure;
}

void tell(const std::exception& failure) {
    constexpr int16_t kNoMemory = 11, kFailed = 830;
    ParamTextUTF8(3, failure.what());
    stop_alert(dynamic_cast<const std::bad_alloc*>(&failure) ? kNoMemory : kFailed);
}

} // namespace

void end_what_failed() {
    wk_abandon();
    done_with_undo();
    end_any_playback();
    while (const DialogRef left = GetDialogFromWindow(FrontNonFloatingWindow()))
        DisposeDialog(left);
}

void outlive_failures(const EventRecord& cause, const std::function<void()>& work) {
    try {
        return work();
    } catch (const std::exception& failure) {
        std::fprintf(stderr, "Umbrane could not go on with this: %s\n", failure.what());
        try {
            end_what_failed();
            if (is_worth_telling(cause, failure.what())) tell(failure);
        } catch (const std::exception&) { // there isn't even room for the message; the next event may make some
        }
    }
}

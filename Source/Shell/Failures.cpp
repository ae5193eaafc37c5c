#include "Source/Shell/Failures.h"

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/Scripting/Controls.h"

#include <exception>
#include <new>

namespace {

// What fails while the program rests would fail again and again: it is told once.
bool is_worth_telling(bool asked_for, const Failure& failure) {
    static std::string told;
    return asked_for || std::exchange(told, failure.text) != failure.text;
}

void tell(const Failure& failure) {
    constexpr int16_t kNoMemory = 11, kFailed = 830;
    ParamTextUTF8(3, failure.text);
    stop_alert(failure.of_memory ? kNoMemory : kFailed);
}

} // namespace

std::optional<Failure> failure_of(const std::function<void()>& work) {
    try {
        work();
        return {};
    } catch (const std::bad_alloc& failure) {
        return Failure{failure.what(), true};
    } catch (const std::exception& failure) {
        return Failure{failure.what()};
    } catch (const char* failure) {
        return Failure{failure};
    }
}

void end_what_failed() {
    failure_of(abandon_press);
    wk_abandon();
    done_with_undo();
    end_any_playback();
    while (const DialogRef left = GetDialogFromWindow(FrontNonFloatingWindow()))
        DisposeDialog(left);
}

void outlive_failures(const EventRecord& cause, const std::function<void()>& work) {
    const uint32_t press = LastPressNumber();
    const std::optional<Failure> failure = failure_of(work);
    if (!failure) return;
    // A press on a picture is served before there is an event for the program.
    const bool asked_for =
        LastPressNumber() != press || (cause.what != nullEvent && cause.what != updateEvt && cause.what != osEvt);
    std::fprintf(stderr, "Umbrane could not go on with this: %s\n", failure->text.c_str());
    // There may not even be room for the message; the next event may make some.
    failure_of(end_what_failed);
    failure_of([&] {
        if (is_worth_telling(asked_for, *failure)) tell(*failure);
    });
}

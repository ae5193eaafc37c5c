/*
 * Answers the Apple events by which the system and the program itself ask for opening, printing,
 * quitting, screen changes and the welcome screen. InstallAppleEventHandlers ties each event to
 * its handler and must run before events can arrive here. Two flags carry state between events:
 * whether the first one has been handled, and whether the welcome screen may show. SendAppleEvent
 * is the sending side, and follow_screen runs the display handler without any event.
 */
#include "Source/Shell/AppleEventHandlers.h"

#include "Platform/Events/LateInput.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/StartFacts.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/ShowChanges.h"
#include "Source/Shell/StartUp.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"

namespace {

bool first_apple_event = false;      // the program has been told what it was started for
bool can_show_welcome_screen = true; // a program that was started with a document skips it once

// The attribute exists while a required parameter is still unread, so ask only after reading those
// the handler knows. Any result but "not found", other errors included, counts as missed.
bool MissedAnyParameters(const AppleEvent* event) {
    return AEGetAttributePtr(event, keyMissedKeywordAttr, typeKeyword, nullptr, nullptr, 0, nullptr) !=
           errAEDescNotFound;
}

void say_not_found(const AEDescList& files, int32_t index) {
    // The buffer is zeroed and one byte is held back, so the path stays terminated even when it is
    // cut off or can't be read.
    std::string path(4096, '\0');
    AEGetNthPtr(&files, index, typeUTF8Text, nullptr, nullptr, path.data(), path.size() - 1, nullptr);
    say_of_file(kFileGone, path.c_str());
}

OSErr do_open_and_print(const AppleEvent* event, bool print) {
    SetFrontProcess(&gOurSN);
    AEDescList files;
    // Asking for a list turns a single file into a list of one, so the loop below serves both.
    if (const OSErr error = AEGetParamDesc(event, keyDirectObject, typeAEList, &files)) return error;
    OSErr error = MissedAnyParameters(event) ? OSErr{errAEParamMissed} : OSErr{noErr};
    int32_t count = 0;
    if (error == noErr) error = AECountItems(&files, &count);
    // An event with files holds back the next request for the welcome screen; an empty one allows
    // it.
    can_show_welcome_screen = count == 0;
    // Who starts the program again without a file finds it as at any start.
    if (count == 0 && buffers.empty() && prefs.show_welcome) do_welcome_screen(0, true);
    bool firstPrint = true;
    AlertsTogether together;
    // Apple event lists count from 1. A file that can't be resolved is reported and the others are
    // still opened.
    for (int32_t i = 1; i <= count && error == noErr; ++i) {
        FSRef file;
        if (AEGetNthPtr(&files, i, typeFSRef, nullptr, nullptr, &file, sizeof file, nullptr) == noErr)
            auto_open_file(&file, print, !first_apple_event, &firstPrint);
        else
            say_not_found(files, i);
    }
    AEDisposeDesc(&files);
    together.Tell();
    return error;
}

template <bool print>
OSErr OpenOrPrint(const AppleEvent* event, AppleEvent*, intptr_t) {
    const OSErr error = do_open_and_print(event, print);
    // Set only after the work, so that all files of the first event are opened as belonging to the
    // start.
    first_apple_event = true;
    return error;
}

OSErr aevt_no_docs(const AppleEvent* event, AppleEvent*, intptr_t) {
    first_apple_event = true;
    SetFrontProcess(&gOurSN);
    return MissedAnyParameters(event) ? OSErr{errAEParamMissed} : OSErr{noErr};
}

OSErr aevt_quit(const AppleEvent* event, AppleEvent* reply, intptr_t) {
    if (MissedAnyParameters(event)) return errAEParamMissed;
    can_quit = true;
    if (quit_check()) return noErr;
    const int32_t cancelled = userCanceledErr;
    // A refused quit is also written into the reply, so that the sender learns that it was
    // cancelled.
    AEPutParamPtr(reply, keyErrorNumber, 'long', &cancelled, sizeof cancelled);
    return userCanceledErr;
}

OSErr aevt_display(const AppleEvent*, AppleEvent*, intptr_t) {
    // The monitors come first, because palettes and windows are then fitted to them. The
    // parameters must stay unused: follow_screen passes null for them.
    Monitors::instance().recalculate();
    NotifyLayouts(Tessary::Umbrane::Framework::Messages::kMainFrame_Resize);
    palettes_follow_screen();
    centre_welcome_screen();
    insure_palettes_visibility();
    fit_edit_windows();
    WindowsHaveSettled();
    return noErr;
}

// The truth value that an event carries; without one it stays. An error when there is something else.
OSErr GetTruth(const AppleEvent* event, bool* value) {
    AEDesc object;
    // The wildcard leaves the value in the type it was sent in, so the test below sees the real
    // type. Only a one-byte 'bool' passes; the caller's value changes only on success.
    if (AEGetParamDesc(event, keyDirectObject, typeWildCard, &object) != noErr) return noErr;
    uint8_t byte = 0;
    const bool good = object.descriptorType == 'bool' && AEGetDescDataSize(&object) == sizeof byte &&
                      AEGetDescData(&object, &byte, sizeof byte) == noErr;
    AEDisposeDesc(&object);
    if (!good) return errAECoercionFail;
    *value = byte != 0;
    return noErr;
}

OSErr aevt_showWelcome(const AppleEvent*, AppleEvent*, intptr_t) {
    // The exchange uses up the refusal: after a start with documents the first request does
    // nothing and the next one shows the screen.
    if (std::exchange(can_show_welcome_screen, true)) do_welcome_screen(0, true);
    return noErr;
}

OSErr aevt_hideWelcome(const AppleEvent* event, AppleEvent*, intptr_t) {
    // Starts from the present preference, so an event without a value closes the window and leaves
    // the preference as it was.
    bool hides = !prefs.show_welcome;
    if (const OSErr error = GetTruth(event, &hides)) return error;
    prefs.show_welcome = !hides;
    dispose_welcome_screen();
    return noErr;
}

OSErr aevt_closeAllDocuments(const AppleEvent* event, AppleEvent*, intptr_t) {
    bool silently = false;
    if (const OSErr error = GetTruth(event, &silently)) return error;
    close_all_documents(!silently);
    return noErr;
}

OSErr aevt_queuedAction(const AppleEvent*, AppleEvent*, intptr_t) {
    do_queued_welcome_action();
    return noErr;
}

} // namespace

void InstallAppleEventHandlers() {
    constexpr struct {
        AEEventClass eventClass;
        AEEventID id;
        AEEventHandlerUPP handler;
    } handlers[] = {
        {kCoreEventClass, kAEOpenApplication, aevt_no_docs},
        {kCoreEventClass, kAEOpenDocuments, OpenOrPrint<false>},
        {kCoreEventClass, kAEPrintDocuments, OpenOrPrint<true>},
        {kCoreEventClass, kAEQuitApplication, aevt_quit},
        {kCoreEventClass, kAESystemConfigNotice, aevt_display},
        {kOwnEvents, kShowWelcome, aevt_showWelcome},
        {kOwnEvents, kHideWelcome, aevt_hideWelcome},
        {kOwnEvents, kCloseAllDocuments, aevt_closeAllDocuments},
        {kOwnEvents, kQueuedAction, aevt_queuedAction},
    };
    for (const auto& [eventClass, id, handler] : handlers)
        AEInstallEventHandler(eventClass, id, handler, 0, false);
}

// Only looks at the queue; the waiting events stay in it.
bool desktop_waits() { return IsAppleEventWaiting(kAEQuitApplication) || IsAppleEventWaiting(kAEOpenDocuments); }

void follow_screen() {
    if (!FollowScreenSize()) return;
    aevt_display(nullptr, nullptr, 0);
    show_changes();
}

void SendAppleEvent(AEEventClass eventClass, AEEventID id, const ProcessSerialNumber& target, DescType type,
                    const void* data, size_t size) {
    AEAddressDesc address;
    AppleEvent event, reply;
    if (AECreateDesc(typeProcessSerialNumber, &target, sizeof target, &address) != noErr) return;
    OSErr error = AECreateAppleEvent(eventClass, id, &address, kAutoGenerateReturnID, kAnyTransactionID, &event);
    // With typeNull no direct object is sent, and a handler using GetTruth then keeps its default.
    if (error == noErr && type != typeNull) error = AEPutParamPtr(&event, keyDirectObject, type, data, size);
    // No reply is asked for, so the call doesn't wait for the receiver, and failures are not
    // reported to the caller.
    if (error == noErr) AESend(&event, &reply, kAENoReply, kAENormalPriority, -1, nullptr, nullptr);
    AEDisposeDesc(&event);
    AEDisposeDesc(&address);
}

void insure_palettes_visibility() {
    for (const window_object* object : windows) {
        if (!member(object, kMenuWindowObject)) continue;
        Rect bounds;
        GetWindowBounds(object->window, kWindowContentRgn, &bounds);
        // A palette is moved only when ensureVisible answers true, to the corner that bounds then
        // holds; the last argument of MoveWindow also brings it to the front.
        if (Monitors::instance().ensureVisible(bounds, false))
            MoveWindow(object->window, bounds.left, bounds.top, true);
    }
}

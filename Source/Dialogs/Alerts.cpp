/*
 * Shows messages and alert resources, logs them, or holds them back. ShowMessage fills in the
 * parameter texts and the name of the file in hand, then logs the message, adds it to the waiting
 * list or passes it to ShowAlert, which centres the alert and starts it through Run. ShowPlain
 * goes to Run directly, without asking for a monitor. The keys and default button of the alert in
 * front are kept in open_alert, because the event filter is a plain function and cannot carry
 * them.
 */
#include "Source/Dialogs/Alerts.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Monitors.h"

#include <cstring>
#include <fstream>

bool NoAlerts = false;

namespace {

constexpr int16_t kGeneralAlert = 6;
constexpr int16_t kChoiceAlert = 146;
constexpr int16_t kPluginMessages = 25;
constexpr int16_t kPluginDetails = 27;
constexpr int16_t kScriptErrors = 32;

// Goes up once for each alert: in Log, in Run, or when a message joins the waiting list.
int alert_count = 0;

std::string file_in_hand;                        // its name, while one is read
std::optional<std::vector<std::string>> waiting; // messages that come together

// The alert that is open. Another may come while what lies behind is drawn.
struct OpenAlert {
    ModalFilterUPP keys = nullptr;      // in place of the usual ones
    int16_t def_item = kStdOkItemIndex; // the button that Return presses
} open_alert;

// Answers Escape with button 2, and Return or Enter with the default button, provided that button
// exists and is active. Any other event gives false and leaves the item alone.
bool usual_keys(DialogRef dialog, EventRecord* event, int16_t* item) {
    if (event->what != keyDown) return false;
    const int character = static_cast<int>(event->message & 0xFF);
    int16_t hit = 0;
    if (character == 27) hit = kStdCancelItemIndex;
    if (character == 13 || character == 3) hit = open_alert.def_item;
    ControlRef button = nullptr;
    if (hit == 0 || !IsActiveButton(dialog, hit) || GetDialogItemAsControl(dialog, hit, &button) != noErr) return false;
    HiliteControl(button, kControlButtonPart);
    Delay(8, nullptr);
    HiliteControl(button, kControlNoPart);
    *item = hit;
    return true;
}

int16_t Log(const std::string& line) {
    ++alert_count;
    std::ofstream(FolderPath(kPreferencesFolderType) + "/alert_log.txt", std::ios::app) << line << '\n';
    return kStdOkItemIndex;
}

// The fixed part of an 'ALRT' record; the items follow from another resource.
struct AlertTemplate {
    Rect bounds;
    int16_t items;
    uint16_t stages;
};
constexpr uint16_t kSecondItemIsDefault = 8; // of the first stage

using AlertCall = DialogItemIndex (*)(int16_t, ModalFilterUPP);

int16_t Run(AlertCall show, int16_t id, const OpenAlert& alert) {
    dialog_hooks.alert_comes();
    // Drawing behind this alert may bring up another, which needs its own keys and must give these
    // back when it ends.
    const OpenAlert outer = std::exchange(open_alert, alert);
    ++alert_count;
    const ModalMenus menus;
    const int16_t hit = show(id, [](DialogRef dialog, EventRecord* event, int16_t* item) {
        return draws_others(dialog, event, item) ||
               (open_alert.keys ? open_alert.keys : usual_keys)(dialog, event, item);
    });
    open_alert = outer;
    return hit;
}

int16_t ShowAlert(AlertCall show, int16_t id, ModalFilterUPP keys = nullptr) {
    if (NoAlerts) return Log("Alert number '" + std::to_string(id) + "' was triggered.");
    Handle resource = GetResource('ALRT', id);
    if (!resource || GetHandleSize(resource) < static_cast<int32_t>(sizeof(AlertTemplate))) {
        if (show == StopAlert)
            SysBeep(1);
        else
            error("ALRT not found");
        return kStdCancelItemIndex;
    }
    AlertTemplate alert;
    std::memcpy(&alert, *resource, sizeof alert);
    const Rect& monitor = Monitors::instance().getActive();
    const int width = RectWidth(&alert.bounds), height = RectHeight(&alert.bounds);
    // An alert 400 wide on a monitor from 0 to 1920 starts at 760.
    const int left = monitor.left + (RectWidth(&monitor) - width) / 2;
    const int top = monitor.top + (RectHeight(&monitor) - height) / 2;
    alert.bounds = {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
                    static_cast<int16_t>(left + width)};
    // The alert call gets only the id, so the new bounds go into the loaded resource before it
    // starts.
    std::memcpy(*resource, &alert.bounds, sizeof alert.bounds);

    set_arrow_cursor();
    // A first stage of 0xD has the bit and makes button 2 the default; 0x5 lacks it, which leaves
    // button 1.
    return Run(show, id, {keys, alert.stages & kSecondItemIsDefault ? kStdCancelItemIndex : kStdOkItemIndex});
}

// A message, which may have places for the parameter texts, as the first of them in one of the two general alerts.
int16_t ShowMessage(AlertCall show, int16_t id, const std::string& message) {
    std::string text = SubstituteParamText(message);
    // A text that already names the file, perhaps through a parameter, is left alone. With no file
    // in hand the name is empty, which is found in any text, so nothing is put in front.
    if (text.find(file_in_hand) == text.npos) text = "\u201C" + file_in_hand + "\u201D: " + text;
    if (NoAlerts) return Log("Alert: " + text);
    // An alert with a choice cannot wait, since its caller needs the real answer. A message that
    // waits answers 1 straight away.
    if (waiting && id == kGeneralAlert) {
        ++alert_count;
        waiting->push_back(text);
        return kStdOkItemIndex;
    }
    ParamTextUTF8(0, text);
    return ShowAlert(show, id);
}

int16_t ShowListed(AlertCall show, int16_t id, int16_t message, int16_t list = kMessageList) {
    return ShowMessage(show, id, dialog_hooks.with_keys(UTF8FromMacRoman(IndexedString(list, message))));
}

// Alerts that may come before the program has found its screen.
void ShowPlain(ConstStr255Param message) {
    const std::string text = SubstituteParamText(UTF8FromPascal(message));
    if (NoAlerts) return void(Log("Alert: " + text));
    ParamTextUTF8(0, text);
    // Comes up at once even while other messages wait, with the usual keys and button 1 as the
    // default.
    Run(StopAlert, kGeneralAlert, {});
}

} // namespace

int alerts_so_far() { return alert_count; }

// Without a slash rfind gives npos, and adding 1 makes that 0, so the whole path is the name.
// Keeping the previous name lets these objects nest.
AlertsAboutFile::AlertsAboutFile(const std::string& path)
    : previous(std::exchange(file_in_hand, path.substr(path.rfind('/') + 1))) {}
AlertsAboutFile::~AlertsAboutFile() { file_in_hand = previous; }

// There is one list, so only one of these should live at a time; texts not told by its end are
// dropped.
AlertsTogether::AlertsTogether() { waiting.emplace(); }
AlertsTogether::~AlertsTogether() { waiting.reset(); }
void AlertsTogether::Tell() {
    constexpr size_t kMostShown = 12;
    // Takes the list away first, so an alert that comes while this one is open is shown by itself.
    // The list must still be there, so call Tell once at most for each object.
    const std::vector<std::string> texts = *std::exchange(waiting, std::nullopt);
    if (texts.empty()) return;
    std::string all = texts[0];
    for (size_t i = 1; i < std::min(texts.size(), kMostShown); ++i)
        all += "\n\n" + texts[i];
    // Of 15 texts 12 are shown, followed by "And 3 more." Each was counted when it came, so
    // nothing is counted here.
    if (texts.size() > kMostShown) all += "\n\nAnd " + std::to_string(texts.size() - kMostShown) + " more.";
    dialog_hooks.alert_comes();
    set_arrow_cursor();
    const ModalMenus menus;
    AskQuestion(Look::Sign::stop, all, {"OK"}, 1, draws_others);
}

int16_t stop_alrt(int16_t id) { return ShowAlert(StopAlert, id); }
int16_t caution_alrt(int16_t id) { return ShowAlert(CautionAlert, id); }
int16_t caution_alrt(int16_t id, ModalFilterUPP keys) { return ShowAlert(CautionAlert, id, keys); }
int16_t note_alrt(int16_t id) { return ShowAlert(NoteAlert, id); }

int16_t stop_alert(int16_t list, int16_t index, const unsigned char* given) {
    return given ? ShowMessage(StopAlert, kGeneralAlert, UTF8FromPascal(given))
                 : ShowListed(StopAlert, kGeneralAlert, index, list);
}

std::string message_text(int16_t message) { return IndexedString(kMessageList, message); }

int16_t stop_alert(int16_t message) { return stop_alert(kMessageList, message, nullptr); }
int16_t say_of_file(int16_t message, const char* path) {
    const std::string whole = path, name = whole.substr(whole.rfind('/') + 1);
    ParamTextUTF8(1, name);
    ParamTextUTF8(3, name);
    return stop_alert(message);
}
int16_t note_alert(int16_t message) { return ShowListed(NoteAlert, kGeneralAlert, message); }
int16_t caution_alert(int16_t message) { return ShowListed(CautionAlert, kGeneralAlert, message); }
int16_t stop_cancel_alert(int16_t message) { return ShowListed(StopAlert, kChoiceAlert, message); }

void error(const char* message) { ShowPlain(PStr(message)); }

void error_scripting(int16_t number) {
    Str255 text;
    GetIndString(text, kScriptErrors, number);
    ShowPlain(text);
}

// Each pass fills the first %c still left, from the highest byte of the code down: 'ABCD' puts A
// in the first place and D in the fourth.
int16_t note_alert_plugin(int16_t message, OSType code, const char* detail) {
    Str255 format;
    GetIndString(format, kPluginMessages, message);
    std::string text = p2string(format);
    // The format takes the four characters of the code, one after another.
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const size_t place = text.find("%c"); place != std::string::npos)
            text.replace(place, 2, 1, static_cast<char>(code >> shift));
    // Added after the loop, so that a %c in the detail is not taken for a place.
    if (detail) text += detail;
    return ShowMessage(NoteAlert, kGeneralAlert, UTF8FromMacRoman(text));
}

OSType unimplemented_msg(int16_t message, OSType code, const char* name) {
    Str255 format;
    GetIndString(format, kPluginDetails, 3);
    // The filled text lives until the call has returned, so the pointer into it holds.
    note_alert_plugin(message, code, filled_text(p2string(format), {name}).c_str());
    return '!IMP';
}

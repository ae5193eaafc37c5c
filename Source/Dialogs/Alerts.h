// Messages and simple questions. Unless said otherwise, calls return the number of the button that ended the alert:
// 1 is the first one, 2 cancels.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct Dialog;
struct EventRecord;

// While set, alerts are appended to the alert log instead of shown, and answer 1.
extern bool NoAlerts;
int alerts_so_far(); // shown or logged

// The string list of the messages, and those of them that several areas use.
inline constexpr int16_t kMessageList = 1;
inline constexpr int16_t kUntitledMessage = 6;
inline constexpr int16_t kNoMemoryMessage = 11;
inline constexpr int16_t kTooLargeMessage = 20; // a document would be
inline constexpr int16_t kEmptyPictureMessage = 43;
inline constexpr int16_t kDiskErrorMessage = 75;
inline constexpr int16_t kKilobytesMessage = 83, kMegabytesMessage = 84;
inline constexpr int16_t kCannotUndoMessage = 249; // no memory for a change and its undo
std::string message_text(int16_t message);         // in Mac Roman

// A message in the general alert. The other parameter texts keep what ParamText set.
int16_t stop_alert(int16_t message);
int16_t note_alert(int16_t message);
int16_t caution_alert(int16_t message);
int16_t stop_cancel_alert(int16_t message); // with a Cancel button
// The given text, or without one an entry of any string list.
int16_t stop_alert(int16_t list, int16_t index, const unsigned char* text);
// A message whose ^1 or ^3 is the name of a file, in whatever letters.
int16_t say_of_file(int16_t message, const char* path);

// While it lives, messages name the file that they are about.
class AlertsAboutFile {
public:
    explicit AlertsAboutFile(const std::string& path);
    AlertsAboutFile(const AlertsAboutFile&) = delete;
    AlertsAboutFile& operator=(const AlertsAboutFile&) = delete;
    ~AlertsAboutFile();

private:
    std::string previous;
};
// While it lives, messages that ask nothing wait for Tell, which shows them together.
class AlertsTogether {
public:
    AlertsTogether();
    AlertsTogether(const AlertsTogether&) = delete;
    AlertsTogether& operator=(const AlertsTogether&) = delete;
    ~AlertsTogether();
    void Tell(); // may fail, as the pictures behind the messages are redrawn
};

// An alert resource by its id, centred on the active monitor. A missing resource answers 2.
int16_t stop_alrt(int16_t id);
int16_t caution_alrt(int16_t id);
// The same with keys of its own.
int16_t caution_alrt(int16_t id, bool (*keys)(Dialog*, EventRecord*, int16_t* item));
int16_t note_alrt(int16_t id);

// A text of the program's own, cut at 255 characters.
void error(const char* message);
// An error of the script player: an entry of string list 32.
void error_scripting(int16_t number);
// A plug-in's message (string list 25) with its error code and, when there is one, a detail.
int16_t note_alert_plugin(int16_t message, OSType code, const char* detail);
// Says that a plug-in asked for something that is not there; always returns '!IMP'.
OSType unimplemented_msg(int16_t message, OSType code, const char* name);

// The dialogs in which the user chooses, deletes, imports and exports scripts, and says how they are recorded.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct session_channel;

// The chosen script's number, -1 for none. button_title is a message of string list 1 in place of "Play"; window_title
// an entry of string list 400. -1 keeps what the dialog has.
int16_t slib_dialog(int16_t button_title, int16_t window_title);
void do_playback_script(); // chooses a script and plays it
void execute_recording();  // plays the script whose name ends with a backslash and the next key pressed

// Asks for the name of a script or a brush look, as the SessionUse says, until it is free or may be used again.
bool choose_session_name(unsigned char* name, int16_t use);

// Where the user wishes, as a text that can be imported again; false when he cancels or it can't be written.
inline constexpr int16_t kExportScript = 231; // the chooser's prompt, a message of string list 1
bool save_as_text(session_channel& session, const std::string& name = {}, int16_t prompt = kExportScript);

void session_options();

extern bool record_state; // a full recording starts with the state of the brush

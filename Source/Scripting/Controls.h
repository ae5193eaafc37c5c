// The buttons of the scripts palette: record, play, pause, step and stop.
#pragma once

#include "Platform/Basics/Types.h"

struct EventRecord;

extern bool full_recording;  // a script is being recorded
extern bool play_paused;     // a playback waits
extern bool single_stepping; // the playback pauses after each token

void toggle_full_recording();
void session_play(bool on);
void session_pause(bool on);
void session_single_step(bool on);
void session_stop();
void play_named_script(const unsigned char* name); // in place of any that plays; nothing when there is none

// What the palette shows after a playback has started, ended, or done its single step.
void session_begin();
void session_finished();
void session_exit_playback_single_step();
// Ends the playback that runs or waits, if there is one.
void end_any_playback();

// What the main loop does while a script plays: one token for each idle event. The user can still click into windows;
// Escape and Command-period stop the script.
void session_idle();
void session_mouse_event(const EventRecord& event);
void session_key(const EventRecord& event);

// The script that the palette's selector shows and that Play plays.
extern Str255 cur_session_name;
void set_script(const unsigned char* name);
void load_chosen_script(); // that of the last session
void save_chosen_script();
void redo_scripts(); // lists the scripts anew

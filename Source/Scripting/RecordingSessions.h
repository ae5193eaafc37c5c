// Recording what the user does into a named script, and what the brush is now into a named brush look.
#pragma once

#include "Platform/Basics/Types.h"

struct session_channel;

extern session_channel* rec_chan; // the full recording, while full_recording is set

// Starts with the script's version, artist and time; a full one also with the state of the brush and its colours. Null
// when there is no file for it.
session_channel* start_recording_session(bool full);
// Stores the recording under a name that the user chooses, or removes it, and deletes the channel.
void end_recording_session(session_channel* channel);
// Stores what the brush is now as a look that the user names, or one that a text describes. False: cancelled, or the
// file can't take it. `quiet` keeps the given name and replaces the look that has it.
bool record_brush_look(unsigned char* name, int16_t* id);
bool import_brush_look(unsigned char* name, const char* text_file, bool quiet);
void delete_brush_look(const unsigned char* name); // with its previews

// Ends recordings and playbacks before the workspace changes.
void terminate_scripts();

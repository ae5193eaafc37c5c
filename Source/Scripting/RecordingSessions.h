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
// Ends recordings and playbacks before the workspace changes.
void terminate_scripts();

#include "Source/Scripting/RecordingSessions.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Alerts.h"
#include "Source/Core/DialogUtilities.h"
#include "Source/Core/NumericFields.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"

#include <memory>
#include <utility>

session_channel* rec_chan = nullptr;

static constexpr int16_t kDiskError = 75;

session_channel* start_recording_session(bool full) {
    session_channel* channel = token_start(session_storage_type, kScriptSession);
    if (!channel) return nullptr;
    channel->flags |= session_channel::kReceivesAll;
    rec_script_version_number_direct(channel, kScriptVersion);
    rec_artist_name(channel);
    rec_start_time(channel);
    canvas* document = canvas::main_buffer;
    bool rectangle = false;
    if (document && is_selection(document, &rectangle) && rectangle)
        rec_playback_reference(channel, &document->selection_bounds);
    if (full) {
        rec_start_rnd_direct(channel);
        const RecordingInto only(channel);
        record_state_stuff();
        record_colours();
    }
    return channel;
}

// --- Ending and naming

void end_recording_session(session_channel* channel) {
    const std::unique_ptr<session_channel> owned(channel);
    rec_end_time(channel);
    token_end(channel);
    if (channel->flags & session_channel::kFailed) {
        stop_alert(kDiskError);
        return;
    }
    Str255 name = {};
    if (!choose_script_name(name)) return delete_last_recording(channel);
    delete_session(name);
    name_session(*channel, name, false);
}

void terminate_scripts() {
    if (full_recording)
        session_stop();
    else
        end_any_playback();
}

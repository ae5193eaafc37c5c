/*
 * Runs the recording of a script from its opening tokens to its name, and stores the present brush
 * as a look. Both get a channel from token_start, fill it, close it with token_end and ask for a
 * name only then, so that cancelling has to delete what is already stored. A script's channel
 * lives on between start_recording_session and end_recording_session, which deletes it, while a
 * look is done within one call. What is written at the start goes to the new channel alone.
 */
#include "Source/Scripting/RecordingSessions.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Colour/Mixer/MixerTokens.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/RecordedSettings.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextUndo.h"

#include <memory>
#include <utility>

session_channel* rec_chan = nullptr;

session_channel* start_recording_session(bool full) {
    constexpr int16_t kLockedOrFull = 563;
    session_channel* channel = token_start(session_storage_type, kScriptSession);
    if (!channel) {
        stop_alert(kLockedOrFull);
        return nullptr;
    }
    // Beside kRecording this is the flag that for_each_receiver asks for, so what is recorded in
    // general now reaches the channel, too.
    channel->flags |= session_channel::kReceivesAll;
    end_typing(); // no letter goes on from one that isn't recorded
    take_chances_together();
    rec_script_version_number_direct(channel, kScriptVersion);
    rec_artist_name(channel);
    rec_start_time(channel);
    {
        const RecordingInto only(channel);
        begin_recorded_documents();
        forget_loaded_paint();
    }
    canvas* document = canvas::main_buffer;
    bool rectangle = false;
    // Only a rectangle is noted. Without a document, or with a selection of another shape, the
    // script has no reference for playback.
    if (document && is_selection(document, &rectangle) && rectangle)
        rec_playback_reference(channel, &document->selection_bounds);
    if (full) { // playback knows these settings by the random numbers before them and the colours behind
        rec_start_rnd_direct(channel);
        const RecordingInto only(channel);
        record_settings();
        hose_sequence = {}; // as a replay does when it takes up the nozzle
    }
    return channel;
}

// --- Ending and naming

namespace {

bool may_delete_recording() {
    constexpr int16_t kDeleteRecording = 936;
    return caution_alrt(kDeleteRecording) == 1;
}

// When that of the scripts can't take it.
void keep_in_own_file(session_channel& recording) {
    constexpr int16_t kNoRoomAmongScripts = 907;
    if (recording.flags & session_channel::kNoRoom)
        stop_alert(kNoRoomAmongScripts);
    else
        say_not_stored(recording);
    recording.kind = kMemorySession;
    // Each attempt has to store the recording from its beginning, so the position goes back to 0
    // first. The loop ends when the text is saved or the user agrees to lose the recording.
    do
        recording.position = 0;
    while (!save_as_text(recording) && !may_delete_recording());
}

} // namespace

void end_recording_session(session_channel* channel) {
    const std::unique_ptr<session_channel> owned(channel);
    rec_end_time(channel);
    token_end(channel);
    // Looked at after token_end, so that a failure that shows only at the end counts, too.
    if (channel->flags & session_channel::kFailed) return keep_in_own_file(*channel);
    Str255 name = {};
    // Cancelling the name asks whether to delete the recording; whoever declines is asked for a
    // name again.
    while (!choose_session_name(name, kScriptSession))
        if (may_delete_recording()) return delete_last_recording(channel);
    // An older script of this name goes first. After the naming, the same call would find the new
    // one.
    delete_session(name);
    name_session(*channel, name, false);
    SetPascal(cur_session_name, TextOf(name));
}

// --- Brush looks

namespace {

void delete_previews(const unsigned char* look) {
    // Get1NamedResource looks only in the current resource file, so that of the looks is made
    // current for this scope.
    const ResFileScope file(session_store(kBrushLookSession).resource_file);
    for (const ResType preview : {'PICT', 'PIKT'}) {
        if (const Handle resource = Get1NamedResource(preview, look)) DestroyResourceAndHandle(resource);
    }
}

} // namespace

bool record_brush_look(unsigned char* name, int16_t* id) {
    const std::unique_ptr<session_channel> channel(token_start(kResourceSession, kBrushLookSession));
    if (!channel) return false;
    {
        const RecordingInto only(channel.get());
        rec_token(token_is_umbrane_3);
        rec_script_version_number(kScriptVersion);
        record_state_stuff();
    }
    token_end(channel.get());
    const bool stored = !(channel->flags & session_channel::kFailed);
    if (!stored) say_not_stored(*channel);
    // The look is already stored when its name is asked for, so a cancelled dialog ends in the
    // same removal as a failed write. Until the name is chosen, a look that has it stays
    // untouched.
    if (!stored || !choose_session_name(name, kBrushLookSession)) {
        delete_last_recording(channel.get());
        return false;
    }
    delete_brush_look(name);
    name_session(*channel, name, true);
    *id = channel->first_chunk_id;
    return true;
}

bool import_brush_look(unsigned char* name, const char* text_file, bool quiet) {
    if (!quiet && !choose_session_name(name, kBrushLookSession)) return false;
    if (!import_session(text_file, name, kBrushLookSession)) return false;
    // Only after the import has succeeded, so that a failed one leaves the old look its previews.
    delete_previews(name); // of the look that had the name
    return true;
}

void delete_brush_look(const unsigned char* name) {
    delete_session(name, kBrushLookSession);
    delete_previews(name);
}

void terminate_scripts() {
    if (full_recording)
        session_stop();
    else
        end_any_playback();
    if (script_is_shown()) close_script_btn_proc();
    // Comes last, since it destroys the scr_file objects, to which a running session or the shown
    // script may still point.
    close_all_script_files();
}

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

namespace {

constexpr int16_t kNameDialog = 58;
constexpr int16_t kUntitled = 6; // of string list 1
constexpr int16_t kDiskError = 75;
constexpr int16_t kNameTooLong = 335;
constexpr int16_t kReplaceAlert = 83;
constexpr size_t kLongestName = 31;

// The name that the recording gets; false when the user gives it up.
bool choose_free_name(unsigned char* name) {
    while (ask_script_name(name)) {
        if (find_session(name) < 0) return true;
        ParamText(name, nullptr, nullptr, nullptr);
        if (caution_alrt(kReplaceAlert) != 1) continue;
        delete_session(name);
        return true;
    }
    return false;
}

} // namespace

bool ask_script_name(unsigned char* name) {
    constexpr int16_t kOk = 1, kCancel = 2, kName = 3;
    const DialogRef dialog = GetCenterDialogNoShow(kNameDialog);
    if (!dialog) return false;
    if (!name[0]) GetIndString(name, 1, kUntitled);
    SetDialogItemText(ItemText(dialog, kName), name);
    SelectDialogItemText(dialog, kName, 0, 32767);
    ShowWindow(GetDialogWindow(dialog));
    const ModalMenus modal;
    int16_t item = 0;
    for (bool asking = true; asking;) {
        Str255 typed;
        GetDialogItemText(ItemText(dialog, kName), typed);
        ControlRef ok = nullptr;
        if (GetDialogItemAsControl(dialog, kOk, &ok) == noErr) typed[0] ? ActivateControl(ok) : DeactivateControl(ok);
        ModalDialog(nullptr, &item);
        GetDialogItemText(ItemText(dialog, kName), typed);
        asking = item != kOk && item != kCancel;
        if (item == kOk && typed[0] > kLongestName) {
            stop_alert(kNameTooLong);
            asking = true;
        } else if (item == kOk) {
            SetPascal(name, TextOf(typed));
        }
    }
    DisposeDialog(dialog);
    return item == kOk;
}

void end_recording_session(session_channel* channel) {
    const std::unique_ptr<session_channel> owned(channel);
    rec_end_time(channel);
    token_end(channel);
    if (channel->flags & session_channel::kFailed) {
        stop_alert(kDiskError);
        return;
    }
    Str255 name = {};
    if (choose_free_name(name))
        name_session(*channel, name, false);
    else
        delete_last_recording(channel);
}

void delete_last_recording(session_channel* channel) {
    if (channel->kind != kResourceSession || channel->first_chunk_id < 0) return;
    const ResFileScope file(channel->resource_file);
    const ResLoadScope unloaded(false);
    for (int id = channel->first_chunk_id; id < channel->next_chunk_id; ++id) {
        const ResType type = id == channel->first_chunk_id ? channel->first_type : channel->next_type;
        if (const Handle chunk = Get1Resource(type, static_cast<int16_t>(id))) DestroyResourceAndHandle(chunk);
    }
    UpdateResFile(channel->resource_file);
}

void terminate_scripts() {
    if (full_recording)
        session_stop();
    else
        end_any_playback();
}

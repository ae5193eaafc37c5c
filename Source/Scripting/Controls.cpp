/*
 * Runs the recording and playback of scripts behind the buttons of the script palette. Playback is
 * running, paused or stepping, as full_playback, play_paused and single_stepping tell; resume and
 * hold switch between these states, and session_idle advances the script and notices its end. A
 * button may already look pressed when its function is called, so a request that fails sets it
 * back. The chosen script's name is kept as a settings record.
 */
#include "Source/Scripting/Controls.h"

#include "Platform/Events/Keys.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Lists/ScriptSelector.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/ListEditor.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Shell/EventLoop.h"
#include "Source/strokes/StrokeTokens.h"

#include <utility>

bool full_recording = false;
bool play_paused = false;
bool single_stepping = false;
Str255 cur_session_name = {};

namespace {

constexpr ResType kChosenScript = 'SCNM'; // its name, in the settings file

void show_button(int16_t category, bool on) { update_bool_dispatcher(category, on, false); }
void show_buttons(bool play, bool pause, bool step) {
    show_button(UpdateCategory::ScriptPlay, play);
    show_button(UpdateCategory::ScriptPause, pause);
    show_button(UpdateCategory::ScriptStep, step);
}

void resume() {
    // Undoes the hand-over in hold, so it is due after a pause but not when a running script is
    // switched to single steps.
    if (play_paused) take_over_from_painter(true);
    playback_menus(true);
    play_paused = false;
    full_playback = true;
}

void hold() {
    hand_over_to_painter();
    playback_menus(false);
    play_paused = true;
    // With single_stepping cleared, Play after a pause runs on; session_single_step sets it again
    // after resume.
    full_playback = single_stepping = false;
}

bool start_playing() {
    // The script is looked up by name at each start; a negative id means there is none, and the
    // caller then releases its button.
    const int16_t id = find_session(cur_session_name);
    if (id < 0 || !playback_init(id, kScriptSession)) return false;
    playback_menus(true);
    play_paused = false;
    return true;
}

// On the card, and in the titles of all pictures.
void show_recording() {
    update_bool_dispatcher(UpdateCategory::ScriptRecord, full_recording, true);
    for (canvas* doc : buffers)
        doc->UpdateWindowTitle();
}

void end_full_recording() {
    full_recording = false;
    // rec_chan is already null while the session is being ended, so nothing called from there
    // finds the old channel.
    end_recording_session(std::exchange(rec_chan, nullptr));
    redo_scripts();
    show_recording();
}

} // namespace

void toggle_full_recording() {
    if (full_recording) return end_full_recording();
    rec_chan = start_recording_session(record_state);
    // Without a channel the flag stays false, and show_recording switches the button off again.
    full_recording = rec_chan;
    show_recording();
}

void session_play(bool on) {
    if (!on) return;
    if (play_paused) {
        resume();
        show_button(UpdateCategory::ScriptPause, false);
    } else if (start_playing()) {
        single_stepping = false;
    } else {
        show_button(UpdateCategory::ScriptPlay, false);
    }
}

void play_named_script(const unsigned char* name) {
    const int16_t id = find_session(name);
    // An unknown name returns before end_any_playback, so a script that is under way goes on.
    if (id < 0) return;
    end_any_playback();
    if (!playback_init(id, kScriptSession)) return;
    playback_menus(true);
    session_begin();
}

void session_pause(bool on) {
    // Three cases: pressed while playing holds the script, pressed otherwise pops the button out
    // again, and released while paused resumes.
    if (on && full_playback) {
        hold();
        show_button(UpdateCategory::ScriptPlay, false);
        scr_playback_paused();
    } else if (on) {
        show_button(UpdateCategory::ScriptPause, false);
    } else if (play_paused) {
        resume();
        show_button(UpdateCategory::ScriptPlay, true);
    }
}

void session_single_step(bool on) {
    if (!on) return;
    if (full_playback || play_paused) {
        resume();
        show_button(UpdateCategory::ScriptPause, false);
        show_button(UpdateCategory::ScriptPlay, false);
    } else if (!start_playing()) {
        show_button(UpdateCategory::ScriptStep, false);
        return;
    }
    // Set once the script is running; session_idle then holds it as soon as
    // single_stepping_continue is false.
    single_stepping = true;
}

void session_stop() {
    // Recording goes first: while it is on, a stop ends the recording and doesn't reach
    // end_any_playback.
    if (!full_recording) return end_any_playback();
    stroke_end_playback(global_pbs);
    end_full_recording();
}

void end_any_playback() {
    if (!full_playback && !play_paused) return;
    // hold gave control to the painter, so a paused script takes it back before it is stopped.
    if (play_paused) take_over_from_painter(false);
    playback_stop(true);
    session_finished();
}

void session_begin() {
    single_stepping = play_paused = false;
    show_buttons(true, false, false);
}

void session_finished() {
    full_playback = single_stepping = play_paused = false;
    show_buttons(false, false, false);
    scr_playback_ended();
    note_change(Change::commands);
}

void session_exit_playback_single_step() {
    hold();
    // Pause now looks pressed: releasing it resumes through session_pause, and Play or Step goes
    // on from here too.
    show_buttons(false, true, false);
    scr_playback_paused();
}

void session_idle() {
    Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), false);
    if (!playback_step(global_pbs, false)) playback_stop(true);
    // The end is read from global_pbs, not from the result of the step, so a script that was
    // stopped during the step is noticed too.
    if (!global_pbs)
        session_finished();
    else if (single_stepping && !single_stepping_continue)
        session_exit_playback_single_step();
}

void session_mouse_event(const EventRecord& event) {
    WindowRef window = nullptr;
    if (FindWindow(event.where, &window) != inContent) return;
    window_object* object = find_object(window);
    if (!object) return;
    // The click may pause the script, or take another brush: the stroke under way is finished first.
    while (global_pbs && global_pbs->in_stroke && !global_pbs->resume_tick && !test_abort())
        session_idle();
    // The loop can also end within a stroke, when resume_tick is set or test_abort answers true.
    stroke_end_playback(global_pbs);
    // Set before the press is handled, so that Destroy can clear it if the press closes the
    // window.
    mouse_up_object = object;
    SetPortWindowPort(window);
    object->mouse_down_event(LocalEvent(window, event));
}

void session_key(const EventRecord& event) {
    const auto character = static_cast<char>(event.message & charCodeMask);
    // Escape and Command-period stop the script; a period alone just beeps, like other keys.
    if (character != kEscapeCharacter && !(character == '.' && event.modifiers & cmdKey)) return SysBeep(1);
    aborted = true;
    end_any_playback();
}

void set_script(const unsigned char* name) {
    // A paused script has to end before the name changes, or Play would resume the old one under
    // the new name.
    end_any_playback();
    pstrcpy(cur_session_name, name);
    update_void_dispatcher(UpdateCategory::ScriptSelector, false);
    list_chosen_script();
}

void load_chosen_script() {
    // Asks for the exact size, 256 bytes, so the copy fills the name completely. Without such a
    // record the name stays as it is.
    const std::vector<uint8_t> name = LoadRecord(kChosenScript, 0, sizeof cur_session_name);
    if (!name.empty()) std::ranges::copy(name, cur_session_name);
}
void save_chosen_script() { WriteRecord(kChosenScript, 0, cur_session_name); }

void redo_scripts() {
    CScriptSelector::ScriptsChanged();
    list_chosen_script();
}

/*
 * Sessions play as a stack of playback_state objects: global_pbs is the innermost, and previous
 * leads to the one that started it. playback_init pushes a state, playback_step reads one token
 * header and hands it to play_token, which plays it, passes it over or aborts, and playback_stop
 * pops. When a step returns false, the caller has to call playback_stop; a nested session that
 * reaches its end is popped within the step, so that the outer one goes on. What belongs to the
 * whole run, such as its own undo steps and the user's settings, lies in the outermost state and
 * is put back when that one is popped.
 */
#include "Source/Scripting/Playback.h"

#include "Platform/Basics/Time.h"
#include "Platform/Dialogs/Dialogs.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/PlayedSizes.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/ScriptLibrary.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/strokes/StrokeDriver.h"
#include "Source/strokes/StrokeTokens.h"

#include <algorithm>
#include <utility>

playback_state* global_pbs = nullptr;
playback_state* held_pbs = nullptr;
bool full_playback = false;
bool save_frames_on_playback = false;
uint32_t frame_time_delta = 60;
bool single_stepping_continue = false;

namespace {

// Messages of string list 1.
constexpr int16_t kNoDocument = 173;
constexpr int16_t kNothingCopied = 809;
constexpr int16_t kNotInThisPlayback = 307;
constexpr int16_t kNotWhileSavingFrames = 404;
constexpr int16_t kTooManyPlaybacks = 557;

constexpr int16_t kNoDocumentChanges = 3; // a kind of session that may not open, close or switch documents
constexpr int kMostPlaybacks = 12;
constexpr uint64_t kMemoryForToken = 300000;

// Set while playback_stop pops, so that a call that comes back to it from the clean-up returns at
// once and doesn't pop the same states again.
bool in_playback_stop = false;

enum class Verdict { Play, Skip, Abort };

bool has_watercolour_layer(const canvas& document) {
    return document.current_layer && document.current_layer->kind == CruiserKind::WaterColor;
}

Verdict check_conditions(uint16_t conditions, canvas* document) {
    const bool copied = clipboard_has_picture() || private_scrap_handle;
    if (!document && conditions & kDocument) return Verdict::Abort;
    // Without a document only kDocument and kClipboard are looked at. A token that needs a layer,
    // say, has to name kDocument as well if it isn't to be played here.
    if (!document) return conditions & kClipboard && !copied ? Verdict::Skip : Verdict::Play;
    bool rectangle = false;
    const bool selection = is_selection(document, &rectangle), layer = document->current_layer;
    // Each row pairs a condition with whether it is met now. With a plain rectangle selected,
    // kSelectionOrLayer is met but kShapedSelection isn't, so a token that asks for both is
    // skipped.
    const std::pair<uint16_t, bool> met[] = {
        {kLayer, layer},
        {kSelectionOrLayer, selection || layer},
        {kShapedSelection, selection && !rectangle},
        {kClipboard, copied},
        {kUndoStep, !emptyqueue(&document->undo_queue)},
        {kWatercolourLayer, has_watercolour_layer(*document)},
        {kFreeLayer, !IsLayerLocked()},
    };
    const bool missing = std::ranges::any_of(met, [=](auto& row) { return conditions & row.first && !row.second; });
    return missing ? Verdict::Skip : Verdict::Play;
}

// The false is for callers to return straight on. Because aborted is set, playback_stop then ends
// all playbacks, even when it was asked for the innermost only.
bool abort_with(int16_t message) {
    stop_alert(message);
    aborted = true;
    return false;
}

bool is_stroke_token(int16_t token) {
    constexpr int16_t kTokens[] = {token_point,   token_stroke_end,          token_stroke_multipoint,  token_point_6,
                                   token_point_9, token_stroke_multipoint_6, token_stroke_multipoint_9};
    return std::ranges::find(kTokens, token) != std::end(kTokens);
}

// A recording begins with these when a picture was open. Without one it goes on, maybe to a new picture.
bool belongs_to_open_picture(int16_t token) {
    constexpr int16_t kTokens[] = {token_playback_reference, token_set_clone_source, token_clone_src_add,
                                   token_clone_dest_add};
    return std::ranges::count(kTokens, token) > 0;
}

// Into a new one, which is as much larger as the first when the script is played larger.
bool copies_picture(int16_t token) {
    return token == token_clone || token == token_quick_clone || token == token_paste_into_picture;
}

// What follows these is meant for the picture that they bring, and not for another one that is open.
bool brings_picture(int16_t token) {
    return find_token(token)->flags & kMakesDocument || copies_picture(token) || token == token_clone_open;
}

// What happens while the pen is down, besides its moving. All else could take the brush or the paper from under it.
bool belongs_in_stroke(const token_header& header) {
    constexpr int16_t kTokens[] = {token_color_change, token_diffuse_water_color_layer, token_grain_position_change};
    return is_stroke_token(header.token) || std::ranges::count(kTokens, header.token) ||
           (header.token == kShortParameterToken && header.parameter() == parameter_delay);
}

// A look sets the brush and what goes with it. One from other people may hold more.
bool belongs_in_look(const token_header& header) {
    constexpr int16_t kOfLayers[] = {parameter_compositing_method, parameter_depth_compositing_method};
    constexpr int16_t kOpenPictures[] = {token_check_out_nozzle, token_check_out_pattern};
    // Short parameters share one token and so one table entry, which can't tell them apart; they
    // are judged by their parameter number instead.
    if (header.token == kShortParameterToken) return !std::ranges::count(kOfLayers, header.parameter());
    const token_entry& entry = *find_token(header.token);
    return !(entry.conditions & kDocument || entry.flags & kSwitchesDocument ||
             std::ranges::count(kOpenPictures, header.token));
}

// A script can ask for a pause, in which the program stays awake.
bool is_waiting(playback_state& state) {
    // The difference is read as signed, so that a wait across the wrap of the tick count ends in
    // time: with resume_tick 5 and the count at 0xFFFFFFFE it is 7, and the script still waits.
    if (state.resume_tick && static_cast<int32_t>(state.resume_tick - TickCount()) > 0) return true;
    state.resume_tick = 0;
    return false;
}

bool play_parameter(const token_header& header, playback_state& state) {
    script_handler* handler = handler_of(header);
    token_header copy = header;
    if (handler) return handler(kPlayMode, state.channel.get(), &copy, as_cursor(&state), false);
    // Without a handler the data is read past, but the false below ends the playback all the same.
    skip_token(state.channel.get(), &header);
    is_from_newer(*state.channel);
    return false;
}

// True means that the playback may go on, also when the token was passed over. A path that passes
// one over has to call skip_token, or the next header would be read from the middle of this
// token's data.
bool play_token(token_header header, playback_state& state) {
    if (is_tool_brush_setting(header, state)) return play_tool_brush_setting(header, state);
    if (state.kind == kBrushLookSession && !belongs_in_look(header)) return skip_token(state.channel.get(), &header);
    // Comes after the test for looks, so a token that a look passes over leaves an open stroke
    // alone.
    if (!belongs_in_stroke(header)) stroke_end_playback(&state);
    const token_entry& entry = *find_token(header.token);
    // A token for a recorded document that isn't there is passed over. aborted is looked at last,
    // since it may have been set on the way, and then the script must not go on.
    if (entry.conditions & kDocument && !has_recorded_document(state))
        return skip_token(state.channel.get(), &header) && !aborted;
    // When the next step to undo, redo or fade isn't the script's own, the token is passed over
    // and the painter's work stays as it is.
    if ((header.token == token_undo || header.token == token_redo || header.token == token_fade) && state.document &&
        !is_for_own_step(header.token, state))
        return skip_token(state.channel.get(), &header);
    // What a lock keeps from being done was meant as work, too.
    if (entry.conditions & kFreeLayer && state.document && IsLayerLocked()) outermost(state).has_worked = true;
    switch (check_conditions(entry.conditions, state.document)) {
    case Verdict::Abort:
        // Tokens that only prepare the picture open at recording are passed over when there is
        // none; with others the script can't go on.
        if (!belongs_to_open_picture(header.token)) return abort_with(kNoDocument);
        [[fallthrough]];
    case Verdict::Skip:
        if (brings_picture(header.token)) return abort_with(kNothingCopied);
        return skip_token(state.channel.get(), &header);
    case Verdict::Play:
        break;
    }
    // Reached only by tokens that are about to be played; one passed over above leaves the flag as
    // the last played one set it.
    single_stepping_continue = entry.conditions & kSteppedOver;
    if (header.token == kLongParameterToken || header.token == kShortParameterToken)
        return play_parameter(header, state);
    // These refusals come after the conditions, so that a token that is skipped anyway doesn't
    // stop the script with an alert.
    if (entry.flags & kSwitchesDocument) {
        if (state.kind == kNoDocumentChanges) return abort_with(kNotInThisPlayback);
        if (state.saves_frames) return abort_with(kNotWhileSavingFrames);
    }
    if (!entry.handler) {
        skip_token(state.channel.get(), &header);
        return false;
    }
    // Has to be made before the handler and asked after it, so that the two enclose whatever the
    // handler opens, closes or switches to.
    const DocumentWatch watch;
    if (!entry.handler(kPlayMode, state.channel.get(), &header, as_cursor(&state), false)) return false;
    // The handler may report success and yet bring nothing. The present picture is then still the
    // one from the start of the step, and going on would play the next tokens on the wrong one.
    if (brings_picture(header.token) && canvas::main_buffer == state.document) return false;
    watch.TakeNote(state);
    // state.mapping still tells of the picture that was copied. The copy joins the set, from which
    // playback_step takes the mapping at the next token.
    if (state.mapping && copies_picture(header.token)) state.mapped.insert(canvas::main_buffer);
    if (state.mapping && (entry.flags & kMakesDocument || header.token == token_open))
        put_back_played_sizes(); // this picture is as large as it was
    if (entry.flags & kSwitchesDocument) outermost(state).has_worked = true;
    return true;
}

void end_top_playback() {
    // Takes back the ownership that playback_init gave up. global_pbs keeps pointing to the state
    // until further down, so what is called before that still finds it as the running one.
    const std::unique_ptr<playback_state> state(global_pbs);
    const session_channel& script = *state->channel;
    stroke_end_playback(state.get());
    const auto is_blank = [](uint32_t pixel) { return pixel == 0xFFFFFFFF; };
    // Only a script from a library whose thumbnail is all white gets a new one; a thumbnail
    // without pixels counts as white, too. This needs the channel, so it comes before
    // session_term.
    if (script.library && canvas::main_buffer &&
        std::ranges::all_of(load_script_thumbnail(script.library, script.first_chunk_id), is_blank)) {
        save_session_thumbnail(&script, nullptr, false);
        redo_scripts();
    }
    session_term(state->channel.get());
    // What was painted since the last frame still needs one, as playback_step turns frames only
    // before a token.
    if (state->saves_frames && canvas::main_buffer && canvas::main_buffer->dirty) frame_page_up(false);
    global_pbs = state->previous;
    // All below is for the end of the outermost playback and undoes what playback_init did for it.
    // A look never asked to keep the undo steps, so it doesn't give that up either.
    if (global_pbs) return;
    full_playback = false;
    if (state->kind != kBrushLookSession) keep_all_undo_steps(false);
    put_back_played_sizes();
    put_back_selections(*state);
    // Who plays a script that only chooses and sets wants that.
    if (state->own) state->own->PutBack(state->has_worked || !state->has_ended);
}

} // namespace

playback_state& outermost(playback_state& state) { return state.previous ? outermost(*state.previous) : state; }
bool plays_script_before(int16_t version) {
    // Only the innermost session is asked. One that names no version has 0 and is not taken for an
    // old one.
    return full_playback && global_pbs && global_pbs->version_seen && global_pbs->version < version;
}

void playback_menus(bool modal) {
    static bool is_modal = false;
    // The last state is remembered, so the menu bar is touched only on a change, and playback_stop
    // can call this each time.
    if (std::exchange(is_modal, modal) != modal) modal_menu_state(modal);
}

bool playback_init(int16_t id, int16_t kind) {
    auto state = std::make_unique<playback_state>();
    state->kind = kind;
    // When the session can't be opened, global_pbs is still untouched and the new state is freed
    // on return.
    state->channel.reset(session_init(session_storage_type, id, kind, nullptr));
    if (!state->channel) return false;
    state->previous = global_pbs;
    state->frame_tick = TickCount();
    state->clone_source = as_document(clone_source);
    // The user's settings and the items already there are noted before the first token can change
    // them, and once for the whole run: nested sessions use those of the outermost.
    if (!state->previous) {
        state->own.emplace();
        note_earlier_items(*state);
    }
    // From here on the bare pointer owns the state, until end_top_playback takes it back.
    global_pbs = state.release();
    aborted = false;
    full_playback = true;
    if (const playback_state* outer = global_pbs->previous) {
        global_pbs->saves_frames = outer->saves_frames;
        return true;
    }
    if (kind != kBrushLookSession) keep_all_undo_steps(true);
    if (!save_frames_on_playback) return true;
    if (!canvas::main_buffer)
        stop_alert(kNoDocument);
    else if (global_pbs->saves_frames = start_frame_output(); global_pbs->saves_frames)
        return true;
    // Reached without a picture or when the frame output didn't start. The state is already on the
    // stack, so it has to be taken down in the regular way.
    playback_stop(true);
    return false;
}

bool turn_frame_when_due(playback_state& state) {
    canvas* doc = state.document;
    // When stepping singly, a frame is due after each step but not within a stroke. Otherwise time
    // decides: with a delta of 60 and a frame begun at tick 1000, the next is due from tick 1060
    // on.
    const bool is_due = single_stepping ? !state.in_stroke : TickCount() - state.frame_tick >= frame_time_delta;
    if (!state.saves_frames || !doc || !doc->dirty || !is_due) return true;
    if (!frame_page_up(false)) return false;
    // Within a stroke the picture stays marked, so that the next due time gives another frame.
    doc->dirty = state.in_stroke;
    state.frame_tick = TickCount();
    return true;
}

bool playback_step(playback_state* state, bool update_windows) {
    if (!state) return false;
    state->document = canvas::main_buffer; // a script that this one has played may have closed the last one
    state->mapping = state->mapped.contains(state->document);
    if (!turn_frame_when_due(*state)) return false;
    RIP_memory_prep(static_cast<uint64_t>(RIP_GetDesiredFreeMem()) + kMemoryForToken);
    if (update_windows) {
        MainDispatcher::HandleOldUpdateEvents();
        if (test_abort()) return false;
    }
    // True without reading a token: the caller comes back, and the same token is still next.
    if (is_waiting(*state)) return true;
    const canvas* doc = state->document;
    const uint32_t last_step = newest_undo_stamp(doc);
    if (doc && !state->in_stroke) state->document->dirty.CommandEnds(last_step);
    token_header header;
    // The end of the session. has_ended has to be set first, because playback_stop reads it and
    // frees the state. A nested session is popped here and the step returns true for the outer
    // one; the outermost returns false and is left to the caller.
    if (!read_header(state->channel.get(), &header)) {
        follow_first_settings(*state, 0);
        state->has_ended = true;
        return state == global_pbs && state->previous && playback_stop(false);
    }
    follow_first_settings(*state, header.token);
    // The settings that a recording begins with aren't reported; only tokens after them count as
    // the script's own choice.
    if (auto& own = outermost(*state).own; own && state->settings == playback_state::Settings::Played)
        own->HasPlayed(header);
    // Compared before and after the token to tell whether it did any work. The present picture is
    // asked anew each time, so a switch to one with another newest step counts as well.
    const auto newest_change = [] { return std::pair(newest_undo_stamp(canvas::main_buffer), open_undo_step); };
    const auto last_change = newest_change();
    const bool goes_on = play_token(header, *state);
    if (newest_change() != last_change) outermost(*state).has_worked = true;
    // Not after a switch, since last_step was read from the other picture.
    if (doc && doc == canvas::main_buffer) note_own_steps(*state, *doc, last_step);
    return goes_on;
}

bool playback_session(int16_t id, int16_t kind) {
    // With global_pbs empty, playback_init takes this session for an outermost one, with settings
    // of its own to put back, and playback_stop(true) can't end what was playing before.
    playback_state* outer = std::exchange(global_pbs, nullptr);
    const ScopedValue held(held_pbs, outer ? outer : held_pbs);
    const bool outer_full = full_playback;
    bool played = playback_init(id, kind);
    if (played) {
        while (playback_step(global_pbs, true)) {
        }
        played = playback_stop(true);
    }
    // Popping has left global_pbs null and full_playback false; the playback that waited gets both
    // back.
    global_pbs = outer;
    full_playback = outer_full;
    return played;
}

bool playback_stop(bool all) {
    if (in_playback_stop || !global_pbs) return true;
    in_playback_stop = true;
    playback_menus(false);
    // Cleared before the clean-up, and kept for the loop below and for the result.
    const bool was_aborted = std::exchange(aborted, false);
    do
        end_top_playback();
    while ((was_aborted || all) && global_pbs);
    in_playback_stop = false;
    if (!global_pbs) played_brush_is_taken();
    return !was_aborted;
}

bool start_nested_playback(const playback_state& state, const unsigned char* name) {
    int count = 0;
    for (const playback_state* at = global_pbs; at; at = at->previous)
        ++count;
    // With twelve on the stack, a thirteenth is refused.
    if (count >= kMostPlaybacks) {
        stop_alert(kTooManyPlaybacks);
        return false;
    }
    const int16_t id = find_session(name, state.kind);
    // A name that isn't found is passed over and the script goes on. Once pushed, the new state is
    // global_pbs, so the next step of the running playback plays it first.
    if (id >= 0) playback_init(id, state.kind);
    return true;
}

// --- Files

bool script_may_write(playback_state& state, const std::string& path) {
    constexpr int16_t kAllowInFolder = 938, kAllowHidden = 939;
    const bool is_hidden = path.find("/.") != path.npos; // as the settings of programs are
    // "/Art/Sky/a.tif" asks for "/Art/Sky/", and so for all files directly in it, while
    // "/Art/.x/a" asks for that file alone. A path without a slash gives an empty place, which is
    // refused below without asking.
    const std::string place = is_hidden ? path : path.substr(0, path.rfind('/') + 1);
    std::set<std::string>& allowed = outermost(state).allowed_places;
    if (allowed.contains(place)) return true;
    ParamTextUTF8(0, path);
    // Without alerts there is nobody to ask.
    if (place.empty() || NoAlerts || stop_alrt(is_hidden ? kAllowHidden : kAllowInFolder) != 1)
        return aborted = true, false;
    // Kept in the outermost state, so that sessions started by the script don't ask for the same
    // place again.
    allowed.insert(place);
    return true;
}

/*
 * Ties pictures to the names that a script has for them, in recording and in playing. While
 * recording, belongs_in_recording judges a token and has the current picture named ahead of it
 * when that isn't recorded_document, where a replay would stand by then. In playing,
 * proc_document_name and DocumentWatch fill the script's map from names to open pictures, and
 * find_recorded_document reads it. The playback states hold plain pointers to pictures, so the
 * functions for closed, opened and replaced documents must be told of such events; they go through
 * the scripts of a playback from the innermost outwards.
 */
#include "Source/Scripting/RecordedDocuments.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/FileCommands.h"

#include <algorithm>
#include <utility>

canvas* recorded_document = nullptr;

namespace {

bool begun = false; // the recording has named a document

bool is_pad(const canvas& doc) {
    const UmbrEditArea* area = doc.GetEditArea();
    return area && area->vuvudAzo;
}

struct document_name {
    Str255 text = {};
    int16_t without_layers = 0, without_channels = 0; // the recording begins with it
};
// The text has to stay the first row: names after the first one in a recording are written with
// that row alone.
constexpr token_field kName[] = {
    {nullptr, kStringField, offsetof(document_name, text), 1, 0, {93}},
    {"without_layers", kShortField, offsetof(document_name, without_layers), 0, 1, {0, list_row::kNone}, true},
    {"without_channels", kShortField, offsetof(document_name, without_channels), 0, 1, {0, list_row::kNone}, true}};

void rec_name(int16_t token) {
    const canvas& doc = *canvas::main_buffer;
    // Takes the old value and sets the flag in one step, so one name after
    // begin_recorded_documents carries the two facts about layers and channels.
    const bool begins = !std::exchange(begun, true);
    document_name name{.without_layers = emptyqueue(&doc.children), .without_channels = emptyqueue(&doc.user_masks)};
    pstrcpy(name.text, PStr(doc.getFileName().StrGet()));
    rec_fields(token, std::span(kName).first(begins ? std::size(kName) : 1), &name);
    recorded_document = canvas::main_buffer;
}

} // namespace

// --- Recording

void begin_recorded_documents() {
    // Both are reset before the name is recorded; with begun still true from an earlier recording,
    // the first name would lack its facts about layers and channels.
    begun = false;
    recorded_document = nullptr;
    if (canvas::main_buffer && !is_pad(*canvas::main_buffer)) rec_document_name();
}

// Unlike rec_current_document this names the picture even when recorded_document is that picture
// already, since what has changed is its name.
void rec_document_name() {
    if (is_recording()) rec_name(token_document_name);
}

// With a recording begun on picture A, the first stroke after the user has gone to B puts
// token_change_file with B's name before it. The second stroke on B adds nothing, as rec_name has
// set recorded_document to B. If no picture was named yet, token_document_name is used instead, so
// that a replay takes whatever picture is current.
void rec_current_document() {
    const canvas* doc = canvas::main_buffer;
    if (doc && doc != recorded_document && !is_pad(*doc) && is_recording())
        rec_name(begun ? token_change_file : token_document_name);
}

void rec_clone_source() {
    const canvas* source = as_document(clone_source);
    if (source) rec_pascal_string(token_set_clone_source, PStr(source->getFileName().StrGet()));
}

bool belongs_in_recording(const token_header& header) {
    const token_entry* entry = find_token(header.token);
    // The naming tokens pass before the question whether a name is needed, so a name can't ask for
    // another one. Tokens that the vocabulary doesn't know pass too.
    if (!entry || header.token == token_change_file || header.token == token_document_name) return true;
    const canvas* doc = canvas::main_buffer;
    // A replay of this token changes pictures by itself, so the one that is current now needs no
    // name. After closing, the picture that comes to the front may be another in a replay; null
    // makes the next work on a picture name it.
    if (entry->flags & kSwitchesDocument) { // done already
        begun = true;
        recorded_document = header.token == token_close ? nullptr : canvas::main_buffer;
    } else if (entry->conditions & kDocument && doc) {
        // Asked before the naming, so that work on the pad leaves neither its own token nor a name
        // behind.
        if (is_pad(*doc)) return false;
        rec_current_document();
    }
    return true;
}

RecordedChanges::RecordedChanges() {
    for (const session_channel* channel : listed<session_channel>(session_channels))
        lengths_[channel] = channel->data.size();
}

// Works through what was added to the channels since the constructor noted their lengths. Say a
// channel was 100 bytes long and got a document token of 20, a setting of 12 and a document token
// of 20. The first is erased and the setting moves up to 100; it stays, and at goes to 112, where
// the last is erased. The channel ends with 112 bytes.
void RecordedChanges::Forget() const {
    for (session_channel* channel : listed<session_channel>(session_channels)) {
        const auto length = lengths_.find(channel);
        // A channel that was opened after the lengths were noted has no mark to go back to, and is
        // left whole.
        if (length == lengths_.end()) continue;
        auto& data = channel->data;
        for (size_t at = length->second; at < data.size();) {
            token_header header;
            channel->position = at;
            if (!read_header(channel, &header)) break;
            // The length in a header counts the header itself, so this is where the next token
            // begins.
            const size_t next = at + static_cast<size_t>(header.length);
            const token_entry* entry = find_token(header.token);
            if (entry && entry->conditions & kDocument)
                data.erase(data.begin() + static_cast<ptrdiff_t>(at), data.begin() + static_cast<ptrdiff_t>(next));
            else
                at = next;
        }
    }
}

// --- Playing

namespace {

// Compares addresses and doesn't look into the picture, so it can be asked about a pointer whose
// picture may have been closed since.
bool is_open(const canvas* doc) { return std::ranges::find(buffers, doc) != buffers.end(); }

} // namespace

canvas* find_recorded_document(const playback_state& state, const unsigned char* name) {
    // Names that playback has tied to a picture go before file names. A script recorded on one
    // picture and played on another thus finds the one it is played on, even if a picture with the
    // recorded name is open too.
    const auto known = state.documents.find(std::string(TextOf(name)));
    if (known != state.documents.end()) return known->second;
    const auto found = std::ranges::find_if(buffers, [name](const canvas* doc) {
        return IdenticalString(PStr(doc->getFileName().StrGet()), name, nullptr) == 0;
    });
    return found == buffers.end() ? nullptr : *found;
}

// Walks through the order in which record_settings writes: brush, colours, tool, clone points.
// After token_start_rnd, a variant, two colours, a tool and a clone point, the state is Tool; a
// token of another kind then ends the first settings. A colour that comes before a brush means
// that the recording has no such settings, and leads to Played without telling OwnSettings.
void follow_first_settings(playback_state& state, int16_t token) {
    using enum playback_state::Settings;
    switch (state.settings) {
    case Ahead:
        if (token == token_start_rnd) state.settings = Playing;
        if (token == token_color_change) state.settings = Played; // it began without
        return;
    case Playing:
        if (token == token_variant_change) state.settings = Brush;
        if (token == token_color_change) state.settings = Played;
        return;
    case Brush:
        if (token == token_color_change) state.settings = Colours;
        return;
    case Colours:
        // The tool may be absent, as record_tool leaves some out; then the first token that is
        // neither a colour nor a tool ends the settings from here.
        if (token == token_new_mode) state.settings = Tool;
        if (token == token_new_mode || token == token_color_change) return;
        break;
    case Tool:
        if (token == token_subtool || token == token_clone_src_add || token == token_clone_dest_add) return;
        break;
    case Played:
        return;
    }
    // Reached from Colours and Tool alone. What is set now becomes the measure for what the script
    // changes later.
    if (state.own) state.own->RecordingHasBegun();
    state.settings = Played;
}

canvas* played_clone_source(playback_state& state, const unsigned char* name) {
    canvas* recorded = find_recorded_document(state, name);
    canvas* page = canvas::main_buffer;
    // Among the first settings is the source that the recording's picture had.
    if (!state.begins() || recorded == page || state.clone_source == page || !state.clone_source) return recorded;
    // Tells whether the page is the recording's own picture. Recorded on "Portrait" and played on
    // "Harbour", the map holds "Portrait" for the page; looking up "Harbour" doesn't give the
    // page, so the source that belongs to the page is preferred to the recorded one.
    const auto same = state.documents.find(page->getFileName().StrGet());
    if (recorded && same != state.documents.end() && same->second == page) return recorded;
    // Another picture has its own. One that it carries is made anew at times, and can't be remembered.
    if (is_open(state.clone_source)) return state.documents[std::string(TextOf(name))] = state.clone_source;
    canvas* carried = page->GetEmbeddedCloneSource();
    return carried ? carried : recorded;
}

std::function<void()> keep_clone_source() {
    // All of these are taken now. The picture may be closed before the function runs, which is why
    // it begins with is_open.
    return [own = as_document(clone_source), page = canvas::main_buffer, brush = bdef, follows_movie = clone_movie,
            traced = clone_tracing] {
        if (!is_open(own)) return;
        // True when the brush in hand is another than the kept one and paints with the clone
        // source or pattern; then the pattern is left in place.
        const bool takes_pattern = !(bdef == brush) && (brush_clones() || bdef.brush_source >= BrushSource::Pattern);
        // With the pattern as source, the brush decides. With any other source, the old one is put
        // back only while the same picture is current, since another picture may have a source of
        // its own.
        const bool is_lost =
            clone_source == GetCurrentPatternFromLibrary() ? !takes_pattern : canvas::main_buffer == page;
        if (is_lost && clone_source != own) use_as_clone_source(own, false);
        // The two options below belong to the kept source, and are left alone when a different one
        // stays.
        if (clone_source != own) return;
        clone_movie = clone_movie || follows_movie;
        if (traced && !clone_tracing) toggle_tracing_paper(false);
    };
}

DocumentWatch::DocumentWatch() : open_(buffers.size()) {}

// New pictures are told by their place: with two open at construction and three now, buffers[2] is
// noted. The watch must therefore be made before the token is played. Ownership goes to the
// outermost script, so that it also holds after an inner script has ended; the name goes to the
// script that opened the picture.
void DocumentWatch::TakeNote(playback_state& state) const {
    for (size_t i = open_; i < buffers.size(); ++i) {
        outermost(state).own_documents.insert(buffers[i]);
        const auto has_name = [i](const auto& known) { return known.second == buffers[i]; };
        // A picture that already has a name from the recording keeps that one, and gets no second
        // entry under its file name.
        if (std::ranges::none_of(state.documents, has_name))
            state.documents[buffers[i]->getFileName().StrGet()] = buffers[i];
        state.missing_document.clear();
    }
}

bool has_recorded_document(playback_state& state) {
    constexpr int16_t kNotOpen = 902, kCancel = 2;
    if (state.missing_document.empty()) return true;
    // Asked once for the outermost script and those within it; after that, work on missing
    // pictures is left out silently.
    if (std::exchange(outermost(state).told_of_missing, true)) return false;
    ParamText(nullptr, PStr(state.missing_document), nullptr, nullptr);
    // False is returned for both answers, so aborted alone tells stopping from leaving out.
    aborted = stop_cancel_alert(kNotOpen) == kCancel;
    return false;
}

bool close_recorded_document(playback_state& state) {
    canvas* doc = canvas::main_buffer;
    // Taken out of the set before closing, while the pointer is still good; the count that erase
    // gives says whether the script had opened it.
    const bool own = outermost(state).own_documents.erase(doc);
    if (!own && !NoAlerts && !test_changes(doc)) {
        aborted = true;
        return false;
    }
    return close_file(false);
}

bool revert_recorded_document(playback_state& state) {
    const canvas* doc = canvas::main_buffer;
    // Changes in a picture that the script opened itself are the script's own work, and may go
    // without a question.
    const bool loses_work = doc->dirty && !outermost(state).own_documents.contains(doc);
    if (do_file_revert(!loses_work || NoAlerts)) return true;
    aborted = true;
    return false;
}

void document_was_closed(canvas* doc) {
    if (recorded_document == doc) recorded_document = nullptr;
    for (playback_state* playback : {global_pbs, held_pbs}) {
        const bool is_held = playback && outermost(*playback).pause;
        // Found out before the loop, which sets the innermost script's document to null. It then
        // holds for the scripts around it as well.
        const bool is_missed = is_held && playback->document == doc; // the script doesn't go on in another one
        if (is_held) outermost(*playback).pause->steps.erase(doc);
        for (playback_state* state = playback; state; state = state->previous) {
            const auto is_it = [doc](const auto& known) { return known.second == doc; };
            if (is_held && doc->save_state) {
                // Must come before the erasing below, which takes away the names and marks that
                // are noted here. If the painter closes a picture that the script calls "Sketch",
                // this entry keeps its path and that name, and document_was_opened ties "Sketch"
                // to the new canvas.
                closed_document& closed = state->closed.emplace_back(doc->getFullPathPOSIX().UTF8(), is_missed);
                for (const auto& known : state->documents)
                    if (is_it(known)) closed.names.push_back(known.first);
                closed.is_mapped = state->mapped.contains(doc);
                closed.items = known_items(*state, *doc);
            }
            if (is_missed) state->missing_document = doc->getFileName().StrGet();
            if (state->document == doc) state->document = nullptr;
            if (state->clone_source == doc) state->clone_source = nullptr;
            state->own_documents.erase(doc);
            state->painters_selections.erase(doc);
            state->passed_over.erase(doc);
            state->undone_by_painter.erase(doc);
            state->mapped.erase(doc);
            std::erase_if(state->documents, is_it);
        }
    }
}

void document_was_opened(canvas* doc) {
    if (!held_pbs || !outermost(*held_pbs).pause) return;
    // Entries are matched by full path, as the reopened picture is a new canvas at another
    // address. An entry that was used is removed.
    for (playback_state* state = held_pbs; state; state = state->previous)
        std::erase_if(state->closed, [&](const closed_document& closed) {
            if (doc->getFullPathPOSIX().UTF8() != closed.path) return false;
            for (const std::string& name : closed.names)
                state->documents[name] = doc;
            if (closed.is_mapped) state->mapped.insert(doc);
            find_known_items(*state, *doc, closed.items, closed.is_missed);
            if (closed.is_missed) {
                state->document = doc;
                state->missing_document.clear();
            }
            return true;
        });
}

void document_was_replaced(canvas* old, canvas* fresh) {
    if (recorded_document == old) recorded_document = fresh;
    for (playback_state* playback : {global_pbs, held_pbs})
        for (playback_state* state = playback; state; state = state->previous) {
            // Asked before state->document is changed, and the items are read from the old picture
            // while the state still refers to it.
            const bool goes_on_there = state == playback && state->document == old;
            find_known_items(*state, *fresh, known_items(*state, *old), goes_on_there);
            if (state->pause) state->pause->steps.erase(old);
            if (state->document == old) state->document = fresh;
            if (state->clone_source == old) state->clone_source = fresh;
            if (state->own_documents.erase(old)) state->own_documents.insert(fresh);
            if (state->mapped.erase(old)) state->mapped.insert(fresh);
            state->passed_over.erase(old); // it begins without steps
            state->undone_by_painter.erase(old);
            state->painters_selections.erase(old);
            // Only the pointers change: the script goes on calling the picture by the names it
            // had.
            for (auto& [name, doc] : state->documents)
                if (doc == old) doc = fresh;
        }
}

bool proc_document_name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    document_name name;
    if (!handle_fields(token_document_name, kName, &name, mode, channel, header, cursor, alternate)) return false;
    playback_state* state = mode == kPlayMode ? &played_state(cursor) : nullptr;
    // Without the picture that the script was to work on, the current one is a bystander, and must
    // not get the recorded name.
    if (!state || !canvas::main_buffer || !state->missing_document.empty()) return true;
    // Whatever the current picture is called, it takes the recorded name from here on, in place of
    // one that had it before.
    state->documents[std::string(TextOf(name.text))] = canvas::main_buffer;
    leave_to_painter(*state, *canvas::main_buffer, name.without_layers, name.without_channels);
    return true;
}

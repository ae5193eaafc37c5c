// Which document a script works on. A recording follows the user from picture to picture, and names one whenever a
// replay would otherwise stand on another; playback finds the same ones again by these names.
#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "Source/Scripting/Ownership.h"

struct canvas;
struct playback_state;
struct session_channel;
struct token_header;

// --- Recording

// The one on which a replay would stand now; null when that can't be told.
extern canvas* recorded_document;

// A recording begins on the current document, whatever a replay will begin on.
void begin_recorded_documents();
// Names the current document, unless a replay stands on it already.
void rec_current_document();
// Says how the current document is called, after a command that has made it under a name that depends on others.
void rec_document_name();
// Names the document that brushes clone from, if it is one. That which travels with its picture has no name.
void rec_clone_source();
// Whether a token that the user's work gives belongs into the recording. What is done to the brush creator's pad does
// not; and a document that has come to the front by itself is named before anything is done to it.
bool belongs_in_recording(const token_header& header);
// Stands before what may be taken back as if it had never been done, and takes it out of the recordings again.
class RecordedChanges {
public:
    RecordedChanges();
    void Forget() const; // those of documents; settings that were chosen since stay

private:
    std::map<const session_channel*, size_t> lengths_;
};

// --- Playing

// The open document that the script calls so; null when there is none.
canvas* find_recorded_document(const playback_state& state, const unsigned char* name);
// Tells the settings that a recording begins with from those that the user changed in it. Called with each token.
void follow_first_settings(playback_state& state, int16_t token);
// What brushes are to clone from, where the script names that document. Null when it isn't open.
canvas* played_clone_source(playback_state& state, const unsigned char* name);
// The settings that a recording begins with put the pattern in the place of the picture's own source. What this gives
// puts that back, unless another brush is in hand by then that paints with the pattern.
std::function<void()> keep_clone_source();
// Takes note of the documents that a token has opened.
class DocumentWatch {
public:
    DocumentWatch();
    void TakeNote(playback_state& state) const;

private:
    size_t open_;
};
// What a script does to a document that isn't open is left out, when the user agrees. False: left out or stopped.
bool has_recorded_document(playback_state& state);
// Closes the current document. The user is asked first when it isn't the script's own and has changes.
bool close_recorded_document(playback_state& state);
bool revert_recorded_document(playback_state& state);   // likewise
void document_was_replaced(canvas* old, canvas* fresh); // by the one that its file holds
void document_was_closed(canvas* doc);
void document_was_opened(canvas* doc); // from its file: the script that is held finds it again
struct closed_document {
    std::string path;
    bool is_missed = false; // the script was to go on in it
    bool is_mapped = false;
    std::vector<std::string> names = {}; // in the recording
    std::vector<known_item> items = {};
};

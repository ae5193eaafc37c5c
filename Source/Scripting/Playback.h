// Playing sessions, one token at each idle event, so that the program stays awake.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/RecordedSettings.h"
#include "Source/Scripting/SessionChannel.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct canvas;
struct frisket;
struct queue;

struct playback_state {
    playback_state* previous = nullptr; // the playback that started this one
    // From the recorded selection to the present one, while mapping is on. 16.16.
    Fixed reference_x = 0, reference_y = 0;
    Fixed scale_x = 0, scale_y = 0;
    Fixed target_x = 0, target_y = 0;
    bool mapping = false;           // on the present document
    std::set<const canvas*> mapped; // those on which it is on
    enum class Settings : int8_t { Ahead, Playing, Brush, Colours, Tool, Played };
    Settings settings = Settings::Ahead; // those that a recording begins with
    bool begins() const { return settings == Settings::Playing || settings == Settings::Brush; }
    bool saves_frames = false; // in a movie
    uint32_t frame_tick = 0;   // when the last movie frame was begun
    uint32_t resume_tick = 0;  // steps do nothing before; 0 when nothing waits
    canvas* document = nullptr;
    std::unique_ptr<session_channel> channel;
    int16_t kind = kScriptSession;
    int16_t version = 0; // of the session; 0 when it names none
    bool version_seen = false;

    // Of the outermost playback, for all that it starts.
    std::set<std::string> allowed_places, written_files; // folders, and hidden files
    std::set<std::pair<LibraryKind, std::string>> captured_items;
    // Of the items that came along, by their digests.
    std::map<std::vector<uint8_t>, std::vector<uint8_t>> carried_records;
    std::set<const canvas*> own_documents; // opened or made by it
    std::set<const queue*> earlier_items;  // than the script, whether or not they count
    std::set<const queue*> shared_items;   // layers that hold work of the painter's, too
    std::set<uint32_t> own_steps;          // of undo, by their stamps
    std::map<const canvas*, std::set<uint32_t>> undone_by_painter;
    std::map<const queue*, uint32_t> taken_out; // layers, by which of its own steps
    std::map<const canvas*, int> passed_over;   // steps to undo that aren't its own
    bool told_of_missing = false;               // documents
    std::set<std::vector<uint8_t>> told_of;     // the digests of items that are others here

    std::optional<before_pause> pause; // while it is held, and what the painter has selected then
    std::map<const canvas*, std::shared_ptr<frisket_backup>> painters_selections;

    std::map<std::string, canvas*> documents; // by the names that they had in the recording
    std::string missing_document;             // that the script has switched to, and that isn't open
    std::vector<closed_document> closed;      // while it was held
    std::set<const queue*> painters_items;    // layers and channels, which it doesn't count
    CarriedItemPtr brought;                   // for the next change of its name
    canvas* clone_source = nullptr;           // what brushes cloned from before, when that was a document

    // The user's, of the outermost playback.
    std::optional<OwnSettings> own;
    bool has_worked = false; // on pictures
    bool has_ended = false;  // by itself

    // Kept by the player of strokes.
    bool in_stroke = false;
    bool first_point_pending = false;
    bool skip_stroke = false;
    Fixed page_angle = 0; // of the next stroke, radians
};

extern playback_state* global_pbs; // the running playback; null when none runs, or while the painter holds it
extern playback_state* held_pbs;   // the one that waits for him, or while a look plays, which knows nothing of it
extern bool full_playback;         // a script plays at full speed, and the screen need not follow
extern bool save_frames_on_playback;
extern uint32_t frame_time_delta;     // ticks from one saved frame to the next
extern bool single_stepping_continue; // the last token needs no pause when playing step by step

// Starts playing a session; what it was started from goes on when it ends.
bool playback_init(int16_t id, int16_t kind);
// Plays the next token. False: the playback is over or failed, and is to be stopped.
bool playback_step(playback_state* state, bool update_windows);
// Movies of a painting: when something was painted, a new frame after each step that is played by itself, else each
// time when some has passed, also within a stroke. False: there is none.
bool turn_frame_when_due(playback_state& state);
// Ends the running playback, or all. True unless it was aborted.
bool playback_stop(bool all);
// Plays a whole session at once.
bool playback_session(int16_t id, int16_t kind);

// Nothing in the menu bar can be chosen while a script plays that the user started.
void playback_menus(bool modal);

playback_state& outermost(playback_state& state); // which the user has started
bool plays_script_before(int16_t version);        // which expects what commands did then

// The state that a handler gets in its play mode.
inline playback_state& played_state(char** cursor) { return *reinterpret_cast<playback_state*>(cursor); }
inline char** as_cursor(playback_state* state) { return reinterpret_cast<char**>(state); }

// Plays the named session before this one goes on. False when too many wait already.
bool start_nested_playback(const playback_state& state, const unsigned char* name);
// From now on recorded places within the rectangle are mapped to the selection, if that is a plain rectangle.
void map_to_selection(playback_state& state, const Rect& reference);

// Recorded places on the present document. Only to be called while mapping is on.
void xform_fixed_pnt(const playback_state* state, Fixed* point); // x and y
void xform_pnt(const playback_state* state, Point* point);       // never negative
void xform_Rect(const playback_state* state, Rect* rect);
void xform_delta_x(const playback_state* state, int16_t* distance);
void xform_delta_y(const playback_state* state, int16_t* distance);
void xform_double_pnt(const playback_state* state, double* point);   // x and y
void xform_frisket(const playback_state* state, frisket* path);      // with its inner paths
void xform_frisket_queue(const playback_state* state, queue* paths); // the selected ones
// The same for a place, a distance and a length, which stay as they are while mapping is off.
Point played_place(Point recorded, const playback_state& state);
Point played_distance(Point recorded, const playback_state& state);
Fixed played_length(Fixed recorded, const playback_state& state);

// Selects the layers that a path names, "/2,3" or "/1/2" for layers in a group, counted from the top. An empty path
// selects none.
bool set_float_path(const unsigned char* path);

// Scripts come from other people. Before one writes a file of its own choice the user is asked, once in each playback
// for a folder, and for each file that is hidden or lies in a hidden folder. A refusal aborts the playback.
bool script_may_write(playback_state& state, const std::string& path);

// A file in the user's content folder.
void make_local_FSRef(FSRef* result, const unsigned char* name);
// A full path, also of a file that does not exist yet.
void pathname_to_cfs(const unsigned char* path, FSSpec* result);
bool find_played_file(const unsigned char* path, FSSpec* result); // false, after a message, without its folder

// An open movie: a file of frames, one of which a document shows.
#pragma once

#include "Source/FileIO/Frames/FrameFile.h"
#include "Source/FileIO/Frames/FrameLayers.h"

struct canvas;
struct picture;

inline constexpr OSType kFrameStackType = 'KVFS';

// A few frames are at hand together, each in a slot: the current one in the document, its neighbours in sheets.
struct multiframe_file {
    static constexpr int kMostSlots = 5;

    std::unique_ptr<FrameFile> file;
    std::string path, name; // UTF-8
    canvas* document = nullptr;
    bool document_is_lent = false;        // it shows one frame after another, for a while
    int32_t current = 0;                  // count() for a new frame that is not stored yet
    bool fill_new_frames = true;          // they may start as blank paper
    picture* sheets[kMostSlots - 1] = {}; // onion skins, owned
    int16_t sheet_count = 2;              // of slots, the document's included
    int16_t chosen_slot = 1;              // by a click on its thumbnail
    int16_t current_slot = 1;
    int16_t thumb_height = 0, thumb_width = 0;
    std::vector<uint32_t> thumbnails[kMostSlots];
    FrameLayers layers;
    bool may_have_lost_paint = false; // the document's frame, since it was read
    bool layers_are_saved = false;    // as they are, in the file of a picture
    std::string pictures_folder;      // where frames were last saved as pictures
    int16_t drawing_mode = 0;         // for all frames that have a selection
    int rate = MovieNotes().rate;     // while the movie is current, movie_rate() knows it
    std::optional<MovieNotes> stored;

    ~multiframe_file();
    int32_t count() const { return file->Header().frame_count; }
    std::span<picture* const> OnionSkins() const { return {sheets, static_cast<size_t>(sheet_count - 1)}; }
    bool has_frame(int32_t frame) const { return frame >= 0 && frame < count(); }
    int32_t frame_in(int slot) const { return current - current_slot + slot; }
};
extern multiframe_file* frame_chan; // of the current document, or null

// Whether the current document is a frame of an open movie, and whether new frames start empty.
bool doing_frame_stack();
bool frames_start_empty();

// --- Opening and closing

// Makes the current document, which has the size of the frames, stand on the file's first frame; its pixels stay.
// False after a message.
bool open_multiframe_file(const std::string& path, int16_t sheet_count);
bool is_open_movie(const std::string& path);
// The first frame of a movie's file as a document without a window; null after a message.
canvas* read_first_frame(const FSSpec& file);
// When the current document was read from a movie's file, it becomes that movie.
void take_up_frame_stack();
// The file of a movie has nothing but its frames: whether layers or channels of this one are in no picture either.
bool has_unsaved_layers(canvas& doc);
// Saves the frame and lets go of the movie, if there is one. False, with the movie still open, when changes can't be
// written.
bool end_frame_access(canvas* doc);

// --- Frames

bool load_frame_from_file(multiframe_file& frames, int32_t frame, picture* target);
// The one way by which changes reach the file. A new frame on which nothing was done, and that shows nothing, becomes
// one of the movie only when this is wished, or when one goes on after it. False after a message.
bool save_current_frame(multiframe_file* frames, bool also_empty = false);
void show_paint_in_thumbnail();         // what was done to the current frame since
void revert_frame();                    // with its layers to what was saved last; a new one to how it began
void update_frames_for_tracing_paper(); // refreshes the onion skins of all movies

// Saves the current frame and turns to another. clear_new: a frame behind the last starts empty, not as a copy.
bool goto_frame(multiframe_file& frames, int32_t frame, bool clear_new);

// Moves of the current movie; false when it stays.
bool frame_page_up(bool clear_new);
bool frame_run_on(); // while a key or button is held: never to a new frame, as it would add many
bool frame_page_down();
bool frame_goto_start();
bool frame_goto_end();
bool frame_goto(int32_t frame); // counted from 0
bool frame_goto_slot(int16_t slot);

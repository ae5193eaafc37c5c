// An open movie: a file of frames, one of which a document shows.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct canvas;
struct picture;

struct multiframe_file {
    std::string name; // UTF-8
    int32_t current = 0;
    int32_t count = 0;
    picture* sheets[4] = {}; // onion skins, the frames beside the current one
    int16_t sheet_count = 2; // frames shown together, the document's included
};

extern bool movie_playing;
bool save_current_frame(multiframe_file* frames);
void end_frame_access(canvas* doc);
void show_frame_stack(multiframe_file& frames); // in its window; the document is current now
// Whether the current document is a frame of an open movie, and whether new frames start empty.
bool doing_frame_stack();
bool frames_start_empty();

// Playing scripts into a movie: opens it, and turns to the next frame, which is made when it's the last. False: it
// can't be done.
bool start_frame_output();
bool frame_page_up(bool clear_new); // clear_new: a frame it makes starts empty
bool frame_goto_start();
bool frame_goto_end();
bool frame_page_down();

void update_frames_for_tracing_paper(); // refreshes the onion skins

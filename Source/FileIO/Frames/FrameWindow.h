// The floating window of the current movie, and playing it.
#pragma once

struct multiframe_file;

// The movie of the document that has become current; without one the window goes.
void show_frame_stack(multiframe_file* frames);
void inval_thumbnails(); // and the numbers

// Plays the current movie again and again, until the user stops it.
void frame_movie();
extern bool movie_playing;
int movie_rate(); // in frames per second, 1 to 40

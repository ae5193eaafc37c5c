// The floating window of the current movie, and playing it.
#pragma once

struct multiframe_file;

// The movie of the document that has become current; without one the window goes.
void show_frame_stack(multiframe_file* frames);
void inval_thumbnails(); // and the numbers

// The window lies at the foot of the work area, which ends above it, until the user takes it elsewhere.
int movie_panel_room();         // what it takes there
void place_movie_panel_again(); // after the work area has changed

// Plays the current movie again and again, until the user stops it.
void frame_movie();
extern bool movie_playing;
int movie_rate(); // of the current one in frames per second, 1 to 40
void set_movie_rate(int rate);

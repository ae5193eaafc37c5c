// New movies, and movies as other files.
#pragma once

#include "Platform/Basics/Files.h"

struct canvas;
struct multiframe_file;

// Asks for the file of a new movie of so many blank frames, and shows its first one.
bool new_frame_output(int16_t frames, int16_t width, int16_t height, double resolution, int16_t widthUnit,
                      int16_t heightUnit, int16_t resolutionUnit, uint32_t paperColor);
// The same around the current document, which becomes the first frame.
bool start_frame_output(int16_t frames = 1);

enum class MovieOutput : int16_t { currentFrame, video, numberedFiles, animatedGif };
// Asks how the open movie is to be saved; false when the user gave up.
bool save_movie_dialog(MovieOutput& output);
bool ask_for_movie_file(FSSpec& file, OSType type, const std::string& extension);
// With its layers, under a name that the user is asked for. With the frame's number it is one of those of the numbered
// files, which may replace it later.
bool save_frame_as_picture(canvas& movie, bool numbered);
// All that are in use, over the background of the frame where the user worked with them last.
bool save_layers_as_picture(multiframe_file& movie);
bool frame_stack_to_qt_movie();
bool save_numbered_files(); // each frame in a file of its own
// A new document with all frames in a grid, for the image hose.
void movie_to_structured_clone();

// A name's number is its last run of digits, whose width never changes. False when it has no room for the next number,
// or for so many names.
bool increment_filename(std::string& name);
bool test_numbered_filename(std::string name, int32_t count);

// New movies, and movies as other files.
#pragma once

#include "Platform/Basics/Types.h"

// Asks for the file of a new movie of so many blank frames, and shows its first one.
bool new_frame_output(int16_t frames, int16_t width, int16_t height, double resolution, int16_t widthUnit,
                      int16_t heightUnit, int16_t resolutionUnit, uint32_t paperColor);

enum class MovieOutput : int16_t { currentFrame, video, numberedFiles, animatedGif };
// Asks how the open movie is to be saved; false when the user gave up.
bool save_movie_dialog(MovieOutput& output);
bool frame_stack_to_qt_movie();
bool save_numbered_files(); // each frame in a file of its own
int16_t create_GIF_animation();

// The current frame as it was saved last.
void revert_frame();

// Movies as other files.
#pragma once

#include "Platform/Basics/Types.h"

enum class MovieOutput : int16_t { currentFrame, video, numberedFiles, animatedGif };
// Asks how the open movie is to be saved; false when the user gave up.
bool save_movie_dialog(MovieOutput& output);
bool frame_stack_to_qt_movie();
bool save_numbered_files(); // each frame in a file of its own
int16_t create_GIF_animation();

// The current frame as it was saved last.
void revert_frame();

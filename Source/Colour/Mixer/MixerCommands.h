// What menus, scripts and the program's life do with the mixer.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

extern Fixed global_MixerBrushSize; // in pixels of the pad
void SetMixerBrushSize(Fixed size);
void MixerBrushSize_respond_proc(); // records it

void mixer_changed();    // it is drawn again, and kept at quitting
void note_mixing();      // after what changes the paint on the pad
bool mixed_last();       // nothing in the picture has changed since
void load_saved_mixer(); // once for a workspace; before the mixer is shown or changed
void ResetColorMixer();  // for another workspace
bool ColorMixPersistData();

// False, with nothing changed, for a file that cannot be read.
bool load_mixer_colors(const std::string& path);
bool load_mixer_scratch(const std::string& path);

// Selecting by colour.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Selections/SelectionCommands.h"

struct picture;

struct wand_settings {
    Fixed tolerance = 32 * kFixedOne;
    Fixed feather = 0;
    bool antialias = true;
    bool contiguous = true;
    bool operator==(const wand_settings&) const = default;
};
extern wand_settings wand;
void rec_wand_options();

void set_wand_tolerance(Fixed value);
void set_wand_color_feather(Fixed value);
void set_wand_antialias(bool on);
void set_wand_contiguous(bool on);
void update_wand_info(); // its controls show the settings
void reset_magic_wand();

// What the wand looks at: the current layer if it has pixels, the document if none is current; else null.
picture* get_picture(canvas* doc);

extern std::optional<Rect> wand_rt_limit; // of the search, in the document
void put_selection_aside(canvas* doc);    // when the wand or the crop tool is chosen
void reset_wand_internals();              // forgets the limit and the sample

// Samples colours until the button is up and selects by them, or selects by the last sample again.
void magic_wand_mouse_down(const DocEvent& e, SelectionStyle style, bool new_sample);

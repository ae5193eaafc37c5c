// Filling by a click, and the settings for it.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Selections/Fill/FillApplication.h"

bool bucket_down(const DocEvent& e); // true when the drag of a limit has to be followed
void bucket_move(const DocEvent& e);
void bucket_up(const DocEvent& e);

void init_bucket_palette(); // its controls show the settings
void set_bucket_tolerance(Fixed value);
void set_bucket_color_feather(Fixed value);
void toggle_bucket_antialias(bool on);
void external_set_what_to_fill(int16_t value);
void external_set_fill_with(int16_t value); // not the weave
void reset_paint_bucket();
void paint_bucket_options();
void pour_chosen_colour(); // when the user has chosen one

// --- For its script tokens

// What the bucket fills in a document: the selected mask, the current layer, which is made an image layer, or the
// canvas.
std::optional<PixelTarget> bucket_target(canvas* doc);
WhatToFill what_to_fill(const PixelTarget& target);
void rec_bucket_options();
void rec_bucket_fill(Point seed, const Rect* limit); // with its options
void rec_limit_rect(const Rect& limit);              // also of the magic wand's search
void rec_mask_threshold();

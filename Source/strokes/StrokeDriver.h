// What the current stroke paints.
#pragma once

struct canvas;
struct mask_entry;
struct picture;

extern picture* main_drawing_picture;
extern canvas* main_drawing_buffer; // its document
extern mask_entry* main_drawing_mask;

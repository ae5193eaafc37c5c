// Pictures from other files as layers. Both functions dispose of the source, a document without a window; its path is
// for the recorded command.
#pragma once

#include "Source/CanvasOps/ReferenceLayer.h"

struct canvas;

// Asks for size and place. False when the user gave up.
bool place_image_reference(canvas* source, const unsigned char* path);
// Makes a reference layer on top of the current document. With retain_mask the source's first channel is its
// transparency.
bool do_place(ref_trans t, canvas* source, bool retain_mask, bool use_pyramid, const unsigned char* path);
void rec_place(const unsigned char* path, const ref_trans& t, bool retain_mask, bool use_pyramid);

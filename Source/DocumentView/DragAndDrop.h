// Layers and pictures that are dragged into a document's window.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct canvas;

// Copies of the selected layers come to the same places in the other document, which becomes the current one.
void copy_all_selected_floaters(canvas* source, canvas* target);
// An outline of a picture rectangle's size around a global point; a second call takes it away.
void xor_other_edit_win_rect(const UmbrEditArea& area, Point global, const Rect& picture_rect);

// Layers and pictures that are dragged into a document's window.
#pragma once

#include "Platform/Windows/Windows.h"

class UmbrEditArea;
struct canvas;

// Copies of the selected layers come to the same places in the other document, moved by an offset; it becomes the
// current one. Layers that the last step has made for this go again.
void copy_all_selected_floaters(canvas* source, canvas* target, Point offset, bool made_for_this);
// An outline of a picture rectangle's size around a global point; a second call takes it away.
void xor_other_edit_win_rect(const UmbrEditArea& area, Point global, const Rect& picture_rect);

// A picture or its file that is dropped on the window becomes a layer; files of other kinds are left to be opened.
void accept_dropped_pictures(WindowRef window, bool accepts);

// Over a card's list in sight, by its update category.
bool is_over_list(int16_t category, Point global);
bool is_over_portfolio(Point global);
// The current layer moves into the image portfolio, as a step of undo. A copy that was made for the drag goes again,
// and what was cut out of the picture for it (the last step has made both) does so when it isn't stored.
void drop_on_portfolio(canvas* doc, bool is_copy, bool made_for_this);

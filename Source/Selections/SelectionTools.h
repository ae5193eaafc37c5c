// Dragging selections and layers.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Selections/SelectionCommands.h"

// Follows the pointer from a press and selects the rectangle, or the oval in it. With shift held meanwhile a square. A
// click puts the selection out of force.
void sel_down(const DocEvent& e, SelectionStyle style);
void sel_oval_down(const DocEvent& e, SelectionStyle style);
void lasso_down(const DocEvent& e, SelectionStyle style); // what the pointer goes around
// The layer adjuster's press, beside the handles: picks, selects and moves layers, or copies of them.
void ptr_down(const DocEvent& e, bool copy);
// Makes a layer of the selection, or of a copy of it, in its place.
void new_layer_via(const DocEvent& e, bool copy);
// What is cut out of a layer becomes a piece of it, as these titles of kTextList say.
bool makes_a_piece();
inline constexpr int16_t kCutToPieceTitle = 392, kCopyToPieceTitle = 393;
struct DragCorner {
    Point at;                            // a pixel,
    bool line_h = false, line_v = false; // or the line before it, as a guide gives one
};
DragCorner corner_at_guides(const UmbrEditArea& area, Point window);
// What a drag encloses, its last pixel included; of width to height as `ratio` unless that is 0.
Rect dragged_rect(const canvas& doc, DragCorner anchor, DragCorner to, int16_t pixel, double ratio);

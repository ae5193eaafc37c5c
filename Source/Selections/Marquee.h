// The moving outline of the selection, and the rubber bands of the selection tools.
#pragma once

#include "Source/Document/Picture.h"

// Appends the sides between selected and other pixels of an area. Returns the bounds of all that is selected at all.
Rect trace_marquee(picture_database& pixels, const Rect* area, std::vector<marquee_edge>* edges);
Rect retrace_marquee(canvas* doc); // within its selection_bounds
void cleanup_edges(canvas* doc);
void offset_mask_outline(canvas* doc, int16_t dh, int16_t dv);
// The outline must be put into the window anew: the view, the document or the selection has changed.
void inval_marquee_bits();

// Draws the outline, one step further when it is to move.
void put_marquee(UmbrEditArea& area, bool animate);
void restore_marquee(const UmbrEditArea& area, const Rect& drawn); // over what has just been drawn
extern uint32_t last_marquee_ticks;                                // 0: the next frame comes at once
void inval_marquee(canvas* doc);                                   // where it is shown
void remove_marquee();                                             // around the current document's effect rectangle

// Each takes away the band that it drew last, and draws one around or within a picture rectangle.
void xor_marquee(UmbrEditArea& area, const Rect* r, bool erase_only);
void oval_xor_marquee(UmbrEditArea& area, const Rect* r, bool erase_only);

// Draws straight lines through picture points; the caller has set port and pen.
void draw_picture_polyline(const UmbrEditArea& area, std::span<const CFixedPoint2> points);

// The edges of the selection's marquee, in a pool for each document.
#pragma once

class UmbrEditArea;
struct canvas;

void init_edges(canvas* doc);
void cleanup_edges(canvas* doc);
void inval_marquee_bits(); // the outline has to be drawn anew

// The outline must be drawn anew: the view, the document or the selection has changed.
void inval_marquee_bits();

// Draws the outline of the selection, one step further when it is to move.
void put_marquee(UmbrEditArea& area, bool animate);

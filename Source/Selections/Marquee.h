// The moving outline of the selection.
#pragma once

class UmbrEditArea;
struct canvas;

void cleanup_edges(canvas* doc); // the document goes

// The outline must be found anew: the view, the document or the selection has changed.
void inval_marquee_bits();

// Draws the outline of the selection, one step further when it is to move.
void put_marquee(UmbrEditArea& area, bool animate);

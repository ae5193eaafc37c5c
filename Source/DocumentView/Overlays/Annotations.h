// Labels that name the colour at a point of a picture, by the current colour set.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Document/PageMarks.h"

class IPSWriter;
class UmbrEditArea;
struct cruiser;
struct picture;

extern bool display_annotations;

// The places are the document's. Records itself.
void make_annotation(UmbrEditArea& area, picture* p, Point source, Point destination);
void back_annotate(UmbrEditArea& area, picture* p, annotation* label, uint32_t colour); // names it anew

void copy_annotations(picture* to, picture* from);

// These take those of the image layers in it along, and the last two leave out what is hidden.
bool annotations_in_group(cruiser& item); // whether there are any
void draw_annotations(UmbrEditArea& area, picture* p);
// In the picture's pixels, of which each is `scale` points.
void print_annotations(IPSWriter& writer, UmbrEditArea& area, picture& p, double scale);

// Where a text of that width stands at the end of a line.
Rect compute_annotation_text_rect(Point from, Point to, int width);

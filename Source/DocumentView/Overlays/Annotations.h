// Labels that name the colour at a point of a picture.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/Queue.h"

class IPSWriter;
class UmbrEditArea;
struct picture;

struct annotation : queue {
    Point source;
    Point destination;
    Str31 label = {};
};

extern bool display_annotations;

void copy_annotations(picture* to, picture* from);
void translate_annotations(picture* p, int16_t dh, int16_t dv);

extern bool display_annotations;
void draw_annotations(UmbrEditArea& area, picture* p);
// In the picture's pixels, of which each is `scale` points.
void print_annotations(IPSWriter& writer, UmbrEditArea& area, picture& p, double scale);
void back_annotate(UmbrEditArea& area, picture* p, annotation* label, uint32_t colour); // names it anew

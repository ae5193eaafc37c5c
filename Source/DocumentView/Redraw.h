// Redrawing a document with everything that lies over it, and the marks of selected layers.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

class UmbrEditArea;
struct canvas;
struct cruiser;
struct cruiser_group;

void update_canvas(UmbrEditArea& area);
// What lies over the picture and its grid: marks of layers, effects, annotations, control points, rulers, guides.
void draw_overlays(UmbrEditArea& area);

// In the scope drawing goes to the window, with a plain pen, and only where the picture shows.
class DrawingOverPicture {
public:
    explicit DrawingOverPicture(const UmbrEditArea& area);

private:
    PortGuard port_;
    ClipGuard clip_;
    PenGuard pen_;
};

void display_floater_selection_indicators(UmbrEditArea& area, cruiser_group* group);
// For an item that is chosen or let go of: redraws what shows it, in most cases only these marks.
void inval_layer_choice(canvas* doc, cruiser* item);
void inval_layer_choices(); // for all that are chosen in the current document
void display_handle(int16_t h, int16_t v);
void display_boundingbox(Point topLeft, Point topRight, Point bottomLeft, Point bottomRight);

// Which handle of a picture rectangle a window point is near: 0 none, 1 the top left corner, then on clockwise to 8,
// 9 inside. The tolerance is in window pixels.
int16_t point_near_rect(const UmbrEditArea& area, Point window, const Rect& pictureRect, int16_t tolerance);

// A reduced copy of the document that takes about that many bytes (0: the full size), or null. `scale` tells how many
// document pixels one of its pixels stands for. Give it to free_pixmap.
PixMapHandle canvas_to_pixmap(canvas* doc, int16_t* rows, int16_t* columns, double* scale, int32_t maxBytes);

// Gradients and patterns made from what is selected in the picture. Each asks for a name first.
#pragma once

#include "Source/Document/PictureCreation.h"

#include <memory>

struct canvas;
struct layer;

void do_capture_ramp(); // of the top row, or of the left column when it is not wider than high
void do_capture_pattern();

struct DisposeScrap {
    void operator()(layer* p) const { dispose_picture_scrap(p); }
};
using OwnedLayer = std::unique_ptr<layer, DisposeScrap>;
// What is selected, of the current layer's or group's own paint on the paper, clear where it has none, or of all that
// the canvas shows. Null without paint, which only scripts may capture.
OwnedLayer copy_selected(canvas& doc, bool from_script);

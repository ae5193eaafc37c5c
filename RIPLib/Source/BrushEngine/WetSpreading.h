// How digital watercolour spreads after a stroke: from each fresh pixel to the lightest place nearby, and along the
// paper's grain. Paint that has spread is frozen, so that later strokes leave it where it is.
#pragma once

#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Raster/PictureView.h"

struct WetPicture {
    PictureView target;
    PictureView document;
    bool preserves_transparency = false; // paint flows only where the layer has pixels
};

WetRows find_wet_paint(const PictureView&, const CRect& area, bool frozen_too);
// Each pass reaches FlowWindow::kReach farther.
void wet_diffuse(const WetPicture&, WetRows fresh, int passes);
void freeze_wet_paint(const PictureView&, const WetRows&, bool frozen);

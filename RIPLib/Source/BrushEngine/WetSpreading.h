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

// Where strokes only touch, the dark rims of both would stay as a line within the wash. A rim stands out against bare
// paper alone. Returns where it has changed any.
WetRows even_inner_rims(const PictureView&, const CRect& area, const std::function<void(const Rect&)>& before_change);

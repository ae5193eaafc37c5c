/*
 * Shows a document while it is being turned without drawing it anew for every angle. The
 * constructor draws the page once, upright, into a square port of its own; Draw then fills bands
 * of the window by stepping through that port along the current angle, which it takes from the
 * document's transforms at each call. Of finds the running view for a document, of which there is
 * one at a time.
 */
#include "Source/DocumentView/Display/TurningView.h"

#include "Source/Core/Rectangles.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Program/Preferences.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

const TurningView* running = nullptr;

} // namespace

// Wherever the page turns about its centre in the window, a square that reaches as far as the window's corners holds
// all of it.
TurningView::TurningView(canvas& document) : doc(document) {
    const auto reach = [](Fixed centre, int from, int to) {
        // The distance to the farther edge, in whole pixels. For a view of 800 by 600 centred at
        // 400, 300 this gives 400 and 300, a diagonal of 500 and a side of 1006.
        return std::max((centre >> 16) - from, to - (centre >> 16));
    };
    const Rect& view = doc.view_rect;
    const int side = 2 * static_cast<int>(std::hypot(reach(doc.window_centre[0], view.left, view.right),
                                                     reach(doc.window_centre[1], view.top, view.bottom))) +
                     6;
    const Fixed middle[2] = {side * (kFixedOne / 2), side * (kFixedOne / 2)};
    constexpr Fixed kUpright[4] = {kFixedOne, 0, 0, kFixedOne};
    to_upright.Init(doc.picture_centre, middle, doc.zoom, kUpright);
    upright = NewPort(side, side);
    const Rect all{0, 0, static_cast<int16_t>(side), static_cast<int16_t>(side)};
    // draw_picture works with the document's transforms, so the upright ones stand in for them
    // until the constructor ends.
    const ScopedValue turned_back(doc.transforms, to_upright);
    const ScopedValue unmanaged(prefs.color_management, false); // the window's colours are, later
    draw_picture(&doc, {.port = upright, .image_area = all, .content_area = all}, nullptr, nullptr);
    // Set last, so this view is not found while its port is still being filled.
    running = this;
}

TurningView::~TurningView() {
    running = nullptr;
    DisposePort(upright);
}

const TurningView* TurningView::Of(const canvas& doc) { return running && &running->doc == &doc ? running : nullptr; }

void TurningView::Draw(uint32_t* pixels, const Rect& band) const {
    const uint32_t* source = PortPixels(upright);
    const int32_t pitch = PortRowWords(upright);
    Rect all;
    GetPortBounds(upright, &all);
    const SourceArea area{0, 0, all.right * kFixedOne, all.bottom * kFixedOne};
    constexpr Fixed kRight[2] = {kFixedOne, 0};
    Fixed step[2];
    // One pixel to the right in the window, taken through the picture into the upright port. It is
    // the same for all rows.
    doc.transforms.window_fixed_to_picture_fixed_vector(kRight, step);
    to_upright.picture_fixed_to_window_fixed_vector(step, step);

    const int width = RectWidthOf(band);
    // The extents below may cover only part of a row, or none; the rest keeps this colour.
    std::fill_n(pixels, width * RectHeightOf(band), window_background_color);
    for (int16_t row = band.top; row < band.bottom; ++row, pixels += width) {
        Fixed at[2];
        doc.transforms.window_point_to_picture_fixed({row, band.left}, at);
        to_upright.picture_fixed_to_window_fixed(at, at);
        // Cuts the row to the pixels that fall inside the port, so the loop needs no test of its
        // own. Position 12.75 reads pixel 12.
        const RowExtent e = DetermineRotatedPixelExtents(width, at[0], at[1], step[0], step[1], area);
        Fixed x = e.x, y = e.y;
        for (int32_t i = 0; i < e.count; ++i, x += step[0], y += step[1])
            pixels[e.first + i] = source[ptrdiff_t{y >> 16} * pitch + (x >> 16)];
    }
}

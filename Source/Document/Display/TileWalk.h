// Which tiles of a picture a part of a band shows, and where. Shared by the colour and the depth display.
#pragma once

#include <algorithm>

#include "Platform/Drawing/Regions.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Picture.h"

struct VisibleTile {
    int column = 0;
    int row = 0;
    Rect rect;         // of the tile, in the picture's own coordinates
    Rect local;        // what counts of it, relative to the tile
    Rect part;         // of the window
    Fixed position[2]; // of the part's corner in the picture's own coordinates
};

// The part of the page in a band. The band's first pixels may lie a trace before the whole places that they are taken
// for.
inline Rect part_in_band(const Rect& page, const Rect& band, const CanvasTransforms& view) {
    Rect part;
    view.window_rect_to_picture_rect(&band, &part);
    return common_part({static_cast<int16_t>(std::max<int>(part.top - 1, page.top)),
                        static_cast<int16_t>(std::max<int>(part.left - 1, page.left)), part.bottom, part.right},
                       page);
}

// Calls fn for the tiles that hold pixels of the rectangle, which is in document coordinates like the page that limits
// them; the picture stands at (h, v), and the tiles begin that far before its own. Ends when fn returns false.
template <typename Function>
bool for_visible_tiles(const picture& p, int h, int v, const Rect& rect, const Rect& page, const Rect& band,
                       const CanvasTransforms& view, Point before, Function fn) {
    const Rect own = p.whole();
    const Rect readable = common_part(own, offset_rect(page, -h, -v)),
               wanted = common_part(readable, offset_rect(rect, -h, -v));
    if (EmptyRect(&wanted)) return true;
    const auto tile_of = [](int place, int shift) { return (place + shift) / kTileSide; };
    for (int row = tile_of(wanted.top, before.v); row <= tile_of(wanted.bottom - 1, before.v); ++row) {
        for (int column = tile_of(wanted.left, before.h); column <= tile_of(wanted.right - 1, before.h); ++column) {
            VisibleTile tile{.column = column, .row = row};
            tile.rect = offset_rect(TileRect(column, row), -before.h, -before.v);
            tile.local = offset_rect(common_part(tile.rect, readable), -tile.rect.left, -tile.rect.top);
            const Rect shown = offset_rect(common_part(tile.rect, wanted), h, v);
            Rect window;
            view.picture_rect_to_window_rect(&shown, &window);
            InsetRect(&window, -1, -1); // a pixel on a seam finds its tile by its place in the picture
            tile.part = common_part(window, band);
            if (EmptyRect(&tile.part)) continue;
            view.window_point_to_picture_fixed({tile.part.top, tile.part.left}, tile.position);
            tile.position[0] -= h * kFixedOne;
            tile.position[1] -= v * kFixedOne;
            if (!fn(tile)) return false;
        }
    }
    return true;
}

// Mapping tiles through the view onto a band of the window, at any zoom and rotation: the nearest pixel, or the mean of
// four on turned pages, with tiles reduced by averaging blocks first when the view is zoomed out.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/OffsetAffine.h"
#include "Source/Document/Display/Reduction.h"

#include <array>

struct CEmap;

// The light on thick paint, with what it makes of the colours where the surface is level.
struct ReliefLight {
    explicit ReliefLight(const CEmap& lights);
    uint32_t OnLevel(uint32_t color) const {
        return (level[color >> 16 & 255] & 0xFF0000) | (level[color >> 8 & 255] & 0xFF00) | (level[color & 255] & 0xFF);
    }

    const CEmap& lights;
    std::array<uint32_t, 256> level; // by greys
    bool keeps_level_colors = true;
};

enum class TileMode : int16_t {
    Copy = 0,            // canvas tiles
    Checkerboard = 1,    // a hidden canvas
    CopyTransfer = 2,    // canvas tiles under the colour-correction preview
    Combine = 3,         // layer tiles, with the current combine procedure
    CombineTransfer = 4, // the current layer under the preview
    MaskGrey = 5,        // a channel shown alone
    MaskGreyTransfer = 6,
    MaskCombine = 7, // the current layer's mask
    MaskCombineTransfer = 8,
    MaskOutside = 9, // a colour where the mask is below 255
    MaskInside = 10, // a colour where the mask is above 0
    Lighting = 13,
};

// A tile, or a part of one.
struct TileSource {
    const uint32_t* pixels = nullptr;
    Rect rect;                             // in picture coordinates
    int16_t stride = 240;                  // pixels from row to row
    Rect local;                            // what may be read, relative to the tile
    Point beyond = {};                     // rows and columns that follow these; Lighting reads them, too
    BlockKeeper keeper;                    // of a tile's pixels
    const uint8_t* mask_bytes = nullptr;   // a layer mask over the tile, rows of four strides
    const ReliefLight* lighting = nullptr; // Lighting
};

// A band of the window.
struct DisplayBand {
    uint32_t* pixels = nullptr;
    Rect rect;  // rows are as long as the rectangle is wide
    Point page; // where the page's corner lies in the window; it places patterned methods
};

// The two colours of the window's squares that stand for a hidden canvas.
constexpr uint32_t kSquares[] = {0xCCCCCC, 0xFFFFFF};
constexpr uint32_t square_at(int column, int row) { return kSquares[((row >> 3) + (column >> 3)) & 1]; }

// Fills the part of the band from the tile. position is the 16.16 picture position of the part's corner; scratch takes
// a row of the band. False when the keeper alone was given, and has not all that is needed.
bool RasterizeTile(TileMode mode, const COffsetAffine2D& view, const Rect& part, const Fixed* position,
                   const TileSource& source, const DisplayBand& band, uint32_t* scratch, Fixed zoom);

// Whether this view is turned by any angle but a right one, and not magnified.
bool is_smooth_when_turned(const COffsetAffine2D& view, Fixed zoom);
// Whether this view shows the page upright or turned by quarters, and reduced otherwise than by whole blocks.
bool is_reduced_unevenly(const COffsetAffine2D& view, Fixed zoom);
// Each pixel of the band becomes the mean of what lies under it. The others are the blocks of a part of the page, which
// reaches a little beyond the band, if the page does.
void show_reduced_unevenly(const COffsetAffine2D& view, const Rect& page, int block, const uint32_t* pixels,
                           const Rect& part, const DisplayBand& band);
// Lets the last pixels of a turned page fade into the colour around it.
void soften_page_edge(const COffsetAffine2D& view, const Rect& page, const DisplayBand& band, uint32_t around);

struct MaskSource {
    const uint8_t* bytes = nullptr;
    Rect rect;
    int16_t pitch = 960;
    Rect local;
    uint32_t color = 0;
    uint16_t opacity = 0;
};

void RasterizeMaskTile(TileMode mode, const COffsetAffine2D& view, const Rect& part, const Fixed* position,
                       const MaskSource& source, const DisplayBand& band, uint32_t* scratch);

// The part of a row of pixels whose sources lie in an area.
struct SourceArea {
    Fixed left = 0, top = 0, right = 0, bottom = 0;
};
struct RowExtent {
    int32_t first = 0;
    int32_t count = 0;
    Fixed x = 0; // source of the first pixel
    Fixed y = 0;
};
RowExtent DetermineRotatedPixelExtents(int32_t pixels, int64_t x, int64_t y, Fixed dx, Fixed dy,
                                       const SourceArea& area);

// Widens a rectangle to whole blocks of the reduction at a zoom.
void adjust_rect_for_areaav(Rect& r, Fixed zoom);

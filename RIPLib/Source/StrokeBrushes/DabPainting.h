// Where engines that render their paint pixel by pixel leave it: in the colours or the depth of the painted picture, or
// in the mask that is being painted. Tiles, undo and selection are dealt with here.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <functional>
#include <span>

// One tile of what is painted, by places in the picture.
class PaintedTile {
public:
    enum Kind : uint8_t { Pixels, MaskInPixels, Mask }; // colours or depths, or a mask: in the top bytes or by itself

    CRect area; // its part of the painted rectangle

    PaintedTile(uint32_t* cells, int left, int top, Kind kind)
        : first_(reinterpret_cast<uint8_t*>(cells)), left_(left), top_(top), kind_(kind) {}

    uint32_t Get(int x, int y) const {
        return kind_ == Pixels ? *reinterpret_cast<uint32_t*>(place(x, y)) : *place(x, y);
    }
    // An amount of 1.0 covers.
    void Mix(int x, int y, uint32_t color, Fixed amount) const {
        uint8_t* at = place(x, y);
        if (kind_ == Pixels) {
            auto& pixel = *reinterpret_cast<uint32_t*>(at);
            pixel = NewBrushMix(color, pixel, amount);
        } else {
            *at = NewBrushMaskMix(static_cast<uint8_t>(color), *at, amount);
        }
    }
    bool is_mask() const { return kind_ != Pixels; }

private:
    static constexpr int kRowBytes = 4 * 240;

    uint8_t* place(int x, int y) const {
        const int column = x - left_;
        return first_ + (y - top_) * kRowBytes +
               (kind_ == Mask ? column : 4 * column + (kind_ == MaskInPixels ? 3 : 0));
    }

    uint8_t* first_;
    int left_, top_;
    Kind kind_;
};

// Calls `use` for each tile under a rectangle. Tiles that will change are saved for undo; the others are only read.
enum class TileUse : uint8_t { Change, Read };
using UseTile = void (*)(const PaintedTile&, void* context);
void for_painted_tiles(picture* target, const CRect& area, TileUse, UseTile, void* context);
template <typename Use>
void for_painted_tiles(picture* target, const CRect& area, TileUse purpose, Use use) {
    for_painted_tiles(
        target, area, purpose, [](const PaintedTile& tile, void* context) { (*static_cast<Use*>(context))(tile); },
        &use);
}

// Lets less paint through where the document's selection says so. Pixels of the document itself carry their selection,
// and mixing heeds it; this is for all others.
class SelectionBelow {
public:
    SelectionBelow(picture* target, canvas* document);

    explicit operator bool() const { return plane_; }
    void Weigh(int x, int y, std::span<Fixed> amounts) const;

private:
    IPictureDatabase* plane_ = nullptr;
    int offset_h_ = 0;
    int offset_v_ = 0;
};

// Part of a row of a dab. x and y place its first pixel in the picture.
struct DabRow {
    int x = 0;
    int y = 0;
    std::span<Fixed> amounts;   // of paint, 0 to 1.0; 0 at first
    uint32_t* colors = nullptr; // the brush's at first
};
using RenderRow = std::function<void(const DabRow&)>;

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render);

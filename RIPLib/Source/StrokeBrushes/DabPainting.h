// Where engines that render their paint pixel by pixel leave it: in the colours or the depth of the painted picture, in
// the dye and water of a watercolour layer, or in the mask that is being painted. Tiles, undo and selection are dealt
// with here.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushMix.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/StrokeBrushes/PagePlaces.h"

#include <functional>
#include <span>
#include <utility>

// Tiles that will change are saved for undo; the others are only read.
enum class TileUse : uint8_t { Change, Read };

// The tiles of one plane, by places of the document, for one step of a stroke: it remembers which it has just saved.
class PlaneTiles {
public:
    PlaneTiles(IPictureDatabase* plane, PictureLayerType undo_copy) : plane_(plane), undo_copy_(undo_copy) {}
    static PlaneTiles OfMask(IPictureDatabase* plane) { // four values to a cell
        PlaneTiles tiles(plane, kColorPlane);
        tiles.packed_ = true;
        return tiles;
    }

    IPictureDatabase* operator->() const { return plane_; }

    // Saves what lies under a rectangle. False: it must stay as it is.
    bool Touch(const CRect& area) {
        bool saved = true;
        ForPlaces(area, [&](int column, int row) { saved &= Save(column, row); });
        return saved;
    }
    // Calls use(cells, left, top, part of the rectangle) for each tile under a rectangle.
    template <typename Use>
    void ForTiles(const CRect& area, TileUse purpose, Use use) {
        ForPlaces(area, [&](int column, int row) {
            if (purpose == TileUse::Change && !Save(column, row)) return;
            ITile* tile = plane_->load_tile(column, row, purpose == TileUse::Change, false);
            if (!tile) return;
            const int left = column * width() + corner_.h, top = row * kTileSide + corner_.v;
            CRect part(top, left, top + kTileSide, left + width());
            part.Intersect(area);
            tile->Lock();
            use(tile->GetData(), left, top, part);
            tile->Unlock();
        });
    }

private:
    int width() const { return packed_ ? 4 * kTileSide : kTileSide; }
    template <typename Visit>
    void ForPlaces(const CRect& on_page, Visit visit) const {
        const CRect area = corner_.InPlane(on_page);
        if (!plane_ || area.right <= std::max(area.left, 0) || area.bottom <= std::max(area.top, 0)) return;
        const int shift = packed_ ? 2 : 0, first = (std::max(area.left, 0) >> shift) / kTileSide;
        const int last = std::min(((area.right - 1) >> shift) / kTileSide, plane_->GetXTiles() - 1);
        const int last_row = std::min((area.bottom - 1) / kTileSide, plane_->GetYTiles() - 1);
        for (int row = std::max(area.top, 0) / kTileSide; row <= last_row; ++row)
            for (int column = first; column <= last; ++column)
                visit(column, row);
    }
    bool Save(int column, int row) {
        int& known = saved_[(row & 3) * 4 + (column & 3)];
        const int place = (row << 16 | column) + 1;
        if (known != place && SaveForUndo(column, row)) known = place;
        return known == place;
    }
    bool SaveForUndo(int column, int row) const;

    IPictureDatabase* plane_;
    PictureLayerType undo_copy_;
    PlaneCorner corner_;
    bool packed_ = false;
    int saved_[16] = {};
};

uint32_t WCDyeAdd(uint32_t color, uint32_t dye, Fixed amount, uint32_t chance); // of 16 bits
uint32_t WCWaterAdd(uint32_t water, Fixed amount, float share); // of the wetness; the cell holds a float

class PaintTarget;

// One tile of what is painted, by places of the document.
struct PaintedTile {
    enum Kind : uint8_t {
        Opaque,       // colours that no selection or transparency concerns
        Pixels,       // other colours, or depths
        Dye,          // and water
        MaskInPixels, // in their top bytes
        Mask
    };

    CRect area; // its part of the painted rectangle
    Kind kind;
    uint32_t *cells, *water;
    int left, top;
    uint32_t luck; // of the dab
    float water_share = 1;
    uint8_t* paint_left = nullptr; // where lights were lifted from running water: of the tile's first pixel
    int layer_width = 0;
    LeftOver* left_over = nullptr; // of each cell; only where the tile changes

    bool is_mask() const { return kind >= MaskInPixels; }
    uint32_t Get(int x, int y) const { return is_mask() ? mask_value(x, y) : cells[index(x, y)]; }
    // 16 bits by the place on the page, however the tiles lie there.
    uint32_t Chance(int x, int y) const { return chance_of(luck + number_of_place(x, y)); }
    // An amount of 1.0 covers.
    void Mix(int x, int y, uint32_t color, Fixed amount) const {
        const int i = index(x, y);
        if (kind == Opaque) {
            cells[i] = toward_color(cells[i], color, amount, left_over[i]);
        } else if (kind == Pixels) {
            cells[i] = NewBrushMix(color, cells[i], amount, left_over[i]);
        } else if (kind == Dye) {
            const uint32_t before = std::exchange(cells[i], WCDyeAdd(color, cells[i], amount, Chance(x, y)));
            if (paint_left && cells[i] != before) paint_left[(y - top) * layer_width + x - left] = kFreshPaint;
            water[i] = WCWaterAdd(water[i], amount, water_share);
        } else {
            uint8_t& value = mask_value(x, y);
            value = NewBrushMaskMix(static_cast<uint8_t>(color), value, amount, mask_byte(left_over, x, y));
        }
    }

    // For many pixels: calls paint(mix) with what does the work of Mix here, chosen once.
    template <typename Paint>
    void WithMix(Paint paint) const {
        const auto in_cells = [&](auto mix) {
            paint([mix, tile = *this](int x, int y, uint32_t color, Fixed amount) {
                const int i = tile.index(x, y);
                tile.cells[i] = mix(color, tile.cells[i], amount, tile.left_over[i]);
            });
        };
        if (kind == Pixels && override_depth)
            in_cells([mix = DepthMix()](uint32_t fresh, uint32_t old, Fixed amount, LeftOver&) {
                return mix(fresh, old, amount);
            });
        else if (kind == Pixels && pBSR->alter_transparency)
            in_cells([](uint32_t fresh, uint32_t old, Fixed amount, LeftOver& left_over) {
                return mix_into_layer(fresh, old, amount, left_over);
            });
        else
            paint([tile = *this](int x, int y, uint32_t color, Fixed amount) { tile.Mix(x, y, color, amount); });
    }

    // As a dab of one pixel would, on the paper's grain. The amount is weighed by the target's selection already.
    void MixByMethod(int x, int y, uint32_t color, Fixed amount, uint32_t source, const PaintTarget&) const;

private:
    int index(int x, int y) const { return (y - top) * kTileSide + x - left; }
    uint8_t& mask_value(int x, int y) const { return mask_byte(cells, x, y); }
    uint8_t& mask_byte(uint32_t* of, int x, int y) const {
        return reinterpret_cast<uint8_t*>(of + (y - top) * kTileSide)[kind == Mask ? x - left : 4 * (x - left) + 3];
    }
};

// Lets less paint through where the document's selection says so. Pixels of the document itself carry their selection,
// and mixing heeds it; this is for all others.
class SelectionBelow {
public:
    SelectionBelow(picture* target, canvas* document);

    explicit operator bool() const { return plane_ || paint_; }
    void Weigh(int x, int y, std::span<Fixed> amounts) const; // from a place of the document on

private:
    IPictureDatabase* plane_ = nullptr;
    IPictureDatabase* paint_ = nullptr; // what a relief has to keep to, on a layer that keeps clear
    PlaneCorner corner_;
};

// What one step of a stroke paints: the depth when override_depth is set as it is made.
class PaintTarget {
public:
    PaintTarget(picture* target, canvas* document);

    const PictureView view;
    const CRect bounds = PlaneCorner().Bounds();
    const SelectionBelow selection;
    float water_share = 1; // of the brush's wetness

    // Calls use(tile) for each tile under a rectangle. Of a watercolour layer the visible pixels are read.
    template <typename Use>
    void ForTiles(CRect area, TileUse purpose, Use use) {
        area.Intersect(bounds);
        const bool dyes = kind_ == PaintedTile::Dye && purpose == TileUse::Change;
        (dyes ? dye_ : plane_).ForTiles(area, purpose, [&](uint32_t* cells, int left, int top, const CRect& part) {
            if (!dyes) {
                PaintedTile tile{part, kind_, cells, nullptr, left, top, luck_};
                if (purpose == TileUse::Change) tile.left_over = LeftOverAt(left, top);
                return use(tile);
            }
            uint8_t* paint_left = glbFunc.paint_left(target_, top - bounds.top, left - bounds.left);
            water_.ForTiles(part, purpose, [&](uint32_t* water, int, int, const CRect&) {
                use(PaintedTile{part, kind_, cells, water, left, top, luck_, water_share, paint_left, view.width});
            });
        });
    }

private:
    LeftOver* LeftOverAt(int left, int top) const; // of the tile that begins there

    PaintedTile::Kind kind_ = PaintedTile::Pixels;
    picture* target_;
    uint32_t luck_;
    PlaneTiles plane_, dye_, water_;
};

// Part of a row of a dab. x and y place its first pixel in the document.
struct DabRow {
    int x = 0;
    int y = 0;
    std::span<Fixed> amounts;   // of paint, 0 to 1.0; 0 at first
    uint32_t* colors = nullptr; // the brush's at first
};
using RenderRow = std::function<void(const DabRow&)>;

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render);

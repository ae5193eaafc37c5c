/*
 * Lays dabs on a picture, tile by tile and row by row. PaintTarget decides once which plane is
 * painted and how its cells are to be read; paint_dab then has each row rendered into amounts and
 * colours, lets SelectionBelow weaken the amounts, and mixes what is left into the tile. The rest
 * serves such painting: undo copies, adding dye and water, the rounding remainders that a stroke
 * keeps from dab to dab, and mixing through the brush's own method.
 */
#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEdge.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <algorithm>
#include <array>

namespace {

constexpr int kLongestRow = 4 * kTileSide; // of a tile with a mask, four values to a cell

using Dyes = std::array<uint32_t, 3>; // cyan, magenta and yellow

} // namespace

bool PlaneTiles::SaveForUndo(int column, int row) const {
    canvas* document = *glbUmbrane.main_drawing_buffer;
    // Nothing is copied while undo is off. A packed plane is copied whatever the document's
    // saved_for_undo says.
    const bool save =
        *glbUmbrane.main_drawing_undo && (packed_ || !document || !glbFunc.view_document(document).saved_for_undo);
    return touch_for_paint(plane_, column, row, save ? glbFunc.undo_plane(document, undo_copy_) : nullptr, save);
}

// Wet paint gets no darker than its colour, but all of it has room beside other paint. As much may be its own as the
// dye says of which the least is there, as a share; one that has next to no part in the colour would tell too little.
static void leave_out_what_has_no_room(const Dyes& there, const Dyes& full, Dyes& more) {
    // With full {800, 400, 0} and there {400, 300, 0}, own is the smaller of 0.5 and 0.75. The
    // first dye may then grow by 400. Of the second, 200 + 16 count as own and the other 84 as
    // foreign, which lifts its ceiling to 484 and leaves room for 184.
    constexpr uint32_t kTelling = 8, kRounded = 16; // so much more of a dye is there by chance
    uint32_t own = 0x10000;
    for (size_t i = 0; i < there.size(); ++i)
        if (full[i] > 0 && full[i] * kTelling >= std::ranges::max(full))
            own = std::min(own, (there[i] << 16) / full[i]);
    for (size_t i = 0; i < there.size(); ++i) {
        const uint32_t own_part = (full[i] * own >> 16) + kRounded;
        // Adding before subtracting, and the max on the next line, keep these unsigned values from
        // wrapping where more is there than the colour asks for.
        const uint32_t most = full[i] + std::max(there[i], own_part) - own_part;
        more[i] = std::min(more[i], std::max(most, there[i]) - there[i]);
    }
}

// Thin paint adds parts of a whole amount as often as they are due, in all dyes together, and so keeps its hue.
uint32_t WCDyeAdd(uint32_t color, uint32_t cell, Fixed amount, uint32_t chance) {
    const auto table = ColorConverter::GetRGB2CMYTable();
    dyePixel dye(cell);
    const Dyes there = {dye.GetCyan(), dye.GetMagenta(), dye.GetYellow()};
    Dyes full, more;
    bool has_room = true;
    for (size_t i = 0; i < there.size(); ++i) {
        const uint32_t channel = color >> (16 - 8 * i) & 255;
        full[i] = table[channel];
        // The chance decides about the fraction: an absorption of 3 at a quarter amount is 0.75,
        // which becomes 1 once the chance reaches 16384, and 0 below. All three dyes share one
        // chance.
        more[i] = static_cast<uint32_t>((int64_t{pBSR->absorption_table[channel]} * amount + chance) >> 16);
        has_room &= there[i] + more[i] <= full[i];
    }
    if (!has_room) leave_out_what_has_no_room(there, full, more);
    dye.Add(more[0], more[1], more[2]);
    return dye.Get();
}

// The cell holds the bits of a float, so it must be converted, not added to as an integer.
uint32_t WCWaterAdd(uint32_t water, Fixed amount, float share) {
    const double more = amount / 65536.0 * glbUmbrane.bdef->wetness * share;
    return std::bit_cast<uint32_t>(static_cast<float>(std::bit_cast<float>(water) + more));
}

PaintTarget::PaintTarget(picture* target, canvas* document)
    : view(glbFunc.view_picture(target)), selection(target, document), target_(target),
      luck_(RandomBuffer::Next16Bits()), plane_(view.color, kColorPlane), dye_(view.digital_wet, kDigitalWetPlane),
      water_(view.wet, kWetPlane) {
    const MaskView mask = painted_mask();
    // The order decides: depth comes before any mask, and a mask before the kind of picture, so
    // painting a mask on a watercolour layer adds no dye. Depth has no plane while a mask is being
    // painted.
    if (override_depth) {
        plane_ = {mask.kind == MaskKind::Image ? view.depth : nullptr, kDepthPlane};
    } else if (mask.has_own_plane()) {
        kind_ = PaintedTile::Mask;
        plane_ = PlaneTiles::OfMask(mask.plane);
    } else if (mask.kind != MaskKind::Image) {
        kind_ = PaintedTile::MaskInPixels;
    } else if (view.kind == CruiserKind::WaterColor) {
        kind_ = PaintedTile::Dye;
    } else if (!pBSR->alter_transparency && pBSR->mask_mode == MaskMode::Unmasked) {
        kind_ = PaintedTile::Opaque;
    }
}

// At first it is spread evenly over the page, and the same in all channels.
LeftOver* PaintTarget::LeftOverAt(int left, int top) const {
    constexpr size_t kMostTiles = 128; // 30 MB: a stroke over a huge page begins anew, rather than fail
    auto& [luck_of_stroke, tiles] = running.left_over;
    // Clearing comes before the test for empty, so that a fresh start also draws a new luck. It
    // also ends the life of pointers answered earlier.
    if (tiles.size() > kMostTiles) tiles.clear();
    if (tiles.empty()) luck_of_stroke = luck_ << 16;
    // Casting left to 16 bits keeps a negative one from overwriting the half that belongs to top.
    std::vector<LeftOver>& cells = tiles[static_cast<uint32_t>(top) << 16 | static_cast<uint16_t>(left)];
    if (!cells.empty()) return cells.data();
    cells.resize(kTileSide * kTileSide);
    const auto at = [luck = luck_of_stroke](int x, int y) { return (number_of_place(x, y) + luck) >> 24; };
    const auto fill = [&](int values, auto of_cell) { // so many in a cell
        LeftOver* next = cells.data();
        for (int y = top; y < top + kTileSide; ++y)
            for (int i = 0; i < kTileSide; ++i)
                *next++ = of_cell(left + values * i, y);
    };
    // In a mask a cell holds four neighbouring values, the leftmost in the lowest byte; elsewhere
    // one value is repeated in all four bytes.
    if (kind_ == PaintedTile::Mask)
        fill(4, [=](int x, int y) { return at(x + 3, y) << 24 | at(x + 2, y) << 16 | at(x + 1, y) << 8 | at(x, y); });
    else
        fill(1, [=](int x, int y) { return at(x, y) * 0x01010101; });
    return cells.data();
}

SelectionBelow::SelectionBelow(picture* target, canvas* document) {
    if (override_depth && keeps_clear()) paint_ = glbFunc.view_picture(target).color;
    const bool beside = painting_a_layer() || override_depth || painted_mask().has_own_plane();
    if (!beside || pBSR->mask_mode == MaskMode::Unmasked) return;
    plane_ = glbFunc.view_document(document).color;
}

// A row may hold no more than kLongestRow amounts, the size of the buffer.
void SelectionBelow::Weigh(int x, int y, std::span<Fixed> amounts) const {
    std::array<uint32_t, kLongestRow> pixels;
    if (paint_) {
        paint_->pb_get_extended(y - corner_.v, x - corner_.h, static_cast<int>(amounts.size()), pixels.data());
        // Depth follows the paint: a top byte of 0, full cover, keeps the whole amount, and 255, a
        // clear pixel, takes it all away.
        for (size_t i = 0; i < amounts.size(); ++i)
            amounts[i] = static_cast<Fixed>(int64_t{amounts[i]} * (255 - (pixels[i] >> 24)) / 255);
    }
    if (!plane_) return;
    plane_->pb_get_extended(y, x, static_cast<int>(amounts.size()), pixels.data());
    const uint32_t* pixel = pixels.data();
    const SelectedShare selected;
    for (Fixed& amount : amounts) {
        const auto weight = static_cast<Fixed>(selected(*pixel++));
        // Nearly a division by 255, with shifts: a weight of 255 turns 65536 into 65535, and 128
        // turns it into 32896.
        amount = (weight * amount + (weight * amount >> 8)) >> 8;
    }
}

void paint_dab(picture* target, canvas* document, const CRect& area, uint32_t color, const RenderRow& render) {
    PaintTarget painted(target, document);
    painted.ForTiles(area, TileUse::Change, [&](const PaintedTile& tile) {
        std::array<Fixed, kLongestRow> amounts;
        std::array<uint32_t, kLongestRow> colors;
        const auto count = static_cast<size_t>(tile.area.right - tile.area.left);
        for (int y = tile.area.top; y < tile.area.bottom; ++y) {
            // Each row starts with no amount and the dab's colour, so render has to write only
            // where it paints or where the colour differs.
            std::fill_n(amounts.begin(), count, 0);
            std::fill_n(colors.begin(), count, color);
            const DabRow row{tile.area.left, y, {amounts.data(), count}, colors.data()};
            render(row);
            painted.selection.Weigh(row.x, y, row.amounts);
            for (size_t i = 0; i < count; ++i)
                if (amounts[i] != 0) tile.Mix(row.x + static_cast<int>(i), y, colors[i], amounts[i]);
        }
    });
}

void PaintedTile::MixByMethod(int x, int y, uint32_t color, Fixed amount, uint32_t source,
                              const PaintTarget& painted) const {
    if (kind == Dye || !vectorproc) return Mix(x, y, color, amount);
    // Clamped first, as an amount above one would wrap in 8 bits: twice the full amount would come
    // out as 254. Half gives 127.
    const auto coverage = static_cast<uint8_t>(std::min(amount, kFixedOne) * 255 >> 16);
    const uint8_t grain = grain_load_pixel(x, y);
    // A copy taken before the method changes the cell in place, so that the selection is read from
    // the old pixel.
    uint32_t own = kind == Mask ? 0 : cells[index(x, y)], no_water = 0;
    // The method applies the mask mode itself only where no selection is weighed separately, or it
    // would count twice.
    const bool selected = !painted.selection && kind != Mask && !override_depth;
    VectorBrushMessage run{.kind = selected ? pBSR->mask_mode : uint8_t{MaskMode::Unmasked},
                           .count = 1,
                           .pixels = is_mask() ? static_cast<void*>(&mask_value(x, y)) : &cells[index(x, y)],
                           .coverage = &coverage,
                           .grain_row = &grain,
                           .clone_row = &source,
                           .wet_row = &no_water,
                           .selection_row = &own,
                           .x = static_cast<int16_t>(x - painted.bounds.left),
                           .y = static_cast<int16_t>(y - painted.bounds.top),
                           .rounding = Chance(x, y)};
    if (override_depth) {
        // Smoothing is switched off in a copy, so the brush's shared state stays as it is.
        BrushStateRec unsmoothed = *pBSR;
        unsmoothed.smoothing = unsmoothed.smoothing_8 = 0;
        run.depth_row = run.colors();
        return vp_pen(&run, &unsmoothed);
    }
    // The method reads its colour from the shared state, so this pixel's colour is lent to it and
    // the former one put back afterwards.
    const uint32_t before = std::exchange(pBSR->color, color);
    vectorproc(&run, pBSR);
    pBSR->color = before;
}

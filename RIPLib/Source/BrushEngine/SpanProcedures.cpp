/*
 * Paints the part of a dab that falls into one tile. Each tile procedure clips the dab to tile and
 * picture in a DabInTile, and for_each_run cuts it into one run per row. A fill function then
 * points the run at its pixels, and at wet, depth or clone rows where needed, and calls the vector
 * procedure that the globals vectorproc or impastovectorproc hold. Those must be set before the
 * walk. Runs share scratch memory, so each must be finished before the next begins.
 */
#include "RIPLib/Source/BrushEngine/SpanProcedures.h"
#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/MaskVectors.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/WetVectors.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>

namespace {

// Holds the selection of one run and is overwritten by the next, so a vector procedure must not
// keep the pointer.
uint32_t frisket_tile_row[960]; // a scratch row that all span walks share

// A dab within one tile: where it lies there, and what it may touch.
struct DabInTile {
    const pen_header* dab;
    Point corner; // the dab's, in the tile
    const tileinfo* info;
    BrushStateRec* state;
    int top, left, bottom, right; // clipped, in the tile

    // The corner is negative when the dab began in a tile further up or left: a corner.h of -10
    // with 30 columns gives 0..20 in a wide enough tile. The last bound cuts off what the tile has
    // beyond the picture's edge.
    DabInTile(const pen_header* dab, Point corner, const tileinfo* info, picture* target, BrushStateRec* state)
        : dab(dab), corner(corner), info(info), state(state) {
        int16_t width, height;
        glbFunc.zelkGetPictureSize(target, width, height);
        top = std::max<int>(corner.v, 0);
        left = std::max<int>(corner.h, 0);
        bottom = std::min({corner.v + dab->nrows, int{info->height}, height - info->v});
        right = std::min({corner.h + dab->ncols, int{info->width}, width - info->h});
    }

    // rect: in the picture.
    void clip_to(const Rect& rect) {
        // Clipping only ever narrows. If nothing is left, right is not above left or bottom not
        // above top, and for_each_run paints nothing.
        top = std::max(top, rect.top - info->v);
        left = std::max(left, rect.left - info->h);
        bottom = std::min(bottom, rect.bottom - info->v);
        right = std::min(right, rect.right - info->h);
    }
};

uint32_t* tile_row(const tileinfo* info, int i, int row) { return info->tile[i]->GetData() + row * kTileSide; }

// Cuts the dab into runs and hands them on. fill(run, row, column) points a run at its pixels and lets it be painted.
template <typename Fill>
void for_each_run(const DabInTile& in, uint16_t flags, Fill fill) {
    const int count = in.right - in.left;
    if (count <= 0) return;
    const auto kind = static_cast<uint16_t>(in.state->mask_mode | flags);
    // Skips the coverage that was clipped away. From here each row moves on by the dab's full
    // width, not by count, since the bytes left out at the sides still lie in between.
    const uint8_t* coverage = in.dab->coverage() + (in.top - in.corner.v) * in.dab->ncols + (in.left - in.corner.h);
    for (int row = in.top; row < in.bottom; ++row, coverage += in.dab->ncols) {
        // x and y are places in the picture, for paper and selection. The rounding goes by the
        // place in the dab instead, so that it does not depend on where the tile lies.
        VectorBrushMessage run{.kind = kind,
                               .count = static_cast<int16_t>(count),
                               .coverage = coverage,
                               .x = static_cast<int16_t>(in.left + in.info->h),
                               .y = static_cast<int16_t>(row + in.info->v),
                               .rounding = rounding_in_dab(row - in.corner.v, in.left - in.corner.h)};
        // The paper row is good only until the next call, which comes with the next run.
        if (flags & MessageFlag::Grain) run.grain_row = brush_get_grain(run.x, run.y, run.count);
        if (in.state->masked_target) {
            glbFunc.zelkGetPictureRow(*glbUmbrane.main_drawing_picture, kSelectionRows, run.y, run.x, run.count,
                                      frisket_tile_row);
            run.selection_row = frisket_tile_row;
        }
        fill(run, row, in.left);
    }
}

void keep_own_selection(VectorBrushMessage& run, const uint32_t* row) {
    // A selection row that for_each_run has read from the picture comes first; the tile's own row
    // only fills the gap.
    if (!run.selection_row) run.selection_row = row;
}

// Colour runs, and depth runs on a depth walk.
void lay_colors(const DabInTile& in, uint16_t flags) {
    const tileinfo* info = in.info;
    // The rows lie far apart in memory. Asked for all at once they arrive together, while the first is being painted.
    constexpr int kPixelsFetched = 16;
    // The extra 15 columns catch a last cache line that the steps would jump over: for columns 15
    // to 17 the steps are 15 and 31, and the second brings in 16 and 17. Going past the end does
    // no harm, as a prefetch is only a hint.
    for (int row = in.top; row < in.bottom; ++row)
        for (int column = in.left; column < in.right + kPixelsFetched - 1; column += kPixelsFetched)
            __builtin_prefetch(tile_row(info, 0, row) + column, 1);
    for_each_run(in, flags, [&](VectorBrushMessage& run, int row, int column) {
        run.pixels = tile_row(info, 0, row) + column;
        keep_own_selection(run, run.colors());
        if (info->kind == WalkKind::Color) return vectorproc(&run, in.state);
        // Tiles of any other kind are walked but left unpainted.
        if (info->kind != WalkKind::Depth) return;
        run.depth_row = tile_row(info, 2, row) + column;
        impastovectorproc(&run, in.state);
    });
}

// Mask bytes, wherever the walk has found them.
void lay_mask(const DabInTile& in, uint16_t flags) {
    for_each_run(in, flags, [&](VectorBrushMessage& run, int row, int column) {
        uint32_t* start = tile_row(in.info, 0, row);
        // Mask bytes lie mask_stride apart: with a stride of 4 and an offset of 3, column 5 is
        // byte 23 of the row, the fourth byte of its pixel.
        run.pixels = reinterpret_cast<uint8_t*>(start) + in.state->mask_stride * column + in.state->mask_offset;
        keep_own_selection(run, start + column * in.state->mask_stride / 4);
        vectorproc(&run, in.state);
    });
}

// pixels, wet and own_selection are indexes into info->tile, and the caller must have checked that
// those tiles exist. Only with water does a run learn how much paint is left.
void lay_wet(const DabInTile& in, int pixels, int wet, int own_selection, picture* water = nullptr) {
    for_each_run(in, MessageFlag::Grain | MessageFlag::Wet, [&](VectorBrushMessage& run, int row, int column) {
        run.pixels = tile_row(in.info, pixels, row) + column;
        run.wet_row = tile_row(in.info, wet, row) + column;
        keep_own_selection(run, tile_row(in.info, own_selection, row) + column);
        if (water) run.paint_left = glbFunc.paint_left(water, run.y, run.x);
        vectorproc(&run, in.state);
    });
}

// The pixel that belongs to a place of the tile in a buffer over clone_rect.
uint32_t* clone_pixel(uint32_t* origin, int32_t width, const VectorBrushMessage& run) {
    // Holds only inside clone_rect, so callers clip to it first. With a width of 100 and
    // clone_rect starting at row 20, column 30, the place at row 22, column 35 is pixel 205.
    return origin + width * (run.y - clone_rect.top) + (run.x - clone_rect.left);
}

// in is a copy, so clipping it does not touch the caller's.
void lay_clone(DabInTile in, uint16_t flags) {
    in.clip_to(clone_rect);
    const tileinfo* info = in.info;
    for_each_run(in, flags, [&](VectorBrushMessage& run, int row, int column) {
        run.pixels = tile_row(info, 0, row) + column;
        keep_own_selection(run, run.colors());
        run.clone_row = clone_pixel(clone_buf_org, clone_buf_org_width, run);
        if (info->kind == WalkKind::Depth) {
            run.depth_row = tile_row(info, 2, row) + column;
            return impastovectorproc(&run, in.state);
        }
        // A warp is optional and gets the run ahead of the vector procedure. Depth runs have
        // returned by now and are not warped.
        if (warpproc) warpproc(&run, in.state);
        vectorproc(&run, in.state);
    });
}

} // namespace

void regular_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_colors({dab, at, info, target, state}, 0);
}
void grain_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_colors({dab, at, info, target, state}, MessageFlag::Grain);
}
void regular_mask_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_mask({dab, at, info, target, state}, 0);
}
void grain_mask_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_mask({dab, at, info, target, state}, MessageFlag::Grain);
}
void grain_wet_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    // The paint is in tile 2; tile 1 serves as wet row and as the run's own selection. If either
    // is absent, the tile is skipped.
    if (info->tile[1] && info->tile[2]) lay_wet({dab, at, info, target, state}, 2, 1, 1, target);
}
void grain_digital_wet_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    // Here the paint is in tile 3, and the colour tile 0 is both wet row and own selection. No
    // water is passed, so paint_left is not set.
    if (info->tile[0] && info->tile[3]) lay_wet({dab, at, info, target, state}, 3, 0, 0);
}
void regular_clone_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_clone({dab, at, info, target, state}, MessageFlag::Clone);
}
void grain_clone_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    lay_clone({dab, at, info, target, state}, MessageFlag::Clone | MessageFlag::Grain);
}

// Works like the depth branch of lay_clone, but reads the clone's depth buffer, which has its own
// origin and width, and does not ask for the walk's kind. Tile 2 must exist.
void regular_clone_depth_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    DabInTile in(dab, at, info, target, state);
    in.clip_to(clone_rect);
    for_each_run(in, MessageFlag::Clone, [&](VectorBrushMessage& run, int row, int column) {
        run.pixels = tile_row(info, 0, row) + column;
        keep_own_selection(run, run.colors());
        run.depth_row = tile_row(info, 2, row) + column;
        run.clone_row = clone_pixel(clone_buf_depth_org, clone_buf_depth_org_width, run);
        impastovectorproc(&run, state);
    });
}

// Paints nothing, but has the signature of the other tile procedures and so can stand in their
// place.
void drop_clone_tile(const pen_header*, Point, tileinfo*, picture*, BrushStateRec*) {}

namespace {

// The eraser borrows the procedures of other methods for the time of a tile.
class BorrowedVector {
public:
    explicit BorrowedVector(VectorProc& slot) : slot_(slot), kept_(slot) {}
    // Puts the borrowed slot back on every way out, also the early return for watercolour.
    ~BorrowedVector() { slot_ = kept_; }
    void operator=(VectorProc proc) { slot_ = proc; }

private:
    VectorProc& slot_;
    VectorProc kept_;
};

} // namespace

// Erases up to three planes one after another: first the colour, then relief and digital wet paint
// where the tile has them. Only the two procedure slots are put back; the fields of info and
// state, and z_average, stay as the last pass left them.
void eraser_tile(const pen_header* dab, Point at, tileinfo* info, picture* target, BrushStateRec* state) {
    BorrowedVector color_vector(vectorproc), depth_vector(impastovectorproc);
    // In a watercolour picture only the wet paint is thinned, and the other planes are left alone.
    if (glbFunc.view_picture(target).kind == CruiserKind::WaterColor) {
        color_vector = wet_remove_density;
        return grain_wet_tile(dab, at, info, target, state);
    }

    info->kind = WalkKind::Color;
    // On a layer that may become clearer, the eraser works on the fourth byte of each pixel
    // through the mask walk. Elsewhere it has to change the colours themselves.
    if (painting_a_layer() && !*glbUmbrane.preserve_transparency) {
        state->mask_stride = 4;
        state->mask_offset = 3;
        color_vector = mask_eraser;
        regular_mask_tile(dab, at, info, target, state);
    } else {
        color_vector = pen_eraser;
        regular_tile(dab, at, info, target, state);
    }

    if (info->tile[2]) {
        // Depth follows the eraser's opacity, and the _8 fields hold the same value with 8 bits
        // fewer: 0x8000 becomes 0x80.
        state->depth = state->opacity;
        state->depth_8 = static_cast<int16_t>(state->opacity >> 8);
        // The relief goes with the paint, by the same share.
        state->smoothing = state->depth;
        state->smoothing_8 = state->depth_8;
        z_average = Renderer::kFlatDepth;
        // Sends the same regular_tile to the depth branch of lay_colors, which uses the other
        // procedure slot.
        info->kind = WalkKind::Depth;
        depth_vector = vp_pen_limit;
        regular_tile(dab, at, info, target, state);
    }

    if (info->tile[3]) {
        // The depth pass may have changed the kind, so it is set again.
        info->kind = WalkKind::Color;
        color_vector = digital_wet_remove_density;
        grain_digital_wet_tile(dab, at, info, target, state);
    }
}

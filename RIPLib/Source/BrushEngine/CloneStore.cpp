/*
 * Fetches the part of the clone source that belongs to a dab and then walks the target's tiles to
 * paint with it. Both stores first have prepare_source place the dab in the source and fill
 * clone_buf, and they stop when it finds nothing to paint with. The tile procedures get the pixels
 * through shared pointers and clone_rect, so these must be set before the walk. The colour store
 * can leave the filling to a pixel well, but the depth store asks for the buffer each time.
 */
#include "RIPLib/Source/BrushEngine/CloneStore.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/SpanProcedures.h"
#include "RIPLib/Source/Raster/CloneSampling.h"

namespace {

constexpr int16_t kDabTooLarge = 24;

// Lays the clone source under the dab into the buffer, unless a warp procedure will fetch it or a well holds it. False:
// there is nothing to paint with.
bool prepare_source(const pen_header* dab, Point point, picture* target, const BrushStateRec* state, bool fills) {
    // Comes first because the clone offsets are read further down to place the dab.
    update_clone_offsets(point, true);
    update_grain_offsets();
    picture* source = *glbUmbrane.clone_source;
    if (!source || !clone_buf || !clone_composite_buf) return false;
    Rect r;
    get_pen_rect(dab, point, &r);
    const PictureView view = glbFunc.view_picture(target), there = glbFunc.view_picture(source);
    const Rect whole = {0, 0, view.height, view.width};
    if (RectOutsideRect(r, whole)) return false;
    if (!state->random_clone && !warpproc) glbFunc.clone_screen_update(point);
    glbFunc.zelkTouchCanvas();

    const Point corner = to_document({.v = r.top, .h = r.left});
    int top = corner.v, left = corner.h;
    // A warp procedure maps each place by itself, so the plain offset must not be added as well.
    if (!warpproc) top += *glbUmbrane.clone_delta_v, left += *glbUmbrane.clone_delta_h;
    const int height = dab->nrows, width = dab->ncols;
    // The buffer is sized for the dabs of the built brush. A larger one would be written past its
    // end, so it is refused before anything is copied.
    if (height > clone_buf_height || width > clone_buf_width) {
        glbFunc.stop_alert(kDabTooLarge);
        return false;
    }
    // A random corner that keeps the whole dab inside the source. With 100 columns to spare, a
    // random value of 0x8000 gives 50. A source no larger than the dab keeps the corner found
    // above.
    if (state->random_clone && width < there.width && height < there.height) {
        left = FixRand() * (there.width - width) >> 16;
        top = FixRand() * (there.height - height) >> 16;
    }
    glbFunc.composite_start();
    clone_rect = r;
    // Without filling, clone_rect stays the whole dab.
    if (!fills || warpproc) return true;
    const int down = top - r.top, across = left - r.left;
    if (!there.wrap_on) { // where the source has nothing, the picture keeps what it has
        // Source edges are brought into the picture's coordinates and held within the dab. With
        // down = 20, a source 100 rows high ends at row 80, so a dab over rows 70 to 90 is cut to
        // 70 to 80.
        const auto row = [=](int y) { return static_cast<int16_t>(std::clamp<int>(y - down, r.top, r.bottom)); };
        const auto column = [=](int x) { return static_cast<int16_t>(std::clamp<int>(x - across, r.left, r.right)); };
        clone_rect = {row(0), column(0), row(there.height), column(there.width)};
    }
    // Rows are packed from the corner of clone_rect, not of the dab, so the first pixel in the
    // buffer belongs to that corner.
    for (int y = clone_rect.top; y < clone_rect.bottom; ++y)
        clone_get_composited(static_cast<int16_t>(y + down), static_cast<int16_t>(clone_rect.left + across),
                             static_cast<int16_t>(clone_rect.right - clone_rect.left),
                             clone_buf + (y - clone_rect.top) * clone_buf_width);
    // Nothing is left when the dab misses the source altogether.
    return clone_rect.top < clone_rect.bottom && clone_rect.left < clone_rect.right;
}

void walk(const pen_header* dab, Point point, picture* target, BrushStateRec* state, int16_t kind, PerTileProc proc) {
    Rect rect;
    get_pen_rect(dab, point, &rect);
    // The context borrows the local rectangle, so it is good only during this walk.
    contextinfo context{.picture = target, .kind = kind, .rect = &rect, .state = state, .pen = dab};
    for_all_tiles_touching_rect(&context, proc);
}

} // namespace

void clone_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    move_roundings_on();
    // With a pixel well the buffer isn't filled, and the buffer pointers are left alone too.
    const bool from_buffer = !use_pixel_well();
    if (!prepare_source(dab, point, target, state, from_buffer)) return;
    if (from_buffer) {
        clone_buf_org = clone_buf;
        clone_buf_org_width = clone_buf_width;
    }
    walk(dab, point, target, state, WalkKind::Color, pen_store_tile_proc);
}

void clone_depth_store(const pen_header* dab, Point point, const FixedPoint*, picture* target, BrushStateRec* state) {
    // Depth needs both a procedure to lay it and a target that has a depth layer.
    if (!impastovectorproc || !glbFunc.view_picture(target).depth) return;
    if (!prepare_source(dab, point, target, state, true)) return;
    clone_buf_depth_org = clone_buf;
    clone_buf_depth_org_width = clone_buf_width;
    update_z_average(target, point);
    walk(dab, point, target, state, WalkKind::Depth, pen_depth_store_tile_proc);
}

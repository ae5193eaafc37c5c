/*
 * Keeps a buffer of paint that travels with the brush. pixel_well_init fills it from the canvas at
 * the start. Before a dab, pixel_well_preproc points the clone buffer into the well, saves the
 * canvas under the dab in wellbuf2 and refills the well with brush colour or clone source. After
 * the dab, pixel_well_postproc mixes the saved canvas into the well. The three must run in that
 * order, and they share wellbuf, wellbuf2 and last_wellbuf_rect.
 */
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"
#include "RIPLib/Source/BrushEngine/VectorRows.h"
#include "RIPLib/Source/BrushEngine/WellRows.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <vector>

// The whole well after loading; after a dab, just the part that dab covered.
Rect last_wellbuf_rect;

namespace {

constexpr int16_t kCloningMethods = 5;

// Once set, this point replaces the stroke's own at each load, until expand_well returns true in
// pixel_well_preproc.
Point multicol_source;
bool multicol_source_valid = false;

// Colours of the drawing picture as the brush sees them: with the layers below, or over white on a layer.
void get_seen_row(int row, int column, int count, uint32_t* out) {
    // Row and column are those of the drawing picture; only the call for the layers below needs
    // document coordinates.
    picture* target = *glbUmbrane.main_drawing_picture;
    IPictureDatabase* color = glbFunc.view_picture(target).color;
    if (pBSR->pick_up_underlying && !keeps_clear()) {
        // Kept between calls to save an allocation for each row, so this function must not run on
        // two threads at once.
        static std::vector<uint32_t> own;
        own.resize(count);
        const Point there = to_document({.v = static_cast<int16_t>(row), .h = static_cast<int16_t>(column)});
        glbFunc.pb_get_composited_below_floater(*glbUmbrane.main_drawing_buffer, target, there.v, there.h,
                                                static_cast<int16_t>(count), out);
        // out already holds what lies below; the layer's own pixels are now combined on top of it,
        // after setup and coordinates have been given.
        color->pb_get(row, column, count, own.data());
        glbFunc.float_combine_setup(target, false);
        RIP_instance()->SetCombineCoordinates(column, row);
        RIP_instance()->GetFloatCombineProc()(out, own.data(), static_cast<int16_t>(count));
        return;
    }
    color->pb_get(row, column, count, out);
    if (pBSR->alter_transparency) std::transform(out, out + count, out, over_white);
}

// The same, without what gives off no paint: what the selection protects, what is clear and stays so, and what lies off
// the page below a layer.
void get_paint_row(int row, int column, int count, uint32_t* out) {
    // The top byte of the result is only a mark: pixels at kNoPaint or above give no paint, and
    // take_up_row skips them.
    get_seen_row(row, column, count, out);
    const PictureView page = glbFunc.view_document(*glbUmbrane.main_drawing_buffer);
    const Point there = to_document({.v = static_cast<int16_t>(row), .h = static_cast<int16_t>(column)});
    const bool only_own = keeps_clear(), on_row = there.v >= 0 && there.v < page.height;
    for (int i = 0; i < count; ++i) {
        const bool on_page = on_row && there.h + i >= 0 && there.h + i < page.width;
        // If clear parts stay clear, the pixel's own top byte decides. Otherwise the page edge
        // counts only when lower layers are picked up: on a page 100 wide, a row of 4 from column
        // 98 has paint in its first two pixels and none in the last two.
        const bool is_there = only_own ? out[i] < kNoPaint : on_page || !pBSR->pick_up_underlying;
        out[i] = (out[i] & 0xFFFFFF) | (is_there ? 0 : kNoPaint);
    }
    if (pBSR->mask_mode == MaskMode::Unmasked) return;
    for (int i = 0; i < count; ++i)
        if (!gives_off_paint(there.h + i, there.v)) out[i] |= kNoPaint;
}

// Three cases: where nothing was found the well keeps its pixel, where the well is empty it takes
// the found colour whole, and where both have paint they mix by share. Both results are computed
// before choosing, which keeps the loop free of branches.
WIDE_ROWS void take_up_row(uint32_t* well, const uint32_t* found, int count, float share) {
    const uint16_t weight = mixing_weight(share);
    for (int i = 0; i < count; ++i) {
        const uint32_t mixed = mix_colors(well[i], found[i], weight), taken = well[i] < kNoPaint ? mixed : found[i];
        well[i] = found[i] < kNoPaint ? taken : well[i];
    }
}

// Mixes every pixel without looking at the kNoPaint mark, unlike take_up_row.
void mix_row(uint32_t* well, const uint32_t* toward, int count, float share) {
    const uint16_t weight = mixing_weight(share);
    for (int i = 0; i < count; ++i)
        well[i] = mix_colors(well[i], toward[i], weight);
}

} // namespace

// At resat 1 the refill would be 1 * 1 = 1, so nothing would carry over from dab to dab and a well
// would serve no purpose.
bool use_pixel_well() {
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    return brush.resat != 1.0f && ((brush.behavior_flags & BehaviorFlag::TwoDimensionalWell) ||
                                   glbFunc.get_methods_category() == kCloningMethods);
}
bool use_multi_color_loading() {
    return (glbUmbrane.bdef->behavior_flags & BehaviorFlag::MultiColorBrush) ||
           glbFunc.get_methods_category() == kCloningMethods;
}
bool use_deformable_brush() { return glbUmbrane.bdef->is_deformable_brush(); }

void multi_color_loading_setup(Point point) {
    multicol_source = point;
    multicol_source_valid = true;
}

void pixel_well_init(Point point) {
    if (!wellbuf) return;
    if (use_multi_color_loading() && multicol_source_valid) point = multicol_source;
    last_wellbuf_rect = wellbuf_rect;
    read_well(wellbuf, point, get_paint_row);
}

void pixel_well_preproc(Point point, const pen_header* dab) {
    if (!wellbuf || !wellbuf2) return;
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const int width = well_width();
    clone_buf_org_width = width;
    // Comes before the well's origin is worked out, so that the origin belongs to the expanded
    // well.
    if (expand_well(dab, wellbuf)) multicol_source_valid = false;

    Rect r;
    get_pen_rect(dab, point, &r);
    clone_rect = r;
    // Points at the dab's first pixel inside the well; its rows lie clone_buf_org_width pixels
    // apart.
    clone_buf_org = well_origin(wellbuf, dab);
    // Read before the dab is stored, so the brush later takes up the old canvas and not its own
    // fresh paint.
    if (brush.bleed > 0) read_under_dab(well_origin(wellbuf2, dab), r, get_paint_row);

    // Squared, so low settings refill gently: 0.5 gives 0.25. At 0 the well lives on what it was
    // loaded with and what it takes up.
    const float refill = brush.resat * brush.resat;
    if (refill <= 0) return;
    if (glbFunc.get_methods_category() != kCloningMethods) {
        const std::vector<uint32_t> paint(dab->ncols, pBSR->color);
        for (int row = 0; row < dab->nrows; ++row)
            mix_row(clone_buf_org + row * width, paint.data(), dab->ncols, refill);
        return;
    }
    picture* source = *glbUmbrane.clone_source;
    // Without a source the well just keeps its paint.
    if (!source) return;
    const PictureView view = glbFunc.view_picture(source);
    const Point corner = to_document({.v = r.top, .h = r.left});
    // The clone offset is added only when no warp is installed: a dab at column 40 with an offset
    // of 100 reads from column 140.
    const int left = corner.h + (warpproc ? 0 : *glbUmbrane.clone_delta_h);
    const int top = corner.v + (warpproc ? 0 : *glbUmbrane.clone_delta_v);
    const auto get_source_row = [](int row, int column, int count, uint32_t* out) {
        clone_get_composited(static_cast<int16_t>(row), static_cast<int16_t>(column), static_cast<int16_t>(count), out);
    };
    glbFunc.composite_start();
    std::vector<uint32_t> paint(dab->ncols);
    for (int row = 0; row < dab->nrows; ++row) {
        // A wrapping source is read straight past its edges. Otherwise the row is clamped, and a
        // failed read ends the refill, while rows already mixed stay as they are.
        if (view.wrap_on)
            get_source_row(top + row, left, dab->ncols, paint.data());
        else if (!get_clamped_row(view, top + row, left, dab->ncols, paint.data(), get_source_row))
            return;
        mix_row(clone_buf_org + row * width, paint.data(), dab->ncols, refill);
    }
}

void pixel_well_postproc(Point, const pen_header* dab) {
    if (!wellbuf || !wellbuf2) return;
    // With a point of zero the rectangle comes out relative to the hot spot, so it stays valid
    // wherever the next dab lands.
    get_pen_rect(dab, {}, &last_wellbuf_rect);
    // Runs over the whole well, not just the dab's part, so both buffers must have the same size.
    if (const float bleed = glbUmbrane.bdef->bleed; bleed != 0)
        take_up_row(wellbuf, wellbuf2, well_width() * well_height(), bleed);
}

/*
 * Carries relief along a stroke: one buffer holds the depths the brush has picked up, a second
 * holds the depth under the present dab. Init fills the first at a point; for a dab, preproc
 * drifts and smears it and reads the canvas into the second, then postproc blends the second into
 * the first by the brush's plow. Init has to come first, and postproc relies on what preproc has
 * just read.
 */
#include "RIPLib/Source/BrushEngine/DepthWell.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DepthVectors.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/WellRows.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"

namespace {

bool pixel_well_depth_new = false;
Point pixel_well_depth_lastpt;

void get_depth_row(int row, int column, int count, uint32_t* out) {
    glbFunc.view_picture(*glbUmbrane.main_drawing_picture).depth->pb_get(row, column, count, out);
}

} // namespace

bool use_pixel_well_depth() {
    picture* target = *glbUmbrane.main_drawing_picture;
    return target && glbUmbrane.bdef->plow != 0 && glbFunc.view_picture(target).depth;
}

void pixel_well_depth_init(Point point) {
    pixel_well_depth_new = true;
    last_wellbuf_rect = wellbuf_rect;
    if (wellbuf_depth) read_well(wellbuf_depth, point, get_depth_row);
}

void pixel_well_depth_preproc(Point point, const pen_header* dab) {
    const int width = well_width();
    clone_buf_depth_org_width = width;
    if (!wellbuf_depth || !wellbuf2_depth) return;
    expand_well(dab, wellbuf_depth);
    Rect r;
    get_pen_rect(dab, point, &r);
    clone_rect = r;
    clone_buf_depth_org = well_origin(wellbuf_depth, dab);
    for (int row = 0; row < dab->nrows; ++row)
        process_depth_well_resat(clone_buf_depth_org + row * width, r.top + row, r.left, dab->ncols);
    // After an init the last point still belongs to earlier work, so the first dab has no way to
    // smear along.
    if (!pixel_well_depth_new)
        process_depth_well_smoothing(clone_buf_depth_org, dab->nrows, dab->ncols, point.v - pixel_well_depth_lastpt.v,
                                     point.h - pixel_well_depth_lastpt.h);
    pixel_well_depth_new = false;
    pixel_well_depth_lastpt = point;
    read_under_dab(well_origin(wellbuf2_depth, dab), r, get_depth_row);
}

void pixel_well_depth_postproc(Point, const pen_header* dab) {
    get_pen_rect(dab, {}, &last_wellbuf_rect);
    if (!wellbuf_depth || !wellbuf2_depth) return;
    const auto share = static_cast<uint32_t>(std::clamp(to_fixed(glbUmbrane.bdef->plow), 0, 65535));
    // The weights add up to 65535, so even 65535 * 65535 + 32768 fits in 32 bits. Flat depth stays
    // exact: 32768 * 65535 + 32768 is 32768 << 16.
    for (int i = 0; i < well_width() * well_height(); ++i)
        wellbuf_depth[i] =
            ((wellbuf_depth[i] & 0xFFFF) * (65535 - share) + (wellbuf2_depth[i] & 0xFFFF) * share + 32768) >> 16;
}

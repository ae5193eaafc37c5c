/*
 * Paints the dab of the current brush, bdef, into a small pic: it clears the pic, draws either
 * through brush_fpu or as the dab itself, and then darkens the result if asked to.
 * compute_brush_preview does the same work with fixed colours. brush_preview_hit turns show_brush
 * over, which chooses between the two ways of drawing, and draws the preview again.
 */
#include "Source/BrushLibrary/BrushPreview.h"

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/brushcontrols/BrushSettings.h"

bool show_brush = false;

void compute_brush_preview_colors(Handle pic, int16_t pass, uint32_t background, Fixed darkening) {
    constexpr float kFlatSizeCorrector = 0.9f;
    const PicView view(pic);
    if (pass != DrawPass::Offscreen || !view) return;
    // As large as on the page, or as the picture has room for.
    const float fitting = 0.45f * std::min(view.width, view.height) / bdef.painted_radius();
    // A brush of radius 30 in a pic of 40 by 40 gets 0.45 * 40 / 30 = 0.6 at most, so it is no
    // more than 36 pixels across.
    const float zoom =
        std::min(canvas::main_buffer ? static_cast<float>(canvas::main_buffer->zoom) / kFixedOne : 1, fitting);
    const auto rows = static_cast<int16_t>(view.height), columns = static_cast<int16_t>(view.width);
    const auto row_bytes = static_cast<int32_t>(view.width * sizeof(uint32_t));
    std::ranges::fill(view.all(), background);
    if (!show_brush && bdef.dab_type != DabType::SinglePixel) {
        brush_fpu(view.pixels, rows, columns, row_bytes, zoom);
    } else if (bdef.dab_type != DabType::Captured || penpic_body) {
        const float radius = bdef.painted_radius() * zoom * (bdef.is_flat_brush() ? kFlatSizeCorrector : 1);
        display_brush_dab(penpic_body ? HandleBytes(penpic_body).data() : nullptr, to_fixed(radius),
                          to_fixed(bdef.base_angle), view.pixels, rows, columns, row_bytes);
    }
    // Clears the top byte of each pixel, whatever the drawing left there.
    for (uint32_t& pixel : view.all())
        pixel &= 0xFFFFFF;
    if (const Rect all = view.bounds(); darkening != 0) transparent_fill_pic_rect(pic, &all, 0, darkening);
}

void compute_brush_preview(Handle pic, const Rect&, int16_t pass) {
    // As a 16.16 number this is about 0.137.
    constexpr Fixed kDarkening = 8960;
    compute_brush_preview_colors(pic, pass, 0xFFFFFF, kDarkening);
}

bool brush_preview_hit() {
    show_brush = !show_brush;
    draw_brush_preview(true);
    return true;
}

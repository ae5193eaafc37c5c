/*
 * Looks after wet paint that lies on a plane beside a picture's colours, where a pixel of 0 is
 * dry. The constructor adopts a plane that is there or makes an empty one, and Dry mixes the paint
 * into the colours row by row and clears the plane. DryWithinStep wraps that with saving for undo
 * and redrawing, which Dry itself leaves to its caller.
 */
#include "Source/Document/DigitalWet.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/WetSpreading.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"

WetRows wet_paint_in(picture* p, const Rect& r, bool frozen_too) {
    return find_wet_paint(view_picture(p), {r.top, r.left, r.bottom, r.right}, frozen_too);
}

DigitalWet::DigitalWet(picture* p, int16_t command) : undo_command(command), wet_rect{} {
    if (p->digital_wet_plane.valid())
        SetWetRect(p);
    else
        picture_database::new_database(p->digital_wet_plane, p, p->width, p->height, 0, kPixelData, false, 0, 0);
}

// Frozen paint counts as wet here, as Dry takes it too. The rectangle stays empty when nothing is
// found.
void DigitalWet::SetWetRect(picture* p) {
    const CRect found = wet_paint_in(p, p->whole(), true).Bounds();
    all_dry = found.Null();
    wet_rect = {};
    if (!all_dry) CRect(found.top, found.left, found.bottom - 1, found.right - 1).TGet(wet_rect);
}

// Goes over whole tiles, also past the picture's edge. Mixed evenly with 0, a channel of 200 would
// drop to 100; with 255 it comes to 227. Dry pixels are no longer 0 afterwards, which is what Dry
// looks for.
void DigitalWet::ActivateTransparency(picture_database& plane) {
    std::vector<uint32_t> row(static_cast<size_t>(plane->GetXTiles()) * kTileSide);
    for (int v = 0; v < plane->GetYTiles() * kTileSide; ++v) {
        plane->pb_get(v, 0, static_cast<int>(row.size()), row.data());
        std::ranges::replace(row, 0u, 0x00FFFFFFu);
        plane->pb_put(v, 0, static_cast<int>(row.size()), row.data());
    }
}

void DigitalWet::Translate(int dx, int dy) {
    OffsetRect(&wet_rect, static_cast<int16_t>(dx), static_cast<int16_t>(dy));
}

void DigitalWet::ApplyWetPaint(const picture& p, uint32_t* color, const uint32_t* wet, int32_t count, Fixed fringe) {
    // Fixed has 16 bits of fraction: 32768 becomes 0.5.
    const float darker = static_cast<float>(fringe) / 65536;
    if (p.is_document)
        Renderer::applyWetPaint(color, wet, count, darker);
    else
        Renderer::applyWetPaintLayer(color, wet, count, darker, adds_pigment(p));
}

void DigitalWet::DryWithinStep(canvas* doc, picture* p) {
    if (!p->digital_wet || p->digital_wet->all_dry) return;
    // Must come before Dry, or the step would save colours that already hold the paint.
    wet_paint_in(p, p->whole(), true).ForBands([&](const Rect& band) { save_pixels_for_undo(doc, p, &band, false); });
    Dry(p, document_hooks.settings().wet_fringe);
    doc->Invalidate();
}

bool DigitalWet::Dry(picture* p, Fixed fringe) {
    if (!p || !p->digital_wet || !p->digital_wet_plane.valid()) return false;
    std::vector<uint32_t> color(static_cast<size_t>(p->width)), wet(color.size());
    const std::vector<uint32_t> dry(color.size());
    for (int v = 0; v < p->height; ++v) {
        p->digital_wet_plane->pb_get(v, 0, p->width, wet.data());
        // Rows without paint are left unwritten on both planes.
        if (std::ranges::all_of(wet, [](uint32_t pixel) { return pixel == 0; })) continue;
        p->color_plane->pb_get(v, 0, p->width, color.data());
        ApplyWetPaint(*p, color.data(), wet.data(), p->width, fringe);
        p->color_plane->pb_put(v, 0, p->width, color.data());
        // Without this the same paint would be laid on again at the next drying.
        p->digital_wet_plane->pb_put(v, 0, p->width, dry.data());
    }
    // The plane and this object stay for further strokes. True is returned even if no row held
    // paint.
    p->digital_wet->all_dry = true;
    p->digital_wet->pending = false;
    p->digital_wet->wet_rect = {};
    return true;
}

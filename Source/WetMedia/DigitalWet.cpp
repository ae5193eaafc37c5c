/*
 * Spreads wet paint after painting and brings undo, screen and the wet area up to date.
 * ApplyEffects does the work: it finds the rows with wet paint, widens them by how far paint can
 * flow, saves those pixels, then diffuses. PostDiffuse runs it over a whole picture as a step of
 * its own, while batch mode keeps to the painted area and begins no step.
 */
#include "Source/Document/DigitalWet.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/WetSpreading.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Recording.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeDriver.h"

void DigitalWet::ApplyEffects(picture* p, canvas* doc, const Rect& painted, bool diffuse, bool batch,
                              bool preserve_transparency) {
    if (!p || !doc || !p->digital_wet_plane.valid()) return;
    Rect area = batch ? painted : p->whole();
    const int passes = std::clamp<int>(bdef.post_diffuse, 0, 1000);
    // Without a stroke, paint that has spread before spreads again.
    const bool spreads = diffuse && passes > 0;
    const WetRows fresh = wet_paint_in(p, spreads ? area : Rect{}, !batch);
    // Each pass can carry paint kReach rows further, so three passes widen the rows by three times
    // that. The same rows are saved, frozen and redrawn below.
    const WetRows reached = fresh.Grown(FlowWindow::kReach * passes);
    if (spreads) {
        const WaitCursor wait;
        if (!batch)
            p->is_document ? init_undo(doc, false, undo_command, nullptr)
                           : init_floating_undo(doc, static_cast<layer*>(p), false, undo_command, nullptr);
        // Must come before wet_diffuse, which changes these pixels.
        reached.ForBands([&](const Rect& band) { save_pixels_for_undo(doc, p, &band, false); });
        const PictureView view = view_picture(p);
        if (!batch) freeze_wet_paint(view, fresh, false);
        wet_diffuse({view, view_picture(doc), preserve_transparency}, fresh, passes);
        freeze_wet_paint(view, reached, true);
        if (!batch) done_with_undo();
        pending = false;
    }
    if (batch) {
        const auto save = [&](const Rect& band) { save_pixels_for_undo(doc, p, &band, false); };
        const WetRows evened = even_inner_rims(view_picture(p), {area.top, area.left, area.bottom, area.right}, save);
        evened.ForBands([](Rect band) { output_point_update(&band, 0, true); });
        reached.ForBands([&](Rect band) {
            output_point_update(&band, 0, true);
            UnionRect(&area, &band, &area);
        });
        // A wet_rect without width counts as empty and is replaced, so that its old position adds
        // nothing to the union.
        if (wet_rect.left == wet_rect.right)
            wet_rect = area;
        else
            UnionRect(&wet_rect, &area, &wet_rect);
    } else {
        recompute_mask_bounds(dynamic_cast<layer*>(p), false);
        doc->Invalidate();
    }
    if (all_dry || !batch) SetWetRect(p); // a brush that lifts may have found none
}

void DigitalWet::PostDiffuse(picture* p, canvas* doc, bool preserve_transparency) {
    // Without batch the bounds given here go unused: the whole picture is taken.
    ApplyEffects(p, doc, doc->bounds, true, false, preserve_transparency);
}

void DigitalWet::DryAll(picture* p, Fixed fringe) {
    if (Dry(p, fringe)) rec_dry();
}

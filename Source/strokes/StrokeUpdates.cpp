/*
 * Collects the rectangles that dabs paint and redraws them together, so that fast dabs don't each
 * cost a redraw. start_stroke_updates empties the extents, output_point_update adds each dab to
 * both the stroke's extent and the waiting one, and show_pending draws the waiting one and empties
 * it. finish_batch_draw shows what still waits and then applies pending wet effects to the whole
 * stroke. The extents are globals shared by these calls, so one stroke at a time can use them.
 */
#include "Source/strokes/StrokeUpdates.h"

#include "Platform/Basics/Time.h"
#include "RIPLib/Source/BrushEngine/StrokeState.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/strokes/StrokeDriver.h"

Extent stroke_extents;
Extent global_extents;
bool draw_in_output_point = true;
uint32_t draw_extents_timestamp = 0;

namespace {

Extent draw_extents; // painted and not shown yet

layer* painted_layer() { return dynamic_cast<layer*>(main_drawing_picture); }

// Wet layers make their visible pixels from the paint that flows in them.
void render_wet_paint(layer* item, bool at_end) {
    if (item->kind == CruiserKind::LiquidInk) {
        static_cast<liquid_ink_layer*>(item)->m2d_draw_R(&draw_extents.rect);
    } else if (item->kind == CruiserKind::WaterColor) {
        auto* water = static_cast<water_color_layer*>(item);
        if (!water->dry()) {
            // At the end of a batch the flag stays as the last update left it; if it is set,
            // nothing flows here and the ticks stay too.
            if (!at_end) water->delayed = bdef.delayed_diffuse;
            std::vector<Rect> flowed;
            if (!water->delayed) { // a script has its steps as tokens
                if (!global_pbs) water->suspension_loop(&flowed);
                // Paint may flow beyond the dabs, so these bands must join the extent before
                // draw_R is given it.
                for (const Rect& band : flowed)
                    draw_extents.add(band);
            } else if (!at_end) {
                water->last_output_ticks = TickCount();
            }
        }
        water->draw_R(&draw_extents.rect, true);
    }
}

// Takes pixels of the layer, clips them to it and shifts them by its offsets: with an offset of
// 100, pixels 10 to 20 widen the bounds to 110 to 120. Bounds can just grow here;
// finish_stroke_bounds fits them again.
void widen_bounds(layer* item, const Rect& changed) {
    const Rect whole = item->whole();
    Rect painted;
    if (!SectRect(&changed, &whole, &painted)) return;
    OffsetRect(&painted, item->offset_h, item->offset_v);
    UnionRect(&item->bounds, &painted, &item->bounds);
    item->being_painted = true;
}

void show_pending(bool at_end) {
    layer* item = painted_layer();
    if (item && !is_channel(main_drawing_mask)) {
        render_wet_paint(item, at_end);
        // After the wet paint, which may have widened the extent.
        widen_bounds(item, draw_extents.rect);
    }
    if (item) item->SetCacheDirty(true);
    Rect shown = draw_extents.rect;
    OffsetRect(&shown, GetOrgX(), GetOrgY());
    // Averaged pixels and smoothed edges reach a little further.
    const Fixed zoom = main_drawing_buffer->zoom;
    // At half size this is 65536 / 32768 + 1 = 3 pixels on each side; at full size or larger it is
    // 1.
    const int beyond = zoom > 0 && zoom < kFixedOne ? kFixedOne / zoom + 1 : 1;
    Rect drawn = shown;
    InsetRect(&drawn, -beyond, -beyond);
    running.edge.WhileClosed([&] { draw_picture(main_drawing_buffer, &drawn, nullptr); });
    global_extents.add(shown);
    // The old rectangle stays in place until the next add overwrites it.
    draw_extents.virgin = true;
    draw_extents_timestamp = TickCount();
}

// One tick may be about to end, so two must have begun: about a thirtieth of a second.
bool update_is_due() { return TickCount() - draw_extents_timestamp > 1; }

} // namespace

void start_stroke_updates() {
    draw_extents.virgin = global_extents.virgin = stroke_extents.virgin = true;
    draw_extents_timestamp = TickCount();
}

void output_point_update(Rect* dab, int16_t, bool force) {
    if (!main_drawing_picture) return;
    if ((bdef.wet || bdef.is_water_color_brush()) && main_drawing_picture->kind == CruiserKind::WaterColor) {
        auto* water = static_cast<water_color_layer*>(main_drawing_picture);
        water->add_wet_rect(*dab);
        const bool takes_up_colour = bdef.bleed != 0 || bdef.resat != 1;
        if (takes_up_colour) water->draw_R(dab, true); // which the next dab must find there at any speed
    }
    stroke_extents.add(*dab);
    draw_extents.add(*dab);
    // At once, whenever it is shown: the next dab may clone what this one has painted.
    if (layer* item = painted_layer(); item && !is_channel(main_drawing_mask)) widen_bounds(item, *dab);
    // The dab stays in draw_extents, and finish_batch_draw shows it whatever this flag says.
    if (!draw_in_output_point) return;
    if (force || update_is_due()) show_pending(false);
}

void show_waiting_paint() {
    if (main_drawing_picture && draw_in_output_point && !draw_extents.virgin) show_pending(false);
}

void finish_stroke_bounds() {
    if (layer* item = painted_layer(); item && item->being_painted) recompute_mask_bounds(item, false);
}

void finish_batch_draw() {
    if (!main_drawing_picture) return;
    auto* water = dynamic_cast<water_color_layer*>(main_drawing_picture);
    // Smoothing may change pixels anywhere in the stroke, so all of it is shown again.
    if (water && !stroke_extents.virgin && !is_channel(main_drawing_mask) &&
        water->SmoothSelectedEdge(stroke_extents.rect))
        draw_extents.add(stroke_extents.rect);
    if (!draw_extents.virgin) show_pending(true);
    DigitalWet* wet = main_drawing_picture->digital_wet;
    if (!wet || !wet->pending || stroke_extents.virgin) return;
    wet->ApplyEffects(main_drawing_picture, main_drawing_buffer, stroke_extents.rect, true, true,
                      get_prefs_preserve_transparency());
}

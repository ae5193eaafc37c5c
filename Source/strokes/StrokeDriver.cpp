/*
 * Takes a live stroke from its first point to its end. Each point is moved into the picture's
 * coordinates, may get its pen data from the stored stroke, is recorded for scripts and then goes
 * to the engine. Multi-stroke brushes differ: their points are stored and marked in the window,
 * and the painting happens when the stroke ends. A few flags carry the state from the first point
 * through the next ones to draw_end, which clears them, so the three must be called in that order.
 * The first and next point functions for the engine can also be called directly with points
 * already in place.
 */
#include "Source/strokes/StrokeDriver.h"

#include "Platform/Basics/Time.h"
#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/CloneMapping.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/BrushEngine/StrokeEntry.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/Mixer/MixerTokens.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/strokes/StrokeHints.h"
#include "Source/strokes/StrokeLibrary.h"
#include "Source/strokes/StrokeTokens.h"
#include "Source/strokes/StrokeUpdates.h"

using Tessary::Umbrane::Tools::CToolSelector;

bool stroke_playback = false;
bool stroke_record = false;
bool replaying_stroke = false;
bool stroke_aborted = false;
Fixed stroke_ox = 0, stroke_oy = 0;
Fixed stroke_px = 0, stroke_py = 0;
uint32_t stroke_color = 0;
// Passed to the engine by address, unlike the plain values beside it, so a change made there lasts
// beyond a single call.
Fixed stroke_direc = 0;
uint32_t jitter_color = 0, jitter_fore_rgb_color = 0, jitter_fore_hsv_color = 0;

// Whatever redirect_clone_source does to clone_source is undone when the saver goes out of scope,
// on early returns as well.
CloneSourceSaver::CloneSourceSaver() : saved(clone_source) {}
CloneSourceSaver::~CloneSourceSaver() { clone_source = saved; }

namespace {

// The engine has taken the first point of the running stroke; without that its state is an older stroke's.
bool stroke_has_engine = false;
bool stroke_in_script = false;    // its start is recorded, its end not yet
bool recording_stroke = false;    // the points are also kept as the stored stroke
bool recording_for_multi = false; // they are painted only when the pen is lifted, several times over
// Multi-stroke brushes leave these marks in the window until they paint.
Rect jitter_stroke_rect;

bool is_multi() { return bdef.stroke_type == StrokeType::Multi; }

// The rubber stamp clones from the document that it paints on.
void redirect_clone_source(canvas* doc) {
    if (CToolSelector::CurrentTool() == ToolNumber::RubberStamp) clone_source = doc;
}

void to_picture(BrushSavePnt* p) {
    // The point is changed in place. The origin is in whole pixels, so an origin of 10 takes
    // 655360 off a 16.16 coordinate.
    p->x -= GetOrgX() * kFixedOne;
    p->y -= GetOrgY() * kFixedOne;
}

// --- Marks of strokes that are painted later

void mark_point(const BrushSavePnt& p, bool first) {
    UmbrEditArea* area = main_drawing_buffer->GetEditArea();
    if (full_playback || !area) return;
    // Adds the origin back that to_picture took off, as the area expects places that include it.
    const Fixed place[2] = {p.x + GetOrgX() * kFixedOne, p.y + GetOrgY() * kFixedOne};
    Point mark;
    area->picture_fixed_to_window_point(place, &mark);

    const DrawingOverPicture drawing(*area);
    MoveTo(mark.h, mark.v);
    // A line to where the pen already is leaves a single dot.
    LineTo(mark.h, mark.v);
    const Rect dot{mark.v, mark.h, mark.v, mark.h};
    // The first dot replaces the bounds of the previous stroke; later ones widen them.
    if (first) {
        jitter_stroke_rect = dot;
        return;
    }
    Rect& all = jitter_stroke_rect;
    all = {std::min(all.top, dot.top), std::min(all.left, dot.left), std::max(all.bottom, dot.bottom),
           std::max(all.right, dot.right)};
}

void remove_marks(UmbrEditArea* area) {
    if (full_playback || !area) return;
    Rect marks = jitter_stroke_rect;
    // The bounds hold the dots' own coordinates, while a rectangle's right and bottom edges lie
    // outside it. One dot at 40 is kept as 40 to 40 and needs 40 to 41.
    ++marks.right;
    ++marks.bottom;
    area->InvalidateWindow(marks);
}

// --- To the engine

using EngineEntry = void (*)(BrushSavePnt*, StrokeParams&, StructuredCloneParams&, bool option);

void hand_over(EngineEntry entry, BrushSavePnt p) {
    // Built anew for each point from the globals, so a change to them between two points reaches
    // the engine with the next one. The point itself is a copy, and the caller's stays as it was.
    StrokeParams params{.ox = stroke_ox,
                        .oy = stroke_oy,
                        .px = stroke_px,
                        .py = stroke_py,
                        .color = stroke_color,
                        .direc = &stroke_direc,
                        .playback = stroke_playback,
                        .replaying = replaying_stroke,
                        .faint_erasers = plays_script_before(kFirmErasers)};
    StructuredCloneParams nozzle = CurrentNozzle();
    entry(&p, params, nozzle, stroke_modifiers & optionKey);
}

} // namespace

void brush_first_point(BrushSavePnt* p) {
    if (draw_in_output_point) start_stroke_updates(); // the copies of a multi-stroke brush show together
    // Has to be cleared here, since brush_next_point drops its points for as long as it is set.
    stroke_aborted = false;
    hand_over(BrushEngine_brush_first_point, *p);
}

void brush_next_point(BrushSavePnt* p, bool abortable) {
    if (stroke_aborted) return;
    if (abortable && test_stroke_abort()) {
        // Set before the tool is told, so any point that arrives during AbortAction is already
        // ignored.
        stroke_aborted = true;
        CToolSelector::GetCurrentTool()->AbortAction();
        return;
    }
    hand_over(BrushEngine_brush_next_point, *p);
}

bool CheckForUserCancelEx(int32_t interval) {
    // Both statics are set up on the first call, which therefore asks the queue.
    static bool cancelled = CheckEventQueueForUserCancel();
    static uint32_t checked = TickCount();
    // The unsigned difference stays right when the tick count wraps around. With an interval of 15
    // and a check at tick 100, a call at 110 gets the old answer and one at 115 asks again.
    const auto passed = static_cast<int32_t>(TickCount() - checked);
    if (passed >= 0 && passed < interval) return cancelled;
    checked = TickCount();
    return cancelled = CheckEventQueueForUserCancel();
}

// 15 ticks are a quarter of a second, which spares the event queue a look at every point.
bool test_stroke_abort() { return CheckForUserCancelEx(15); }

void sample_jitter_color(const BrushSavePnt& p) {
    // The shift keeps the whole pixels of a 16.16 number, rounding down: 2.75 becomes 2 and -0.5
    // becomes -1.
    const Point here = to_document({.v = static_cast<int16_t>(p.y >> 16), .h = static_cast<int16_t>(p.x >> 16)});
    Point there;
    map_clone_point(&here, &there);
    const Fixed radius = *glbUmbrane.cur_radius;
    canvas* doc = glbFunc.as_document(clone_source);
    // A source that is no document has no layers to put together and is read directly.
    jitter_color = doc ? glbFunc.load_averaged_pixel_composited(doc, there.h, there.v, radius)
                       : glbFunc.load_averaged_pixel(clone_source, there.h, there.v, radius);
    jitter_fore_rgb_color = jitter_color;
    const ColorModifyProc modify = *glbUmbrane.colormodifyproc;
    // Called without colours, the procedure answers questions about itself. The HSV colour is
    // renewed only if it works in HSV and is active.
    if (modify && modify(kWorksInHsv, nullptr, nullptr) && modify(kIsActive, nullptr, nullptr))
        jitter_fore_hsv_color = rgb2hsv(jitter_color);
}

// --- A live stroke

namespace {

// A brush without paint of its own would find nothing below wet paint. True when this has opened the stroke's step.
bool dry_for_brush() {
    const DigitalWet* wet = main_drawing_picture->digital_wet;
    if (!wet || wet->AllDry() || is_channel(main_drawing_mask) || is_multi() || brush_has_own_paint()) return false;
    // The step is opened before the drying, so that the drying falls within it. The result then
    // makes draw_first_point treat the step as shared.
    start_undo_stroke_start();
    DigitalWet::DryWithinStep(main_drawing_buffer, main_drawing_picture);
    return true;
}

// The pen's pressure and the like, if the painter wants it so. A script has recorded what was taken.
void take_stored_pen(BrushSavePnt& p) {
    if (nstroke < 1 || !use_stroke_data || global_pbs || stroke_record || is_multi()) return;
    // With three stored points, the first three live ones take entries 0 to 2. Those after that
    // keep the tilt, bearing, wheel and rotation of entry 2, but with a pressure of 0.
    const bool is_over = gstrokeoffset >= nstroke;
    const BrushSavePnt& stored = stroke_array[is_over ? nstroke - 1 : gstrokeoffset++];
    p = {p.x, p.y, p.time, is_over ? 0 : stored.pressure, stored.tilt, stored.bearing, stored.wheel, stored.rotation};
}

} // namespace

void draw_first_point(BrushSavePnt* p) {
    // Cleared before anything can fail, so that after an early return the next points are not sent
    // to an engine that never got a first one.
    stroke_has_engine = false;
    const CloneSourceSaver saver;
    if (!set_drawing_buffer()) return;
    const ScopedValue one_step(strokes_share_undo, strokes_share_undo || dry_for_brush());
    redirect_clone_source(main_drawing_buffer);
    to_picture(p);
    // take_stored_pen reads from this offset and moves it on, so each stroke starts again at the
    // first stored point.
    gstrokeoffset = 0;
    take_stored_pen(*p);
    rec_stroke_start();
    stroke_in_script = true;
    // Recorded after the move into the picture and the change of pen data, so a script holds the
    // values that are painted with.
    rec_point(p);
    // Nothing to sample from, so nothing is painted. The script's stroke has been started, though,
    // and draw_end closes it through stroke_in_script.
    if (bdef.clone_sample && !clone_source) return;

    if (is_multi()) {
        if (bdef.clone_sample) sample_jitter_color(*p);
        mark_point(*p, true);
        // A multi-stroke brush needs its points stored whether or not the user is recording,
        // because draw_end paints from them.
        recording_stroke = recording_for_multi = true;
    } else {
        // brush_first_point looks at this to decide whether to start the stroke's updates, so it
        // is set well before that call.
        draw_in_output_point = true;
        recording_stroke = stroke_record;
        recording_for_multi = false;
        load_wells(*p, pBSR->color, bdef.clone_sample, false);
    }
    if (prefs.flags & prefs_record::kUpdateCloneSource) init_clone_marker();
    if (recording_stroke) {
        // The store is begun before the first point is saved into it.
        start_stroke();
        stroke_steps = Tessary::Umbrane::Tools::least_step_across();
        save_stroke(p);
    }
    if (recording_for_multi) return;
    replaying_stroke = false;
    stroke_has_engine = true;
    brush_first_point(p);
}

void draw_next_point(BrushSavePnt* p) {
    // Lets a point through when the engine has the stroke or when its points are being collected
    // for later; otherwise the first point came to nothing.
    if (!main_drawing_buffer || !(stroke_has_engine || recording_for_multi)) return;
    const CloneSourceSaver saver;
    redirect_clone_source(main_drawing_buffer);
    to_picture(p);
    take_stored_pen(*p);
    rec_point(p);
    if (recording_stroke) save_stroke(p);
    if (recording_for_multi) {
        mark_point(*p, false);
        if (bdef.clone_sample) clone_screen_update(nearest_pixel(*p));
        return;
    }
    brush_next_point(p, true);
}

namespace {

// White paint, when it is not the source's, takes selection away instead of adding to it.
bool adds_selection() { return bdef.clone_sample || (pBSR->color & 0xFFFFFF) != 0xFFFFFF; }

// Makes the area just painted part of the selection. The painted bounds lose the origin first, as
// to_picture does for points. A layer gets its selection bounds directly, the document itself
// through dirty_selection, and older friskets are deleted in both cases.
void take_over_selection() {
    picture& p = *main_drawing_picture;
    const bool on_layer = main_drawing_picture != main_drawing_buffer;
    Rect painted = global_extents.rect;
    OffsetRect(&painted, -GetOrgX(), -GetOrgY());
    if (on_layer) {
        inval_picture_rect(main_drawing_buffer, &main_drawing_buffer->effect_rect);
        p.selection_bounds = p.whole();
        p.selection_pixels = true;
        // Without friskets there is no earlier selection to join, so the painted area alone
        // becomes the bounds.
        if (emptyqueue(&p.friskets)) {
            p.selection_bounds = painted;
        } else {
            delete_all_friskets(&p);
            if (adds_selection()) UnionRect(&p.selection_bounds, &painted, &p.selection_bounds);
        }
    } else {
        if (!emptyqueue(&p.friskets)) delete_all_friskets(&p);
        if (adds_selection()) dirty_selection(&painted);
    }
    const Rect whole = p.whole();
    // Dabs can reach over the picture's edge, so the bounds are cut back to it.
    SectRect(&p.selection_bounds, &whole, &p.selection_bounds);
    fri_reset(on_layer);
}

} // namespace

void draw_end(bool stays) {
    if (!main_drawing_picture) return;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const CloneSourceSaver saver;
    redirect_clone_source(main_drawing_buffer);
    // The flags are read and cleared together before any painting, so a second call finds no
    // stroke to finish.
    const bool was_recording = std::exchange(recording_stroke, false);
    const bool was_multi = std::exchange(recording_for_multi, false);
    const bool painted = std::exchange(stroke_has_engine, false) || was_multi;
    // Comes before the test for paint, so that a stroke that was started in a script is also ended
    // there when nothing was painted.
    if (std::exchange(stroke_in_script, false)) rec_stroke_end();
    if (!painted) return remove_clone_marker();

    if (was_multi) {
        // Paints the collected points. The marks go afterwards, by having their part of the window
        // redrawn.
        replay_multi(0, 0, true);
        remove_marks(area);
    } else {
        BrushEngine_brush_draw_end();
        finish_batch_draw();
    }
    remove_clone_marker(); // which the last dabs have moved
    if (stays) tell_if_stroke_surprises();
    finish_stroke_bounds();
    if (brush_copies_selection() && !global_extents.virgin) take_over_selection();
    // Reset after the selection has used the bounds, so that the next stroke starts its own.
    global_extents.virgin = true;

    // The points of a multi-stroke brush were stored for the replay, so the store is begun afresh.
    // A stroke that the user recorded is kept and centred, and recording switches off after that
    // one.
    if (was_recording && was_multi) {
        start_stroke();
    } else if (was_recording) {
        center_stroke();
        stroke_record = false;
    }
    keep_loaded_paint();
    if (undo_errors_in_operation > 0) stop_alert(kCannotUndoMessage);
    done_with_undo();
}

/*
 * Turns presses, drags and releases into brush strokes or, by the keys held, into adjusting
 * layers, picking colours, sizing the brush or placing clone points. A painting press passes
 * CanPaint, which may choose or make a layer that suits the brush; track_down then puts the tool's
 * brush in force and begins the stroke. track_move hands the spooler's samples to StrokePoints,
 * and track_up uses up the rest and ends it. Whatever track_down takes is given back through
 * FinishStroke, either by Preparation when no stroke begins or by track_up.
 */
#include "Source/DocumentView/Tools/BrushTool.h"

#include "Platform/Drawing/QuickDraw.h"
#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Colour/Dropper.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/CloneTokens.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/BrushGhost.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/CloneMarkers.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/StraightRuns.h"
#include "Source/DocumentView/Tools/StrokePlayback.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Tablet/Tablet.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/strokes/Spooler.h"
#include "Source/strokes/StrokeDriver.h"

// True from a successful track_down until track_up or AbortAction. The loops that fetch samples
// stop as soon as it drops.
bool brush_tracking = false;
// The keys as they were when a freehand stroke began; keys pressed later do not change it.
int16_t stroke_modifiers = 0;
// A plug-in layer takes a stroke only while this is set. track_up clears it, so it has to be set
// anew for each stroke.
bool plugin_floater_locked = false;

namespace Tessary::Umbrane::Tools {
namespace {

// What a click or the cursor means, by the keys that are held.
enum class Click { paint, adjustLayer, pickColour, sizeBrush, placeCloneSource, placeCloneTarget };

Click Meaning(const DocEvent& e) {
    // The whole set of tool keys is compared, so one more key changes the meaning. Option alone
    // picks a colour with a brush that does not clone; option-shift with the same brush falls
    // through to paint, where SnapsToPath takes it up.
    const uint32_t keys = e.modifiers & kToolModifiers;
    if (keys == (cmdKey | optionKey)) return Click::sizeBrush;
    const bool adjusts = keys == cmdKey || keys == (cmdKey | shiftKey) || keys == (cmdKey | shiftKey | optionKey);
    if (adjusts && !e.area->vuvudAzo) return Click::adjustLayer;
    if (keys == optionKey) {
        const bool stamps = CToolSelector::CurrentTool() == ToolNumber::RubberStamp;
        return brush_clones() || stamps ? Click::placeCloneSource : Click::pickColour;
    }
    if (keys == (optionKey | shiftKey) && brush_clones()) return Click::placeCloneTarget;
    return Click::paint;
}

// Erasers, blenders and their like change only what is there.
bool LaysPaint(const BrushDefinition& brush) { return !brush.is_eraser() && brush_has_own_paint(brush); }

// Command-shift-option adjusts layers as command-option does.
DocEvent WithoutExtraShift(const DocEvent& e) {
    DocEvent copy = e;
    if ((e.modifiers & kToolModifiers) == (cmdKey | shiftKey | optionKey)) copy.modifiers &= ~uint32_t{shiftKey};
    return copy;
}

// Whether this stroke follows a path: by its option, or for as long as the keys are held.
bool SnapsToPath(const UmbrEditArea& area, uint32_t modifiers) {
    if (area.vuvudAzo) return false;
    if (get_toggle_to_path()) return true;
    const bool snaps = (modifiers & kToolModifiers) == (optionKey | shiftKey) && !brush_clones();
    // This runs for each sample and each cursor move, so the last state told is kept and the
    // dispatcher hears only of changes.
    static bool shown = false;
    if (std::exchange(shown, snaps) != snaps) update_bool_dispatcher(UpdateCategory::AlignToPath, snaps, true);
    return snaps;
}

// Automatic painting wants a source first: the document itself, or a picture that the user chooses.
void GiveCloneSource(canvas* doc) {
    constexpr int16_t kPhotographWanted = 35, kChoose = 1, kPaintWithout = 3;
    if (doc->frame_stack || doc->isTutorial()) {
        doc->EmbedCloneSourceFromSelf();
    } else {
        const int16_t answer = caution_alrt(kPhotographWanted);
        if (answer == kPaintWithout) PaletteModeTabHandler::instance().setPaletteMode(PaletteModeTabHandler::kPainting);
        // Only a choice of picture goes on from here. Answer 3 has already switched the palettes
        // to painting; other answers change nothing.
        if (answer != kChoose) return;
        CMDSourceImageSelectImage({0, 0, true});
    }
    if (doc->current_layer && doc->current_layer->selected) deselect_floater(doc, true);
}

// --- Whether the brush can paint here. Each tells the user why not.

bool Refuse(int16_t message) {
    stop_alert(message);
    return false;
}
bool RefuseWithAlert(int16_t id) {
    stop_alrt(id);
    return false;
}

// Masks other than that of the picture itself.
bool IsMask(const mask_entry* mask) {
    // This relies on the order of MaskKind: the kinds from Transparency to LayerMask have to stay
    // next to each other. Without a mask it is false.
    return mask && mask->kind >= MaskKind::Transparency && mask->kind <= MaskKind::LayerMask;
}

// A channel of the document takes paint, whichever layer is chosen.
bool IsOfDocument(const mask_entry* mask) { return mask && mask->kind == MaskKind::DocumentChannel; }

bool BrushIsBuilt() {
    constexpr int16_t kBuildNow = 3;
    if (prepare_brush() != BuildResult::Built) return false;
    if (!pdef_modified()) return true;
    // Even a build that succeeds ends in false: the press was spent on the question, and the user
    // presses again to paint.
    if (caution_alrt(kBuildNow) == 1) build_btn_proc();
    return false;
}

// Whoever comes back from the canvas or an image goes on with the layer that lies next above it: new paint meets the
// old, and is never hidden below the image.
bool GoOnWithLayerOf(canvas* doc, int16_t kind) {
    const cruiser* below = doc->current_layer;
    // A layer inside a group does not stand in the document's own list, so its outermost group
    // marks the place instead.
    if (const cruiser* group = below ? outermost_enclosing_group(doc->current_layer) : nullptr) below = group;
    bool above = !below;
    for (cruiser* item : listed<cruiser>(doc->children)) {
        if (!above || item->kind != kind || is_locked(item) || item->is_hidden()) {
            // Nothing is taken until the current item has been passed. With A, B and C in the
            // list, B current and A and C both of the wanted kind, A is skipped, B sets `above`,
            // and C is chosen. With no current layer the search starts at the first item.
            above |= item == below;
            continue;
        }
        select_floater(doc, item, {.show_tool_state = true, .record = true});
        return true;
    }
    return false;
}

// Wet brushes and liquid ink have layers of their own, which are made when they are missing.
bool LayerSuitsBrush(canvas* doc, bool inBrushCreator, const BrushDefinition& brush, const mask_entry* mask) {
    constexpr int16_t kWetOnMask = 218, kOnWatercolour = 130, kDepthOnWatercolour = 641;
    constexpr int16_t kInkOnMask = 625, kOnLiquidInk = 627;
    // The layer is looked up at each call, because the steps below can change the current one. A
    // chosen document channel counts as a plain layer, so a watercolour or ink layer that happens
    // to be current does not get in the way.
    const auto kind = [=] {
        return doc->current_layer && !IsOfDocument(mask) ? doc->current_layer->kind : int16_t{CruiserKind::Layer};
    };
    if (brush.is_wet_brush()) {
        if (IsMask(mask)) return Refuse(kWetOnMask);
        // The order matters: first the current layer is kept if it suits, then one above it is
        // taken, and only then is a new one made.
        if (kind() != CruiserKind::WaterColor && !GoOnWithLayerOf(doc, CruiserKind::WaterColor))
            do_new_water_color_layer(true, false);
    } else if (kind() == CruiserKind::WaterColor) {
        // In the brush creator the layer is changed to suit the brush, where a document would
        // refuse the stroke.
        if (inBrushCreator) {
            activate_proper_layer(doc);
        } else if (!brush.is_eraser()) {
            if (brush.z_drawing_mask & DepthDrawingMask::DrawDepth) return Refuse(kDepthOnWatercolour);
            if (mask && mask->kind != MaskKind::Transparency && mask->kind != MaskKind::LayerMask)
                return Refuse(kOnWatercolour);
        }
    }
    // Erasers leave before the ink tests, since they may work on a liquid ink layer:
    // take_ink_eraser_dab gives them a dab for it.
    if (brush.is_eraser()) return true;
    if (brush.is_liquid_ink_brush()) {
        if (IsMask(mask)) return Refuse(kInkOnMask);
        if (kind() != CruiserKind::LiquidInk && !GoOnWithLayerOf(doc, CruiserKind::LiquidInk))
            do_new_liquid_ink_layer(true, false);
    } else if (kind() == CruiserKind::LiquidInk && !(mask && mask->kind == MaskKind::LayerMask)) {
        // The layer mask of an ink layer does not come here, so ordinary brushes can paint on it.
        if (!inBrushCreator) return Refuse(kOnLiquidInk);
        activate_proper_layer(doc);
    }
    return true;
}

bool CanPaint(const DocEvent& e) {
    constexpr int16_t kNoCloneSource = 30, kClickSourceFirst = 329;
    if (!BrushIsBuilt()) return false;
    AutoPainting::follow_source_layer();
    if (brush_clones() && !clone_source) return RefuseWithAlert(kNoCloneSource);
    // Without a source the rubber stamp would copy each place onto itself, and what lies below a layer into that.
    if (stamp_in_hand() && points_lie_in_place()) return show_hint(kClickSourceFirst), false;
    set_preferred_snap_path();
    // This comes last because it can choose or make a layer, which would be for nothing if the
    // brush or its clone source were not ready.
    return brush_can_paint_on(e.canvas, e.area->vuvudAzo);
}

void ShowOutline(UmbrEditArea& area, const BrushSavePnt& pen, WinPoint local) {
    CBrushGhost* ghost = area.getBrushGhost();
    if (!ghost) return;
    // A pen that tells its angles says 1 where it is upright.
    const auto share = [](Fixed value) { return value > 1 ? static_cast<float>(value) / 65536 : 0; };
    // The angles are 16.16 fixed-point shares: 65536 becomes 1.0, 32768 becomes 0.5, and 1 or less
    // becomes 0. The wheel counts only for brushes with airbrush controls.
    ghost->setBrushMetrics(share(pen.tilt), share(pen.bearing), share(pen.rotation),
                           bdef.uses_airbrush_controls() ? share(pen.wheel) : 0);
    ghost->draw(local, false);
}

} // namespace

// --- Clicks

void CBrushTool::OnMouseDown(const DocEvent& e) {
    constexpr int16_t kFromClickToClick = 338;
    // While a source is wanted the press is used up by the question, whatever keys are held.
    if (palette_mode_wants_source()) return GiveCloneSource(e.canvas);
    switch (Meaning(e)) {
    case Click::adjustLayer:
        AdjustLayer(WithoutExtraShift(e), true);
        break;
    case Click::pickColour:
        dropper_down(e, use_multi_color_loading());
        active = true;
        break;
    case Click::sizeBrush:
        brush_size_change(e);
        break;
    case Click::placeCloneSource:
        clone_source_down(e);
        active = true;
        break;
    case Click::placeCloneTarget:
        clone_target_down(e);
        active = true;
        break;
    case Click::paint:
        // Who rubs at the letters means the text.
        if (LaysPaint(*BrushSubstitution::instance().getCurrentBrush()) || !is_on_chosen_text(e))
            leave_text_to_paint(e.canvas);
        // The origin is looked at before and after. If there was none, track_down began no stroke
        // and there is one now, this press has set the start of a straight line, and a user who
        // drags is told to click instead.
        if (const bool first = !has_line_origin(); CanPaint(e) && track_down(e))
            active = true;
        else if (first && has_line_origin())
            hint_if_dragged(e, kFromClickToClick);
        break;
    }
}

void CBrushTool::OnMouseMove(const DocEvent& e) {
    // A clone point being dragged takes the event first, so the same move never also paints.
    if (!clone_point_move(e) && brush_tracking) track_move(e);
}

void CBrushTool::OnMouseUp(const DocEvent& e) {
    if (!clone_point_up() && brush_tracking) track_up(e);
    active = false;
}

// --- A stroke

namespace {

// What a stroke would go to, or null. Shapes get a new layer above them; text and references can only be painted on
// once they are layers, which the user is asked for.
picture* PaintableTarget(const CTool& tool) {
    canvas* doc = canvas::main_buffer;
    // With a channel selected the paint goes there, so the kind of the current layer does not
    // matter.
    cruiser* current = is_channel(doc->get_selected_mask()) ? nullptr : doc->current_layer;
    if (!current) return get_drawing_buffer();
    const bool is_shape = current->kind == CruiserKind::Shape;
    if ((is_shape && tool.IsSubstitutedBrushTool()) || current->kind == CruiserKind::Text ||
        is_reference_layer(current)) {
        // A question ends the press; without one the stroke goes on.
        const bool asks = !prefs.commit_without_asking;
        // With asking on, even a layer that was just committed ends the press, and the next one
        // paints on it. With asking off, only a commit that fails does so.
        if (!commit_to_floater_dialog(current) || asks) return nullptr;
    } else if (is_shape) {
        do_new_floater(false, false, kClearPixel);
    }
    // The buffer is fetched only now, because a commit or a new layer changes where paint goes.
    return get_drawing_buffer();
}

} // namespace

// Undoes what track_down has prepared, unless a stroke begins.
class CBrushTool::Preparation {
public:
    // This is created before the brush is swapped, so that each early return after it runs the
    // destructor. Once Begin has been called, the unlocking and FinishStroke are left to track_up.
    explicit Preparation(CBrushTool& tool) : tool(tool) { SetMouseCoalescingEnabled(false, nullptr); }
    ~Preparation() {
        if (began) return;
        if (locked) pf_unlock(locked);
        tool.FinishStroke();
    }
    Preparation(const Preparation&) = delete;
    Preparation& operator=(const Preparation&) = delete;

    bool Begin() { return began = true; }
    cruiser* locked = nullptr;

private:
    CBrushTool& tool;
    bool began = false;
};

void CBrushTool::FinishStroke() {
    // This is called even if the spooler's mouseDown was never reached, as when there is no
    // drawing buffer, because the swapped brush has to go back in that case too.
    CSpooler::getInstance().mouseUp(); // the user's own brush comes back
    return_ink_eraser_dab();
    SetMouseCoalescingEnabled(true, nullptr);
}

bool CBrushTool::track_down(const DocEvent& e) {
    constexpr int16_t kPluginBrushOnMask = 588;
    if (e.canvas->kind == CruiserKind::Group) return false;
    const PortGuard port(GetWindowPort(e.window));
    picture* target = PaintableTarget(*this);
    if (!target) return false;

    Preparation preparation(*this);
    // It has to come before the swap: SetDab does not build a tool's brush, and the swap that
    // follows does.
    take_ink_eraser_dab();
    BrushSubstitution::instance().switchToSubstitution();
    if (!set_drawing_buffer()) return false;
    // Playback and straight lines both return further down, before the spooler is asked for a
    // first sample, so it is not started for them.
    if (!stroke_playback && !segmented_strokes) CSpooler::getInstance().mouseDown(e.localPoint, e.when);
    set_pen_type();

    if (target->kind == CruiserKind::Plugin) {
        // Without the lock flag the user is only offered to commit the layer, and the press ends
        // there.
        if (!plugin_floater_locked) {
            commit_to_floater_dialog(target);
            return false;
        }
        pf_lock(target);
        // Noted so that a refusal further down unlocks the layer again.
        preparation.locked = target;
    }
    const mask_entry* mask = e.canvas->get_selected_mask();
    if (plugin_brush_pcp && target->kind == CruiserKind::Layer && mask && mask->kind != 0)
        return Refuse(kPluginBrushOnMask);
    if (!test_brush_buffers_allocated()) return Refuse(kNoMemoryMessage);

    if (stroke_playback) {
        Fixed where[2];
        e.docPoint.convert2fixed(where);
        play_stroke_at(where, (e.modifiers & kToolModifiers) != (optionKey | shiftKey));
        // The whole stroke has been played by this one click. False means that no drag follows,
        // and Preparation cleans up.
        return false;
    }
    if (segmented_strokes) {
        if (!track_down_segmented(e)) return false;
        active = brush_tracking = true;
        return preparation.Begin();
    }

    set_painting_cursor();
    BrushSavePnt first;
    if (!CSpooler::getInstance().dragEvent(&first)) {
        // The spooler may have no sample yet. The stroke then starts at the press itself, its
        // whole screen pixels scaled to the fixed-point units of the samples.
        first = {.x = e.globalPoint.h * kFixedOne, .y = e.globalPoint.v * kFixedOne, .time = -1};
    }
    active = brush_tracking = true;
    stroke_modifiers = static_cast<int16_t>(e.modifiers);
    // Shift counts here only without command and option, since option-shift is what SnapsToPath
    // looks for.
    StrokePoints::Instance().Begin(*e.area, first, (e.modifiers & (cmdKey | shiftKey | optionKey)) == shiftKey,
                                   SnapsToPath(*e.area, e.modifiers));
    return preparation.Begin();
}

void CBrushTool::track_move(const DocEvent& e) {
    if (segmented_strokes) return track_move_segmented(e);
    StrokePoints& points = StrokePoints::Instance();
    // Points are only left out while samples wait: a brush that keeps up with the pen leaves nothing to come later.
    const auto nextSample = [](BrushSavePnt* p) {
        if (tablet && !tablet->HasSample()) DrawPointProcessor::Instance().DrawRun();
        return CSpooler::getInstance().dragEvent(p);
    };
    // Every sample since the last time, however long a redraw took. The spooler shows the paint and waits.
    for (BrushSavePnt p; brush_tracking && nextSample(&p);) {
        if (prefs.enhanced_brush_ghost && prefs.brush_ghost) ShowOutline(*e.area, p, points.InWindow(p));
        // The keys are read afresh for each sample instead of from the event, so pressing or
        // releasing option-shift takes effect in the middle of a stroke.
        points.Add(p, SnapsToPath(*e.area, GetCurrentKeyModifiers()));
    }
}

void CBrushTool::track_up(const DocEvent& e) {
    active = false;
    if (segmented_strokes) {
        track_up_segmented(e);
    } else {
        // The pen may be up while samples still wait. They are all added before End, and
        // brush_tracking stays set until then because track_move would take none without it.
        while (brush_tracking && CSpooler::getInstance().notDoneStroke())
            track_move(e);
        StrokePoints::Instance().End(SnapsToPath(*e.area, e.modifiers));
    }
    brush_tracking = false;
    FinishStroke();
    picture* target = get_drawing_buffer();
    // Gives back the lock that track_down took on a plug-in layer.
    if (target && target->kind == CruiserKind::Plugin) pf_unlock(target);
    plugin_floater_locked = false;
    tell_if_hidden(target);
}

void CBrushTool::AbortAction() {
    // Clearing the flag first keeps track_up from fetching the samples that still wait. Together
    // with Clear this drops the paint not yet drawn, while the stroke itself is still closed in
    // the usual way.
    const bool wasTracking = std::exchange(brush_tracking, false);
    active = false;
    if (!wasTracking || !main_drawing_buffer) return;
    DrawPointProcessor::Instance().Clear();
    if (const DocEvent e(nullptr); e.IsValid()) track_up(e);
}

// A tool can go away before its stroke has ended. The call does nothing if no dab was taken.
CBrushTool::~CBrushTool() { return_ink_eraser_dab(); }

// --- The cursor

void CBrushTool::OnTrackCursor(const DocEvent& e) {
    const Click meaning = Meaning(e);
    CBrushGhost* ghost = e.area->getBrushGhost();
    // Called for its side effect: the align-to-path state is shown as soon as the keys are held,
    // before a stroke begins.
    if (meaning == Click::paint) SnapsToPath(*e.area, e.modifiers);
    show_clone_points(meaning == Click::placeCloneSource, meaning == Click::placeCloneTarget);
    if (ghost && meaning != Click::paint) ghost->erase();
    switch (meaning) {
    case Click::adjustLayer:
        TrackFloaterAdjuster(WithoutExtraShift(e), true);
        return;
    case Click::pickColour:
        // With multi-colour loading the outline shows which area is picked up. If it cannot be
        // drawn, the dropper stands in for it.
        CCursor::set_cursor(use_multi_color_loading() && ghost && ghost->draw(e.localPoint, false) ? kBrushOutlineCursor
                                                                                                   : kDropperCursor);
        return;
    case Click::sizeBrush:
        CCursor::set_cursor(kPlainCursor);
        return;
    case Click::placeCloneSource:
        // A negative result means that no point is near; the arrow shows that there is one to take
        // hold of.
        CCursor::set_cursor(cursor_near_clone_source(e) < 0 ? kPlainCursor : kArrowCursor);
        return;
    case Click::placeCloneTarget:
        CCursor::set_cursor(cursor_near_clone_dest(e) < 0 ? kPlainCursor : kArrowCursor);
        return;
    case Click::paint:
        break;
    }
    if (IsLayerLocked()) {
        if (ghost) ghost->erase();
        CCursor::set_cursor(kLockedCursor);
        return;
    }
    if (!prefs.brush_ghost || !ghost) return set_painting_cursor();
    // A hovering pen can tell its angles too, so the outline takes them on before the first touch.
    if (BrushSavePnt hover; prefs.enhanced_brush_ghost && CSpooler::getInstance().moveEvent(&hover))
        ShowOutline(*e.area, hover, e.localPoint);
    if (ghost->draw(e.localPoint, false))
        CCursor::set_cursor(kBrushOutlineCursor);
    else
        set_painting_cursor();
}

void CBrushTool::EraseGhost(UmbrEditArea* area, bool alsoInvalidate) {
    // Only the current area's outline is touched; for others, and for none, this does nothing.
    if (!area || !area->IsCurrent()) return;
    CBrushGhost* ghost = area->getBrushGhost();
    if (!ghost) return;
    // The other kind has a window of its own, which redraws and presses leave alone.
    if (!prefs.enhanced_brush_ghost)
        ghost->erase();
    else if (alsoInvalidate)
        ghost->invalidate();
}

void CBrushTool::BeginTool(int16_t) {
    leave_cloner_category();
    // EndTool has hidden the cloned colours for the other tools, so they are switched on again
    // here.
    if (bdef.clone_sample) set_clone_sample(true);
}

void CBrushTool::EndTool(int16_t) {
    show_clone_points(false, false);
    // A line begun with this tool must not go on from its old point when the tool is taken up
    // again.
    forget_line_origin();
    EraseGhost(UmbrEditArea::GetCurrent(), true);
    if (bdef.clone_sample) show_colors_cloned(false); // other tools use them
}

void CBrushTool::ResetAction() { forget_line_origin(); }
// The closing line is a stroke like the others: the layer may have been locked or changed since the last one.
bool CBrushTool::OnEnterKey() {
    const DocEvent e(nullptr);
    // False leaves the key to others when no line is open. After this the key counts as used, even
    // if the stroke is refused.
    if (!segmented_strokes || !has_line_origin() || !e.IsValid()) return false;
    if (stroke_playback || !CanPaint(e) || !track_down(e)) return true;
    // The origin is given up only once the stroke has begun, so a refusal leaves the line open for
    // another try.
    forget_line_origin();
    track_up(e);
    return true;
}

} // namespace Tessary::Umbrane::Tools

void activate_proper_layer(canvas* doc) {
    // This asks for a new layer without looking for one to go on with, unlike GoOnWithLayerOf.
    if (bdef.is_liquid_ink_brush())
        do_new_liquid_ink_layer(true, false);
    else if (bdef.is_wet_brush())
        do_new_water_color_layer(true, false);
    else
        activate_canvas(doc);
}

bool brush_can_paint_on(canvas* doc, bool in_brush_creator) {
    using namespace Tessary::Umbrane::Tools;
    constexpr int16_t kNoNozzle = 136, kGroup = 219, kDigitalWetOnMask = 643, kHiddenMask = 301, kLocked = 606;
    const mask_entry* mask = doc->get_selected_mask();
    // The tool's brush is not swapped in yet when a press is checked, so bdef could still be the
    // user's.
    const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
    if (!LayerSuitsBrush(doc, in_brush_creator, brush, mask)) return false;
    if (brush.is_digital_wet_brush() && IsMask(mask)) return Refuse(kDigitalWetOnMask);
    if (mask && !mask_is_visible(mask) && mask->kind != MaskKind::Transparency && mask->kind != MaskKind::LayerMask)
        return Refuse(kHiddenMask);
    if (brush.stroke_type == StrokeType::ImageHose && !structured_clone_source) {
        // Choosing a nozzle uses up the press, so the answer is false in either case.
        if (caution_alrt(kNoNozzle) == 1) structured_clone_open();
        return false;
    }
    // The layer is read after LayerSuitsBrush, which may have moved a wet or ink brush from a
    // group to a layer of its own. The refusal is for brushes that are still on the group.
    if (doc->current_layer && doc->current_layer->kind == CruiserKind::Group && !IsOfDocument(mask))
        return RefuseWithAlert(kGroup);
    return !IsLayerLocked() || Refuse(kLocked);
}

/*
 * Does the small jobs that fill the time between events and settles how soon the next round comes.
 * DoIdleWork is given the loop's state and lowers its sleep_ticks to the shortest wish among the
 * pointer, the watercolour and the background work. The pointer's part follows the window below
 * it, animates marquee and crop, and answers with the ticks it can wait. Watercolour flows in
 * timed steps, while slower work waits for a pause of the user and does one piece per call.
 * Statics and the global idleParams carry times and the last window from one round to the next.
 */
#include "Source/Shell/IdleWork.h"

#include "Platform/Basics/Time.h"
#include "RIPLib/Source/PicDB/RoomForBlocks.h"
#include "RIPLib/Source/PicDB/SpareBuffers.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/ChangedFlag.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/FileIO/SavedFile.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"

bool marquee_animate = false;
Point cursor_point;

namespace {

void EraseBrushGhost() {
    Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->EraseGhost(UmbrEditArea::GetCurrent(), true);
}

// --- Watercolour flows while nobody paints

water_color_layer* FlowingLayer() {
    // Ticks are sixtieths of a second, so a delayed layer rests for half a second after its last
    // output.
    constexpr uint32_t kRestAfterStroke = 30;
    // Nothing flows by itself while a script plays.
    water_color_layer* layer = global_pbs ? nullptr : layer_free_to_flow();
    if (layer && water_rests(*canvas::main_buffer)) return nullptr;
    const bool rests = layer && layer->delayed && TickCount() - layer->last_output_ticks < kRestAfterStroke;
    return rests ? nullptr : layer;
}

// Step by step, at the same pace on every machine that can; with the redraw it takes half of the time at most. True
// while there is more to come.
bool LetWatercolourFlow() {
    // The rest is three times as long as the step took, but at least a sixtieth of a second. A
    // step of 10 ms is followed by 30 ms of rest, one of 2 ms by about 17 ms.
    constexpr double kPace = 1 / 60.0, kRestForWork = 3;
    static double next_step = 0;
    if (dry_for_a_moment()) return true;
    water_color_layer* layer = FlowingLayer();
    const double began = SecondsSinceStart();
    // Too early for the next step still answers true, as the layer has more to come. Without a
    // layer the answer is false and the flow ends.
    if (!layer || began < next_step) return layer;
    // The water has to be kept before the step changes it.
    if (!keep_water_for_redo(layer)) return false;
    layer->FlowAndShow();
    const double now = SecondsSinceStart();
    next_step = now + std::max(kPace, kRestForWork * (now - began));
    return true;
}

// --- Memory

void TellThatMemoryRunsOut() {
    constexpr int16_t kSaveNow = 845;
    // The flag is cleared before the alert opens, so one shortage is told once.
    if (std::exchange(memory_runs_out, false)) note_alert(kSaveNow);
}

// What closed pictures have left goes back to the machine. Whoever opens the next one at once still finds it here.
void GiveMemoryBack(const IdleStateParams& idle) {
    // Ten seconds without an event.
    constexpr uint32_t kUserIsAway = 600;
    if (TickCount() - idle.last_event_ticks > kUserIsAway) give_back_spare_buffers();
}

// --- Background work: one thing at a time, so that painting never waits for it

layer* LayerWithOldBounds() {
    // The cast holds only for items with pixels, so that is asked first. Null also when the layer
    // isn't being painted.
    cruiser* current = active_item();
    auto* pixels = current && current->has_pixels() ? static_cast<layer*>(current) : nullptr;
    return pixels && pixels->being_painted ? pixels : nullptr;
}

// True when there may be more to do.
bool DoBackgroundWork() {
    resume_mem_with_mainbuf();
    if (layer* layer = LayerWithOldBounds()) {
        recompute_mask_bounds(layer, false);
        return true;
    }
    // Room comes before the writing of buffers. The round ends here whether or not room was made,
    // and another is asked for.
    if (lacks_room_for_blocks()) {
        canvas* document = canvas::main_buffer;
        const Rect page = document ? document->whole() : Rect{};
        // The whole page is redrawn, and only if room was really made.
        if (make_room_for_blocks() && document) inval_picture_rect(document, &page);
        return true;
    }
    if (prefs.flags & prefs_record::kKeepDirtyBuffers) return false;
    return RIP_write_dirty_buffer();
}

} // namespace

void DoIdleWork(const EventRecord& event, IdleStateParams* idle) {
    // The pointer is left alone while the program is in the background or were_done is set.
    if (!were_done && active_layer) {
        const uint32_t wanted = track_cursor(event);
        if (idle) idle->sleep_ticks = std::min(idle->sleep_ticks, wanted);
    }
    tell_lost_paint();
    TellThatMemoryRunsOut();
    // The flow stands first in the condition, so it goes on even for callers without an idle
    // state. Only the shorter sleep needs one.
    if (LetWatercolourFlow() && idle) idle->sleep_ticks = std::min(idle->sleep_ticks, 1u);
    if (idle) {
        constexpr uint32_t kUserPause = 150;
        // Two and a half seconds without an event, or at once when another program is in front.
        idle->idle_work_due = !active_layer || TickCount() - idle->last_event_ticks > kUserPause;
        // Work that isn't finished asks for the next round without sleep, but only in front; in
        // the background the program keeps its longer sleep.
        if (idle->idle_work_due && DoBackgroundWork() && active_layer) idle->sleep_ticks = 0;
        GiveMemoryBack(*idle);
    }
    idle_obj_with_focus();
    // Runs after the others have had their say: a sleep of 0 means that background work is still
    // going on, and the text waits for it.
    if (!were_done && idle && idle->sleep_ticks && canvas::main_buffer) text_loop(canvas::main_buffer);
}

// --- The pointer

namespace {

// These are ticks to sleep, and the smaller wish wins. This one is the answer of a part that has
// nothing to do.
constexpr uint32_t kNothingMoves = 100;
constexpr uint32_t kMarqueeMoves = 3;
constexpr uint32_t kOverDocument = 2; // for a while after the last movement or event
constexpr uint32_t kAttentive = 60;
constexpr uint32_t kAtOnce = 1;
constexpr int16_t kCropTool = 7;

uint32_t AnimateSelection(UmbrEditArea& area) {
    if (!area.GetCanvas() || !is_selection(area.GetCanvas(), nullptr)) return kNothingMoves;
    // Passes on the flag as others have left it and then sets it, so after somebody clears it
    // exactly one call gets false.
    put_marquee(area, marquee_animate);
    marquee_animate = true;
    return kMarqueeMoves;
}

uint32_t AnimateCrop(UmbrEditArea& area) {
    if (Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == kCropTool)
        return animate_crop(area) ? kAtOnce : kNothingMoves;
    // With another tool chosen, a rectangle left by the crop tool is taken away here.
    remove_crop_rect(area);
    return kNothingMoves;
}

// A document shows its pointer when the hand moves. What was done since, by a key perhaps, may have left another.
void ShowPointerAgain(const UmbrEditArea& area, const EventRecord& event) {
    static uint32_t shown_after = 0;
    // Stores the new time and compares the old one, so the pointer is shown once per event. With
    // 500 stored and an event at 520 it goes on; the next round finds 520 twice and returns.
    if (std::exchange(shown_after, idleParams.last_event_ticks) == idleParams.last_event_ticks) return;
    area.GetDocWindow()->ShowPointer(event.where, event.modifiers);
}

} // namespace

// Answers with the ticks that may pass before the next call. It keeps the last window and the time
// of the last movement between calls.
uint32_t track_cursor(const EventRecord& event) {
    static WindowRef last = nullptr;
    const WindowRef front = FrontWindow();
    // Negative kinds are the system's windows. While the pointer was last found over such a window
    // in front, nothing is tracked.
    if (front && GetWindowKind(front) < 0 && front == last) return kNothingMoves;

    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    uint32_t sleep = area ? AnimateSelection(*area) : kNothingMoves;
    WindowRef window = nullptr;
    WindowPartCode part = FindWindow(event.where, &window);
    if (window && window == get_global_tool_tip()) { // it makes way for what lies below
        dispose_global_tool_tip();
        part = FindWindow(event.where, &window);
    }
    palettes_follow_pointer(window, event.where);
    const bool overDocument = area && window == area->GetWindow();
    if (overDocument) end_press_on_control();
    if (!overDocument || part != inContent) EraseBrushGhost();
    if (prefs.tool_tips) {
        // The tip belongs to one window, so it goes when the pointer enters another or leaves them
        // all.
        if (!window || window != last) dispose_global_tool_tip();
        if (get_global_tool_tip()) sleep = kAtOnce;
    }
    if (area) sleep = std::min(sleep, AnimateCrop(*area));
    if (!(event.modifiers & cmdKey)) end_command_controls();
    static uint32_t movedAt = 0;
    // Has to be compared before cursor_point takes the new place below.
    if (event.where != cursor_point) movedAt = TickCount();
    // The later of movement and event counts; after a second without either, the pointer rests.
    const bool rests = TickCount() - std::max(movedAt, idleParams.last_event_ticks) > kAttentive;
    cursor_point = event.where;
    // Stored before the early return below, so the next call also knows of windows that were
    // touched only at the frame or title.
    last = window;
    if (part != inContent && part != inGrow) {
        set_arrow_cursor();
        return sleep;
    }
    if (window_object* object = find_object(window)) object->track_cursor(LocalEvent(window, event));
    if (overDocument && !edit_null_active()) ShowPointerAgain(*area, event);
    return overDocument && !rests ? kOverDocument : sleep;
}

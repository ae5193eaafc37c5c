/*
 * Decides when water that still flows has to dry, and does that work in slices. Before a step of
 * undo opens, water_before_step chooses between letting the water be, drying it at once and drying
 * it meanwhile. BeginToDry sets up a Drying, DryOn takes it a slice further, and RunDry repeats
 * slices until it is done. The layer at work is known through drying_layer, which the Drying sets
 * when it is made and clears when it goes, so the functions for the whole program need no other
 * record.
 */
#include "Source/WetMedia/WatercolourDrying.h"

#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Undo/StepCommands.h"
#include "Source/Document/Undo/UndoPlanes.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/WatercolourTurns.h"
#include "Source/strokes/StrokeTokens.h"

#include <bit>

namespace {

constexpr double kDryingInAMoment = 4e6; // pixels, each counted at every step

// Not owned. The layer owns its Drying, whose destructor clears this, so it doesn't outlast the
// work.
water_color_layer* drying_layer = nullptr; // while the painter goes on; in the active document

bool is_flowing_command(int16_t command) {
    constexpr int16_t kCommandsThatFlow[] = {1, 72, 151};
    return std::ranges::find(kCommandsThatFlow, command) != std::end(kCommandsThatFlow);
}

// Those that neither read nor change the paint that is there. Before any other command the painter waits: what a step
// changes doesn't tell what it reads, as selections are made of layers' colours, too.
bool leaves_water_alone(int16_t command) {
    constexpr int16_t kCommands[] = {token_deselect,
                                     token_rect_selection,
                                     kOvalSelectionCommand,
                                     kLassoCommand,
                                     token_set_paper_color,
                                     token_impasto_lighting,
                                     token_float_name,
                                     token_floatwin_opacity,
                                     kLayerBlendCommand,
                                     token_create_floater,
                                     token_create_new_water_color_layer,
                                     token_create_new_liquid_ink_layer};
    return is_flowing_command(command) || std::ranges::find(kCommands, command) != std::end(kCommands);
}

} // namespace

water_color_layer::Drying::Drying(water_color_layer& item, const canvas& doc, double work)
    : item(item), doc(doc), pace(work) {
    drying_layer = &item;
}

water_color_layer::Drying::~Drying() {
    // Clears only its own entry: by now another layer's Drying may have taken the place.
    if (drying_layer == &item) drying_layer = nullptr;
}

// The pixels that all steps would have to visit until everything is dry, about: as long as the slowest water takes.
double water_color_layer::WorkToDry() const {
    // Settings that no pixel has any more would make the guess too long. Without numbers there is
    // one water, and it counts for all pixels.
    std::vector<WaterSettings> in_use;
    for (size_t i = 0; i < waters.size(); ++i)
        if (water_numbers.empty() || std::ranges::find(water_numbers, static_cast<uint8_t>(i)) != water_numbers.end())
            in_use.push_back(waters[i]);
    double work = 0;
    std::vector<uint32_t> row(static_cast<size_t>(RectWidthOf(wet_area)));
    for (int y = wet_area.top; y < wet_area.bottom; ++y) {
        wet_plane->pb_get(y, wet_area.left, RectWidthOf(wet_area), row.data());
        double water = 0, wet = 0;
        for (const uint32_t cell : row)
            if (const float here = std::bit_cast<float>(cell); here > 0) water += here, ++wet;
        // A row without water would divide by 0 below.
        if (wet == 0) continue;
        float steps = 0;
        for (const WaterSettings& settings : in_use)
            steps = std::max(steps, settings.StepsToDry(static_cast<float>(water / wet)));
        // Reckoned row by row from the mean water of its wet pixels: 100 of them with 30 steps to
        // go add 3000.
        work += wet * steps;
    }
    return work;
}

void water_color_layer::BeginToDry() {
    // There is one drying_layer, so what dries in this document is brought to its end before
    // another begins.
    finish_drying();
    flush_stroke_buffer();
    const PictureView view = view_picture(this), document = view_picture(canvas::main_buffer);
    // A copy of the selection as it is now. The painter may select something else while this
    // dries, and the water must keep to the old borders. It stays empty when nothing is selected.
    std::vector<uint8_t> selected(document.selection_masks ? PixelAt(height, 0) : 0); // or nothing begins
    for (int y = 0; y < height && !selected.empty(); ++y)
        read_selection(document, view, y, {0, width}, &selected[PixelAt(y, 0)]);
    drying = std::make_unique<Drying>(*this, *canvas::main_buffer, WorkToDry());
    drying->selected = std::move(selected);
}

// A script doesn't hold these steps: playing it, the same command lets the same water dry. Nobody should wait for them
// either: the more there is to do, the fewer and larger they are.
bool water_color_layer::DryOn(double pixels) {
    constexpr int kStepsAtOnce = 64;
    const RecordingPause pause;
    Drying& now = *drying;
    // The mark at which this call has done its share. It may lie below 0, and then the call runs
    // to the end.
    const double until = now.pace.left - pixels;
    // An open turn is finished even when the work allowed is used up, since its sheet still has to
    // go back into the planes.
    while (!dry() && (now.turn || now.pace.left > 0)) {
        if (now.pace.left > 0 && now.pace.left < until) return draw_icon(), false;
        const RandomBuffer::OwnChances::Use own(now.chances);
        if (!now.turn) {
            // Each pass does one thing: it begins a turn, takes one step, or puts the turn back.
            // So the test above comes often enough to leave in the middle of a turn.
            now.turn.reset(new Turn(BeginTurn(kStepsAtOnce)));
        } else if (!Step(*now.turn)) {
            std::vector<Rect> changed;
            // The order counts: PutBack needs the sheet, EndTurn needs it gone, and Show draws
            // from the planes that were just stored.
            const CRect left = PutBack(*now.turn, &changed);
            now.turn.reset();
            EndTurn(left);
            Show(changed);
        }
    }
    // The pace ran out before the water did. What dye still floats is laid down where it is, and
    // the rest of the water is taken away.
    if (!dry()) Settle();
    NoteSpread();
    drying.reset();
    draw_icon();
    return true;
}

void water_color_layer::RunDry() {
    // Goes on with what has already begun, if anything has.
    if (!drying) BeginToDry();
    const WaitCursor wait;
    while (!DryOn(kDryingInAMoment)) {
        EventRecord waiting;
        EventAvail(0, &waiting); // shows the desktop that the program lives; what the hand does waits its turn
    }
}

void water_color_layer::StopFlow() {
    if (DriesIn()) RunDry();
}

const canvas* water_color_layer::DriesIn() const { return drying ? &drying->doc : nullptr; }

water_color_layer* flowing_layer(const canvas& doc) {
    const undo_stack_entry* step = newest_undo_step(&doc);
    if (!step || step->kind != kUndoPixels || !is_flowing_command(step->command)) return nullptr;
    // The step's target is only compared with the layers that are in the document now, and used
    // once it is found among them: a step can outlast its layer.
    CruiserIterator items(const_cast<queue*>(&doc.children), false, true);
    while (cruiser* item = items.next_item())
        if (item == step->target && item->kind == CruiserKind::WaterColor) {
            auto* water = static_cast<water_color_layer*>(item);
            return water->dry() ? nullptr : water;
        }
    return nullptr;
}

bool paint_runs(const canvas& doc) { return (drying_layer && drying_layer->DriesIn() == &doc) || flowing_layer(doc); }

water_color_layer* layer_free_to_flow() {
    const canvas* doc = canvas::main_buffer;
    water_color_layer* wet = doc ? flowing_layer(*doc) : nullptr;
    // A stroke on the same layer may wait for Redo, as its water can be kept; anything else that
    // waits stops the flow.
    return wet && (emptyqueue(&doc->redo_queue) || stroke_to_redo(wet)) ? wet : nullptr;
}

// With no such stroke there is nothing to keep, and the answer is true.
bool keep_water_for_redo(water_color_layer* wet) { return !stroke_to_redo(wet) || step_before_redo(wet); }

namespace {

bool is_drying() { return drying_layer && drying_layer->DriesIn() == canvas::main_buffer; }

// Whose flow ends now, if any does.
water_color_layer* layer_to_dry(const canvas& doc) {
    return &doc == canvas::main_buffer ? layer_free_to_flow() : nullptr;
}

} // namespace

void finish_drying() {
    if (is_drying()) drying_layer->RunDry();
}

bool dries_meanwhile(const layer& item) { return &item == drying_layer; }

bool dry_for_a_moment() {
    if (!is_drying()) return false;
    // True even if this slice was the last: the caller learns that there was something to do.
    drying_layer->DryOn(kDryingInAMoment);
    return true;
}

void let_watercolour_dry(const canvas& doc) {
    if (&doc == canvas::main_buffer) finish_drying();
    // Asked after the line above, which may have dried that very layer. Without memory to keep the
    // water for Redo, it is left wet.
    if (water_color_layer* wet = layer_to_dry(doc); wet && keep_water_for_redo(wet)) wet->RunDry();
}

void let_watercolour_dry_meanwhile(const canvas& doc) {
    water_color_layer* wet = layer_to_dry(doc);
    // A layer that is drying already isn't begun again. With global_pbs set nothing is put off,
    // and the water dries here.
    if (wet && wet != drying_layer && keep_water_for_redo(wet)) global_pbs ? wet->RunDry() : wet->BeginToDry();
}

void water_before_step(const canvas& doc, const picture* target, int16_t kind, int16_t command) {
    const undo_stack_entry* last = newest_undo_step(&doc);
    const bool paints = kind == kUndoPixels && is_flowing_command(command);
    // Another stroke on the same layer joins the water that is there, so this water must not be
    // dried first.
    const bool flows_on = paints && last && last->target == target;
    // A brush that takes up colours from what lies around it would otherwise read paint that is
    // still to change.
    const bool looks_round = paints && (brush_clones() || prefs.pick_up_underlying_color);
    // A step on the layer that is drying can't go on beside it, whatever the command.
    if (leaves_water_alone(command) && !looks_round && target != drying_layer) {
        if (!flows_on) let_watercolour_dry_meanwhile(doc);
        return;
    }
    // A further stroke on the drying layer, for instance, ends the drying only; other steps end
    // the newest stroke's flow as well.
    flows_on ? finish_drying() : let_watercolour_dry(doc);
}

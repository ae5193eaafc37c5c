/*
 * Takes steps back and forth between a document's undo and redo queues, the newest at the front of
 * the first and the next to redo at the front of the second. The same restore serves both
 * directions and leaves the area to repaint in undo_redraw, which redraw then uses. Steps with the
 * same group number other than zero go together, and afterwards the document is compared with its
 * saved state and the palettes are told what is possible. A checkpoint marks a place in the undo
 * queue, and going back to it destroys the newer steps and offers no redo.
 */
#include "Source/CanvasOps/UndoCommands.h"

#include "Source/CanvasOps/UndoRestore.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/autopainting/Underpainting.h"

// Set to the whole page before each step is restored; redraw reads what is left of it afterwards,
// so it holds for one step at a time.
Rect undo_redraw;

namespace {

// Cleared when an undo or redo starts. Once a step of a group has set it, the later steps of that
// group render the layer again too.
bool do_pf_rerender = false; // a plug-in layer must render again

namespace Framework = Tessary::Umbrane::Framework;

// Palettes show these.
Framework::DataSource<bool> can_undo(Framework::DataSourceNames::kEnableUndoSource, false);
Framework::DataSource<bool> can_redo(Framework::DataSourceNames::kEnableRedoSource, false);

undo_stack_entry* first_of(queue& steps) {
    return emptyqueue(&steps) ? nullptr : static_cast<undo_stack_entry*>(steps.next);
}

void restore(canvas* doc, undo_stack_entry* step) {
    // Must be set before the step is restored. The current layer is remembered for the same
    // reason, as the step may change which one that is.
    undo_redraw = doc->whole();
    inval_layer_choices(); // their marks may come to stand elsewhere
    const cruiser* before = doc->current_layer;
    undo_redo_inner(step);
    leave_next_text(before, doc->current_layer);
    note_step(*step);
    // Steps of pixels and of selections are done here; what follows is for changes to the items of
    // the document.
    if (step->kind == kUndoPixels || step->kind == kUndoFriskets) return;
    // If the items look after their own thumbnails, just the combined one is out of date.
    if (doc->thumbnails && items_show_themselves(*step) && !undo_frame_has_ud(step))
        doc->thumbnails->DirtyCombined();
    else if (doc->thumbnails)
        doc->thumbnails->Empty(); // of more than one layer, perhaps
    doc->InvalidateEmbeddedCloneSource();
    note_change(Change::document);
}

void redraw(canvas* doc, const undo_stack_entry& step) {
    cruiser* current = doc->current_layer;
    auto* plugin = current && current->kind == CruiserKind::Plugin ? static_cast<cruiser_plugin*>(current) : nullptr;
    if (plugin && step.target != doc && step.target != plugin && plugin->rendered == step.target) do_pf_rerender = true;
    if (plugin && do_pf_rerender) {
        // The rectangle is in the document, while the plug-in renders in coordinates that begin at
        // its own corner.
        OffsetRect(&undo_redraw, -plugin->offset_h, -plugin->offset_v);
        pf_render(plugin, &undo_redraw);
    } else if (step.target == doc) {
        // The step changed nothing that shows.
        if (EmptyRect(&undo_redraw)) return;
        // Layers, shapes and texts show beyond the page too.
        const Rect whole = doc->whole();
        EqualRect(&undo_redraw, &whole) ? doc->Invalidate() : doc->Invalidate(undo_redraw);
    } else {
        inval_back(doc, step.target, &undo_redraw, true, true);
    }
    // For such a step the target must be a layer, as the cast relies on it; its mask may reach
    // elsewhere now.
    if (!step.layer_step) return;
    recompute_mask_bounds(static_cast<layer*>(step.target), false);
    inval_layer_choices();
}

// A step that selects does so again when it is redone. What the user deselected after it goes with the step after that.
void deselect_before(canvas* doc, const undo_stack_entry& next) {
    // Looks at the newest step to undo, so redo has to call this before it moves the next step
    // there. Recording rests meanwhile, because the script gets a redo and not a deselection.
    const undo_stack_entry* last = newest_undo_step(doc);
    if (!last || last->kind != kUndoFriskets || !last->deselected || next.selected) return;
    const RecordingPause pause;
    do_selection_remove(doc);
}

void show_change(canvas* doc, const undo_stack_entry& step) {
    // A selection alone doesn't make the document differ from its file.
    step.kind == kUndoFriskets ? note_selection_change(doc) : void(doc->dirty = true);
}

void show_clone_source(const canvas& doc) {
    if (doc.IsEmbeddedCloneSourceInvalid()) update_void_dispatcher(UpdateCategory::CloneSource, false);
}

} // namespace

void note_if_as_saved(canvas& doc) {
    if (!doc.save_state) return; // all its work may be among the steps to redo
    doc.dirty.Undone(newest_undo_stamp(&doc));
    if (is_selection(&doc, nullptr)) return;
    // Steps that only select lead nowhere when nothing is selected before and after them.
    bool none = false; // was selected before the step
    // From the newest step backwards. After painting with stamp 5, selecting with 6 and
    // deselecting with 7, the deselection and the selection are passed over; nothing was selected
    // before 6, so 5 is noted as equal to the present state too, and there the walk ends.
    for (const undo_stack_entry* step : listed<undo_stack_entry>(doc.undo_queue)) {
        if (none) doc.dirty.Undone(step->stamp);
        none = step->kind == kUndoFriskets && !step->selected;
        if (step->kind != kUndoFriskets) break;
    }
    // Still true only when the queue ran out among steps that select, so nothing but selections
    // lies between the beginning and now.
    if (none) doc.dirty.Undone(0);
    for (const undo_stack_entry* step : listed<undo_stack_entry>(doc.redo_queue)) {
        if (step->kind != kUndoFriskets) break;
        if (step->command == token_deselect) doc.dirty.Undone(step->stamp);
    }
}

void rec_undo() { rec_token(token_undo); }
void rec_redo() { rec_token(token_redo); }

COMMAND_HANDLER(undo, [] { undo(false); })
COMMAND_HANDLER(redo, redo)

void undo(bool discard) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    ResetUnderpainting();
    done_with_undo();
    undo_stack_entry* step = newest_undo_step(doc);
    if (!step) return;
    doc->dirty.CommandEnds(step->stamp);
    do_pf_rerender = false;
    // Copied, because a discarded step is gone by the time the next one is compared with it.
    const int32_t group = step->meta_group;
    int commands = 0;
    do {
        // The steps of a group may each count commands; the largest count tells how many undos the
        // script needs. Three steps that count 1 are recorded as one undo.
        commands = std::max<int>(commands, step->commands);
        // The step is still in the undo queue while it is restored, and leaves it afterwards. Redo
        // keeps to this as well by moving its step over first.
        restore(doc, step);
        remqueue(step);
        // A discarded step can't be redone, and it is neither redrawn nor recorded here.
        if (discard) {
            dispose_undo_stack_entry(step);
        } else {
            insqueue(&doc->redo_queue, step);
            redraw(doc, *step);
            show_change(doc, *step);
        }
        show_clone_source(*doc);
        step = newest_undo_step(doc);
    } while (group != 0 && step && step->meta_group == group);
    if (water_color_layer* wet = flowing_layer(*doc)) match_tiles(*step, *wet); // which flows on within that step
    for (; !discard && commands; --commands)
        rec_undo();
    note_if_as_saved(*doc);
    update_undo_redo_state();
}

void redo() {
    canvas* doc = canvas::main_buffer;
    done_with_undo();
    undo_stack_entry* step = doc ? first_of(doc->redo_queue) : nullptr;
    if (!step) return;
    // The state being left is that of the newest step done, and not of the one about to be redone.
    doc->dirty.CommandEnds(newest_undo_stamp(doc));
    dispose_raster_copies(doc);
    do_pf_rerender = false;
    const int32_t group = step->meta_group;
    int commands = 0;
    do {
        commands = std::max<int>(commands, step->commands);
        deselect_before(doc, *step);
        remqueue(step);
        insqueue(&doc->undo_queue, step);
        restore(doc, step);
        redraw(doc, *step);
        show_change(doc, *step);
        show_clone_source(*doc);
        step = first_of(doc->redo_queue);
    } while (group != 0 && step && step->meta_group == group);
    for (; commands; --commands)
        rec_redo();
    note_if_as_saved(*doc);
    update_undo_redo_state();
}

void update_undo_redo_state() {
    const canvas* doc = canvas::main_buffer;
    // For a document that serves as clone source the palettes keep what they show.
    if (doc && doc->flags & kCruiserCloneReference) return;
    can_undo = doc && !emptyqueue(&doc->undo_queue);
    can_redo = doc && !emptyqueue(&doc->redo_queue);
}

// With no steps yet the document itself is the marker and stands for the very beginning. A marker
// is only compared by its address, and it serves as long as its step stays in the undo queue.
void* get_undo_checkpoint() {
    canvas* doc = canvas::main_buffer;
    if (undo_stack_entry* step = newest_undo_step(doc)) return step;
    return doc;
}

bool revert_to_undo_checkpoint(void* marker) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !marker) return false;
    // The head of the queue, which is reached when all steps are gone; right for a marker that is
    // the document.
    const queue* last = &doc->undo_queue;
    if (marker != doc) {
        last = doc->undo_queue.next;
        while (last != &doc->undo_queue && static_cast<const undo_stack_entry*>(last) != marker)
            last = last->next;
        // The marked step has been undone or dropped since; this is found out before anything is
        // changed.
        if (last == &doc->undo_queue) return false;
    }
    done_with_undo();
    bool reverted = false;
    // The marked step itself stays, and those newer than it are restored one by one, the newest
    // first, and destroyed.
    while (doc->undo_queue.next != last) {
        undo_stack_entry* step = newest_undo_step(doc);
        restore(doc, step);
        remqueue(step);
        dispose_undo_stack_entry(step);
        reverted = true;
    }
    if (!reverted) return false;
    // One redraw of everything at the end replaces those of the single steps.
    inval_back(doc, nullptr, nullptr, true, false);
    draw_picture(doc, nullptr, nullptr);
    return true;
}

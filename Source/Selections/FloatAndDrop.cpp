/*
 * Lifts selected pixels off the canvas or a layer into a new layer, and merges layers back down,
 * along with choosing, moving and duplicating them. float_selection copies the pixels first, then
 * opens the undo step, and only then inserts the new layer and erases the source. drop_items saves
 * the page, imprints the layers one after another and gives each to the undo step or disposes of
 * it. Floating and imprinting write their script token after they succeed, and the proc_ functions
 * parse, list, print and play such tokens through the same functions that the commands use. Moves
 * are undone by items that call move_floater with the distance reversed.
 */
#include "Source/Selections/FloatAndDrop.h"

#include "Platform/Basics/Resources.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RectFields.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeDriver.h"

#include <ranges>

// --- The current layer

void take_mask_flags(canvas* doc, const cruiser* item) {
    // With no item, or one without pixels, both flags of the document are cleared, so that nothing
    // stays from the layer chosen before.
    const auto* pixels = item && item->has_pixels() ? static_cast<const layer*>(item) : nullptr;
    doc->floater_mask_on = pixels && pixels->mask_on;
    doc->floater_mask_inverted = pixels && pixels->mask_inverted;
}

// Marks all that the item may cover for redrawing, its members included. It goes by where the item
// is now, so a move needs it before and after.
void inval_floating_selection(canvas* doc, cruiser* item) {
    if (!doc || !item) return;
    Rect covered = item == doc ? doc->whole() : bounds_with_members(item);
    if (shape* path = as_shape(item)) { // its wings may show
        Fixed wings[4];
        shape_wing_rect(path, wings);
        const Rect reached = pixel_rect(wings);
        UnionRect(&covered, &reached, &covered);
    }
    if (annotations_in_group(*item)) // they stand anywhere on the page
        UnionRect(&covered, &doc->bounds, &covered);
    inval_back(doc, item, &covered, true, true);
}

void deselect_floater(canvas* doc, bool record) {
    if (!doc || !doc->current_layer) return;
    flo_deselect(doc);
    // flo_deselect may have changed the current layer, so it is looked up again.
    if (doc->current_layer) doc->current_layer->selected = false;
    set_floating_picture(doc, nullptr);
    update_layer_corner_info(true);
    if (record) rec_token_and_flags(token_deselect, 0);
}

// Chooses an item or, with how.extend, adds it to the chosen ones or takes it out again. Without
// an item, it still redraws, and records if asked to.
void select_floater(canvas* doc, cruiser* item, const layer_choice& how) {
    if (doc->current_layer && !are_floating_selections(doc)) deselect_floater(doc, false);
    if (item && item->selected && how.extend) {
        item->selected = false;
        // The item taken out may have been the current one, so the first that is still chosen
        // becomes current.
        set_floating_picture(doc, first_selected_floater());
    } else if (item) {
        take_mask_flags(doc, item);
        // An item that is already chosen keeps the others chosen with it, so that several can be
        // handled together by clicking one of them.
        if (!item->selected && !how.extend) deselect_all_floaters(doc);
        set_floating_picture(doc, item);
        if (item->kind == CruiserKind::Shape) {
            std::optional<RecordingPause> pause;
            // The pause lasts through deselect_in_passing, so that a choice that isn't to be
            // recorded leaves no trace of this either.
            if (!how.record) pause.emplace();
            deselect_in_passing(doc);
        }
    }
    inval_layer_choice(doc, item);
    if (how.show_tool_state) show_layer_adjuster_state();
    if (how.show_tool_state && item && item->kind == CruiserKind::Shape)
        update_bool_dispatcher(UpdateCategory::ShapeFill, item->flags & kCruiserFilled, false);
    if (how.record) rec_item_selection_path(false);
}

void select_layers(canvas* doc, const std::vector<cruiser*>& chosen) {
    // Going backwards makes the first of the list the current layer in the end. Since how.extend
    // toggles, none of them may be chosen beforehand or stand in the list twice. Those without an
    // enclosing group in the document are passed over.
    for (cruiser* item : std::views::reverse(chosen))
        if (real_find_enclosing_group(doc, item)) select_floater(doc, item, {.extend = true, .record = true});
}

void activate_canvas(canvas* doc) {
    deselect_floater(doc, true);
    deselect_all_control_points_in(doc);
}

// --- Floating

namespace {

// This is also the layout in scripts. The two flags are written as bytes from the start of the
// struct, so they must stay first and side by side.
struct floating {
    uint8_t rectangular = 0, copy = 0;
    Rect area;
};

void put_float(session_channel* channel, const floating& values) {
    put_header(channel, token_float, sizeof values);
    // Flags and rectangle go separately because their units differ, bytes here and shorts below.
    // proc_float reads them in the same order.
    put_item(channel, &values, 2, kItemBytes);
    put_item(channel, &values.area, sizeof values.area, kItemShorts);
}

// The step saves all planes under the hole.
bool open_float_step(canvas* doc, picture* source, layer* item, bool copy) {
    // A copy only adds a layer. A cut changes its source as well, so its step belongs to the
    // canvas or to the layer that loses the pixels.
    const bool opened = copy ? init_other_undo(doc, kUndoLayerInserted, token_float, false)
                        : source == doc
                            ? init_undo(doc, false, token_float, nullptr)
                            : init_floating_undo(doc, static_cast<layer*>(source), false, token_float, nullptr);
    if (!opened) return false;
    open_undo_step->position = item;
    open_undo_step->chosen = selected_layers(doc);
    open_undo_step->second_name = copy;
    // A copy leaves its source untouched, so there are no pixels to save.
    if (copy) return true;
    open_undo_step->kind = kUndoFloated;
    // The pixels are saved in the source's own coordinates, while the item's bounds are those of
    // the document.
    const Rect hole = own_rect(*source, item->bounds);
    save_pixels_for_undo(doc, source, &hole, false);
    return true;
}

void set_up_floated(canvas* doc, const picture* source, layer* item, bool masked) {
    set_piece_properties(*doc, *source, *item);
    item->mask_on = doc->floater_mask_on = true;
    item->mask_inverted = doc->floater_mask_inverted = false;
    source == doc ? make_item_name(item) : name_floating_object(item);
    // What follows is for a plain rectangle: it gets a mask here, and its selection bounds are all
    // of the item.
    if (masked) return;
    force_floating_frisket(doc, item);
    item->selection_bounds = own_rect(*item, item->bounds);
}

} // namespace

void name_floating_object(cruiser* item) {
    constexpr int16_t kFloatingObject = 115;
    Str255 name;
    GetIndString(name, kTextList, kFloatingObject);
    p32strcpy(item->name, name);
}

// Returns false, with nothing inserted or erased, when the selection misses the source, the result
// is blank, or memory or undo fails. The rectangle is noted before anything else, as the script is
// to get it as it was at the start.
bool float_selection(canvas* doc, picture* source, bool rectangular, bool copy, bool force_tool, bool with_undo) {
    const floating recorded{rectangular, copy, doc->effect_rect};
    {
        // The pause ends with this block, so that the steps inside go unrecorded and put_float
        // after it is recorded.
        const RecordingPause pause;
        const WaitCursor wait;
        // Settling may return another picture than the one passed in, and from here on that is the
        // source.
        source = static_cast<picture*>(settle_floaters(doc, source));
        // A rectangular selection still counts as masked when the document has selection masks.
        // Only a bare rectangle is taken by effect_rect alone.
        const bool masked = !rectangular || doc->selection_masks;
        Rect area = masked ? doc->selection_bounds : doc->effect_rect;
        const Rect planes = document_rect(*source, source->whole());
        // This comes before the first change, so giving up here needs no cleaning up.
        if (!SectRect(&area, &planes, &area)) return false;
        if (masked && force_tool) force_floating_tool();

        layer* item = make_layer_over(doc, area);
        const bool copied = item && copy_selected_planes(doc, *source, *item, masked);
        // What follows in a script is meant for the new layer, be it an empty one.
        if (copied && !global_pbs && is_blank(*item)) {
            dispose_cruiser(item);
            return show_hint(LayerHint::OnAnotherLayer), false;
        }
        // The undo step opens once the copy has worked but before the source changes. If it can't
        // be opened, the new layer goes and the source keeps its pixels.
        if (!copied || (with_undo && !open_float_step(doc, source, item, copy))) {
            dispose_cruiser(item);
            return stop_alert(kCannotUndoMessage), false;
        }
        if (with_undo && source != doc && open_undo_step)
            open_undo_step->menu_name = IndexedString(kTextList, copy ? kCopyToPieceTitle : kCutToPieceTitle);
        deselect_floater(doc, false);
        // Beside a piece that couldn't be dropped: with what floated on it, that would go when it is.
        insqueue(holder_of(doc, source) ? source : source->children.prev, item);
        if (mask_in_force(source)) copy_layer_mask(source, item); // what it hides stays hidden
        if (!copy) {
            // A cut from a hidden layer stays hidden. A copy doesn't take this over.
            item->flags |= source->flags & kCruiserHidden;
            // The pixels are already in the new layer and in the undo step, so they can be erased
            // now.
            erase_selected_pixels(*source, area, masked, false);
        }
        set_up_floated(doc, source, item, masked);
        set_floating_picture(doc, item);
        recompute_mask_bounds(item, false);
        recompute_mask_bounds(dynamic_cast<layer*>(source), false);
        if (with_undo) done_with_undo();
        inval_picture_rect(doc, &area);
    }
    // Reached only after success, so a failed attempt leaves nothing in the script.
    put_float(nullptr, recorded);
    return true;
}

// False also for no item and for a reference layer, which float_current_selection then passes over
// in favour of the canvas.
bool is_plain_layer(const cruiser* item) {
    return item && item->kind == CruiserKind::Layer && !is_reference_layer(item);
}

bool float_current_selection(canvas* doc, bool copy) {
    cruiser* current = is_plain_layer(doc->current_layer) ? doc->current_layer : doc;
    // A locked layer can still be copied from, since that doesn't change it.
    if (!copy && is_locked(current)) return show_hint(LayerHint::Locked), false;
    if (!float_selection(doc, static_cast<picture*>(current), doc->rect_selection, copy, true, true)) return false;
    // The pixels float now, so the selection has done its work. After a failure it remains.
    remove_selection_with_undo(doc);
    return true;
}

// rect_selection is set only for the length of the call, but effect_rect keeps the new rectangle
// afterwards.
bool float_rectangle(canvas* doc, const Rect& area, bool copy) {
    const ScopedValue rectangular(doc->rect_selection, true);
    doc->effect_rect = area;
    return float_current_selection(doc, copy);
}

void CMDFloat(const CMDParams& params) {
    canvas* doc = canvas::main_buffer;
    if (!is_selection(doc, nullptr)) return;
    cruiser* current = doc->current_layer;
    // A group needs no pixels of its own, because the canvas is floated from then. Other kinds
    // must first be turned into a plain layer, and declining that ends the command.
    const bool needs_pixels = current && current->kind != CruiserKind::Group && !is_plain_layer(current);
    if (needs_pixels && !commit_to_floater_dialog(nullptr)) return;
    // The option key makes a copy instead of a cut, and CMDFloatCopy relies on this by setting it.
    if (float_current_selection(doc, params.keyEvent.modifiers & optionKey)) tell_if_hidden(doc->current_layer);
}

void CMDFloatCopy(const CMDParams& params) {
    CMDParams with_option = params;
    with_option.keyEvent.modifiers = optionKey;
    CMDFloat(with_option);
}

// --- Dropping

namespace {

// The part of the page that they and their members cover.
Rect page_area_of(const canvas& doc, const std::vector<cruiser*>& items) {
    Rect area;
    for (cruiser* item : items) {
        const Rect covered = bounds_with_members(item);
        UnionRect(&area, &covered, &area);
    }
    // Only the page is imprinted, so what lies beyond it needs no saving.
    SectRect(&area, &doc.bounds, &area);
    return area;
}

// Onto its layer, which is chosen since. The same key then takes that to the canvas.
bool has_dropped_piece(const undo_stack_entry* step) {
    // Drops onto the canvas have the same kind of step, and layer_step tells the two apart.
    return step && step->kind == kUndoLayersDropped && step->layer_step;
}

// The items come from the bottom up.
void drop_items(canvas* doc, const std::vector<cruiser*>& items, int16_t command, int16_t title, bool with_undo) {
    if (items.empty()) return;
    const RecordingPause pause;
    const WaitCursor wait;
    // Asked now, because the step opened below becomes the newest one.
    const bool follows_pieces = command == token_drop && has_dropped_piece(newest_undo_step(doc));
    // Lives until the function returns and joins the saved selection and the drop into one undo.
    std::optional<CMetaUndo> one_step;
    if (drop_store_mask && with_undo) {
        one_step.emplace(doc, L"Undo", L"Drop");
        // The selection is saved before clear_selection below empties it for the shape of what is
        // dropped.
        save_selection_undo(doc, command);
    }
    if (drop_store_mask) clear_selection(doc);
    if (with_undo) {
        if (!init_undo(doc, false, command, nullptr)) return void(stop_alert(kCannotUndoMessage));
        open_undo_step->kind = kUndoLayersDropped;
        open_undo_step->position = doc->current_layer;
        open_undo_step->chosen = selected_layers(doc);
        // The page is saved before wet paint dries into it, so that undoing brings back the state
        // before both.
        const Rect area = page_area_of(*doc, items); // running paint has dried just now
        background_undo_save(doc, &area, false);
        DigitalWet::DryWithinStep(doc, doc);
    } else if (doc->digital_wet) {
        DigitalWet::DryAll(doc, global_wet_fringe);
    }
    set_floating_picture(doc, nullptr);
    // Asked before the loop, since the items may be gone after it.
    const bool loses_hidden = std::ranges::any_of(items, holds_hidden);
    const ProgressScope progress(title);
    // Each item gets an equal part of the progress bar, a quarter with four of them. The list
    // isn't empty here, so the division holds.
    const auto share = static_cast<Fixed>(kFixedOne / items.size());
    for (Fixed done = 0; cruiser * item : items) {
        // The item is marked for redrawing while it still stands in the document.
        inval_floating_selection(doc, item);
        imprint_item_subroutine(doc, item, done, done + share);
        done += share;
        // The global must not go on pointing to a layer that leaves the document.
        if (item == main_drawing_picture) main_drawing_picture = nullptr;
        // With undo the step takes over the item. Without it the item is unlinked and then
        // disposed of, in that order.
        with_undo ? add_undo_dropped(item) : (remqueue(item), dispose_cruiser(item));
    }
    if (with_undo) done_with_undo();
    clear_all_selected(doc);
    recompute_group_rects(doc);
    if (drop_store_mask) show_dropped_selection(doc);
    doc->dirty = true;
    constexpr int16_t kHiddenIsGone = 302, kWholeLayers = 382;
    if (!with_undo) return;
    // Hidden layers that were lost matter more than the hint on repeated drops, so only one of the
    // two shows.
    if (loses_hidden || follows_pieces) return show_hint(loses_hidden ? kHiddenIsGone : kWholeLayers);
    tell_if_hidden(doc);
}

// Every chosen piece becomes part of the layer that it floats on, and those layers are chosen then.
bool drop_pieces(canvas* doc) {
    // True means that the drop is dealt with, even when a lock has prevented it, so that `drop`
    // doesn't go on to the canvas. False is for a current layer that doesn't float on another.
    if (!holder_of(doc, doc->current_layer)) return false;
    std::vector<cruiser*> pieces = selected_floaters();
    // Chosen layers that stand on the canvas are left alone here.
    std::erase_if(pieces, [doc](cruiser* item) { return !holder_of(doc, item); });
    if (pieces.empty()) pieces = {doc->current_layer}; // it is left out where its own layer is chosen, too
    // One locked layer stops the whole drop, so that the pieces don't go down by halves.
    if (std::ranges::any_of(pieces, [doc](cruiser* item) { return is_locked(holder_of(doc, item)); }))
        return show_hint(LayerHint::Locked), true;
    drop_on_holders(doc, pieces, false);
    return true;
}

} // namespace

void drop(canvas* doc, bool with_undo) {
    constexpr int16_t kDropping = 345;
    // Pieces go to their own layers first. Only when the current layer is no such piece do the
    // chosen layers go to the canvas.
    if (drop_pieces(doc)) return;
    std::vector<cruiser*> items = selected_floaters();
    if (items.empty() && doc->current_layer) items = {doc->current_layer}; // an open group
    drop_items(doc, items, token_drop, kDropping, with_undo);
}

void drop_all(canvas* doc) {
    // The items are listed before any is dropped, as dropping takes them out of the queue that is
    // walked here.
    std::vector<cruiser*> items;
    for (cruiser* item : listed<cruiser>(doc->children))
        items.push_back(item);
    drop_layers(doc, items);
}

void drop_layers(canvas* doc, const std::vector<cruiser*>& items) {
    constexpr int16_t kDroppingAll = 346;
    drop_items(doc, items, token_floatwin_dropall, kDroppingAll, true);
}

void show_dropped_selection(canvas* doc) {
    doc->selection_pixels = doc->selection_active = true;
    dirty_selection(nullptr);
    frisket_draw_select(kDrawInside);
}

namespace {

void put_imprint(session_channel* channel, int16_t masked) {
    static constexpr token_field kMasked[] = {{nullptr, kShortField, 0}};
    rec_fields(token_drop_selection, kMasked, &masked, false, channel);
}

} // namespace

// False when nothing was imprinted on a layer, which lets imprint_and_move try the canvas. Only a
// success is recorded.
bool imprint_on_layer(canvas* doc) {
    if (!drop_floater_on_layer(doc, nullptr, true)) return false;
    put_imprint(nullptr, true);
    return true;
}

void imprint_and_move(canvas* doc, bool masked) {
    // A piece that floats on a layer but couldn't be imprinted there must not end up on the
    // canvas, hence the last test.
    if (!doc->current_layer || imprint_on_layer(doc) || holder_of(doc, doc->current_layer)) return;
    let_watercolour_dry(*doc); // which widens it
    // The bounds are read after drying, or the undo step would save too small an area.
    const Rect area = doc->current_layer->bounds;
    save_for_undo(doc, &area, token_drop_selection);
    masked ? imprint_floating_selection_mask(doc) : imprint_floating_selection(doc);
    done_with_undo();
    inval_picture_rect(doc, &area);
    doc->dirty = true;
    put_imprint(nullptr, masked);
}

// --- Moving

// The caller makes the document dirty, once for all that move.
void move_floater(cruiser* item, int16_t dh, int16_t dv) {
    // The item is marked for redrawing at its old place and again at the new one. A distance of
    // zero moves nothing but still redraws.
    canvas* doc = canvas::main_buffer;
    inval_floating_selection(doc, item);
    if (dh || dv) add_delta_group(item, dh, dv);
    inval_floating_selection(doc, item);
}

// Moves all chosen layers by one distance. Without own_step the caller must already have a step
// open, which the undo items join.
void move_selected_floaters(canvas* doc, int16_t dh, int16_t dv, bool own_step) {
    if (!chosen_layers_are_free()) return;
    // The distance may be cut here, and the shortened one is what gets moved, undone and recorded.
    const Point reached = reachable_move(*doc, {.v = dv, .h = dh});
    dh = reached.h;
    dv = reached.v;
    // When no step can be opened, the layers move all the same, but without undo items.
    const bool undoable = !own_step || init_operations_undo(token_float_delta_move);
    for (cruiser* item : selected_floaters()) {
        move_floater(item, dh, dv);
        if (undoable) add_undo_trans(item, dh, dv);
    }
    done_with_undo();
    // As part of a larger step, the move is counted as one more command in it.
    if (undo_stack_entry* step = own_step ? nullptr : newest_undo_step(doc)) ++step->commands;
    // Done once after all have moved, as a group's bounds depend on its members.
    recompute_group_rects(doc);
    doc->dirty = true;
    rec_float_delta_move(dh, dv);
}

bool duplicate_selected_floaters(canvas* doc) {
    const WaitCursor wait;
    // The copying reports trouble only through these globals, so they have to be cleared first.
    aborted = copy_memory_error = false;
    if (!doc->current_layer || !init_operations_undo(token_float_duplicate)) return false;
    for (cruiser* item : selected_floaters())
        option_copy_proc(item);
    if (copy_memory_error) {
        // Some copies may exist already when memory runs out, and undoing the open step takes them
        // back. A stop by the user brings no alert.
        undo(true);
        if (!aborted) stop_alert(kNoMemoryMessage);
        return false;
    }
    done_with_undo();
    doc->dirty = true;
    rec_token(token_float_duplicate);
    return true;
}

// --- In scripts

namespace {

constexpr double kFarthest = 32767;
// A Point holds v before h, so x and y are tied to their fields by offset and not by order. The
// bounds leave out -32768, which has no positive counterpart in a short.
constexpr token_field kDistance[] = {{"x", kShortField, offsetof(Point, h), -kFarthest, kFarthest, {301}},
                                     {"y", kShortField, offsetof(Point, v), -kFarthest, kFarthest, {302}}};

// Takes its values by copy, because mapping to another page size changes the rectangle.
void play_float(canvas* doc, floating values, const playback_state& state) {
    if (state.mapping) xform_Rect(&state, &values.area);
    if (!is_selection(doc, nullptr)) {
        // Without an active selection, the recorded rectangle serves if it was one or if no
        // selection is kept. Otherwise the kept selection is made active again and floated.
        const bool nothing_kept = emptyqueue(&doc->friskets) && !doc->selection_pixels;
        if (values.rectangular || nothing_kept) return void(float_rectangle(doc, values.area, values.copy));
        doc->selection_active = true;
    }
    float_current_selection(doc, values.copy);
}

} // namespace

void rec_float_delta_move(int16_t dx, int16_t dy) {
    // The vertical distance comes first in a Point, so the arguments change places.
    const Point distance{dy, dx};
    rec_fields(token_float_delta_move, kDistance, &distance, true);
}

bool proc_float(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    floating values;
    if (mode == kParseMode) {
        // The text has the rectangle first and then the optional words, in the order in which they
        // are printed further down.
        if (!parse_rect_fields(cursor, &values.area)) return false;
        values.rectangular = kw_optional(cursor, "rectangular");
        values.copy = kw_optional(cursor, "option");
        if (!assure_eol(cursor)) return false;
        return put_float(channel, values), true;
    }
    if (mode == kListMode) {
        // The check boxes need the offsets of the two flag bytes, so they are added before reading
        // moves on.
        add_sl_char_check_box(298, get_session_offset(channel));
        add_sl_char_check_box(299, get_session_offset(channel) + 1);
    }
    if (session_get_bytes(channel, &values, 2, kItemBytes) != kSessionRead ||
        !read_fields(kRectFields, &values.area, channel, mode == kListMode))
        return false;
    // Each word brings its own leading space, so that the printed line can be parsed again.
    const std::string flags = std::string(values.rectangular ? " rectangular" : "") + (values.copy ? " option" : "");
    if (mode == kPrintMode) print_line(keyword_of_token(token_float, false), kRectFields, &values.area, flags.c_str());
    if (mode == kPlayMode) play_float(canvas::main_buffer, values, played_state(cursor));
    return true;
}

// The older form gives the place to which the selected rectangle goes.
bool proc_float_delta_move(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    // When parsing there is no stored header yet, so `alternate` tells the form. Otherwise the
    // length does: a distance takes 4 bytes, two shorts, and the older rectangle more.
    const bool by_distance = mode == kParseMode ? alternate : header->length == kTokenHeaderSize + 4;
    Point by;
    Rect place;
    if (by_distance
            ? !handle_fields(token_float_delta_move, kDistance, &by, mode, channel, header, cursor, alternate)
            : !handle_fields(token_float_delta_move, kRectFields, &place, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    canvas* doc = canvas::main_buffer;
    if (const playback_state& state = played_state(cursor); state.mapping) {
        // Both forms are mapped, though only one was read. The other isn't used.
        xform_delta_x(&state, &by.h);
        xform_delta_y(&state, &by.v);
        xform_Rect(&state, &place);
    }
    if (!by_distance)
        by = {static_cast<int16_t>(place.top - doc->effect_rect.top),
              static_cast<int16_t>(place.left - doc->effect_rect.left)};
    move_selected_floaters(doc, by.h, by.v, true);
    tell_if_hidden(doc->current_layer);
    return true;
}

bool proc_drop_selection(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int16_t masked = 0;
    if (mode == kParseMode) {
        masked = kw_optional(cursor, "masked");
        // The token is written only if nothing else follows on the line.
        return assure_eol(cursor) && (put_imprint(channel, masked), true);
    }
    // Added before the read below, while the offset still points to the flag.
    if (mode == kListMode) add_sl_check_box(300, get_session_offset(channel));
    if (session_get_bytes(channel, &masked, sizeof masked, kItemShorts) != kSessionRead) return false;
    if (mode == kPrintMode) script_output(masked ? "drop_floating_selection masked\n" : "drop_floating_selection\n");
    if (mode == kPlayMode) imprint_and_move(canvas::main_buffer, masked);
    return true;
}

bool proc_float_kill(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_float_kill, mode, channel, header, cursor, alternate, [] {
        delete_layers(canvas::main_buffer, token_backspace);
        rec_token(token_float_kill);
    });
}

void CMDDuplicateFloater(const CMDParams&) {
    if (canvas::main_buffer) duplicate_selected_floaters(canvas::main_buffer);
}
COMMAND_HANDLER(float_duplicate, [] { duplicate_selected_floaters(canvas::main_buffer); })

// --- Undo

namespace {

// Keeps the distance that was really moved and a bare pointer, so the item must live as long as
// the step.
struct translated : undo_item {
    cruiser* item;
    int16_t dx, dy;

    translated(cruiser* item, int16_t dx, int16_t dy) : item(item), dx(dx), dy(dy) {}
    void replay(undo_stack_entry&, bool undoing) override {
        // Undoing goes back by the same amount: a move of 12 to the right is replayed as -12,
        // redoing as 12.
        const int way = undoing ? -1 : 1;
        move_floater(item, static_cast<int16_t>(way * dx), static_cast<int16_t>(way * dy));
        // The members have moved along, so their thumbnails and those of their masks are out of
        // date as well.
        for (const cruiser* moved : with_members(item))
            CThumbnails::Forget(moved), CThumbnails::Forget(moved->layer_mask);
    }
    // move_floater has already marked the old and the new place for redrawing.
    bool shows_itself() const override { return true; }
};

} // namespace

// Expects an open undo step to add to, and the distance after any shortening.
void add_undo_trans(cruiser* item, int16_t dx, int16_t dy) {
    add_undo_item(std::make_unique<translated>(item, dx, dy));
}

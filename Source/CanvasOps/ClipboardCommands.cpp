/*
 * Carries out cut, copy, clear and paste for text being typed, selected pixels, and whole layers
 * or shapes. A copy becomes an item of its own in scrap_cruiser, and a paste inserts a duplicate
 * of that item, so that it can be pasted again. Pasting into a new picture either lays the pixels
 * on the paper or, for items without pixels and for containers, makes the picture first and pastes
 * into it. Commands built from other commands pause the recording while those run and then record
 * themselves as one.
 */
#include "Source/CanvasOps/ClipboardCommands.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Memory.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shell/NewPicture.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"

// Owned here: forget_clipboard disposes of it, and copy replaces it only when the new item is
// complete.
cruiser* scrap_cruiser = nullptr;
Handle private_scrap_handle = nullptr;

namespace {

using Tessary::Umbrane::Tools::CToolSelector;

// True means that the text has taken the command and the caller has nothing left to do. The cast
// relies on the current layer being the text while is_typing holds.
bool goes_to_text(canvas* doc, int16_t command) {
    if (!is_typing()) return false;
    text_edit_command(static_cast<text_cruiser*>(doc->current_layer), command);
    return true;
}

// The selected pixels of the document or of its current layer.
struct SelectedPixels {
    // Not owned; it points to the document itself or to its current layer.
    picture* source = nullptr;
    // In document coordinates, and cut to the page.
    Rect area;
    bool masked = false; // the selection is no plain rectangle
};

// Empty when there is no selection, when the current layer has no pixels, or when the selection
// lies wholly off the page. A plain rectangle is taken from effect_rect, any other selection from
// selection_bounds.
std::optional<SelectedPixels> selected_pixels(canvas* doc) {
    bool plain = false;
    cruiser* current = doc->current_layer;
    if (!is_selection(doc, &plain) || (current && !current->has_pixels())) return {};
    SelectedPixels found{current ? static_cast<picture*>(current) : doc, {}, !plain};
    if (!SectRect(plain ? &doc->effect_rect : &doc->selection_bounds, &doc->bounds, &found.area)) return {};
    return found;
}

// The new layer is of the source's kind for liquid ink and watercolour, and an ordinary one
// otherwise. The casts in layer_of_pixels depend on that match.
layer* empty_layer_like(canvas* doc, const picture& source, const Rect& area) {
    layer* made = source.kind == CruiserKind::LiquidInk    ? liquid_ink_layer::Create(doc, &area)
                  : source.kind == CruiserKind::WaterColor ? static_cast<layer*>(water_color_layer::Create(doc, &area))
                                                           : make_layer_over(doc, area);
    if (!made) return nullptr;
    made->bounds = area;
    // The offset is what the origin lacks to reach the document position: with area.left at 120
    // and origin_h at 20 it is 100.
    made->offset_h = static_cast<int16_t>(area.left - made->origin_h);
    made->offset_v = static_cast<int16_t>(area.top - made->origin_v);
    return made;
}

layer* layer_of_pixels(canvas* doc, const SelectedPixels& selected) {
    layer* made = empty_layer_like(doc, *selected.source, selected.area);
    if (!made || !copy_selected_planes(doc, *selected.source, *made, selected.masked)) {
        dispose_cruiser(made);
        return nullptr;
    }
    // Null when the pixels come from the document itself, which then has no layer mask to bring
    // along.
    const auto* from = dynamic_cast<const layer*>(selected.source);
    set_piece_properties(*doc, *selected.source, *made);
    // What a mask hides is not copied. Wet layers make their pixels anew, so that they keep the mask.
    if (from && mask_in_force(from) && copy_layer_mask(selected.source, made) && from->kind == CruiserKind::Layer)
        merge_layer_mask(made);
    if (auto* ink = dynamic_cast<liquid_ink_layer*>(&*made)) {
        ink->parameters = static_cast<const liquid_ink_layer*>(from)->parameters;
        ink->m2d_draw_R(nullptr); // its new edge
    }
    if (auto* water = dynamic_cast<water_color_layer*>(&*made))
        water->FindWater(static_cast<water_color_layer*>(selected.source)->Ways());
    if (selected.masked) {
        made->feather_state = selected.source->feather_state;
        made->feather = selected.source->feather;
        // The document's paths count from the page, the layer's from its own offset. With an
        // offset of 100 they move by -100, in fixed point.
        const Fixed by[2] = {-made->offset_h * kFixedOne, -made->offset_v * kFixedOne};
        free_frisket_queue(&made->friskets); // a copy keeps the paths in their groups
        copy_rendered_frisket_queue(&made->friskets, &doc->friskets);
        translate_frisket_queue(&made->friskets, by);
    }
    return made;
}

// The rectangle counts in the picture's own rows and columns, not in those of the document.
void clear_selmask_rect(picture& p, const Rect& own) {
    const std::vector<uint32_t> row(RectWidthOf(own), kClearPixel);
    for (int y = own.top; y < own.bottom; ++y)
        p.color_plane->pb_put_alpha(y, own.left, RectWidthOf(own), row.data());
}

void erase(canvas* doc, const SelectedPixels& selected, int16_t command, bool with_undo) {
    auto* item = dynamic_cast<layer*>(selected.source);
    const Rect own = own_rect(*selected.source, selected.area);
    // Set up before any pixel changes and committed after the last one. Without undo it stays
    // empty and the pixels are changed directly.
    std::optional<PixelEdit> edit;
    if (with_undo) edit.emplace(PixelTarget(*doc, *selected.source), DocumentRect(selected.area), command);
    const mask_entry* mask = doc->get_selected_mask();
    // With the transparency mask chosen, clearing changes the layer's mask in place of erasing its
    // paint. A cut comes with another token and so erases the pixels all the same.
    if (item && command == token_clear && mask && mask->kind == MaskKind::Transparency) {
        if (selected.masked)
            clear_floater_mask_frisket(item, &own, true);
        else
            clear_selmask_rect(*item, own);
    } else {
        const bool keeps_transparency = prefs.preserve_transparency && selected.source->kind == CruiserKind::Layer;
        erase_selected_pixels(*selected.source, selected.area, selected.masked, keeps_transparency);
    }
    if (edit) edit->commit();
    recompute_mask_bounds(item, false);
    inval_picture_rect(doc, &selected.area);
    doc->dirty = true;
}

// The current layer, or the shape in it that was picked.
cruiser* layer_to_copy(canvas* doc) {
    // One chosen item alone is preferred; with none or several it is the current layer, which may
    // be null.
    const std::vector<cruiser*> chosen = chosen_layers(doc);
    return chosen.size() == 1 ? chosen.front() : doc->current_layer;
}

// False when the current layer is to stay as it is.
bool may_change(canvas* doc) {
    cruiser* current = layer_to_copy(doc);
    const bool leaves_pieces = is_selection(doc, nullptr); // which float on the layer
    // With a selection only a lock on the layer or its group forbids the change. Without one the
    // whole layer would go, and is_held decides.
    if (current && (leaves_pieces ? is_locked(current) || group_has_lock(current) : is_held(current)))
        return show_hint(LayerHint::Locked), false;
    // A reference layer is put to the user only when there is a selection to work on its pixels;
    // the answer then decides.
    return !is_reference_layer(current) || !is_selection(doc, nullptr) || commit_to_floater_dialog(current);
}

void clear_mask(canvas* doc, mask_entry* mask, bool with_undo) {
    // When the mask can't be saved for undo, it is left uncleared.
    if (with_undo && !save_mask_for_undo(doc, mask, mask_extent(doc, *mask), token_clear)) return;
    clear_mask_rect(mask, doc->bounds);
    if (with_undo) done_with_undo();
    inval_picture_rect(doc, nullptr);
    doc->dirty = true;
}

void clear_by_tool(UmbrEditArea& area, canvas* doc) {
    const int16_t tool = CToolSelector::CurrentTool();
    const bool of_shape = doc->current_layer && doc->current_layer->kind == CruiserKind::Shape;
    if (of_shape && (shows_control_points(tool) || tool == ToolNumber::Pen)) {
        // The pen first tries to take back the last point, and only when that returns false do the
        // control points go. Other tools that show control points go straight to the second.
        if (tool != ToolNumber::Pen || !delete_last_shapes_point()) kill_control_points(true);
    } else if (tool == ToolNumber::PathAdjuster) {
        clear_out_frisket();
    } else {
        delete_layers(doc, token_clear);
    }
}

struct paste_place {
    int16_t left = INT16_MIN, top = INT16_MIN; // in the middle of the view
};
// The limits stop short of INT16_MIN, -32768, so that a place within them can't be mistaken for
// one that was not given.
constexpr token_field kPaste[] = {
    {"left", kShortField, offsetof(paste_place, left), -32000, 32000, {83}, true},
    {"top", kShortField, offsetof(paste_place, top), -32000, 32000, {82}, true},
};

// A null item gives false, since the cast comes first. Watercolour and liquid ink are left out
// even when they have a depth plane of the right type.
bool has_relief(const cruiser* item) {
    const auto* pixels = dynamic_cast<const layer*>(item);
    return pixels && pixels->depth_plane.valid() && pixels->depth_plane->GetType() == kLongData &&
           item->kind != CruiserKind::WaterColor && item->kind != CruiserKind::LiquidInk;
}

// When create_impasto fails, relief that was already shown stays shown.
void show_relief(canvas* doc) { doc->impasto_shown = create_impasto(doc) || doc->impasto_shown; }

// Relief goes with the paint that a mask hides.
void level_under_mask(const layer_mask& mask, const Rect& shown, canvas& doc) {
    std::vector<uint32_t> depth(doc.width);
    std::vector<uint8_t> values(doc.width);
    for (int row = 0; row < doc.height; ++row) {
        read_mask_span(mask, {false, shown.top + row, shown.left, doc.width}, values.data());
        doc.depth_plane->pb_get(row, 0, doc.width, depth.data());
        // Depth is scaled about the flat level: 255 in the mask keeps all of the relief, 0 makes
        // it flat, and a relief of 100 under 51 becomes 100 * 51 / 255 = 20.
        for (int x = 0; x < doc.width; ++x)
            depth[x] = Renderer::kFlatDepth + Renderer::relief_of(depth[x]) * values[x] / 255;
        doc.depth_plane->pb_put(row, 0, doc.width, depth.data());
    }
}

// The layer's transparency becomes the selection's bytes.
void copy_onto_paper(layer& item, canvas& doc) {
    const Rect own = own_rect(item, item.bounds);
    const layer_mask* mask = mask_in_force(&item);
    constexpr int16_t kDrawing = 66;
    const ProgressScope progress(kDrawing);
    // The layer's selection is switched off for the setup alone and then put back, as
    // paste_into_new_picture still copies it from the item.
    const bool masks = std::exchange(item.selection_masks, false);
    paper_combine_setup(item);
    item.selection_masks = masks;
    std::vector<uint32_t> from(doc.width), to(doc.width);
    // Under a mask the row is read in document coordinates through read_shown; otherwise it comes
    // straight from the plane, in the layer's own coordinates.
    for (int row = 0; row < doc.height; ++row) {
        if (mask)
            read_shown(item, {false, item.bounds.top + row, item.bounds.left, doc.width}, from.data());
        else
            item.color_plane->pb_get_extended(own.top + row, own.left, doc.width, from.data());
        std::ranges::fill(to, doc.paper_color);
        combine_row(to.data(), from.data(), doc.width, own.left, own.top + row);
        // This must follow combine_row: the blended colour stays, and only the top byte is
        // replaced by that of the layer's pixel.
        for (int x = 0; x < doc.width; ++x)
            to[x] = with_top_byte(to[x], top_byte(from[x]));
        doc.color_plane->pb_put(row, 0, doc.width, to.data());
        wk_fraction(static_cast<double>(row) / doc.height, false);
    }
    // Wet paint is taken over only from an ordinary layer without a mask in force. The document
    // gets a DigitalWet of its own, since the item keeps its one for later pastes.
    if (!mask && item.kind == CruiserKind::Layer && item.digital_wet &&
        assure_plane(doc, &picture::digital_wet_plane, item)) {
        copy_plane_area(item.digital_wet_plane, own, doc.digital_wet_plane, {});
        doc.digital_wet = new DigitalWet(*item.digital_wet);
        doc.digital_wet->SetWetRect(&doc);
    }
    if (!has_relief(&item)) return;
    show_relief(&doc);
    // The depth plane may still be missing after show_relief; the picture then goes without
    // relief.
    if (!doc.depth_plane.valid()) return;
    copy_plane_area(item.depth_plane, own, doc.depth_plane, {});
    if (mask) level_under_mask(*mask, item.bounds, doc);
}

// Rounded only at the end, so that what is as large as the page covers it.
int16_t centred(Fixed middle, int length) {
    return static_cast<int16_t>((middle - length * (kFixedOne / 2) + kFixedOne / 2) >> 16);
}

// For what would lie beside it.
int16_t nearest_on_page(int start, int length, int page) {
    return static_cast<int16_t>(std::clamp(start, std::min(0, page - length), std::max(0, page - length)));
}

// Where it is to lie, a picture may reach the page with an empty corner alone.
bool shows_on_page(const cruiser& item, const Rect& place, const canvas& doc) {
    Rect seen;
    if (!SectRect(&place, &doc.bounds, &seen)) return false;
    const auto* pixels = dynamic_cast<const picture*>(&item);
    // Brings the visible part from the planned place back to where the item lies now, because its
    // plane is read there. Items without pixels, and those with wet paint, count as showing
    // without a look at their pixels.
    OffsetRect(&seen, item.bounds.left - place.left, item.bounds.top - place.top);
    return !pixels || pixels->digital_wet || !is_clear(pixels->color_plane, own_rect(*pixels, seen));
}

void clear_current() { clear(UmbrEditArea::GetCurrent(), true); }

} // namespace

// Both globals are emptied before what they held is disposed of, so that neither points to freed
// memory meanwhile.
void forget_clipboard() {
    dispose_cruiser(std::exchange(scrap_cruiser, nullptr));
    if (const Handle text = std::exchange(private_scrap_handle, nullptr)) DisposeHandle(text);
}

bool copy() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    if (goes_to_text(doc, token_copy)) return true;
    const std::optional<SelectedPixels> selected = selected_pixels(doc);
    if (!selected && !is_floating(doc)) return false;
    tell_what_selection_takes(*doc);
    const WaitCursor wait;
    // A copy flows no further, and the paint has spread.
    let_watercolour_dry(*doc);
    // The cast gives null for anything but a watercolour layer. The bounds are brought up to date
    // before the copying, so that paint which has spread is included.
    recompute_mask_bounds(dynamic_cast<water_color_layer*>(doc->current_layer), false);
    cruiser* copied = selected ? layer_of_pixels(doc, *selected) : duplicate_cruiser(layer_to_copy(doc), nullptr);
    if (!copied) {
        // After the user has stopped it there is no message; otherwise memory was short.
        if (!aborted) stop_alert(kNoMemoryMessage);
        return false;
    }
    take_sources_along(copied);
    // The document's resolution and units travel with the pixels, and paste_into_new_picture makes
    // its document from them.
    if (auto* pixels = dynamic_cast<layer*>(copied)) {
        pixels->resolution.resolution = doc->resolution;
        std::ranges::copy(doc->units, pixels->resolution.units);
    }
    // Only now is the old clipboard given up, so that a copy that failed leaves it as it was.
    forget_clipboard();
    scrap_cruiser = copied;
    promise_picture();
    rec_token(token_copy);
    return true;
}

void cut() {
    canvas* doc = canvas::main_buffer;
    if (!doc || goes_to_text(doc, token_cut) || !may_change(doc)) return;
    {
        // Keeps the inner copy and the removal of the selection out of the recording; the pause
        // ends with this block, and token_cut is recorded after it.
        const RecordingPause pause;
        // Nothing is removed unless the copy has succeeded.
        if (!copy()) return;
        if (const std::optional<SelectedPixels> selected = selected_pixels(doc)) {
            erase(doc, *selected, token_cut, true);
            remove_selection_with_undo(doc);
        } else if (init_operations_undo(token_cut)) {
            delete_layer(doc, layer_to_copy(doc));
            done_with_undo();
            redo_floating_picture();
            inval_layer_choices(); // what is left of a group is outlined as a whole
        }
    }
    rec_token(token_cut);
}

// What is cleared is decided in order: a chosen channel, then selected pixels, then whatever the
// current tool works on. Without undo the command is not recorded either.
void clear(UmbrEditArea* area, bool with_undo) {
    canvas* doc = area ? area->GetCanvas() : nullptr;
    if (!doc || goes_to_text(doc, token_clear) || !may_change(doc)) return;
    tell_what_selection_takes(*doc);
    {
        const RecordingPause pause;
        if (is_channel(doc->get_selected_mask()))
            clear_mask(doc, doc->get_selected_mask(), with_undo);
        else if (const std::optional<SelectedPixels> selected = selected_pixels(doc))
            erase(doc, *selected, token_clear, with_undo);
        else
            clear_by_tool(*area, doc);
    }
    if (with_undo) rec_token(token_clear);
}

// Takes over an item that is in no list yet and makes it the current layer, with its top left at
// the given corner. The caller has made sure that there is a document.
void insert_pasted_floater(cruiser* item, Point corner) {
    canvas* doc = canvas::main_buffer;
    const RecordingPause pause;
    if (has_relief(item) && static_cast<layer*>(item)->depth_method != Renderer::kIgnoreDepth) show_relief(doc);
    name_this_layer(item);

    // Noted before the layers are deselected below, because the undo step has to remember what was
    // chosen before the paste.
    const std::vector<const cruiser*> chosen = selected_layers(doc);
    // On a floating selection it takes that one's place.
    queue* place = doc->current_layer ? doc->current_layer : doc->children.prev;
    // Dropping a floating selection and inserting the item are joined into one step for the user.
    const CMetaUndo one_step(doc, L"Undo", L"Paste");
    if (drop_floater_on_layer(doc, nullptr, false)) {
        // The drop has changed the current layer, so the place is read anew. An ordinary layer
        // then goes in as the last child of that layer, where the dropped selection had floated;
        // other kinds go beside it.
        place = doc->current_layer;
        if (item->kind == CruiserKind::Layer) {
            place = static_cast<layer*>(doc->current_layer)->children.prev;
            name_floating_object(item);
        }
    } else if (layer* holder = holder_of(doc, doc->current_layer)) {
        place = holder; // one of the two is locked, and stays as it is
    }
    deselect_all_floaters(doc);
    insqueue(place, item);
    set_floating_picture(doc, item);
    Rect covered;
    compute_item_rect(item, &covered);
    // A move is relative: from a left edge at 20 to a corner at 50 it is 30.
    move_floater(item, static_cast<int16_t>(corner.h - covered.left), static_cast<int16_t>(corner.v - covered.top));
    doc->dirty = true;
    recompute_mask_bounds(dynamic_cast<liquid_ink_layer*>(item), false); // its new edge lies beyond them
    recompute_group_rects(doc);
    // The step is filled in only when it could be opened. It points to the inserted item and keeps
    // the earlier choice of layers.
    if (init_other_undo(doc, kUndoLayerInserted, token_paste, false)) {
        open_undo_step->position = item;
        open_undo_step->chosen = chosen;
    }
    done_with_undo();
    remove_selection_with_undo(doc);
    set_tool(ToolNumber::LayerAdjuster);
    redo_floating_picture();
}

// The given place is used only with at_position; otherwise the item is centred on picture_centre.
// False means that nothing was pasted, while text being typed that took the command counts as
// success.
bool paste(bool at_position, int16_t left, int16_t top) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    if (goes_to_text(doc, token_paste)) return true;
    if (!read_copied_picture() || !scrap_cruiser) return false;
    const WaitCursor wait;
    Rect target;
    compute_item_rect(scrap_cruiser, &target);
    if (!at_position) {
        left = centred(doc->picture_centre[0], RectWidthOf(target));
        top = centred(doc->picture_centre[1], RectHeightOf(target));
    }
    OffsetRect(&target, left - target.left, top - target.top);
    // A given place is never corrected. A centred one is moved only when nothing of the item would
    // show, and target follows the corrected corner.
    if (!at_position && !shows_on_page(*scrap_cruiser, target, *doc)) { // that was moved aside
        left = nearest_on_page(left, RectWidthOf(target), doc->width);
        top = nearest_on_page(top, RectHeightOf(target), doc->height);
        OffsetRect(&target, left - target.left, top - target.top);
    }
    cruiser* item = duplicate_cruiser(scrap_cruiser, &target);
    if (!item) {
        if (!aborted) stop_alert(kNoMemoryMessage);
        return false;
    }
    // That ends a path, and is recorded. Scripts do so themselves.
    const int16_t tool = CToolSelector::CurrentTool();
    if (!global_pbs && (draws_paths(tool) || only_looks(tool))) set_tool(ToolNumber::LayerAdjuster);
    insert_pasted_floater(item, {top, left});
    // The corner actually used is recorded, even for a centred paste, so that the recording does
    // not depend on the view at the time.
    const paste_place place{left, top};
    rec_fields(token_paste, kPaste, &place);
    return true;
}

bool paste_into_new_picture() {
    constexpr int16_t kCannotPaste = 64;
    if (!read_copied_picture() || !scrap_cruiser) return false;
    if (!scrap_cruiser->has_pixels() || as_container(scrap_cruiser)) { // a layer keeps what floats on it
        Rect own;
        compute_item_rect(scrap_cruiser, &own);
        // The page is made to hold all members, not just the item. With the item at 40 and a
        // member reaching out to 25, the item is pasted at 15 and that member comes to 0.
        const Rect covered = bounds_with_members(scrap_cruiser);
        const double resolution =
            canvas::main_buffer ? canvas::main_buffer->resolution : new_picture.resolution; // texts depend on it
        // The pause lives as long as this if statement. It covers both the new picture and the
        // paste, while the tokens below it are recorded.
        if (const RecordingPause pause;
            !new_file(RectWidthOf(covered), RectHeightOf(covered), resolution, new_picture.width_unit,
                      new_picture.height_unit, new_picture.resolution_unit, new_picture.paper_color, 0, nullptr) ||
            !paste(true, static_cast<int16_t>(own.left - covered.left), static_cast<int16_t>(own.top - covered.top)))
            return stop_alert(kCannotPaste), false;
        rec_token(token_paste_into_picture);
        rec_document_name();
        return true;
    }
    // What gets here has pixels and is no container, so its paint can be laid directly on the
    // paper.
    layer& item = *static_cast<layer*>(scrap_cruiser);
    const WaitCursor wait;
    const picture_resolution& dots = item.resolution;
    if (const RecordingPause pause;
        !new_file(RectWidthOf(item.bounds), RectHeightOf(item.bounds), dots.resolution, dots.units[1], dots.units[2],
                  dots.units[3], new_picture.paper_color, 0, nullptr))
        return stop_alert(kCannotPaste), false;
    // Read only after new_file, which has made the new picture the current one.
    canvas* doc = canvas::main_buffer;
    copy_onto_paper(item, *doc);
    doc->selection_bounds = doc->bounds;
    doc->selection_pixels = item.selection_pixels;
    copy_frisket_queue(&doc->friskets, &item.friskets);
    const Rect own = own_rect(item, item.bounds);
    // The paths count in the layer's own coordinates, whose corner becomes the page's: with
    // own.left at 4, a point at 4 moves to 0.
    const Fixed by[2] = {-own.left * kFixedOne, -own.top * kFixedOne};
    translate_frisket_queue(&doc->friskets, by);
    if (doc->selection_pixels) dirty_selection(nullptr);
    doc->dirty = true;
    doc->Invalidate();
    rec_token(token_paste_into_picture);
    rec_document_name();
    return true;
}

// --- In scripts and menus

COMMAND_HANDLER(cut, cut)
COMMAND_HANDLER(copy, [] { copy(); })
COMMAND_HANDLER(clear, clear_current)
COMMAND_HANDLER(paste_into_picture, [] { paste_into_new_picture(); })

bool proc_paste(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    paste_place place;
    if (!handle_fields(token_paste, kPaste, &place, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    const Point at = played_place({.v = place.top, .h = place.left}, played_state(cursor));
    paste(place.left != INT16_MIN, at.h, at.v);
    return true;
}

void CMDCut(const CMDParams&) { cut(); }
void CMDCopy(const CMDParams&) { copy(); }
void CMDPaste(const CMDParams&) {
    // The plug-in is asked only when there is no item to paste. A paste that failed with one at
    // hand, as when memory is short, ends here.
    if (!paste(false, 0, 0) && !scrap_cruiser) invoke_AIplugin_for_paste('AICB');
}
// Where it was copied from, when that lies on the page.
void CMDPasteInPlace(const CMDParams& params) {
    const canvas* doc = canvas::main_buffer;
    if (!doc || !read_copied_picture()) return;
    // Stays empty when there is no item, so that the intersection below fails and the ordinary
    // paste takes over.
    Rect from{}, on_page;
    if (scrap_cruiser) compute_item_rect(scrap_cruiser, &from);
    const Rect page = doc->whole();
    SectRect(&from, &page, &on_page) ? void(paste(true, from.left, from.top)) : CMDPaste(params);
}
void CMDPasteInNewImage(const CMDParams&) { paste_into_new_picture(); }
void CMDClear(const CMDParams&) { clear_current(); }

/*
 * Moves pixels and layers between the document, the clipboard and new layers. Commands first offer
 * themselves to text being typed, then work on the selected pixels, and failing these on layers.
 * LayerOfPixels lifts the pixels into a layer, Empty clears the place they came from, and AddLayer
 * puts a layer into the document. Undo is saved before pixels change. Commands built from others
 * pause recording, so that a script gets one token for the whole and not one for each part.
 */
#include "Source/Document/ClipboardCommands.h"

#include "Platform/Basics/Memory.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/FloatingLayers.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/SystemClipboard.h"
#include "Source/Document/Undo/MetaUndo.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/MaskedPixels.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/NewPicture.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"

// Owned here and null while nothing is copied. Pasting works on duplicates, so it can be repeated.
cruiser* scrap_cruiser = nullptr;
Handle private_scrap_handle = nullptr;

namespace {

// The top byte tells how clear a pixel is: 0 is opaque, 0xFF fully clear. In the document's own
// plane the same byte holds the selection, with 0 for selected.
constexpr uint32_t kClear = 0xFF000000;

// The pixels that the commands work on: selected ones of the document or of its current layer.
struct Target {
    canvas* doc = nullptr;
    layer* item = nullptr; // null: the document itself
    Rect area;             // of the document
    bool plain = true;     // the selection is a rectangle

    picture& pixels() const { return item ? *item : static_cast<picture&>(*doc); }
};

// The area is cut down to the page and, for a layer, to its bounds. Empty when nothing is
// selected, when nothing is left of the area, or when the current layer has no pixels.
std::optional<Target> SelectedPixels(canvas* doc) {
    Target target{.doc = doc};
    if (!is_selection(doc, &target.plain)) return {};
    if (is_floating(doc)) {
        if (!doc->current_layer->has_pixels()) return {};
        target.item = static_cast<layer*>(doc->current_layer);
    }
    const Rect page = doc->whole();
    if (!SectRect(&doc->effect_rect, &page, &target.area)) return {};
    if (target.item && !SectRect(&target.area, &target.item->bounds, &target.area)) return {};
    return target;
}

Span Row(const Target& target, int row) { return {false, row, target.area.left, RectWidthOf(target.area)}; }
// From places in the document to places in the layer's own plane: with offset_h at 30, column 50
// of the document is column 20 of the layer.
Span Own(const Target& target, const Span& at) {
    return target.item ? at.moved(-target.item->offset_h, -target.item->offset_v) : at;
}

layer* LayerOfPixels(const Target& target) {
    const int height = RectHeightOf(target.area), width = RectWidthOf(target.area);
    layer* made = make_picture_scrap(static_cast<int16_t>(height), static_cast<int16_t>(width), kClear);
    if (!made) return nullptr;
    std::vector<uint32_t> row(static_cast<size_t>(width)), selection(row);
    for (int y = 0; y < height; ++y) {
        const Span at = Row(target, target.area.top + y);
        read_wet_combined(&target.pixels(), Own(target, at), row.data());
        read_span(target.doc->color_plane, at, selection.data());
        for (size_t x = 0; x < row.size(); ++x) {
            // The selection and the layer's own transparency meet in one byte, and the clearer one
            // wins: 0x40 outside and 0x80 clear give 0x80. For the document itself the top byte is
            // selection and not transparency, so it adds nothing as clear.
            const uint32_t outside = target.plain ? 0 : selection[x] & kClear;
            const uint32_t clear = target.item ? row[x] & kClear : 0;
            row[x] = (row[x] & ~kClear) | std::max(outside, clear);
        }
        made->color_plane->pb_put(y, 0, width, row.data());
    }
    made->bounds = target.area;
    // The plane starts at the corner of the area, so these offsets leave the pixels where they
    // were in the document.
    made->offset_h = target.area.left;
    made->offset_v = target.area.top;
    made->mask_on = !target.item || target.item->mask_on;
    made->mask_inverted = target.item && target.item->mask_inverted;
    made->opacity = target.item ? target.item->opacity : 65535;
    return made;
}

// Paper takes the place of the document's pixels; a layer becomes clear.
void Empty(const Target& target, int16_t command) {
    const int width = RectWidthOf(target.area);
    if (target.item)
        save_floating_for_undo_inner(target.doc, target.item, &target.area, false, command);
    else
        save_for_undo(target.doc, &target.area, command);
    std::vector<uint32_t> before(static_cast<size_t>(width)), selection(before), after(before);
    for (int y = target.area.top; y < target.area.bottom; ++y) {
        const Span at = Row(target, y), own = Own(target, at);
        read_span(target.pixels().color_plane, own, before.data());
        read_span(target.doc->color_plane, at, selection.data());
        // The document keeps its top byte, because the selection lives there; only its colour
        // turns to paper.
        for (size_t x = 0; x < after.size(); ++x)
            after[x] = target.item ? kClear : (target.doc->paper_color & ~kClear) | (before[x] & kClear);
        // Brings back the old pixels where the selection leaves them out, in part along soft
        // edges. A plain rectangle has no such places.
        if (!target.plain && target.item)
            mask_restore_alpha(after.data(), before.data(), selection.data(), static_cast<int16_t>(width));
        else if (!target.plain)
            mask_restore(after.data(), before.data(), selection.data(), static_cast<int16_t>(width));
        target.pixels().color_plane->pb_put(own.row, own.col, width, after.data());
    }
    done_with_undo();
    // Pixels of the layer have become clear, so its bounds may have shrunk.
    if (target.item) recompute_mask_bounds(target.item, false);
    inval_picture_rect(target.doc, &target.area);
    target.doc->dirty = true;
}

// The selected pixels, else the selected layers. False when there is neither.
bool Remove(canvas* doc, int16_t command) {
    const RecordingPause pause;
    // A locked layer keeps its pixels as well as its place, so this comes before both ways of
    // removing.
    if (is_floating(doc) && doc->current_layer->flags & kCruiserLocked) return false;
    if (const std::optional<Target> target = SelectedPixels(doc))
        Empty(*target, command);
    else if (is_floating(doc))
        delete_layers(doc, command);
    else
        return false;
    return true;
}

struct paste_place {
    // INT16_MIN is -32768, below the -32000 that the fields accept, so it can stand for a place
    // that was not given.
    int16_t left = INT16_MIN, top = INT16_MIN; // in the middle of the view
};
constexpr token_field kPaste[] = {
    {"left", kShortField, offsetof(paste_place, left), -32000, 32000, {83}, true},
    {"top", kShortField, offsetof(paste_place, top), -32000, 32000, {82}, true},
};

void PlaceAboveCurrent(canvas* doc, cruiser* item) {
    // Looked up before deselecting, which may change the current layer. Without one, the item goes
    // behind the last child, on top of all.
    queue* place = doc->current_layer ? static_cast<queue*>(doc->current_layer) : doc->children.prev;
    deselect_floater(doc, false);
    insqueue(place, item);
    set_floating_picture(doc, item);
}

// On top of the current layer, to be moved at once.
void AddLayer(canvas* doc, cruiser* item, int16_t command) {
    name_this_layer(item);
    PlaceAboveCurrent(doc, item);
    // The item is already in the tree here, and the step remembers it by its pointer. If no step
    // can be made, the layer is added all the same.
    if (init_other_undo(doc, kUndoLayerInserted, command, false)) newest_undo_step(doc)->position = item;
    done_with_undo();
    doc->dirty = true;
    inval_floating_selection(doc, item);
    // With the pixel selection gone, the next command works on the new layer as a whole.
    do_selection_none(doc);
    set_tool(ToolNumber::LayerAdjuster);
    mask_list_reset();
    flo_reset(true);
}

// True means that the text has dealt with the command and the caller must stop. The cast relies on
// the current layer being the text while someone types.
bool goes_to_text(canvas* doc, int16_t command) {
    if (!is_typing()) return false;
    text_edit_command(static_cast<text_cruiser*>(doc->current_layer), command);
    return true;
}

} // namespace

void forget_clipboard() {
    // The pointers become null before their contents go, so nobody finds a stale one, and calling
    // this twice does no harm.
    dispose_cruiser(std::exchange(scrap_cruiser, nullptr));
    if (const Handle text = std::exchange(private_scrap_handle, nullptr)) DisposeHandle(text);
}

bool copy() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    if (goes_to_text(doc, token_copy)) return true;
    const std::optional<Target> target = SelectedPixels(doc);
    if (!target && !is_floating(doc)) return false;
    const WaitCursor wait;
    // The new copy is made before the old one is forgotten, so running out of memory leaves the
    // clipboard as it was.
    cruiser* copied = target ? LayerOfPixels(*target) : duplicate_cruiser(doc->current_layer, nullptr);
    if (!copied) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    forget_clipboard();
    scrap_cruiser = copied;
    promise_picture();
    rec_token(token_copy);
    menu_update();
    return true;
}

void cut() {
    canvas* doc = canvas::main_buffer;
    if (!doc || goes_to_text(doc, token_cut)) return;
    {
        const RecordingPause pause;
        // Found before copying, as it also decides between emptying pixels and deleting layers.
        const std::optional<Target> target = SelectedPixels(doc);
        // Nothing is removed unless the copy succeeded.
        if (!copy()) return;
        if (target) {
            Empty(*target, token_cut);
            do_selection_none(doc);
        } else {
            delete_layers(doc, token_cut);
        }
    }
    // The block above has ended the pause by now; inside it, the token for cutting would be held
    // back like that for copying.
    menu_update();
    rec_token(token_cut);
}

void clear(UmbrEditArea* area) {
    if (!area || goes_to_text(area->GetCanvas(), token_clear) || !Remove(area->GetCanvas(), token_clear)) return;
    menu_update();
    rec_token(token_clear);
}

bool paste(bool at_position, int16_t left, int16_t top) {
    canvas* doc = canvas::main_buffer;
    if (doc && goes_to_text(doc, token_paste)) return true;
    if (!doc || !scrap_cruiser) return false;
    {
        const RecordingPause pause;
        const WaitCursor wait;
        const Rect& size = scrap_cruiser->bounds;
        if (!at_position) {
            // The centre is in fixed point and is rounded to whole pixels: 300.5 becomes 301, and
            // a layer 101 wide then starts at 301 - 50 = 251.
            left = static_cast<int16_t>((doc->picture_centre[0] + 0x8000) / kFixedOne - RectWidthOf(size) / 2);
            top = static_cast<int16_t>((doc->picture_centre[1] + 0x8000) / kFixedOne - RectHeightOf(size) / 2);
        }
        cruiser* item = duplicate_cruiser(scrap_cruiser, nullptr);
        if (!item) return false;
        // The duplicate still lies where it was copied, so it moves by the difference: from 40 to
        // 251 is 211.
        add_delta_group(item, static_cast<int16_t>(left - item->bounds.left),
                        static_cast<int16_t>(top - item->bounds.top));
        AddLayer(doc, item, token_paste);
    }
    menu_update();
    // Records the place that was worked out, so that playing the script does not depend on what
    // the view shows then.
    const paste_place place{left, top};
    rec_fields(token_paste, kPaste, &place);
    return true;
}

bool float_selection(bool leave_copy) {
    canvas* doc = canvas::main_buffer;
    const std::optional<Target> target = doc ? SelectedPixels(doc) : std::nullopt;
    if (!target) return false;
    const WaitCursor wait;
    const RecordingPause pause;
    // Both layers are made before the document is touched, so a failure leaves it unchanged. The
    // first one only serves as the model for the duplicate.
    cruiser* cut = LayerOfPixels(*target);
    cruiser* item = cut ? duplicate_cruiser(cut, nullptr) : nullptr;
    dispose_cruiser(cut);
    if (!item) return false;
    // Emptying and inserting each make a step of undo; this joins them into one.
    const CMetaUndo one_step(doc, L"Undo", L"Float");
    if (!leave_copy) Empty(*target, token_float);
    AddLayer(doc, item, token_float);
    menu_update();
    return true;
}

bool paste_into_new_picture() {
    // Null for an empty clipboard and also for anything that is not a layer, such as other kinds
    // of cruiser.
    auto* item = dynamic_cast<layer*>(scrap_cruiser);
    if (!item) return false;
    const int16_t height = RectHeightOf(item->bounds), width = RectWidthOf(item->bounds);
    const NewPicture& usual = new_picture;
    if (!new_file(width, height, usual.resolution, usual.width_unit, usual.height_unit, usual.resolution_unit,
                  usual.paper_color, 0, nullptr))
        return false;
    // Read only now, because new_file has made the new picture the current one.
    canvas* doc = canvas::main_buffer;
    std::vector<uint32_t> from(static_cast<size_t>(width)), to(from);
    float_combine_setup(item, false);
    for (int row = 0; row < height; ++row) {
        // Bounds are places in the document; taking off the offsets gives the place in the layer's
        // plane.
        const Span own{false, item->bounds.top - item->offset_v + row, item->bounds.left - item->offset_h, width};
        read_wet_combined(item, own, from.data());
        // combine_row mixes the layer into what the row holds, so each row has to start as fresh
        // paper.
        std::ranges::fill(to, usual.paper_color);
        combine_row(to.data(), from.data(), width, 0, row);
        doc->color_plane->pb_put(row, 0, width, to.data());
    }
    doc->dirty = true;
    doc->Invalidate();
    menu_update();
    rec_token(token_paste_into_picture);
    return true;
}

// --- In scripts and menus

namespace {

// There may be no current area; clear checks for null itself.
void ClearCurrent() { clear(UmbrEditArea::GetCurrent()); }

} // namespace

bool proc_cut(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_cut, mode, channel, header, cursor, alternate, cut);
}
bool proc_copy(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_copy, mode, channel, header, cursor, alternate, [] { copy(); });
}
bool proc_clear(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_command(token_clear, mode, channel, header, cursor, alternate, ClearCurrent);
}
bool proc_paste_into_picture(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                             bool alternate) {
    return handle_command(token_paste_into_picture, mode, channel, header, cursor, alternate,
                          [] { paste_into_new_picture(); });
}

bool proc_paste(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    paste_place place;
    if (!handle_fields(token_paste, kPaste, &place, mode, channel, header, cursor, alternate)) return false;
    // Other modes only read or print the fields and paste nothing.
    if (mode == kPlayMode) paste(place.left != INT16_MIN, place.left, place.top);
    return true;
}

void CMDCut(const CMDParams&) { cut(); }
void CMDCopy(const CMDParams&) { copy(); }
void CMDPaste(const CMDParams&) {
    // The plugin is asked only when the clipboard holds no layer, not when pasting one has failed.
    if (!paste(false, 0, 0) && !scrap_cruiser) invoke_AIplugin_for_paste('AICB');
}
void CMDPasteInNewImage(const CMDParams&) { paste_into_new_picture(); }
void CMDClear(const CMDParams&) { ClearCurrent(); }
void CMDFloat(const CMDParams&) { float_selection(false); }
void CMDFloatCopy(const CMDParams&) { float_selection(true); }

/*
 * Works on the selection of a document, which lives in two forms: the top byte of each pixel in
 * the colour plane, and the paths in its frisket queue. Flags and bounds in the document say which
 * of them holds, so code that changes the bytes has to call dirty_selection afterwards to bring
 * these up to date. Effects begin with is_selection_effect, which settles floating layers and
 * works out the rectangle to change. Inversion goes through undo and script recording if asked to.
 * The remaining functions feed the rectangles of the Info palette and do the geometry of dragging.
 */
#include "Source/Selections/SelectionState.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/SelectionPath.h"

bool are_floating_selections(cruiser_group* group) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        // An open group doesn't count as selected itself; what it contains decides. Layers are
        // searched too, as they can carry floating pieces, but a closed group that isn't selected
        // is passed over with its contents.
        const bool open_group = item->kind == CruiserKind::Group && item->open;
        if (item->selected && !open_group) return true;
        cruiser_group* container = as_container(item);
        if (container && (open_group || item->kind == CruiserKind::Layer) && are_floating_selections(container))
            return true;
    }
    return false;
}

bool has_selected_pixels(const canvas& doc) {
    return !EmptyRect(&doc.selection_bounds) && (doc.selection_pixels || !emptyqueue(&doc.friskets));
}

bool in_a_selection(canvas* doc, Point where) {
    if (!doc) return false;
    // A plain rectangle is answered from effect_rect, without looking at the pixels' bytes.
    if (doc->selection_masks && doc->rect_selection) return PtInRect(where, &doc->effect_rect);
    const Rect whole = doc->whole();
    // The test against the whole page comes before GetPixel, so that no pixel outside the plane is
    // read.
    return doc->selection_active && (doc->selection_pixels || are_rendered_friskets(doc)) && PtInRect(where, &whole) &&
           counts_as_selected(doc->color_plane->GetPixel(where.v, where.h));
}

void drop_pending_floater(canvas* doc) {
    const RecordingPause pause; // what comes next drops it in scripts, too
    settle_floaters(doc, doc->current_layer);
}

effect_target is_selection_effect(canvas* doc, bool keep_floaters) {
    effect_target target;
    if (!doc || !doc->is_document || !doc->GetEditArea()) return target;
    const mask_entry* mask = doc->get_selected_mask();
    const bool on_channel = mask && mask->kind == MaskKind::DocumentChannel;
    // This has to come before current_layer is read below, as settling can merge the current layer
    // into another one. A selected channel isn't touched by floating layers, so they may stay.
    if (!on_channel && !keep_floaters) drop_pending_floater(doc);
    cruiser* item = on_channel ? nullptr : doc->current_layer;
    target.on_layer = item != nullptr;

    bool is_rect = false;
    const bool selected = is_selection(doc, &is_rect);
    // With no selection at all the bytes don't matter either, so the whole rectangle counts.
    target.whole_rect = is_rect || !selected;
    // For a plain rectangle effect_rect is kept as it stands. Otherwise it becomes the selection's
    // bounds, without a selection those of the layer, and for a channel the whole page.
    if (!is_rect) doc->effect_rect = selected ? doc->selection_bounds : item ? item->bounds : doc->whole();
    target.whole_layer =
        !selected && (!item || (item->kind == CruiserKind::Layer && !static_cast<layer*>(item)->is_reference()));
    doc->_screen_bounding_rect(&doc->effect_rect, &doc->effect_screen_rect);
    doc->layer_effect_rect = doc->effect_rect;
    if (!item) return target;
    // From the page's coordinates to the layer's own: with the layer at 40 from the left, 100 to
    // 150 becomes 60 to 110.
    OffsetRect(&doc->layer_effect_rect, -item->offset_h, -item->offset_v);
    if (item->has_pixels()) static_cast<picture*>(item)->layer_effect_rect = doc->layer_effect_rect;
    return target;
}

void dirty_selection(const Rect* changed) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (changed) {
        // The old bounds stay included, since pixels outside the changed part can still be
        // selected. What retrace_marquee returns then replaces this wider rectangle.
        UnionRect(&doc->selection_bounds, changed, &doc->selection_bounds);
    } else {
        doc->selection_bounds = doc->whole();
    }
    doc->selection_bounds = retrace_marquee(doc);
    doc->selection_pixels = !EmptyRect(&doc->selection_bounds);
    if (doc->selection_pixels)
        doc->selection_from_paths = false;
    else if (doc->selection_active)
        take_selection_out_of_force(doc);
}

void clear_selection(canvas* doc) {
    // The order matters: the marquee is invalidated and the bytes are cleared while
    // selection_bounds still tells where they are. The bounds are emptied after that.
    inval_marquee(doc);
    clear_friskets(doc, &doc->selection_bounds);
    doc->selection_from_paths = doc->selection_pixels = doc->rect_selection = false;
    doc->selection_bounds = {};
    cleanup_edges(doc);
    delete_all_friskets(doc);
}

namespace {

// False when the user stopped it: then all is as before.
bool invert_bytes(canvas& doc) {
    constexpr int16_t kInverting = 393;
    const ProgressScope progress(kInverting);
    Rect band = doc.whole();
    // Goes down in bands, so that progress can be shown and the user can stop between two of them.
    // The last band may be lower than the others.
    for (int top = 0; top < doc.height; top += kTileSide) {
        band.top = static_cast<int16_t>(top);
        band.bottom = static_cast<int16_t>(std::min<int>(top + kTileSide, doc.height));
        InvertTopBytes(*doc.color_plane, band);
        if (!wk_fraction(1.0 * band.bottom / doc.height, true)) continue;
        // Inverting twice restores a byte, so a stop is undone by inverting everything from the
        // top to the end of the last finished band once more. The rows below haven't been touched
        // yet.
        band.top = 0;
        InvertTopBytes(*doc.color_plane, band);
        return aborted = false;
    }
    return true;
}

} // namespace

bool invert_selected_bytes(canvas* doc, int16_t command) {
    // Saved before the first byte changes. After a stop the bytes are back as they were, so the
    // step is thrown away rather than undone.
    if (command) save_selection_undo(doc, command);
    if (!invert_bytes(*doc)) {
        if (command) discard_open_step();
        return false;
    }
    inval_marquee(doc); // also when nothing is left selected
    dirty_selection(nullptr);
    // What is left outside a rectangle isn't a rectangle, and the old paths no longer describe the
    // bytes; so both are dropped.
    doc->rect_selection = false;
    delete_all_friskets(doc);
    fri_reset(true);
    return true;
}

void note_selection_change(canvas* doc) {
    // file_type is used before save_state is tested, so it has to be set also for a document
    // without a file.
    const int16_t kind = doc->file_type->GetFileType();
    const bool in_file = doc->save_state && (kind == UmbrFileType::Riff || kind == UmbrFileType::Photoshop);
    const bool kept = in_file || doc->frame_stack;
    kept ? void(doc->dirty = true) : note_change(Change::pixels);
}

void invert_selection(bool record) {
    canvas* doc = canvas::main_buffer;
    // Command 0 means that no step of undo is opened. When the user stops it, nothing is noted or
    // recorded either.
    if (!doc || !invert_selected_bytes(doc, record ? token_invert_selection : 0)) return;
    note_selection_change(doc);
    if (!record) return;
    done_with_undo();
    rec_token(token_invert_selection);
}

void roll_back_open_step() {
    // Keeps the undo out of a script that is being recorded.
    const RecordingPause pause;
    if (open_undo_step) undo(true);
    if (canvas::main_buffer) canvas::main_buffer->Invalidate();
}

void translate_selection(picture* p, int16_t dx, int16_t dy) {
    if (dx == 0 && dy == 0) return;
    // Zero or negative when the move is as wide as the picture or wider; every row then becomes
    // unselected.
    const int width = p->width, count = width - std::abs(dx);
    std::vector<uint32_t> row(width);
    // Against the direction of the move, so that every row is read before it is written.
    for (int i = 0; i < p->height; ++i) {
        const int y = dy > 0 ? p->height - 1 - i : i, from = y - dy;
        // What the move uncovers is unselected. With a width of 10 and dx = 3, seven pixels from
        // column 0 go to column 3 and columns 0 to 2 keep this fill; with dx = -3 they come from
        // column 3 and columns 7 to 9 keep it.
        std::ranges::fill(row, kUnselected << 24);
        if (count > 0 && from >= 0 && from < p->height)
            p->color_plane->pb_get(from, std::max(-dx, 0), count, &row[std::max<int>(dx, 0)]);
        p->color_plane->pb_put_alpha(y, 0, width, row.data());
    }
}

Rect selection_corners() {
    canvas* doc = canvas::main_buffer;
    bool is_rect = false;
    if (!is_selection(doc, &is_rect)) return {};
    return is_rect ? doc->effect_rect : are_rendered_friskets(doc) ? doc->selection_bounds : Rect{};
}

void update_rt_corner_info(bool redraw) { update_selection_rect_info(selection_corners(), redraw); }

void update_layer_corner_info(bool redraw) {
    Rect all;
    if (is_floating(canvas::main_buffer))
        for_all_selected_floaters([&](cruiser* item) {
            Rect r;
            compute_item_rect(item, &r);
            UnionRect(&all, &r, &all);
        });
    // With nothing floating the empty rectangle is passed on too, so that old figures don't stay.
    update_floater_rect_info(all, redraw);
}

bool legal_selection(const UmbrEditArea& area, const Rect& window_rect) {
    // The zoom rounded to whole window pixels is the side of one picture pixel. At 800% a band
    // must be longer than 8, more than a single pixel; at 100% the floor of 4 applies. One long
    // side is enough.
    const int least = std::max(4, (area.GetCanvas()->zoom + kFixedOne / 2) >> 16);
    return RectHeightOf(window_rect) > least || RectWidthOf(window_rect) > least;
}

bool limits_a_search(const UmbrEditArea& area, const Rect& picture_rect) {
    constexpr int kSmallest = 16; // window pixels
    // 64 bits, as the product with the 16.16 zoom gets large: 2048 pixels at 1600% already reach
    // 2^31. At 200% a side of 8 pixels just passes.
    const int64_t longer = std::max(RectWidthOf(picture_rect), RectHeightOf(picture_rect));
    return longer * area.GetCanvas()->zoom >= kSmallest * kFixedOne;
}

void scissor(const picture* p, Point* point, int16_t margin) {
    // The inner maximum keeps the upper limit from falling below 0 in a picture smaller than the
    // margin, which std::clamp doesn't allow. A width of 100 and a margin of 1 give 0 to 99.
    SetPt(point, std::clamp<int>(point->h, 0, std::max(p->width - margin, 0)),
          std::clamp<int>(point->v, 0, std::max(p->height - margin, 0)));
}

void constrain_rect(const Point* anchor, const Point* current, Rect* out, const Rect* limits, int16_t margin,
                    double ratio) {
    const int dh = current->h - anchor->h, dv = current->v - anchor->v;
    // The space between the anchor and the limit on the side that the pointer went to. An anchor
    // beyond the limit gives a negative number, taken as 0 below.
    const int room_h = dh < 0 ? anchor->h - limits->left : limits->right - margin - anchor->h;
    const int room_v = dv < 0 ? anchor->v - limits->top : limits->bottom - margin - anchor->v;
    int width = std::min(std::abs(dh), std::max(room_h, 0)), height = std::min(std::abs(dv), std::max(room_v, 0));
    // The side that is too long for the ratio is cut, so the result stays within the drag. With a
    // ratio of 2, a drag of 100 by 30 becomes 60 by 30, and one of 40 by 30 becomes 40 by 20. The
    // ratio has to be above 0, as it is divided by.
    if (width > ratio * height)
        width = Truncate(ratio * height);
    else
        height = Truncate(width / ratio);
    Point corner;
    SetPt(&corner, anchor->h + (dh < 0 ? -width : width), anchor->v + (dv < 0 ? -height : height));
    Pt2Rect(*anchor, corner, out);
}

void make_item_name(cruiser* item) {
    constexpr int16_t kItemName = 239;
    set_cruiser_name_to_highest_number(canvas::main_buffer, PStr(message_text(kItemName)), item->name);
}

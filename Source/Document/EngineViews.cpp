/*
 * Copies the state of pictures, documents and masks into plain view structs for the raster code.
 * The views hold plane pointers, not pixels, so they are snapshots of the fields but look at live
 * planes. A null source gives a default view. The globals tell which picture, document and mask a
 * stroke is painting on, and at what page angle a played stroke was made.
 */
#include "Source/Document/EngineViews.h"

#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"

picture* main_drawing_picture = nullptr;
canvas* main_drawing_buffer = nullptr;
mask_entry* main_drawing_mask = nullptr;
std::optional<Fixed> played_page_angle;

namespace {

// An invalid plane becomes null, so that users of a view need to test only the pointer.
IPictureDatabase* usable(const picture_database& db) {
    return db.valid() ? static_cast<IPictureDatabase*>(db) : nullptr;
}

void fill(PictureView& view, const picture& p) {
    view.height = p.height;
    view.width = p.width;
    view.kind = p.kind;
    view.is_document = p.is_document;
    view.floating = p.floating;
    view.offset_h = p.offset_h;
    view.offset_v = p.offset_v;
    view.wrap_on = p.wrap_on;
    view.wrap_kind = p.wrap_kind;
    // The mask flag lies in different subclasses, so is_document and floating must be true to the
    // object's type before the static casts below.
    view.wrap_shift = p.wrap_shift;
    // Only layers float.
    view.mask_inverted = p.is_document ? static_cast<const canvas&>(p).floater_mask_inverted
                                       : p.floating && static_cast<const layer&>(p).mask_inverted;
    view.selection_masks = p.selection_masks;
    view.selection_inverted = p.selection_inverted;
    view.color = usable(p.color_plane);
    view.wet = usable(p.wet_plane);
    view.digital_wet = usable(p.digital_wet_plane);
    view.depth = usable(p.depth_plane);
}

} // namespace

PictureView view_picture(picture* p) {
    PictureView view;
    if (p) fill(view, *p);
    return view;
}

DocumentView view_document(canvas* doc) {
    DocumentView view;
    if (!doc) return view;
    fill(view, *doc);
    view.paper_color = doc->paper_color;
    // Fixed has 16 fraction bits: 102944 / 65536.0 gives about 1.5708, a quarter turn. A played
    // stroke's angle goes before the document's own.
    view.view_rotation = played_page_angle.value_or(doc->angle) / 65536.0;
    view.selected_mask = doc->get_selected_mask();
    return view;
}

MaskView view_mask(mask_entry* entry) {
    MaskView view;
    if (!entry) return view;
    view.kind = entry->kind;
    view.mask = entry->mask;
    if (entry->mask) view.plane = usable(entry->mask->pixels);
    return view;
}

// The cast is checked at run time, and a null picture gives null too.
canvas* as_document(picture* p) { return dynamic_cast<canvas*>(p); }

IPictureDatabase* undo_plane(canvas* doc, PictureLayerType plane) {
    const undo_stack_entry* step = newest_undo_step(doc);
    if (!step) return nullptr;
    switch (plane) {
    case kWetPlane:
        return usable(step->wet);
    case kDigitalWetPlane:
        return usable(step->digital_wet);
    case kDepthPlane:
        return usable(step->depth);
    // The colour plane answers for every kind not named above.
    default:
        return usable(step->color);
    }
}

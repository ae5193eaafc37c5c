/*
 * Copies a document's selection, with its flags, paths, bounds and mask bytes, and writes it back
 * later. The shared work is in restore; the two methods built on it then settle how the selection
 * is shown and whether it masks. Reselecting has two sources: selected pixels that stayed in the
 * document when the selection was put out of force, which come first, and otherwise the backup in
 * doc->reselect.
 */
#include "Source/Selections/Reselect.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/autopainting/Underpainting.h"

// With a null document the owner stays null, and restoring later does nothing.
frisket_backup::frisket_backup(canvas* doc) : owner(doc) {
    if (!doc) return;
    had_paths = doc->selection_from_paths;
    had_pixels = doc->selection_pixels;
    had_rect = doc->rect_selection;
    was_in_force = doc->selection_masks;
    was_inverted = doc->selection_inverted;
    saved_bounds = doc->selection_bounds;
    copy_frisket_queue(&saved_paths, &doc->friskets);
    area = doc->whole();
    // When the bytes cannot be kept the mask is released, so that restore finds it invalid and
    // does not copy from it.
    if (new_mask_database(saved_mask, nullptr, doc->height, doc->width, kUnselected) &&
        !KeepTopBytes(*doc->color_plane, area, *saved_mask))
        saved_mask.release();
}

void frisket_backup::restore() {
    if (!owner) return;
    clear_selection(owner); // what was put out of force since must not shine through
    owner->selection_from_paths = had_paths;
    owner->selection_pixels = had_pixels;
    owner->rect_selection = had_rect;
    copy_frisket_queue(&owner->friskets, &saved_paths);
    Rect r = owner->whole();
    SectRect(&saved_bounds, &r, &owner->selection_bounds); // the page may be smaller now
    // Only cells on both the old and the present page are written: a backup 100 wide fills 80
    // columns of a page that is now 80 wide.
    if (!saved_mask.valid() || !SectRect(&r, &area, &r)) return;
    RestoreTopBytes(*owner->color_plane, r, *saved_mask);
    retrace_marquee(owner);
}

namespace {

bool show_again(canvas* doc) {
    if (doc->selection_masks || !has_selected_pixels(*doc)) return false;
    if (doc->rect_selection) doc->effect_rect = doc->selection_bounds;
    external_set_pencil(kDrawInside);
    return true;
}

} // namespace

void frisket_backup::RestoreAndActivate() {
    restore();
    // Masking is cleared last, since show_again has just asked for drawing inside the selection.
    if (owner && show_again(owner)) owner->selection_masks = false;
}

void frisket_backup::RestoreAsItWas() {
    if (!owner) return;
    restore();
    if (had_rect) owner->effect_rect = owner->selection_bounds;
    // These flags come before the marquee, because set_marquee_state shows the path hotspots only
    // for an active selection.
    owner->selection_active = true;
    owner->selection_masks = was_in_force;
    owner->selection_inverted = was_inverted;
    if (UmbrEditArea* area = owner->GetEditArea()) set_marquee_state(*area, true);
    if (owner == canvas::main_buffer) external_set_pencil(get_pencil_value());
}

void do_selection_reselect(canvas* doc) {
    if (!doc) return;
    const bool was_cloned = !doc->selection_active && has_selected_pixels(*doc); // since then
    if (doc->reselect && !was_cloned) {
        ApplyUnderpainting();
        doc->reselect->restore();
    }
    // Nothing is recorded when no pixels are selected or the selection masks already.
    if (show_again(doc)) rec_token(token_reselect);
}

bool can_reselect() {
    const canvas* doc = canvas::main_buffer;
    if (!doc || doc->selection_active) return false;
    return has_selected_pixels(*doc) || (doc->reselect && doc->reselect->can_reselect());
}

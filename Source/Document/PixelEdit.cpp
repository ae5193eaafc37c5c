/*
 * Reads and changes pixels in document coordinates, be they the colours of a document or layer or
 * the bytes of a mask. PixelTarget works out which planes are meant and where they lie; PixelEdit
 * wraps one change to them in an undo step. Its constructor grows the target if asked and saves
 * the old pixels, then rows are written, and commit closes the step and redraws. An edit destroyed
 * before commit is taken back.
 */
#include "Source/Document/PixelEdit.h"

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"

namespace {

layer_mask* layer_mask_of(const mask_entry* line) { return line ? dynamic_cast<layer_mask*>(line->mask) : nullptr; }

// A layer without margin ends inside its last tiles, and its background may be opaque.
void give_margin(layer& item) {
    picture_database& plane = item.color_plane;
    // Must come before the new size is set, because the old width and height tell where the spare
    // part of the last tiles starts.
    plane->FillExtraData(item.width, item.height, kClearPixel);
    plane->SetConstValue(kClearPixel);
    item.height = static_cast<int16_t>(plane->GetYTiles() * kTileSide);
    item.width = static_cast<int16_t>(plane->GetXTiles() * kTileSide);
    item.floating = true;
}

} // namespace

// --- Targets

PixelTarget::PixelTarget(canvas& doc, mask_entry& line) : doc_(&doc), pixels_(&doc) {
    if (!is_channel(&line) || !line.mask) return;
    mask_ = &line;
    if (line.kind == MaskKind::DocumentChannel) return;
    // A layer mask belongs to the current layer, other channels that get this far to the layer in
    // their line.
    if (auto* owner = dynamic_cast<layer*>(line.kind == MaskKind::LayerMask ? doc.current_layer : line.layer))
        pixels_ = owner;
}

std::optional<PixelTarget> PixelTarget::Current(canvas& doc) {
    // A selected channel goes before the layer. A current item without pixels gives no target,
    // rather than falling back to the document.
    if (mask_entry* line = doc.get_selected_mask(); is_channel(line) && line->mask) return PixelTarget(doc, *line);
    cruiser* item = doc.current_layer;
    if (!item) return PixelTarget(doc, doc);
    if (!item->has_pixels()) return {};
    return PixelTarget(doc, *static_cast<picture*>(item));
}

// Null also for the mask of a layer, so that the code that grows planes and refits bounds deals
// with a layer's colours alone.
layer* PixelTarget::as_layer() const { return mask_ ? nullptr : dynamic_cast<layer*>(pixels_); }

Point PixelTarget::origin() const {
    const layer_mask* mask = layer_mask_of(mask_);
    if (!mask) return {pixels_->offset_v, pixels_->offset_h};
    const Rect place = mask->GetFullRect();
    return {place.top, place.left};
}

PlaneRect PixelTarget::in_planes(const DocumentRect& r) const {
    return PlaneRect(offset_rect(r, -origin().h, -origin().v));
}

DocumentRect PixelTarget::in_document(const PlaneRect& r) const {
    return DocumentRect(offset_rect(r, origin().h, origin().v));
}

DocumentRect PixelTarget::extent() const {
    if (const layer_mask* mask = layer_mask_of(mask_)) return DocumentRect(mask->GetFullRect());
    return in_document(PlaneRect(pixels_->whole()));
}

void PixelTarget::read(int y, int x, std::span<uint32_t> row) const {
    read_wet_combined(pixels_, {false, y - origin().v, x - origin().h, static_cast<int>(row.size())}, row.data());
}

void PixelTarget::read(int y, int x, std::span<uint8_t> row) const {
    const picture_database& plane = mask_->mask->pixels;
    // Bytes beyond the mask's rectangle keep its outside value. For x -5, 20 bytes and a wide mask
    // that starts at 0, the first five keep it and the other 15 are read from column 0.
    std::ranges::fill(row, mask_->mask->Outside());
    const DocumentRect held = extent();
    const int first = std::max<int>(x, held.left), end = std::min<int>(x + static_cast<int>(row.size()), held.right);
    if (y >= held.top && y < held.bottom && first < end)
        plane->pb_get_mask_packed(y - held.top, first - held.left, end - first, row.data() + (first - x), false);
}

void PixelTarget::grow(const DocumentRect& wanted) const {
    if (layer_mask_of(mask_)) layer_mask_cover_oversize(doc_->current_layer, wanted);
    layer* item = as_layer();
    if (!item || item->is_reference()) return;
    // Rounds up to whole tiles: 1 missing pixel gives one tile, 241 give two, and a side that
    // reaches far enough gives none.
    const auto tiles = [](int missing) { return (std::max(missing, 0) + kTileSide - 1) / kTileSide; };
    Rect held = extent(), both;
    UnionRect(&held, &wanted, &both);
    if (both == held) return;
    if (!item->floating) give_margin(*item);
    // Measured again, as give_margin may have widened the layer to its whole tiles.
    held = extent();
    add_layer_tiles(item, tiles(held.top - wanted.top), tiles(held.left - wanted.left),
                    tiles(wanted.bottom - held.bottom), tiles(wanted.right - held.right));
}

// --- Edits

PixelEdit::PixelEdit(const PixelTarget& target, const DocumentRect& area, int16_t command, Reach reach)
    : target_(target), reach_(reach) {
    if (EmptyRect(&area)) return;
    // Growing comes first, or the area would be cut to the old extent.
    if (reach == Covers) target_.grow(area);
    const DocumentRect held = target_.extent();
    if (SectRect(&area, &held, &area_)) save(command);
}

void PixelEdit::save(int16_t command) {
    canvas* doc = &target_.document();
    picture& pixels = target_.pixels();
    mask_entry* mask = target_.mask();
    const bool opened = pixels.is_document ? init_undo(doc, mask, command, mask)
                                           : init_floating_undo(doc, static_cast<layer*>(&pixels), mask, command, mask);
    // step_ stays null here, so nothing is dried or taken back later.
    if (!opened) return;
    step_ = newest_undo_step(doc);
    // Undo counts in the planes of the picture, also for its mask.
    const Rect own = offset_rect(area_, -pixels.offset_h, -pixels.offset_v);
    save_pixels_for_undo(doc, &pixels, &own, mask);
}

void PixelEdit::dry_first() const {
    if (step_ && !target_.mask()) DigitalWet::DryWithinStep(&target_.document(), &target_.pixels());
}

PixelEdit::~PixelEdit() {
    // commit clears step_, so this is for edits that were given up. If another step has become the
    // newest, nothing is taken back.
    if (step_ && step_ == newest_undo_step(&target_.document())) {
        step_->meta_group = 0; // the steps before it stay
        document_hooks.take_back();
    }
}

void PixelEdit::write(int y, std::span<const uint32_t> row) const {
    picture& pixels = target_.pixels();
    const int v = y - pixels.offset_v, h = area_.left - pixels.offset_h, count = static_cast<int>(row.size());
    // A document's top bytes hold the selection and have to survive; a layer's are its
    // transparency and belong to the paint.
    if (pixels.is_document)
        pixels.color_plane->pb_put_nomask(v, h, count, row.data());
    else
        pixels.color_plane->pb_put(v, h, count, row.data());
}

void PixelEdit::write(int y, std::span<const uint8_t> row) const {
    const Point origin = target_.origin();
    target_.mask()->mask->pixels->pb_put_mask_packed(y - origin.v, area_.left - origin.h, static_cast<int>(row.size()),
                                                     row.data());
}

void PixelEdit::commit() {
    // Cleared first, so that the destructor leaves the finished step alone.
    step_ = nullptr;
    if (EmptyRect(&area_)) return;
    canvas& doc = target_.document();
    done_with_undo();
    if (layer* item = target_.as_layer(); item && reach_ == Covers) {
        recompute_mask_bounds(item, false);
        // recompute_mask_bounds does this just for changed bounds and with an active document, so
        // it is done here for the other cases too.
        if (cruiser* group = undo_outermost_enclosing_group(&doc, item); group && group->kind == CruiserKind::Group)
            compute_group_rect(static_cast<cruiser_group*>(group));
    }
    if (doc.current_layer && layer_mask_of(target_.mask())) doc.current_layer->SetCacheDirty(true);
    inval_picture_rect(&doc, &area_);
    doc.dirty = true;
}

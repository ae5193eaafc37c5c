/*
 * Builds new pixels for the pictures of a document beside the old ones, then swaps the two through
 * one step of undo. Apply runs the whole course: it drops the selection, lets Make collect a
 * saved_picture in `made` for the document, its layers, their channels and the layer masks, hands
 * these records to the new step and has them exchanged. A subclass supplies the geometry through
 * Move and NewPage and the pixels through Convert. Until the exchange the new planes belong to the
 * records alone, so a failure in Make has nothing to put back in the pictures.
 */
#include "Source/CanvasOps/NewPictures.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoRestore.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/DigitalWet.h"

namespace {

int16_t Short(double value) {
    constexpr double kFarthest = 24000; // from the document's corner; room for the margins of layers stays
    // The clamp must come before the cast, as a double beyond the range of int16_t has no defined
    // conversion.
    return static_cast<int16_t>(std::clamp(value, -kFarthest, kFarthest));
}

} // namespace

NewPictures::NewPictures(canvas& doc) : doc(doc) {}
NewPictures::~NewPictures() = default;

Rect NewPictures::Moved(const Rect& r) const {
    constexpr double kHardly = 1e-6;
    double left = 1e9, top = 1e9, right = -1e9, bottom = -1e9;
    // Bit 0 of the corner picks right over left, bit 1 bottom over top. All four are moved because
    // a rotation can make any of them the outermost.
    for (const int corner : {0, 1, 2, 3}) {
        double x = corner & 1 ? r.right : r.left, y = corner & 2 ? r.bottom : r.top;
        Move(x, y);
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
    }
    // The tolerance absorbs rounding errors of Move: a right side of 100.0000001 stays 100, where
    // a bare ceil would give 101 and a column too many.
    return {Short(std::floor(top + kHardly)), Short(std::floor(left + kHardly)), Short(std::ceil(bottom - kHardly)),
            Short(std::ceil(right - kHardly))};
}

Point NewPictures::Moved(Point p) const {
    double x = p.h, y = p.v;
    Move(x, y);
    return {Short(std::floor(y + 0.5)), Short(std::floor(x + 0.5))};
}

saved_picture& NewPictures::Add(picture& owner) {
    // The records live on the heap, so a reference to one stays valid when the vector grows.
    made.push_back(std::make_unique<saved_picture>());
    saved_picture& record = *made.back();
    record.picture = &owner;
    return record;
}

bool NewPictures::AddPicture(picture& p, const Rect& to) {
    Rect from = p.whole();
    // Both rectangles given to Convert are in the document's coordinates, hence the picture's
    // offset is added.
    OffsetRect(&from, p.offset_h, p.offset_v);
    saved_picture& record = Add(p);
    record.height = static_cast<int16_t>(RectHeightOf(to));
    record.width = static_cast<int16_t>(RectWidthOf(to));
    record.offset_h = to.left;
    record.offset_v = to.top;
    // A layer's bounds can differ from the extent of its planes, so they are moved on their own
    // and not taken from `to`.
    record.bounds = p.is_document ? to : Moved(p.bounds);
    if (p.digital_wet) record.digital_wet = new DigitalWet(*p.digital_wet);
    struct Plane {
        picture_database &old, &made;
        Samples kind;
    };
    const Plane planes[] = {{p.color_plane, record.color, p.is_document ? Samples::colours : Samples::transparent},
                            {p.depth_plane, record.depth, Samples::numbers},
                            {p.wet_plane, record.wet, Samples::records},
                            {p.digital_wet_plane, record.digital_wet_plane, Samples::records}};
    for (const Plane& plane : planes) {
        // A plane the picture lacks is left out, and the record has none either.
        if (!plane.old.valid()) continue;
        if (!picture_database::new_database(plane.made, &p, record.width, record.height, plane.old) ||
            !plane.made.valid())
            return false;
        Convert(plane.old, from, plane.made, to, plane.kind);
    }
    for (const annotation* label : listed<const annotation>(p.annotations)) {
        auto* moved = new annotation(*label);
        moved->source = Moved(moved->source);
        moved->destination = Moved(moved->destination);
        insqueue(record.blocks.prev, moved);
    }
    if (p.is_document) {
        // The centre is 16.16 fixed point, so 6553600 stands for 100.0; Move works in plain
        // pixels.
        double x = doc.picture_centre[0] / 65536.0, y = doc.picture_centre[1] / 65536.0;
        Move(x, y);
        record.view_centre[0] = static_cast<Fixed>(x * kFixedOne);
        record.view_centre[1] = static_cast<Fixed>(y * kFixedOne);
        record.saved_rect = Moved(doc.effect_rect);
        // What was moved off the new page is cut away; with nothing left, SectRect gives an empty
        // rectangle.
        SectRect(&record.saved_rect, &to, &record.saved_rect);
    }
    for (user_mask* channel : listed<user_mask>(p.user_masks))
        if (!AddMask(p, *channel, from, to)) return false;
    return true;
}

bool NewPictures::AddMask(picture& owner, user_mask& mask, const Rect& from, const Rect& to) {
    saved_picture& record = Add(owner);
    record.channel = &mask;
    // Four mask values share a cell, so the width is rounded up: 10 pixels need 3 cells.
    if (!picture_database::new_database(record.color, &owner, (RectWidthOf(to) + 3) / 4, RectHeightOf(to),
                                        mask.pixels) ||
        !record.color.valid())
        return false;
    Convert(mask.pixels, from, record.color, to, Samples::masks);
    return true;
}

bool NewPictures::AddLayerMask(cruiser& item) {
    layer_mask& mask = *item.layer_mask;
    const Rect from = mask.GetFullRect(), to = Moved(from);
    // A record needs a picture as its owner. An item that isn't a layer has no pixels of its own,
    // so its mask goes under the document.
    picture& owner = item.kind == CruiserKind::Layer ? static_cast<picture&>(static_cast<layer&>(item)) : doc;
    if (!AddMask(owner, mask, from, to)) return false;
    // AddMask has just appended its record, so the last one is this mask's.
    saved_picture& record = *made.back();
    record.mask_bounds = Moved(mask.placement);
    record.bounds = to;
    // The bounds are kept relative to the mask's placement: a left side at 30 with the placement
    // at 40 becomes -10.
    OffsetRect(&record.bounds, static_cast<int16_t>(-record.mask_bounds.left),
               static_cast<int16_t>(-record.mask_bounds.top));
    return true;
}

bool NewPictures::Make() {
    if (!AddPicture(doc, NewPage())) return false;
    CruiserIterator walk(&doc.children, true, true);
    while (cruiser* item = walk.next_item()) {
        if (item->kind == CruiserKind::Layer) {
            auto& pixels = *static_cast<layer*>(item);
            Rect whole = pixels.whole();
            OffsetRect(&whole, pixels.offset_h, pixels.offset_v);
            if (!AddPicture(pixels, Moved(whole))) return false;
        }
        // Stands outside the test for layers, since other items can carry a mask too.
        if (item->layer_mask && !AddLayerMask(*item)) return false;
    }
    return true;
}

// The new state is made first. The step then exchanges it with the old one, as Undo does.
bool NewPictures::Apply(int16_t command) {
    const WaitCursor wait;
    const RecordingPause pause;
    // Has to come before Make, which copies the pixels: the document's colours carry the selection
    // with them.
    deselect_floater(&doc, false);
    do_selection_none(&doc);
    // The step is opened only once all planes exist, so a shortage of memory in Make leaves no
    // step behind.
    if (!Make() || !init_other_undo(&doc, kUndoResize, command, false)) {
        stop_alert(kNoMemoryMessage);
        return false;
    }
    undo_stack_entry& step = *newest_undo_step(&doc);
    step.resolution = doc.resolution;
    // Ownership passes to the step here. The pointers left in `made` are null, so an object serves
    // for one successful Apply.
    for (std::unique_ptr<saved_picture>& picture : made)
        insqueue(step.pictures.prev, picture.release());
    exchange_resized_pictures(step);
    done_with_undo();
    // Must follow the exchange, because these calls are meant for the layers' new pixels.
    CruiserIterator walk(&doc.children, false, true);
    while (cruiser* item = walk.next_item()) {
        if (item->kind != CruiserKind::Layer) continue;
        recompute_mask_bounds(static_cast<layer*>(item), true);
        normalize_layer_border(static_cast<layer*>(item));
    }
    doc.dirty = true;
    menu_update();
    return true;
}

/*
 * Renders layers that show an unchanged source picture through an affine transform, and turns
 * layers into such references and back. A new transform passes can_show, which also fills its
 * backwards matrix, and change_transform then renders the layer through redo_reference and carries
 * its mask and the references floating on it along. Rendering runs backwards, from each document
 * pixel to the source or to a smaller level of its pyramid, and rebuilds the paths afterwards.
 * Sources are shared by use count. An undo item captures the state it will swap back, so it has to
 * be added before that state changes.
 */
#include "Source/CanvasOps/ReferenceLayer.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Events/EventQueue.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/MaskTransform.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/brushcontrols/WaterControls.h"

#include <numbers>

// Identity matrices both ways with a destination of 100 pixels across and down, so duplicates keep
// their size and only move.
ref_trans dup_transform{0, 0, kFixedOne, 0, 0, kFixedOne, kFixedOne, 0, 0, kFixedOne, 100 * kFixedOne, 100 * kFixedOne};

namespace {

// Values of ref_kind. They tell which of ref_source and ref_pyramid holds the source;
// release_source sets 0 once there is neither.
constexpr uint8_t kOfPicture = 1, kOfPyramid = 2;
constexpr int16_t kNearest = 0, kBilinear = 1;

// Left, top, right and bottom of the transformed rectangle, in document pixels. An affine map
// takes corners to corners, so four points are enough. Doubles let a transform that reaches far
// outside the 16-bit range be measured before it is refused.
std::array<double, 4> extents_of(const Rect& r, const ref_trans& t) {
    std::array<double, 4> extents{INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const double x : {r.left, r.right})
        for (const double y : {r.top, r.bottom}) {
            const double dx = x - t.source_x / double{kFixedOne}, dy = y - t.source_y / double{kFixedOne};
            const double h = (t.forwards_xx * dx + t.forwards_xy * dy + t.dest_x) / kFixedOne;
            const double v = (t.forwards_yx * dx + t.forwards_yy * dy + t.dest_y) / kFixedOne;
            extents = {std::min(extents[0], h), std::min(extents[1], v), std::max(extents[2], h),
                       std::max(extents[3], v)};
        }
    return extents;
}

// Rounds outwards, so a pixel that is covered only in part still belongs to the layer: edges at
// 10.2 and 19.1 become 10 and 20.
Rect place_of(const picture& source, const ref_trans& t) {
    const auto [left, top, right, bottom] = extents_of(source.bounds, t);
    return {Truncate<int16_t>(std::floor(top)), Truncate<int16_t>(std::floor(left)),
            Truncate<int16_t>(std::ceil(bottom)), Truncate<int16_t>(std::ceil(right))};
}

// An empty layer of the right size and place, not yet linked to the source. Null when the
// transform doesn't fit or a plane can't be made. It gets a depth plane only when the source is a
// layer that has one; if that plane fails, the layer is given up too.
layer* planes_for(const picture& source, const ref_trans& t) {
    if (!transform_fits(t, source.bounds)) return nullptr;
    layer* made = make_layer_over(canvas::main_buffer, place_of(source, t));
    const bool has_relief = source.kind == CruiserKind::Layer && source.depth_plane.valid();
    if (made && has_relief && !create_impasto_db(made)) dispose_cruiser(std::exchange(made, nullptr));
    return made;
}

// A last odd row or column is paired with itself.
picture* halved(picture& from, progress_share progress) {
    layer* half = make_picture_scrap(static_cast<int16_t>((from.height + 1) / 2),
                                     static_cast<int16_t>((from.width + 1) / 2), kClearPixel);
    if (!half) return nullptr;
    // One cell more than the width: the last holds a copy of the final pixel, for the pair at an
    // odd edge. With 5 columns, the third new pixel takes columns 4 and 5, and 5 is that copy.
    std::vector<uint32_t> upper(from.width + 1), lower(upper), row(half->width);
    for (int y = 0; y < half->height; ++y) {
        from.color_plane->pb_get(2 * y, 0, from.width, upper.data());
        from.color_plane->pb_get(std::min(2 * y + 1, from.height - 1), 0, from.width, lower.data());
        upper.back() = upper[from.width - 1];
        lower.back() = lower[from.width - 1];
        for (int x = 0; x < half->width; ++x) {
            // Two bytes, 16 bits apart, are added in one number. Four times 255 is 1020, which
            // stays clear of the upper byte. Adding 2 to each sum before dividing by four rounds
            // it: 1, 2, 2 and 2 make 7, then 9, then 2. The mask drops the bits that the shift
            // moves down from the upper sum.
            const auto mean = [&](int shift) { // of two bytes at once
                const auto pair = [shift](uint32_t pixel) { return pixel >> shift & 0xFF00FF; };
                const uint32_t sum =
                    pair(upper[2 * x]) + pair(upper[2 * x + 1]) + pair(lower[2 * x]) + pair(lower[2 * x + 1]);
                return ((sum + 0x20002) >> 2 & 0xFF00FF) << shift;
            };
            row[x] = mean(0) | mean(8);
        }
        half->color_plane->pb_put(y, 0, half->width, row.data());
        wk_fraction(double{progress.base} + progress.length * y / half->height, false);
    }
    return half;
}

// Level 0 is the source itself, not a copy, and each further level is half the one before. Halving
// ends once neither side is over 120: a width of 1000 gives 500, 250, 125 and 63. When memory runs
// out it ends earlier, and the pyramid works with the levels it has.
pyramid* multi_res_image(picture* source) {
    constexpr int kSmallest = 120;
    constexpr int16_t kPreparing = 1954;
    auto* made = new pyramid{{source}};
    const ProgressScope progress(kPreparing);
    // Every level has a quarter of the pixels of the one before, so it gets a quarter of its share
    // of the progress: 0.75, then 0.1875 and so on, which never adds up to more than 1.
    for (progress_share share{0, 0.75f};; share = {share.base + share.length, share.length / 4}) {
        picture& last = *made->levels.back();
        picture* half = std::max(last.height, last.width) > kSmallest ? halved(last, share) : nullptr;
        if (!half) return made;
        made->levels.push_back(half);
    }
}

// The last one that is not enlarged by being shown.
int level_for(const layer& item) {
    if (item.ref_kind != kOfPyramid) return 0;
    const ref_trans& t = item.ref_transform;
    // The larger of the two lengths to which the sides of a source pixel are drawn, so a picture
    // squeezed in one direction only is still sampled finely enough for the other.
    int64_t scale =
        std::max(FixedVectorLength(t.forwards_xx, t.forwards_yx), FixedVectorLength(t.forwards_xy, t.forwards_yy));
    int level = 0;
    // At 30% the first doubling gives 60% and level 1; a second would pass 100%, so it stops
    // there. It also stops at the smallest level there is.
    for (; 2 * scale <= kFixedOne && level + 1 < std::ssize(item.ref_pyramid->levels); scale *= 2)
        ++level;
    return level;
}

// Each pixel shows what lies under its middle; what is made much smaller is always smoothed.
void render_plane(layer& item, picture_plane plane, int level) {
    const picture& source = *reference_source(&item);
    picture& sampled = level ? *item.ref_pyramid->levels[level] : *reference_source(&item);
    const picture_database& cells = sampled.*plane;
    const PictureView view = view_picture(&sampled);
    const ref_trans& t = item.ref_transform;
    const Rect own = own_rect(item, item.bounds);
    // In 64 bits, since a side in 16.16 and the products below can outgrow 32.
    const int64_t width = int64_t{sampled.width} << 16, height = int64_t{sampled.height} << 16;
    const bool is_colour = plane == &picture::color_plane;
    // Where it has a mask, an inverse shows the colours that it otherwise hides. A layer without masking shows them
    // all; a placed picture, which never was a layer, has no opacity either.
    const auto* shown = dynamic_cast<const layer*>(&source);
    // A source layer whose masking is off shows its whole rectangle, whatever its top bits say.
    // The top bits are then set anew for each pixel below.
    const bool shows_all = is_colour && shown && !shown->mask_on && shown->opacity > 0;
    const bool shows_hidden =
        shows_all || (shown && shown->mask_inverted && (mask_in_force(shown) || mask_in_force(&item)));
    const Rect area = own_rect(source, source.bounds);
    std::vector<uint32_t> row(RectWidthOf(own));
    for (int y = 0; y < RectHeightOf(own); ++y) {
        // Half a pixel is added to get from the pixel's corner to its middle. Each row starts from
        // the transform again, so rounding in the steps adds up over one row at most.
        const int64_t dx = (int64_t{item.bounds.left} << 16) + kFixedOne / 2 - t.dest_x;
        const int64_t dy = (int64_t{item.bounds.top + y} << 16) + kFixedOne / 2 - t.dest_y;
        // The position in the source's own plane at full size, in 16.16: the offset takes it from
        // the source's coordinates to those of its pixels.
        int64_t across =
            ((t.backwards_xx * dx + t.backwards_xy * dy) >> 16) + t.source_x - (int64_t{source.offset_h} << 16);
        int64_t down =
            ((t.backwards_yx * dx + t.backwards_yy * dy) >> 16) + t.source_y - (int64_t{source.offset_v} << 16);
        for (uint32_t& cell : row) {
            // Each level halves the position once: 100 in the source is 50 in level 1 and 25 in
            // level 2.
            const int64_t h = across >> level, v = down >> level;
            if (h < 0 || v < 0 || h >= width || v >= height)
                cell = cells->GetConstValue();
            else if (item.ref_interpolation != kBilinear && !level)
                cell = cells->GetPixel(static_cast<int>(v >> 16), static_cast<int>(h >> 16));
            else
                cell = !is_colour     ? pb_get_tmap_dd(view, Fixed(h), Fixed(v))
                       : shows_hidden ? pb_get_tmap_alpha(view, Fixed(h), Fixed(v))
                                      : pb_get_tmap_alpha_transparent(view, Fixed(h), Fixed(v));
            // Inside the source's bounds the top bits are cleared, beside them they are set. This
            // uses the position at full size, because the area is measured in the source and not
            // in the level that was sampled.
            if (shows_all)
                cell = PtInRect({static_cast<int16_t>(down >> 16), static_cast<int16_t>(across >> 16)}, &area)
                           ? cell & kColourBits
                           : cell | kTopBits;
            // One pixel to the right in the document is the first column of the backwards matrix
            // in the source.
            across += t.backwards_xx;
            down += t.backwards_yx;
        }
        (item.*plane)->pb_put(own.top + y, own.left, RectWidthOf(own), row.data());
    }
}

// From the reference to the document.
place_map places_by(const ref_trans& t) {
    // Works in whole pixels and doubles, not in 16.16. The transform is captured by value, so the
    // map stays good after the layer's own transform has changed.
    return [t](Place at) {
        constexpr double kOne = kFixedOne;
        const double x = at.x - t.source_x / kOne, y = at.y - t.source_y / kOne;
        return Place{(t.forwards_xx * x + t.forwards_xy * y + t.dest_x) / kOne,
                     (t.forwards_yx * x + t.forwards_yy * y + t.dest_y) / kOne};
    };
}

// The source's own paths, or its rectangle.
void compute_reference_frisket(layer& item) {
    // The old paths are freed first, so this can run after each rendering. Only a reference to a
    // plain picture that retains its mask takes over the source's paths; one with a pyramid gets
    // the rectangle.
    const picture& source = *reference_source(&item);
    free_frisket_queue(&item.friskets);
    if (item.ref_kind == kOfPicture && item.ref_retain_mask)
        copy_frisket_queue(&item.friskets, &source.friskets);
    else
        append_frisket(item.friskets, make_rectangle_frisket(own_rect(source, source.bounds)));
    // Feathers are lengths, so they grow with the picture: at 200% a feather of 3 becomes 6.
    const double growth = growth_at({0, 0}, places_by(item.ref_transform));
    for (frisket* path : listed<frisket>(item.friskets)) {
        scale_feather(path, growth);
        // Points go from the source's plane to its coordinates, through the transform into the
        // document, and from there into the layer's plane. Both offsets are needed, since the two
        // planes begin in different places.
        process_frisket(path, [&](CFixedPoint2 own) {
            Fixed point[2] = {own.x + source.offset_h * kFixedOne, own.y + source.offset_v * kFixedOne};
            reference_to_instance(&item.ref_transform, point);
            return CFixedPoint2{point[0] - item.offset_h * kFixedOne, point[1] - item.offset_v * kFixedOne};
        });
    }
    frisket_bounds_queue(&item.friskets, false);
}

// Needs planes that already fit the transform, and both matrices filled. Depth is always taken
// from level 0, because halving makes only colours. The paths are made before the feather is
// applied anew.
void render_reference(layer& item) {
    const WaitCursor wait;
    render_plane(item, &picture::color_plane, level_for(item));
    if (item.depth_plane.valid()) render_plane(item, &picture::depth_plane, 0);
    compute_reference_frisket(item);
    // The source has its own feather in its pixels.
    if (item.feather_state && item.feather != reference_source(&item)->feather)
        new_feather_value(&item, item.feather, false);
}

// Ends the hold on the source and leaves kind 0. Nothing can be rendered from the source
// afterwards, so the pixels have to be final by then.
void release_source(layer& item) {
    item.ref_kind == kOfPyramid ? dispose_pyramid(item.ref_pyramid) : item.ref_source->Dispose();
    item.ref_kind = 0;
    item.ref_source = nullptr;
    item.ref_pyramid = nullptr;
}

// On the page, when the layer's planes have come to begin elsewhere.
void keep_annotations_in_place(layer& item, const picture& before) {
    // The shift is the opposite of the plane's: when its left edge goes from 50 to 40, the
    // annotations move 10 to the right within it.
    translate_annotations(&item, static_cast<int16_t>(before.offset_h - item.offset_h),
                          static_cast<int16_t>(before.offset_v - item.offset_v));
}

// A layer that shows an image layer where it is, linked nowhere; null when memory is short.
layer* with_handles(layer* old) {
    // The bounds are brought up to date first, because the transform is anchored at their corner.
    // With source and destination the same point and identity matrices, the picture starts exactly
    // where the layer was.
    recompute_mask_bounds(old, false);
    ref_trans t = kIdentityTransform;
    t.source_x = t.dest_x = old->bounds.left * kFixedOne;
    t.source_y = t.dest_y = old->bounds.top * kFixedOne;
    layer* made = create_reference(old, t, old->mask_on, false);
    if (!made) return nullptr;
    p32strcpy(made->name, old->name);
    made->properties() = *old;
    made->mask_on = true; // it masks what lies beside the turned picture
    made->feather = old->feather;
    made->feather_state = old->feather_state;
    if (old->note) made->AddNote(old->note.get());
    copy_annotations(made, old);
    keep_annotations_in_place(*made, *old);
    // The new layer's masking is on in any case, so a mask that had no effect on the old layer
    // must be switched off by itself, or it would begin to hide pixels.
    if (old->layer_mask && copy_layer_mask(old, made) && !old->mask_on) made->layer_mask->enabled = false;
    return made;
}

// What floats hidden goes along with the layer, so it gets handles too; the step of undo keeps its own.
void take_along(layer& old, layer& made) {
    // Copies are made so that the old layer keeps its children for undo. A copy that is a
    // reference already goes along as it is, and so does one for which no handles could be made.
    const RecordingPause pause;
    for (cruiser* floating : listed<cruiser>(old.children)) {
        auto* copy = dynamic_cast<layer*>(duplicate_cruiser(floating, &floating->bounds));
        if (!copy) continue;
        if (copy->digital_wet) DigitalWet::DryAll(copy, global_wet_fringe);
        if (layer* shown = copy->is_reference() ? nullptr : with_handles(copy)) copy = shown;
        copy->flags = floating->flags;
        // Inserted behind the last child, which keeps the order of the stack.
        insqueue(made.children.prev, copy);
    }
}

// Fixes the pixels of a reference and cuts it loose from its source. The final rendering, always
// smoothed, has to come before the source is released.
void make_plain(layer* item) {
    item->ref_interpolation = kBilinear;
    redo_reference(item);
    if (item->feather_state && !emptyqueue(&item->friskets))
        item->feather = static_cast<frisket*>(item->friskets.prev)->feather_radius; // has grown with the picture
    release_source(*item);
    if (item->layer_mask) item->layer_mask->original.reset();
    recompute_mask_bounds(item, false);
}

// The transform of what goes along with a layer when that one's changes.
ref_trans carried_along(ref_trans t, const ref_trans& before, const ref_trans& after) {
    // Takes the child's origin and the ends of its two unit vectors back through the old transform
    // and on through the new one; the differences are its new forwards columns. If the parent goes
    // from 100% to 200% about 0, a child at 10 with scale 1 has its points 10 and 11 moved to 20
    // and 22, so its scale is 2. The backwards matrix is still the old one until can_show makes it
    // anew.
    const auto carried = [&](Fixed x, Fixed y) {
        std::array<Fixed, 2> point{x, y};
        instance_to_reference(&before, point.data());
        reference_to_instance(&after, point.data());
        return point;
    };
    const auto [x, y] = carried(t.dest_x, t.dest_y);
    const auto [right_x, right_y] = carried(t.dest_x + t.forwards_xx, t.dest_y + t.forwards_yx);
    const auto [below_x, below_y] = carried(t.dest_x + t.forwards_xy, t.dest_y + t.forwards_yy);
    t.dest_x = x, t.dest_y = y;
    t.forwards_xx = right_x - x, t.forwards_yx = right_y - y;
    t.forwards_xy = below_x - x, t.forwards_yy = below_y - y;
    return t;
}

// Also fills the backwards matrix, which rendering depends on, so a new transform must come
// through here before it is given to a layer.
bool can_show(ref_trans& t, const layer& item) {
    return invert_transform(&t) && transform_fits(t, reference_source(&item)->bounds);
}

// With all that floats on the layer, in the open step of undo.
void change_transform(layer* item, const ref_trans& t) {
    // Expects both matrices filled and the item's own undo already added. The old transform is
    // kept, since mask and children move by the difference between the two.
    const ref_trans before = std::exchange(item->ref_transform, t);
    redo_reference(item);
    transform_layer_mask(*item, places_by(before), places_by(t));
    for (cruiser* floating : listed<cruiser>(item->children)) {
        if (!is_reference_layer(floating)) continue;
        auto* along = static_cast<layer*>(floating);
        ref_trans next = carried_along(along->ref_transform, before, t);
        // A child that could not be shown in its new place stays as it is, while the others still
        // move.
        if (!can_show(next, *along)) continue;
        // Added before the interpolation and the transform change, as the undo item copies them
        // when it is made.
        if (open_undo_step) add_ref_trans_swap(along);
        along->ref_interpolation = item->ref_interpolation;
        change_transform(along, next);
    }
}

// Swaps the layers within one step of undo. The new one is linked beside the old while that is
// still in the list, and so takes its place in the stack. Both areas are invalidated, since the
// two layers need not cover the same pixels.
void replace_layer(canvas* doc, layer* old, layer* made, int16_t token) {
    made->flags = old->flags;
    item_was_replaced(old, made);
    init_operations_undo(token);
    inval_floating_selection(doc, old);
    insqueue(old, made);
    add_undo_insert(made, nullptr);
    add_undo_delete(old, nullptr);
    done_with_undo();
    old->selected = false;
    select_floater(doc, made, {.show_tool_state = true});
    inval_floating_selection(doc, made);
    recompute_group_rects(doc);
    doc->dirty = true;
    rec_token(token);
}

} // namespace

void reference_to_instance(const ref_trans* t, Fixed* point) {
    // Both differences are taken before the point is written, as it is changed in place. With a
    // scale of 2, source 10 and destination 100, x = 13 becomes 2 * 3 + 100 = 106.
    const Fixed dx = point[0] - t->source_x, dy = point[1] - t->source_y;
    point[0] = FixedProduct(t->forwards_xx, dx) + FixedProduct(t->forwards_xy, dy) + t->dest_x;
    point[1] = FixedProduct(t->forwards_yx, dx) + FixedProduct(t->forwards_yy, dy) + t->dest_y;
}

void instance_to_reference(const ref_trans* t, Fixed* point) {
    const Fixed dx = point[0] - t->dest_x, dy = point[1] - t->dest_y;
    point[0] = FixedProduct(t->backwards_xx, dx) + FixedProduct(t->backwards_xy, dy) + t->source_x;
    point[1] = FixedProduct(t->backwards_yx, dx) + FixedProduct(t->backwards_yy, dy) + t->source_y;
}

// The determinant stays unrounded: that of a picture at a few percent has hardly a digit in 16.16.
bool invert_transform(ref_trans* t) {
    // Scaled like a 16.16 number but kept as a double. At 50% both diagonal entries are 32768 and
    // this is 16384, which makes each inverse entry 131072, or 2.0.
    const double determinant =
        (double(t->forwards_xx) * t->forwards_yy - double(t->forwards_xy) * t->forwards_yx) / kFixedOne;
    const double largest = std::max({std::abs(double(t->forwards_xx)), std::abs(double(t->forwards_xy)),
                                     std::abs(double(t->forwards_yx)), std::abs(double(t->forwards_yy))});
    // Refuses an inverse whose entries would not fit in 16.16. Written as a negation, it also
    // catches the matrix of all zeros, where 0 < 0 fails. It stands before the first write, so a
    // refused transform is unchanged.
    if (!(largest < std::abs(determinant) * INT16_MAX)) return false;
    const auto entry = [determinant](Fixed value) { return Truncate(value / determinant * kFixedOne); };
    t->backwards_xx = entry(t->forwards_yy);
    t->backwards_xy = -entry(t->forwards_xy);
    t->backwards_yx = -entry(t->forwards_yx);
    t->backwards_yy = entry(t->forwards_xx);
    return true;
}

// Looks only at the forwards matrix and the two anchor points, so it can be asked before the
// planes are made.
bool transform_fits(const ref_trans& t, const Rect& source) {
    return std::ranges::all_of(extents_of(source, t), [](double edge) { return std::abs(edge) < kLargestSide + 1; });
}

bool standard_xform_to_transform(const standard_xform* s, ref_trans* t) {
    constexpr Fract kHardly = kFractOne >> 12;
    // The angle counts against the direction of the matrix, because y grows downwards: a positive
    // angle turns the picture counterclockwise. The upright side stands a quarter turn from the
    // base, plus the slant.
    const Fixed turn = -s->angle, upright = turn + s->slant + kFixedTurn / 4;
    const Fract shortening = FracCos(s->slant);
    // Near a quarter turn the division below would run out of range, so a cosine under 1/4096 is
    // refused before anything is written.
    if (std::abs(shortening) < kHardly) return false;
    const auto times = [](Fixed value, Fract factor) { return Truncate(double(value) * factor / kFractOne); };
    // The slanted side is lengthened by 1 / cos(slant), which keeps the height measured at right
    // angles to the base: at 45 degrees the side is about 1.41 times v_scale.
    const auto slanted = [&](Fract factor) {
        return Truncate(double(times(s->v_scale, factor)) / shortening * kFractOne);
    };
    t->forwards_xx = times(s->h_scale, FracCos(turn));
    t->forwards_yx = times(s->h_scale, FracSin(turn));
    t->forwards_xy = slanted(FracCos(upright));
    t->forwards_yy = slanted(FracSin(upright));
    invert_transform(t);
    return true;
}

// Goes through half turns in 16.16: 90 degrees is 32768, half of kFixedTurn / 2, and 180 gives
// exactly kFixedTurn / 2.
Fixed radians_of(double degrees) { return FixedProduct(Truncate(degrees / 180 * kFixedOne + 0.5), kFixedTurn / 2); }

// standard_xform_to_transform backwards.
plain_transform plain_form(const ref_trans& t) {
    constexpr double kQuarter = std::numbers::pi / 2, kDegree = std::numbers::pi / 180;
    const double turn = std::atan2(t.forwards_yx, t.forwards_xx);
    double slant = std::remainder(std::atan2(t.forwards_yy, t.forwards_xy) - turn - kQuarter, 4 * kQuarter);
    // An upright side more than a quarter turn off its place means a negative height. With
    // forwards_yy at -1 and the rest as in the identity, the slant comes out as -180 degrees; half
    // a turn is taken off, and the result is slant 0 and height -100.
    const bool mirrored = std::abs(slant) > kQuarter;
    if (mirrored) slant -= std::copysign(2 * kQuarter, slant);
    const double height = std::hypot(t.forwards_xy, t.forwards_yy) * std::cos(slant);
    constexpr double kPercent = kFixedOne / 100.0;
    // Subtracting from 0 instead of negating keeps an unturned picture from having an angle of -0.
    return {std::hypot(t.forwards_xx, t.forwards_yx) / kPercent, (mirrored ? -height : height) / kPercent,
            slant / kDegree, 0 - turn / kDegree};
}

picture* reference_source(const layer* item) {
    return item->ref_kind == kOfPyramid ? item->ref_pyramid->levels.front() : item->ref_source;
}

// Joins the place of the picture with what its feathered paths cover beyond it, as far as the
// planes reach. Without such an overlap the picture's place alone remains.
void fit_reference_bounds(layer* item) {
    item->bounds = place_of(*reference_source(item), item->ref_transform);
    const Rect planes = item->whole();
    Rect feathered;
    if (!SectRect(&item->selection_bounds, &planes, &feathered)) return;
    OffsetRect(&feathered, item->offset_h, item->offset_v);
    UnionRect(&item->bounds, &feathered, &item->bounds);
}

layer* current_reference() {
    cruiser* item = canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr;
    return is_reference_layer(item) ? static_cast<layer*>(item) : nullptr;
}

layer* create_reference(picture* source, const ref_trans& t, bool retain_mask, bool use_pyramid) {
    // Comes before the use count is raised, so a failure leaves the source as it was. The
    // transform must bring its backwards matrix along; it isn't made here.
    layer* item = planes_for(*source, t);
    if (!item) return nullptr;
    ++source->use_count;
    item->ref_kind = use_pyramid ? kOfPyramid : kOfPicture;
    use_pyramid ? void(item->ref_pyramid = multi_res_image(source)) : void(item->ref_source = source);
    item->ref_transform = t;
    item->ref_retain_mask = retain_mask;
    item->ref_shown = 1;
    item->ref_interpolation = kBilinear;
    item->mask_on = true;
    item->opacity = UINT16_MAX;
    // Reads nearly all the fields set above, so it has to come after them.
    render_reference(*item);
    return item;
}

// Gives each reference in the copy a duplicate of the layer it shows, and lets go of the shared
// one. Pyramids and sources that are not layers stay shared, as does a source that can't be
// duplicated.
void take_sources_along(cruiser* copy) {
    for (cruiser* each : with_members(copy)) {
        auto* item = dynamic_cast<layer*>(each);
        auto* shared = item && item->ref_kind == kOfPicture ? dynamic_cast<layer*>(item->ref_source) : nullptr;
        auto* own = shared ? dynamic_cast<layer*>(duplicate_cruiser(shared, &shared->bounds)) : nullptr;
        if (!own) continue;
        own->use_count = 1;
        item->ref_source = own;
        shared->Dispose();
    }
}

void redo_reference(layer* item) {
    if (!item->is_reference()) return;
    // New planes are made first and then exchanged, so the layer keeps its identity and pointers
    // to it stay good. When they can't be made it beeps and keeps its old pixels, though the
    // transform is already the new one.
    layer* made = planes_for(*reference_source(item), item->ref_transform);
    if (!made) return SysBeep(1);
    exchange_planes_and_place(*item, *made);
    keep_annotations_in_place(*item, *made);
    dispose_cruiser(made);
    render_reference(*item);
}

bool set_reference_transform(layer* item, ref_trans t, bool retain_mask, int16_t interpolation, int16_t command) {
    canvas* doc = canvas::main_buffer;
    // Asked before undo is opened, so a refused transform changes nothing. It also completes the
    // local copy of t with the backwards matrix.
    if (!can_show(t, *item)) return false;
    if (init_operations_undo(command)) add_ref_trans_swap(item);
    // Once here for the old place and once after the change for the new one.
    inval_floating_selection(doc, item);
    item->ref_retain_mask = retain_mask;
    // Whatever is not bilinear counts as nearest.
    item->ref_interpolation = interpolation == kBilinear ? kBilinear : kNearest;
    item->mask_on = true;
    change_transform(item, t);
    done_with_undo();
    recompute_group_rects(doc);
    inval_floating_selection(doc, item);
    doc->dirty = true;
    return true;
}

void floater_to_reference() {
    canvas* doc = canvas::main_buffer;
    cruiser* chosen = doc ? doc->current_layer : nullptr;
    if (!chosen) return;
    if (is_locked(chosen)) return show_hint(LayerHint::Locked);
    // What was cut from a layer gets handles of its own; what floats on the chosen layer goes with it.
    auto* old = dynamic_cast<layer*>(as_container(chosen) ? settle_floaters(doc, chosen) : chosen);
    if (!old || old->is_reference()) return;
    // Drying and replacing are two steps of undo; this joins them into one for the user.
    const CMetaUndo one_step(doc, L"Undo", L"Free Transform");
    if (old->digital_wet && !old->digital_wet->AllDry()) {
        const RecordingPause pause;
        save_floating_for_undo(doc, old, nullptr, token_free_transform);
        DigitalWet::DryAll(old, global_wet_fringe);
        done_with_undo();
    }
    old->use_count = std::max<int16_t>(old->use_count, 1); // the step of undo will hold it too
    layer* made = with_handles(old);
    if (!made) return void(stop_alert(kNoMemoryMessage));
    // The children are added before the new layer enters the document, so it arrives complete.
    take_along(*old, *made);
    set_tool(ToolNumber::LayerAdjuster);
    replace_layer(doc, old, made, token_free_transform);
}

void reference_to_floater(layer* item) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !is_reference_layer(item)) return;
    // The work is done on a copy, and the reference itself stays intact for undo.
    auto* copy = static_cast<layer*>(duplicate_cruiser(item, &item->bounds));
    if (!copy) return;
    make_plain(copy);
    for (cruiser* floating : listed<cruiser>(copy->children))
        if (is_reference_layer(floating)) make_plain(static_cast<layer*>(floating));
    replace_layer(doc, item, copy, token_commit_transform);
}

bool commit_current_reference() {
    layer* item = current_reference();
    if (item && chosen_layers_are_free()) reference_to_floater(item);
    // True also when a locked layer was left alone: it only tells whether there was a reference.
    return item;
}

// --- Undo

namespace {

// Holds the state that is not in force. Replaying swaps it with the layer's, so one item serves
// both undo and redo, and the layer is rendered again from its source instead of keeping pixels.
// Children carried along have items of their own.
struct reference_transform : undo_item {
    layer* item;
    ref_trans transform;
    int16_t interpolation, shown;
    bool retain_mask;

    explicit reference_transform(layer* item)
        : item(item), transform(item->ref_transform), interpolation(item->ref_interpolation), shown(item->ref_shown),
          retain_mask(item->ref_retain_mask) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(transform, item->ref_transform);
        std::swap(interpolation, item->ref_interpolation);
        std::swap(shown, item->ref_shown);
        std::swap(retain_mask, item->ref_retain_mask);
        redo_reference(item);
    }
};

} // namespace

void add_ref_trans_swap(cruiser* item) {
    add_undo_item(std::make_unique<reference_transform>(static_cast<layer*>(item)));
}

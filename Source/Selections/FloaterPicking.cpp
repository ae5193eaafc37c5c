/*
 * Finds which layers lie under a point or within a dragged box, selects them, limits and carries
 * out moves, and leaves copies behind. The point tests share one walk from the top down,
 * for_pickable_items, which asks hit_on about pixels, outlines or letters and offers a closed
 * group in place of its member. Selecting works on the selected flags in the tree of the current
 * document, after which redo_floating_picture has to run before current_layer is read. A move is
 * first cut down by reachable_move, since add_delta_group applies whatever it is given.
 */
#include "Source/Selections/FloaterPicking.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Menus/Menus.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/Tracking.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"

// Once set, it makes option_copy_proc return at once without trying again. That function never
// clears it after a failure, so its caller has to before a new attempt.
bool copy_memory_error = false;

void deselect_all_floaters(cruiser_group* group) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        if (std::exchange(item->selected, false)) inval_layer_choice(canvas::main_buffer, item);
        // Goes down into groups that were not selected too, as a member can be selected on its
        // own.
        if (cruiser_group* container = as_container(item)) deselect_all_floaters(container);
    }
}

namespace {

// The planes of a layer span it and the page, and their sides have 16 bits. How far it can go of what is wished.
int16_t reachable(int wish, int page_end, int start, int end) {
    constexpr int kLongest = INT16_MAX - 4 * kTileSide; // without the margins
    // Zero always stays within the range, so a layer that is already too far out can come back but
    // go no further. With kLongest taken as 30000, a page end of 1000 and a start of 100, back is
    // -29100: the start lands on -29000, and from there to the page end is just 30000.
    const int back = std::min(0, page_end - kLongest - start), forth = std::max(0, kLongest - end);
    // The planes go along before they are cut, so that their corner has to stay within 16 bits too.
    return static_cast<int16_t>(std::clamp(wish, std::max(back, -kLongest), std::min(forth, kLongest)));
}

} // namespace

Point reachable_move(const canvas& doc, cruiser& item, Point wish) {
    const Rect &page = doc.bounds, own = bounds_with_members(&item);
    return {.v = reachable(wish.v, page.bottom, own.top, own.bottom),
            .h = reachable(wish.h, page.right, own.left, own.right)};
}

// Each step can only bring the wish nearer to zero, so what suits a later layer still suits the
// earlier ones, and one distance holds for the whole selection. With nothing selected the wish
// comes back as it was.
Point reachable_move(const canvas& doc, Point wish) {
    for (cruiser* item : selected_floaters())
        wish = reachable_move(doc, *item, wish);
    return wish;
}

// Moves everything that keeps a place of its own, so that bounds, mask, outline, wet paint and
// transform stay in register. The sums are cut to 16 bits without a check, so the distance must
// have gone through reachable_move. Members go along with their group; a caller that passes both
// would move the member twice.
void add_delta_group(cruiser* item, int16_t dh, int16_t dv) {
    item->offset_h = static_cast<int16_t>(item->offset_h + dh);
    item->offset_v = static_cast<int16_t>(item->offset_v + dv);
    OffsetRect(&item->bounds, dh, dv);
    if (item->layer_mask) OffsetRect(&item->layer_mask->mask_rect, dh, dv);

    const Fixed by[2] = {dh * kFixedOne, dv * kFixedOne};
    if (item->kind == CruiserKind::Shape) translate_shape(static_cast<shape*>(item), by);
    if (item->kind == CruiserKind::Text) translate_text(static_cast<text_cruiser*>(item), by);
    if (item->has_pixels()) {
        auto* moved = static_cast<layer*>(item);
        if (moved->digital_wet) moved->digital_wet->Translate(dh, dv);
        normalize_layer_border(moved);
        moved->ref_transform.dest_x += by[0];
        moved->ref_transform.dest_y += by[1];
    }
    if (const canvas* doc = canvas::main_buffer) layer_mask_cover_oversize(item, doc->bounds);
    item->SetCacheDirty(true);
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children))
            add_delta_group(member, dh, dv);
}

// --- Picking

namespace {

// Only text gives a shadow; shapes and pixels answer body or none.
enum class Hit { none, body, shadow };

// `wet`: with the watercolour that is still wet.
uint32_t top_byte_at(picture& p, Point at, bool wet) {
    // From document coordinates to those of the picture: with offset_h at 50, a point at 60 reads
    // column 10. Places outside the planes read as kUnselected.
    const int h = at.h - p.offset_h, v = at.v - p.offset_v;
    if (h < 0 || v < 0 || h >= p.width || v >= p.height) return kUnselected;
    uint32_t pixel = p.color_plane->GetPixel(v, h);
    if (wet) get_wet_combined(&p, static_cast<int16_t>(v), static_cast<int16_t>(h), 1, &pixel);
    return top_byte(pixel);
}

bool hits_pixels(layer& item, const DocEvent& e, bool wet) {
    if (item.opacity == 0) return false;
    // With the mask off or itself on view, the pixels are not asked, and the whole of the bounds
    // counts.
    if (!item.mask_on || item.view_mask) return true;
    if (top_byte_at(item, e.docPoint, wet) == (item.mask_inverted ? 0 : kUnselected)) return false;
    // The sense is the reverse of the layer's own mask: without inversion, 0 in the document is a
    // miss here, while kUnselected is the miss above. Partial values hit in both.
    return !item.selection_masks ||
           top_byte_at(*e.canvas, e.docPoint, false) != (item.selection_inverted ? kUnselected : 0);
}

bool hits_shape(shape* item, const DocEvent& e) {
    const fixed_pair point = picture_place(e);
    if (item->is_filled() && pt_in_shape(point, item)) return true;
    if (item->is_stroked() && pt_in_outline(point, item)) return true;
    // A shape with neither fill nor stroke has no paint to hit, so its bare outline is tested
    // instead.
    return !item->is_filled() && !item->is_stroked() && pt_hit_shape(point, item, *e.area);
}

Hit hit_on_text(text_cruiser* item, const DocEvent& e) {
    constexpr int kDenseShadow = 40;
    const text_coverage at = text_coverage_at(item, e.localPoint);
    if (at.body_above) return at.body ? Hit::body : at.shadow ? Hit::shadow : Hit::none;
    // Where the shadow lies on top, it wins only above kDenseShadow. Shadow 41 over body 200 gives
    // shadow, 30 over 200 gives body, and 30 with no body gives none.
    return at.shadow > kDenseShadow ? Hit::shadow : at.body ? Hit::body : Hit::none;
}

// The cheap tests on bounds and mask come first. Whatever is neither text nor shape is cast to a
// layer, so a group must not be passed.
Hit hit_on(cruiser* item, const DocEvent& e, bool wet = true) {
    if (!PtInRect(e.docPoint, &item->bounds)) return Hit::none;
    if (const layer_mask* mask = mask_in_force(item); mask && !mask->ValueAt(e.docPoint)) return Hit::none;
    if (item->kind == CruiserKind::Text) return hit_on_text(static_cast<text_cruiser*>(item), e);
    const bool hit = item->kind == CruiserKind::Shape ? hits_shape(static_cast<shape*>(item), e)
                                                      : hits_pixels(*static_cast<layer*>(item), e, wet);
    return hit ? Hit::body : Hit::none;
}

// From the top down, until the visitor answers true; it gets the closed group that stands for the item, or the item.
template <typename Visit>
void for_pickable_items(canvas* doc, Visit visit) {
    CruiserIterator walk(&doc->children, false, false);
    while (cruiser* item = walk.prev_item()) {
        cruiser* closed = walk.find_enclosing_closed_group(nullptr);
        // Hidden and locked items are passed over, not treated as obstacles, so that a click
        // reaches what lies below them.
        if (item->is_hidden() || is_locked(item) || (closed && is_locked(closed))) continue;
        if (visit(item, closed ? closed : item)) return;
    }
}

// Open groups are entered and closed ones taken whole. Touching the box is enough. Without toggle
// it only adds: what was selected outside the box stays so.
void pick_within(cruiser_group* group, const Rect& box, bool toggle) {
    for (cruiser* item : listed<cruiser>(group->children)) {
        if (item->kind == CruiserKind::Group && item->open) {
            pick_within(as_container(item), box, toggle);
            continue;
        }
        Rect covered;
        compute_item_rect(item, &covered);
        if (item->flags & (kCruiserHidden | kCruiserLocked) || !SectRect(&covered, &box, &covered)) continue;
        item->selected = !toggle || !item->selected;
        item->selected ? select_all_control_points_in(item) : deselect_all_control_points_in(item);
        inval_layer_choice(canvas::main_buffer, item);
    }
}

} // namespace

// Without automatic selection the current layer is the answer wherever the point lies; only a text
// is then tested, for its shadow. Inside a closed group the group is returned, and the shadow flag
// stays false.
cruiser* floater_hit_test(const DocEvent& e, bool* on_text_shadow) {
    cruiser* picked = prefs.auto_select_layer ? nullptr : e.canvas->current_layer;
    Hit hit = picked && picked->kind == CruiserKind::Text ? hit_on(picked, e) : Hit::none;
    if (!picked)
        for_pickable_items(e.canvas, [&](cruiser* item, cruiser* shown) {
            if ((hit = hit_on(item, e)) != Hit::none) picked = shown;
            return picked != nullptr;
        });
    if (on_text_shadow) *on_text_shadow = hit == Hit::shadow && picked->kind == CruiserKind::Text;
    return picked;
}

// The first item hit ends the walk, so a text covered by another layer is not found. A text within
// a closed group ends it too, but gives null.
cruiser* text_hit_test(const DocEvent& e) {
    cruiser* picked = nullptr;
    for_pickable_items(e.canvas, [&](cruiser* item, const cruiser* shown) {
        const bool in_text = is_in_text_box(item, e);
        if (in_text && item == shown) picked = item;
        return in_text || hit_on(item, e, false) != Hit::none; // letters are taken up through a wet wash
    });
    return picked;
}

// Lists the items themselves from the top down, even those in closed groups; the visitor answers
// false to keep the walk going.
std::vector<cruiser*> floaters_at(const DocEvent& e) {
    std::vector<cruiser*> items;
    for_pickable_items(e.canvas, [&](cruiser* item, cruiser*) {
        if (hit_on(item, e) != Hit::none) items.push_back(item);
        return false;
    });
    return items;
}

void append_menu_with_floaters(const std::vector<cruiser*>& items, MenuRef menu) {
    for (const cruiser* item : items)
        AppendMenuItemText(menu, item->name);
    // Comes after the layers, so that in a menu that was empty, entry n stands for items[n - 1]
    // and the last one for this name.
    constexpr int16_t kCanvas = 123;
    Str255 name;
    GetIndString(name, kTextList, kCanvas);
    AppendMenuItemText(menu, name);
}

void pick_floaters_within(cruiser_group* group, const Rect& box, bool toggle) {
    pick_within(group, box, toggle);
    // For any other group only the selection changes; the current layer is not worked out anew and
    // nothing is recorded.
    if (group != canvas::main_buffer) return;
    redo_floating_picture();
    if (canvas::main_buffer->current_layer) rec_item_selection_path(false);
}

void floaters_rt_select_down(const DocEvent& e) {
    constexpr int kSlop = 2;
    Rect box;
    Point last = e.localPoint;
    const bool followed = track_in_area(*e.area, [&](Point local) {
        snap_to_guides(e.canvas, &local);
        Point at;
        e.area->window_point_to_picture_point(last = local, &at);
        Pt2Rect(e.docPoint, at, &box);
        xor_marquee(*e.area, &box, false);
    });
    if (!followed) return;
    xor_marquee(*e.area, &box, true);
    // Compared in the view's coordinates, so the slop does not depend on the zoom.
    if (AreOnePlace(last, e.localPoint, kSlop)) return;
    // A Rect leaves out its right and bottom edges. A drag from 10 to 20 covers columns 10 to 19
    // until this adds 20, and a straight drag would otherwise give an empty box that meets
    // nothing.
    ++box.right;
    ++box.bottom;
    const SavedStateGuard guard(e.canvas);
    pick_floaters_within(e.canvas, box, e.modifiers & shiftKey);
    if (!e.canvas->current_layer) show_hint(LayerHint::CanvasStays);
}

void force_floating_tool() {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::CurrentTool();
    // Relies on the order of the tool numbers: whatever lies from LayerAdjuster to Lasso is kept.
    if (tool < ToolNumber::LayerAdjuster || tool > ToolNumber::Lasso) set_tool(ToolNumber::LayerAdjuster);
}

// The copy takes over the selection from the item and its members. It becomes current only if one
// of them was; otherwise the current layer remains.
void option_copy_proc(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    cruiser* copy = copy_memory_error ? nullptr : duplicate_cruiser(item, &item->bounds);
    if ((copy_memory_error = !copy)) return;
    insqueue(item, copy);
    add_undo_insert(copy, nullptr);
    for (cruiser* each : with_members(item)) { // a piece of it may be chosen, too
        each->selected = false;
        if (doc->current_layer == each) set_floating_picture(doc, copy);
    }
    deselect_all_control_points_in(item);
    copy->selected = true;
    leave_next_text(item, copy);
    inval_floating_selection(doc, copy);
}

/*
 * Moves the selected layers so that their edges or centres meet those of one rectangle around them
 * all. align_proc measures every item first, since the rectangle must be known before anything
 * moves, and then moves them within one step of undo. align_layers adds the recording, and both
 * the dialog and a played script go through it. Edges are held in 16.16, so shapes can move by
 * parts of a pixel, while other items move by whole ones.
 */
#include "Source/CanvasOps/Layers/Align.h"

#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"

namespace {

using Edges = std::array<int64_t, 4>; // left, top, right, bottom in 16.16

// Image layers count by what is seen of them, shapes by their exact outline.
Edges extent_of(cruiser* item) {
    Rect r;
    compute_item_rect(item, &r);
    if (const auto* path = dynamic_cast<shape*>(item))
        return {path->bounds_fixed[0], path->bounds_fixed[1], path->bounds_fixed[2], path->bounds_fixed[3]};
    const layer_mask* mask = mask_in_force(item);
    // Without a mask or pixels of its own an item keeps the rectangle from compute_item_rect.
    if (auto* image = dynamic_cast<picture*>(item); image && (mask || item->has_pixels()))
        compute_minimum_picture_bounds(image, &r, mask);
    return {r.left * kFixedOne, r.top * kFixedOne, r.right * kFixedOne, r.bottom * kFixedOne};
}

Edges with_wings(shape* path, const Edges& outline) {
    Fixed wings[4];
    shape_wing_rect(path, wings);
    return {std::min<int64_t>(outline[0], wings[0]), std::min<int64_t>(outline[1], wings[1]),
            std::max<int64_t>(outline[2], wings[2]), std::max<int64_t>(outline[3], wings[3])};
}

Fixed distance(const Edges& common, const Edges& own, int axis, int16_t justification) {
    // Centring takes the mean of the two outer distances. With common edges 0 and 100 and own ones
    // 10 and 30 these are -10 and 70, so the item moves by 30, to 40 and 60. A justification out
    // of range is clamped, and kAlignNone gives 0.
    const int64_t start = common[axis] - own[axis], end = common[axis + 2] - own[axis + 2];
    const int64_t distances[] = {start, (start + end) / 2, end, 0};
    return static_cast<Fixed>(distances[std::clamp<int16_t>(justification, kAlignStart, kAlignNone)]);
}

struct alignment {
    int16_t h_just = kAlignNone, v_just = kAlignNone;
};
constexpr token_field kAlignment[] = {{"h_just", kShortField, offsetof(alignment, h_just), 0, 3, {106}},
                                      {"v_just", kShortField, offsetof(alignment, v_just), 0, 3, {0, list_row::kNone}}};

} // namespace

void align_proc(int16_t h_just, int16_t v_just) {
    canvas* doc = canvas::main_buffer;
    if (!chosen_layers_are_free()) return;
    std::vector<std::pair<cruiser*, Edges>> items;
    Edges common{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (cruiser* item : selected_floaters()) {
        if (item->kind == CruiserKind::Text) continue;
        // own is a copy: the wings widen it for the common rectangle, while items keeps the bare
        // outline, by which the shape is moved.
        Edges own = items.emplace_back(item, extent_of(item)).second;
        if (auto* path = dynamic_cast<shape*>(item)) own = with_wings(path, own);
        for (const int axis : {0, 1}) {
            // Rounded outwards to whole pixels: a left edge at 10.25 counts as 10, a right one at
            // 20.25 as 21.
            common[axis] = std::min(common[axis], own[axis] >> 16 << 16);
            common[axis + 2] = std::max(common[axis + 2], (own[axis + 2] + kFixedOne - 1) >> 16 << 16);
        }
    }
    // With nothing to move no step is opened, so that undo gets no empty one.
    if (items.empty() || !init_operations_undo(token_align)) return;
    for (const auto& [item, own] : items) {
        const Fixed by[2] = {distance(common, own, 0, h_just), distance(common, own, 1, v_just)};
        if (auto* path = dynamic_cast<shape*>(item)) {
            inval_floating_selection(doc, path);
            add_undo_trans_fixed(path, by[0], by[1]);
            // Taken before translate_shape changes the bounds, because the mask follows by the
            // difference.
            const Rect before = path->bounds;
            translate_shape(path, by);
            layer_mask_follow(path, before);
            inval_floating_selection(doc, path);
        } else {
            // Both rectangles have whole edges here, so only centring can leave half a pixel. The
            // division drops it towards zero: 30.5 becomes 30, -30.5 becomes -30.
            const auto dh = static_cast<int16_t>(by[0] / kFixedOne), dv = static_cast<int16_t>(by[1] / kFixedOne);
            add_undo_trans(item, dh, dv);
            move_floater(item, dh, dv);
        }
    }
    done_with_undo();
    recompute_group_rects(doc);
    doc->dirty = true;
}

void align_layers(int16_t h_just, int16_t v_just) {
    align_proc(h_just, v_just);
    const alignment values{h_just, v_just};
    rec_fields(token_align, kAlignment, &values);
}

void CMDAlign(const CMDParams&) {
    constexpr int16_t kDialog = 1336, kAcross = 3, kDown = 4, kAcrossMenu = 1336, kDownMenu = 1335;
    // Static, so that the dialog opens with the last values. Menus count from 1, hence the 1 taken
    // off before aligning.
    static int16_t across = kAlignStart + 1, down = kAlignNone + 1; // as menus count
    constexpr int16_t kTextsStay = 311;
    if (!canvas::main_buffer) return;
    const std::vector<cruiser*> chosen = selected_floaters();
    const auto texts = std::ranges::count(chosen, CruiserKind::Text, &cruiser::kind);
    // Texts do not count: two layers and a text go on, one layer and two texts only bring the
    // hint.
    if (std::ssize(chosen) - texts < 2) return texts ? show_hint(kTextsStay) : void();
    FormDialog asking(kDialog);
    asking.AddPopup(kAcross, kAcrossMenu, across);
    asking.AddPopup(kDown, kDownMenu, down);
    if (!asking.DoModal()) return;
    align_layers(static_cast<int16_t>(across - 1), static_cast<int16_t>(down - 1));
    if (texts) show_hint(kTextsStay);
}

bool proc_align(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    alignment values;
    if (!handle_fields(token_align, kAlignment, &values, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) align_layers(values.h_just, values.v_just);
    return true;
}

/*
 * Scales, turns, slants and duplicates the selected shapes, under the pointer or from a script.
 * For the first three, a small value type maps one point, and a Transformer copies the selected
 * shapes and applies that map to them. Apply may run many times, each time from the untouched
 * copies, while TakeMasks must run once, after the last Apply. A drag records the value it applied
 * last, and the matching proc_ functions read those fields back. Duplicating goes another way:
 * copies of the items are inserted and then placed by dup_transform.
 */
#include "Source/Shapes/ShapeTransforms.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/MaskTransform.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/Display/CanvasDisplay.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeEdit.h"

#include <optional>

namespace {

// Scales about the anchor, with a 16.16 factor for each axis; an axis whose apply flag is 0 keeps
// its distance. With the anchor at x 100 and a factor of 1.5, x 140 becomes 100 + 40 * 1.5 = 160.
struct adjustment {
    int16_t x_apply = 0, y_apply = 0;
    fixed_pair factor, anchor;

    fixed_pair operator()(fixed_pair p) const {
        const fixed_pair d = p - anchor;
        return anchor + fixed_pair(x_apply ? FixedProduct(d[0], factor[0]) : d[0],
                                   y_apply ? FixedProduct(d[1], factor[1]) : d[1]);
    }
};
// The matrix is in 2.30 numbers and ordered by source: m[0] and m[1] are what x gives to the new x
// and y, m[2] and m[3] what y gives. In skew, m[1] and m[2] have each other's part.
struct rotation {
    Fract m[4] = {};
    fixed_pair anchor;

    fixed_pair operator()(fixed_pair p) const {
        const fixed_pair d = p - anchor;
        // The factor has 30 fraction bits, so FixedProduct, made for 16, won't do. Dividing the
        // double by kFractOne gives a 16.16 distance again.
        const auto times = [](Fixed v, Fract k) { return Truncate(1.0 * v * k / kFractOne); };
        return anchor + fixed_pair(times(d[0], m[0]), times(d[0], m[1])) +
               fixed_pair(times(d[1], m[2]), times(d[1], m[3]));
    }
};
// Starts as the identity, so a caller only adds its slant. The new x is dx * m[0] + dy * m[1], the
// new y dx * m[2] + dy * m[3], all in 16.16.
struct skew {
    Fixed m[4] = {kFixedOne, 0, 0, kFixedOne};
    fixed_pair anchor;

    fixed_pair operator()(fixed_pair p) const {
        const fixed_pair d = p - anchor;
        return anchor + fixed_pair(FixedProduct(d[0], m[0]), FixedProduct(d[0], m[2])) +
               fixed_pair(FixedProduct(d[1], m[1]), FixedProduct(d[1], m[3]));
    }
};

constexpr token_field real_field(const char* keyword, size_t offset, int16_t label) {
    return {keyword, kFixedField, offset, 1, 0, {label}, false, "%8.5f"};
}
// The second half of a pair is reached by adding sizeof(Fixed), so a fixed_pair has to stay two
// adjacent Fixed values, x first.
constexpr token_field kAdjustFields[] = {{"x_apply", kShortField, offsetof(adjustment, x_apply), 0, 1, {345}},
                                         {"y_apply", kShortField, offsetof(adjustment, y_apply), 0, 1, {345}},
                                         real_field("x_factor", offsetof(adjustment, factor), 345),
                                         real_field("y_factor", offsetof(adjustment, factor) + sizeof(Fixed), 346),
                                         real_field("anchor_x", offsetof(adjustment, anchor), 347),
                                         real_field("anchor_y", offsetof(adjustment, anchor) + sizeof(Fixed), 348)};
// Plain byte offsets: four matrix numbers of 4 bytes, then the anchor at 16 and 20. They serve
// rotation, skew and the array in proc_shape_rots alike, so none of these can change its layout
// alone.
constexpr token_field kMatrixFields[] = {real_field("matrix_xx", 0, 345), real_field("matrix_xy", 4, 346),
                                         real_field("matrix_yx", 8, 347), real_field("matrix_yy", 12, 348),
                                         real_field("anchor_x", 16, 347), real_field("anchor_y", 20, 348)};

// Every step starts from untouched copies of the selected shapes, so that errors don't add up.
class Transformer {
public:
    // A shape that can't be copied gets no entry in references and stays where it is, though its
    // bounds still count for the handles.
    explicit Transformer(int16_t command) : command(command) {
        null_bounds(bounds);
        for_each_selected_shape([&](shape* item) {
            if (shape* copy = copyshape(item)) references.emplace_back(item, copy);
            add_bounds_to_bounds(item->bounds_fixed, bounds);
        });
    }
    ~Transformer() {
        for (const auto& [live, original] : references)
            path_changed(live);
    }

    // Handle 3 is column 1, row 0: the middle of the top side. The mask wraps the number, so
    // adding 4 gives the opposite handle, as 6 + 4 gives 2. The bounds are taken once, in the
    // constructor, so the handles keep their starting places during a drag.
    fixed_pair Handle(int number) const {
        static constexpr int kColumn[] = {0, 0, 0, 1, 2, 2, 2, 1}, kRow[] = {2, 1, 0, 0, 0, 1, 2, 2};
        const fixed_pair least(bounds[0], bounds[1]), most(bounds[2], bounds[3]),
            places[] = {least, halfway(least, most), most};
        return {places[kColumn[number & 7]][0], places[kRow[number & 7]][1]};
    }
    fixed_pair Size() const { return Handle(6) - Handle(2); }

    // Returns what has changed of the picture.
    Rect Apply(const point_function& map) {
        // Undo records are begun with the first real change, so a click that moves nothing leaves
        // none.
        if (!std::exchange(begun, true)) Begin();
        Rect changed;
        for (const auto& [live, original] : references) {
            // The old bounds are added before the points change and the new ones after, so that
            // the redraw also clears the place the shape has left.
            UnionRect(&changed, &live->bounds, &changed);
            Restore(live, original.get());
            map_shape(live, map);
            shape_bounds(live);
            live->SetCacheDirty(true);
            UnionRect(&changed, &live->bounds, &changed);
        }
        // A group's rectangle follows from its members, so it is computed only after all shapes
        // have moved.
        for (cruiser* item : selected_items())
            if (item->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(item));
        return changed;
    }

    // Once the shapes have their place.
    void TakeMasks(const point_function& map) {
        const auto moved = [&map](Place at) {
            const fixed_pair to = map({RoundHalfUp(at.x * kFixedOne), RoundHalfUp(at.y * kFixedOne)});
            return Place{to[0] / double{kFixedOne}, to[1] / double{kFixedOne}};
        };
        // Restore brings back points but not masks. Run at every step, this would transform masks
        // that had already been transformed.
        for (const auto& [live, original] : references)
            transform_layer_mask(*live, moved);
    }

    // `step` answers the transform for a place of the pointer, or none. The last one is recorded.
    template <typename Step>
    void Drag(const DocEvent& e, int cursor, std::span<const token_field> fields, const Step& step) {
        Tessary::Umbrane::CCursor::set_cursor(cursor);
        // Empty until `step` has answered with a transform for the first time.
        decltype(step(fixed_pair())) last;
        const auto move = [&](fixed_pair place) {
            const auto next = step(place);
            if (!next) return;
            Rect changed = Apply(*(last = next));
            // InsetRect with negative amounts widens the area, here by five screen pixels at the
            // present zoom.
            const int margin = 5 * screen_pixel_picture_width(*e.area);
            InsetRect(&changed, -margin, -margin);
            draw_picture(*e.area, &changed, nullptr);
            update_layer_corner_info(true);
        };
        follow_pointer(e, {.snap = command != token_shape_rots}, move, [&] {
            // The handles of the starting bounds are shown where the last transform takes them, so
            // the frame turns or slants along with the shapes. Scaling shows none here.
            for (int number = 0; last && command != token_adjust_shape_handles && number < 8; ++number) {
                Point at;
                e.area->picture_fixed_to_window_point((*last)(Handle(number)), &at);
                display_handle(at.h, at.v);
            }
        });
        // Apply has never run in this case, so there is no undo step to fill and nothing to
        // record.
        if (!last) return e.area->Invalidate();
        TakeMasks(*last);
        rec_fields(command, fields, &*last);
        e.area->Invalidate();
    }

private:
    // Must come before the first Restore and map_shape, so that the undo records are made while
    // the live shapes still have their old points.
    void Begin() {
        begin_item_edit(command);
        for (cruiser* item : selected_items())
            if (item->kind == CruiserKind::Group) add_undo_group_bounds(static_cast<cruiser_group*>(item));
        for (const auto& [live, original] : references) {
            for_each_path(live, add_shape_data_swap);
            inval_shape_with_wings(live);
        }
    }
    // Walks both trees in step, which works only while the live shape has the same children in the
    // same order, with as many points, as when it was copied. Nothing may add or remove points
    // while a Transformer lives.
    static void Restore(shape* live, const shape* original) {
        std::ranges::copy(original->points(), live->points().begin());
        const queue* inner = &original->children;
        for (shape* child : listed<shape>(live->children))
            Restore(child, static_cast<const shape*>(inner = inner->next));
    }

    const int16_t command;
    bool begun = false;
    Fixed bounds[4];
    // The live shapes are only pointed to; their copies are owned here.
    std::vector<std::pair<shape*, std::unique_ptr<shape>>> references;
};

// Along an axis without extent nothing changes.
Fixed share(Fixed part, Fixed whole, Fixed otherwise) { return whole ? FixedQuotient(part, whole) : otherwise; }

// Listing, printing and parsing end with handle_fields; only playing goes on to change shapes. The
// type must match the offsets in `fields` and have an anchor.
template <typename Transform>
bool handle_transform(int16_t token, std::span<const token_field> fields, int16_t mode, session_channel* channel,
                      token_header* header, char** cursor) {
    Transform read;
    if (!handle_fields(token, fields, &read, mode, channel, header, cursor, false)) return false;
    if (mode != kPlayMode) return true;
    // Only the anchor is a place in the picture, so it alone is mapped; factors and matrix have no
    // position. What is recorded below has the mapped anchor.
    if (const playback_state& state = played_state(cursor); state.mapping) xform_fixed_pnt(&state, read.anchor);
    Transformer shapes(token);
    shapes.Apply(read);
    shapes.TakeMasks(read);
    rec_fields(token, fields, &read);
    return true;
}

} // namespace

void shapes_adjust_down(const DocEvent& e, int16_t handle) {
    static constexpr int kCursors[] = {kScaleLeftBottomCursor,  kScaleWidthCursor,    kScaleLeftTopCursor,
                                       kScaleHeightCursor,      kScaleRightTopCursor, kScaleWidthCursor,
                                       kScaleRightBottomCursor, kScaleHeightCursor};
    Transformer shapes(token_adjust_shape_handles);
    // Handles 3 and 7 lie in the middle of the top and bottom and scale only y; 1 and 5 lie on the
    // sides and scale only x; corners scale both. The opposite handle stays put.
    adjustment now{handle % 4 != 3, handle % 4 != 1, {}, shapes.Handle(handle + 4)};
    const fixed_pair start = picture_place(e) - now.anchor;
    shapes.Drag(e, kCursors[handle & 7], kAdjustFields, [&](fixed_pair place) -> std::optional<adjustment> {
        if (place == now.anchor) return {};
        // The factor is the pointer's distance from the anchor now over that at the start: 150
        // over 100 gives 1.5, and -50 over 100 gives -0.5, which mirrors the shapes.
        for (const int axis : {0, 1})
            now.factor[axis] = share((place - now.anchor)[axis], start[axis], kFixedOne);
        // With shift, the originally longer side sets the size of both factors, but each keeps its
        // sign. For shapes 200 wide and 100 high, factors 1.5 and -0.8 become 1.5 and -1.5.
        if (e.modifiers & shiftKey && now.x_apply && now.y_apply) {
            const int longer = shapes.Size()[0] <= shapes.Size()[1];
            now.factor[1 - longer] = std::abs(now.factor[longer]) * (now.factor[1 - longer] < 0 ? -1 : 1);
        }
        return now;
    });
}

void shapes_rot_down(const DocEvent& e) {
    Transformer shapes(token_shape_rots);
    const fixed_pair centre = halfway(shapes.Handle(2), shapes.Handle(6)), start = picture_place(e) - centre;
    shapes.Drag(e, kRotateCursor, kMatrixFields, [&](fixed_pair place) -> std::optional<rotation> {
        // At the centre itself the pointer has no direction to take an angle from.
        if (place == centre) return {};
        // FixATan2 takes x first. Grabbed to the right of the centre and dragged straight below
        // it, the angle is a quarter turn, the matrix 0, 1, -1, 0, and a point at (10, 0) goes to
        // (0, 10).
        const Fixed angle = FixATan2((place - centre)[0], (place - centre)[1]) - FixATan2(start[0], start[1]);
        return rotation{{FracCos(angle), FracSin(angle), -FracSin(angle), FracCos(angle)}, centre};
    });
}

void shapes_skew_down(const DocEvent& e, int16_t handle) {
    Transformer shapes(token_shape_skews);
    const int axis = handle % 4 == 3; // along which the grabbed side lies away from the one that stays
    const fixed_pair start = picture_place(e), anchor = shapes.Handle(handle + 4);
    // Signed: negative for the left and top sides, whose handles have the smaller coordinate.
    const Fixed extent = (shapes.Handle(handle) - anchor)[axis];
    shapes.Drag(e, axis ? kSlantSidewaysCursor : kSlantUpwardsCursor, kMatrixFields,
                [&](fixed_pair place) -> std::optional<skew> {
                    skew now{.anchor = anchor};
                    // Makes the grabbed side follow the pointer. With the top side 100 above the
                    // anchor, extent is -100; a move of 20 to the right gives m[1] = -0.2, so the
                    // top shifts by -100 * -0.2 = 20 and the bottom by 0.
                    now.m[axis] += share((place - start)[0], extent, 0);
                    now.m[axis + 2] += share((place - start)[1], extent, 0);
                    // Equal products mean a determinant of zero, which would flatten the shapes
                    // into a line, so this place of the pointer is passed over.
                    if (FixedProduct(now.m[0], now.m[3]) == FixedProduct(now.m[1], now.m[2])) return {};
                    return now;
                });
}

// As dup_transform says: all that the item holds moves by whole pixels; shapes then turn and grow about their middle.
static void place_duplicate(cruiser* copy) {
    const Point wish{.v = static_cast<int16_t>(RoundHalfUp(dup_transform.dest_y / double{kFixedOne})),
                     .h = static_cast<int16_t>(RoundHalfUp(dup_transform.dest_x / double{kFixedOne}))};
    const Point reached = reachable_move(*canvas::main_buffer, *copy, wish);
    add_delta_group(copy, reached.h, reached.v);
    ref_trans t = dup_transform;
    // What the rounding left over remains for the shapes: 10.75 moves by 11 pixels and leaves
    // -0.25. Taking off the wish, not the distance reached, keeps a shortened move from being made
    // up here.
    t.dest_x -= wish.h * kFixedOne;
    t.dest_y -= wish.v * kFixedOne;
    const bool only_moves = t.forwards_xx == kFixedOne && t.forwards_yy == kFixedOne && !t.forwards_xy &&
                            !t.forwards_yx && !t.dest_x && !t.dest_y;
    if (only_moves) return;
    // Measured after the move, so that the middle is that of the copy in its new place.
    Rect covered;
    compute_item_rect(copy, &covered);
    // Half of kFixedOne halves the sum without losing the half pixel: edges 10 and 21 give 15.5.
    t.source_x = (covered.left + covered.right) * (kFixedOne / 2);
    t.source_y = (covered.top + covered.bottom) * (kFixedOne / 2);
    t.dest_x += t.source_x;
    t.dest_y += t.source_y;
    transform_shape(copy, [&t](fixed_pair p) {
        Fixed place[2] = {p[0], p[1]};
        reference_to_instance(&t, place);
        return fixed_pair(place[0], place[1]);
    });
}

void duplicate_shapes() {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->current_layer) return;
    begin_item_edit(token_duplicate);
    for (cruiser* item : items_to_edit()) {
        cruiser* copy = item->kind == CruiserKind::Plugin ? nullptr : duplicate_cruiser(item, nullptr);
        if (!copy) continue;
        inval_floating_selection(doc, item);
        // The item is deselected only after it has been copied and its area marked for redraw.
        deselect_all_control_points_in(item);
        item->selected = false;
        insqueue(item, copy);
        add_undo_insert(copy, nullptr);
        place_duplicate(copy);
        set_floating_picture(doc, copy);
        take_mask_flags(doc, copy);
        inval_floating_selection(doc, copy);
    }
    layers_changed();
    rec_token(token_duplicate);
}

bool proc_duplicate(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_duplicate, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    ref_trans t = dup_transform;
    if (const playback_state& state = played_state(cursor); state.mapping) {
        // The distances follow the scale of the playback, the matrix doesn't: 10 pixels at a scale
        // of 2 become 20.
        t.dest_x = FixedProduct(t.dest_x, state.scale_x);
        t.dest_y = FixedProduct(t.dest_y, state.scale_y);
    }
    // duplicate_shapes reads the global transform, so the scaled one stands in for it until this
    // function returns.
    const ScopedValue as_far(dup_transform, t);
    duplicate_shapes();
    return true;
}

bool proc_adjust_shape_handles(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    return handle_transform<adjustment>(token_adjust_shape_handles, kAdjustFields, mode, channel, header, cursor);
}

bool proc_shape_skews(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    return handle_transform<skew>(token_shape_skews, kMatrixFields, mode, channel, header, cursor);
}

// Stored like a slant, but its matrix is 2.30.
bool proc_shape_rots(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    if (mode == kPlayMode)
        return handle_transform<rotation>(token_shape_rots, kMatrixFields, mode, channel, header, cursor);
    int32_t values[std::size(kMatrixFields)] = {};
    std::string line = keyword_of_token(token_shape_rots, false);
    for (size_t i = 0; i < std::size(values); ++i) {
        const token_field& field = kMatrixFields[i];
        // The four matrix numbers are 2.30 and the anchor is 16.16, so 0.5 is 536870912 in the
        // first and 32768 in the second.
        const double one = i < 4 ? kFractOne : kFixedOne;
        if (double read; mode == kParseMode) {
            if (!kw_double(cursor, field.keyword, &read, 1, 0)) return false;
            // Adding half a unit away from zero before truncating rounds to the nearest value on
            // both sides of zero.
            values[i] = Truncate(read * one + (read < 0 ? -0.5 : 0.5));
            continue;
        }
        // The row needs the offset at which its value begins, so it is added before the bytes are
        // read.
        if (mode == kListMode)
            (i < 4 ? add_sl_Fract : add_sl_Fixed)(field.row.label, get_session_offset(channel), 1, 0);
        if (session_get_bytes(channel, &values[i], sizeof values[i], kItemLongs) != kSessionRead) return false;
        char text[48];
        std::snprintf(text, sizeof text, " %s %8.5f", field.keyword, values[i] / one);
        line += text;
    }
    if (mode == kPrintMode) script_output((line + '\n').c_str());
    if (mode != kParseMode) return true;
    // Recorded only if all six values were found and nothing follows them on the line.
    return assure_eol(cursor) && (rec_fields(token_shape_rots, kMatrixFields, values, false, channel), true);
}

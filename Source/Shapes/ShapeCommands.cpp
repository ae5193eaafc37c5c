/*
 * Tests whether shape commands can run, and carries out averaging and the taking of default
 * colours. The tests read the present selection afresh, through control_point_scan for points and
 * selected_items for whole items, and keep nothing between calls. The commands that change shapes
 * follow one order: open an undo step, save the old values, change them, have the shapes redrawn,
 * then record the command for scripts. The proc functions are the way back from a script.
 */
#include "Source/Shapes/ShapeCommands.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Events/LateInput.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Shapes/ShapeEdit.h"

namespace {

// The offsets fit a bare array of two int16_t, x first, which do_average and proc_average both
// pass in place of a struct.
constexpr token_field kAverageFields[] = {{"x", kShortField, 0, 0, 1, {106}},
                                          {"y", kShortField, sizeof(int16_t), 0, 1, {106}}};

void take_default_colour(int16_t token, ShapeAttribute colour) {
    const attribute_set which = attribute_set().set(colour);
    begin_item_edit(token);
    for_each_marked_shape([&](shape* item) {
        add_undo_shape_values(item, which);
        default_shape_values().apply(item, which);
        inval_shape_with_wings(item);
    });
    rec_token(token);
}
void take_fill_colour() { take_default_colour(token_shape_fill_color, kFillColor); }
void take_stroke_colour() { take_default_colour(token_shape_stroke_color, kStrokeColor); }

template <auto action>
void on_double_click() {
    // There is one last_click per action, so a click on fill followed by one on stroke is not a
    // double click. The unsigned difference stays right when the tick counter wraps, and three
    // quick clicks run the action twice.
    static uint32_t last_click = 0;
    const uint32_t now = LastInputTicks();
    if (now - std::exchange(last_click, now) < GetDblTime() && canvas::main_buffer) action();
}

} // namespace

bool average_legal(const UmbrEditArea* area) { return area && control_point_scan().size() >= 2; }

bool only_shapes_selected() {
    if (!is_floating(canvas::main_buffer)) return false;
    const selection_stats stats = floating_selection_stats(canvas::main_buffer);
    return stats.has_shapes && stats.shapes_only;
}

void do_average(bool x, bool y) {
    const std::vector<point_hit> points = control_point_scan();
    if (points.size() < 2) return;
    double sum[2] = {};
    begin_item_edit(token_average);
    // Sums and undo data are taken in a pass of their own, before a point moves. Hits on one path
    // that follow each other save it once, and redrawing is asked for here so that the old outline
    // is covered, too.
    for (const shape* saved = nullptr; const auto& [path, index, part] : points) {
        sum[0] += path->at(index).point[0], sum[1] += path->at(index).point[1];
        if (std::exchange(saved, path) != path) add_shape_data_swap(path), inval_shape_with_wings(owner_of(path));
    }
    // The anchors alone move; the wings keep their places. Anchors at 10, 20 and 60 along a chosen
    // axis all land on 30, while the other axis is left as it was.
    for (const auto& [path, index, part] : points)
        for (const int axis : {0, 1})
            if (axis ? y : x)
                path->at(index).point[axis] = Truncate(sum[axis] / static_cast<double>(points.size()) + 0.5);
    // Once per run of hits on a path, after its last point has moved, so bounds are measured from
    // the finished outline.
    for (const shape* shown = nullptr; const point_hit& point : points)
        if (std::exchange(shown, point.path) != point.path) path_changed(point.path);
    const int16_t values[] = {x, y};
    rec_fields(token_average, kAverageFields, values);
}

bool make_compound_legal(const UmbrEditArea*) {
    const std::vector<cruiser*> items = selected_items();
    return items.size() == 2 &&
           std::ranges::all_of(items, [](cruiser* item) { return as_shape(item) && !as_shape(item)->is_open(); });
}

bool release_compound_legal(const UmbrEditArea*) {
    const std::vector<cruiser*> items = selected_items();
    return items.size() == 1 && as_shape(items[0]) && !emptyqueue(&as_shape(items[0])->children);
}

bool join_legal() {
    // A point with a neighbour on both sides is inside a path or on a closed one. Two points
    // qualify when each lacks at least one neighbour, as the ends of open paths do.
    const std::vector<point_hit> points = control_point_scan();
    return points.size() == 2 && std::ranges::none_of(points, [](const point_hit& p) {
               return p.path->before(p.index) && p.path->after(p.index);
           });
}

bool convert_shapes_to_selections_legal() {
    bool any_closed = false;
    for_each_marked_shape([&](shape* item) { any_closed = any_closed || !item->is_open(); });
    return any_closed && canvas::main_buffer->current_layer;
}

void shapes_fill_hit() { on_double_click<take_fill_colour>(); }
void shapes_stroke_hit() { on_double_click<take_stroke_colour>(); }

COMMAND_HANDLER(shape_fill_color, take_fill_colour)
COMMAND_HANDLER(shape_stroke_color, take_stroke_colour)

bool proc_average(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    int16_t axes[2] = {};
    if (!handle_fields(token_average, kAverageFields, axes, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) do_average(axes[0], axes[1]);
    return true;
}

// Scripts may hold these three; they change nothing.
bool proc_join(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_bare_token(token_join, mode, channel, header, cursor, alternate);
}

bool proc_make_compound(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_bare_token(token_make_compound, mode, channel, header, cursor, alternate);
}

bool proc_release_compound(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    return handle_bare_token(token_release_compound, mode, channel, header, cursor, alternate);
}

/*
 * Directs the mouse and the cursor for the tools that draw and edit shapes. MakeShapeTool gives
 * the tools that show control points one class and the other shape tools another. Both pass clicks
 * on to the functions that do the work, then give hints when a click met nothing usable. Cursor
 * tracking goes through set_floater_cursor_and_palettes, which also lends the layer adjuster's
 * controls to the tool while the command key is held, until end_command_controls takes them back.
 */
#include "Source/Shapes/ShapeTools.h"

#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Shapes/CurveDrag.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/QuickCurve.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Text/TextTool.h"

using Tessary::Umbrane::CCursor;
using Tessary::Umbrane::Tools::CTool;
using Tessary::Umbrane::Tools::CToolSelector;

namespace {

// True while the layer adjuster's controls are shown in place of the tool's own. The exchanges
// below make the switch happen once per press of the key, not with each movement.
bool shows_command_controls = false;

int plain_cursor(const DocEvent& e) {
    switch (CToolSelector::CurrentTool()) {
    case ToolNumber::Text:
        return is_over_text_box(e) ? kTextCursor : kPlainCursor;
    case ToolNumber::ShapeSelection:
        return kShapeSelectionCursor;
    case ToolNumber::WholeShapeSelection:
        return kArrowCursor;
    case ToolNumber::Scissors:
        return kScissorsOpenCursor;
    case ToolNumber::AddPoint:
        return kAddPointCursor;
    case ToolNumber::RemovePoint:
        return kRemovePointCursor;
    default:
        return kPlainCursor;
    }
}

void follow_click(const DocEvent& e) {
    follow_pointer(
        e, {}, [](fixed_pair) {}, nullptr);
}

// A click makes a corner, and a drag pulls wings out of the point.
void convert_point_down(const DocEvent& e) {
    const fixed_pair start = picture_place(e);
    // Stays at the start if the pointer never really moves, and corner_click then receives two
    // equal places.
    fixed_pair end = start;
    follow_pointer(
        e, {.snap = true, .steady = true}, [&](fixed_pair to) { end = to; },
        [&] {
            // Shows both wings as one straight line, by mirroring the pointer at the point: from
            // (10, 10) with the pointer at (14, 10) it runs from (6, 10) to (14, 10).
            draw_a_curve(*e.area, {start + start - end, start + start - end, end, end});
        });
    corner_click(start, end);
}

bool is_beside_shapes(const DocEvent& e) {
    const fixed_pair place = picture_place(e);
    return !find_control_point(*e.area, place, true).path && !rt_pick_path(*e.area, place).path;
}

// Shapes, or the text whose curve can be bent.
bool has_outlines(canvas& doc) {
    const bool text = doc.current_layer && doc.current_layer->kind == CruiserKind::Text;
    return text || find_layer(&doc, CruiserKind::Shape, nullptr);
}

// No tool finds its outline.
bool is_on_locked_shape(const DocEvent& e) {
    // Only the current layer is examined, and by its bounding box, so a click inside the box but
    // off the outline counts as well.
    const cruiser* chosen = e.canvas->current_layer;
    return chosen && chosen->kind == CruiserKind::Shape && is_locked(chosen) && PtInRect(e.docPoint, &chosen->bounds);
}

void tell_that_for_shapes() {
    constexpr int16_t kForShapes = 295;
    show_hint(kForShapes);
}

// With the option key they are the dropper, and with the command key they pick points.
class CShapeTool : public CTool {
    bool ChangePaletteState() override {
        if (draws_shapes()) begin_shapes_with_current_colour();
        return UpdateShapePB(), true;
    }
    void OnMouseDown(const DocEvent& e) override {
        // The option key is tried first; if the dropper takes the click, no point is dropped and
        // no shape is touched.
        if (DropperDownIfOptionKey(e)) return;
        if (e.modifiers & cmdKey || id == ToolNumber::QuickCurve)
            drop_single_point(find_control_point(*e.area, picture_place(e), false).path);
        if (e.modifiers & cmdKey) return shapes_pointer_down(e);
        // Must be asked before the tool acts, because its work may change what lies under the
        // pointer.
        const bool finds_nothing = id >= ToolNumber::Scissors && id <= ToolNumber::ConvertPoint && is_beside_shapes(e);
        Use(e);
        if (finds_nothing) return is_on_locked_shape(e) ? show_hint(LayerHint::Locked) : tell_that_for_shapes();
        // The shape is chosen, so that the point can be seen.
        if (id != ToolNumber::AddPoint && id != ToolNumber::ConvertPoint) return;
        control_point_shape_selection_scan();
        rec_full_selection_path();
    }
    void Use(const DocEvent& e) const {
        switch (id) {
        case ToolNumber::Pen:
            return shapes_pen_down(e);
        case ToolNumber::QuickCurve:
            return quick_curve_down(e);
        case ToolNumber::Scissors:
            return scissors_down(e);
        case ToolNumber::AddPoint:
            // Waits for the button to come up, but then adds the point where it went down, since
            // the place is taken from the original event.
            return follow_click(e), control_point_add(*e.area, picture_place(e));
        case ToolNumber::RemovePoint:
            return follow_click(e), choose_shape_at(*e.area, picture_place(e)),
                   control_point_sub(*e.area, picture_place(e));
        case ToolNumber::ConvertPoint:
            return convert_point_down(e);
        default:
            return shape_tool_down(e, id == ToolNumber::OvalShape ? kOvalShape : kRectangleShape);
        }
    }
    void OnTrackCursor(const DocEvent& e) override { set_floater_cursor_and_palettes(e); }
};

// It picks points, and turns into the tool for whole shapes while the command key is held.
class CDirectSelectionTool : public CTool {
    bool ChangePaletteState() override { return UpdateShapePB(), true; }
    void OnMouseDown(const DocEvent& e) override {
        // Asked before the click is handled, as that can change the current layer; the hint then
        // appears only if no layer is left chosen.
        const bool on_locked = is_on_locked_shape(e);
        // TakeForm also switches the tool number, so it has to run before either handler.
        TakeForm(e) ? shapes_object_down(e) : shapes_pointer_down(e);
        if (on_locked && !e.canvas->current_layer) return show_hint(LayerHint::Locked);
        if (!has_outlines(*e.canvas)) tell_that_for_shapes();
    }
    void OnTrackCursor(const DocEvent& e) override {
        DocEvent shown = e;
        // Without the modifiers the call below shows the plain arrow of the tool for whole shapes,
        // instead of taking the command key as a wish for the layer controls.
        if (TakeForm(e)) shown.modifiers &= ~kToolModifiers;
        set_floater_cursor_and_palettes(shown);
    }

    bool TakeForm(const DocEvent& e) const {
        // Command has to be the only tool modifier held; together with option the tool keeps
        // picking points.
        const bool whole = (e.modifiers & kToolModifiers) == cmdKey;
        const int16_t form = whole ? ToolNumber::WholeShapeSelection : ToolNumber::ShapeSelection;
        if (id != form) new_mode(form);
        return whole;
    }
};

} // namespace

void set_floater_cursor_and_palettes(const DocEvent& e) {
    // Option counts only when held alone, command in any combination, so both together show the
    // cursor for picking points.
    const bool command = e.modifiers & cmdKey, option = (e.modifiers & kToolModifiers) == optionKey;
    CCursor::set_cursor(option ? kDropperCursor : command ? kShapeSelectionCursor : plain_cursor(e));
    if (!command) return end_command_controls();
    if (std::exchange(shows_command_controls, true)) return;
    show_controls_of(ToolNumber::LayerAdjuster);
    show_tool_heading();
    shape_values values;
    // Fills the controls just shown with the values of the first marked shape; without one they
    // are left alone.
    if (attribute_set shared; scan_selected_shapes(values, shared)) show_in_layer_controls(values, kAllButName);
}

bool has_command_controls() { return shows_command_controls; }

void end_command_controls() {
    if (!std::exchange(shows_command_controls, false)) return;
    show_controls_of(CToolSelector::CurrentTool());
    show_tool_heading();
    UpdateShapePB();
}

bool is_shape_tool(int16_t id) {
    // The text tool's number lies within the range but is no shape tool.
    return (id >= ToolNumber::Pen && id <= ToolNumber::ConvertPoint && id != ToolNumber::Text) ||
           shows_control_points(id);
}

std::unique_ptr<CTool> MakeShapeTool(int16_t id) {
    // This test has to come first, since is_shape_tool accepts these tools too and would give them
    // the wrong class.
    if (shows_control_points(id)) return std::make_unique<CDirectSelectionTool>();
    return is_shape_tool(id) ? std::make_unique<CShapeTool>() : nullptr;
}

bool delete_with_shape_tool() {
    const int16_t tool = CToolSelector::CurrentTool();
    // False tells the caller that nothing was deleted here: another kind of tool is current, or
    // the scan found no control points.
    if (!is_shape_tool(tool) || control_point_scan().empty()) return false;
    if (shows_control_points(tool)) return kill_control_points(true), true;
    // Drawing and editing tools take back the last point, while the selection tools above delete
    // the chosen ones.
    return delete_last_shapes_point();
}

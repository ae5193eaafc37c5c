#include "Source/Shapes/ShapeTools.h"

#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/QuickCurve.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/Cursors.h"

using Tessary::Umbrane::CCursor;
using Tessary::Umbrane::Tools::CTool;

namespace {

// With the option key they all are the dropper, and with the command key they pick points.
class CShapeTool : public CTool {
    bool ChangePaletteState() override { return UpdateShapePB(), true; }
    void OnMouseDown(const DocEvent& e) override {
        if (shows_control_points(id))
            return (e.modifiers & kToolModifiers) == cmdKey ? shapes_object_down(e) : shapes_pointer_down(e);
        if (id >= ToolNumber::AddPoint || DropperDownIfOptionKey(e)) return;
        if (e.modifiers & cmdKey) return shapes_pointer_down(e);
        switch (id) {
        case ToolNumber::Pen:
            return shapes_pen_down(e);
        case ToolNumber::QuickCurve:
            return quick_curve_down(e);
        case ToolNumber::Scissors:
            return scissors_click(*e.area, picture_place(e));
        default:
            return shape_tool_down(e, id == ToolNumber::OvalShape ? kOvalShape : kRectangleShape);
        }
    }
    void OnTrackCursor(const DocEvent& e) override {
        const int cursor = (e.modifiers & kToolModifiers) == optionKey        ? kDropperCursor
                           : e.modifiers & cmdKey || shows_control_points(id) ? kShapeSelectionCursor
                           : id == ToolNumber::Scissors                       ? kScissorsOpenCursor
                           : id == ToolNumber::AddPoint                       ? kAddPointCursor
                           : id == ToolNumber::RemovePoint                    ? kRemovePointCursor
                                                                              : kPlainCursor;
        CCursor::set_cursor(cursor, false, nullptr);
    }
};

} // namespace

bool is_shape_tool(int16_t id) {
    return (id >= ToolNumber::Pen && id <= ToolNumber::ConvertPoint && id != ToolNumber::Text) ||
           shows_control_points(id);
}

std::unique_ptr<CTool> MakeShapeTool(int16_t id) {
    return is_shape_tool(id) ? std::make_unique<CShapeTool>() : nullptr;
}

bool delete_with_shape_tool() {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::CurrentTool();
    if (!is_shape_tool(tool) || control_point_scan().empty()) return false;
    if (shows_control_points(tool)) return kill_control_points(true), true;
    return delete_last_shapes_point();
}

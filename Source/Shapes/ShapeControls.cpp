// The property bars of the shape tools, and their commands.
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/Selectors.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shapes/AttributesDialog.h"
#include "Source/Shapes/QuickCurve.h"
#include "Source/Shapes/ShapeCommands.h"
#include "Source/Shapes/ShapePanel.h"

namespace {

// The position in the list is the number of the choice, so the order of a list must follow the
// buttons. A number outside the list is ignored and the tool stays.
void choose_tool(std::initializer_list<int16_t> tools, int16_t choice) {
    if (choice >= 0 && choice < std::ssize(tools)) set_tool(tools.begin()[choice]);
}

// Adds four rows for one paint: on or off and colour, first for the present shapes, then for those
// still to be drawn. The lambdas capture by value because they are called after this function has
// returned.
void add_paint_rows(ControlTables& t, const std::string& paint, ShapeAttribute on, ShapeAttribute colour) {
    t.onOff("Toggle PB Shape " + paint, [on](bool value) { set_pb_shape_value(on, value); });
    t.onOff("Toggle PB Default Shape " + paint, [on](bool value) { switch_paint_of_new_shapes(on, value); });
    add_colour_selector_row(
        t, "PB Shape " + paint + " Color", [colour] { return static_cast<uint32_t>(current_shape_value(colour)); },
        [colour](uint32_t rgb) { set_pb_shape_value(colour, static_cast<int32_t>(rgb)); });
    add_colour_selector_row(
        t, "PB Default Shape " + paint + " Color",
        [colour] { return static_cast<uint32_t>(default_shape_values().number[colour]); },
        [colour](uint32_t rgb) {
            // The default is stored first; only then is it marked as the colour that new shapes
            // keep.
            set_pb_shape_default(colour, static_cast<int32_t>(rgb));
            keep_own_colour_of_new_shapes(colour);
        });
}

// The keys that leaf through a movie go along a path while points are edited.
void leaf(PointStep step, bool (*through_frames)()) {
    if (!canvas::main_buffer) return;
    // A tool that shows points takes the key even in a movie, so frames are reached only with
    // other tools. Without a frame stack the key then does nothing.
    if (shows_control_points(Tessary::Umbrane::Tools::CToolSelector::CurrentTool()))
        quick_curve_step(step);
    else if (canvas::main_buffer->frame_stack)
        through_frames();
}

} // namespace

void add_shape_controls(ControlTables& t) {
    using namespace ToolNumber;
    add_paint_rows(t, "Stroke", kHasStroke, kStrokeColor);
    add_paint_rows(t, "Fill", kHasFill, kFillColor);
    // Choices count from 0: 1 picks Pen, 3 picks RectShape.
    t.choice("Set Shape Design Tool", [](int16_t n) { choose_tool({QuickCurve, Pen, OvalShape, RectShape}, n); });
    t.choice("Set Shape Edit Tool", [](int16_t n) {
        choose_tool({ConvertPoint, RemovePoint, AddPoint, Scissors, ShapeSelection}, n);
    });
    t.button("Set Def Shape Attributes", [] { shape_name_dialog(true); });
    t.documentButton("Set Cur Shape Attributes", [] { shape_name_dialog(false); });
    t.documentButton("Close Selection", quick_curve_close);
    t.button("Reset Shape Tool", ResetShapePB);
    t.programHit("Set Shape Fill Color",
                 [](rect_program_object*, const EventRecord&) { return shapes_fill_hit(), true; });
    t.programHit("Set Shape Stroke Color",
                 [](rect_program_object*, const EventRecord&) { return shapes_stroke_hit(), true; });
}

void CMDSetDirectSelectionTool(const CMDParams& params) {
    if (params.mayRun) set_tool(ToolNumber::ShapeSelection);
}
void CMDSetPointTool(const CMDParams& params) {
    if (params.mayRun) set_tool(ToolNumber::AddPoint);
}
void CMDKeyHome(const CMDParams&) { leaf(PointStep::first, frame_goto_start); }
void CMDKeyEnd(const CMDParams&) { leaf(PointStep::last, frame_goto_end); }
void CMDKeyPageDown(const CMDParams&) { leaf(PointStep::next, frame_page_down); }
void CMDKeyPageUp(const CMDParams& params) {
    // frame_page_up needs an argument, while leaf takes a plain function without any, so a lambda
    // without captures wraps the call. The plus sign turns it into a function pointer and gives
    // both arms of the choice below one type. The first press pages up; repeats from a held key go
    // to frame_run_on.
    constexpr auto go_on = [] { return frame_page_up(true); };
    leaf(PointStep::previous, params.keyEvent.repeat ? frame_run_on : +go_on);
}

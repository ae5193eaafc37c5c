// What the toolbox runs, and the property bars of the tools for viewing and of those with a brush of their own.
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Shell/DocumentMenus.h"

using namespace Tessary::Umbrane::Framework;
using Tessary::Umbrane::Tools::CToolSelector;

namespace {

void ZoomToActualPixels() { zoom_window(kFixedOne, UmbrEditArea::GetCurrent(), nullptr); }

void CentreImage() {
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) center_window(*area);
}

void stuff_zoom_menu(popup_record* popup) { *popup->selection = static_cast<int16_t>(zoom_index + 1); }

// The first choice is the hard edge.
auto EdgeOf(int16_t tool, const char* source) {
    return [=](int16_t choice) {
        auto* hard = dynamic_cast<DataSource<bool>*>(DataSourceRegistry::instance().find(source));
        if (hard && CToolSelector::CurrentTool() == tool) *hard = choice == 0;
    };
}

} // namespace

void add_view_controls(ControlTables& t) {
    t.choice("Set Tool", set_tool_toolbox);
    t.choice("Set BL Tool", set_tool_toolbox);
    t.doubleClick("Tool", tool_double_click);
    t.special("Set Clone Source", [](const ControlCall& call) { choose_clone_source(call.item); });

    t.choice("Set Brush Draw Style", [](int16_t choice) { external_set_draw_style_brush(choice == 0); });
    t.atStart([] { external_set_draw_style_brush(segmented_strokes); });

    t.menu("Zoom Factor", stuff_zoom_menu);
    t.choice("Set Zoom Factor", [](int16_t index) { set_zoom_factor(index), zoom_respond_proc(); });
    t.button("Zoom Actual Pixels", ZoomToActualPixels);
    t.button("Center Image", CentreImage);
    for (const char* reset : {"Reset Zoom", "Reset Grabber"})
        t.button(reset, [] { ZoomToActualPixels(), CentreImage(); });

    t.slider("Set Rotation Angle", rotation_changeproc, [](slider* s) { s->value = &fRotationAngle; });
    t.fixed("Set Rotation Angle", [](Fixed radians) { rotate_canvas(radians / 65536.0); });
    t.button("Reset Rotate", [] { rotate_canvas(0); });

    t.special("Set Clone Tool", [](const ControlCall& call) {
        if (call.choice()) set_tool(call.choice() == 0 ? ToolNumber::RubberStamp : ToolNumber::Cloner);
    });
    t.choice("Set Rubber Stamp Mode", EdgeOf(ToolNumber::RubberStamp, DataSourceNames::kRubberStampModeSource));
    t.choice("Set Eraser Mode", EdgeOf(ToolNumber::Eraser, DataSourceNames::kEraserModeSource));
    for (const char* reset :
         {"Reset Rubber Stamp", "Reset Eraser", "Reset Dodge", "Reset Burn", "Reset Golden", "Reset Proportional Grid"})
        t.button(reset, [] { CToolSelector::GetCurrentTool()->ResetTool(); });
}

// What the toolbox runs, and the property bars of the tools for viewing and of those with a brush of their own.
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/DocumentMenus.h"

using namespace Tessary::Umbrane::Framework;
using Tessary::Umbrane::Tools::CToolSelector;

namespace {

// kFixedOne is a zoom of 1, which is 100 %.
void ZoomToActualPixels() { zoom_window(kFixedOne, UmbrEditArea::GetCurrent(), nullptr); }

void CentreImage() {
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) center_window(*area);
}

// zoom_index counts from 0 and the menu from 1.
void stuff_zoom_menu(popup_record* popup) { *popup->selection = static_cast<int16_t>(zoom_index + 1); }

// The first choice is the hard edge.
auto EdgeOf(int16_t tool, const char* source) {
    // The source is looked up at each choice, and nothing happens if it isn't registered or holds
    // no bool. A choice that comes while another tool is current is passed over too, so it can't
    // change the edge of a tool that isn't in use.
    return [=](int16_t choice) {
        auto* hard = dynamic_cast<DataSource<bool>*>(DataSourceRegistry::instance().find(source));
        if (hard && CToolSelector::CurrentTool() == tool) *hard = choice == 0;
    };
}

std::vector<const rect_rb_icon_object*> ToolButtons() {
    std::vector<const rect_rb_icon_object*> buttons;
    const palette* toolbox = CPaletteMgr::GetAt(PaletteNumber::Tools);
    // Without a toolbox the list is empty, and those who call this find no button.
    for (palette_obj* control : toolbox ? toolbox->controls.Items() : std::vector<palette_obj*>())
        if (const auto* icon = dynamic_cast<rect_rb_icon_object*>(control)) buttons.push_back(icon);
    return buttons;
}

// The button of the tool whose settings the property bar shows, with its sign and its name.
const rect_rb_icon_object* ToolButton() {
    constexpr int16_t kLayerAdjuster = 5; // its place in the toolbox
    // While the bar shows the controls of a command, the selected button isn't the one that
    // matters, and the button at the layer adjuster's place stands for them. Null when no button
    // fits.
    for (const rect_rb_icon_object* icon : ToolButtons())
        if (has_command_controls() ? icon->choice == kLayerAdjuster : icon->selected) return icon;
    return nullptr;
}

// Room for the longest name, so that the bar's controls stay where they are when one of them changes the tool.
int NameWidth(const rect_rb_icon_object& button) {
    int width = 0;
    // Just the tools whose bar has the same controls count, as share_bar tells; the button itself
    // is among those asked.
    for (const rect_rb_icon_object* other : ToolButtons())
        if (share_bar(other->choice, button.choice)) width = std::max<int>(width, label_width(other->name));
    return width;
}

// The sign takes 12 to 30 from the left and the name begins at 36, which leaves a gap of 6.
constexpr int kHeadingMargin = 12, kSign = 18, kSignAndGap = kSign + 6;

void DrawToolHeading(const quickdraw_rect_object* area) {
    const rect_rb_icon_object* button = ToolButton();
    if (!button) return;
    const Rect& all = area->hit_rect;
    draw_icon(button->picture, make_rect(all.top, kHeadingMargin, all.bottom, kHeadingMargin + kSign),
              Look::colours().text);
    draw_value(button->name, make_rect(all.top, kHeadingMargin + kSignAndGap, all.bottom, all.right));
}

} // namespace

// Chooses what the left end of the bar shows and makes it as wide as the name needs. Nothing
// changes while the palette, its state for names or the button can't be found.
void show_tool_heading() {
    constexpr int16_t kChosenBrush = 1, kToolName = 2; // states of that palette
    palette* heading = CPaletteMgr::GetAt(PaletteNumber::Brushes);
    palette_state* name = heading ? heading->find_state(kToolName) : nullptr;
    const rect_rb_icon_object* button = ToolButton();
    if (!name || !button) return;
    const int16_t tool = CToolSelector::CurrentTool();
    const bool paintsWithBrush = tool == ToolNumber::Brush || tool == ToolNumber::Cloner;
    // A margin on both sides, the sign with its gap, and the name: for a longest name of 60 that
    // is 24 + 24 + 60 = 108. It is set before the state is changed, so that the change finds the
    // new width.
    name->width = static_cast<int16_t>(2 * kHeadingMargin + kSignAndGap + NameWidth(*button));
    change_palette_state(heading, paintsWithBrush ? kChosenBrush : kToolName, false);
    adjust_docking_windows();
}

// Ties the names of controls to what they run. A name can be given more than once for different
// kinds of call, as the rotation angle is for its slider and for a fixed value, so a changed name
// has to be changed in each of its lines.
void add_view_controls(ControlTables& t) {
    t.choice("Set Tool", set_tool_toolbox);
    t.choice("Set BL Tool", set_tool_toolbox);
    t.doubleClick("Tool", tool_double_click);
    t.draw("Current Tool", [](const quickdraw_rect_object* area, const Rect&) { DrawToolHeading(area); });
    t.special("Set Clone Source", [](const ControlCall& call) { choose_clone_source(call.item); });

    // Choice 0 stands for segmented strokes; the next line hands on the stored setting at the
    // start.
    t.choice("Set Brush Draw Style", [](int16_t choice) { external_set_draw_style_brush(choice == 0); });
    t.atStart([] { external_set_draw_style_brush(segmented_strokes); });

    t.menu("Zoom Factor", stuff_zoom_menu);
    // The factor is set first, as zoom_respond_proc takes no argument and has to find it there.
    t.choice("Set Zoom Factor", [](int16_t index) { set_zoom_factor(index), zoom_respond_proc(); });
    t.button("Zoom Actual Pixels", ZoomToActualPixels);
    t.button("Center Image", CentreImage);
    // Both go to 100 % first and centre then, since the place of the centre depends on the zoom.
    for (const char* reset : {"Reset Zoom", "Reset Grabber"})
        t.button(reset, [] { ZoomToActualPixels(), CentreImage(); });

    // The slider works on fRotationAngle itself and not on a copy, so the variable has to outlive
    // it.
    t.slider("Set Rotation Angle", rotation_changeproc, [](slider* s) { s->value = &fRotationAngle; });
    // A Fixed has 16 bits after the point, so dividing by 65536 gives radians: 32768 becomes 0.5.
    t.fixed("Set Rotation Angle", [](Fixed radians) { rotate_canvas(radians / 65536.0); });
    t.button("Reset Rotate", [] { rotate_canvas(0); });

    t.special("Set Clone Tool", [](const ControlCall& call) {
        if (call.choice()) set_tool(call.choice() == 0 ? ToolNumber::RubberStamp : ToolNumber::Cloner);
    });
    t.choice("Set Rubber Stamp Mode", EdgeOf(ToolNumber::RubberStamp, DataSourceNames::kRubberStampModeSource));
    t.choice("Set Eraser Mode", EdgeOf(ToolNumber::Eraser, DataSourceNames::kEraserModeSource));
    // One action serves them all: it resets the tool that is current when the button is pressed,
    // whatever name the button has.
    for (const char* reset :
         {"Reset Rubber Stamp", "Reset Eraser", "Reset Dodge", "Reset Burn", "Reset Golden", "Reset Proportional Grid"})
        t.button(reset, [] { CToolSelector::GetCurrentTool()->ResetTool(); });
}

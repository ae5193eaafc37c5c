/*
 * Carries out the choice of a tool and brings the rest of the program in step with it. set_tool
 * shows the tool's controls and calls new_mode, which changes the overlays in the document,
 * records the command, has CToolSelector swap the tools and then updates toolbox, palettes and
 * hints. Two tables drive this: one gives the tool at each place of the toolbox, the other the
 * state of the property bar for each tool. Two remembered indexes keep the last tool of the
 * buttons that several tools share.
 */
#include "Source/DocumentView/Tools/ToolCommands.h"

#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PenTool.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Text/TextTool.h"
#include "Source/strokes/StrokeDriver.h"

using Tessary::Umbrane::Tools::CToolSelector;

namespace {

// By place in the toolbox; the first 19 are those of the classic one.
constexpr int16_t kToolbox[] = {
    ToolNumber::Brush,      ToolNumber::Text,          ToolNumber::RectSelection,  ToolNumber::OvalSelection,
    ToolNumber::Lasso,      ToolNumber::LayerAdjuster, ToolNumber::Crop,           ToolNumber::PathAdjuster,
    ToolNumber::Cloner,     ToolNumber::RubberStamp,   ToolNumber::Eraser,         ToolNumber::Dropper,
    ToolNumber::Fill,       ToolNumber::Magnifier,     ToolNumber::Hand,           ToolNumber::RotatePage,
    ToolNumber::MagicWand,  ToolNumber::Dodge,         ToolNumber::Burn,           ToolNumber::Pen,
    ToolNumber::QuickCurve, ToolNumber::RectShape,     ToolNumber::OvalShape,      ToolNumber::ShapeSelection,
    ToolNumber::Scissors,   ToolNumber::AddPoint,      ToolNumber::RemovePoint,    ToolNumber::ConvertPoint,
    ToolNumber::GoldenGrid, ToolNumber::LayoutGrid,    ToolNumber::PerspectiveGrid};
// The place of ShapeSelection in the table above, counted from 0. WholeShapeSelection has no place
// of its own and lights this one, so the number must follow when the table changes.
constexpr int16_t kShapeSelectionPlace = 23;

// What the property bar shows for a tool; tools that are not here leave it as it is.
struct Controls {
    // Tools with the same state share a bar, and the choice tells them apart, as 0 to 2 do for
    // lasso, oval and rectangle. A choice of -1 stands for none.
    int16_t tool, state, choice = -1;
};
constexpr Controls kControls[] = {
    {ToolNumber::Pen, 22},
    {ToolNumber::QuickCurve, 22},
    {ToolNumber::RectShape, 22},
    {ToolNumber::OvalShape, 22},
    {ToolNumber::ShapeSelection, 23},
    {ToolNumber::WholeShapeSelection, 23},
    {ToolNumber::Scissors, 23},
    {ToolNumber::AddPoint, 23},
    {ToolNumber::RemovePoint, 23},
    {ToolNumber::ConvertPoint, 23},
    {ToolNumber::Magnifier, 1},
    {ToolNumber::Hand, 2},
    {ToolNumber::RotatePage, 3},
    {ToolNumber::Brush, 4},
    {ToolNumber::Dropper, 5},
    {ToolNumber::Lasso, 6, 0},
    {ToolNumber::OvalSelection, 6, 1},
    {ToolNumber::RectSelection, 6, 2},
    {ToolNumber::LayerAdjuster, 7},
    {ToolNumber::Fill, 8},
    {ToolNumber::Text, 9},
    {ToolNumber::MagicWand, 10},
    {ToolNumber::Crop, 11},
    {ToolNumber::PathAdjuster, 12},
    {ToolNumber::RubberStamp, 13, 0},
    {ToolNumber::Cloner, 14, 1},
    {ToolNumber::Eraser, 15},
    {ToolNumber::Dodge, 16},
    {ToolNumber::Burn, 17},
    {ToolNumber::GoldenGrid, 18},
    {ToolNumber::LayoutGrid, 19},
    {ToolNumber::PerspectiveGrid, 24},
};
// share_bar uses the result of its search without a check, so a toolbox tool without a row here
// would make it read past the table.
static_assert(std::ranges::all_of(kToolbox, [](int16_t tool) {
    return std::ranges::find(kControls, tool, &Controls::tool) != std::end(kControls);
}));

int16_t rect_subtool = 0;    // rectangle, oval, lasso
int16_t pointer_subtool = 0; // layer adjuster, selection adjuster

bool IsAdjuster(int16_t tool) { return tool == ToolNumber::LayerAdjuster || tool == ToolNumber::PathAdjuster; }
bool ShowsShapes(int16_t tool) { return is_shape_tool(tool) || tool == ToolNumber::Text; }

// What the documents show of the old tool goes, and that of the new one comes.
bool ChangeOverlays(UmbrEditArea& area, int16_t from, int16_t to) {
    canvas* doc = area.GetCanvas();
    if (is_floating(doc) && (from == ToolNumber::LayerAdjuster || to == ToolNumber::LayerAdjuster))
        inval_layer_choices();
    const bool paths = from == ToolNumber::PathAdjuster || to == ToolNumber::PathAdjuster;
    if (from == ToolNumber::PathAdjuster) {
        set_frisket_hotspot_display(area, false);
        inval_unrendered_friskets(doc);
    } else if (to == ToolNumber::PathAdjuster) {
        constexpr int16_t kInside = 2;
        inval_unrendered_friskets(doc);
        set_marquee_state(area, true);
        tell_if_outside_ends();
        frisket_draw_select(kInside);
        set_frisket_hotspot_display(area, true);
        update_rt_corner_info(false);
    }
    if (ShowsShapes(from) != ShowsShapes(to)) inval_shapes(doc);
    // The handles of a text are part of its marquee.
    if (to == ToolNumber::LayerAdjuster && doc->current_layer && doc->current_layer->kind == CruiserKind::Text)
        display_marquee_changeproc(true);
    return paths;
}

} // namespace

void show_layer_adjuster_state() {
    const Controls& shown = *std::ranges::find(kControls, int16_t{ToolNumber::LayerAdjuster}, &Controls::tool);
    if (CToolSelector::CurrentTool() == shown.tool) show_tool_controls(shown.state, shown.choice);
}

// For a tool without a row the search ends at the end of the table and the bar keeps what it
// shows.
void show_controls_of(int16_t tool) {
    if (const auto shown = std::ranges::find(kControls, tool, &Controls::tool); shown != std::end(kControls))
        show_tool_controls(shown->state, shown->choice);
}

void set_tool(int16_t id) {
    // Comes before new_mode, because stamp and eraser show their own choice from BeginTool, which
    // would be overwritten if this ran later.
    show_controls_of(id);
    new_mode(id);
    // The arrow goes through the selector's own operator to the current tool, which by now is the
    // new one.
    CToolSelector::Instance()->ChangePaletteState();
    update_layer_corner_info(false);
    update_rt_corner_info(false);
}

void new_mode(int16_t id) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    const int16_t before = CToolSelector::CurrentTool();
    bool pathsChanged = false;
    if (before != id && area) pathsChanged = ChangeOverlays(*area, before, id);
    if (before != id || id == ToolNumber::MagicWand) rec_new_mode(id); // it puts the selection aside each time
    CToolSelector::Instance().SetNewTool(id);
    // Asked again, as it need not be the number passed in: if there is no tool for that number,
    // another one stays current. What follows goes by this value.
    const int16_t now = CToolSelector::CurrentTool();
    // The three area tools have consecutive numbers, so the lasso gives 5 - 3 = 2.
    if (selects_area(now)) rect_subtool = static_cast<int16_t>(now - ToolNumber::RectSelection);
    if (IsAdjuster(now)) pointer_subtool = now == ToolNumber::PathAdjuster;
    const auto place = std::ranges::find(kToolbox, now);
    if (now == ToolNumber::WholeShapeSelection)
        update_short_dispatcher(UpdateCategory::ToolboxChoice, kShapeSelectionPlace, false);
    else if (place != std::end(kToolbox))
        update_short_dispatcher(UpdateCategory::ToolboxChoice, static_cast<int16_t>(place - kToolbox), false);
    show_tool_heading();
    if (before != now) InfoPal_ShowPlaces(false);
    if (area) end_path_with_its_tool(before, now);
    if (before && before != now) CQuickGuide::instance().ShowTool();
    display_brush_caution_icon();
    if (pathsChanged) inval_frisket_commands();
    const auto editsText = [](int16_t tool) { return tool == ToolNumber::Text || tool == ToolNumber::ShapeSelection; };
    if (area && editsText(before) != editsText(now)) text_tool_changed(area->GetCanvas());
    const bool paints = before != now && CToolSelector::GetCurrentTool()->IsBrushingTool();
    constexpr int16_t kPageIsTurned = 414;
    if (area && paints && area->GetCanvas()->angle != 0) show_hint_once(kPageIsTurned);
}

void set_tool_toolbox(int16_t position) {
    if (position >= 0 && position < static_cast<int16_t>(std::size(kToolbox))) set_tool(kToolbox[position]);
}

// Both places must lie within the toolbox, as they aren't checked here. Places 2 and 4, rectangle
// and lasso, both have state 6 and give true.
bool share_bar(int16_t position, int16_t other) {
    const auto state = [](int16_t place) {
        return std::ranges::find(kControls, kToolbox[place], &Controls::tool)->state;
    };
    return state(position) == state(other);
}

void tool_double_click(int16_t position) {
    if (position < 0 || position >= static_cast<int16_t>(std::size(kToolbox))) return;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    switch (kToolbox[position]) {
    case ToolNumber::RectSelection:
    case ToolNumber::OvalSelection:
        if (!area) break;
        // Works as a switch: an existing selection is dropped, otherwise everything is selected.
        is_selection(area->GetCanvas(), nullptr) ? select_nothing(area->GetCanvas()) : sel_window();
        break;
    case ToolNumber::Text:
        SysBeep(1);
        break;
    case ToolNumber::Fill:
        paint_bucket_options();
        break;
    case ToolNumber::Magnifier:
        if (!area) break;
        // Zooming is skipped at full size, but the window is centred either way.
        if (area->GetCanvas()->zoom != kFixedOne) zoom_window(kFixedOne, area, nullptr);
        center_window(*area);
        break;
    case ToolNumber::Hand:
        zoom_to_fit(true);
        break;
    case ToolNumber::RotatePage:
        if (area && area->GetCanvas()->angle != 0) rotate_page(*area, 0);
        break;
    default:
        break;
    }
}

// --- Tools that share a button

int16_t get_rect_subtool() { return rect_subtool; }
int16_t get_pointer_subtool() { return pointer_subtool; }

// A tool that shares no button gives 0, which is also the index of the first tool on a shared one.
int16_t get_subtool() {
    const int16_t tool = CToolSelector::CurrentTool();
    return selects_area(tool) ? rect_subtool : IsAdjuster(tool) ? pointer_subtool : int16_t{0};
}

void set_rect_subtool(int16_t index) {
    // The reverse of the subtraction in new_mode: index 1 gives 4, the oval. The index isn't
    // checked, so it must be from 0 to 2.
    const auto tool = static_cast<int16_t>(ToolNumber::RectSelection + index);
    if (CToolSelector::CurrentTool() != tool) set_tool(tool);
}

void set_pointer_subtool(int16_t index) {
    // Any index but 0 means the path adjuster.
    const int16_t tool = index ? ToolNumber::PathAdjuster : ToolNumber::LayerAdjuster;
    if (CToolSelector::CurrentTool() == tool) return;
    set_tool(tool);
    inval_layer_choices();
}

void set_subtool(int16_t index) {
    // Read once before anything changes, so both tests below speak of the tool that was current at
    // the call.
    const int16_t tool = CToolSelector::CurrentTool();
    if (selects_area(tool)) set_rect_subtool(index);
    if (!IsAdjuster(tool)) return;
    set_pointer_subtool(index);
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) {
        set_frisket_hotspot_display(*area, true);
        inval_unrendered_friskets(area->GetCanvas());
    }
    inval_frisket_commands();
}

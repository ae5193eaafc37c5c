// Commands that choose tools, change the view and go from document to document.
#include "Platform/Basics/Rounding.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowEvents.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/autopainting/AutoPainter.h"

#include <numbers>

// --- Tools

void CMDSetBrushTool(const CMDParams&) {
    // Besides the tool, the way of drawing is set back to freehand, as SetPaintingTool() does for
    // its tools.
    set_tool(ToolNumber::Brush);
    external_set_draw_style_brush(false);
}
// Leaves the way of drawing as it was, unlike the brush.
void CMDSetEraserTool(const CMDParams&) { set_tool(ToolNumber::Eraser); }

// These draw freehand at first; the palettes show which way.
static void SetPaintingTool(int16_t tool) {
    // Shared by the tools that must not keep the way of drawing left by the tool before them.
    set_tool(tool);
    external_set_draw_style_brush(false);
}
void CMDSetDodgeTool(const CMDParams&) { SetPaintingTool(ToolNumber::Dodge); }
void CMDSetBurnTool(const CMDParams&) { SetPaintingTool(ToolNumber::Burn); }
void CMDSetRubberStampTool(const CMDParams&) { SetPaintingTool(ToolNumber::RubberStamp); }

// This and the next four tools are taken without a look at params.mayRun.
void CMDSetHandTool(const CMDParams&) { set_tool(ToolNumber::Hand); }
void CMDSetMagnifierTool(const CMDParams&) { set_tool(ToolNumber::Magnifier); }
void CMDSetRectSelectionTool(const CMDParams&) { set_tool(ToolNumber::RectSelection); }
void CMDSetOvalSelectionTool(const CMDParams&) { set_tool(ToolNumber::OvalSelection); }
void CMDSetLassoTool(const CMDParams&) { set_tool(ToolNumber::Lasso); }

// When mayRun is false the command does nothing, and the tool in hand stays.
static void TakeTool(const CMDParams& params, int16_t tool) {
    if (params.mayRun) set_tool(tool);
}
void CMDSetDropperTool(const CMDParams& params) { TakeTool(params, ToolNumber::Dropper); }
void CMDSetMagicWandTool(const CMDParams& params) { TakeTool(params, ToolNumber::MagicWand); }
void CMDSetCropTool(const CMDParams& params) { TakeTool(params, ToolNumber::Crop); }
void CMDSetBucketTool(const CMDParams& params) { TakeTool(params, ToolNumber::Fill); }
void CMDSetFloatingSelectionTool(const CMDParams& params) { TakeTool(params, ToolNumber::LayerAdjuster); }
void CMDSetGoldenTool(const CMDParams& params) { TakeTool(params, ToolNumber::GoldenGrid); }
void CMDSetProportionalGridTool(const CMDParams& params) { TakeTool(params, ToolNumber::LayoutGrid); }
void CMDSetPerspectiveGridTool(const CMDParams& params) { TakeTool(params, ToolNumber::PerspectiveGrid); }
void CMDSetPageRotateTool(const CMDParams& params) { TakeTool(params, ToolNumber::RotatePage); }
void CMDSetClonerTool(const CMDParams& params) { TakeTool(params, ToolNumber::Cloner); }
void CMDSetShapesPenTool(const CMDParams& params) { TakeTool(params, ToolNumber::Pen); }
void CMDSetShapesQuickCurveTool(const CMDParams& params) { TakeTool(params, ToolNumber::QuickCurve); }
void CMDSetRectShapeTool(const CMDParams& params) { TakeTool(params, ToolNumber::RectShape); }
void CMDSetOvalShapeTool(const CMDParams& params) { TakeTool(params, ToolNumber::OvalShape); }
void CMDSetScissorsTool(const CMDParams& params) { TakeTool(params, ToolNumber::Scissors); }
void CMDSetRemovePointTool(const CMDParams& params) { TakeTool(params, ToolNumber::RemovePoint); }
void CMDSetCornerPointTool(const CMDParams& params) { TakeTool(params, ToolNumber::ConvertPoint); }

// --- The arrow keys

// Moves by pixels of the window; on large views by whole ones of the picture. On a turned page that goes along the edge
// that lies most in the arrow's direction.
static void MoveByKey(const CMDParams& params, int right, int down, bool large) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    // The angle is fixed point with 16 bits of fraction, so 65536 is one radian.
    const double turned = area->GetCanvas()->angle / 65536.0; // radians
    // Rounds to the nearest quarter turn, and the mask brings it into 0 to 3, negative angles too:
    // 80 degrees is 0.89 quarters, so 1, and -90 degrees gives -1 & 3 = 3. Each pass turns the
    // direction once: the right arrow (1, 0) becomes (0, 1), and the up arrow (0, -1) becomes (1,
    // 0).
    for (int quarters = RoundHalfUp(turned / (std::numbers::pi / 2)) & 3; quarters > 0; --quarters)
        down = std::exchange(right, -down);
    // The step depends on whether a layer is current. As right and down are -1, 0 or 1, the
    // products below are one step, its negative or nothing.
    const Fixed step = area->GetCanvas()->current_layer ? area->at_least_one_pixel() : area->one_pixel();
    ProcessArrowKeys(params.keyEvent, right * step, down * step, large);
}
// Down is positive, as in window coordinates, so left and up are -1. The four Move commands ask
// for the large step and the four Nudge commands for the small one; nothing else differs.
void CMDMoveSelectionLeft(const CMDParams& params) { MoveByKey(params, -1, 0, true); }
void CMDMoveSelectionRight(const CMDParams& params) { MoveByKey(params, 1, 0, true); }
void CMDMoveSelectionUp(const CMDParams& params) { MoveByKey(params, 0, -1, true); }
void CMDMoveSelectionDown(const CMDParams& params) { MoveByKey(params, 0, 1, true); }
void CMDNudgeSelectionLeft(const CMDParams& params) { MoveByKey(params, -1, 0, false); }
void CMDNudgeSelectionRight(const CMDParams& params) { MoveByKey(params, 1, 0, false); }
void CMDNudgeSelectionUp(const CMDParams& params) { MoveByKey(params, 0, -1, false); }
void CMDNudgeSelectionDown(const CMDParams& params) { MoveByKey(params, 0, 1, false); }

// --- The view

void CMDToggleScreenMode(const CMDParams&) {
    constexpr int16_t kWayBack = 415;
    // The mode changes first, so the test below sees the new one: the hint on how to get back
    // comes on entering full screen and not on leaving it.
    toggle_screen_mode();
    if (const UmbrDocWindow* window = UmbrDocWindow::GetCurrent(); window && window->isFullScreenMode())
        show_hint_once(kWayBack);
}

void CMDEscapeMode(const CMDParams&) { escape_mode = !escape_mode; }

static void ZoomByStep(bool out) {
    // The edit area works out the next scale itself; without a current one nothing happens.
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) zoom_window(area->GetNewScaleFactor(out), area, nullptr);
}
void CMDZoomIn(const CMDParams&) { ZoomByStep(false); }
void CMDZoomOut(const CMDParams&) { ZoomByStep(true); }
void CMDZoomToFit(const CMDParams&) { zoom_to_fit(true); }
void CMDZoomToActual(const CMDParams&) {
    // kFixedOne is a scale of 1.0, so one pixel of the picture takes one of the window.
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) zoom_window(kFixedOne, area, nullptr);
}

void CMDToggleRenderImpasto(const CMDParams&) { toggle_impasto(); }
void CMDToggleColorManagement(const CMDParams&) { toggle_color_management(); }
void CMDToggleTracingPaper(const CMDParams&) { toggle_tracing_paper(false); }
void CMDTracingPaper(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    // A current layer that carries this flag stops the command before anything changes. The layer
    // may be null, hence the test before its flags are read.
    if (doc && doc->current_layer && (doc->current_layer->flags & kCruiserCloneReference)) return;
    // Done before the paper is toggled. Without a document this step is left out, but the toggle
    // still runs.
    if (doc) AutoPainting::follow_source_layer();
    toggle_tracing_paper(true);
}

// --- What is marked

void CMDToggleSelectionMarquee(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc || !doc->GetEditArea()) return;
    // The wanted state is passed, the opposite of the document's own, so each document keeps its
    // marquee setting apart.
    set_marquee_state(*doc->GetEditArea(), !doc->marquee_shown);
    // Only noted here; the main loop calls show_changes() before it serves the next event.
    note_change(Change::commands);
}
void CMDToggleShapeMarquee(const CMDParams& params) {
    if (!params.mayRun || !canvas::main_buffer) return;
    // One switch for the program and not for each document; only the shapes of the current
    // document are redrawn at once.
    display_shape_marquee = !display_shape_marquee;
    inval_shapes(canvas::main_buffer);
    note_change(Change::commands);
}

// --- Grids

void CMDToggleLayoutGrid(const CMDParams&) { toggle_enable_layout_grid(); }
void CMDToggleGoldenSection(const CMDParams&) { toggle_enable_golden_grid(); }

// --- Documents

static void GoTo(canvas* doc) {
    // A collapsed window is opened before it is brought into sight. A document without an edit
    // area skips both and still becomes the active one.
    if (const UmbrEditArea* area = doc->GetEditArea()) {
        CollapseWindow(area->GetWindow(), false);
        bring_into_sight(*area);
    }
    make_buffer_active(doc);
}

// Around the list of open documents, by as many places.
static void GoOn(size_t places) {
    const auto current = std::ranges::find(buffers, canvas::main_buffer);
    // Without a current document the search ends at end(). With fewer than two there is nowhere to
    // go, and the modulo below never divides by zero.
    if (current == buffers.end() || buffers.size() < 2) return;
    // With three documents and the first one current, going back passes 2 places: (0 + 2) % 3 = 2,
    // the last. Going on from there passes 1: (2 + 1) % 3 = 0.
    GoTo(buffers[(static_cast<size_t>(current - buffers.begin()) + places) % buffers.size()]);
}
void CMDNextDocument(const CMDParams&) { GoOn(1); }
void CMDPrevDocument(const CMDParams& params) {
    // One step back is the same as size - 1 steps on, which avoids a negative index. With no
    // documents the subtraction wraps around, but GoOn() returns before it uses the number.
    if (params.mayRun) GoOn(buffers.size() - 1);
}

void CMDSetCurrentImage(const CMDParams& params) {
    const int index = params.menuItem - first_window_on_menu;
    // The document is known only by its place in the menu, so a call without a menu is ignored, as
    // is an item outside the list. If the first document is item 9, item 11 gives index 2.
    if (!params.menuID || index < 0 || index >= std::ssize(windows_on_menu)) return;
    GoTo(windows_on_menu[static_cast<size_t>(index)]->GetCanvas());
}

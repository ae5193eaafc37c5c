/*
 * Owns the current tool, creates tools by number and hands over from one to the next, and gives
 * tools shared ways to act as the layer or path adjuster or as the dropper. A lasting change goes
 * through SetNewTool, which first ends any temporary tool. EnterTool puts the current object on a
 * stack and LeaveTool brings the same object back with its state. In each change the old tool gets
 * EndTool while it is still current, and the new one gets BeginTool once it is in place. Tools
 * that are done wait in a list until DisposeEndedTools, as the change may come from their own
 * handlers.
 */
#include "Source/DocumentView/Tools/Tool.h"

#include "Source/CanvasOps/TransformHandles.h"
#include "Source/Colour/Dropper.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/DocumentView/Tools/EditingTools.h"
#include "Source/DocumentView/Tools/NavigationTools.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionTools.h"

namespace Tessary::Umbrane::Tools {

namespace {

constexpr int kNoCursor = 0;

// By handle, from 0 to 7.
constexpr int kLayerHandles[] = {kScaleLeftBottomCursor,  kScaleWidthCursor,    kScaleLeftTopCursor,
                                 kScaleHeightCursor,      kScaleRightTopCursor, kScaleWidthCursor,
                                 kScaleRightBottomCursor, kScaleHeightCursor};
// The corners run in another order than those of a layer: handle 0 is the left top here and the
// left bottom there, so the two tables can't be exchanged.
constexpr int kPathHandles[] = {kScaleLeftTopCursor,     kScaleWidthCursor, kScaleLeftBottomCursor, kScaleHeightCursor,
                                kScaleRightBottomCursor, kScaleWidthCursor, kScaleRightTopCursor,   kScaleHeightCursor};
constexpr int kTurningHandles[] = {kRotateCursor, kSlantUpwardsCursor, kRotateCursor, kSlantSidewaysCursor,
                                   kRotateCursor, kSlantUpwardsCursor, kRotateCursor, kSlantSidewaysCursor};

void ShowCursor(int id) {
    if (id != kNoCursor) CCursor::set_cursor(id);
}

int OfHandle(const int (&cursors)[8], int16_t handle) {
    return handle >= 0 && handle < 8 ? cursors[handle] : kNoCursor;
}

} // namespace

// --- What tools share

void CTool::AdjustLayer(const DocEvent& e, bool meanwhile) {
    active = false; // its drags end before it returns
    if (floater_handles_proc(e)) return;
    DocEvent click = e;
    const uint32_t keys = e.modifiers & kToolModifiers;
    // The command key only borrowed the adjuster and is taken out of the click. Command with
    // option thus arrives as option alone, and ptr_down gets its option argument set, matching the
    // copy cursor in TrackFloaterAdjuster.
    if (meanwhile && IsAdjusterKeys(keys)) {
        click.modifiers &= ~uint32_t{cmdKey};
    } else if (keys == (optionKey | shiftKey)) {
        dropper_down(click, false);
        active = true;
        return;
    }
    if ((click.modifiers & kToolModifiers) == (controlKey | optionKey | shiftKey)) click.modifiers &= ~kToolModifiers;
    ptr_down(click, click.modifiers & optionKey);
}

bool CTool::DropperDownIfOptionKey(const DocEvent& e) {
    if ((e.modifiers & kToolModifiers) != optionKey) return false;
    dropper_down(e, false);
    // The assignment is intended: it marks the drag as begun and returns true at once.
    return active = true;
}

void CTool::TrackFloaterAdjuster(const DocEvent& e, bool meanwhile) {
    const uint32_t keys = e.modifiers & kToolModifiers;
    int16_t handle = 0;
    if (!rt_floater_hotspots(*e.area, e.localPoint, &handle)) {
        if (meanwhile)
            ShowCursor(keys == (cmdKey | optionKey) ? kCopyLayerCursor : kMoveLayerCursor);
        else
            ShowCursor(keys == (optionKey | shiftKey) ? kDropperCursor
                       : keys == optionKey            ? kCopyLayerCursor
                                                      : kMoveLayerCursor);
        return;
    }
    // The command key turns and slants only when the layer adjuster is the chosen tool; when keys
    // borrowed it, the handles keep their scaling cursors.
    const bool scales = meanwhile || !(keys & cmdKey);
    ShowCursor(OfHandle(scales ? kLayerHandles : kTurningHandles, handle));
}

void CTool::TrackPathAdjuster(const DocEvent& e) {
    const bool lasso = id == ToolNumber::Lasso;
    const uint32_t keys = e.modifiers & kToolModifiers;
    int16_t handle = 0;
    if (rt_frisket_hotspots(*e.area, e.localPoint, &handle))
        ShowCursor(OfHandle(keys & cmdKey ? kTurningHandles : kPathHandles, handle));
    else if (keys & optionKey)
        ShowCursor(lasso ? kLassoSubtractCursor : kCopySelectionCursor);
    else if (keys == shiftKey)
        ShowCursor(lasso ? int{kLassoAddCursor} : kNoCursor);
    else
        ShowCursor(kMoveSelectionCursor);
}

// --- The current one

CToolSelector& CToolSelector::Instance() {
    static CToolSelector selector;
    return selector;
}

CToolSelector::CToolSelector() : current(CreateTool(ToolNumber::Brush)) {}

std::unique_ptr<CTool> CToolSelector::CreateTool(int16_t id) {
    const auto make = [id]() -> std::unique_ptr<CTool> {
        switch (id) {
        case ToolNumber::Brush:
            return std::make_unique<CBrushTool>();
        case ToolNumber::Dodge:
        case ToolNumber::Burn:
        case ToolNumber::Cloner:
        case ToolNumber::RubberStamp:
        case ToolNumber::Eraser:
            return MakeSubstitutedBrushTool(id);
        case ToolNumber::Crop:
        case ToolNumber::GoldenGrid:
        case ToolNumber::LayoutGrid:
        case ToolNumber::PerspectiveGrid:
        case ToolNumber::Dropper:
        case ToolNumber::Fill:
        case ToolNumber::Magnifier:
        case ToolNumber::Hand:
        case ToolNumber::RotatePage:
            return MakeNavigationTool(id);
        default:
            return id >= ToolNumber::Brush && id < ToolNumber::End ? MakeEditingTool(id) : nullptr;
        }
    };
    std::unique_ptr<CTool> tool = make();
    // The number is set after construction, so a tool's constructor still sees 0.
    if (tool) tool->id = id;
    return tool;
}

// The new tool is made before the old one is ended, so a number without a tool leaves everything
// as it was. The caller's list decides whether the old tool can return or waits for disposal.
bool CToolSelector::Replace(int16_t id, std::vector<std::unique_ptr<CTool>>& replaced) {
    if (current->id == id) return false;
    std::unique_ptr<CTool> next = CreateTool(id);
    if (!next) return false;
    current->EndTool(id);
    const int16_t previous = current->id;
    replaced.push_back(std::exchange(current, std::move(next)));
    current->BeginTool(previous);
    return true;
}

void CToolSelector::SetNewTool(int16_t id) {
    LeaveTool(); // or the one in its place for a moment would bring back the tool before it
    // LeaveTool may already have brought back the tool that is asked for; Replace then returns
    // false and nothing more is done.
    if (!Replace(id, ended)) return;
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent()) area->UpdateCursor();
}

void CToolSelector::EnterTool(int16_t id) { Replace(id, suspended); }

void CToolSelector::LeaveTool() {
    if (suspended.empty()) return;
    const int16_t left = current->id;
    current->EndTool(suspended.back()->id);
    ended.push_back(std::exchange(current, std::move(suspended.back())));
    // The move has left a null at the end of the stack. It has to go before BeginTool, since
    // ChosenTool reads the stack.
    suspended.pop_back();
    current->BeginTool(left);
}

} // namespace Tessary::Umbrane::Tools

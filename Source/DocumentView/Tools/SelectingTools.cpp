/*
 * Makes the tools that select and adjust, and keeps the two modes that a press without modifier
 * keys falls back on. In the selecting tools a press goes through tests in a fixed order:
 * adjusting a layer, option with shift, dragging a selection that is there, and last a new
 * selection through the stored function. The cursor is worked out from the same keys and modes.
 * The wand replaces two of these steps, so that it can drag a frame that limits its search. The
 * setters clamp the modes, because the style that comes from them is an index into the cursors.
 */
#include "Source/DocumentView/Tools/SelectingTools.h"

#include "Platform/Drawing/Regions.h"
#include "Source/Colour/Dropper.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathTransform.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Selections/SelectionTools.h"

using Tessary::Umbrane::CCursor;
using Tessary::Umbrane::Tools::CTool;

namespace {

// The wand has a mode of its own, so setting one leaves the other alone.
int16_t selection_mode = kNewSelectionMode, wand_selection_mode = kNewSelectionMode;

constexpr uint32_t kOptionShift = optionKey | shiftKey;
uint32_t Keys(const DocEvent& e) { return e.modifiers & kToolModifiers; }

// Shift adds, option subtracts; a plain press inside the selection drags it.
class CSelTool : public CTool {
public:
    using Selector = void (*)(const DocEvent&, SelectionStyle);
    CSelTool(Selector select, std::array<int, 3> cursors) : select(select), cursors(cursors) {}

protected:
    // The first test that holds takes the press. Option with shift has to come before Drags: its
    // style is replace, so inside a selection the press would otherwise move that selection.
    void OnMouseDown(const DocEvent& e) override {
        if (Adjusts(e)) return AdjustLayer(e, true);
        if (Keys(e) == kOptionShift) {
            active = OptionShiftDown(e);
        } else if (Drags(e)) {
            active = frisket_pointer_down(e, false) != 0;
        } else {
            // The selecting function returns nothing, so unlike the two branches above this one
            // leaves `active` as it was.
            select(e, Style(e));
        }
    }

    void OnTrackCursor(const DocEvent& e) override {
        set_frisket_hotspot_display(*e.area, false);
        if (Adjusts(e)) return TrackFloaterAdjuster(e, true);
        // The wand is left out because it uses these keys for its search frame, not to pick up a
        // colour.
        const bool dropper = Keys(e) == kOptionShift && id != ToolNumber::MagicWand;
        if (!dropper && Drags(e)) return TrackPathAdjuster(e);
        CCursor::set_cursor(dropper ? kDropperCursor : cursors[static_cast<size_t>(Style(e))]);
    }

    virtual bool Adjusts(const DocEvent& e) const { return IsAdjusterKeys(e.modifiers) && !e.area->vuvudAzo; }
    // The comma drops whatever the dropper gives back, so the press counts as active in any case.
    virtual bool OptionShiftDown(const DocEvent& e) { return dropper_down(e, false), true; }

private:
    SelectionStyle Style(const DocEvent& e) const {
        if (Keys(e) == kOptionShift) return SelectionStyle::replace; // the wand's limited search, whatever the mode
        if (Keys(e) == shiftKey) return SelectionStyle::add;
        if (Keys(e) == optionKey) return SelectionStyle::subtract;
        // Modes run the other way round from styles: new gives 2 - 2 = 0, add 2 - 1 = 1 and
        // subtract 2 - 0 = 2. The cursors stand in that same order.
        return static_cast<SelectionStyle>(kNewSelectionMode -
                                           (id == ToolNumber::MagicWand ? wand_selection_mode : selection_mode));
    }

    // A press that adds or subtracts never drags, so it can begin its outline inside the selection
    // that it changes.
    bool Drags(const DocEvent& e) const {
        return Style(e) == SelectionStyle::replace && in_a_selection(e.canvas, e.docPoint);
    }

    Selector select;
    std::array<int, 3> cursors; // by style
};

// With option and shift it drags a rectangle that limits its search.
class CMagicWandTool : public CSelTool {
public:
    CMagicWandTool()
        : CSelTool([](const DocEvent& e, SelectionStyle style) { magic_wand_mouse_down(e, style, true); },
                   {kWandCursor, kWandAddCursor, kWandSubtractCursor}) {}

private:
    // Command adjusts with or without option, but not together with shift.
    bool Adjusts(const DocEvent& e) const override { return (Keys(e) & ~optionKey) == cmdKey; }

    bool OptionShiftDown(const DocEvent& e) override {
        // False keeps `active` off, so the moves and the release that follow this press do
        // nothing.
        if (!get_picture(e.canvas)) return false;
        start = e.docPoint;
        // While the limit is empty FlipFrame draws nothing, so the first move has no old frame to
        // take away.
        limit = {};
        CCursor::set_cursor(kPlainCursor);
        return true;
    }

    void OnMouseMove(const DocEvent& e) override {
        if (!active) return;
        // The frame is drawn by XOR, so this first flip removes the old one and the second shows
        // the new one. It must run while `limit` still holds the old frame, or that would stay on
        // the screen.
        FlipFrame(e);
        Pt2Rect(start, e.docPoint, &limit);
        FlipFrame(e);
    }

    void OnMouseUp(const DocEvent& e) override {
        if (!std::exchange(active, false)) return;
        FlipFrame(e);
        // The limit is stored before the wand is called. A frame that limits_a_search turns down
        // clears the limit of an earlier search. The wand then gets the place of the release, not
        // that of the press.
        wand_rt_limit = limits_a_search(*e.area, limit) ? std::optional(limit) : std::nullopt;
        magic_wand_mouse_down(e, SelectionStyle::replace, false);
    }

    bool ChangePaletteState() override {
        // Only the selection needs a document; the wand's own state is reset without one, too.
        if (canvas* doc = canvas::main_buffer) put_selection_aside(doc);
        reset_wand_internals();
        update_wand_info();
        return true;
    }

    void FlipFrame(const DocEvent& e) const {
        if (!EmptyRect(&limit)) xor_frisket_rect(*e.area, &limit);
    }

    Point start;
    Rect limit;
};

class CPathAdjusterTool : public CTool {
    static bool Adjusts(const DocEvent& e) {
        int16_t handle = 0;
        // A press on a hotspot goes to the selection even with the adjuster keys down. Which
        // handle it hit doesn't matter here.
        return IsAdjusterKeys(e.modifiers) && !rt_frisket_hotspots(*e.area, e.localPoint, &handle);
    }

    void OnMouseDown(const DocEvent& e) override {
        if (Adjusts(e)) return AdjustLayer(e, true);
        constexpr int16_t kSelectFirst = 294;
        active = frisket_pointer_down(e, true) != 0;
        // This is asked after the press has been handled, and the hint needs both answers: the
        // queue is empty and the canvas has no selection either.
        if (emptyqueue(&e.canvas->friskets) && !is_selection(e.canvas, nullptr)) show_hint(kSelectFirst);
    }

    void OnTrackCursor(const DocEvent& e) override {
        Adjusts(e) ? TrackFloaterAdjuster(e, true) : TrackPathAdjuster(e);
    }
};

} // namespace

std::unique_ptr<CTool> MakeSelectionTool(int16_t id) {
    constexpr std::array<int, 3> kCrosses{kPlainCursor, kAddSelectionCursor, kSubtractSelectionCursor};
    switch (id) {
    case ToolNumber::RectSelection:
        // A lambda without captures turns into the plain function pointer that Selector is, so
        // nothing here has to outlive the call.
        return std::make_unique<CSelTool>([](const DocEvent& e, SelectionStyle style) { sel_down(e, style); },
                                          kCrosses);
    case ToolNumber::OvalSelection:
        return std::make_unique<CSelTool>([](const DocEvent& e, SelectionStyle style) { sel_oval_down(e, style); },
                                          kCrosses);
    case ToolNumber::Lasso:
        return std::make_unique<CSelTool>(lasso_down,
                                          std::array<int, 3>{kLassoCursor, kLassoAddCursor, kLassoSubtractCursor});
    case ToolNumber::MagicWand:
        return std::make_unique<CMagicWandTool>();
    case ToolNumber::PathAdjuster:
        return std::make_unique<CPathAdjusterTool>();
    default:
        return nullptr;
    }
}

int16_t GetSelectionMode() { return selection_mode; }
int16_t GetWandSelectionMode() { return wand_selection_mode; }

void SetSelectionMode(int16_t mode) {
    // A value outside 0 to 2 goes to the nearest mode, so 5 becomes 2, a new selection. Without
    // the clamp Style could point past the three cursors.
    selection_mode = std::clamp<int16_t>(mode, kSubtractSelectionMode, kNewSelectionMode);
    update_short_dispatcher(UpdateCategory::SelectionMode, selection_mode, false);
}

// Unlike SetSelectionMode this sends no update, so a caller that shows the mode has to refresh it.
void SetWandSelectionMode(int16_t mode) {
    wand_selection_mode = std::clamp<int16_t>(mode, kSubtractSelectionMode, kNewSelectionMode);
}

// The wand's mode stays as it is. The setter has already sent one category, and the second is sent
// besides it.
void reset_selection_tool() {
    SetSelectionMode(kNewSelectionMode);
    update_short_dispatcher(UpdateCategory::SelectionModeUpdate, selection_mode, false);
    select_nothing(canvas::main_buffer);
}

void CMDSetPathAdjusterTool(const CMDParams& params) {
    if (params.mayRun) set_tool(ToolNumber::PathAdjuster);
}

// The toolbox's tools and the one that is current.
#pragma once

#include "Source/DocumentView/DocEvent.h"

#include <memory>
#include <vector>

namespace ToolNumber {
enum : int16_t {
    Brush = 1,
    LayerAdjuster = 2,
    RectSelection = 3,
    OvalSelection = 4,
    Lasso = 5,
    MagicWand = 6,
    Crop = 7,
    PathAdjuster = 8,
    Pen = 9,
    QuickCurve = 10,
    RectShape = 11,
    OvalShape = 12,
    Text = 13,
    ShapeSelection = 14,
    Scissors = 15,
    AddPoint = 16,
    RemovePoint = 17,
    ConvertPoint = 18,
    Dodge = 19,
    Burn = 20,
    GoldenGrid = 21,
    LayoutGrid = 22,
    PerspectiveGrid = 23,
    Cloner = 24,
    RubberStamp = 25,
    Eraser = 26,
    Dropper = 27,
    Fill = 28,
    Magnifier = 29,
    Hand = 30,
    RotatePage = 31,
    WholeShapeSelection = 32,
    End
};
}

namespace Tessary::Umbrane::Tools {

// A tool gets every press in a picture, the movements until the release, and the movements without a button.
class CTool {
public:
    CTool() = default;
    CTool(const CTool&) = delete;
    CTool& operator=(const CTool&) = delete;
    virtual ~CTool() = default;

    int16_t id = 0; // a ToolNumber

    virtual void OnMouseDown(const DocEvent&) {}
    virtual void OnMouseMove(const DocEvent&) {} // while the button is down, also without movement
    virtual void OnMouseUp(const DocEvent&) {}
    virtual void OnTrackCursor(const DocEvent&) {} // sets the cursor
    virtual bool ChangePaletteState() { return true; }
    virtual void BeginTool(int16_t previousId) {}
    virtual void EndTool(int16_t nextId) {}
    virtual void UseTool(const DocEvent&) {} // a whole drag, from the press on
    virtual void EraseGhost(UmbrEditArea* area, bool alsoInvalidate) {}
    virtual void AbortAction() { active = false; }
    virtual void StopAction() { active = false; } // after every release
    virtual void ResetAction() {}                 // forgets what takes several clicks
    virtual void ResetTool() {}
    virtual bool OnEnterKey() { return false; }           // true: the key was for it
    virtual bool IsDrawAbortable() const { return true; } // redraws may stop for waiting input
    virtual bool IsBrushingTool() const { return false; }
    virtual bool IsSubstitutedBrushTool() const { return false; }

    bool IsActive() const { return active; } // between a press that began something and its release

protected:
    // Have a click, or the cursor, act as the layer adjuster's; `meanwhile` because keys are held (IsAdjusterKeys).
    void AdjustLayer(const DocEvent& e, bool meanwhile);
    void TrackFloaterAdjuster(const DocEvent& e, bool meanwhile);
    void TrackPathAdjuster(const DocEvent& e);
    // True when the option key was held alone and the dropper took the click.
    bool DropperDownIfOptionKey(const DocEvent& e);

    bool active = false;
};

class CToolSelector {
public:
    static CToolSelector& Instance();
    static CTool* GetCurrentTool() { return Instance().current.get(); } // never null
    static int16_t CurrentTool() { return GetCurrentTool()->id; }
    // The current one, or that which it stands in for.
    static int16_t ChosenTool() {
        return Instance().suspended.empty() ? CurrentTool() : Instance().suspended.front()->id;
    }
    CTool* operator->() const { return current.get(); }

    // Null for numbers that are no tool.
    static std::unique_ptr<CTool> CreateTool(int16_t id);

    // set_tool is what commands call: it also brings palettes and documents in step.
    void SetNewTool(int16_t id);
    // For a while, and back to the same object.
    void EnterTool(int16_t id);
    void LeaveTool();
    // A tool may be changed from inside its own handlers, so it lives on until the main loop has its turn.
    void DisposeEndedTools() { ended.clear(); }

private:
    CToolSelector();
    // False when the tool is current already, or there is none.
    bool Replace(int16_t id, std::vector<std::unique_ptr<CTool>>& replaced);

    std::unique_ptr<CTool> current;
    std::vector<std::unique_ptr<CTool>> suspended; // the latest at the end
    std::vector<std::unique_ptr<CTool>> ended;
};

} // namespace Tessary::Umbrane::Tools

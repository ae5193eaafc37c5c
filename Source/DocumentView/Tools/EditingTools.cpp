/*
 * Makes the tool for an id: the layer adjuster defined here, or what the selection, text and shape
 * code supplies.
 */
#include "Source/DocumentView/Tools/EditingTools.h"

#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/DocumentView/Tools/SelectingTools.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Text/TextTool.h"

using Tessary::Umbrane::Tools::CTool;

namespace {

class CFloaterAdjusterTool : public CTool {
    void OnMouseDown(const DocEvent& e) override { AdjustLayer(e, false); }
    void OnTrackCursor(const DocEvent& e) override { TrackFloaterAdjuster(e, false); }
    bool OnEnterKey() override { return commit_current_reference(); }
};

} // namespace

std::unique_ptr<CTool> MakeEditingTool(int16_t id) {
    if (id == ToolNumber::LayerAdjuster) return std::make_unique<CFloaterAdjusterTool>();
    // An empty result passes the id on; whatever is left after Text goes to MakeShapeTool, whose
    // answer is final.
    if (auto tool = MakeSelectionTool(id)) return tool;
    return id == ToolNumber::Text ? MakeTextTool() : MakeShapeTool(id);
}

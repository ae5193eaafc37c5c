#include "Source/DocumentView/Tools/EditingTools.h"

using Tessary::Umbrane::Tools::CTool;

namespace {

class CFloaterAdjusterTool : public CTool {
    void OnMouseDown(const DocEvent& e) override { AdjustLayer(e); }
    void OnTrackCursor(const DocEvent& e) override { TrackFloaterAdjuster(e); }
};

} // namespace

std::unique_ptr<CTool> MakeEditingTool(int16_t id) {
    if (id == ToolNumber::LayerAdjuster) return std::make_unique<CFloaterAdjusterTool>();
    return MakeSelectingTool(id);
}

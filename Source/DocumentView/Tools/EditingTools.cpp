#include "Source/DocumentView/Tools/EditingTools.h"

#include "Source/Colour/Dropper.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/Shell/Cursors.h"

using Tessary::Umbrane::CCursor;
using Tessary::Umbrane::Tools::CTool;

namespace {

class CFloaterAdjusterTool : public CTool {
    void OnMouseDown(const DocEvent& e) override { AdjustLayer(e, false); }
    void OnTrackCursor(const DocEvent& e) override { TrackFloaterAdjuster(e, false); }
};

// The rectangle and the oval: shift adds, option subtracts.
class CSelTool : public CTool {
    void OnMouseDown(const DocEvent& e) override {
        const uint32_t keys = e.modifiers & kToolModifiers;
        if (Adjusts(e)) return AdjustLayer(e, true);
        if (keys == (optionKey | shiftKey)) {
            dropper_down(e, false);
            active = true;
            return;
        }
        const SelectionStyle style = keys == shiftKey    ? SelectionStyle::add
                                     : keys == optionKey ? SelectionStyle::subtract
                                                         : SelectionStyle::replace;
        id == ToolNumber::OvalSelection ? sel_oval_down(e, style) : sel_down(e, style);
    }
    void OnTrackCursor(const DocEvent& e) override {
        constexpr int kPlain = 2, kAdd = 156, kSubtract = 157, kDropper = 204;
        const uint32_t keys = e.modifiers & kToolModifiers;
        if (Adjusts(e)) return TrackFloaterAdjuster(e, true);
        const int cursor = keys == shiftKey                 ? kAdd
                           : keys == optionKey              ? kSubtract
                           : keys == (optionKey | shiftKey) ? kDropper
                                                            : kPlain;
        CCursor::set_cursor(cursor, false, nullptr);
    }
    static bool Adjusts(const DocEvent& e) { return IsAdjusterKeys(e.modifiers) && !e.area->vuvudAzo; }
};

} // namespace

std::unique_ptr<CTool> MakeEditingTool(int16_t id) {
    if (id == ToolNumber::LayerAdjuster) return std::make_unique<CFloaterAdjusterTool>();
    if (id == ToolNumber::RectSelection || id == ToolNumber::OvalSelection) return std::make_unique<CSelTool>();
    return MakeSelectingTool(id);
}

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

// The rectangle, the oval, the lasso and the wand: shift adds, option subtracts.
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
        switch (id) {
        case ToolNumber::OvalSelection:
            return sel_oval_down(e, style);
        case ToolNumber::Lasso:
            return lasso_down(e, style);
        case ToolNumber::MagicWand:
            return magic_wand_mouse_down(e, style);
        default:
            return sel_down(e, style);
        }
    }
    void OnTrackCursor(const DocEvent& e) override {
        const uint32_t keys = e.modifiers & kToolModifiers;
        if (Adjusts(e)) return TrackFloaterAdjuster(e, true);
        const auto [plain, add, subtract] =
            id == ToolNumber::Lasso       ? Cursors{kLassoCursor, kLassoAddCursor, kLassoSubtractCursor}
            : id == ToolNumber::MagicWand ? Cursors{kWandCursor, kWandAddCursor, kWandSubtractCursor}
                                          : Cursors{kPlainCursor, kAddSelectionCursor, kSubtractSelectionCursor};
        const int cursor = keys == shiftKey                 ? add
                           : keys == optionKey              ? subtract
                           : keys == (optionKey | shiftKey) ? kDropperCursor
                                                            : plain;
        CCursor::set_cursor(cursor, false, nullptr);
    }
    struct Cursors {
        int plain, add, subtract;
    };
    static bool Adjusts(const DocEvent& e) { return IsAdjusterKeys(e.modifiers) && !e.area->vuvudAzo; }
};

} // namespace

std::unique_ptr<CTool> MakeEditingTool(int16_t id) {
    if (id == ToolNumber::LayerAdjuster) return std::make_unique<CFloaterAdjusterTool>();
    if (id >= ToolNumber::RectSelection && id <= ToolNumber::MagicWand) return std::make_unique<CSelTool>();
    return MakeSelectingTool(id);
}

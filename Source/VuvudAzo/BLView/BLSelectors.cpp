/*
 * Ties the drop-down lists of categories and variants to the current brush and to the views that
 * show their names and icon. A choice travels by messages: a variant selector that hears from its
 * category selector refills its list, selects the current variant and broadcasts in turn.
 */
#include "Source/VuvudAzo/BLView/BLSelectors.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Program/SharedMenus.h"

BLBrushSelector::BLBrushSelector(const Rect& place, bool linked)
    : BLSelector(place, hBrushSimpleSelectorMenu, BLMessage::CategoryChosen, linked) {}

void BLBrushSelector::syncToGlobalBrush(bool refill) {
    if (refill) {
        ResetData();
        ApplyFilter();
    }
    // Does not change the brush, but still broadcasts, so that listeners follow.
    choose(CurrentBrushSelection::getCategoryKey());
}

void BLBrushSelector::updateGlobalBrush() { goto_brush_by_key(GetSelectedKey()); }

BLVariantSelector::BLVariantSelector(const Rect& place, bool linked)
    : BLSelector(place, hVariantSelectorMenu, BLMessage::VariantChosen, linked) {}

void BLVariantSelector::listenToMessage(BLMessage, BLBroadcaster& sender) {
    // The cast to a reference throws for any other kind of sender, so this may listen to category
    // selectors only.
    ResetData(brush_library_name, dynamic_cast<BLBrushSelector&>(sender).GetSelectedKey());
    ApplyFilter();
    choose(CurrentBrushSelection::getVariantKey());
}

void BLVariantSelector::updateGlobalBrush() { goto_brush_by_key(std::string(category()), GetSelectedKey()); }

void BLVariantLabel::listenToMessage(BLMessage message, BLBroadcaster& sender) {
    const PStr name(dynamic_cast<CDropDownListControl&>(sender).GetSelectedDisplayName());
    message == BLMessage::CategoryChosen ? label_.SetBrushDisplayName(name) : label_.SetVariantDisplayName(name);
    invalidate();
}

void BLTransposerIcon::updateIcon(int transparency) {
    constexpr int kSixteenthsAtMost = 13;
    const Handle shown = selector_.GetSelectedIcon();
    if (!shown) return;
    // A fresh copy each time, or the white would add up with every call.
    icon_.reset(duplicate_pic(shown));
    if (!icon_) return;
    const Rect all = PicView(icon_.get()).bounds();
    // Whole sixteenths of white: 50 percent gives 650 / 100 = 6 of them, and 100 percent gives 13,
    // so the icon never vanishes.
    transparent_fill_pic_rect(icon_.get(), &all, 0xFFFFFF, transparency * kSixteenthsAtMost / 100 * kFixedOne / 16);
    invalidate();
}

void BLTransposerIcon::updateSelf() {
    draw_pic(icon_.get(), rect);
    Look::outline(rect, 0, 1, Look::colours().line);
}

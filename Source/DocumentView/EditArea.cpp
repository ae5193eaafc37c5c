#include "Source/DocumentView/EditArea.h"

#include "Source/DocumentView/Overlays/Rulers.h"

void clip_image_area(const UmbrEditArea& area, Rect* out) {
    constexpr int kRulerWidth = 15;
    const canvas* doc = area.GetCanvas();
    *out = doc->view_rect;
    if (!doc->rulers || !doc->rulers->shown) return;
    out->top = static_cast<int16_t>(out->top + kRulerWidth);
    out->left = static_cast<int16_t>(out->left + kRulerWidth);
}

#include "Source/PluginHost/PluginLayers.h"

#include "Source/DocumentView/EditArea.h"

void inval_back(canvas* doc, cruiser*, const Rect* r, bool update_lenses, bool redraw) {
    if (!doc) return;
    if (update_lenses) pf_update_lens(doc, r, false);
    UmbrEditArea* area = doc->GetEditArea();
    if (!redraw || !area) return;
    constexpr int16_t kBeyond = 4; // smoothed edges and outlines
    Rect shown;
    area->screen_bounding_rect(r, &shown);
    InsetRect(&shown, -kBeyond, -kBeyond);
    area->InvalidateWindow(shown);
}

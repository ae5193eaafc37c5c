#include "Source/Selections/Masks/GroupMasks.h"

#include "Platform/Drawing/Regions.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"

#include <algorithm>

void mask_members(const layer_mask& mask, cruiser* item) {
    if (item->kind == CruiserKind::Group) {
        for (cruiser* member : listed<cruiser>(static_cast<cruiser_group*>(item)->children))
            mask_members(mask, member);
        return;
    }
    Rect area = item->bounds;
    if (EmptyRect(&area)) return;
    const bool has_own = mask_in_force(item) != nullptr;
    if (has_own && !mask.enabled) return;
    const Rect masked = mask.GetFullRect(); // it also hides what is painted beside the item later
    UnionRect(&area, &masked, &area);
    if (!has_own) {
        dispose_layer_mask(item); // one that is off gives way
        if (!initialize_layer_mask(item, area, area, mask.Outside())) return;
    } else if (!layer_mask_cover_oversize(item, area)) {
        return;
    }
    layer_mask& own = *item->layer_mask;
    own.enabled = mask.enabled;
    const Rect full = own.GetFullRect();
    std::vector<uint8_t> values(RectWidthOf(area)), kept(values.size(), 255);
    for (int y = area.top; y < area.bottom; ++y) {
        get_mask_values(mask, mask.GetFullRect(), mask.Outside(), y, area.left, values);
        if (has_own) get_mask_values(own, full, own.Outside(), y, area.left, kept);
        std::ranges::transform(values, kept, values.begin(),
                               [](int a, int b) { return static_cast<uint8_t>((a * b + 127) / 255); });
        own.pixels->pb_put_mask_packed(y - full.top, area.left - full.left, RectWidthOf(area), values.data());
    }
}

#include "Source/Selections/Masks/GroupMasks.h"

#include "Platform/Drawing/Regions.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"

#include <algorithm>

namespace {

// A member is seen through those above it as far as they are clear. Under a half-open mask of its own each would be
// clearer, and what the group hides of itself would shine through: so what is covered gets less of the mask.
class SharedMask {
public:
    // Of an item, or of a group with this extent.
    SharedMask(const layer_mask& mask, const Rect& group)
        : mask(mask), group(group), clear(static_cast<size_t>(RectWidthOf(group)) * RectHeightOf(group), 255) {}

    // From the topmost member on.
    void GiveTo(cruiser* item);

private:
    void GiveRow(layer_mask& own, bool has_own, layer* covering, int y, const Rect& area);

    const layer_mask& mask;
    const Rect group;
    std::vector<uint8_t> clear; // what the members so far leave of it to those below
    std::vector<uint8_t> values, kept;
    std::vector<uint32_t> pixels;
};

int product(int a, int b) { return (a * b + 127) / 255; }

// With it, a member and those above hide together what the mask says.
int share(int value, int clear) {
    const int others = 255 * 255 - value * (255 - clear);
    return others == 0 ? value : (255 * value * clear + others / 2) / others;
}

// What hides others below it: its colours don't mix with theirs.
layer* covering_pixels(cruiser* item) {
    auto* shown = item->is_hidden() ? nullptr : dynamic_cast<layer*>(item->CreateLMCache());
    return shown && shown->method == 0 && shown->mask_on && !shown->mask_inverted ? shown : nullptr;
}

void SharedMask::GiveRow(layer_mask& own, bool has_own, layer* covering, int y, const Rect& area) {
    const Rect full = own.GetFullRect();
    get_mask_values(mask, mask.GetFullRect(), mask.Outside(), y, area.left, values);
    if (has_own) get_mask_values(own, full, own.Outside(), y, area.left, kept);
    const Rect shared = common_part(area, group);
    if (y >= shared.top && y < shared.bottom) {
        const int count = RectWidthOf(shared), skipped = shared.left - area.left;
        const std::span left(&clear[(y - group.top) * ptrdiff_t{RectWidthOf(group)} + shared.left - group.left],
                             static_cast<size_t>(count));
        if (covering)
            read_wet_combined(covering, {false, y - covering->offset_v, shared.left - covering->offset_h, count},
                              pixels.data());
        for (int x = 0; x < count; ++x) {
            uint8_t& value = values[x + skipped];
            value = static_cast<uint8_t>(share(value, left[x]));
            if (!covering) continue;
            const int opacity = (255 - static_cast<int>(pixels[x] >> 24)) * covering->opacity / 65535;
            left[x] = static_cast<uint8_t>(product(left[x], 255 - product(opacity, kept[x + skipped])));
        }
    }
    std::ranges::transform(values, kept, values.begin(), [](int a, int b) { return uint8_t(product(a, b)); });
    own.pixels->pb_put_mask_packed(y - full.top, area.left - full.left, RectWidthOf(area), values.data());
}

void SharedMask::GiveTo(cruiser* item) {
    if (item->kind == CruiserKind::Group) {
        const queue& members = static_cast<cruiser_group*>(item)->children;
        for (queue* member = members.prev; member != &members; member = member->prev)
            GiveTo(static_cast<cruiser*>(member));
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
    values.resize(RectWidthOf(area));
    kept.assign(values.size(), 255);
    pixels.resize(values.size());
    layer* covering = clear.empty() ? nullptr : covering_pixels(item);
    for (int y = area.top; y < area.bottom; ++y)
        GiveRow(own, has_own, covering, y, area);
}

} // namespace

void mask_members(const layer_mask& mask, cruiser* item) {
    SharedMask(mask, item->kind == CruiserKind::Group ? bounds_with_members(item) : Rect()).GiveTo(item);
}

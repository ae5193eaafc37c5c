/*
 * Redraws masks when their items are scaled, turned or slanted. A layer's mask keeps its values
 * from before the first change, together with a map from its present pixels back to them. Each
 * further change only extends that map and draws from the original again, so blur doesn't build
 * up. Once somebody has painted on the mask, its present pixels become the new original. Masks
 * handled by move_mask_values keep no original and are resampled every time.
 */
#include "Source/CanvasOps/MaskTransform.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"

#include <cmath>

struct original_mask {
    picture_database pixels;
    int width, height;
    StraightMap places; // of the mask's present values in this one; both begin at 0
    Rect shown;         // of the item, there
};

namespace {

// Values as they follow from the original.
class Rendered {
public:
    // Keeps a reference to the original, which must outlive this object. The samples per side
    // follow the square root of the growth in area: an item shrunk to a third covers 9 original
    // pixels with each of its own, giving 3 by 3 samples.
    explicit Rendered(const original_mask& original)
        : from(original), values(size_t(from.width) * from.height),
          samples(std::clamp(RoundHalfUp<int>(std::sqrt(from.places.Growth())), 1, kMostSamples)) {
        for (int y = 0; y < from.height; ++y)
            from.pixels->pb_get_mask_packed(y, 0, from.width, &values[size_t(y) * from.width], false);
    }

    // A pixel of the item that takes in several of the original's is their mean.
    void Row(int y, int left, std::span<uint8_t> out) const {
        const bool in_item = y >= from.shown.top && y < from.shown.bottom;
        for (int x = left; uint8_t & value : out) {
            // Outside the item one sample in the middle is enough. With n = 2 the samples lie at
            // 0.25 and 0.75 in both directions.
            const int n = in_item && x >= from.shown.left && x < from.shown.right ? samples : 1;
            double sum = 0;
            for (int i = 0; i < n * n; ++i)
                sum += At(from.places({x + (i % n + 0.5) / n, y + (i / n + 0.5) / n}));
            value = static_cast<uint8_t>(sum / (n * n) + 0.5);
            ++x;
        }
    }

private:
    static constexpr int kMostSamples = 16;

    // Between the middles of four pixels. Beyond its edges a mask goes on as it ends there.
    double At(Place at) const {
        // Pixel middles lie at halves, so place 0.5 is exactly pixel 0, and 3.0 is halfway between
        // pixels 2 and 3. Clamping repeats the edge values and needs at least one row and column.
        const double x = std::clamp(at.x - 0.5, 0.0, from.width - 1.0),
                     y = std::clamp(at.y - 0.5, 0.0, from.height - 1.0);
        const int left = static_cast<int>(x), top = static_cast<int>(y);
        const int right = std::min(left + 1, from.width - 1), bottom = std::min(top + 1, from.height - 1);
        const auto value = [&](int column, int row) { return double(values[size_t(row) * from.width + column]); };
        const auto between = [&](int row) { return std::lerp(value(left, row), value(right, row), x - left); };
        return std::lerp(between(top), between(bottom), y - top);
    }

    const original_mask& from;
    std::vector<uint8_t> values;
    int samples;
};

// For an area of that size.
bool render(picture_database& made, const original_mask& original, const Rect& area, const user_mask& mask) {
    // Draws into a new database and leaves the mask untouched, so the callers can swap the pixels
    // in only after everything has succeeded.
    if (!new_mask_database(made, mask.pixels.owner(), RectHeightOf(area), RectWidthOf(area), mask.Outside()))
        return false;
    const Rendered rendered(original);
    std::vector<uint8_t> row(RectWidthOf(area));
    for (int y = 0; y < RectHeightOf(area); ++y) {
        rendered.Row(y, 0, row);
        made->pb_put_mask_packed(y, 0, RectWidthOf(area), row.data());
    }
    return true;
}

// Whether nobody has painted on the mask since it was made from its original.
bool is_as_rendered(const layer_mask& mask) {
    if (!mask.original) return false;
    const Rendered rendered(*mask.original);
    const Rect& shown = mask.original->shown;
    std::vector<uint8_t> now(std::max(RectWidthOf(shown), 0)), made(now);
    for (int y = shown.top; y < shown.bottom; ++y) {
        // Adding original_at leads from the coordinates of the last rendering to the mask's
        // present ones. Only the part under the item is compared, and a difference of 1 still
        // counts as unpainted.
        mask.pixels->pb_get_mask_packed(y + mask.original_at.v, shown.left + mask.original_at.h, RectWidthOf(shown),
                                        now.data(), false);
        rendered.Row(y, shown.left, made);
        if (!std::ranges::equal(now, made, [](int a, int b) { return std::abs(a - b) <= 1; })) return false;
    }
    return true;
}

} // namespace

void transform_layer_mask(cruiser& item, const place_map& moved) try {
    layer_mask* mask = item.layer_mask;
    const StraightMap forth = straight(moved);
    // The negated comparison also turns away a growth that is not a number. A map that flattens
    // the item has no usable inverse.
    if (!mask || !(forth.Growth() > 1e-6)) return;
    Rect area, shown;
    UnionRect(&item.bounds, &canvas::main_buffer->bounds, &area);
    SectRect(&item.bounds, &area, &shown);
    const Rect before = mask->mask_rect;
    const bool begins = !is_as_rendered(*mask);
    auto original =
        begins ? original_mask{mask->pixels, RectWidthOf(before), RectHeightOf(before), {}, {}} : *mask->original;
    const Point start = begins ? Point{} : mask->original_at;
    // Goes backwards: from the new mask to the document, to where that place was before the move,
    // into the old mask, and on to the original. With area.left at -10 and a move by 20 to the
    // right, column 50 is place 40, formerly 20. The old map is captured by value because its
    // variable is being replaced.
    original.places = straight([&, back = inverse(forth), then = original.places](Place at) {
        const Place old = back({at.x + area.left, at.y + area.top});
        return then({old.x - before.left - start.h, old.y - before.top - start.v});
    });
    original.shown = shown;
    OffsetRect(&original.shown, -area.left, -area.top);

    picture_database made;
    if (!render(made, original, area, *mask)) throw std::bad_alloc();
    // The undo item must be made while the mask still has its old pixels and rectangle.
    add_undo_item(kept_mask(*mask));
    mask->pixels = made;
    mask->mask_rect = area;
    mask->original = std::make_shared<original_mask>(std::move(original));
    mask->original_at = {};
} catch (const std::bad_alloc&) { // the mask stays where it was
    stop_alert(kNoMemoryMessage);
}

void transform_layer_mask(cruiser& item, const place_map& before, const place_map& now) {
    const StraightMap old = straight(before);
    if (!(old.Growth() > 0)) return;
    // Leads from an old place in the document back to the item's own place, then to where that
    // stands now.
    transform_layer_mask(item, [back = inverse(old), forth = straight(now)](Place at) { return forth(back(at)); });
}

bool move_mask_values(user_mask& mask, const Rect& from, const Rect& to, const place_map& moved) try {
    // The whole target counts as shown, so all of it is averaged when shrinking. The caller has to
    // see to undo and to the mask's rectangle.
    original_mask original{mask.pixels, RectWidthOf(from), RectHeightOf(from), {}, to};
    OffsetRect(&original.shown, -to.left, -to.top);
    original.places = straight([&, back = inverse(straight(moved))](Place at) {
        const Place old = back({at.x + to.left, at.y + to.top});
        return Place{old.x - from.left, old.y - from.top};
    });
    picture_database made;
    if (!render(made, original, to, mask)) return false;
    mask.pixels = made;
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

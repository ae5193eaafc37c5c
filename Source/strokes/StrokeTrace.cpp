/*
 * Finds out whether a stroke left anything to see, and if not, what hides it. trace_of_stroke
 * compares rows of the painted planes with those kept in an undo step, then tests each changed row
 * against the mask, the layer's method and the items above, until one row is seen. seen_most_in
 * needs no stroke: it shares out the pixels of an area among the items, the canvas and the bare
 * paper, and names the one with the most. Both look at a sample of the rows only and take the
 * items frontmost first from shown_above.
 */
#include "Source/strokes/StrokeTrace.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

constexpr int kMostLooks = 16;     // rows of an area that are composed
constexpr int kMostCompared = 256; // and that are read: a stroke goes through all
constexpr uint8_t kHardlySeen = 8; // of 255

// Rounds down, so more rows than the limit can be looked at: 31 rows with a limit of 16 give a
// step of 1 and thus all 31. Low areas are read row by row.
int rows_between(const Rect& area, int most) { return std::max(1, RectHeightOf(area) / most); }

// What shows above an item, or above the canvas, frontmost first. A closed group counts as one.
std::vector<cruiser*> shown_above(canvas& doc, const cruiser* item) {
    std::vector<cruiser*> above;
    flo_list_traverse(&doc, [&](auto, cruiser* other, auto, auto) {
        const bool is_open_group = other->kind == CruiserKind::Group && other->open;
        if (other != item && !other->is_hidden() && !is_open_group) above.push_back(other);
        // Ends the walk at the item itself, as what follows lies below it.
        return other != item;
    });
    return above;
}

// A row of the stroke's picture, and what was there before.
class ComparedRow {
public:
    ComparedRow(const picture& target, const undo_stack_entry& step, int y, int left, int count)
        : changed(static_cast<size_t>(count)), now_(changed.size()), before_(changed.size()) {
        if (target.kind != CruiserKind::LiquidInk) Compare(target.depth_plane, step.depth, y, left); // that has its ink
        // Taken while only the depth has been compared, so that wetness and colour don't count as
        // relief.
        changes_relief = IsChanged();
        Compare(target.digital_wet_plane, step.digital_wet, y, left);
        // What depth and wetness have changed. A pixel whose colour looks the same falls back to
        // this and not to unchanged, so a new ridge in the old colour still counts.
        const std::vector<uint8_t> rest = changed;
        // Has to be the last comparison, since Paint and WasClear read the colours it leaves in
        // the two rows.
        Compare(target.color_plane, step.color, y, left);
        for (size_t i = 0; i < changed.size(); ++i) {
            // On a layer, pixels that were clear and still are may hold different colours, but
            // none that shows.
            const bool looks_the_same = target.is_document
                                            ? !((now_[i] ^ before_[i]) & kColourBits) // the top byte is the selection
                                            : top_byte(now_[i] & before_[i]) == kUnselected;
            if (looks_the_same) changed[i] = rest[i];
        }
    }

    bool IsChanged() const { return std::ranges::count(changed, true) > 0; }
    bool WasClear(size_t i) const { return top_byte(before_[i]) == kUnselected; }
    uint32_t Paint(size_t i) const { return now_[i]; }

    std::vector<uint8_t> changed;
    bool changes_relief = false;

private:
    void Compare(const picture_database& live, const picture_database& saved, int y, int left) {
        // A plane missing on either side counts as unchanged.
        if (!live.valid() || !saved.valid()) return;
        const int count = static_cast<int>(changed.size());
        live->pb_get(y, left, count, now_.data());
        saved->pb_get_combined(live, y, left, count, before_.data());
        for (size_t i = 0; i < changed.size(); ++i)
            changed[i] |= now_[i] != before_[i];
    }

    std::vector<uint32_t> now_, before_; // of the plane that was compared last: the colours
};

// How much of what has changed in a row shows through.
int shown_part(const std::vector<uint8_t>& changed, const std::vector<uint8_t>& through) {
    int shown = 0;
    for (size_t i = 0; i < changed.size(); ++i)
        shown += changed[i] && through[i] > kHardlySeen;
    return shown;
}

// Whether the ridges below stand in the item's paint.
bool shows_ridges_below(const cruiser& item) {
    // Something other than a layer gives null here and so hides the ridges.
    const auto* cover = dynamic_cast<const layer*>(&item);
    return cover && cover->depth_method != Renderer::kIgnoreDepth && cover->depth_method != Renderer::kReplaceDepth;
}

// A row of the document, from a column on.
struct Place {
    int16_t row, column;
};

// The most by which two colours differ in red, green or blue.
int difference(uint32_t one, uint32_t other) {
    const CPixel a(one), b(other);
    return std::max({std::abs(a.Red() - b.Red()), std::abs(a.Green() - b.Green()), std::abs(a.Blue() - b.Blue())});
}

// How far the colours below items tell through them, of 255. A glaze may let through red alone, or all but how light it
// is.
std::vector<uint8_t> shown_through(std::span<cruiser* const> items, Place at, int count) {
    constexpr uint32_t kBlack = 0, kRed = 0xFF0000;
    std::vector<uint8_t> shown(static_cast<size_t>(count));
    std::vector<uint32_t> first;
    // The items are laid over three grounds, and where the results differ, the ground tells
    // through. An opaque item gives the same colour each time and so 0; one that covers half gives
    // about 127 between black and white. With several items the order must be from the back to the
    // front.
    for (const uint32_t ground : {kBlack, kColourBits, kRed}) {
        std::vector<uint32_t> laid(shown.size(), ground);
        for (cruiser* item : items)
            lay_item(item, at.row, at.column, laid);
        if (first.empty()) first = laid;
        for (size_t i = 0; i < shown.size(); ++i)
            shown[i] = static_cast<uint8_t>(std::max<int>(shown[i], difference(laid[i], first[i])));
    }
    return shown;
}

// Whether the layer's method leaves nothing of new paint, though its colour isn't the one below.
bool is_blended_away(canvas& doc, layer& target, const ComparedRow& row, Place at) {
    const bool covers = target.method == kCombineDefault || target.method == kCombineNormal;
    // These methods put the paint's own colour on top, so they can't blend it away. With no
    // opacity the method isn't the reason either.
    if (covers || target.opacity == 0) return false;
    const auto count = static_cast<int16_t>(row.changed.size());
    std::vector<uint32_t> below(row.changed.size());
    pb_get_colors_composited(&doc, &target, at.row, at.column, count, below.data());
    std::vector<uint32_t> with_paint = below;
    lay_item(&target, at.row, at.column, with_paint);
    bool is_another_colour = false;
    for (size_t i = 0; i < below.size(); ++i) {
        if (!row.changed[i]) continue;
        // A single changed pixel that held paint before, or that alters the colour below by more
        // than a rounding step of 1, is enough to say no.
        if (!row.WasClear(i) || difference(with_paint[i], below[i]) > 1) return false;
        const bool is_dry = top_byte(row.Paint(i)) != kUnselected;
        is_another_colour |= is_dry && difference(row.Paint(i), below[i]) > kHardlySeen;
    }
    // If the paint has nearly the colour below anyway, it is that likeness which hides it and not
    // the method.
    return is_another_colour;
}

StrokeTrace::Sight sight_of_row(canvas& doc, picture& target, const std::vector<cruiser*>& above,
                                const ComparedRow& row, Place at) {
    const int count = static_cast<int>(row.changed.size());
    // The reasons are tried from the paint outwards, mask, method, then items above, and the first
    // that holds is reported.
    if (const layer_mask* mask = mask_in_force(&target)) {
        std::vector<uint8_t> open(row.changed.size());
        read_mask_span(*mask, {false, at.row, at.column, count}, open.data());
        if (!shown_part(row.changed, open)) return StrokeTrace::Masked;
    }
    if (!target.is_document && is_blended_away(doc, static_cast<layer&>(target), row, at))
        return StrokeTrace::BlendedAway;
    // Turned round, because shown_through lays the items one over the other from the back.
    const std::vector<cruiser*> upwards(above.rbegin(), above.rend());
    const bool is_seen = above.empty() || shown_part(row.changed, shown_through(upwards, at, count));
    return is_seen ? StrokeTrace::Seen : StrokeTrace::Covered;
}

cruiser* covers_most(const std::vector<cruiser*>& above, const ComparedRow& row, Place at) {
    const auto shown_below = [&](cruiser* item) {
        return shown_part(row.changed, shown_through({&item, 1}, at, static_cast<int>(row.changed.size())));
    };
    // The item that alone lets the fewest changed pixels through; among equals the frontmost. The
    // list must not be empty, which holds for a covered row.
    return *std::ranges::min_element(above, {}, shown_below);
}

} // namespace

StrokeTrace trace_of_stroke(canvas& doc, picture& target, const undo_stack_entry& step, const Rect& stroke) {
    // In the target's own pixels, and limited to the part that lies on the page.
    const Rect area = common_part(common_part(stroke, target.whole()), own_rect(target, doc.whole()));
    if (EmptyRect(&area)) return {StrokeTrace::Seen}; // beside the page, where nobody looks for it
    const std::vector<cruiser*> above = shown_above(doc, &target);
    StrokeTrace trace;
    // One seen row settles it. Otherwise the sight is that of the last changed row looked at,
    // while the cover is the one found first.
    for (int y = area.top; y < area.bottom && trace.sight != StrokeTrace::Seen;) {
        const ComparedRow row(target, step, y, area.left, RectWidthOf(area));
        if (row.IsChanged()) {
            const Place at{static_cast<int16_t>(y + target.offset_v),
                           static_cast<int16_t>(area.left + target.offset_h)};
            trace.sight = sight_of_row(doc, target, above, row, at);
            if (trace.sight == StrokeTrace::Covered && !trace.cover) trace.cover = covers_most(above, row, at);
            // Ridges can stand out through paint that hides their colour, so such a row counts as
            // seen after all.
            if (trace.sight == StrokeTrace::Covered && row.changes_relief && doc.impasto_shown &&
                shows_ridges_below(*trace.cover))
                trace.sight = StrokeTrace::Seen;
        }
        // Composing is costly and comparing is cheap, so the walk is coarse after a changed row
        // and fine until it meets one: with 1024 rows the steps are 64 and 4.
        y += rows_between(area, row.IsChanged() ? kMostLooks : kMostCompared);
    }
    return trace;
}

cruiser* seen_most_in(canvas& doc, const Rect& area) {
    const Rect seen = common_part(area, doc.whole());
    if (EmptyRect(&seen)) return nullptr;
    const std::vector<cruiser*> items = shown_above(doc, &doc);
    const int count = RectWidthOf(seen);
    std::map<cruiser*, int> pixels;
    std::vector<uint32_t> canvas_row(static_cast<size_t>(count));
    for (int y = seen.top; y < seen.bottom; y += rows_between(seen, kMostLooks)) {
        // A pixel goes to the first that takes it and is then no longer free, so the order of the
        // calls below decides who gets it.
        std::vector<uint8_t> free(canvas_row.size(), true); // of what lies further in front
        const auto take = [&](cruiser* item, const auto& shows) {
            for (size_t i = 0; i < free.size(); ++i)
                if (free[i] && shows(i)) free[i] = false, ++pixels[item];
        };
        // Kept for the whole row, as both passes over the items need it with different limits.
        std::vector<std::vector<uint8_t>> clear;
        for (cruiser* item : items)
            clear.push_back(clear_along({&item, 1}, static_cast<int16_t>(y), seen.left, count));
        const auto take_covered = [&](int least) {
            for (size_t n = 0; n < items.size(); ++n)
                take(items[n], [&](size_t i) { return 255 - clear[n][i] > least; });
        };
        constexpr int kHalf = 127;
        // Items that cover more than half come first, then the painted canvas, then faint items,
        // then the paper. An item that is 200 clear covers 55: it loses to paint on the canvas,
        // but wins over bare paper because 55 is above 8.
        take_covered(kHalf);
        doc.color_plane->pb_get(y, seen.left, count, canvas_row.data());
        const bool is_shown = canvas_counts(doc);
        take(&doc, [&](size_t i) { return is_shown && (canvas_row[i] ^ doc.paper_color) & kColourBits; });
        take_covered(kHardlySeen); // a thin wash on bare paper is seen, too
        // Null stands for the bare paper and takes whatever is left, so the map can't be empty at
        // the end.
        take(nullptr, [](size_t) { return true; });
    }
    // A line covers less than the paper around it.
    if (pixels.size() > 1) pixels.erase(nullptr);
    return std::ranges::max_element(pixels, {}, [](const auto& entry) { return entry.second; })->first;
}

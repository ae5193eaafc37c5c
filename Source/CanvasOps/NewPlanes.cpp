/*
 * Makes a picture's planes or a mask anew at another size, leaving the pixel work to a callback
 * that gets a plane_work. make_new_planes sets up an empty layer and runs the callback plane by
 * plane, and make_new_mask does the like for a mask by unpacking it into plain cells and packing
 * the result. fill_by_cover can be put between them and a callback that mixes neighbours, to
 * weight colours by their cover. On failure the half-made planes are dropped, and neither the
 * source picture nor the mask has been changed.
 */
#include "Source/CanvasOps/NewPlanes.h"

#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Selections/SelectionState.h"

namespace {

constexpr int kTopByte = 3;

Rect at_origin(Rect r) {
    OffsetRect(&r, -r.left, -r.top);
    return r;
}

// Rewrites the three colour bytes of the pixels in the area and keeps the top byte. Fully covered
// pixels pass unchanged. Those with no cover become 0 without a call of `change`, which may
// therefore divide by the cover. Both planes are addressed with the same coordinates and may be
// one and the same, since a row is read whole before it is written.
template <typename Change>
void change_colours(const picture_database& from, const picture_database& to, const Rect& area, Change change) {
    std::vector<uint32_t> row(RectWidthOf(area));
    for (int y = area.top; y < area.bottom; ++y) {
        from->pb_get(y, area.left, RectWidthOf(area), row.data());
        for (uint32_t& pixel : row) {
            const uint32_t cover = selected_amount(pixel);
            if (cover == 255) continue;
            uint32_t colour = 0;
            for (int shift = 0; cover > 0 && shift < 24; shift += 8)
                colour |= std::min(change(pixel >> shift & 255, cover), 255u) << shift;
            pixel = (pixel & ~kColourBits) | colour;
        }
        to->pb_put(y, area.left, RectWidthOf(area), row.data());
    }
}

} // namespace

// Scales a plane's own progress into its share of the whole: with two planes, half of the second
// reports 0.5 + 0.5 * 0.5 = 0.75.
bool plane_work::Report(double done) const { return !wk_fraction(progress.base + progress.length * done, true); }

Rect rect_around(Place centre, double width, double height) {
    constexpr double kFarthest = 24000;
    // Rounds the near sides to whole pixels: centre 10.5 with width 5 gives left 8 and right 13.
    const double left = std::floor(centre.x - width / 2 + 0.5), top = std::floor(centre.y - height / 2 + 0.5);
    // The near sides are negated, so one maximum tests all four sides against the limit, before
    // the casts to 16 bits.
    if (!(std::max({-left, -top, left + width, top + height}) < kFarthest)) return {};
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
            static_cast<int16_t>(left + width)};
}

Place centre_of(const Rect& r) { return {(r.left + r.right) / 2.0, (r.top + r.bottom) / 2.0}; }

layer* make_new_planes(picture& source, const Rect& bounds, const std::function<bool(const plane_work&)>& fill) {
    canvas* doc = canvas::main_buffer;
    // A document's planes start at 0, 0, so its bottom and right are also its height and width.
    if (EmptyRect(&bounds) || (source.is_document && std::max(bounds.bottom, bounds.right) > kLargestSide))
        return nullptr;
    layer* made = source.is_document
                      ? make_picture_scrap(bounds.bottom, bounds.right, with_top_byte(doc->paper_color, kUnselected))
                      : make_layer_over(doc, bounds, source.color_plane->GetConstValue());
    if (!made) return nullptr;
    made->bounds = bounds;

    std::vector<picture_plane> planes;
    for (const picture_plane plane : kPicturePlanes)
        if ((source.*plane).valid() && !(source.is_document && plane == &picture::mosaic_plane))
            planes.push_back(plane);
    // The planes get equal shares: with four of them the bases are 0, 0.25, 0.5 and 0.75.
    progress_share share{0, 1.0f / static_cast<float>(planes.size())};
    for (const picture_plane plane : planes) {
        // The plane has to exist in the new layer before `made->*plane` is handed to the callback,
        // so the order of the two tests matters.
        if (!assure_plane(*made, plane, source) ||
            !fill({plane, source.*plane, own_rect(source, source.bounds), made->*plane, own_rect(*made, bounds), share,
                   source.bounds, bounds})) {
            dispose_cruiser(made);
            return nullptr;
        }
        share.base += share.length;
    }
    // The layer isn't entered anywhere here; the caller owns it.
    return made;
}

bool fill_by_cover(const picture* source, const plane_work& work, const std::function<bool(const plane_work&)>& fill) {
    const auto* item = dynamic_cast<const layer*>(source);
    // The weighting applies to the colours of a layer whose mask is on and not inverted. Other
    // planes and pictures go straight to the callback.
    if (!item || item->kind != CruiserKind::Layer || work.plane != &picture::color_plane || !item->mask_on ||
        item->mask_inverted)
        return fill(work);
    plane_work faded = work;
    faded.by_cover = true;
    picture_database model = work.from;
    Rect area = item->whole();
    // The darkening is done in a copy, because work.from is the picture's own plane and must keep
    // its colours.
    if (!picture_database::new_database(faded.from, work.to.owner(), area.right, area.bottom, model) ||
        !faded.from.valid())
        return false;
    SectRect(&area, &work.from_area, &area);
    // A value of 200 under a cover of 128 becomes (200 * 128 + 127) / 255 = 100.
    change_colours(work.from, faded.from, area,
                   [](uint32_t value, uint32_t cover) { return (value * cover + 127) / 255; });
    if (!fill(faded)) return false;
    // Takes the darkening back with the new cover: 100 under 128 becomes (100 * 255 + 64) / 128 =
    // 199, one less through rounding. A filter that overshoots can leave a value above its cover,
    // say 60 under 50, which gives 306 and is capped at 255.
    change_colours(work.to, work.to, work.to_area,
                   [](uint32_t value, uint32_t cover) { return (value * 255 + cover / 2) / cover; });
    return true;
}

bool make_new_mask(user_mask& mask, const Rect& from_size, const Rect& to_size,
                   const std::function<bool(const plane_work&)>& fill) {
    // With base 1 and length 0, Report passes on the same full fraction however much is done, but
    // still notices that the user stops.
    plane_work work{
        &picture::color_plane, {}, at_origin(from_size), {}, at_origin(to_size), {1, 0}, from_size, to_size};
    const uint32_t background = mask.pixels->GetConstValue();
    picture_database packed;
    const auto make = [&](picture_database& cells, int width, int height) {
        return picture_database::new_database(cells, mask.pixels.owner(), width, height, background, kPixelData, false,
                                              0, 0) &&
               cells.valid();
    };
    // All three planes are made before any work, so a shortage of memory shows before the callback
    // runs.
    if (!make(work.from, work.from_area.right, work.from_area.bottom) ||
        !make(work.to, work.to_area.right, work.to_area.bottom) ||
        !make(packed, (work.to_area.right + 3) / 4, work.to_area.bottom))
        return false;
    // One buffer serves both loops, so it is as long as the wider of the two sizes.
    std::vector<uint32_t> row(std::max(work.from_area.right, work.to_area.right));
    for (int y = 0; y < work.from_area.bottom; ++y) {
        mask.pixels->pb_get_mask(y, 0, work.from_area.right, row.data(), kTopByte, false);
        work.from->pb_put(y, 0, work.from_area.right, row.data());
    }
    if (!fill(work)) return false;
    for (int y = 0; y < work.to_area.bottom; ++y) {
        work.to->pb_get(y, 0, work.to_area.right, row.data());
        packed->pb_put_mask(y, 0, work.to_area.right, row.data(), kTopByte, false);
    }
    // The mask is changed here and not sooner, so a false answer leaves it as it was.
    mask.pixels = packed;
    return true;
}

/*
 * Reads single colours from a document: from the whole stack of layers, from those below one, from
 * a group, or from one layer on paper. Loads of the stack at whole places go through one helper
 * that wraps the place and fetches a pixel. The second half serves brushes: it reads a point or a
 * cross of five, leaves out places that give off no paint, and averages the rest. Pixels carry
 * their clearness in the top byte, 0 for opaque.
 */
#include "Source/Document/Compositing/CompositedLoads.h"

#include "Frameworks/Renderer/Renderer.h"
#include "RIPLib/Source/BrushEngine/ResaturationWell.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"

#include <span>

namespace {

constexpr Fixed kSinglePoint = 0x18000; // radii below are one point

struct Place {
    int x, y;
};
// The four neighbours and the place itself.
std::array<Place, 5> five_places(int x, int y, Fixed radius) {
    // Half the radius in whole pixels, rounded: a radius of 3.0 gives 0x18000 + 0x8000 = 0x20000,
    // thus 2.
    const int d = ((radius >> 1) + 0x8000) >> 16;
    return {{{x - d, y}, {x + d, y}, {x, y - d}, {x, y + d}, {x, y}}};
}

uint32_t load_composited(canvas* doc, cruiser* stop, int x, int y) {
    // The place is wrapped as int, before it is narrowed; the row is passed before the column.
    wrap_coord(view_picture(doc), x, y);
    uint32_t pixel = 0;
    pb_get_colors_composited(doc, stop, static_cast<int16_t>(y), static_cast<int16_t>(x), 1, &pixel);
    return pixel;
}

} // namespace

// A document without layers shows its own pixel, with the selection in the top byte.
uint32_t load_pixel_composited(canvas* doc, int16_t x, int16_t y) {
    const uint32_t pixel = load_composited(doc, nullptr, x, y);
    return emptyqueue(&doc->children) ? pixel : pixel & 0xFFFFFF;
}

uint32_t load_pixel_composited_below_floater(canvas* doc, picture* stop, int16_t x, int16_t y) {
    return load_composited(doc, stop, x, y) & 0xFFFFFF;
}

uint32_t load_pixel_composited_group(cruiser_group* group, int16_t x, int16_t y) {
    if (emptyqueue(&group->children)) return 0xFFFFFFFF;
    return composite_group_pixel(group, static_cast<int16_t>(y + group->offset_v),
                                 static_cast<int16_t>(x + group->offset_h)) &
           0xFFFFFF;
}

uint32_t load_pixel_with_paper(canvas* doc, layer* item, int16_t x, int16_t y) {
    uint32_t pixel = load_pixel(view_picture(item), x, y), paper = doc->paper_color;
    pixel_combine(item, &paper, &pixel);
    return paper & 0xFFFFFF;
}

uint32_t load_averaged_pixel_composited(canvas* doc, int16_t x, int16_t y, Fixed radius) {
    if (radius < kSinglePoint) return load_pixel_composited(doc, x, y);
    // Starting at 3 rounds up from two fifths on: a sum of 1002 gives 1005 / 5 = 201. Five times
    // 255 makes 1278 / 5 = 255, so no channel runs over into the next.
    uint32_t red = 3, green = 3, blue = 3;
    for (const Place& place : five_places(x, y, radius)) {
        const uint32_t pixel = load_composited(doc, nullptr, place.x, place.y);
        red += pixel >> 16 & 255, green += pixel >> 8 & 255, blue += pixel & 255;
    }
    return red / 5 << 16 | green / 5 << 8 | blue / 5;
}

uint32_t pb_get_tmap_composited(canvas* doc, Fixed x, Fixed y) {
    return pb_get_tmap_composited_below_floater(doc, nullptr, x, y);
}

uint32_t pb_get_tmap_composited_below_floater(canvas* doc, picture* stop, Fixed x, Fixed y) {
    uint32_t upper[2], lower[2];
    uint16_t fx, fy;
    pb_get_tmap_comp_neighborhood_below_floater(doc, stop, x, y, upper, lower, &fx, &fy);
    return interpolate_neighborhood(upper, lower, fx, fy) & 0xFFFFFF;
}

// --- What brushes take up

namespace {

bool paints_channel() {
    return main_drawing_mask && main_drawing_mask->mask && view_mask(main_drawing_mask).has_own_plane();
}

uint32_t color_at(picture* p, PictureLayerType plane, const Place& at) {
    const auto x = static_cast<int16_t>(at.x), y = static_cast<int16_t>(at.y);
    // The mask's value in the top byte becomes an opaque grey: 0x80 gives 0x808080.
    if (paints_channel()) return (load_pixel_mask(p, main_drawing_mask->mask, x, y) >> 24) * 0x010101;
    uint32_t pixel = load_pixel_layer(p, plane, x, y);
    if (plane != kColorPlane || p != main_drawing_picture) return pixel;
    if (!pBSR->pick_up_underlying) return pBSR->alter_transparency ? over_white(pixel) : pixel;
    if (pixel >> 24 == 0) return pixel;
    // The offset turns a place in the picture into one in the document. The stack stops below p,
    // as p's own pixel is laid on afterwards.
    uint32_t below = load_composited(main_drawing_buffer, p, at.x + p->offset_h, at.y + p->offset_v) & 0xFFFFFF;
    pixel_combine(p, &below, &pixel);
    return below;
}

bool gives_paint(const Place& at) {
    const Point there = to_document({.v = static_cast<int16_t>(at.y), .h = static_cast<int16_t>(at.x)});
    return gives_off_paint(there.h, there.v);
}

// The thicker, the more it counts; its clearness in the top byte.
uint32_t load_own_paint(picture* p, std::span<const Place> places) {
    // Colours are weighted by opacity, but clearness is averaged over all places that give paint:
    // one opaque place with red 200 among four clear ones yields red 200 and clearness 255 - 255 /
    // 5 = 204.
    uint32_t sums[3] = {}, opacity = 0, count = 0;
    for (const Place& at : places) {
        if (!gives_paint(at)) continue;
        ++count;
        const uint32_t pixel = load_pixel(view_picture(p), at.x, at.y), weight = 255 - (pixel >> 24);
        for (int i = 0; i < 3; ++i)
            sums[i] += (pixel >> (8 * i) & 255) * weight;
        opacity += weight;
    }
    // Also catches a count of 0, before the divisions.
    if (opacity == 0) return kNoPaint;
    const auto mean = [&](int i) { return (sums[i] + opacity / 2) / opacity; };
    return (255 - opacity / count) << 24 | mean(2) << 16 | mean(1) << 8 | mean(0);
}

} // namespace

uint32_t load_median_dye_pixel(picture* p, PictureLayerType plane, int16_t x, int16_t y, Fixed radius) {
    const Place center{x, y};
    // This way reports clearness in the top byte; the mean of densities further down leaves that
    // byte 0.
    if (plane == kColorPlane && p == main_drawing_picture && keeps_clear() && !paints_channel())
        return radius < kSinglePoint ? load_own_paint(p, {&center, 1}) : load_own_paint(p, five_places(x, y, radius));
    if (radius < kSinglePoint) return gives_paint(center) ? color_at(p, plane, center) : kNoPaint;

    const int16_t* absorption = Renderer::getAbsorptionTable();
    int sums[3] = {}, count = 0;
    const auto add = [&](const Place& at) {
        const uint32_t pixel = color_at(p, plane, at);
        for (int i = 0; i < 3; ++i)
            sums[i] += absorption[pixel >> (16 - 8 * i) & 255];
        ++count;
    };
    for (const Place& at : five_places(x, y, radius))
        if (gives_paint(at)) add(at);
    if (count == 0) return kNoPaint; // what is protected must not stain what is selected

    // Rounded up here and down there: always to the nearest, what a brush carries over white would never fade away.
    const int up = static_cast<int>((static_cast<uint32_t>(x) * 7 + static_cast<uint32_t>(y) * 3) % 5) * count / 5;
    // With five places, x = 1, y = 0 adds 7 % 5 = 2 and x = 2 adds 4: a sum of 12 gives 14 / 5 = 2
    // at the one, 16 / 5 = 3 at the other. Unsigned coordinates keep that remainder from going
    // negative.
    const uint8_t* density = Renderer::getDensityTable();
    const auto channel = [&](int sum) { return uint32_t{density[std::max((sum + up) / count, 0)]}; };
    return channel(sums[0]) << 16 | channel(sums[1]) << 8 | channel(sums[2]);
}

/*
 * Multiplies the colours of pixels in a pic by a fraction that follows a smooth curve across a
 * band. The outside shadow is laid out as nine cells, the inside one as two bands. Both hand
 * rectangles in window coordinates to Shadow, whose Band works out what each pixel keeps and whose
 * Darken clips to the pic and applies it.
 */
#include "Source/Palettes/SoftShadows.h"

#include "Source/Palettes/SmallPictures.h"

namespace {

// In which direction along an axis a band fades.
enum Fade { kBackwards = -1, kNot = 0, kForwards = 1 };

struct Shadow {
    int softness;
    Fixed strength;
    PicView pic;
    Rect area;
    bool invert;

    // The 512 entries of the table are spread over the band and read near the middle of each
    // pixel: with a softness of 6, step 0 reads entry 43 and step 5 entry 469. From a softness of
    // 512 on, the last step rounds up to 512, hence the limit.
    int Value(Fade fade, int place, int from, int to) const {
        const int steps = fade == kForwards ? place - from : to - 1 - place;
        const int index = (0x2000000 / (2 * softness) + steps * (0x2000000 / softness) + 0x8000) >> 16;
        return arbshadow_kernal_table[static_cast<size_t>(std::min(index, 511))];
    }

    // `light` answers what a pixel keeps, as a 16.16 fraction.
    template <class Light>
    void Darken(const Rect& region, Light light) const {
        Rect part, held = offset_rect(pic.bounds(), area.left, area.top);
        if (!SectRect(&region, &area, &part) || !SectRect(&part, &held, &part)) return;
        const uint32_t flip = invert ? 0xFFFFFF : 0;
        for (int v = part.top; v < part.bottom; ++v)
            for (int h = part.left; h < part.right; ++h) {
                uint32_t& pixel = pic.row(v - area.top)[h - area.left];
                const auto keep = static_cast<uint32_t>(light(v, h));
                // A channel of 200 that keeps 0x8000 becomes 100. Inverted, 200 is 55, which
                // becomes 27 and turns back into 228. The top byte of the pixel ends as zero.
                const auto channel = [&](int shift) { return (((pixel ^ flip) >> shift & 255) * keep >> 16) << shift; };
                pixel = (channel(16) | channel(8) | channel(0)) ^ flip;
            }
    }

    void Band(const Rect& r, Fade down, Fade across) const {
        Darken(r, [&](int v, int h) {
            const int rows = down ? Value(down, v, r.top, r.bottom) : 4096;
            const int columns = across ? Value(across, h, r.left, r.right) : 4096;
            return (4096 - (((rows * columns >> 12) * strength + 0x8000) >> 16)) << 4;
        });
    }
};

} // namespace

void render_outside_shadow(const Rect& rect, int dh, int dv, int s, Fixed strength, Handle pic, const Rect& area,
                           bool invert) {
    if (s < 1) return;
    const Shadow shadow{s, strength, PicView(pic), area, invert};
    // The edge lies half outside the rectangle: with a softness of 6 and a moved top of 13, the
    // upper band runs from 10 to 16.
    const Rect r = inset_rect(offset_rect(rect, dh, dv), -(s / 2), -(s / 2));
    const int rows[] = {r.top, r.top + s, r.bottom - s, r.bottom},
              columns[] = {r.left, r.left + s, r.right - s, r.right};
    // The corners, then the edges: in a narrow rectangle they overlap.
    constexpr std::pair<int, int> kCells[] = {{0, 0}, {0, 2}, {2, 0}, {2, 2}, {0, 1}, {2, 1}, {1, 0}, {1, 2}};
    for (const auto& [v, h] : kCells)
        shadow.Band(make_rect(rows[v], columns[h], rows[v + 1], columns[h + 1]), Fade(v - 1), Fade(h - 1));
    shadow.Darken(inset_rect(r, s, s), [&](int, int) { return kFixedOne - strength; });
}

void render_inside_shadow(const Rect& r, int s, Fixed strength, Handle pic, const Rect& area, bool invert) {
    if (s < 1) return;
    const Shadow shadow{s, strength, PicView(pic), area, invert};
    shadow.Band(make_rect(r.top, r.left, r.top + s, r.right), kForwards, kNot);
    // Both bands cover the top left corner, so there this one darkens what the first has left.
    shadow.Band(make_rect(r.top, r.left, r.bottom, r.left + s), kNot, kForwards);
}

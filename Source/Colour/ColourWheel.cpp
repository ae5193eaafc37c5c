/*
 * Converts between places in the hue ring, the triangle and the hue strip and the colours found
 * there, and paints their pictures. Ring and strip paint each pixel with the hue that a click on
 * it would give, so picture and click agree. The triangle paints by its own whole-number
 * arithmetic, and its picture is shifted by kReach against the places that shade_at and place_of
 * use.
 */
#include "Source/Colour/ColourWheel.h"

#include "Platform/Basics/FixMath.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Core/Utilities.h"
#include "Source/Palettes/SmallPictures.h"

namespace {

constexpr int kHueAtRight = 192;
constexpr int kHalfRingWidth = 8;

// Saturation is full and value is half: value runs from black at 0 through the pure hue at 128 to
// white at 255.
uint32_t pure(uint8_t hue) { return hsv2rgb(uint32_t{hue} << 24 | 0xFF8000); }

// With the transparency of a pixel so far outside a shape.
uint32_t covering(uint32_t colour, float distance) {
    // The top byte is transparency: a distance of -0.5 or less gives 0, opaque; 0, right on the
    // edge, gives 127; 0.5 or more gives 255.
    return static_cast<uint32_t>(255 * std::clamp(distance + 0.5f, 0.f, 1.f)) << 24 | (colour & 0xFFFFFF);
}

Point point(int v, int h) { return {static_cast<int16_t>(v), static_cast<int16_t>(h)}; }

} // namespace

// --- The ring

uint8_t HueRing::hue_at(Point where) const {
    int64_t angle = FixATan2(where.h - width / 2 + 1, height / 2 - 1 - where.v);
    if (angle < 0) angle += kFixedTurn;
    // Hue falls as the angle grows anticlockwise, so the top, a quarter turn on, is 192 - 64 =
    // 128. Just short of a full turn the rounding gives 256, and the cast wraps -64 back to 192.
    return static_cast<uint8_t>(kHueAtRight - ((angle * kFixedOne / kFixedTurn + 128) >> 8));
}

Point HueRing::place_of(uint8_t hue) const {
    // The cast wraps as in hue_at: hue 200 gives -8, which becomes 248 of 256 parts of a turn.
    const Fixed angle = static_cast<uint8_t>(kHueAtRight - hue) * kFixedTurn / 256;
    return point(height / 2 - nearest_whole(int64_t{FracSin(angle) >> 14} * (height / 2 - kHalfRingWidth)),
                 width / 2 + nearest_whole(int64_t{FracCos(angle) >> 14} * (width / 2 - kHalfRingWidth)) - 1);
}

void HueRing::paint(Handle pic) const {
    const PicView view(pic);
    const float middle_line = std::min(width, height) / 2.f - kHalfRingWidth;
    for (int v = 0; v < view.height; ++v)
        for (int h = 0; h < view.width; ++h) {
            // How far the pixel's centre lies outside the band, negative within it; the outer and
            // inner edges are treated alike.
            const float outside =
                std::abs(std::hypot(h + 0.5f - width / 2.f, v + 0.5f - height / 2.f) - middle_line) - kHalfRingWidth;
            view.row(v)[h] = outside > 0.5f ? kClearPixel : covering(pure(hue_at(point(v, h))), outside);
        }
}

// --- The triangle

int ColourTriangle::row_width(int row) const { return (width - 1) * (row <= half() ? row : height - 1 - row) / half(); }

// No hand hits a single pixel: what is close to a corner or an edge counts as on it.
uint16_t ColourTriangle::shade_at(Point where) const {
    constexpr int kNearCorner = 3, kNearEdge = 1;
    constexpr uint16_t kWhite = 0x00FF, kBlack = 0x0000, kPure = 0xFF80;
    const auto shade = [](int saturation, int value) {
        return static_cast<uint16_t>(std::clamp(saturation, 0, 255) << 8 | std::clamp(value, 0, 255));
    };
    const int row = where.v, column = where.h, span = width - 1;
    const auto is_near = [&](int v, int h) {
        return std::abs(row - v) <= kNearCorner && std::abs(column - h) <= kNearCorner;
    };
    if (is_near(0, 0)) return kWhite;
    if (is_near(height - 1, 0)) return kBlack;
    if (is_near(half(), span)) return kPure;
    // The left edge holds the greys. Dividing a 16.16 ratio by 257 brings it to 0 to 255, so
    // halfway down 32768 becomes 127 and the value 128.
    if (column <= kNearEdge)
        return shade(0, row < 1 ? 255 : row < height - 1 ? 255 - FixRatio(row, height - 1) / 257 : 0);

    // The lower half mirrors the upper one.
    const bool lower = row > half();
    const int depth = lower ? height - row - 1 : row;
    const auto value = [&](int from_corner) { return lower ? from_corner : 255 - from_corner; };
    // True more than a pixel inside the slanted edge. Depth 0 never passes, which keeps the
    // division by `wide` from being one by zero.
    if (span * depth - half() * column > kNearEdge * std::hypot(span, half())) {
        // The row's width in 16.16. With width and height 101, row 25 is 50 wide; column 25 is
        // half of that, saturation 127, and the value is 255 - 63 = 192.
        const int64_t wide = int64_t{FixRatio(depth, half())} * span;
        return shade(static_cast<int>((int64_t{column} << 32) / wide / 257), value(FixRatio(depth, height - 1) / 257));
    }
    // On or beyond the slanted edge, the place is projected onto it: `along` runs from 0 at the
    // white or black corner to 1 at the right tip. Dividing by 514 covers half the range of
    // values, as the tip has 128.
    const Fixed along = FixRatio(depth * half() + column * span, half() * half() + span * span);
    if (along < 1) return lower ? kBlack : kWhite;
    return along < kFixedOne ? shade(255, value(along / 514)) : kPure;
}

Point ColourTriangle::place_of(uint8_t saturation, uint8_t value) const {
    const int row = nearest_whole(int64_t{height - 1} * (kFixedOne - FixRatio(value, 255)));
    return point(row, nearest_whole(int64_t{row_width(row)} * FixRatio(saturation, 255)));
}

void ColourTriangle::paint(Handle pic, uint8_t hue) const {
    constexpr uint32_t kBarelyThere = 0xFE000000; // not seen, but takes clicks
    const PicView view(pic);
    const float slant = std::hypot(static_cast<float>(width - 1), static_cast<float>(half()));
    const auto colour_at = [&](int row, int column) {
        // The top and bottom rows have no width, so their saturation is set to 0 instead of
        // dividing by it.
        const int filled = row_width(row);
        const auto saturation = static_cast<uint32_t>(filled ? std::min(column, filled) * 255 / filled : 0);
        const auto value = static_cast<uint32_t>((height - row - 1) * 255 / (height - 1));
        return hsv2rgb(uint32_t{hue} << 24 | saturation << 16 | value << 8);
    };
    for (int v = 0; v < view.height; ++v)
        for (int h = 0; h < view.width; ++h) {
            const int row = v - kReach, column = h - kReach, depth = std::min(row, height - 1 - row);
            const float past_slant = static_cast<float>(half() * column - (width - 1) * depth) / slant;
            const float outside = std::max(past_slant, static_cast<float>(-column)) - 0.5f;
            // Testing the depth before the last case keeps rows above and below the triangle out
            // of colour_at, where they would have a negative width.
            view.row(v)[h] = outside > kReach               ? kClearPixel
                             : outside >= 0.5f || depth < 0 ? kBarelyThere
                                                            : covering(colour_at(row, column), outside);
        }
}

// --- The strip

uint8_t HueStrip::hue_at(Point where) const {
    const int last = std::max(width, height) - 1;
    // A drag beyond either end stays at hue 0 or 255.
    return static_cast<uint8_t>(std::clamp<int>(width > height ? where.h : where.v, 0, last) * 255 / last);
}

void HueStrip::paint(Handle pic) const {
    const PicView view(pic);
    for (int v = 0; v < view.height; ++v)
        for (int h = 0; h < view.width; ++h)
            view.row(v)[h] = pure(hue_at(point(v, h))) & 0xFFFFFF;
}

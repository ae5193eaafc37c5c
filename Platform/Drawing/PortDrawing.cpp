/*
 * Works out which pixels of a port may change and what they change to. A DrawingArea is the
 * overlap of the port's map, rectangle, clip and visible region. An Ink boils a pattern and a mode
 * down to keep and put words, and a pixel becomes (old & keep) ^ put. PaintRects applies an Ink
 * row by row, while PaintCoverage blends one colour by a coverage mask or inverts. Both stay
 * inside the area's pieces and report what changed to the port afterwards.
 */
#include "Platform/Drawing/PortDrawing.h"

#include <cstring>

namespace {

constexpr uint32_t kColorBits = 0xFFFFFF; // the top byte of a pixel is not ours to invert

// What plain drawing puts into the top byte.
uint32_t topOf(const GrafPort& port) { return port.hasCoverage ? 0xFF000000 : 0; }

} // namespace

DrawingArea::DrawingArea(const GrafPort& port) {
    const PixMap& map = MapOf(port);
    if (!map.baseAddr || map.pixelSize != 32 || !SectRect(&map.bounds, &port.portRect, &bounds_)) return;
    if (!port.clip.isRect() || !port.visible.isRect())
        limitTo(port.clip & port.visible);
    else if (SectRect(&bounds_, &port.clip.bounds(), &bounds_))
        SectRect(&bounds_, &port.visible.bounds(), &bounds_);
}

void DrawingArea::limitTo(const Region& region) {
    Region all = Region(bounds_) & (region_ ? *region_ & region : region);
    bounds_ = all.bounds();
    // bounds_ alone describes a rectangle or nothing, so a region is kept only for other shapes.
    region_ = all.isRect() || all.empty() ? nullptr : std::make_unique<Region>(std::move(all));
}

BitRules RulesOf(int mode, uint32_t foreground, uint32_t background) {
    constexpr PixelRule untouched{~0u, 0}, inverted{~0u, kColorBits};
    BitRules rules;
    // The low two bits pick the transfer and bit 2 swaps the rules for set and clear bits; higher
    // bits don't matter, so patCopy, 8, acts as srcCopy.
    switch (mode & 3) {
    case srcCopy:
        rules = {{0, foreground}, {0, background}};
        break;
    case srcOr:
        rules = {{0, foreground}, untouched};
        break;
    case srcXor:
        rules = {inverted, untouched};
        break;
    case srcBic:
        rules = {{0, background}, untouched};
        break;
    }
    if (mode & 4) std::swap(rules.set, rules.clear);
    return rules;
}

Ink Ink::OfPattern(const GrafPort& port, const Pattern& pattern, int mode) {
    BitRules rules = RulesOf(mode, WordOf(port.foreground) | topOf(port), WordOf(port.background) | topOf(port));
    Ink ink;
    bool all = true, none = true;
    for (uint8_t row : pattern.pat)
        all &= row == 0xFF, none &= row == 0;
    // A pattern all of one bit value is a single rule, which lets drawRow do without the pattern.
    if (all || none) {
        ink.rule_ = all ? rules.set : rules.clear;
    } else {
        ink.uniform_ = false;
        for (int y = 0; y < 8; ++y)
            for (int x = 0; x < 8; ++x) {
                const PixelRule& rule = pattern.pat[y] >> (7 - x) & 1 ? rules.set : rules.clear;
                ink.keep_[y][x] = rule.keep;
                ink.put_[y][x] = rule.put;
            }
    }
    // Words are turned once into the map's byte order, so drawRow can work on stored pixels
    // directly.
    ink.toOrder(MapOf(port).order);
    return ink;
}

Ink Ink::OfPen(const GrafPort& port) {
    if (!port.pnPixPat) return OfPattern(port, port.pnPat, port.pnMode);
    Ink ink;
    ink.uniform_ = false;
    bool invert = (port.pnMode & 3) == srcXor; // as everywhere, black inverts and white leaves
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x) {
            uint32_t color = (*port.pnPixPat)->pixels[y][x] & kColorBits;
            ink.keep_[y][x] = invert ? ~0u : 0;
            ink.put_[y][x] = invert ? color ^ kColorBits : color | topOf(port);
        }
    ink.toOrder(MapOf(port).order);
    return ink;
}

Ink Ink::OfBackground(const GrafPort& port) { return OfPattern(port, port.bkPat); }

Ink Ink::Inverting() {
    Ink ink;
    ink.rule_ = {~0u, kColorBits};
    return ink;
}

void Ink::toOrder(PixelOrder order) {
    if (order == PixelOrder::Native) return;
    rule_ = {InOrder(rule_.keep, order), InOrder(rule_.put, order)};
    if (uniform_) return;
    for (auto* rows : {&keep_, &put_})
        for (auto& row : *rows)
            for (uint32_t& word : row)
                word = InOrder(word, order);
}

// The pattern is anchored to the coordinates h and v, not to the row's start, so pieces painted
// separately join without a seam.
void Ink::drawRow(uint32_t* pixels, int count, int h, int v) const {
    if (uniform_ && rule_.keep == 0) {
        std::fill_n(pixels, count, rule_.put);
        return;
    }
    if (uniform_) {
        for (int i = 0; i < count; ++i)
            pixels[i] = (pixels[i] & rule_.keep) ^ rule_.put;
        return;
    }
    using Eight [[gnu::vector_size(32)]] = uint32_t; // a row of the pattern, from where this row of pixels starts
    Eight keep, put, under;
    for (int i = 0; i < 8; ++i) {
        keep[i] = keep_[v & 7][(h + i) & 7];
        put[i] = put_[v & 7][(h + i) & 7];
    }
    int i = 0;
    for (; i + 8 <= count; i += 8) {
        // Pixels need not be aligned to 32 bytes, hence the copies instead of a cast.
        std::memcpy(&under, pixels + i, sizeof under);
        under = (under & keep) ^ put;
        std::memcpy(pixels + i, &under, sizeof under);
    }
    // i is a multiple of 8 here, so i & 7 goes on in step with the pattern: of 11 pixels, 8 are
    // done above and 3 here.
    for (; i < count; ++i)
        pixels[i] = (pixels[i] & keep[i & 7]) ^ put[i & 7];
}

// Where rectangles overlap, pixels are painted twice, which shows with an inverting ink.
void PaintRects(GrafPort& port, std::span<const Rect> rects, const Ink& ink) {
    DrawingArea area(port);
    if (area.empty()) return;
    const PixMap& map = MapOf(port);
    Damage damage;
    for (const Rect& rect : rects)
        area.forEachPiece(rect, [&](const Rect& piece) {
            for (int v = piece.top; v < piece.bottom; ++v)
                ink.drawRow(PixelAt(map, piece.left, v), RectWidthOf(piece), piece.left, v);
            damage.add(piece);
        });
    for (const Rect& changed : damage.rects())
        AddPortDamage(&port, changed);
}

void PaintCoverage(GrafPort& port, const DrawingArea& area, const Coverage& coverage, uint32_t color, int mode,
                   int strength) {
    const PixMap& map = MapOf(port);
    uint32_t ink = InOrder((color & kColorBits) | topOf(port), map.order), invert = InOrder(kColorBits, map.order);
    bool inverting = (mode & 3) == srcXor;
    // Two channels at a time; `a` runs from 0 to 256.
    auto blend = [](uint32_t under, uint32_t over, uint32_t a) {
        // Masking every second byte leaves 8 free bits above each channel for the product. The
        // weights add up to 256, so an `a` of 256 gives exactly `over`.
        uint32_t rb = (under & 0xFF00FF) * (256 - a) + (over & 0xFF00FF) * a;
        uint32_t ag = (under >> 8 & 0xFF00FF) * (256 - a) + (over >> 8 & 0xFF00FF) * a;
        return (rb >> 8 & 0xFF00FF) | (ag & 0xFF00FF00);
    };
    Rect damage;
    area.forEachPiece(coverage.rect, [&](const Rect& piece) {
        UnionRect(&damage, &piece, &damage);
        for (int v = piece.top; v < piece.bottom; ++v) {
            uint32_t* pixels = PixelAt(map, piece.left, v);
            const uint8_t* row = coverage.bytes + static_cast<ptrdiff_t>(v - coverage.rect.top) * coverage.rowBytes +
                                 (piece.left - coverage.rect.left);
            int count = RectWidthOf(piece);
            // Inverting has no half measures: coverage of 128 or more flips the pixel, and
            // strength isn't used.
            if (inverting)
                for (int i = 0; i < count; ++i)
                    pixels[i] ^= row[i] >= 128 ? invert : 0;
            else
                for (int i = 0; i < count; ++i) {
                    // Adding a >> 7 stretches 255 to 256, so full coverage at full strength leaves
                    // nothing of the old pixel. Full coverage at strength 128 gives 128, then 129.
                    uint32_t a = (row[i] * strength + 127) / 255;
                    pixels[i] = blend(pixels[i], ink, a + (a >> 7));
                }
        }
    });
    AddPortDamage(&port, damage);
}

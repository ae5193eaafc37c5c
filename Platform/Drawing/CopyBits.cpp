/*
 * Copies pixels between maps with scaling, transfer modes, colouring and masks, and scrolls the
 * contents of the current port. Each copy makes a Target, which splits the covered rectangle into
 * the pieces that may be drawn and collects what changed; its destructor reports that to the port.
 * One-bit sources go through copyBitmap and its keep-and-put rules, deeper ones through PixelRows
 * and combineRow. ScrollRect moves rows in place when the part that stays visible is one
 * rectangle, and otherwise copies the port onto itself.
 */
#include "Platform/Drawing/PixelRows.h"
#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Drawing/QuickDraw.h"

#include <cstring>

namespace {

constexpr uint32_t kColorBits = 0xFFFFFF;
constexpr int kFarApart = 64; // pixels between two places that are shown anew apart

// Where copied pixels may go: the current port's clip counts, other maps take everything inside their bounds.
class Target {
public:
    // The members are initialised in the order of their declaration: isCurrent reads map_, so map_
    // has to stay the first. It compares addresses, so a copy of the current port's map counts as
    // another map.
    Target(const BitMap* destination, RgnHandle mask)
        : map_(*destination), port_(isCurrent() ? &CurrentPort() : destination->port),
          area_(isCurrent() ? DrawingArea(CurrentPort()) : DrawingArea(map_.bounds)) {
        if (map_.pixelSize == 32)
            order_ = static_cast<const PixMap&>(map_).order;
        else
            area_ = DrawingArea(Rect{}); // nothing draws on indexed pixels
        if (mask) area_.limitTo(*mask);
    }
    // Damage is reported once, when the copy is over; copying a Target would report it twice,
    // hence the deleted copy operations.
    ~Target() {
        for (const Rect& changed : damage_.rects())
            if (port_) AddPortDamage(port_, changed);
    }
    Target(const Target&) = delete;
    Target& operator=(const Target&) = delete;

    template <typename Draw>
    void forEachPiece(const Rect& rect, Draw draw) {
        area_.forEachPiece(rect, draw);
    }
    void changed(const Rect& rect) { damage_.add(rect); }
    uint32_t* at(int h, int v) const { return PixelAt(map_, h, v); }
    PixelOrder order() const { return order_; }

private:
    bool isCurrent() const { return &map_ == &MapOf(CurrentPort()); }

    const BitMap& map_;
    GrafPort* port_;
    DrawingArea area_;
    PixelOrder order_ = PixelOrder::Native;
    Damage damage_;
};

// Black and white become the port's colours, those between are mixed.
uint32_t tint(uint32_t color, uint32_t foreground, uint32_t background) {
    // The top byte comes from the source unchanged; only the three colour channels are mixed.
    uint32_t result = color & ~kColorBits;
    for (int shift = 0; shift < 24; shift += 8) {
        int c = color >> shift & 0xFF, f = foreground >> shift & 0xFF, b = background >> shift & 0xFF;
        // Division cuts towards zero, so the rounding term takes the sign of b - f. With f = 255,
        // b = 0 and c = 128 this is 255 + (-32640 - 127) / 255 = 255 - 128 = 127. The ends are
        // exact: c = 0 gives f, c = 255 gives b.
        result |= static_cast<uint32_t>(f + ((b - f) * c + (b >= f ? 127 : -127)) / 255) << shift;
    }
    return result;
}

// Puts a row of source colours into a row of pixels, both native words.
void combineRow(uint32_t* to, const uint32_t* from, int count, int mode) {
    // Bit 2 of the mode inverts the source and the two lowest bits choose the operation; higher
    // bits such as ditherCopy have no effect here.
    uint32_t flip = mode & 4 ? kColorBits : 0;
    switch (mode & 3) {
    case srcCopy:
        for (int i = 0; i < count; ++i)
            to[i] = from[i] ^ flip;
        break;
    // As with one-bit pixels black is "set" and white leaves the destination.
    case srcOr:
        // A black source pixel clears the colour bits and a white one keeps them; the top byte of
        // the destination survives in any case.
        for (int i = 0; i < count; ++i)
            to[i] &= (from[i] ^ flip) | ~kColorBits;
        break;
    case srcXor:
        // The extra inversion turns black into all ones, so black inverts the destination and
        // white leaves it.
        for (int i = 0; i < count; ++i)
            to[i] ^= (from[i] ^ flip ^ kColorBits) & kColorBits;
        break;
    case srcBic:
        // Black sets all colour bits, which makes the destination white; white adds nothing.
        for (int i = 0; i < count; ++i)
            to[i] |= (from[i] ^ flip ^ kColorBits) & kColorBits;
        break;
    }
}

bool sharePixels(const BitMap& a, const BitMap& b) {
    // One past the last row, so the ranges are half open. Maps side by side in the same memory
    // also count as sharing, which costs only an early read.
    auto end = [](const BitMap& m) { return m.baseAddr + static_cast<ptrdiff_t>(RectHeightOf(m.bounds)) * m.rowBytes; };
    return a.baseAddr < end(b) && b.baseAddr < end(a);
}

// One-bit pixels in the modes where clear bits can leave the destination.
void copyBitmap(const BitMap& source, Target& target, const Rect& from, const Rect& to, int mode) {
    const GrafPort& port = CurrentPort();
    BitRules rules = RulesOf(mode, WordOf(port.foreground), WordOf(port.background));
    // Putting the rules into the target's byte order once spares the pixel loop from swapping each
    // word.
    for (PixelRule* rule : {&rules.set, &rules.clear})
        *rule = {InOrder(rule->keep, target.order()), InOrder(rule->put, target.order())};
    // Indexing a Stretch with a destination column or row gives the source one. The source bounds
    // go in too, and only first() to last() is drawn.
    Stretch columns(from.left, from.right, to.left, to.right, source.bounds.left, source.bounds.right);
    Stretch rows(from.top, from.bottom, to.top, to.bottom, source.bounds.top, source.bounds.bottom);
    Rect covered;
    SetRect(&covered, columns.first(), rows.first(), columns.last(), rows.last());
    // Outlines that run round a selection have few pixels set: only those count as changed.
    bool sparse = rules.clear.keep == ~0u && rules.clear.put == 0;
    target.forEachPiece(covered, [&](const Rect& piece) {
        if (!sparse) target.changed(piece);
        for (int v = piece.top; v < piece.bottom; ++v) {
            const auto* bits = reinterpret_cast<const uint8_t*>(source.baseAddr) +
                               static_cast<ptrdiff_t>(rows[v] - source.bounds.top) * source.rowBytes;
            uint32_t* pixels = target.at(piece.left, v);
            Rect run;
            for (int h = piece.left; h < piece.right; ++h) {
                int x = columns[h] - source.bounds.left;
                // With columns one to one, a zero byte is eight clear pixels that change nothing.
                // Adding 7 and the loop's own step moves h from 16 to 24.
                if (sparse && columns.plain() && x % 8 == 0 && bits[x >> 3] == 0) {
                    h += 7;
                    continue;
                }
                // The leftmost pixel is the highest bit: x = 10 is in byte 1, shifted down by 7 -
                // 2 = 5.
                bool isSet = bits[x >> 3] >> (7 - (x & 7)) & 1;
                const PixelRule& rule = isSet ? rules.set : rules.clear;
                uint32_t& pixel = pixels[h - piece.left];
                pixel = (pixel & rule.keep) ^ rule.put;
                if (!sparse || !isSet) continue;
                // Set pixels with small gaps share one changed rectangle. With run.right at 10, a
                // pixel at 74 still extends the run and one at 75 starts another. The first set
                // pixel of a row passes an empty run on, so Damage has to accept empty rectangles.
                if (EmptyRect(&run) || h > run.right + kFarApart) {
                    target.changed(run);
                    SetRect(&run, h, v, h, v + 1);
                }
                run.right = static_cast<int16_t>(h + 1);
            }
            target.changed(run);
        }
    });
}

} // namespace

void CopyBits(const BitMap* source, const BitMap* destination, const Rect* sourceRect, const Rect* destinationRect,
              int mode, RgnHandle mask) {
    if (!source->baseAddr || !destination->baseAddr || EmptyRect(sourceRect) || EmptyRect(destinationRect)) return;
    Target target(destination, mask);
    if (source->pixelSize == 1) return copyBitmap(*source, target, *sourceRect, *destinationRect, mode);

    // Pixels that move within one picture are read before the first is written.
    PixelRows rows(*source, *sourceRect, *destinationRect, (mode & ditherCopy) != 0);
    if (sharePixels(*source, *destination)) rows.readAll();

    const GrafPort& port = CurrentPort();
    uint32_t foreground = WordOf(port.foreground), background = WordOf(port.background);
    // Black on white would give back the same colours, so that common case skips the mixing.
    bool tinted = foreground != 0 || background != kColorBits;
    std::vector<uint32_t> colors, under;
    target.forEachPiece(rows.covered(), [&](const Rect& piece) {
        target.changed(piece);
        int count = RectWidthOf(piece);
        colors.resize(count);
        for (int v = piece.top; v < piece.bottom; ++v) {
            const uint32_t* from = rows.row(v, piece.left, count, colors.data());
            uint32_t* to = target.at(piece.left, v);
            if (tinted) {
                // The row may lie outside `colors`, so the mixed pixels are written there and
                // `from` is turned to them. Source memory stays untouched.
                for (int i = 0; i < count; ++i)
                    colors[i] = tint(from[i], foreground, background);
                from = colors.data();
            }
            if (target.order() == PixelOrder::Native) {
                combineRow(to, from, count, mode);
                continue;
            }
            // combineRow masks native words, so a row in the other byte order is swapped into
            // `under`, combined there and swapped back.
            under.assign(to, to + count);
            for (uint32_t& pixel : under)
                pixel = __builtin_bswap32(pixel);
            combineRow(under.data(), from, count, mode);
            for (int i = 0; i < count; ++i)
                to[i] = __builtin_bswap32(under[i]);
        }
    });
}

void CopyDeepMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
                  const Rect* maskRect, const Rect* destinationRect, int mode, RgnHandle maskRegion) {
    if (!source->baseAddr || !mask->baseAddr || !destination->baseAddr) return;
    if (EmptyRect(sourceRect) || EmptyRect(maskRect) || EmptyRect(destinationRect)) return;
    Target target(destination, maskRegion);
    // Both are stretched to the same destination rectangle, so equal v and left address matching
    // pixels of colours and mask.
    PixelRows colors(*source, *sourceRect, *destinationRect, true), weights(*mask, *maskRect, *destinationRect, true);
    if (sharePixels(*source, *destination)) colors.readAll();
    Rect covered;
    // Each covers only what its own map can supply; pixels are written where both have something.
    if (!SectRect(&colors.covered(), &weights.covered(), &covered)) return;
    std::vector<uint32_t> colorRow, weightRow;
    target.forEachPiece(covered, [&](const Rect& piece) {
        target.changed(piece);
        int count = RectWidthOf(piece);
        colorRow.resize(count);
        weightRow.resize(count);
        for (int v = piece.top; v < piece.bottom; ++v) {
            const uint32_t* from = colors.row(v, piece.left, count, colorRow.data());
            const uint32_t* weight = weights.row(v, piece.left, count, weightRow.data());
            uint32_t* to = target.at(piece.left, v);
            for (int i = 0; i < count; ++i) {
                uint32_t under = InOrder(to[i], target.order()), result = under & ~kColorBits;
                for (int shift = 0; shift < 24; shift += 8) {
                    uint32_t w = weight[i] >> shift & 0xFF, s = from[i] >> shift & 0xFF, d = under >> shift & 0xFF;
                    // Each mask channel weighs its own colour channel: 0 takes the source, 255
                    // keeps the destination. With s = 200, d = 100 and w = 64 it is (38200 + 6400
                    // + 127) / 255 = 175. The division binds tighter than the shift.
                    result |= (s * (255 - w) + d * w + 127) / 255 << shift;
                }
                to[i] = InOrder(result, target.order());
            }
        }
    });
}

void CopyMask(const BitMap* source, const BitMap* mask, const BitMap* destination, const Rect* sourceRect,
              const Rect* maskRect, const Rect* destinationRect) {
    CopyDeepMask(source, mask, destination, sourceRect, maskRect, destinationRect, srcCopy, nullptr);
}

// Rows are taken in the order in which none is overwritten before it has moved.
static void moveRows(GrafPort& port, const Rect& to, int dh, int dv) {
    const PixMap& map = MapOf(port);
    int height = RectHeightOf(to);
    for (int i = 0; i < height; ++i) {
        // Moving down starts at the bottom: for rows 10 to 19 and dv = 3, row 16 goes to 19 first.
        // Within a row memmove copes with the overlap of a sideways move.
        int v = dv > 0 ? to.bottom - 1 - i : to.top + i;
        std::memmove(PixelAt(map, to.left, v), PixelAt(map, to.left - dh, v - dv), size_t(RectWidthOf(to)) * 4);
    }
    AddPortDamage(&port, to);
}

void ScrollRect(const Rect* rect, int dh, int dv, RgnHandle update) {
    GrafPort& port = CurrentPort();
    Region scrolled = Region(*rect) & Region(DrawingArea(port).bounds()) & port.clip & port.visible;
    Region moved = scrolled;
    moved.offset(dh, dv);
    // Keeps only places whose old pixels also lay inside. For columns 0 to 100 and dh = 10, 10 to
    // 100 is moved and 0 to 10 is uncovered.
    moved = moved & scrolled;
    Region uncovered = scrolled - moved;
    if (moved.isRect()) {
        moveRows(port, moved.bounds(), dh, dv);
    } else if (!moved.empty()) {
        Rect to = moved.bounds(), from = to;
        OffsetRect(&from, -dh, -dv);
        PenGuard colors;
        // CopyBits colours its source with the port's colours; black on white passes the pixels
        // through unchanged.
        ForeColor(blackColor);
        BackColor(whiteColor);
        const BitMap* map = GetPortBitMapForCopyBits(&port);
        CopyBits(map, map, &from, &to, srcCopy, &moved);
    }
    // Must follow the move: the uncovered strip still held pixels that had to be moved elsewhere.
    PaintRegion(port, uncovered, Ink::OfBackground(port));
    if (update) *update = uncovered;
}

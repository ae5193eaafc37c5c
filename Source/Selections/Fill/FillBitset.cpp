/*
 * Supplies the fill's colours and lays them on the marked pixels of a FillRegion. FillSource hides
 * whether they come from a gradient, a clone source, a weave or a single colour. The three bitset
 * fills each give paint_runs a function for single pixels; it walks the region's runs, fetches the
 * colours, stores the new values as one edit and levels the relief below. The plain fill replaces
 * colour, the feathered one weighs each pixel by its distance from the seed's colour, and the cel
 * fill puts colour behind lines. A layer's top byte tells how clear a pixel is, 0 being opaque.
 */
#include "Source/Selections/Fill/FillBitset.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "Source/Colour/Rgb.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Document/Compositing/DepthStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/SelectionState.h"

#include <array>
#include <cmath>

int16_t fill_with = kFillColour;

// Get and the destructor read fill_with again, so it must not change while a source lives.
FillSource::FillSource(const Rect& area) {
    if (fill_with == kFillGradient) test_update_ramp();
    if (fill_with == kFillCloneSource) started = clone_source != nullptr;
    if (fill_with != kFillWeave) return;
    init_weaves();
    started = weave_start(&area);
}

FillSource::~FillSource() {
    // weave_end answers only a weave_start that succeeded.
    if (fill_with == kFillWeave && started) weave_end();
}

void FillSource::Get(int y, int x, std::span<uint32_t> out) const {
    // The count is held in 16 bits, so a row may have at most 32767 pixels.
    const auto count = static_cast<int16_t>(out.size());
    if (fill_with == kFillGradient)
        ramp_scan(out.data(), x, y, count);
    else if (fill_with == kFillCloneSource)
        clone_get(y, x, count, out.data());
    else if (fill_with == kFillWeave)
        weave_get(y, x, count, out.data());
    else
        return void(std::ranges::fill(out, pBSR->color & kColourBits));
    // Whatever the scans leave in the top byte is cleared, so that every source gives opaque
    // colours.
    for (uint32_t& pixel : out)
        pixel &= kColourBits;
}

// A full amount gives the colour itself, with its own top byte. The old pixel comes back untouched
// for an amount of 0 and when trans_mask_load returns false.
uint32_t laid_over(uint32_t old, uint32_t colour, uint32_t amount) {
    if (amount == 255) return colour;
    uint8_t t, seen[3];
    if (amount == 0 || !trans_mask_load(old, amount, t, seen[0], seen[1], seen[2])) return old;
    // A weight of 15 bits, rounded when it is applied: an amount of 128 gives 128 * 257 >> 1 =
    // 16448, which takes a channel from 100 to 150 on its way to 200.
    const int weight = static_cast<int>(amount * 257 >> 1);
    for (int i = 0; i < 3; ++i)
        seen[i] += ((static_cast<int>(colour >> (16 - 8 * i) & 255) - seen[i]) * weight + 16384) >> 15;
    trans_mask_store(&old, t, seen[0], seen[1], seen[2]);
    return old;
}

void level_under_fill(const PixelTarget& target, int y, int x, std::span<const uint32_t> colours) {
    if (target.mask() || (target.as_layer() && get_prefs_preserve_transparency())) return;
    level_relief(target.pixels(), {false, y, x, static_cast<int>(colours.size())}, colours.data());
}

namespace {

// The function makes a new value of an old one, the source's colour and the place.
template <class Value, class Paint>
bool paint_runs(const PixelTarget& target, const FillRegion& region, bool covers, Paint paint) {
    // Made before the PixelEdit, so that a source that fails leaves no step.
    const FillSource source(region.totrect);
    if (!source.started) return false;
    PixelEdit edit(target, DocumentRect(region.totrect), token_umbrane3_paintbucket_down,
                   covers ? PixelEdit::Covers : PixelEdit::Recolours);
    edit.dry_first();
    const Rect area = edit.area();
    // One buffer as wide as the area serves all runs, since they are cut to its left and right.
    std::vector<uint32_t> colours(RectWidthOf(area));
    edit.change_rows<Value>([&](int y, std::span<Value> row) {
        region.for_each_run(y, area.left, area.right, [&](int x, int count) {
            source.Get(y, x, std::span(colours).first(count));
            Value* values = &row[x - area.left];
            const uint32_t* colour = colours.data();
            for (int i = 0; i < count; ++i)
                values[i] = paint(values[i], colour[i], x + i, y);
            if constexpr (std::is_same_v<Value, uint32_t>) {
                // The buffer is used again, now for level_under_fill: 0 where the pixel has become
                // the source's colour, 255 where it is a mix or stayed as it was.
                for (int i = 0; i < count; ++i) // where it has taken the place of what was there
                    colours[i] = with_top_byte(0, (values[i] & kColourBits) == colours[i] ? 0 : 255);
                level_under_fill(target, y, x, std::span(colours).first(count));
            }
        });
    });
    edit.commit();
    return true;
}

uint32_t recoloured(uint32_t old, uint32_t colour) { return with_top_byte(colour, top_byte(old)); }

// How paint looks that goes behind what is there.
uint32_t behind(uint32_t old, uint32_t colour) {
    // A wholly clear pixel takes the colour unmixed. Otherwise clearness is the weight: a top byte
    // of 51 lets a fifth of the new colour through, 51 * 257 being 13107 of 65535.
    if (top_byte(old) == kUnselected) return colour;
    return mix_colors(old, colour, static_cast<uint16_t>(top_byte(old) * 257));
}

bool fills_transparency(const FillRegion& region) { return region.search.reading == LayerReading::transparency; }

constexpr int kSoftEdge = 4; // how far it may reach into a line, in pixels

// What was around a place before the fill, which goes down row by row.
class PixelsBefore {
public:
    PixelsBefore(const PixelTarget& target, const Rect& filled) : target(target), area(filled) {
        const Rect page = target.document().whole();
        // Reaches past the filled area, because a line that borders on it lies there; the page
        // cuts it off.
        InsetRect(&area, -kSoftEdge, -kSoftEdge);
        SectRect(&area, &page, &area);
        next = area.top;
    }

    // Eight ways lead away from a place, each as long as the step from one pixel to the next lets it go on.
    template <class GoesOn>
    void follow_ways_from(int x, int y, GoesOn goes_on) {
        const int end = std::min<int>(y + kSoftEdge + 1, area.bottom);
        // Rows are kept by their number modulo 9, just enough for four above, the place's own and
        // four below. `next` only moves down, so calls must come with a y that never falls.
        for (next = std::max(next, y - kSoftEdge); next < end; ++next) {
            std::vector<uint32_t>& row = rows[next % rows.size()];
            row.resize(RectWidthOf(area));
            target.read(next, area.left, row);
        }
        const auto at = [this](int h, int v) { return rows[v % rows.size()][h - area.left]; };
        // The pair 0, 0 stands still. The function that feather_fillbitset passes ends it at once,
        // as it wants a change of colour.
        for (const int down : {-1, 0, 1})
            for (const int across : {-1, 0, 1})
                for (int h = x, v = y, steps = 0; steps < kSoftEdge; ++steps, h += across, v += down) {
                    const int to_h = h + across, to_v = v + down;
                    if (to_h < area.left || to_h >= area.right || to_v < area.top || to_v >= end) break;
                    if (!goes_on(at(h, v), at(to_h, to_v))) break;
                }
    }

private:
    const PixelTarget target;
    Rect area;
    int next; // the row that is read next
    std::array<std::vector<uint32_t>, 2 * kSoftEdge + 1> rows;
};

// How much of a colour is in a pixel that was mixed of it and another one: 0 to 1, and 0 when it wasn't.
float share_in_mix(uint32_t mixed, uint32_t colour, uint32_t other) {
    constexpr int kNearlySame = 48; // in all channels together
    const Rgb to_mixed = Rgb(mixed) - Rgb(colour), to_other = Rgb(other) - Rgb(colour);
    // The dot products place `mixed` on the straight way from `colour` to `other`. With 50, 0 and
    // 200 in every channel, along is 30000 and whole 120000: a quarter is the other's, and the
    // share returned is 0.75.
    const int along = to_mixed * to_other, whole = to_other * to_other;
    // This also keeps two equal colours, where whole is 0, away from the division.
    if (along <= 0 || along >= whole) return 0;
    const float of_other = float(along) / float(whole);
    // What is left over is the distance from that straight way; a pixel too far off it was not
    // mixed of these two.
    const Rgb off = to_other.Share(of_other) - to_mixed;
    return std::abs(off.r) + std::abs(off.g) + std::abs(off.b) <= kNearlySame ? 1 - of_other : 0;
}

// A soft edge mixes the seed's colour with that of a line, which lies nearby. The new colour takes the seed's share
// alone: so lines keep their width, however often what they enclose is filled.
uint32_t exchanged(uint32_t old, uint32_t seed, uint32_t colour, float share) {
    // Adding only the difference leaves the line's part alone: with a share of 0.75, a seed of 200
    // and a new colour of 100, a channel of 150 becomes 150 - 75 = 75.
    return recoloured(old, (Rgb(old) + (Rgb(colour) - Rgb(seed)).Share(share)).Pixel());
}

// Of what is marked, or of what was found before it grew.
bool is_on_edge(const FillRegion& region, bool (FillRegion::*has)(int, int) const, int x, int y) {
    const Rect& page = region.search.limit; // whose own edge cuts the area off, but isn't the area's
    for (int v = std::max(y - 1, int{page.top}); v < std::min(y + 2, int{page.bottom}); ++v)
        for (int h = std::max(x - 1, int{page.left}); h < std::min(x + 2, int{page.right}); ++h)
            if (!(region.*has)(h, v)) return true;
    return false;
}

} // namespace

bool fillbitset(const PixelTarget& target, const FillRegion& region) {
    if (target.mask())
        return paint_runs<uint8_t>(target, region, true,
                                   [](uint8_t, uint32_t colour, int, int) { return fill_luminance(colour); });
    // When transparency was searched, pixels take the colour with its top byte of 0 and become
    // opaque; otherwise they keep their own top byte.
    const bool covers = fills_transparency(region);
    return paint_runs<uint32_t>(target, region, covers, [=](uint32_t old, uint32_t colour, int, int) {
        return covers ? colour : recoloured(old, colour);
    });
}

bool feather_fillbitset(const PixelTarget& target, FillRegion& region, int tolerance, int feather, bool antialias) {
    constexpr int kAll = 256;
    // Growing comes first, since PixelsBefore and paint_runs both take totrect as it is
    // afterwards. was_found still answers for the region before it grew.
    if (antialias) {
        region.grow_bitset_area();
        region.reach_under_lines(kSoftEdge);
    }
    const bool covers = fills_transparency(region), on_layer = target.as_layer();
    const uint32_t seed = region.seed_pix;
    PixelsBefore before(target, region.totrect);
    const auto seeds_share = [&](uint32_t old, int x, int y) {
        float share = 0;
        before.follow_ways_from(x, y, [&](uint32_t here, uint32_t there) {
            // A way goes on while the colour gets farther from the seed's, so it climbs towards a
            // line. Each pixel on it is tried as the line's colour, and the largest share wins. A
            // layer's clear pixels are no line and end it.
            const bool nears_line = weighted_rgb_diff(there, seed) > weighted_rgb_diff(here, seed);
            if (!nears_line || (on_layer && is_nearly_clear(there))) return false;
            share = std::max(share, share_in_mix(old, seed, there));
            return true;
        });
        return share;
    };
    return paint_runs<uint32_t>(target, region, covers, [&](uint32_t old, uint32_t colour, int x, int y) {
        // How far the pixel lies past the tolerance; zero or less is a full match.
        const int beyond =
            weighted_rgb_diff(covers ? as_compared(old, LayerReading::transparency) : old, seed) - tolerance;
        if (beyond <= 0 && covers) { // faint remains of paint go, a line's soft edge stays
            const bool is_edge =
                antialias && top_byte(old) != kUnselected && is_on_edge(region, &FillRegion::was_found, x, y);
            return is_edge ? behind(old, colour) : colour;
        }
        if (beyond <= 0) return recoloured(old, colour);
        // On the region's outermost pixels antialias goes before feather.
        const bool feathered = beyond <= feather && !(antialias && is_on_edge(region, &FillRegion::is_marked, x, y));
        // Where no line is found the share is 0, and the pixel keeps its colour.
        if (!covers && !feathered) return exchanged(old, seed, colour, seeds_share(old, x, y));
        // beyond is at least 1 here, so a feathered pixel has a feather above 0 to divide by. With
        // a feather of 16, a beyond of 4 gives 256 - 64 = 192, three quarters of the new colour,
        // and 16 gives none.
        const int weight = kAll - beyond * kAll / (feathered ? feather : kAll - tolerance);
        if (weight <= 0) return old;
        // Here the weight has only decided whether to paint; how much shows is up to the pixel's
        // clearness.
        if (covers) return behind(old, colour);
        // Red and blue share one multiplication, as the gap between them takes the carry; green
        // goes alone. The weights add up to 256, so the sum fits 32 bits.
        const auto part = [&](uint32_t bits) {
            return ((colour & bits) * weight + (old & bits) * (kAll - weight)) >> 8 & bits;
        };
        return recoloured(old, part(0xFF00FF) | part(0x00FF00));
    });
}

bool cel_fillbitset(const PixelTarget& target, const FillRegion& region) {
    const bool on_layer = target.as_layer(), limited = region.search.within_selection;
    // What isn't a layer has one top byte for two uses: within a selection it is read as the
    // amount selected, otherwise as the clearness of lines. So in the first case no lines are
    // looked for.
    const bool has_lines = on_layer || !limited;
    const picture_database& page = target.document().color_plane;
    return paint_runs<uint32_t>(target, region, on_layer, [&](uint32_t old, uint32_t colour, int x, int y) {
        if (has_lines) colour = behind(old, colour);
        // A layer's top byte is taken up by its clearness, so the selection is read from the
        // document's colour plane.
        const uint32_t amount = limited ? selected_amount(on_layer ? page->GetPixel(y, x) : old) : 255;
        if (on_layer) return laid_over(old, colour, amount);
        return recoloured(old, amount == 255 ? colour : mix_colors(old, colour, static_cast<uint16_t>(amount * 257)));
    });
}

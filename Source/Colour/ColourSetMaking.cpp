/*
 * Makes a colour set out of painted pixels, from the whole picture or from a selection. Rows of
 * colours come one at a time through a callback and are counted into cells of five bits per
 * channel, which the median cut reduces to at most 256 colours. These are sorted by how many
 * pixels share their cell and thinned of near duplicates before they go into the set. The two
 * commands differ in the area and in whether a mask picks pixels from it.
 */
#include "Source/Colour/ColourSetMaking.h"

#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/MedianCut.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Selections/SelectionState.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

// Between two colours that were mixed lie dozens that nobody can tell apart.
static std::vector<uint32_t> distinct(std::span<const uint32_t> colours) {
    // Each channel must differ by less than 20. Greys 0x10 and 0x20 are 16 apart and count as one;
    // 0x10 and 0x24 are 20 apart and both stay.
    constexpr int kNearlyEqual = 20;
    const auto alike = [](uint32_t a, uint32_t b) {
        return std::ranges::all_of(std::array{16, 8, 0}, [=](int shift) {
            return std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) < kNearlyEqual;
        });
    };
    // A colour is compared only with those already kept, so the order of the input decides which
    // of several survives: the caller sorts first.
    std::vector<uint32_t> kept;
    for (const uint32_t colour : colours)
        if (std::ranges::none_of(kept, [=](uint32_t other) { return alike(colour, other); })) kept.push_back(colour);
    return kept;
}

void make_color_set_of(int rows, const std::function<std::span<const uint32_t>(int row)>& colours_of) {
    constexpr int16_t kBits = 5;
    if (rows < 1 || !init_quantize(kBits)) return;
    // The top five bits of each channel, red highest, make an index below 1 << 15, the size of
    // pixels_in. 0xFF8000 gives 31, 16 and 0, hence 31 * 1024 + 16 * 32 = 32256.
    const auto cell = [](uint32_t colour) {
        constexpr int kLost = 8 - kBits;
        return (colour >> (16 + kLost) & 31) << 2 * kBits | (colour >> (8 + kLost) & 31) << kBits |
               (colour >> kLost & 31);
    };
    std::vector<uint32_t> colours, pixels_in(1 << 3 * kBits);
    for (int row = 0; row < rows; ++row) {
        const std::span<const uint32_t> seen = colours_of(row);
        if (seen.empty()) continue;
        add_popularity(seen.data(), static_cast<int32_t>(seen.size()), kBits);
        for (const uint32_t colour : seen)
            ++pixels_in[cell(colour)];
        if (colours.empty()) colours.assign(256, seen.front()); // entries that are not needed stay
    }
    // Without a single pixel the cut is skipped, but the quantizer is still closed before the
    // return. Repeats of the first colour in unused entries fall away in distinct().
    const bool found = !colours.empty() && do_median_cut(colours.data(), colours.size(), kBits);
    term_quantize();
    // What was painted comes before its mixtures in soft edges.
    std::ranges::stable_sort(colours, std::greater(), [&](uint32_t colour) { return pixels_in[cell(colour)]; });
    if (!found || !add_colors_to_set(distinct(colours))) return;
    // As many as the card shows at once are large enough to hit with ease.
    constexpr int16_t kInSight = 40, kLarge = 16;
    if (n_colors_in_set <= kInSight) colorset_set_swatch_size(kLarge, kLarge);
}

// Of all that is seen in the area, or only where it is selected.
static void make_color_set_of_area(canvas* doc, const Rect& area, bool selected) {
    composite_start();
    const int16_t width = RectWidthOf(area);
    // Without a selection this mask row stays zero, so counts_as_selected has to accept zero for
    // the whole area to be seen.
    std::vector<uint32_t> pixels(static_cast<size_t>(width)), selection(pixels.size());
    make_color_set_of(RectHeightOf(area), [&](int row) {
        const auto top = static_cast<int16_t>(area.top + row);
        const Rect line{top, area.left, static_cast<int16_t>(top + 1), area.right};
        pb_get_composited_bitmap(doc, pixels.data(), 1, width, &line);
        if (selected) doc->color_plane->pb_get(top, area.left, width, selection.data());
        // Packs the selected pixels to the front in place: count is never ahead of x, so no unread
        // pixel is overwritten. The span returned points into this buffer and holds only until the
        // next row is fetched.
        size_t count = 0;
        for (size_t x = 0; x < pixels.size(); ++x)
            if (counts_as_selected(selection[x])) pixels[count++] = pixels[x] & kColourBits;
        return std::span<const uint32_t>(pixels).first(count);
    });
}

void CMDMakeImageColorSet(const CMDParams&) {
    if (canvas* doc = canvas::main_buffer) make_color_set_of_area(doc, doc->whole(), false);
}

void CMDMakeSelectionColorSet(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!is_selection(doc, nullptr)) return;
    const effect_target target = is_selection_effect(doc, true);
    make_color_set_of_area(doc, doc->effect_rect, !target.whole_rect);
}

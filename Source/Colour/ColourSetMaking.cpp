#include "Source/Colour/ColourSetMaking.h"

#include "Source/Colour/ColourSet.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/MedianCut.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Picture.h"
#include "Source/Shell/Commands/CommandHandlers.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

// Between two colours that were mixed lie dozens that nobody can tell apart.
static std::vector<uint32_t> distinct(std::span<const uint32_t> colours) {
    constexpr int kNearlyEqual = 20;
    const auto alike = [](uint32_t a, uint32_t b) {
        return std::ranges::all_of(std::array{16, 8, 0}, [=](int shift) {
            return std::abs(static_cast<int>(a >> shift & 255) - static_cast<int>(b >> shift & 255)) < kNearlyEqual;
        });
    };
    std::vector<uint32_t> kept;
    for (const uint32_t colour : colours)
        if (std::ranges::none_of(kept, [=](uint32_t other) { return alike(colour, other); })) kept.push_back(colour);
    return kept;
}

void make_color_set_of(int rows, const std::function<std::span<const uint32_t>(int row)>& colours_of) {
    constexpr int16_t kBits = 5;
    if (rows < 1 || !init_quantize(kBits)) return;
    std::array<uint32_t, 256> colours;
    for (int row = 0; row < rows; ++row) {
        const std::span<const uint32_t> seen = colours_of(row);
        add_popularity(seen.data(), static_cast<int32_t>(seen.size()), kBits);
        if (row == 0) colours.fill(seen.front()); // entries that are not needed stay
    }
    const bool found = do_median_cut(colours.data(), colours.size(), kBits);
    term_quantize();
    if (!found || !add_colors_to_set(distinct(colours))) return;
    // As many as the card shows at once are large enough to hit with ease.
    constexpr int16_t kInSight = 40, kLarge = 16;
    if (n_colors_in_set <= kInSight) colorset_set_swatch_size(kLarge, kLarge);
}

void CMDMakeImageColorSet(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    composite_start();
    std::vector<uint32_t> pixels(static_cast<size_t>(doc->width));
    make_color_set_of(doc->height, [&](int row) {
        const Rect area{static_cast<int16_t>(row), 0, static_cast<int16_t>(row + 1), doc->width};
        pb_get_composited_bitmap(doc, pixels.data(), 1, doc->width, &area);
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return std::span<const uint32_t>(pixels);
    });
}

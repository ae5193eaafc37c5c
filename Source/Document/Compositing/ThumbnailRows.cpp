#include "Source/Document/Compositing/ThumbnailRows.h"

#include "RIPLib/Source/Raster/PixelWords.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

namespace {

int Contrast(uint32_t a, uint32_t b) {
    int sum = 0;
    for (const int shift : {16, 8, 0})
        sum += std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF));
    return sum;
}

// Goes on after a difference, so that many pixels are looked at in one step.
bool is_all(std::span<const uint32_t> pixels, uint32_t colour) {
    uint32_t difference = 0;
    for (const uint32_t pixel : pixels)
        difference |= pixel ^ colour;
    return (difference & kColourBits) == 0;
}

} // namespace

int Shares::First(int i) const { return std::min(static_cast<int>(std::lround(i * step)), length - 1); }
int Shares::Count(int i) const { return std::max(1, First(i + 1) - First(i)); }

// A pixel shows the first one of its share. Where that is bare ground it shows what stands out most in the others, or
// thin letters and lines would vanish.
void reduce_row(int v, std::span<uint32_t> shown, const Shares& rows, const Shares& columns,
                std::optional<uint32_t> colour, std::span<uint32_t> line,
                const std::function<void(int row, std::span<uint32_t> line)>& source) {
    constexpr int kMostLooks = 16;
    const int looks = std::min(kMostLooks, rows.Count(v));
    const auto ground = [v, colour](size_t h) { return colour.value_or((v / 4 + h / 4) % 2 ? 0xFFFFFF : 0xCCCCCC); };
    const auto share = [&](size_t h) {
        const auto column = static_cast<int>(h);
        return line.subspan(columns.First(column), columns.Count(column));
    };
    std::vector<bool> is_bare(shown.size(), true);
    for (int look = 0; look < looks && std::ranges::count(is_bare, true); ++look) {
        for (size_t h = 0; h < shown.size(); ++h)
            std::ranges::fill(share(h), ground(h));
        source(rows.First(v) + look * rows.Count(v) / looks, line);
        for (size_t h = 0; h < shown.size(); ++h) {
            const uint32_t bare = ground(h);
            if (look == 0) is_bare[h] = Contrast(shown[h] = share(h).front(), bare) == 0;
            if (!is_bare[h] || is_all(share(h), bare)) continue;
            for (const uint32_t pixel : share(h))
                if ((pixel ^ bare) & kColourBits && Contrast(pixel, bare) > Contrast(shown[h], bare)) shown[h] = pixel;
        }
    }
}

#include "Source/Document/Compositing/ThumbnailRows.h"

#include "RIPLib/Source/Raster/PixelWords.h"

#include <algorithm>
#include <array>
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

// What lies on the ground in the share of a pixel. What stands out more has more to say.
struct Marks {
    std::array<uint64_t, 3> colour{};
    uint64_t contrast = 0;
    int count = 0;

    void Add(uint32_t pixel, uint32_t ground) {
        const int own = Contrast(pixel, ground);
        for (size_t i = 0; i < 3; ++i)
            colour[i] += uint64_t{pixel >> 8 * i & 0xFF} * own;
        contrast += own;
        count += own > 0;
    }

    // Halfway to their colour where they are few.
    uint32_t On(uint32_t ground, int share) const {
        if (count == 0) return ground;
        uint32_t mixed = 0;
        for (size_t i = 0; i < 3; ++i) {
            const int from = ground >> 8 * i & 0xFF, to = static_cast<int>(colour[i] / contrast);
            mixed |= static_cast<uint32_t>(from + (to - from) * (share + count) / (2 * share)) << 8 * i;
        }
        return mixed;
    }
};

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

void MeanColour::Add(std::span<const uint32_t> pixels) {
    for (const uint32_t pixel : pixels)
        for (size_t i = 0; i < 3; ++i)
            sums_[i] += pixel >> 8 * i & 0xFF;
    count_ += static_cast<uint32_t>(pixels.size());
}

uint32_t MeanColour::Get() const { return sums_[2] / count_ << 16 | sums_[1] / count_ << 8 | sums_[0] / count_; }

uint32_t checkerboard(size_t v, size_t h) { return (v / 4 + h / 4) % 2 ? 0xFFFFFF : 0xCCCCCC; }

// A pixel shows the mean of its share. Where most of that is bare ground it shows what lies on it, or thin letters and
// lines would vanish. That is mixed with the ground, or a fine pattern would hide it.
void reduce_row(int v, std::span<uint32_t> shown, const Shares& rows, const Shares& columns,
                std::optional<uint32_t> colour, std::span<uint32_t> line,
                const std::function<void(int row, std::span<uint32_t> line)>& source) {
    const int looks = std::min(kMostLooks, rows.Count(v));
    const auto ground = [v, colour](size_t h) { return colour ? *colour : checkerboard(static_cast<size_t>(v), h); };
    const auto share = [&](size_t h) {
        const auto column = static_cast<int>(h);
        return line.subspan(columns.First(column), columns.Count(column));
    };
    std::vector<Marks> marks(shown.size());
    std::vector<MeanColour> means(shown.size());
    const auto pixels_of = [&](size_t h) { return looks * columns.Count(static_cast<int>(h)); };
    const auto is_mostly_covered = [&](size_t h) { return 2 * marks[h].count > pixels_of(h); };
    for (int look = 0; look < looks; ++look) {
        for (size_t h = 0; h < shown.size(); ++h)
            std::ranges::fill(share(h), ground(h));
        source(rows.First(v) + look * rows.Count(v) / looks, line);
        for (size_t h = 0; h < shown.size(); ++h) {
            const uint32_t bare = ground(h);
            means[h].Add(share(h));
            if (is_mostly_covered(h) || is_all(share(h), bare)) continue;
            for (const uint32_t pixel : share(h))
                if ((pixel ^ bare) & kColourBits) marks[h].Add(pixel, bare);
        }
    }
    for (size_t h = 0; h < shown.size(); ++h)
        shown[h] = is_mostly_covered(h) ? means[h].Get() : marks[h].On(ground(h), pixels_of(h));
}

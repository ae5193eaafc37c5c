/*
 * Lists the partly selected pixels of an area with their neighbours. Three rows slide down the
 * area, each one column wider on both sides, so that border pixels have neighbours too.
 */
#include "RIPLib/Source/BrushEngine/SelectionEdge.h"

#include <algorithm>
#include <iterator>

std::vector<CutPixel> find_cut_pixels(int top, int bottom, RowSpan columns,
                                      const std::function<void(int y, RowSpan, uint8_t* out)>& read,
                                      FadingEdge fading) {
    constexpr uint8_t kOutside = 0, kInside = 255;
    std::vector<CutPixel> cut;
    const RowSpan around{columns.begin - 1, columns.end + 1};
    std::vector<uint8_t> rows[3];
    for (int i = 0; i < 3; ++i) {
        rows[i].resize(static_cast<size_t>(around.count()));
        if (i < 2) read(top - 1 + i, around, rows[i].data());
    }
    for (int y = top; y < bottom; ++y) {
        read(y + 1, around, rows[2].data());
        for (int x = columns.begin; x < columns.end; ++x) {
            CutPixel pixel{y, x, rows[1][static_cast<size_t>(x - around.begin)], 0, 0};
            if (pixel.selected == kOutside || pixel.selected == kInside) continue;
            // Bit k stands for kBeside[k]: a wholly selected pixel to the right is k = 4 and sets
            // 16.
            for (size_t k = 0; k < std::size(CutPixel::kBeside); ++k) {
                const auto [dy, dx] = CutPixel::kBeside[k];
                const uint8_t beside = rows[1 + dy][static_cast<size_t>(x + dx - around.begin)];
                if (beside == kInside) pixel.inside |= static_cast<uint8_t>(1 << k);
                if (beside == kOutside) pixel.outside |= static_cast<uint8_t>(1 << k);
            }
            // A pixel of 128 between 0 and 255 always counts; one with only partly selected
            // neighbours needs FadingEdge::Counts.
            if (fading == FadingEdge::Counts || (pixel.outside && pixel.inside)) cut.push_back(pixel);
        }
        // The topmost row becomes the buffer for the next read.
        std::rotate(rows, rows + 1, rows + 3);
    }
    return cut;
}

/*
 * Works out a smooth height for paint from the relief that the item leaves open. The constructor
 * sums that relief over cells of 8 by 8 pixels, weighted by how open each pixel is, makes means of
 * the sums and fills hidden cells from ever coarser grids. Raise only reads the finished cells: it
 * blends them at each pixel and adds the result to the paint's own relief.
 */
#include "Source/Document/Compositing/ReliefLevel.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/PicturePixels.h"

#include <algorithm>
#include <cmath>

namespace {

// The item's part of the picture below, with a rim where nothing of it hides the relief.
Rect area_round(const layer& item, const picture& below, int rim) {
    const Rect& own = item.bounds;
    const Rect page = document_rect(below, below.whole());
    return make_rect(std::max<int>(own.top - rim, page.top), std::max<int>(own.left - rim, page.left),
                     std::min<int>(own.bottom + rim, page.bottom), std::min<int>(own.right + rim, page.right));
}

// Makes means of sums; a cell is known of which there is enough.
void average(std::vector<float>& heights, std::vector<float>& known, float enough) {
    // The division comes before the cap, as it needs the full sum of weights. A cell without any
    // weight keeps height 0 and known 0, so that FillGaps replaces it altogether.
    for (size_t i = 0; i < known.size(); ++i) {
        if (known[i] > 0) heights[i] /= known[i];
        known[i] = std::min(known[i] / enough, 1.0f);
    }
}

} // namespace

ReliefLevel::Cells::Cells(int columns, int rows)
    : columns(columns), rows(rows), heights(static_cast<size_t>(columns) * rows), known(heights.size()) {}

// Whole numbers are the middles of cells. Beyond the outermost middles the nearest cell counts, so
// no place reads past the grid.
float ReliefLevel::Cells::At(float x, float y) const {
    x = std::clamp(x, 0.0f, static_cast<float>(columns - 1));
    y = std::clamp(y, 0.0f, static_cast<float>(rows - 1));
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const int right = std::min(left + 1, columns - 1), bottom = std::min(top + 1, rows - 1);
    const auto height = [&](int column, int row) { return heights[static_cast<size_t>(row) * columns + column]; };
    const float across = x - static_cast<float>(left), down = y - static_cast<float>(top);
    return std::lerp(std::lerp(height(left, top), height(right, top), across),
                     std::lerp(height(left, bottom), height(right, bottom), across), down);
}

ReliefLevel::Cells ReliefLevel::Cells::Halved() const {
    // Rounded up, so that an odd last column or row gets a coarse cell too: 5 columns make 3.
    Cells half((columns + 1) / 2, (rows + 1) / 2);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            const size_t from = static_cast<size_t>(y) * columns + x,
                         to = static_cast<size_t>(y / 2) * half.columns + x / 2;
            half.heights[to] += known[from] * heights[from];
            half.known[to] += known[from];
        }
    average(half.heights, half.known, 1);
    return half;
}

// From the cells round them, the wider the gap the coarser.
void ReliefLevel::Cells::FillGaps() {
    // A single cell has nothing coarser to ask. The second test also holds for a grid without
    // cells, which ends the recursion there.
    if (columns * rows == 1 || std::ranges::all_of(known, [](float share) { return share == 1; })) return;
    Cells coarse = Halved();
    coarse.FillGaps();
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            const size_t i = static_cast<size_t>(y) * columns + x;
            // Middles are matched: that of fine cell 1 lies at 1.5, which is 0.75 in coarse cells,
            // and so 0.25 past the middle of coarse cell 0.
            const float around = coarse.At(static_cast<float>(x) / 2 - 0.25f, static_cast<float>(y) / 2 - 0.25f);
            heights[i] = std::lerp(around, heights[i], known[i]);
        }
}

ReliefLevel::ReliefLevel(layer& item, picture& below)
    : area_(area_round(item, below, kCell)),
      cells_((RectWidthOf(area_) + kCell - 1) / kCell, (RectHeightOf(area_) + kCell - 1) / kCell) {
    // 16 of 64: a cell with 8 open pixels is known by half and takes the other half from round it.
    constexpr float kEnough = kCell * kCell / 4; // open pixels, for a cell to be known
    constexpr uint32_t kClear = 0xFF000000;
    std::vector<uint32_t> colors(RectWidthOf(area_)), depth(colors.size());
    for (int y = area_.top; y < area_.bottom; ++y) {
        const Span row{false, y, area_.left, RectWidthOf(area_)};
        std::ranges::fill(colors, kClear);
        // The count is negative where the row ends before the item, hence the test. What isn't
        // read stays clear and counts in full.
        if (const SpanPart own = clip_span(row, item.bounds); own.count > 0)
            read_shown(item, row.part(own.skip, own.count), &colors[static_cast<size_t>(own.skip)]);
        read_span(below.depth_plane, row.moved(-below.offset_h, -below.offset_v), depth.data());
        const size_t first = static_cast<size_t>((y - area_.top) / kCell) * cells_.columns;
        for (size_t x = 0; x < colors.size(); ++x) {
            const float open = static_cast<float>(colors[x] >> 24) / 255;
            cells_.heights[first + x / kCell] += open * static_cast<float>(Renderer::relief_of(depth[x]));
            cells_.known[first + x / kCell] += open;
        }
    }
    average(cells_.heights, cells_.known, kEnough);
    cells_.FillGaps();
}

void ReliefLevel::Raise(const Span& at, std::span<uint32_t> depth) const {
    // From a pixel's middle to a cell's: pixel 3 comes to -0.0625 and pixel 4 to 0.0625, either
    // side of the first cell's middle.
    constexpr float kMiddle = 0.5f - 0.5f / kCell;
    const float y = static_cast<float>(at.row - area_.top) / kCell - kMiddle;
    for (size_t i = 0; i < depth.size(); ++i) {
        const float x = static_cast<float>(at.col - area_.left + static_cast<int>(i)) / kCell - kMiddle;
        // Only the low 16 bits are the paint's height. The sum stops at 65535 instead of wrapping
        // to a deep hole.
        const int height = static_cast<int>(depth[i] & 0xFFFF) + static_cast<int>(std::lround(cells_.At(x, y)));
        depth[i] = static_cast<uint32_t>(std::clamp(height, 0, int{UINT16_MAX}));
    }
}

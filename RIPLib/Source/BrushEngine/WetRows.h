// Where wet paint lies, row by row. Flowing, and saving for undo, keep to that: a stroke across a large picture has a
// large rectangle, and next to nothing in it.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "RIPLib/Source/Raster/RowSpan.h"

#include <functional>
#include <vector>

// Nothing was ever written to the tile at a place of the grid.
bool tile_is_untouched(const IPictureDatabase&, int column, int row);

class WetRows {
public:
    WetRows(int width, int height) : width_(width), spans_(static_cast<size_t>(height)) {}

    // Adds the cells of a rectangle that pass a test, which the plane's background must not.
    template <typename IsWet>
    void Find(IPictureDatabase& plane, CRect area, IsWet is_wet) {
        area.Intersect({0, 0, height(), width_});
        if (area.Width() == 0 || area.Height() == 0) return;
        for (int row = area.top / kTileSide; row * kTileSide < area.bottom; ++row)
            for (int column = area.left / kTileSide; column * kTileSide < area.right; ++column) {
                const ITile* tile =
                    tile_is_untouched(plane, column, row) ? nullptr : plane.load_tile(column, row, false, false);
                const int left = column * kTileSide, top = row * kTileSide;
                for (int y = std::max(top, area.top); tile && y < std::min(top + kTileSide, area.bottom); ++y) {
                    const uint32_t* cells = tile->GetData() + (y - top) * kTileSide;
                    RowSpan span{std::max(left, area.left), std::min(left + kTileSide, area.right)};
                    while (span.begin < span.end && !is_wet(cells[span.begin - left]))
                        ++span.begin;
                    while (span.begin < span.end && !is_wet(cells[span.end - 1 - left]))
                        --span.end;
                    if (span.count() > 0) (*this)[y].Add(span);
                }
            }
    }

    int height() const { return static_cast<int>(spans_.size()); }
    RowSpan& operator[](int y) { return spans_[static_cast<size_t>(y)]; }
    RowSpan operator[](int y) const { return y >= 0 && y < height() ? spans_[static_cast<size_t>(y)] : RowSpan{}; }
    RowSpan Near(int y, int reach) const; // of any row; it may reach beyond the picture
    WetRows Grown(int reach) const;
    CRect Bounds() const; // null when all is dry
    int Pixels() const;   // within the spans
    // Calls back with the bounds within each row of tiles, or within so many rows.
    void ForBands(const std::function<void(const Rect&)>&, int rows = kTileSide) const;

private:
    int width_;
    std::vector<RowSpan> spans_;
};

// The rows of a plane round the one from which paint flows, as they were before the pass and as they become. Beyond
// its edges a picture goes on as it ends, and what flows there is lost.
class FlowWindow {
public:
    static constexpr int kReach = 2;

    FlowWindow(IPictureDatabase& plane, int width, int height);

    void Load(int y, RowSpan);  // takes the place of the row five above
    void Store(int y, RowSpan); // the same span
    // Both by column, from -kReach on.
    uint32_t* before(int y) { return row(y); }
    uint32_t* after(int y) { return row(y) + pitch_; }

private:
    uint32_t* row(int y) { return &cells_[static_cast<size_t>((y + 10) % 5 * 2 * pitch_ + kReach)]; }

    IPictureDatabase& plane_;
    int width_, height_, pitch_;
    std::vector<uint32_t> cells_;
};

// One pass over the wet rows: load(y, span) when a row comes within reach, flow(y, span) for the paint of a row, and
// store(y, span) when nothing more can arrive.
template <typename Load, typename Flow, typename Store>
void flow_through(const WetRows& wet, Load load, Flow flow, Store store) {
    constexpr int kReach = FlowWindow::kReach;
    const CRect bounds = wet.Bounds();
    if (bounds.Null()) return;
    const auto call = [](auto& step, int y, RowSpan span) {
        if (span.count() > 0) step(y, span);
    };
    for (int y = bounds.top - 2 * kReach; y < bounds.bottom + 2 * kReach; ++y) {
        call(load, y + kReach, wet.Near(y + kReach, kReach));
        call(flow, y, wet[y]);
        call(store, y - kReach, wet.Near(y - kReach, kReach));
    }
}

// The paper under those rows, as the last dab found it: that of the page, wherever the picture lies on it.
class GrainWindow {
public:
    explicit GrainWindow(const PictureView& p)
        : left_(p.offset_h), top_(p.offset_v), pitch_(p.width + 2 * FlowWindow::kReach),
          cells_(static_cast<size_t>(5 * pitch_)) {}

    void Load(int y, RowSpan);
    uint8_t* operator[](int y) { return &cells_[static_cast<size_t>((y + 10) % 5 * pitch_ + FlowWindow::kReach)]; }

private:
    int left_, top_, pitch_;
    std::vector<uint8_t> cells_;
};

// How far the document's selection holds part of a row of a picture in it: 255 selected, 0 outside.
void read_selection(const PictureView& document, const PictureView& picture, int y, RowSpan, uint8_t* out);

// Part of a row of the paper, which repeats in all directions; 0 without a paper.
void read_grain(int row, int column, int count, uint8_t* out);

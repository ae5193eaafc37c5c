/*
 * Keeps the wet paint of a picture as one span per row, and brings just those spans from the
 * planes into windows of five rows and back. The spans are widened by how far paint can flow, so a
 * pass loads what it may touch. A row is changed in its second copy and must be stored before the
 * row five below takes its place. Grain and selection are read by the same spans, so one column
 * index fits them all.
 */
#include "RIPLib/Source/BrushEngine/WetRows.h"

#include "RIPLib/Source/BrushEngine/EngineContract.h"

bool tile_is_untouched(const IPictureDatabase& plane, int column, int row) {
    if (column >= plane.GetXTiles() || row >= plane.GetYTiles()) return true;
    const ITileControl& control = *plane.GetTileControl(row * plane.GetXTiles() + column);
    return control.IsConstant() && control.GetConstValue() == plane.GetConstValue();
}

RowSpan WetRows::Near(int y, int reach) const {
    RowSpan near;
    for (int row = y - reach; row <= y + reach; ++row)
        near.Add((*this)[row]);
    // Paint moves sideways as far as it moves down. With one span 10 to 20 in row 5 and a reach of
    // 2, row 7 gets 8 to 22 and row 8 nothing.
    return near.count() > 0 ? RowSpan{near.begin - reach, near.end + reach} : RowSpan{};
}

WetRows WetRows::Grown(int reach) const {
    WetRows grown(width_, height());
    for (int y = 0; y < height(); ++y)
        if (const RowSpan near = Near(y, reach); near.count() > 0)
            grown[y] = {std::max(near.begin, 0), std::min(near.end, width_)};
    return grown;
}

CRect WetRows::Bounds() const {
    CRect bounds;
    bounds.Nullify();
    for (int y = 0; y < height(); ++y)
        if (const RowSpan span = (*this)[y]; span.count() > 0) bounds.Add({y, span.begin, y + 1, span.end});
    return bounds;
}

int WetRows::Pixels() const {
    int pixels = 0;
    for (const RowSpan& span : spans_)
        pixels += span.count();
    return pixels;
}

void WetRows::ForBands(const std::function<void(const Rect&)>& use, int rows) const {
    for (int top = 0; top < height(); top += rows) {
        const int bottom = std::min(top + rows, height());
        CRect bounds;
        bounds.Nullify();
        for (int y = top; y < bottom; ++y)
            if (const RowSpan span = (*this)[y]; span.count() > 0) bounds.Add({y, span.begin, y + 1, span.end});
        Rect band;
        if (bounds.Null()) continue;
        bounds.TGet(band);
        use(band);
    }
}

// Five places of two rows each, one as it was and one as it becomes, with kReach spare columns at
// both ends.
FlowWindow::FlowWindow(IPictureDatabase& plane, int width, int height)
    : plane_(plane), width_(width), height_(height), pitch_(width + 2 * kReach),
      cells_(static_cast<size_t>(10 * pitch_)) {}

void FlowWindow::Load(int y, RowSpan span) {
    const int begin = std::max(span.begin, 0), end = std::min(span.end, width_);
    uint32_t* cells = before(y);
    // The span must hold at least one column of the picture, as both fills below repeat a pixel
    // read here.
    plane_.pb_get(std::clamp(y, 0, height_ - 1), begin, end - begin, cells + begin);
    std::fill(cells + span.begin, cells + begin, cells[begin]);
    std::fill(cells + end, cells + span.end, cells[end - 1]);
    std::copy_n(cells + span.begin, span.count(), after(y) + span.begin);
}

void FlowWindow::Store(int y, RowSpan span) {
    const int begin = std::max(span.begin, 0), end = std::min(span.end, width_);
    if (y >= 0 && y < height_) plane_.pb_put(y, begin, end - begin, after(y) + begin);
}

void GrainWindow::Load(int y, RowSpan span) {
    read_grain(y + top_ + *glbUmbrane.grain_y_offset, span.begin + left_ + *glbUmbrane.grain_x_offset, span.count(),
               (*this)[y] + span.begin);
}

void read_selection(const PictureView& document, const PictureView& picture, int y, RowSpan span, uint8_t* out) {
    std::vector<uint32_t> pixels(static_cast<size_t>(span.count()));
    const bool layer = !picture.is_document;
    document.color->pb_get_extended(y + (layer ? picture.offset_v : 0), span.begin + (layer ? picture.offset_h : 0),
                                    span.count(), pixels.data());
    // An exclusive or with 255 inverts the byte: 200 becomes 55.
    const uint32_t flip = document.selection_inverted ? 255 : 0;
    std::ranges::transform(pixels, out, [flip](uint32_t pixel) { return pixel >> 24 ^ flip; });
}

void read_grain(int row, int column, int count, uint8_t* out) {
    const int rows = *glbUmbrane.grain_nrows, columns = *glbUmbrane.grain_ncols;
    if (!*glbUmbrane.grain_body || rows <= 0 || columns <= 0) return void(std::fill_n(out, count, 0));
    // The remainder of a negative place is negative, so the size is added: -3 in 8 gives 5.
    const auto within = [](int place, int size) { return (place % size + size) % size; };
    const auto* cells =
        reinterpret_cast<uint8_t*>(**glbUmbrane.grain_body) + within(row, rows) * *glbUmbrane.grain_x_ncols;
    // Runs end at the paper's right edge and go on from column 0: 12 cells from column 6 of 8 come
    // as 2, 8 and 2.
    for (column = within(column, columns); count > 0; column = 0) {
        const int run = std::min(count, columns - column);
        out = std::copy_n(cells + column, run, out);
        count -= run;
    }
}

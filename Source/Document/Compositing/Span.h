// A run of pixels along a row or down a column, and reading it from pictures. Shared by the compositing modules.
#pragma once

#include "Source/Document/Picture.h"

struct Span {
    bool down = false; // a column
    int row = 0;
    int col = 0;
    int count = 0;

    // Along the span, and across it.
    int start() const { return down ? row : col; }
    int line() const { return down ? col : row; }
    Span moved(int dh, int dv) const { return {down, row + dv, col + dh, count}; }
    Span part(int skip, int length) const { return {down, down ? row + skip : row, down ? col : col + skip, length}; }
};

// A layer may be wider than any page, and than the buffers that spans of pages fit into: by parts that do.
template <typename Work>
void by_parts(const Span& span, int longest, Work work) {
    for (int done = 0; done < span.count; done += longest)
        work(span.part(done, std::min(longest, span.count - done)), done);
}

// The part of a span within a rectangle.
struct SpanPart {
    int skip = 0; // pixels of the span before it
    int count = 0;
};
inline SpanPart clip_span(const Span& span, const Rect& r) {
    const int first = span.down ? r.top : r.left, end = span.down ? r.bottom : r.right;
    const int line_first = span.down ? r.left : r.top, line_end = span.down ? r.right : r.bottom;
    if (span.line() < line_first || span.line() >= line_end) return {};
    const int skip = std::max(0, first - span.start());
    return {skip, std::min(span.count, end - span.start()) - skip};
}

// Some lines of the document, one below the other, and where their pixels go. A column is one line.
struct SpanBlock {
    uint32_t* pixels;
    Span line; // the first one
    int lines = 1;

    int rows() const { return line.down ? line.count : lines; }
    int columns() const { return line.down ? 1 : line.count; }
    Rect rect() const {
        return {static_cast<int16_t>(line.row), static_cast<int16_t>(line.col), static_cast<int16_t>(line.row + rows()),
                static_cast<int16_t>(line.col + columns())};
    }
    Span line_at(int i) const { return line.down ? line : line.moved(0, i); }
    uint32_t* pixels_at(int i) const { return pixels + static_cast<ptrdiff_t>(i) * line.count; }
};

// The background beyond the plane.
inline void read_span(picture_database& db, const Span& span, uint32_t* out) {
    if (span.down)
        db->pb_get_column_extended(span.row, span.col, span.count, out);
    else
        db->pb_get_extended(span.row, span.col, span.count, out);
}

// The colours of a picture with their digital wet paint.
void read_wet_combined(picture* p, const Span& span, uint32_t* out);

// A span of the document as the layer shows it there, with its wet paint and under its mask.
void read_shown(layer& item, const Span& at, uint32_t* out);
// A layer's mask over a span of the document, and the same laid over its pixels.
void read_mask_span(const layer_mask& mask, const Span& at, uint8_t* values);
void mask_span(const layer_mask& mask, const Span& at, uint32_t* pixels);

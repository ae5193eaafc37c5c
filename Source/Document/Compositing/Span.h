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

// The background beyond the plane.
inline void read_span(picture_database& db, const Span& span, uint32_t* out) {
    if (span.down)
        db->pb_get_column_extended(span.row, span.col, span.count, out);
    else
        db->pb_get_extended(span.row, span.col, span.count, out);
}

// The colours of a picture with their digital wet paint.
void read_wet_combined(picture* p, const Span& span, uint32_t* out);

// Lays a layer's mask over pixels of the document.
void mask_span(const layer_mask& mask, const Span& at, uint32_t* pixels);

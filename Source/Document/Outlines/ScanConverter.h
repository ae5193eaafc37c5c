// Turns the straight edges of polygons into rows of coverage: the exact part of each pixel that lies inside.
#pragma once

#include "Platform/Basics/Types.h"

#include <vector>

// Gets the 16.16 coverage, 0 to 1.0, of count pixels from (x, y) on. It must not start another render.
using SpanProcedure = void (*)(void* context, int32_t y, int32_t x, int32_t count, Fixed* coverage);

// For each picture: StartRender, the edges of closed outlines in any order, Render. Outlines may run either way round
// and may overlap; under the non-zero rule holes run against their outline.
class CScanConverterBase {
public:
    virtual ~CScanConverterBase() = default;

    // False when the area is empty or too large; nothing is drawn then.
    virtual bool StartRender(bool nonzero, int32_t width, int32_t height) = 0;
    // 16.16, wide enough for places far outside a zoomed view. False when the edge is above or below the area.
    virtual bool AddEdge(int64_t x1, int64_t y1, int64_t x2, int64_t y2) = 0;
    bool AddEdge(Fixed x1, Fixed y1, Fixed x2, Fixed y2) {
        return AddEdge(int64_t{x1}, int64_t{y1}, int64_t{x2}, int64_t{y2});
    }
    bool AddEdge(float x1, float y1, float x2, float y2); // in pixels
    // False, and nothing is drawn, with fewer than two edges.
    virtual bool Render(void* context, SpanProcedure span) = 0;
};

class CScanConverter : public CScanConverterBase {
public:
    using CScanConverterBase::AddEdge;
    bool StartRender(bool nonzero, int32_t width, int32_t height) override;
    bool AddEdge(int64_t x1, int64_t y1, int64_t x2, int64_t y2) override;
    bool Render(void* context, SpanProcedure span) override;

private:
    // Coordinates are 17.15.
    struct _ssegment {
        int32_t fNext; // the next edge that starts in the same row
        bool fDown;
        int64_t fXTop, fYMin, fXBottom, fYMax;

        int64_t XAt(int64_t y) const;
    };
    struct Crossing {
        int64_t x;
        int32_t turns;
    };

    void GetScan(int32_t row);
    void AccountSlice(const _ssegment& edge, int64_t row_top);
    void FindSpans();
    void RenderInside(int64_t left, int64_t right, int32_t winding);
    void AddExtents(int32_t first, int32_t end);
    void ApplyFillRule();

    std::vector<_ssegment> fEdges;
    std::vector<int32_t> fBuckets; // for each row the first edge that starts in it
    std::vector<int32_t> fActive;
    std::vector<Crossing> fCrossings; // with the top line of the row
    std::vector<Fixed> fCoverage;     // 0 outside fMinX to fMaxX
    int32_t fFirstRow = 0, fEndRow = 0;
    int32_t fWidth = 0, fHeight = 0;
    int32_t fMinX = 0, fMaxX = 0;
    bool fNonZero = true;
};

// The one that shapes, text and palettes share.
extern CScanConverterBase* const the_scan_converter;

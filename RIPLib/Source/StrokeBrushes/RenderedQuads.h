// What the last quadrilaterals of an oil stroke have covered, so that no pixel gets paint twice where they overlap.
#pragma once

#include "RIPLib/Source/StrokeBrushes/MixGeometry.h"

#include <deque>
#include <vector>

class CRenderedQuad {
public:
    BrushEdge edge;     // the leading one
    gCRPoint direction; // of the stroke

    void SetExtents(int first_row, int end_row) {
        first_row_ = first_row;
        spans_.assign(static_cast<size_t>(std::max(end_row - first_row, 0)), {});
    }
    // The first row stays open for the next quadrilateral.
    void SetLineInfo(int y, int first, int last) {
        if (Holds(y)) spans_[static_cast<size_t>(y - first_row_)] = {first, last};
    }
    bool IsRendered(int x, int y) const {
        if (!Holds(y)) return false;
        const Span& span = spans_[static_cast<size_t>(y - first_row_)];
        return x >= span.first && x <= span.last;
    }

private:
    struct Span {
        int first = 0, last = -1;
    };
    bool Holds(int y) const { return y > first_row_ && y - first_row_ < std::ssize(spans_); }

    int first_row_ = 0;
    std::vector<Span> spans_;
};

class CQuadArray {
public:
    void Reset() { quads_.clear(); }
    void Push(const CRenderedQuad& quad) {
        quads_.push_front(quad);
        if (quads_.size() > kMost) quads_.pop_back();
    }
    // Forgets the stroke from where it ran another way: there the brush crosses its own paint.
    void FilterQuads() {
        for (size_t i = kAlwaysKept; i < quads_.size(); ++i)
            if ((quads_[0].direction + quads_[i].direction).Length() < 1.42f) quads_.resize(i);
    }
    const CRenderedQuad* Newest() const { return quads_.empty() ? nullptr : &quads_.front(); }
    bool IsRendered(int x, int y) const {
        return std::ranges::any_of(quads_, [=](const CRenderedQuad& quad) { return quad.IsRendered(x, y); });
    }

private:
    static constexpr size_t kMost = 16, kAlwaysKept = 4;
    std::deque<CRenderedQuad> quads_;
};

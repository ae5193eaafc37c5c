// How high paint comes to lie when it becomes one with relief that it hides: as high as what stands round it, so that
// its edge casts no light.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Platform/Basics/Types.h"

struct Span;
struct layer;
struct picture;

class ReliefLevel {
public:
    ReliefLevel(layer& item, picture& below);
    void Raise(const Span& at, std::span<uint32_t> depth) const; // the paint's own relief, in a span of the document

private:
    static constexpr int kCell = 8;

    // Mean heights of cells, and how far they are known.
    struct Cells {
        int columns = 0, rows = 0;
        std::vector<float> heights, known;

        Cells(int columns, int rows);
        float At(float x, float y) const;
        Cells Halved() const;
        void FillGaps();
    };

    Rect area_;
    Cells cells_;
};

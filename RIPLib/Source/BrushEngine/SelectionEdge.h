// Pixels that the smooth edge of a selection cuts. Paint covers them by the share that is selected; but dabs over dabs,
// and water that levels out, would fill them up, and the edge would show steps.
#pragma once

#include "RIPLib/Source/Raster/RowSpan.h"

#include <cstdint>
#include <functional>
#include <vector>

struct CutPixel {
    struct Offset {
        int dy, dx;
    };
    static constexpr Offset kBeside[] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, -1}, {0, 1}, {1, -1}, {1, 0}, {1, 1}};

    int y, x;
    uint8_t selected;
    uint8_t inside, outside; // a bit for each of those beside it that are wholly selected, or not at all
};

// Whether a selection that fades over several pixels cuts them, too.
enum class FadingEdge : uint8_t { CutsNothing, Counts };

// Those of some rows and columns. `read` gives the selection of part of a row, also just beyond them.
std::vector<CutPixel> find_cut_pixels(int top, int bottom, RowSpan columns,
                                      const std::function<void(int y, RowSpan, uint8_t* out)>& read, FadingEdge);

// What effects share that paint with the current brush: well-spread places, the lie of a picture's light, and dabs.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

#include <functional>
#include <optional>
#include <vector>

struct SpreadPoint {
    double x, y; // from 0 to below 1
};
std::vector<SpreadPoint> unpack_pset(); // empty when the program's resource is missing

// How light a picture is, a byte for each pixel.
class LightMap {
public:
    // `read` gives a row of the picture's pixels.
    LightMap(int width, int height, const std::function<void(int16_t row, uint32_t* pixels)>& read);

    // Four means over a disc, with progress; false when the user stopped it.
    bool LowPass(int radius);

    struct Slope {
        int x = 0, y = 0; // towards the darker side
    };
    // Towards the pixels `reach` above and to the right of a place.
    Slope SlopeAt(int row, int column, int reach) const {
        row = std::clamp(row, 0, height_ - 1), column = std::clamp(column, 0, width_ - 1);
        const int here = At(row, column);
        return {here - At(row, std::min(column + reach, width_ - 1)),
                row >= reach ? At(row - reach, column) - here : 0};
    }
    int At(int row, int column) const { return cells_[static_cast<size_t>(row) * width_ + column]; }

private:
    int width_, height_;
    std::vector<uint8_t> cells_;
};

bool can_paint_or_say_why(); // chooses what dabs go into
// Opens the undo step and paints; when that answers false no trace is left.
void paint_as_effect(int16_t command, const std::function<bool()>& paint, const std::function<void()>& record);
// With an image hose, a random item.
void paint_effect_dab(FixedPoint place, Fixed size, Fixed angle, Fixed opacity, bool keep_angle);

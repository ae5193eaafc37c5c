// Pictures in another scale: smaller ones average what falls onto a pixel, larger ones curve between pixels.
#pragma once

#include "Source/CanvasOps/NewPictures.h"

#include <span>

// How the pixels along one direction arise from old ones. Places are those of the document, so that its layers stay
// together whatever their corners are.
class ScaledAxis {
public:
    ScaledAxis(int from_start, int from_count, int to_start, int to_count, double scale);

    int from_count() const { return from_count_; }
    int count() const { return static_cast<int>(taps_.size()); }
    int first(int i) const { return taps_[static_cast<size_t>(i)].first; }
    std::span<const float> weights(int i) const {
        const Taps& taps = taps_[static_cast<size_t>(i)];
        return {weights_.data() + taps.start, taps.count};
    }
    int nearest(int i) const { return taps_[static_cast<size_t>(i)].nearest; }

private:
    struct Taps {
        int first = 0, nearest = 0; // old pixels
        size_t start = 0, count = 0;
    };
    void Add(double middle, double width);

    int from_count_;
    std::vector<Taps> taps_;
    std::vector<float> weights_;
};

void resample(picture_database& from, picture_database& to, Samples kind, const ScaledAxis& rows,
              const ScaledAxis& columns);

// A picture that is turned: where a pixel of the new one was, and the steps to that of the next column and row.
struct TurnedGrid {
    double x, y;
    double column_x, column_y, row_x, row_y;
};
// Beyond the old picture lies the background.
void turn_pixels(picture_database& from, int old_height, int old_width, picture_database& to, int height, int width,
                 Samples kind, const TurnedGrid& grid, uint32_t background);

// Small pictures of large ones, in which thin letters and lines don't vanish.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <functional>
#include <optional>
#include <span>

// Which rows or columns of the large picture fall to each one of the small.
struct Shares {
    double step;
    int length;

    int First(int i) const;
    int Count(int i) const;
};

constexpr int kMostLooks = 16; // at rows of the large picture for one of the small

class MeanColour {
public:
    void Add(std::span<const uint32_t> pixels);
    uint32_t Get() const;

private:
    std::array<uint32_t, 3> sums_{};
    uint32_t count_ = 0;
};

uint32_t checkerboard(size_t v, size_t h); // behind what is clear in a small picture

// A row of the small picture. `line` has room for one of the large, which `source` puts onto the ground; without a
// colour that is a checkerboard.
void reduce_row(int v, std::span<uint32_t> shown, const Shares& rows, const Shares& columns,
                std::optional<uint32_t> ground, std::span<uint32_t> line,
                const std::function<void(int row, std::span<uint32_t> line)>& source);

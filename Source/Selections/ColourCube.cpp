/*
 * Builds and reads the table of selection strengths, one byte for each coarse colour. Spreading,
 * fading and smoothing each run as three passes over single lines of cells, along red, green and
 * then blue, with for_all_lines handing one line at a time to a small function. build_map_cube
 * comes before smooth, since it overwrites all cells from the sample; it also decides whether
 * amount interpolates.
 */
#include "Source/Selections/ColourCube.h"

namespace {

struct Axis {
    int size, stride;
};
// The strides match Color_cube::Index: red in the lowest 6 bits, blue in the next 5, green on top,
// hence 64 and 64 * 32 = 2048.
constexpr Axis kRed{64, 1}, kGreen{64, 2048}, kBlue{32, 64};
constexpr int kLongestAxis = 64;

using line = std::vector<uint8_t>;

// Along each axis in turn, every line of cells is replaced by what a function makes of it.
void for_all_lines(std::vector<uint8_t>& cells,
                   const std::function<void(const Axis&, const line& in, line& out)>& change) {
    for (const Axis& axis : {kRed, kGreen, kBlue}) {
        line in(axis.size), out(axis.size);
        for (int first = 0; first < std::ssize(cells); ++first) {
            // Only cells at place 0 of the axis begin a line: for blue, cell 64 gives 64 / 64 % 32
            // = 1 and is passed over.
            if (first / axis.stride % axis.size) continue;
            for (int i = 0; i < axis.size; ++i)
                in[i] = cells[first + i * axis.stride];
            if (*std::ranges::max_element(in) == 0) continue;
            change(axis, in, out = in);
            for (int i = 0; i < axis.size; ++i)
                cells[first + i * axis.stride] = out[i];
        }
    }
}

} // namespace

void Color_cube::clear() { std::ranges::fill(cells, 0); }

void Color_cube::build_map_cube(const Color_cube& sample, int bleed, int decay) {
    cells = sample.cells;
    soft = decay < 255;
    for_all_lines(cells, [bleed](const Axis& axis, const line& in, line& out) {
        // Blue has half as many cells, so a bleed of 5 reaches 5 cells in red but 5 * 32 / 64 = 2
        // in blue.
        const int radius = bleed * axis.size / kLongestAxis;
        for (int i = 0; i < axis.size; ++i)
            for (int k = std::max(i - radius, 0); in[i] && k <= std::min(i + radius, axis.size - 1); ++k)
                out[k] = 255;
    });
    if (!soft) return;
    for_all_lines(cells, [decay](const Axis& axis, const line&, line& out) {
        // One pass each way. With a decay of 100 a full cell is followed by 155, 55 and 0.
        for (int i = 1; i < axis.size; ++i)
            out[i] = static_cast<uint8_t>(std::max<int>(out[i], out[i - 1] - decay));
        for (int i = axis.size - 2; i >= 0; --i)
            out[i] = static_cast<uint8_t>(std::max<int>(out[i], out[i + 1] - decay));
    });
}

void Color_cube::smooth(int radius) {
    for_all_lines(cells, [radius](const Axis& axis, const line& in, line& out) {
        for (int i = 0; i < axis.size; ++i) {
            int sum = 0;
            // Places past the ends repeat the end cell, so the divisor stays the same.
            for (int k = i - radius; k <= i + radius; ++k)
                sum += in[std::clamp(k, 0, axis.size - 1)];
            out[i] = static_cast<uint8_t>(sum / (2 * radius + 1));
        }
    });
}

uint32_t Color_cube::Interpolated(uint32_t pixel) const {
    const int red = pixel >> 18 & 63, green = pixel >> 10 & 63, blue = pixel >> 3 & 31;
    // Weights are in 256ths, made of the bits that Index drops. Cell values are scaled by 256 to
    // keep their fractions until the last line rounds them.
    const auto between = [](int a, int b, uint32_t weight) { return a + ((b - a) * static_cast<int>(weight) >> 8); };
    const auto along_red = [&](int g, int b) {
        const uint8_t* row =
            &cells[std::min(g, kGreen.size - 1) * kGreen.stride + std::min(b, kBlue.size - 1) * kBlue.stride];
        return between(row[red] * 256, row[std::min(red + 1, kRed.size - 1)] * 256, (pixel >> 16 & 3) << 6);
    };
    const auto along_blue = [&](int g) {
        return between(along_red(g, blue), along_red(g, blue + 1), (pixel & 7) << 5);
    };
    return static_cast<uint32_t>(between(along_blue(green), along_blue(green + 1), (pixel >> 8 & 3) << 6) + 128) >> 8;
}

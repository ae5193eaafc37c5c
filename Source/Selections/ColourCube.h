// The colours that the magic wand takes: a table over red, green and blue, 64 by 64 by 32 cells.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

class Color_cube {
public:
    void clear();
    bool add_to_set(uint32_t pixel) { return !std::exchange(cells[Index(pixel)], 255); } // true when it is new

    // The sample spread by `bleed` cells, with edges that lose `decay` from cell to cell.
    void build_map_cube(const Color_cube& sample, int bleed, int decay);
    void smooth(int radius);

    bool c_in_set(uint32_t pixel) const { return cells[Index(pixel)] != 0; }
    bool has_soft_edges() const { return soft; } // otherwise all of the set is selected in full
    // How strongly a colour is selected, 0 to 255; between the cells when the edges are soft.
    uint32_t amount(uint32_t pixel) const { return soft ? Interpolated(pixel) : cells[Index(pixel)]; }

private:
    static uint32_t Index(uint32_t pixel) {
        return (pixel >> 18 & 63) | (pixel >> 3 & 31) << 6 | (pixel >> 10 & 63) << 11;
    }
    uint32_t Interpolated(uint32_t pixel) const;

    std::vector<uint8_t> cells = std::vector<uint8_t>(64 * 64 * 32);
    bool soft = false;
};

// How a picture is cut into the items of a nozzle.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Items lie row by row, counted with the first rank running fastest.
struct NozzleLayout {
    int16_t item_width = 0, item_height = 0;
    int16_t ranks = 1;
    std::array<int16_t, 3> counts{1, 1, 1}; // of items in each rank
    bool grid = false;                      // items are laid side by side, like tiles

    // Whether a picture of this size holds all the items.
    bool fits(int height, int width) const;
    friend bool operator==(const NozzleLayout&, const NozzleLayout&) = default;
};

// The note by which a document tells its layout: "image hose 12 by 3 items (height 40, width 30)".
std::string nozzle_note(const NozzleLayout& layout);
// Nothing when the note says something else, or a picture of this size cannot hold the items.
std::optional<NozzleLayout> get_structured_clone_info(std::string_view note, int height, int width);

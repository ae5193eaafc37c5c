// A paper as libraries and scripts hold it.
#pragma once

#include "Platform/Basics/Memory.h"

#include <optional>
#include <vector>

struct PaperCells {
    int columns = 0, rows = 0;
    std::vector<uint8_t> cells;
};

std::vector<uint8_t> pack_paper(const PaperCells& paper);
std::optional<PaperCells> unpack_paper(std::span<const uint8_t> record); // nothing when it is damaged

// A small picture covered with the paper; null when memory is short.
OwnedHandle paper_picture(const PaperCells& paper, int16_t height, int16_t width);
// Covers a rectangle of the current port with it.
void image_grain(const PaperCells& paper, const Rect& area);

// A brush as it goes along with a script: whole, so that it paints as it did whatever has its name where it is played.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct BrushDefinition;

// The definition with the captured dab in hand. Without a definition it is the dab alone, for the brush in hand. The
// brush is left as it will be read: a text rounds its numbers.
std::vector<uint8_t> brush_record(BrushDefinition* brush);
// Its brush, or its dab, is in hand then. False when it is damaged.
bool take_brush_record(std::span<const uint8_t> record);

struct BrushParts {
    std::span<const uint8_t> definition; // as a text
    size_t dab_start = 0;                // in the record
    int16_t rows = 0, columns = 0;       // of the dab, which has a byte for each pixel
    bool are_sound = false;
};
BrushParts parts_of_brush(std::span<const uint8_t> record);

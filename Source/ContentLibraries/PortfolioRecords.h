// The record that a container file keeps of each item: a layer, a group, a pattern or a nozzle.
#pragma once

#include "Source/ContentLibraries/NozzleLayout.h"
#include "Source/ContentLibraries/PortfolioFile.h"

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

struct item_attr_record {
    enum Flags : uint32_t { kGroup = 1, kMaskOn = 2, kMaskInverted = 4, kFeathered = 8, kTopLevel = 16, kHidden = 32 };
    static constexpr uint32_t kNozzleGrid = kFeathered;

    uint32_t flags = 0;
    int16_t height = 0, width = 0;
    Fixed resolution = 0;
    // Of an image, and of a pattern; nozzles go by nozzle_of and set_nozzle_values.
    enum ImageValue { kLeft, kTop, kMethod };
    enum PatternValue { kTiling, kShift, kFirstMeasure, kSecondMeasure };
    std::array<int16_t, 4> values{};
    int32_t opacity = 0; // of a nozzle: width and height of its items
    int32_t feather = 0;
    attr_pointer paths, thumbnail, spare;
    std::string name;
    std::vector<int32_t> tiles; // row by row
    std::vector<attr_pointer> members;
};

// A side's data tiles.
inline int tiles_for(int pixels) { return (pixels + kDataTileSide - 1) / kDataTileSide; }

std::vector<uint8_t> packed(const item_attr_record& r);
std::optional<item_attr_record> read_record(const portfolio_port& port, attr_pointer place);

NozzleLayout nozzle_of(const item_attr_record& r);
void set_nozzle_values(item_attr_record& r, const NozzleLayout& nozzle);
bool is_sound_image(const item_attr_record& r, OSType kind);

// --- The flat form in which scripts carry an item begins with its height and width, then these values, and has a
// length by the kind of library.

size_t payload_header_size(OSType kind);
std::vector<int32_t> payload_values(const item_attr_record& r, OSType kind);
std::optional<item_attr_record> payload_record(OSType kind, std::span<const uint8_t> payload); // empty when damaged

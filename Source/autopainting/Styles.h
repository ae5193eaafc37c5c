// Styles of automatic painting and the recipes of smart strokes, and their files. Numbers of type Fixed are 16.16.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <string>
#include <vector>

struct BrushName {
    std::string category, variant; // keys, in Mac Roman
    bool operator==(const BrushName&) const = default;
};

// How a saved stroke is varied.
struct RandomStrokes {
    int16_t shape = 1; // an item of the menu of strokes
    Fixed randomness = 0xCCCD;
    bool random_pressure = true, random_length = true, random_rotation = true;
    Fixed pressure = 0xD99A, length = 0xC000;
    Fixed rotation = 0x32440; // radians
    Fixed brush_size = 0xC000;
    Fixed number_of_strokes = kFixedOne;
    bool operator==(const RandomStrokes&) const = default;
};

enum StrokeMode : int16_t { kCopySource = 1, kSmartStrokes, kRandomStrokes };

struct AutoPaintingStyle {
    std::string name;
    Fixed smart_blur = 0;
    int16_t edge_effect = 0;
    int16_t color_scheme = 0; // an item of the menu of colours, from 0
    int16_t paper = 0;        // below 0: it stays
    BrushName brush;
    int16_t stroke_mode = kSmartStrokes;
    int16_t smart_stroke_style = 0; // from 1
    Fixed smart_stroke_detail = kFixedOne;
    RandomStrokes random;
    bool operator==(const AutoPaintingStyle&) const = default;
};

// One layer of paint. Lengths are in radii of the brush.
struct SmartStrokesLevel {
    Fixed smoothing = 4 * kFixedOne; // of the source; only the first level's counts
    Fixed average = 5 * kFixedOne, minimum = 2 * kFixedOne, maximum = 8 * kFixedOne;
    Fixed randomness = kFixedOne / 4;
    Fixed sampling = kFixedOne / 4;  // the share of a stroke from one drawn point to the next
    Fixed gradient = 15 * kFixedOne; // the least contrast that a stroke follows
    Fixed details = kFixedOne;       // how far it may look for that before it is left out
    Fixed loops = kFixedOne;         // over all places; 0 or less: until the user stops
    BrushName brush;
    Fixed brush_size = 0;          // 0: by the picture's size; below 0: the user's
    std::optional<uint32_t> color; // none: the source's
};

struct SmartStrokesStyle {
    std::string name;
    std::vector<SmartStrokesLevel> levels; // from coarse to fine
};
SmartStrokesStyle built_in_smart_strokes();

// Every file of a folder that can be read. What a style's file lacks stays as the file before it had it.
std::vector<AutoPaintingStyle> ReadAutoPaintingStyles(const std::string& folder);
std::vector<SmartStrokesStyle> ReadSmartStrokesStyles(const std::string& folder);
std::optional<AutoPaintingStyle> ReadCustomStyle(const std::string& path);
bool WriteCustomStyle(const std::string& path, const AutoPaintingStyle& style);

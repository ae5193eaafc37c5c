// The attributes of shapes as one row of numbers, for the property bar, the dialog and scripts.
#pragma once

#include "Source/Document/Outlines/Shape.h"

#include <array>
#include <bitset>
#include <string>

// In the order of scripts.
enum ShapeAttribute : int {
    kHasStroke,
    kStrokeColor,
    kStrokeWidth,
    kStrokeOpacity,
    kCap,
    kJoin,
    kMiterLimit,
    kHasFill,
    kFillColor,
    kFillOpacity,
    kEvenOddFill,
    kFlatness,
    kShapeName,
    kShapeAttributeCount
};
using attribute_set = std::bitset<kShapeAttributeCount>;
inline constexpr attribute_set kAllButName{(1u << kShapeName) - 1};

struct shape_values {
    std::array<int32_t, kShapeName> number{}; // sizes, opacities and the flatness are 16.16
    std::string name;

    shape_values() = default;
    explicit shape_values(const shape& item);
    void apply(shape* item, attribute_set which) const;
};

// Those of the first selected shape, and which of them all the others share; false without any.
bool scan_selected_shapes(shape_values& values, attribute_set& shared);
// Without undo and without a record.
void apply_to_selected_shapes(const shape_values& values, attribute_set which);
// One step of undo, recorded.
void set_shape_attributes(const shape_values& values, attribute_set which);
void save_shape_attributes_for_undo();                        // of the selected shapes, in a new step
void add_undo_shape_values(shape* item, attribute_set which); // to the newest step of operations

// For new shapes. The switches for fill and stroke are those of the current tool.
shape_values default_shape_values();
void set_shape_defaults(const shape_values& values);

void rec_set_shape_attributes(const shape_values& values, attribute_set which);
void rec_set_default_shape_attributes(const shape_values& values);

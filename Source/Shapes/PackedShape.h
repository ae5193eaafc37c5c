// The stored form of vector shapes, big-endian: a record of fixed length, the points, the note, and the children.
#pragma once

#include "Platform/Basics/Endian.h"
#include "Source/Document/Outlines/Shape.h"

inline constexpr size_t kShapeRecord = 108;

// The record alone. input_shape refuses other lengths and versions, and then changes nothing; children is how many
// there are.
void externalize_shape(BigWriter& out, const shape& item);
bool input_shape(shape& item, BigReader& in, uint32_t& children);

// A shape as document files have it, each child whole behind its parent. Null when it is damaged.
void filepack_shape(BigWriter& out, const shape& item);
std::unique_ptr<shape> fileunpack_shape(BigReader& in);

// A block as scripts have it: the count, and that many shapes along the list from the first.
std::vector<uint8_t> pack_shapes(const shape* first, int16_t count);
// Appends them to a list and tells the callback of each. A damaged one ends it with a message; those before it stay.
bool unpack_shapes(std::span<const uint8_t> block, queue* into, void (*callback)(shape*) = nullptr);

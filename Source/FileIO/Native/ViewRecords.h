// Records of what a document shows over its picture: rulers, guides, labels and composition grids. As in the table of
// record handlers.
#pragma once

#include "Source/Document/Picture.h"

#include <span>

std::vector<uint8_t> pack_ruler_guide_prefs(const cruiser& doc);
bool unpack_ruler_guide_prefs(cruiser& doc, std::span<const uint8_t> data);
std::vector<uint8_t> pack_guides(const cruiser& doc);
bool unpack_guides(cruiser& doc, std::span<const uint8_t> data);
// What is told in a layer's planes is stored as in those that it has when opened: their corner follows from its bounds.
Point way_to_opened_planes(const picture& p);
std::vector<uint8_t> pack_annotations(const cruiser& item);
bool unpack_annotations(cruiser& item, std::span<const uint8_t> data);

// Only of grids that are on.
std::vector<uint8_t> pack_golden_grid(const cruiser& doc);
bool unpack_golden_grid(cruiser& doc, std::span<const uint8_t> data);
std::vector<uint8_t> pack_layout_grid(const cruiser& doc);
bool unpack_layout_grid(cruiser& doc, std::span<const uint8_t> data);

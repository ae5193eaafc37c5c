// The dab that the user captured from a picture.
#pragma once

#include "Platform/Basics/Types.h"

#include <memory>
#include <span>
#include <vector>

// It stays with the brush in hand while others are borrowed.
extern Handle penpic_body; // a byte for each pixel, 255 where most paint goes; null for none
extern int16_t penpic_nrows, penpic_ncols;
void zap_penpic(); // there is none any more
// As a picture file, which outlasts the brush in hand: null when there is none. Taking one that can't be read leaves
// no dab, and the answer is false.
using DabFile = std::shared_ptr<const std::vector<uint8_t>>;
DabFile captured_dab_file();
bool take_dab_file(const DabFile& file);
void take_captured_dab(int16_t rows, int16_t columns, std::span<const uint8_t> pixels); // none without rows
void rec_captured_dab();                                                                // the picture itself
// From a selected rectangle of the canvas or the current layer, where dark parts paint most.
void capture_penpic(bool from_script = false);
void build_brush_notify_change(); // the dabs of the brush are being built anew

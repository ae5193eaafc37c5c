// Starting the brush engine, and small services around the brush definition.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>

struct BrushDefinition;

// The first step hands the engine the addresses of the application's state and services (BrushEngineTables.cpp);
// nothing is read from them yet. The second prepares brushes and strokes, and answers false when the program can't
// paint.
void InitBrushEngine();
bool brush_init();

float get_brush_area(); // of the current dab, in square pixels

// Takes what a variant of the oldest stored form says: its bytes, with numbers in the order of this machine. What a
// short one lacks stays.
void convert_unaligned_to_aligned(std::span<const uint8_t> record, BrushDefinition& brush);

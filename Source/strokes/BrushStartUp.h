// Starting the brush engine, and small services around the brush definition.
#pragma once

#include "Platform/Basics/Types.h"

struct BrushDefinition;

// The first step hands the engine the addresses of the application's state and services (BrushEngineTables.cpp);
// nothing is read from them yet. The second prepares brushes and strokes, and answers false when the program can't
// paint.
void InitBrushEngine();
bool brush_init();

float get_brush_area(); // of the current dab, in square pixels
void int_report_proc(Fixed value, unsigned char* text, bool);

// Reads a variant in the oldest stored form: `record` in the byte order of this machine.
struct pen_control;
void convert_unaligned_to_aligned(const pen_control* record, BrushDefinition& brush);

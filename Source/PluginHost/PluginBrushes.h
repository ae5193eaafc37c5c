// Brushes that plug-ins add: stroke types from 10 and methods from 100.
#pragma once

#include "Platform/Basics/Types.h"

struct BrushDefinition;

struct plugin_brush {
    Str31 identifier = {};
};
extern plugin_brush* plugin_brush_pcp; // the one that the current brush uses; null for none

void update_plugin_brushes(); // finds that one anew
bool plugin_brush_is_loaded(const unsigned char* identifier);
// Gives a definition the number that its plug-in has now; false when it isn't loaded.
bool set_brush_type(const unsigned char* identifier, BrushDefinition* brush);
// Hands the settings that a definition keeps for plug-ins to those that it uses.
void use_plugin_brush_settings(const BrushDefinition& brush);

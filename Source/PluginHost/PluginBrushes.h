// Brushes that plug-ins add: stroke types from 10 and methods from 100.
#pragma once

#include "Source/PluginHost/PluginHost.h"

struct AIBrushSuite;
struct BrushDefinition;

inline constexpr std::string_view kAILock = "AI Lock Plug-in", kAIUnlock = "AI Unlock Plug-in",
                                  kBrushOptions = "Plugin Brush Options", kBrushLoad = "Plugin Brush Variant Load",
                                  kBrushSave = "Plugin Brush Variant Save";
struct AIBrushMessage : AIPluginMessage {
    std::span<uint8_t> settings; // what a variant keeps for the plug-in
};

struct plugin_brush {
    plugin_record* plugin = nullptr;
    Str31 identifier = {};
    bool is_method = true; // or a stroke type
    bool has_options = false;
    int16_t number = 0; // the host gives it
};
extern const plugin_brush* plugin_brush_pcp; // the one that the current brush uses; null for none

const AIBrushSuite& brush_suite();
AIErr add_brush(plugin_brush brush); // its first entry
void clear_plugin_brushes();

void update_plugin_brushes(); // finds the current one anew
bool plugin_brush_is_loaded(const unsigned char* identifier);
// Gives a definition the number that its plug-in has now; false when it isn't loaded.
bool set_brush_type(const unsigned char* identifier, BrushDefinition* brush);
bool set_plugin_brush_by_identifier(const unsigned char* identifier); // as the method of the current brush
// The settings that a definition keeps for the current one, to it and from it.
void plugin_brush_variant_load(BrushDefinition& brush);
void plugin_brush_variant_save(BrushDefinition& brush);
bool plugin_brush_has_options();
void plugin_brush_options();

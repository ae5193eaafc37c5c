// What a plug-in that renders layers is told, and what it may ask of the host.
#pragma once

#include "Source/PluginHost/PluginHost.h"

struct cruiser_plugin;
struct picture;

inline constexpr std::string_view kFloaterMenuHit = "Plugin Floater Menu Hit", kFloaterRender = "Plugin Floater Render",
                                  kFloaterOptions = "Plugin Floater Options", kFloaterResize = "Plugin Floater Resize",
                                  kFloaterUndo = "Plugin Floater Undo", kFloaterRedo = "Plugin Floater Redo";

// A change that a plug-in is about to make, for the open step of undo.
struct plugin_operation {
    // Of its layer's settings. The record owns the handles from then on.
    cruiser_plugin* layer = nullptr;
    Handle data = nullptr; // changes places with the layer's
    Handle other = nullptr;
    int32_t values[2] = {};
    bool rerender = false;

    // Of pixels.
    picture* pixels = nullptr;
    Rect area;
    bool resized = false; // the picture gets new planes
    bool color = false, digital_wet = false, depth = false;
};

struct AIFloaterMessage : AIPluginMessage {
    cruiser_plugin* layer = nullptr;
    Rect area; // to render, in the layer's planes; or what each side has gained
    const plugin_operation* operation = nullptr;
};

struct AIFloaterSuite {
    AIErr (*AddFloater)(plugin_record* plugin, const std::string& name, bool needs_selection);
    // In place of the current layer, and with its pixels. The flags are those of cruiser_plugin.
    AIErr (*NewFloater)(plugin_record* plugin, uint32_t flags, cruiser_plugin** made);
    void (*SetSize)(cruiser_plugin* current, const Rect& by); // also of one that the user cannot size
    void (*Render)(cruiser_plugin* layer, const Rect* area);
    bool (*AddUndo)(plugin_operation* operation);
    bool (*AddPictureUndo)(plugin_operation* operation);
};
extern const AIFloaterSuite kFloaterSuite;

// Services that are called but not built yet, each with the answer for "not available". A line goes when its owner
// is built; the file only shrinks towards the end.
#include "Source/Colour/ColourSetPalette.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Shell/Commands/CommandHandlers.h"

// Colour
int colorset_visibility() { return 2; }

// ContentLibraries
void build_brush_notify_change() {}

// PluginHost
plugin_brush* plugin_brush_pcp = nullptr;
void update_plugin_brushes() {}
bool plugin_brush_is_loaded(const unsigned char*) { return false; }
bool set_brush_type(const unsigned char*, BrushDefinition*) { return false; }
void use_plugin_brush_settings(const BrushDefinition&) {}
bool pf_to_floater(cruiser_plugin*, bool) { return false; }
cruiser_plugin* pf_copy(cruiser_plugin*) { return nullptr; }
void pf_render(cruiser_plugin*, const Rect*) {}
void pf_update_lens(picture*, const Rect*, bool) {}
void release_plugin(plugin_record*, bool, bool) {}
int16_t get_current_pfloater() { return -1; }
bool cur_pfloater_needs_selection() { return false; }
bool pfloater_needs_selection(int16_t) { return false; }
bool plugin_brush_has_options() { return false; }
void before_install_plugins() {}
void pf_options(cruiser_plugin*) {}
bool plugin_floater_base_draw = false;
void pf_lock(cruiser*) {}
void pf_unlock(cruiser*) {}

// Commands that do not run yet. Their menu items stay disabled until the line goes.
#define PENDING_COMMAND(name)                                                                                          \
    void name(const CMDParams&) {}
PENDING_COMMAND(CMDInvokeCurrentPluginFloater)
PENDING_COMMAND(CMDRevertToOriginal)

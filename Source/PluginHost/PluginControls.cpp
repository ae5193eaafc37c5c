// The functions of menus and buttons that plug-ins answer.
#include "Source/Palettes/ControlTables.h"
#include "Source/PluginHost/PluginBrushes.h"

// Connects menu functions and a button by name to the host. The plug-in menus share one handler,
// each with its own kind bound in, and pass the chosen item on to invoke_plugin.
void add_plugin_controls(ControlTables& t) {
    const std::pair<const char*, PluginKind> kMenus[] = {{"Invoke Acquire Plugin", PluginKind::acquire},
                                                         {"Invoke Export Plugin", PluginKind::exporter},
                                                         {"Invoke Filter Plugin", PluginKind::filter},
                                                         {"Invoke AI Filter Plugin", PluginKind::filter}};
    for (const auto& row : kMenus)
        t.special(row.first, [kind = row.second](const ControlCall& call) {
            // A call without a menu or an item is ignored.
            if (call.menu && call.item) invoke_plugin(kind, call.item, call.menu);
        });
    t.button("Plugin Brush Options", plugin_brush_options);
}

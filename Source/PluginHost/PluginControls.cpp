// The functions of menus and buttons that plug-ins answer.
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/PluginHost/PluginBrushes.h"

void add_plugin_controls(ControlTables& t) {
    const std::pair<const char*, PluginKind> kMenus[] = {{"Invoke Acquire Plugin", PluginKind::acquire},
                                                         {"Invoke Export Plugin", PluginKind::exporter},
                                                         {"Invoke Filter Plugin", PluginKind::filter},
                                                         {"Invoke AI Filter Plugin", PluginKind::filter}};
    for (const auto& row : kMenus)
        t.special(row.first, [kind = row.second](const ControlCall& call) {
            if (call.menu && call.item) invoke_plugin(kind, call.item, call.menu);
        });
    t.button("Move Plugin Floater Back One Layer", backwards_btn_proc);
    t.button("Move Plugin Floater Forwards One Layer", forwards_btn_proc);
    t.button("Move Plugin Floater To Back", back_btn_proc);
    t.button("Move Plugin Floater To Front", front_btn_proc);
    t.button("Plugin Brush Options", plugin_brush_options);
}

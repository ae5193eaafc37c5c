// The plug-ins that are part of the program, the messages that they get, and the file formats that they bring.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/PluginHost/Suites.h"

inline constexpr std::string_view kAIStartup = "AI Startup Plug-in",
                                  kAIFormatParameters = "AI Get File Format Parameters",
                                  kAIGoFormat = "AI Go File Format";

struct AIPluginMessage {
    AI_Integrated_Plugin* plugin = nullptr;
};
struct AIFileFormatMessage : AIPluginMessage {
    int32_t option = 0; // kFormatRead, kFormatExport or kFormatPaste
    FSSpec file;        // for the clipboard only a name
    std::string_view clipboard;
};

class AI_Integrated_Plugin {
public:
    using Entry = AIErr (*)(std::string_view selector, AIPluginMessage& message);
    explicit AI_Integrated_Plugin(Entry entry) : entry(entry) {}

    AIErr Send(std::string_view selector, AIPluginMessage& message);

private:
    const Entry entry;
};

AIErr zelkAddFileFormat(AI_Integrated_Plugin* plugin, const std::string& name, OSType type, int32_t options);

// Starts all plug-ins, and lists their formats and the camera under Import and Export.
void install_plugins();
// False for the items of other menus.
bool choose_plugin_item(int16_t menu, int16_t item);

bool clipboard_has_drawing(); // as PostScript text
// Gives that to the reader of the type; it goes into the current document or, without one, into a new one.
AIErr invoke_AIplugin_for_paste(OSType type);

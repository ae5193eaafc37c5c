// The plug-ins that are part of the program, the messages that they get, and the file formats and filters that they
// bring.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/PluginHost/Suites.h"

inline constexpr std::string_view kAIStartup = "AI Startup Plug-in", kAIShutdown = "AI Shutdown Plug-in",
                                  kAIReload = "AI Reload Plug-in", kAIUnload = "AI Unload Plug-in",
                                  kAIAbout = "AI About Plug-in", kAIAcquireProperty = "AI Acquire Property",
                                  kAIReleaseProperty = "AI Release Property",
                                  kAIFormatParameters = "AI Get File Format Parameters",
                                  kAIGoFormat = "AI Go File Format", kAIGoFilter = "AI Go Filter";

struct AIPluginMessage {
    plugin_record* plugin = nullptr;
    void* globals = nullptr; // a block of the plug-in's, which the host keeps from one message to the next
};
struct AIFileFormatMessage : AIPluginMessage {
    int32_t option = 0; // kFormatRead, kFormatExport or kFormatPaste
    FSSpec file;        // for the clipboard only a name
    std::string_view clipboard;
};
struct AIPropertyMessage : AIPluginMessage {
    OSType vendor = 0, key = 0;
    std::vector<uint32_t> property; // the answer
};

// What the host knows of a plug-in.
struct plugin_record {
    using Entry = AIErr (*)(std::string_view selector, AIPluginMessage& message);
    explicit plugin_record(Entry entry) : entry(entry) {}
    plugin_record(const plugin_record&) = delete;
    ~plugin_record();

    AIErr Send(std::string_view selector, AIPluginMessage& message); // it is loaded for that time
    AIErr Send(std::string_view selector);
    // It stays loaded until all who have loaded it have let go.
    void Load();
    void Unload();

private:
    AIErr Call(std::string_view selector, AIPluginMessage& message);

    const Entry entry;
    void* globals = nullptr;
    int load_count = 0;
};

// One that is on the host's list for as long as it lives.
class AI_Integrated_Plugin : public plugin_record {
public:
    explicit AI_Integrated_Plugin(Entry entry);
    ~AI_Integrated_Plugin();
};

AIErr zelkAddFileFormat(plugin_record* plugin, const std::string& name, OSType type, int32_t options);
AIErr zelkAddFilter(plugin_record* plugin, int16_t menu);

void before_install_plugins(); // empties the lists of what plug-ins bring
void install_plugins();        // starts them all
void after_install_plugins();  // names the kinds of layers that they bring in their menu
void shutdown_plugins();

// Items count from 1; only filters have a menu.
enum class PluginKind { acquire, exporter, filter };
void invoke_plugin(PluginKind kind, int16_t item, int16_t menu);
void invoke_AIplugin_filter(int16_t item, int16_t menu);

bool clipboard_has_drawing(); // as PostScript text
// Gives that to the reader of the type; it goes into the current document or, without one, into a new one.
AIErr invoke_AIplugin_for_paste(OSType type);

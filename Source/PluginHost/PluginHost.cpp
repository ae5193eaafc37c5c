#include "Source/PluginHost/PluginHost.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Host/Host.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/ClipboardCommands.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Eps/EpsPlugin.h"
#include "Source/FileIO/Frames/VideoCapture.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Commands/Shortcuts.h"
#include "Source/Shell/MenuBar.h"

#include <cmath>
#include <sstream>

namespace {

enum Message : int16_t { kImportPrompt = 940, kExportPrompt, kWorking, kPasted, kNoDrawing, kCamera, kHalfCamera };
const std::string kImportMenu = "6F0B7C52-3D1E-4A88-9C47-1E5A20D4B7A1",
                  kExportMenu = "6F0B7C52-3D1E-4A88-9C47-1E5A20D4B7A2";

// Named here, or the linker would leave them out.
AI_Integrated_Plugin* const sPlugins[] = {&FileFormatAI::plugin};

struct FileFormat {
    AI_Integrated_Plugin* plugin;
    std::string name;
    OSType type;
};
std::vector<FileFormat> acquire_list, export_list, paste_handlers;

AIErr Run(const FileFormat& format, int32_t option, const FSSpec& file, std::string_view clipboard = {}) {
    AIFileFormatMessage message;
    message.option = option, message.file = file, message.clipboard = clipboard;
    const ProgressScope progress(kWorking);
    AIErr error = format.plugin->Send(kAIFormatParameters, message);
    if (!error) error = format.plugin->Send(kAIGoFormat, message);
    finish_plugin_art();
    menu_update();
    return error;
}

// As large as the drawing says it is, with a margin.
bool NewDocumentFor(std::string_view drawing) {
    constexpr std::string_view kBox = "%%BoundingBox:";
    constexpr double kMargin = 20;
    const size_t at = drawing.find(kBox);
    std::istringstream numbers(at == drawing.npos ? "" : std::string(drawing.substr(at + kBox.size(), 250)));
    double left = 0, bottom = 0, right = 0, top = 0;
    if (!(numbers >> left >> bottom >> right >> top)) return stop_alert(kNoDrawing), false;
    const auto side = [&](double length) {
        return static_cast<int16_t>(std::min<double>(std::round(std::abs(length)) + kMargin, kLargestSide));
    };
    return new_file(side(right - left), side(top - bottom), 72, 1, 1, 1, kColourBits, 0, nullptr);
}

void Import(const FileFormat& format) {
    const OSType types[] = {format.type, 'TEXT'};
    OSType type = 0;
    FSSpec file;
    Str255 prompt;
    SetPascal(prompt, IndexedString(1, kImportPrompt));
    if (!POpenFileDialog(&file, type, prompt, 2, types, DoUpdateEvent) || !get_cfs_type(&file, &type, true)) return;
    std::vector<uint8_t> bytes;
    ReadFile(PathFromSpec(file), &bytes);
    if (NewDocumentFor({reinterpret_cast<const char*>(bytes.data()), bytes.size()})) Run(format, kFormatRead, file);
}

void Export(const FileFormat& format) {
    if (!canvas::main_buffer) return;
    Str255 prompt, name;
    SetPascal(prompt, IndexedString(1, kExportPrompt));
    SetPascal(name, canvas::main_buffer->getFileName().StrGet());
    remove_extension(name);
    if (format.type == 'EPSF') SetPascal(name, std::string(TextOf(name)) + ".eps");
    FSSpec file;
    if (PSaveFileDialog(&file, prompt, name, DoUpdateEvent, nullptr, format.type)) Run(format, kFormatExport, file);
}

std::string_view ClipboardText() {
    if (!private_scrap_handle) return {};
    return {reinterpret_cast<const char*>(*private_scrap_handle),
            static_cast<size_t>(GetHandleSize(private_scrap_handle))};
}

void Append(const std::string& guid, const std::string& title) {
    Str255 text;
    SetPascal(text, title);
    if (const MenuRef menu = GetMenuInfo(guid).menu) AppendMenu(menu, text);
}

bool IsMenu(int16_t id, const std::string& guid) {
    return GetMenuHandle(id) && GetMenuHandle(id) == GetMenuInfo(guid).menu;
}

} // namespace

AIErr AI_Integrated_Plugin::Send(std::string_view selector, AIPluginMessage& message) {
    message.plugin = this;
    return entry(selector, message);
}

AIErr zelkAddFileFormat(AI_Integrated_Plugin* plugin, const std::string& name, OSType type, int32_t options) {
    if (options & kFormatRead)
        (options & kFormatOfClipboard ? paste_handlers : acquire_list).push_back({plugin, name, type});
    if (options & kFormatExport) export_list.push_back({plugin, name, type});
    return 0;
}

void install_plugins() {
    acquire_list = export_list = paste_handlers = {};
    AIPluginMessage message;
    for (AI_Integrated_Plugin* plugin : sPlugins)
        plugin->Send(kAIStartup, message);
    for (const FileFormat& format : acquire_list)
        Append(kImportMenu, format.name);
    for (const FileFormat& format : export_list)
        Append(kExportMenu, format.name);
    if (CurrentHost().HasCamera())
        for (const int16_t title : {kCamera, kHalfCamera})
            Append(kImportMenu, IndexedString(1, title));
}

bool choose_plugin_item(int16_t menu, int16_t item) {
    const auto index = static_cast<size_t>(item - 1);
    if (IsMenu(menu, kExportMenu) && index < export_list.size()) return Export(export_list[index]), true;
    if (!IsMenu(menu, kImportMenu)) return false;
    index < acquire_list.size() ? Import(acquire_list[index])
                                : CMDGrabVideo(static_cast<int>(index - acquire_list.size()) + 1);
    return true;
}

bool clipboard_has_drawing() { return ClipboardText().starts_with("%!PS"); }

AIErr invoke_AIplugin_for_paste(OSType type) {
    static int pastes = 0;
    const auto handler = std::ranges::find(paste_handlers, type, &FileFormat::type);
    if (handler == paste_handlers.end() || !clipboard_has_drawing()) return kAIBadParameter;
    const std::string text(ClipboardText());
    if (!canvas::main_buffer && !NewDocumentFor(text)) return kAINoDocument;
    FSSpec name;
    SetPascal(name.name, IndexedString(1, kPasted) + " " + std::to_string(++pastes));
    return Run(*handler, kFormatPaste, name, text);
}

/*
 * Runs the built-in plug-ins: it starts them, keeps the formats and filters they register, and
 * sends them messages when the user imports, exports, filters or pastes. A plug-in puts itself on
 * the list when constructed, and the installing functions then clear the old registrations and
 * have it make new ones. Every message passes through plugin_record, which hands over the
 * plug-in's block of globals and counts loads. Menu items are positions in the lists, so the order
 * of registration matters.
 */
#include "Source/PluginHost/PluginHost.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentKinds.h"
#include "Source/FileIO/Eps/EpsPlugin.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/MenuTable.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Selections/SelectionState.h"

#include <cmath>
#include <cstdlib>
#include <sstream>

namespace {

enum Message : int16_t { kImportPrompt = 940, kExportPrompt, kWorking, kPasted, kNoDrawing };
constexpr int16_t kNoShapes = 51, kLosesOpacity = 780, kLosesTexts = 781;

// A static inside a function exists as soon as the first plug-in's constructor asks for it,
// whatever the order in which globals are set up. It also outlives those plug-ins, whose
// destructors still use it.
std::vector<plugin_record*>& sPlugins() {
    static std::vector<plugin_record*> all;
    return all;
}
// Named here, or the linker would leave it out.
[[gnu::used]] const plugin_record* const kBuiltIn = &FileFormatAI::plugin;

struct Filter {
    plugin_record* plugin;
    int16_t menu;
};
std::vector<Filter> filter_list;

struct FileFormat {
    plugin_record* plugin;
    OSType type;
};
std::vector<FileFormat> acquire_list, export_list, paste_handlers;

// Both messages use the same record, so what the plug-in puts there while it gets its parameters
// is still there when it does the work. An error from the first skips the second, but
// finish_plugin_art runs either way.
AIErr Run(const FileFormat& format, int32_t option, const FSSpec& file, std::string_view clipboard = {}) {
    AIFileFormatMessage message;
    message.option = option, message.file = file, message.clipboard = clipboard;
    const ProgressScope progress(kWorking);
    AIErr error = format.plugin->Send(kAIFormatParameters, message);
    if (!error) error = format.plugin->Send(kAIGoFormat, message);
    finish_plugin_art();
    return error;
}

bool holds_shapes() {
    bool any = false;
    for_each_shape(canvas::main_buffer, [&](shape*) { any = true; });
    return any;
}

// As large as the drawing says it is, with a margin.
bool NewDocumentFor(std::string_view drawing) {
    constexpr std::string_view kBox = "%%BoundingBox:";
    constexpr double kMargin = 20;
    const size_t at = drawing.find(kBox);
    // Without the comment the text is empty, so reading the four numbers fails and the alert
    // appears. Only a short piece is copied, not the whole drawing.
    std::istringstream numbers(at == drawing.npos ? "" : std::string(drawing.substr(at + kBox.size(), 250)));
    double left = 0, bottom = 0, right = 0, top = 0;
    if (!(numbers >> left >> bottom >> right >> top)) return stop_alert(kNoDrawing), false;
    // A box of 10 20 110.4 220 gives 100 + 20 = 120 by 200 + 20 = 220. The absolute value allows
    // for swapped corners, and the limit is applied before the cast, so that a huge box cannot
    // overflow 16 bits.
    const auto side = [&](double length) {
        return static_cast<int16_t>(std::min<double>(std::round(std::abs(length)) + kMargin, kLargestSide));
    };
    constexpr int16_t kPixels = 1;
    return new_file(side(right - left), side(top - bottom), 72, kPixels, kPixels, kPixels, kColourBits, 0, nullptr);
}

void Import(const FileFormat& format) {
    const OSType types[] = {format.type, 'TEXT'};
    OSType type = 0;
    FSSpec file;
    Str255 prompt;
    SetPascal(prompt, message_text(kImportPrompt));
    if (!POpenFileDialog(&file, type, prompt, 2, types, DoUpdateEvent) || !get_cfs_type(&file, &type, true)) return;
    std::vector<uint8_t> bytes;
    ReadFile(PathFromSpec(file), &bytes);
    if (!NewDocumentFor({reinterpret_cast<const char*>(bytes.data()), bytes.size()})) return;
    const canvas* made = canvas::main_buffer;
    const AIErr refused = Run(format, kFormatRead, file);
    // The new document is closed again only if the plug-in failed, left no shapes and the document
    // is still the current one. Shapes read before an error are kept.
    if (refused && !holds_shapes() && canvas::main_buffer == made) UmbrDocWindow::GetCurrent()->CloseFile(false);
}

void Export(const FileFormat& format) {
    if (!canvas::main_buffer) return;
    if (!holds_shapes()) return void(note_alert(kNoShapes));
    Str255 prompt, name;
    SetPascal(prompt, message_text(kExportPrompt));
    SetPascal(name, canvas::main_buffer->getFileName().StrGet());
    remove_extension(name);
    if (format.type == 'EPSF') SetPascal(name, std::string(TextOf(name)) + ".eps");
    bool is_clear = false;
    for_each_shape(canvas::main_buffer, [&](const shape* item) {
        // Hidden shapes don't count, nor does the opacity of a fill or stroke that the shape
        // doesn't have.
        is_clear |= !item->is_hidden() && ((item->is_filled() && item->fill_opacity < UINT16_MAX) ||
                                           (item->is_stroked() && item->stroke_opacity < UINT16_MAX));
    });
    bool has_text = false;
    for_all_floaters_including_group(
        canvas::main_buffer, [&](cruiser* item) { has_text |= item->kind == CruiserKind::Text && !item->is_hidden(); });
    // Both notes only inform; the file dialog follows in any case.
    if (is_clear) note_alert(kLosesOpacity);
    if (has_text) note_alert(kLosesTexts);
    FSSpec file;
    if (PSaveFileDialog(&file, prompt, name, DoUpdateEvent, nullptr, format.type)) Run(format, kFormatExport, file);
}

// A view into the scrap's own block, good only until that block changes or moves. It is empty when
// there is no scrap.
std::string_view ClipboardText() {
    if (!private_scrap_handle) return {};
    return {reinterpret_cast<const char*>(*private_scrap_handle),
            static_cast<size_t>(GetHandleSize(private_scrap_handle))};
}

} // namespace

AI_Integrated_Plugin::AI_Integrated_Plugin(Entry entry) : plugin_record(entry) { sPlugins().push_back(this); }

AI_Integrated_Plugin::~AI_Integrated_Plugin() { std::erase(sPlugins(), this); }

plugin_record::~plugin_record() { std::free(globals); }

// Fills in the sender's fields anew for each message. A change that the plug-in makes to
// message.globals here is not taken over; only Unload does that.
AIErr plugin_record::Call(std::string_view selector, AIPluginMessage& message) {
    message.plugin = this;
    message.globals = globals;
    return entry(selector, message);
}

// For a plug-in that nobody holds, this sends three messages: reload, the selector and unload. If
// a layer holds it, the count goes from 1 to 2 and back, and only the selector is sent.
AIErr plugin_record::Send(std::string_view selector, AIPluginMessage& message) {
    Load();
    const AIErr error = Call(selector, message);
    Unload();
    return error;
}

AIErr plugin_record::Send(std::string_view selector) {
    AIPluginMessage message;
    return Send(selector, message);
}

void plugin_record::Load() {
    AIPluginMessage message;
    // Counted before the call, so that a Load from within the reload message doesn't send another.
    if (load_count++ == 0) Call(kAIReload, message);
}

void plugin_record::Unload() {
    // One call too many is ignored instead of taking the count below zero.
    if (load_count == 0 || --load_count > 0) return;
    AIPluginMessage message;
    Call(kAIUnload, message);
    // The plug-in may answer with another block. The host then frees the old one and owns the new
    // one, which has to come from malloc since it is released with free.
    if (message.globals != globals) std::free(std::exchange(globals, message.globals));
}

AIErr zelkAddFilter(plugin_record* plugin, int16_t menu) { return filter_list.push_back({plugin, menu}), 0; }

AIErr zelkAddFileFormat(plugin_record* plugin, const std::string& name, OSType type, int32_t options) {
    // A reader goes to one list only: paste handlers if it takes the clipboard, otherwise the
    // formats to import. The same call may also register an exporter.
    if (options & kFormatRead) (options & kFormatOfClipboard ? paste_handlers : acquire_list).push_back({plugin, type});
    if (options & kFormatExport) export_list.push_back({plugin, type});
    return 0;
}

void before_install_plugins() {
    acquire_list = export_list = paste_handlers = {};
    filter_list.clear();
    clear_pfloaters();
    clear_plugin_brushes();
}

void install_plugins() {
    for (plugin_record* plugin : sPlugins())
        plugin->Send(kAIStartup);
}

void shutdown_plugins() {
    // Comes first because clearing the brushes sends an unlock message, which the plug-in should
    // get before it is shut down.
    before_install_plugins();
    for (plugin_record* plugin : sPlugins())
        plugin->Send(kAIShutdown);
}

void after_install_plugins() {
    // There is no such menu if no plug-in has brought a kind of layer.
    if (const MenuRef kinds = GetMenuHandle(MenuIDPFloaters)) set_menu_items_rec_info_pfloater(kinds);
}

void invoke_AIplugin_filter(int16_t item, int16_t menu) {
    if (!canvas::main_buffer) return;
    for (const Filter& filter : filter_list) {
        // Item counts down only on filters of the same menu, as the first test skips the second
        // for others. With filters in menus 5, 7 and 5, item 2 of menu 5 is the third.
        if (filter.menu != menu || --item != 0) continue;
        const ProgressScope progress(kWorking);
        filter.plugin->Send(kAIGoFilter);
        return finish_plugin_art();
    }
}

void invoke_plugin(PluginKind kind, int16_t item, int16_t menu) {
    // Item 0 becomes the largest size_t, so the comparisons below refuse it along with items past
    // the end.
    const auto index = static_cast<size_t>(item - 1);
    if (kind == PluginKind::filter) invoke_AIplugin_filter(item, menu);
    if (kind == PluginKind::acquire && index < acquire_list.size()) Import(acquire_list[index]);
    if (kind == PluginKind::exporter && index < export_list.size()) Export(export_list[index]);
}

// Shapes in EPS files are the only format.
void CMDImportShapes(const CMDParams&) { invoke_plugin(PluginKind::acquire, 1, 0); }
void CMDExportShapes(const CMDParams&) { invoke_plugin(PluginKind::exporter, 1, 0); }

bool clipboard_has_drawing() { return ClipboardText().starts_with("%!PS"); }

AIErr invoke_AIplugin_for_paste(OSType type) {
    static int pastes = 0;
    const auto handler = std::ranges::find(paste_handlers, type, &FileFormat::type);
    if (handler == paste_handlers.end() || !clipboard_has_drawing()) return kAIBadParameter;
    // A copy, since the scrap may change while the document is made or the plug-in runs, and the
    // message only holds a view.
    const std::string text(ClipboardText());
    if (!canvas::main_buffer && !NewDocumentFor(text)) return kAINoDocument;
    FSSpec name;
    // The count rises with each paste that gets this far, so every name is new within a run of the
    // program.
    SetPascal(name.name, message_text(kPasted) + " " + std::to_string(++pastes));
    return Run(*handler, kFormatPaste, name, text);
}

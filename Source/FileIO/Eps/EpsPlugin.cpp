#include "Source/FileIO/Eps/EpsPlugin.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Host/Host.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"

namespace FileFormatAI {

const AIArtSuite* sArt;
const AIDocumentViewSuite* sDocumentView;
const AILayerSuite* sLayer;
const AIMatchingArtSuite* sMatchingArt;
const AIPathSuite* sPath;
const AIPathStyleSuite* sPathStyle;
const AIUserSuite* sUser;

namespace {

constexpr int16_t kNames = 15360, kErrors = 15370;

AIErr StartupPlugin(AI_Integrated_Plugin* plugin) {
    AIErr error = 0;
    const auto acquire = [&]<typename Suite>(std::string_view name, int32_t version, const Suite*& suite) {
        const void* table = nullptr;
        if (!error) error = zelkAcquireSuite(name, version, &table);
        suite = static_cast<const Suite*>(table);
    };
    const AIFileFormatSuite* formats = nullptr;
    acquire("AI Art Suite", 2, sArt);
    acquire("AI Document View Suite", 2, sDocumentView);
    acquire("AI File Format Suite", 4, formats);
    acquire("AI Layer Suite", 4, sLayer);
    acquire("AI Matching Art Suite", 2, sMatchingArt);
    acquire("AI Path Suite", 2, sPath);
    acquire("AI Path Style Suite", 2, sPathStyle);
    acquire("AI User Suite", 2, sUser);
    constexpr std::pair<OSType, int32_t> kFormats[] = {
        {'EPSF', kFormatRead}, {'AICB', kFormatRead | kFormatOfClipboard}, {'EPSF', kFormatExport}};
    for (const auto& [type, options] : kFormats)
        if (!error) error = formats->AddFileFormat(plugin, IndexedString(kNames, 2), type, options);
    return error;
}

AIErr go(const AIFileFormatMessage& message) {
    const std::string name(TextOf(message.file.name));
    if (message.option == kFormatExport) return export_to_EPSF(message.file);
    if (message.option == kFormatPaste) return read_epsf(message.clipboard, name);
    if (message.option != kFormatRead) return 0;
    std::vector<uint8_t> bytes;
    if (ReadFile(PathFromSpec(message.file), &bytes) != noErr) return kNotReadable;
    return read_epsf({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, name);
}

// The list holds pairs of a code and its message; the last serves for all others.
void report_error(AIErr error) {
    if (error == 0 || error == kAIStopped) return;
    if (error == kAINotImplemented) return CurrentHost().Beep();
    std::string code;
    for (const int shift : {24, 16, 8, 0})
        code += static_cast<char>(error >> shift);
    if (error >> 16 == 0 || error >> 16 == -1) code = std::to_string(error);
    int16_t pair = 1;
    while (IndexedString(kErrors, pair) != code && !IndexedString(kErrors, pair + 2).empty())
        pair += 2;
    std::string message = IndexedString(kErrors, pair + 1);
    for (size_t at = 0; (at = message.find("^0", at)) != message.npos; at += code.size())
        message.replace(at, 2, code);
    ParamTextUTF8(0, UTF8FromMacRoman(message));
    stop_alrt(kErrors);
}

AIErr ENTRYPOINT(std::string_view selector, AIPluginMessage& message) {
    AIErr error = 0;
    if (selector == kAIStartup) error = StartupPlugin(message.plugin);
    if (selector == kAIGoFormat) error = go(static_cast<AIFileFormatMessage&>(message));
    report_error(error);
    return error;
}

} // namespace

AI_Integrated_Plugin plugin(ENTRYPOINT);

} // namespace FileFormatAI

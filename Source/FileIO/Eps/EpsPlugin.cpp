/*
 * Connects the EPS reader and writer to the host as a plug-in. The host's selector makes
 * ENTRYPOINT pick a step: startup acquires the suites and registers the formats, go reads or
 * exports, and report_error shows what failed. The suite pointers are globals that the gradient
 * code uses as well, so startup or a reload must come before go. A block from the host keeps their
 * values from unload to reload.
 */
#include "Source/FileIO/Eps/EpsPlugin.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Host/Host.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"

#include <cstring>

namespace FileFormatAI {

const AIArtSuite* sArt;
const AIDocumentViewSuite* sDocumentView;
const AIGroupSuite* sGroup;
const AILayerSuite* sLayer;
const AIMatchingArtSuite* sMatchingArt;
const AIPathSuite* sPath;
const AIPathStyleSuite* sPathStyle;
const AIUserSuite* sUser;

namespace {

constexpr int16_t kNames = 15360, kErrors = 15370;

const AIBlockSuite* sBlock;
const AIFileFormatSuite* sFileFormat;

// For an import, set stores the suite's table in its global pointer; exports leave it null.
struct Import {
    std::string_view name;
    int32_t version;
    void (*set)(const void* table) = nullptr;
};
template <auto& suite>
void Set(const void* table) {
    suite = static_cast<std::remove_reference_t<decltype(suite)>>(table);
}
constexpr Import imports[] = {
    {"AI Art Suite", 2, Set<sArt>},
    {"AI Block Suite", 2, Set<sBlock>},
    {"AI Document View Suite", 2, Set<sDocumentView>},
    {"AI File Format Suite", 4, Set<sFileFormat>},
    {"AI Group Suite", 2, Set<sGroup>},
    {"AI Layer Suite", 4, Set<sLayer>},
    {"AI Matching Art Suite", 2, Set<sMatchingArt>},
    {"AI Path Suite", 2, Set<sPath>},
    {"AI Path Style Suite", 2, Set<sPathStyle>},
    {"AI User Suite", 2, Set<sUser>},
};
constexpr Import exports[] = {{"AI File Format Plug-in", 1}};

using Globals = std::array<const void*, std::size(imports)>; // the suites in that order
// Points into a block from AllocateBlock, and is null until startup or a reload sets it.
Globals* g;

void ReloadPlugin(void* globals) {
    g = static_cast<Globals*>(globals);
    // The order of imports ties each entry to its pointer. Given null, the pointers stay as they
    // are.
    for (size_t i = 0; g && i < g->size(); ++i)
        imports[i].set((*g)[i]);
}

void goShutdown() {
    // Empties the block and then loads from it, which makes the suite pointers null.
    if (g) ReloadPlugin(&(*g = {}));
}

// The suites that it needs, or what it offers.
void AcquireProperty(AIPropertyMessage& message) {
    if (message.vendor != 'ADBE' || (message.key != 'impt' && message.key != 'expt')) return;
    const auto rows = message.key == 'impt' ? std::span<const Import>(imports) : exports;
    constexpr size_t kLength = 3, kHead = 4;
    std::vector<uint32_t> block{message.vendor, message.key, 0, 0, static_cast<uint32_t>(rows.size())};
    for (const Import& row : rows) {
        // "AI File Format Plug-in" has 22 characters and takes 6 words, so the row's size is 4 * 6
        // + 4 = 28 bytes for name and version.
        const size_t words = row.name.size() / 4 + 1; // with at least one zero byte
        block.push_back(static_cast<uint32_t>(4 * words + 4));
        block.resize(block.size() + words);
        std::memcpy(&block[block.size() - words], row.name.data(), row.name.size());
        block.push_back(static_cast<uint32_t>(row.version));
    }
    // Counts what follows the four words of the head: for the single export 9 words, so 36 bytes.
    block[kLength] = static_cast<uint32_t>(4 * (block.size() - kHead));
    message.property = std::move(block);
}

void simple_about() {
    constexpr int kVersion = 115;
    ParamTextUTF8(0, std::to_string(kVersion));
    note_alrt(kNames);
}

AIErr StartupPlugin(plugin_record* plugin) {
    Globals suites;
    for (size_t i = 0; i < suites.size(); ++i) {
        // Each pointer is set at once, since sBlock is needed for the allocation below.
        if (const AIErr error = zelkAcquireSuite(imports[i].name, imports[i].version, &suites[i])) return error;
        imports[i].set(suites[i]);
    }
    void* block = nullptr;
    AIErr error = sBlock->AllocateBlock(sizeof suites, &block);
    if (!error) g = new (block) Globals(suites);
    constexpr std::pair<OSType, int32_t> kFormats[] = {
        {'EPSF', kFormatRead}, {'AICB', kFormatRead | kFormatOfClipboard}, {'EPSF', kFormatExport}};
    // After a failure the remaining formats are skipped and the first error is returned.
    for (const auto& [type, options] : kFormats)
        if (!error) error = sFileFormat->AddFileFormat(plugin, IndexedString(kNames, 2), type, options);
    return error;
}

AIErr go(const AIFileFormatMessage& message) {
    const std::string name(TextOf(message.file.name));
    if (message.option == kFormatExport) return export_to_EPSF(message.file);
    if (message.option == kFormatPaste) return read_epsf(message.clipboard, name);
    if (message.option != kFormatRead) return 0;
    std::vector<uint8_t> bytes;
    if (ReadFile(PathFromSpec(message.file), &bytes) != noErr) return kNotReadable;
    // The view points into bytes, which live until read_epsf has returned.
    return read_epsf({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, name);
}

// The list holds pairs of a code and its message; the last serves for all others.
void report_error(AIErr error) {
    if (error == 0 || error == kAIStopped) return;
    if (error == kAINotImplemented) return CurrentHost().Beep();
    std::string code;
    for (const int shift : {24, 16, 8, 0})
        code += static_cast<char>(error >> shift);
    // Errors from -65536 to 65535 are shown as numbers, such as "-43"; others show their four
    // bytes as characters.
    if (error >> 16 == 0 || error >> 16 == -1) code = std::to_string(error);
    int16_t pair = 1;
    // Codes stand at odd places. In a list of three pairs an unknown code goes 1, 3, 5 and stops
    // there, since 7 is empty.
    while (IndexedString(kErrors, pair) != code && !IndexedString(kErrors, pair + 2).empty())
        pair += 2;
    std::string message = IndexedString(kErrors, pair + 1);
    // Goes on behind the inserted code, so that a ^0 within it isn't replaced again.
    for (size_t at = 0; (at = message.find("^0", at)) != message.npos; at += code.size())
        message.replace(at, 2, code);
    ParamTextUTF8(0, UTF8FromMacRoman(message));
    stop_alrt(kErrors);
}

AIErr ENTRYPOINT(std::string_view selector, AIPluginMessage& message) {
    AIErr error = 0;
    if (selector == kAIAcquireProperty) AcquireProperty(static_cast<AIPropertyMessage&>(message));
    if (selector == kAIReleaseProperty) static_cast<AIPropertyMessage&>(message).property = {};
    if (selector == kAIUnload) message.globals = g;
    if (selector == kAIReload) ReloadPlugin(message.globals);
    if (selector == kAIShutdown) goShutdown();
    if (selector == kAIAbout) simple_about();
    if (selector == kAIStartup) error = StartupPlugin(message.plugin);
    if (selector == kAIGoFormat) error = go(static_cast<AIFileFormatMessage&>(message));
    // Only startup and go set an error; for 0 nothing is shown.
    report_error(error);
    return error;
}

} // namespace

// ENTRYPOINT can't be named outside its own file, so this object carries it out.
AI_Integrated_Plugin plugin(ENTRYPOINT);

} // namespace FileFormatAI

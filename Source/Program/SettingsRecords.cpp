/*
 * Loads and stores whole records as resources of the settings file. Both functions make that file
 * current, search it alone and do nothing when it is -1. Size is the sole test of a record's
 * format: one that doesn't fit is removed, by the loader as by the writer.
 */
#include "Source/Program/SettingsRecords.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Preferences.h"

std::vector<uint8_t> LoadRecord(ResType type, int16_t id, size_t size, bool may_be_older) {
    if (SettingsFile() == -1) return {};
    const ResFileScope settings(SettingsFile());
    const Handle record = Get1Resource(type, id);
    if (!record) return {};
    const auto stored = static_cast<size_t>(GetHandleSize(record));
    // For a size of 20, a stored 16 passes with may_be_older and is removed without it; a stored
    // 24 is removed either way.
    if (may_be_older ? stored > size : stored != size) {
        DestroyResourceAndHandle(record);
        return {};
    }
    std::vector<uint8_t> bytes(*record, *record + stored);
    ReleaseResource(record);
    return bytes;
}

void WriteRecord(ResType type, int16_t id, std::span<const uint8_t> bytes, const std::string& name) {
    const int16_t file = SettingsFile();
    if (file == -1) return;
    const ResFileScope settings(file);
    Handle record = Get1Resource(type, id);
    if (record && GetHandleSize(record) != static_cast<int32_t>(bytes.size())) {
        DestroyResourceAndHandle(record);
        record = nullptr;
    }
    if (record) {
        std::ranges::copy(bytes, *record);
        ChangedResource(record);
    } else {
        record = NewHandle(static_cast<int32_t>(bytes.size()));
        if (!record) return;
        std::ranges::copy(bytes, *record);
        AddResource(record, type, id, PStr(name));
        // Until AddResource succeeds the handle is still ours, so a failure has to free it here.
        if (ResError() != noErr) return DisposeHandle(record); // settings that can only be read
    }
    UpdateResFile(file);
}

#include "Source/FileIO/Backups.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/FileIO/OpenAndSave.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <vector>

namespace {

// As the file was when the program made it: whoever writes to it makes it his own.
struct Backup {
    std::string path;
    int64_t size = 0, written = 0; // bytes, seconds
};

std::string ListPath() { return FolderPath(kPreferencesFolderType) + "/backups"; }

// Each entry is a line of size, time and path, with a zero byte behind it: paths may have any other letter.
std::vector<Backup> ReadList() {
    std::vector<uint8_t> bytes;
    std::vector<Backup> list;
    if (ReadFile(ListPath(), &bytes) != noErr) return list;
    for (auto at = bytes.begin(); at != bytes.end();) {
        const auto end = std::find(at, bytes.end(), 0);
        const std::string line(at, end);
        Backup backup;
        const char* const last = line.data() + line.size();
        const auto size = std::from_chars(line.data(), last, backup.size);
        const auto time = std::from_chars(std::min(size.ptr + 1, last), last, backup.written);
        backup.path.assign(std::min(time.ptr + 1, last), last);
        list.push_back(backup);
        at = end == bytes.end() ? end : end + 1;
    }
    return list;
}

void WriteList(const std::vector<Backup>& list) {
    std::string text;
    for (const Backup& backup : list)
        text += std::to_string(backup.size) + ' ' + std::to_string(backup.written) + ' ' + backup.path + '\0';
    ReplaceFileContents(ListPath(), {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
}

// Zeros for a file that isn't there.
Backup AsItIs(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    if (error) return {path};
    const auto written = std::filesystem::last_write_time(path, error).time_since_epoch();
    return {path, static_cast<int64_t>(size), std::chrono::duration_cast<std::chrono::seconds>(written).count()};
}

bool IsOurs(const std::vector<Backup>& list, const Backup& found) {
    constexpr int64_t kCoarsestClock = 2; // of the file systems on memory sticks
    return std::ranges::any_of(list, [&](const Backup& one) {
        return one.path == found.path && one.size == found.size &&
               std::abs(one.written - found.written) <= kCoarsestClock;
    });
}

} // namespace

std::string backup_stem(const std::string& path) {
    constexpr int16_t kNames = 4000, kSuffix = 2;
    const std::filesystem::path file(path);
    return (file.parent_path() / file.stem()).string() + UTF8FromMacRoman(IndexedString(kNames, kSuffix));
}

std::string backup_path(const std::string& path) {
    constexpr int kLastNumber = 999;
    const std::string stem = backup_stem(path), extension = std::filesystem::path(path).extension();
    const std::vector<Backup> ours = ReadList();
    for (int n = 0; n <= kLastNumber; ++n) {
        const std::string digits = std::to_string(n);
        const std::string number = n ? '_' + std::string(3 - digits.size(), '0') + digits : "";
        const std::string candidate = stem + number + extension;
        std::error_code error;
        const bool is_free = !std::filesystem::exists(std::filesystem::symlink_status(candidate, error));
        if (is_free || (IsOurs(ours, AsItIs(candidate)) && !open_already(candidate))) return candidate;
    }
    return {};
}

void remember_backup(const std::string& backup) {
    constexpr size_t kMost = 2000;
    std::vector<Backup> list = ReadList();
    std::erase_if(list, [&](const Backup& one) { return one.path == backup; });
    if (list.size() >= kMost) list.erase(list.begin());
    list.push_back(AsItIs(backup));
    WriteList(list);
}

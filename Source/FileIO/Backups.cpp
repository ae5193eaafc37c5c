#include "Source/FileIO/Backups.h"

#include "Platform/Basics/FileAccess.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/FileIO/OpenAndSave.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>
#include <vector>

namespace {

// As the program left a file: whoever writes to it makes it his own.
struct LeftFile {
    std::string path;
    int64_t size = 0, written = 0; // bytes, seconds
    bool is_backup = false;
};

std::string ListPath() { return FolderPath(kPreferencesFolderType) + "/backups"; }

// Each entry is a line of size, time and path, with a zero byte behind it: paths may have any other letter. Before the
// size of what is no backup stands a sign.
constexpr char kNoBackup = '=';

std::vector<LeftFile> ReadStoredList() {
    std::vector<uint8_t> bytes;
    std::vector<LeftFile> list;
    if (ReadFile(ListPath(), &bytes) != noErr) return list;
    for (auto at = bytes.begin(); at != bytes.end();) {
        const auto end = std::find(at, bytes.end(), 0);
        const std::string line(at, end);
        LeftFile file{.is_backup = !line.starts_with(kNoBackup)};
        const char* const last = line.data() + line.size();
        const auto size = std::from_chars(line.data() + !file.is_backup, last, file.size);
        const auto time = std::from_chars(std::min(size.ptr + 1, last), last, file.written);
        file.path.assign(std::min(time.ptr + 1, last), last);
        list.push_back(file);
        at = end == bytes.end() ? end : end + 1;
    }
    return list;
}

std::vector<LeftFile> unstored; // until the save is over

// The newest stand last; one without a size is no longer the program's.
std::vector<LeftFile> ReadList() {
    constexpr size_t kMost = 2000;
    std::vector<LeftFile> list = ReadStoredList();
    for (const LeftFile& file : unstored) {
        std::erase_if(list, [&](const LeftFile& one) { return one.path == file.path; });
        if (list.size() >= kMost) list.erase(list.begin());
        if (file.size) list.push_back(file);
    }
    return list;
}

void StoreList() {
    std::string text;
    for (const LeftFile& file : ReadList())
        text += (file.is_backup ? "" : std::string(1, kNoBackup)) + std::to_string(file.size) + ' ' +
                std::to_string(file.written) + ' ' + file.path + '\0';
    ReplaceFileContents(ListPath(), {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    unstored.clear();
}

constexpr int64_t kSecond = 1'000'000'000;
constexpr int64_t kCoarsestClock = 2; // of the file systems on memory sticks, in seconds

// Zeros for a file that isn't there.
LeftFile AsItIs(const std::string& path, bool is_backup) {
    const FileVersion found = version_on_disk(path).value_or(FileVersion{});
    return {path, found.size, found.written / kSecond, is_backup};
}

// That of a version from elsewhere gives way only to the next such one: it is listed with a minus before its size.
LeftFile BackupAsItIs(const std::string& path, bool from_elsewhere) {
    LeftFile backup = AsItIs(path, true);
    if (from_elsewhere) backup.size = -backup.size;
    return backup;
}

bool IsAsLeft(const std::vector<LeftFile>& list, const LeftFile& found) {
    return std::ranges::any_of(list, [&](const LeftFile& one) {
        return one.path == found.path && one.size == found.size && (one.is_backup || !found.is_backup) &&
               std::abs(one.written - found.written) <= kCoarsestClock;
    });
}

// The versions that this run of the program has read or written. They tell more than the list: another run may have
// written since.
struct SeenVersion : FileVersion {
    bool is_own = false; // written by the program, now or earlier
};
std::map<std::string, SeenVersion> seen;

// Some servers, clouds and memory sticks tell a time more exactly at first than later: to a thousandth of a second, or
// only to whole ones.
bool IsSame(const FileVersion& a, const FileVersion& b) {
    const bool is_coarse = a.written % kSecond == 0 || b.written % kSecond == 0;
    const int64_t rounding = is_coarse ? kCoarsestClock * kSecond : kSecond / 1000;
    return a.size == b.size && std::abs(a.written - b.written) <= rounding;
}

bool HasChanged(const std::string& path, const FileVersion& version) {
    const auto known = seen.find(path);
    return known != seen.end() && !IsSame(known->second, version);
}

// The one rule: what the program hasn't written itself is somebody's work.
bool IsOfOthers(const std::string& path, const FileVersion& version) {
    const auto known = seen.find(path);
    if (known == seen.end()) return !IsAsLeft(ReadList(), AsItIs(path, false));
    return !known->second.is_own || !IsSame(known->second, version);
}

// A link stands for the file that it leads to.
std::string RealPath(const std::string& path) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(path, error);
    return error ? path : real.string();
}

} // namespace

std::optional<FileVersion> version_on_disk(const std::string& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    if (error) return {};
    const auto written = std::filesystem::last_write_time(path, error).time_since_epoch();
    return FileVersion{static_cast<int64_t>(size),
                       std::chrono::duration_cast<std::chrono::nanoseconds>(written).count()};
}

std::string name_with_room(const std::string& folder, const std::string& name, size_t more) {
    constexpr size_t kCompanion = 2; // begins with so many letters more
    const size_t room = LongestFileName(folder) - more - kCompanion;
    TQzStringUTF8 fitting = TQzStringUTF8::FromUTF8(name);
    for (uint32_t letters = fitting.Length(); fitting.UTF8().size() > room && letters > 0; --letters) {
        fitting = TQzStringUTF8::FromUTF8(name);
        shortenFileName(fitting, letters);
    }
    return fitting.UTF8();
}

std::string backup_stem(const std::string& path) {
    constexpr int16_t kNames = 4000, kSuffix = 2;
    const std::filesystem::path file(path);
    return (file.parent_path() / file.stem()).string() + UTF8FromMacRoman(IndexedString(kNames, kSuffix));
}

// The name that a backup of the file can take; empty when there is none.
static std::string BackupPath(const std::string& path, bool is_others, bool from_elsewhere) {
    constexpr int kLastNumber = 999, kNumberLetters = 4;
    const std::string extension = std::filesystem::path(path).extension(), whole = backup_stem(path);
    const size_t name = whole.rfind('/') + 1;
    const std::string folder = whole.substr(0, name);
    const std::string stem = folder + name_with_room(folder, whole.substr(name), kNumberLetters + extension.size());
    if (stem != whole && !is_others) return {}; // another file's backup might be called the same
    const std::vector<LeftFile> ours = ReadList();
    for (int n = 0; n <= kLastNumber; ++n) {
        const std::string digits = std::to_string(n);
        const std::string number = n ? '_' + std::string(3 - digits.size(), '0') + digits : "";
        const std::string candidate = stem + number + extension;
        std::error_code error;
        if (!std::filesystem::exists(std::filesystem::symlink_status(candidate, error))) return candidate;
        if (IsAsLeft(ours, BackupAsItIs(candidate, from_elsewhere)) && !open_already(candidate)) return candidate;
    }
    return {};
}

bool keep_replaced_file(const std::string& given, bool wanted, std::string& kept) {
    constexpr int16_t kOthersStays = 378;
    const std::string path = RealPath(given);
    const std::optional<FileVersion> version = version_on_disk(path);
    if (!version) return true;
    if (!MayBeReplaced(path)) return false;
    const bool is_others = IsOfOthers(path, *version);
    if (!wanted && !is_others) return true;
    const bool from_elsewhere = !is_others && !IsAsLeft(ReadList(), AsItIs(path, false)); // taken over
    const std::string backup = BackupPath(path, is_others, from_elsewhere);
    if (backup.empty()) return !is_others;
    // Where there is no room for a copy, the file itself goes there.
    const bool is_kept = DuplicateFile(path, backup) == noErr || (is_others && MoveFile(path, backup) == noErr);
    if (is_kept && !is_others) FlushFile(backup); // folders on a network may show a copy only after a while
    if (is_kept) unstored.push_back(is_others ? LeftFile{backup} : BackupAsItIs(backup, from_elsewhere));
    if (is_kept) kept = backup;
    if (is_kept && HasChanged(path, *version))
        show_hint(kOthersStays, {path.substr(path.rfind('/') + 1), backup.substr(backup.rfind('/') + 1)});
    return is_kept || !is_others;
}

void take_back_backup(const std::string& kept, const std::string& path) {
    if (!kept.empty()) version_on_disk(path) ? DeleteFile(kept) : MoveFile(kept, path);
}

void note_read_version(const std::string& path, const std::optional<FileVersion>& version) {
    const std::string real = RealPath(path);
    if (version) seen[real] = {*version, IsAsLeft(ReadList(), AsItIs(real, false))};
}

void note_written_version(const std::string& given) {
    const std::string path = RealPath(given);
    if (const auto version = version_on_disk(path)) seen[path] = {*version, true};
    unstored.push_back(AsItIs(path, false));
    StoreList();
}

void note_changed_version(const std::string& path) {
    SeenVersion& known = seen[RealPath(path)];
    if (known.is_own) return note_written_version(path);
    if (const auto version = version_on_disk(path)) known = {*version, false};
}

void take_over_read_version(const std::string& given, bool wanted) {
    const std::filesystem::path path = RealPath(given);
    const auto known = seen.find(path);
    if (known == seen.end() || known->second.is_own) return;
    const LeftFile backup = AsItIs(backup_stem(path) + path.extension().string(), true);
    known->second.is_own = !wanted || (backup.size > 0 && !IsAsLeft(ReadList(), backup));
}

FileOfUser::FileOfUser(const std::string& path)
    : path_(RealPath(path)), before_(version_on_disk(path)), is_free_(keep_replaced_file(path, false, backup_)) {}

FileOfUser::~FileOfUser() {
    const std::optional<FileVersion> now = version_on_disk(path_);
    if (now && now != before_)
        note_written_version(path_);
    else
        take_back_backup(backup_, path_);
}

OSErr write_file_of_user(const std::string& path, std::string_view contents) {
    const FileOfUser file(path);
    return file ? ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(contents.data()), contents.size()})
                : OSErr{permErr};
}

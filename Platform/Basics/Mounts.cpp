#include "Platform/Basics/Mounts.h"

#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <future>
#include <map>
#include <set>
#include <sstream>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <thread>

namespace {

constexpr size_t kVolumeNameSize = 27;

// One line of the table: "36 35 98:0 /root /mnt/disk rw,noatime shared:1 - ext4 /dev/sdb1 rw"
struct TableRow {
    std::string device, path, options, type, source, diskOptions;

    explicit TableRow(const std::string& line) {
        std::istringstream fields(line);
        std::string word;
        fields >> word >> word >> device >> word >> path >> options;
        while (fields >> word && word != "-") {
        }
        fields >> type >> source >> diskOptions;
        for (size_t at; (at = path.find("\\040")) != std::string::npos;)
            path.replace(at, 4, " ");
    }
    bool IsDisk() const { return source.starts_with("/dev/") && source != "/dev/fuse"; }
    bool IsShare() const {
        static const std::set<std::string> kShares = {"nfs", "nfs4", "cifs", "smb3", "fuse.sshfs", "davfs"};
        return kShares.contains(type);
    }
    // Whatever lies neither on a disk nor in memory comes from somebody who may fall silent.
    bool IsPassedOn() const {
        static const std::set<std::string> kLocal = {"ecryptfs", "overlay", "ramfs", "tmpfs", "zfs"};
        const bool isOfSystem = path.starts_with("/dev") || path.starts_with("/proc") || path.starts_with("/sys");
        return !IsDisk() && !isOfSystem && !kLocal.contains(type);
    }
    bool IsReadOnly() const { return (options + ',').starts_with("ro,") || (diskOptions + ',').starts_with("ro,"); }
    // Disks and network shares hold files of people.
    bool IsWanted() const { return path == "/" || IsDisk() || IsShare(); }
    bool IsListed() const {
        std::error_code error;
        return !path.starts_with("/boot") && !path.starts_with("/snap") &&
               (IsShare() || std::filesystem::is_directory(path, error));
    }
};

std::vector<Mount> ReadMountsNow() {
    std::ifstream table("/proc/self/mountinfo");
    return ReadMounts(table);
}

const Mount& MountOfPath(const std::string& clean, bool amongVolumes = false) {
    const Mount* best = &Mounts().front();
    for (const Mount& mount : Mounts()) {
        const bool below =
            clean.starts_with(mount.path) && (clean.size() == mount.path.size() || clean[mount.path.size()] == '/');
        if (below && mount.path.size() > best->path.size() && (mount.IsVolume() || !amongVolumes)) best = &mount;
    }
    return *best;
}

// Desktops pass all servers on through one folder, which itself always answers. Below it lie "sftp:host=a/home" or
// "smb/a/pictures", each of another server.
std::string FolderOfServer(const Mount& mount, const std::string& path) {
    if (mount.IsVolume()) return mount.path;
    size_t end = mount.path.size();
    for (int names = 0; names < 2 && end != path.npos; ++names)
        end = path.find('/', end + 1);
    return path.substr(0, end);
}

// Where a path leads through all links, as far as no network folder has to be asked.
std::string PathWithoutLinks(std::string_view path) {
    constexpr int kMostLinks = 40;
    std::string done, rest = CleanPath(path);
    for (int links = 0; rest.size() > 1;) {
        const size_t end = std::min(rest.find('/', 1), rest.size());
        const std::string next = done + rest.substr(0, end);
        rest.erase(0, end);
        if (links > kMostLinks || MountOfPath(next).network) return next + rest;
        std::error_code isNone;
        const std::filesystem::path target = std::filesystem::read_symlink(next, isNone);
        if (isNone) {
            done = next;
            continue;
        }
        const std::string whole = CleanPath((std::filesystem::path(done + '/') / target).string());
        rest = (whole == "/" ? "" : whole) + rest;
        done.clear();
        ++links;
    }
    return done.empty() ? "/" : done;
}

std::string NameOfMountPoint(const std::string& path) {
    if (path == "/") return "Computer";
    std::string name = path.substr(path.rfind('/') + 1);
    std::ranges::replace(name, ':', '-');
    std::u32string letters = UTF32FromUTF8(name);
    letters.resize(std::min(letters.size(), kVolumeNameSize - 3));
    name.clear();
    for (const char32_t c : letters)
        AppendUTF8(name, c);
    return name;
}

} // namespace

std::vector<Mount> ReadMounts(std::istream& table) {
    std::vector<Mount> mounts = {{-1, "/"}};
    std::set<std::string> devices; // each is listed once
    for (std::string line; std::getline(table, line);) {
        const TableRow row(line);
        if (!row.IsWanted() || !devices.insert(row.device).second) {
            if (row.IsPassedOn()) mounts.push_back({0, row.path, true, row.IsReadOnly()});
        } else if (row.path == "/") {
            mounts[0] = {-1, "/", row.IsShare(), row.IsReadOnly()};
        } else if (row.IsListed()) {
            mounts.push_back({NumberOfVolume(row.path), row.path, row.IsShare(), row.IsReadOnly()});
        }
    }
    return mounts;
}

const std::vector<Mount>& Mounts(bool again) {
    static std::vector<Mount> mounts = ReadMountsNow();
    if (again) mounts = ReadMountsNow();
    return mounts;
}

int16_t VolumeNumberOfPath(std::string_view path) { return MountOfPath(CleanPath(path), true).number; }

std::string PathOfVolume(int16_t vRefNum) {
    for (const bool again : {false, true}) // it may have been mounted since
        for (const Mount& mount : Mounts(again))
            if (mount.number == vRefNum) return mount.path;
    return {};
}

// Two disks of one name must stay apart in what is stored: the second gets a number.
std::string VolumeName(int16_t vRefNum) {
    std::vector<std::string> names;
    for (const Mount& mount : Mounts()) {
        if (!mount.IsVolume()) continue;
        const std::string plain = NameOfMountPoint(mount.path);
        std::string name = plain;
        for (int i = 2; std::ranges::find(names, name) != names.end(); ++i)
            name = plain + ' ' + std::to_string(i);
        if (mount.number == vRefNum) return name;
        names.push_back(name);
    }
    return {};
}

bool LeadsAway(const std::string& from, const std::string& path) {
    if (std::ranges::none_of(Mounts(), &Mount::network)) return false;
    const std::string target = PathWithoutLinks(path), start = PathWithoutLinks(from);
    const Mount& there = MountOfPath(target);
    return there.network && FolderOfServer(there, target) != FolderOfServer(MountOfPath(start), start);
}

bool Answers(const std::string& path) {
    constexpr std::chrono::seconds kPatience(2);
    static std::map<std::string, std::future<void>> asked; // by the folders of their servers
    Mounts(true);                                          // it may have been mounted since
    const std::string target = PathWithoutLinks(path);
    const Mount& mount = MountOfPath(target);
    if (!mount.network) return true;
    std::future<void>& answer = asked[FolderOfServer(mount, target)];
    const bool waits = answer.valid() && answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    if (waits) return false; // since an earlier question
    std::packaged_task<void()> ask([target] {
        struct stat found {};
        struct statvfs room {}; // which nobody remembers for the server
        const std::string folder = target.substr(0, target.rfind('/'));
        if (stat(target.c_str(), &found) != 0 || statvfs(target.c_str(), &room) != 0) statvfs(folder.c_str(), &room);
    });
    answer = ask.get_future();
    try {
        std::thread(std::move(ask)).detach();
    } catch (const std::system_error&) { // no more threads for this user
        answer = {};
        return false;
    }
    return answer.wait_for(kPatience) == std::future_status::ready;
}

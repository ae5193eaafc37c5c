#include "Platform/Basics/Mounts.h"

#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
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
    // The desktop's file managers and the system have all their servers below one folder.
    bool IsOfDesktop() const { return type == "fuse.gvfsd-fuse" || type == "fuse.kio-fuse"; }
    bool IsOfServers() const { return IsOfDesktop() || type == "autofs"; }
    bool MayStartFirst() const { return !IsShare() && !IsOfDesktop(); }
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

// A folder with all servers always answers itself. Below it lie "sftp:host=a/home" or "smb/a/pictures".
std::string FolderOfServer(const Mount& mount, const std::string& path) {
    if (!mount.ofServers) return mount.path;
    size_t end = mount.path.size();
    for (int names = 0; names < 2 && end != path.npos; ++names)
        end = path.find('/', end + 1);
    return path.substr(0, end);
}

// Goes where a path leads through all links. False when it comes to a server that may not be asked.
bool Follow(std::string_view path, const std::function<bool(const std::string& server)>& mayBeAsked) {
    constexpr int kMostLinks = 40;
    std::string done, rest = CleanPath(path);
    for (int links = 0; rest.size() > 1 && links <= kMostLinks;) {
        const size_t end = std::min(rest.find('/', 1), rest.size());
        const std::string next = done + rest.substr(0, end);
        rest.erase(0, end);
        const Mount& mount = MountOfPath(next);
        // A folder of servers isn't asked itself where the way leads into what is mounted below it.
        const bool isPassed = mount.ofServers && &MountOfPath(next + rest) != &mount;
        if (mount.network && !isPassed && !mayBeAsked(FolderOfServer(mount, next + rest))) return false;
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
    return true;
}

bool AnswersSoon(const std::string& server) {
    const std::chrono::milliseconds patience(MountOfPath(server).mayStartFirst ? 4500 : 2000);
    static std::map<std::string, std::future<void>> asked;
    std::future<void>& answer = asked[server];
    const bool waits = answer.valid() && answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    if (waits) return false; // since an earlier question
    std::packaged_task<void()> ask([server] {
        struct stat found {};
        struct statvfs room {}; // which nobody remembers for the server
        const std::string folder = server.substr(0, server.rfind('/'));
        if (stat(server.c_str(), &found) != 0 || statvfs(server.c_str(), &room) != 0) statvfs(folder.c_str(), &room);
    });
    answer = ask.get_future();
    try {
        std::thread(std::move(ask)).detach();
    } catch (const std::system_error&) { // no more threads for this user
        answer = {};
        return false;
    }
    return answer.wait_for(patience) == std::future_status::ready;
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
        // What was mounted there on demand lies over the row that waited for it.
        std::erase_if(mounts, [&](const Mount& under) { return under.path == row.path && !under.IsVolume(); });
        if (!row.IsWanted() || !devices.insert(row.device).second) {
            const bool isPassedOn = row.IsPassedOn();
            // A home that the system mounts from this machine's own disk is no server, though it lies among them.
            const auto isAbove = [&](const Mount& m) { return m.ofServers && row.path.starts_with(m.path + '/'); };
            if (isPassedOn || std::ranges::any_of(mounts, isAbove))
                mounts.push_back({0, row.path, isPassedOn, row.IsReadOnly(), row.IsOfServers(), row.MayStartFirst()});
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
    std::set<std::string> chosen;
    const auto choose = [&](const std::string& server) { return chosen.insert(server), true; };
    Follow(FolderPath(kCurrentUserFolderType), choose); // without which nothing goes on
    Follow(from, choose);
    return !Follow(path, [&](const std::string& server) { return chosen.contains(server); });
}

bool Answers(const std::string& path) {
    Mounts(true); // it may have been mounted since
    std::set<std::string> answering;
    return Follow(path, [&](const std::string& server) {
        if (answering.contains(server)) return true;
        if (!AnswersSoon(server)) return false;
        Mounts(true); // the question may have mounted a disk
        return answering.insert(server).second;
    });
}

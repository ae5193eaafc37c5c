/*
 * Turns paths into numbers and back, with a tree in which a node holds its parent's number and its
 * own name. Numbers of lasting folders and of volumes go into a log in the state folder, shared by
 * runs of the program; other numbers hold for this run. A new lasting number is made inside
 * Append, which first reads what other runs have added, so that two runs agree on it. The
 * functions at the end pass their calls to one table, built at the first use.
 */
#include "Platform/Basics/FileTable.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/UserFolders.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <pwd.h>
#include <sstream>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace {

constexpr uint32_t kRootNode = fsRtDirID;
constexpr uint32_t kFirstFolder = 16;
constexpr uint32_t kFirstPassing = 0x40000000; // numbers from here on are not kept

struct Node {
    uint32_t parent = 0;
    std::string name;
};

std::string StateFolder() {
    // A relative path in the variable is passed over, as the result would depend on the current
    // folder.
    if (const char* state = std::getenv("XDG_STATE_HOME"); state && *state == '/')
        return std::string(state) + "/umbrane";
    return FolderPath(kCurrentUserFolderType) + "/.local/state/umbrane";
}

// Elsewhere in each run, so that one that was stored in an earlier run leads nowhere instead of to another file.
uint32_t FirstPassingOfRun() {
    const auto now = std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
    // The start lies between 0x40000000 and 0x6FFFFFFF, which leaves at least 0x10000000 numbers
    // before the sign bit of a 32-bit integer.
    return kFirstPassing + static_cast<uint32_t>(now % 0x30000000);
}

// Another program holds the lock for a moment only, unless it hangs.
void LockForAMoment(int file) {
    // After 100 tries, about a second, the caller goes on without the lock.
    for (int tries = 0; tries < 100 && flock(file, LOCK_EX | LOCK_NB) != 0; ++tries)
        usleep(10'000);
}

// The file is a log of lines "f number parent name" and "v number path"; the last word on a number holds. Several runs
// of the program may add to it at the same time.
class Table {
public:
    // Numbers the parents first, by recursion: for /home/ann it finds or makes "home" under the
    // root, then "ann" under that number. A known name keeps its number, whatever isFolder says
    // now.
    uint32_t Number(const std::string& path, bool isFolder) {
        if (path == "/") return kRootNode;
        const size_t slash = path.rfind('/');
        const uint32_t parent = Number(slash == 0 ? "/" : path.substr(0, slash), true);
        const std::string name = path.substr(slash + 1);
        if (const uint32_t known = Find(parent, name)) return known;
        // A lasting number needs a lasting parent, since its line in the log names the parent by
        // number. A line break in the name would split that line in two.
        const bool lasting =
            isFolder && parent < kFirstPassing && !IsTemporary(path) && name.find('\n') == std::string::npos;
        if (!lasting) return Give(nextPassing_++, parent, name);
        // Looks a second time because Append has just read the news, and another run may have
        // numbered this folder meanwhile. The empty line then means that there is nothing to add.
        return static_cast<uint32_t>(Append([&]() -> std::pair<int64_t, std::string> {
            if (const uint32_t known = Find(parent, name)) return {known, {}};
            const uint32_t number = Give(nextFolder_, parent, name);
            return {number, Line('f', number, std::to_string(parent) + ' ' + name)};
        }));
    }

    // Climbs from the node to the root and puts the names in front of each other. An unknown
    // number on the way gives an empty path; the limit on depth ends the walk if lines of the log
    // make a circle.
    std::string Path(uint32_t number) const {
        std::string path;
        for (int depth = 0; number != kRootNode; ++depth) {
            const auto node = nodes_.find(number);
            if (node == nodes_.end() || depth > 1000) return {};
            path = '/' + node->second.name + path;
            number = node->second.parent;
        }
        return path.empty() ? "/" : path;
    }

    // What lies inside a moved folder needs no change, as it refers to the folder by number: if /a
    // becomes /b, the number of /a/c leads to /b/c from then on. Nothing happens when the old path
    // has no number.
    void Move(const std::string& from, const std::string& to) {
        const size_t slash = from.rfind('/');
        if (from == "/" || to == "/") return;
        const uint32_t number = Find(Number(slash == 0 ? "/" : from.substr(0, slash), true), from.substr(slash + 1));
        if (!number) return;
        const size_t newSlash = to.rfind('/');
        const uint32_t parent = Number(newSlash == 0 ? "/" : to.substr(0, newSlash), true);
        const std::string name = to.substr(newSlash + 1);
        // Has to come before Give, which overwrites the node and with it the old parent and name
        // that form this key.
        byName_.erase({nodes_[number].parent, nodes_[number].name});
        Give(number, parent, name);
        // A passing number on either side would mean nothing to another run, so such a move stays
        // out of the log.
        if (number < kFirstPassing && parent < kFirstPassing)
            Append([&] {
                return std::pair<int64_t, std::string>(number, Line('f', number, std::to_string(parent) + ' ' + name));
            });
    }

    // The root is -1 and needs no line; other volumes count down from -2 and keep their numbers
    // through the log.
    int16_t VolumeNumber(const std::string& root) {
        if (root == "/") return -1;
        if (const auto known = volumes_.find(root); known != volumes_.end()) return known->second;
        return static_cast<int16_t>(Append([&]() -> std::pair<int64_t, std::string> {
            if (const auto known = volumes_.find(root); known != volumes_.end()) return {known->second, {}};
            const int16_t number = nextVolume_--;
            volumes_[root] = number;
            return {number, Line('v', number, root)};
        }));
    }

private:
    static std::string Line(char kind, int64_t number, const std::string& rest) {
        return std::string(1, kind) + ' ' + std::to_string(number) + ' ' + rest + '\n';
    }
    static bool IsTemporary(const std::string& path) {
        static const std::string temporary = CleanPath(SystemTemporaryFolder()) + '/';
        return path.starts_with(temporary);
    }

    uint32_t Find(uint32_t parent, const std::string& name) const {
        const auto found = byName_.find({parent, name});
        return found == byName_.end() ? 0 : found->second;
    }
    uint32_t Give(uint32_t number, uint32_t parent, const std::string& name) {
        nodes_[number] = {parent, name};
        byName_[{parent, name}] = number;
        // Keeps the next number above those seen, whether made here or read from the log: after 40
        // comes 41 at the earliest.
        if (number < kFirstPassing) nextFolder_ = std::max(nextFolder_, number + 1);
        return number;
    }

    // Reads what others added, lets `make` decide, and adds its line. Without a writable state folder the numbers hold
    // for this run alone.
    int64_t Append(const std::function<std::pair<int64_t, std::string>()>& make) {
        std::error_code ignored;
        const std::string folder = StateFolder();
        std::filesystem::create_directories(folder, ignored);
        const int file = open((folder + "/folders").c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
        if (file >= 0) {
            // The lock spans reading, deciding and writing, so no run that holds it too can give
            // out the same number in between. Closing the file releases it.
            LockForAMoment(file);
            ReadNews(file);
        }
        const auto [number, line] = make();
        if (file >= 0) {
            if (!line.empty() && write(file, line.data(), line.size()) == static_cast<ssize_t>(line.size()))
                readUpTo_ += static_cast<off_t>(line.size());
            close(file);
        }
        return number;
    }

    void ReadNews(int file) {
        struct stat now {};
        // The log only grows, so what lies behind readUpTo_ is all that is new.
        if (fstat(file, &now) != 0 || now.st_size <= readUpTo_) return;
        std::string text(static_cast<size_t>(now.st_size - readUpTo_), '\0');
        const ssize_t count = pread(file, text.data(), text.size(), readUpTo_);
        if (count <= 0) return;
        text.resize(static_cast<size_t>(count));
        readUpTo_ += count;
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);)
            ReadLine(line);
    }

    void ReadLine(const std::string& line) {
        std::istringstream fields(line);
        char kind = 0;
        int64_t number = 0, parent = 0;
        std::string rest;
        if (!(fields >> kind >> number)) return;
        if (kind == 'f' && fields >> parent && fields.get() == ' ' && std::getline(fields, rest)) {
            // Numbers outside the range of lasting folders are ignored; they could clash with the
            // root or with passing numbers.
            if (number < kFirstFolder || number >= kFirstPassing || rest.empty()) return;
            const auto old = nodes_.find(static_cast<uint32_t>(number));
            // A later line for the same number is a move, after which the old name must not be
            // found any more.
            if (old != nodes_.end()) byName_.erase({old->second.parent, old->second.name});
            Give(static_cast<uint32_t>(number), static_cast<uint32_t>(parent), rest);
        } else if (kind == 'v' && fields.get() == ' ' && std::getline(fields, rest) && number < -1 && number > -30000) {
            volumes_[rest] = static_cast<int16_t>(number);
            // After a line with -5, the next volume gets -6 or lower.
            nextVolume_ = std::min(nextVolume_, static_cast<int16_t>(number - 1));
        }
    }

public:
    Table() { // numbers kept by records of earlier runs are asked for before any path is
        const int file = open((StateFolder() + "/folders").c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) return;
        ReadNews(file);
        close(file);
    }

private:
    // The two maps hold the same tree in both directions and have to change together, which Give
    // and the erasures before it see to.
    std::unordered_map<uint32_t, Node> nodes_;
    std::map<std::pair<uint32_t, std::string>, uint32_t> byName_;
    std::unordered_map<std::string, int16_t> volumes_;
    uint32_t nextFolder_ = kFirstFolder;
    uint32_t nextPassing_ = FirstPassingOfRun();
    int16_t nextVolume_ = -2;
    off_t readUpTo_ = 0;
};

Table& TheTable() {
    static Table table;
    return table;
}

} // namespace

// Works on the text alone and follows no links: "/a/./b/../c/" becomes "/a/c". Table relies on
// this form, absolute and without a slash at the end, when it splits paths at the last slash.
std::string CleanPath(std::string_view path) {
    std::filesystem::path clean(path);
    std::error_code isGone; // the current folder, which may be deleted while one stands in it
    if (!clean.is_absolute()) clean = "/" / std::filesystem::current_path(isGone) / clean;
    std::string text = clean.lexically_normal().string();
    while (text.size() > 1 && text.back() == '/')
        text.pop_back();
    return text;
}

uint32_t NodeNumber(std::string_view path) {
    const std::string clean = CleanPath(path);
    struct stat found {};
    // A path that does not exist counts as no folder, so if it has no number yet it gets a passing
    // one.
    return TheTable().Number(clean, stat(clean.c_str(), &found) == 0 && S_ISDIR(found.st_mode));
}

// Zero stands for no node, as in Find, and gives an empty path.
std::string PathOfNode(uint32_t node) { return node == 0 ? std::string() : TheTable().Path(node); }

void NodeMoved(std::string_view from, std::string_view to) { TheTable().Move(CleanPath(from), CleanPath(to)); }

int16_t NumberOfVolume(const std::string& root) { return TheTable().VolumeNumber(root); }

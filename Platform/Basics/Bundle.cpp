// Addresses of files, and the program's own folder.
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"

#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <unistd.h>

CFURL::~CFURL() { CFRelease(address); }
CFBundle::~CFBundle() {
    if (library) dlclose(library);
}

namespace {

// Works byte by byte, so a character of several UTF-8 bytes becomes several escapes: é, stored as
// C3 A9, gives %C3%A9. The `c | 32` folds capital letters onto small ones and brings no other
// character into that range.
std::string Escaped(const std::string& path) {
    static constexpr std::string_view kPlain = "/-_.~!$&'()*+,;=:@";
    static constexpr char kDigits[] = "0123456789ABCDEF";
    std::string out;
    for (const char c : path) {
        if ((c >= '0' && c <= '9') || ((c | 32) >= 'a' && (c | 32) <= 'z') || kPlain.find(c) != kPlain.npos) {
            out += c;
        } else {
            out += '%';
            out += kDigits[static_cast<uint8_t>(c) >> 4];
            out += kDigits[c & 15];
        }
    }
    return out;
}

CFURLRef FileURL(const std::string& path, bool isFolder) {
    if (path.empty()) return nullptr;
    auto* url = new CFURL;
    url->path = CleanPath(path);
    url->isFolder = isFolder;
    url->address = CFStringCreateWithUTF8("file://" + Escaped(url->path) + (isFolder && url->path != "/" ? "/" : ""));
    return url;
}

std::string ExecutablePath() {
    std::error_code error;
    // On failure the path is empty, and so is the text.
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

// The nearest folder from the program's upwards that holds its resources; tests lie deeper in the build folder.
std::string ProgramFolder() {
    // Searched for once and then kept. The loop tries the program's own folder and up to three
    // above it; an empty result means that none holds the resources, and the callers test for
    // that.
    static const std::string folder = [] {
        std::error_code error;
        std::filesystem::path at = std::filesystem::path(ExecutablePath()).parent_path();
        for (int i = 0; i < 4; ++i, at = at.parent_path())
            if (std::filesystem::exists(at / "Resources" / "Umbrane.rsrc", error)) return at.string();
        return std::string();
    }();
    return folder;
}

bool IsFile(const std::string& path) {
    std::error_code error;
    // True for whatever exists, folders included; CFURLCreateFromFSRef relies on this and asks
    // IsFolder separately.
    return std::filesystem::exists(path, error);
}
bool IsFolder(const std::string& path) {
    std::error_code error;
    return std::filesystem::is_directory(path, error);
}

} // namespace

CFURLRef CFURLCreateWithFileSystemPath(CFAllocatorRef, CFStringRef path, CFURLPathStyle style, Boolean isDirectory) {
    const std::string text = UTF8FromCFString(path);
    return FileURL(style == kCFURLHFSPathStyle ? POSIXPathFromHFS(text) : text, isDirectory);
}

CFURLRef CFURLCreateFromFSRef(CFAllocatorRef, const FSRef* ref) {
    const std::string path = PathFromRef(*ref);
    return IsFile(path) ? FileURL(path, IsFolder(path)) : nullptr;
}

Boolean CFURLGetFSRef(CFURLRef url, FSRef* ref) {
    return url && !url->path.empty() && RefFromPath(url->path, ref) == noErr;
}
CFStringRef CFURLGetString(CFURLRef url) { return url ? url->address : nullptr; }
std::string PathFromURL(CFURLRef url) { return url ? url->path : std::string(); }

// --- Bundles ---

CFBundleRef CFBundleGetMainBundle() {
    // Made on the first call and shared by all later ones. Without a resource folder it is null,
    // which the Copy functions below pass on as a null URL.
    static const CFBundleRef bundle = []() -> CFBundleRef {
        if (ProgramFolder().empty()) return nullptr;
        auto* main = new CFBundle;
        main->folder = ProgramFolder();
        main->executable = ExecutablePath();
        return main;
    }();
    return bundle;
}

CFURLRef CFBundleCopyBundleURL(CFBundleRef bundle) { return bundle ? FileURL(bundle->folder, true) : nullptr; }
CFURLRef CFBundleCopyExecutableURL(CFBundleRef bundle) { return bundle ? FileURL(bundle->executable, false) : nullptr; }
CFURLRef CFBundleCopyResourcesDirectoryURL(CFBundleRef bundle) {
    return bundle ? FileURL(bundle->folder + "/Resources", true) : nullptr;
}

std::string ShippedFile(std::string_view name) {
    if (ProgramFolder().empty()) return {};
    // The order matters: a file in English.lproj wins over one of the same name directly in
    // Resources.
    for (const char* language : {"/English.lproj/", "/"}) {
        std::string path = ProgramFolder() + "/Resources" + language + std::string(name);
        if (IsFile(path)) return path;
    }
    return {};
}

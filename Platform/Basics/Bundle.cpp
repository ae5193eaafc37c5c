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

std::string Unescaped(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        const auto isDigit = [&](size_t at) {
            return at < text.size() && std::isxdigit(static_cast<uint8_t>(text[at]));
        };
        if (text[i] == '%' && isDigit(i + 1) && isDigit(i + 2)) {
            out += static_cast<char>(std::stoi(std::string(text.substr(i + 1, 2)), nullptr, 16));
            i += 2;
        } else {
            out += text[i];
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
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

// The nearest folder from the program's upwards that holds its resources; tests lie deeper in the build folder.
std::string ProgramFolder() {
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
    return std::filesystem::exists(path, error);
}

} // namespace

CFURLRef CFURLCreateWithBytes(CFAllocatorRef, const uint8_t* bytes, CFIndex count, CFStringEncoding encoding,
                              CFURLRef) {
    const CFStringRef text = CFStringCreateWithBytes(nullptr, bytes, count, encoding, false);
    const std::string address = UTF8FromCFString(text);
    CFRelease(text);
    if (address.starts_with("file://")) return FileURL(Unescaped(address.substr(7)), address.ends_with('/'));
    const size_t colon = address.find(':');
    const bool sound = colon != address.npos && colon > 0 && address.find_first_of(" <>\"\n\r\t") == address.npos;
    if (!sound) return nullptr;
    auto* url = new CFURL;
    url->address = CFStringCreateWithUTF8(address);
    return url;
}

CFURLRef CFURLCreateWithFileSystemPath(CFAllocatorRef, CFStringRef path, CFURLPathStyle style, Boolean isDirectory) {
    const std::string text = UTF8FromCFString(path);
    return FileURL(style == kCFURLHFSPathStyle ? POSIXPathFromHFS(text) : text, isDirectory);
}

CFURLRef CFURLCreateWithFileSystemPathRelativeToBase(CFAllocatorRef, CFStringRef path, CFURLPathStyle style,
                                                     Boolean isDirectory, CFURLRef base) {
    const std::string text = UTF8FromCFString(path);
    if (style == kCFURLHFSPathStyle || text.starts_with('/') || !base || base->path.empty())
        return CFURLCreateWithFileSystemPath(nullptr, path, style, isDirectory);
    const std::string folder = base->isFolder ? base->path : base->path.substr(0, base->path.rfind('/'));
    return FileURL(folder + '/' + text, isDirectory);
}

CFURLRef CFURLCreateCopyAppendingPathComponent(CFAllocatorRef, CFURLRef url, CFStringRef name, Boolean isDirectory) {
    return url && !url->path.empty() ? FileURL(url->path + '/' + UTF8FromCFString(name), isDirectory) : nullptr;
}

CFURLRef CFURLCreateFromFSRef(CFAllocatorRef, const FSRef* ref) {
    const std::string path = PathFromRef(*ref);
    return IsFile(path) ? FileURL(path, std::filesystem::is_directory(path)) : nullptr;
}

Boolean CFURLGetFSRef(CFURLRef url, FSRef* ref) {
    return url && !url->path.empty() && RefFromPath(url->path, ref) == noErr;
}
CFStringRef CFURLCopyFileSystemPath(CFURLRef url, CFURLPathStyle style) {
    if (!url || url->path.empty()) return nullptr;
    return CFStringCreateWithUTF8(style == kCFURLHFSPathStyle ? HFSPathFromPOSIX(url->path) : url->path);
}
CFStringRef CFURLGetString(CFURLRef url) { return url ? url->address : nullptr; }
std::string PathFromURL(CFURLRef url) { return url ? url->path : std::string(); }

// --- Bundles ---

CFBundleRef CFBundleGetMainBundle() {
    static const CFBundleRef bundle = []() -> CFBundleRef {
        if (ProgramFolder().empty()) return nullptr;
        auto* main = new CFBundle;
        main->folder = ProgramFolder();
        main->executable = ExecutablePath();
        return main;
    }();
    return bundle;
}

CFBundleRef CFBundleCreate(CFAllocatorRef, CFURLRef url) {
    const std::string path = PathFromURL(url);
    if (path.empty() || !IsFile(path)) return nullptr;
    auto* bundle = new CFBundle;
    bundle->folder = path.substr(0, path.rfind('/'));
    bundle->executable = path;
    return bundle;
}

CFURLRef CFBundleCopyBundleURL(CFBundleRef bundle) { return bundle ? FileURL(bundle->folder, true) : nullptr; }
CFURLRef CFBundleCopyExecutableURL(CFBundleRef bundle) { return bundle ? FileURL(bundle->executable, false) : nullptr; }
CFURLRef CFBundleCopyResourcesDirectoryURL(CFBundleRef bundle) {
    return bundle ? FileURL(bundle->folder + "/Resources", true) : nullptr;
}
CFURLRef CFBundleCopyBuiltInPlugInsURL(CFBundleRef bundle) {
    return bundle && IsFile(bundle->folder + "/PlugIns") ? FileURL(bundle->folder + "/PlugIns", true) : nullptr;
}

CFURLRef CFBundleCopyResourceURL(CFBundleRef bundle, CFStringRef name, CFStringRef type, CFStringRef subfolder) {
    if (!bundle || !name) return nullptr;
    std::string file = UTF8FromCFString(name);
    if (type) file += '.' + UTF8FromCFString(type);
    if (subfolder) file = UTF8FromCFString(subfolder) + '/' + file;
    for (const char* language : {"/English.lproj/", "/"}) {
        const std::string path = bundle->folder + "/Resources" + language + file;
        if (IsFile(path)) return FileURL(path, std::filesystem::is_directory(path));
    }
    return nullptr;
}

CFTypeRef CFBundleGetValueForInfoDictionaryKey(CFBundleRef bundle, CFStringRef key) {
    const bool isHelp = bundle && UTF8FromCFString(key) == "CFBundleHelpBookName";
    return isHelp ? CFSTR("Umbrane Help") : nullptr;
}

Boolean CFBundleLoadExecutable(CFBundleRef bundle) {
    if (bundle && !bundle->library) bundle->library = dlopen(bundle->executable.c_str(), RTLD_NOW | RTLD_LOCAL);
    return bundle && bundle->library;
}
void* CFBundleGetFunctionPointerForName(CFBundleRef bundle, CFStringRef name) {
    return CFBundleLoadExecutable(bundle) ? dlsym(bundle->library, UTF8FromCFString(name).c_str()) : nullptr;
}

std::string ShippedFile(std::string_view name) {
    if (ProgramFolder().empty()) return {};
    for (const char* language : {"/English.lproj/", "/"}) {
        std::string path = ProgramFolder() + "/Resources" + language + std::string(name);
        if (IsFile(path)) return path;
    }
    return {};
}

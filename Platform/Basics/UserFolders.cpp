/*
 * Turns a folder's type into a path, taken from the environment, the user's account and the
 * desktop's settings, and creates the folder on request. FolderPath makes the choice; FindFolder
 * and FSFindFolder turn its path into a volume with a directory number, or into an FSRef. An
 * unknown type gives an empty path.
 */
#include "Platform/Basics/UserFolders.h"

#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Mounts.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <pwd.h>
#include <unistd.h>

namespace {

// Only an absolute path counts. A variable that is unset, empty or relative gives an empty string,
// which callers take as a sign to use the standard place.
std::string Environment(const char* name) {
    const char* value = std::getenv(name);
    return value && *value == '/' ? CleanPath(value) : std::string();
}

// The user's own place for documents, pictures or the desktop, as the desktop's settings name it.
std::string UserFolder(const std::string& home, const std::string& key, const std::string& standard) {
    std::ifstream settings(
        (Environment("XDG_CONFIG_HOME").empty() ? home + "/.config" : Environment("XDG_CONFIG_HOME")) +
        "/user-dirs.dirs");
    // If the settings can't be opened, the loop doesn't run and the standard name stands.
    for (std::string line; std::getline(settings, line);) {
        const std::string begin = "XDG_" + key + "_DIR=\"";
        if (!line.starts_with(begin) || !line.ends_with('"')) continue;
        // What lies between the quotes: a line with "$HOME/Papers" gives $HOME/Papers, and the
        // next step puts the home folder in front of /Papers.
        std::string path = line.substr(begin.size(), line.size() - begin.size() - 1);
        if (path.starts_with("$HOME")) path = home + path.substr(5);
        // A value that is still not absolute is passed over, and the search goes on to later
        // lines.
        if (path.starts_with('/')) return CleanPath(path);
    }
    return home + '/' + standard;
}

} // namespace

std::string FolderPath(OSType folderType, bool create) {
    std::string home = Environment("HOME");
    if (home.empty()) {
        const passwd* user = getpwuid(getuid());
        home = user && user->pw_dir ? user->pw_dir : "/";
    }
    // The standard part starts with a slash because it is joined straight to the home folder.
    const auto choose = [&](const char* variable, const char* standard) {
        const std::string chosen = Environment(variable);
        return chosen.empty() ? home + standard : chosen;
    };
    std::string path;
    switch (folderType) {
    case kTemporaryFolderType: // in the common one others could have made it first
        path = choose("XDG_CACHE_HOME", "/.cache") + "/umbrane/temporary";
        break;
    case kDocumentsFolderType:
        path = UserFolder(home, "DOCUMENTS", "Documents");
        break;
    case kDesktopFolderType:
        path = UserFolder(home, "DESKTOP", "Desktop");
        break;
    case kPreferencesFolderType:
        path = choose("XDG_CONFIG_HOME", "/.config") + "/umbrane";
        break;
    case kApplicationSupportFolderType:
        path = choose("XDG_DATA_HOME", "/.local/share");
        break;
    case kCurrentUserFolderType:
        return home;
    default:
        return {};
    }
    std::error_code error;
    // create_directories is true only when it made the folder now, so one that was there already
    // keeps its permissions.
    if (create && Answers(path) && std::filesystem::create_directories(path, error) &&
        folderType == kTemporaryFolderType)
        std::filesystem::permissions(path, std::filesystem::perms::owner_all, error);
    return path;
}

std::string PicturesFolder() { return UserFolder(FolderPath(kCurrentUserFolderType), "PICTURES", "Pictures"); }
std::string DownloadsFolder() { return UserFolder(FolderPath(kCurrentUserFolderType), "DOWNLOAD", "Downloads"); }

std::string SystemTemporaryFolder() {
    std::error_code isMissing;
    const std::filesystem::path folder = std::filesystem::temp_directory_path(isMissing);
    return isMissing ? "/tmp" : folder.string();
}

OSErr FindFolder(int16_t, OSType folderType, Boolean create, int16_t* vRefNum, int32_t* dirID) {
    const std::string path = FolderPath(folderType, create);
    // Whatever goes wrong here, the caller sees fnfErr; FSFindFolder passes on the error of
    // RefFromPath instead.
    const bool isThere = !path.empty() && Answers(path) && FolderFromPath(path, vRefNum, dirID) == noErr;
    return isThere ? noErr : fnfErr;
}

OSErr FSFindFolder(int16_t, OSType folderType, Boolean create, FSRef* ref) {
    const std::string path = FolderPath(folderType, create);
    return Answers(path) ? RefFromPath(path, ref) : OSErr{fnfErr};
}

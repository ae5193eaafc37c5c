/*
 * Finds the templates in the shipped folder and in the current user folder, and recognises them by
 * path. The list is read from disk on each call, and the lookups for is_template and
 * recorded_template go through it, so a backup left out there counts as no template for them
 * either.
 */
#include "Source/Workspaces/Templates.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/FileIO/Backups.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace fs = std::filesystem;

namespace {

bool IsTemplate(const FolderEntry& entry) {
    const std::string extension = fs::path(entry.name).extension();
    return !entry.isFolder && !entry.name.starts_with('.') &&
           (strcasecmp(extension.c_str(), ".rif") == 0 || strcasecmp(extension.c_str(), ".riff") == 0);
}

// A template that was saved anew has its backup beside it.
bool IsBackupOf(const fs::path& file, const fs::path& saved) {
    const fs::path stem = backup_stem(saved);
    return file.parent_path() == stem.parent_path() &&
           compare_filename_for_iterations(PStr(file.filename().string()), PStr(stem.filename().string()));
}

std::string UsersFolder() {
    const std::string folder = ContentsManager::GetInstance()->PathOf(ContentDomain::User, ContentType::Templates);
    std::error_code error; // without the folder there are only the shipped ones
    // Makes the last folder of the path only; one that exists is no error.
    fs::create_directory(folder, error);
    return folder;
}

} // namespace

ChooserPlace place_of_templates() { return {ContentsManager::DefaultFileName(ContentType::Templates), UsersFolder()}; }

// Compares the folder's own name and the folder two levels up, but not the workspace between them.
// W/One/T and W/Two/T match. A folder that does not exist has no canonical path and gives false.
bool holds_users_templates(const std::string& folder) {
    std::error_code error;
    const fs::path asked = fs::canonical(folder, error), current = fs::canonical(UsersFolder(), error);
    return !asked.empty() && asked.filename() == current.filename() &&
           asked.parent_path().parent_path() == current.parent_path().parent_path();
}

std::vector<std::string> template_files() {
    std::vector<fs::path> found;
    for (const std::string& folder :
         {ShippedFile(ContentsManager::DefaultFileName(ContentType::Templates)), UsersFolder()}) {
        std::vector<FolderEntry> entries;
        ListFolder(folder, &entries);
        for (const FolderEntry& entry : entries)
            if (IsTemplate(entry)) found.push_back(fs::path(folder) / entry.name);
    }
    // The test looks at a copy, because erase_if moves elements within found while it runs.
    std::erase_if(found, [all = found](const fs::path& file) {
        return std::ranges::any_of(all, [&](const fs::path& other) { return IsBackupOf(file, other); });
    });
    std::ranges::sort(found, [](auto& a, auto& b) { return strcasecmp(a.stem().c_str(), b.stem().c_str()) < 0; });
    return {found.begin(), found.end()};
}

// Compares the files themselves, so another spelling of the same path matches too.
bool is_template(const std::string& path) {
    return std::ranges::any_of(template_files(), [&path](const std::string& file) {
        std::error_code error;
        return fs::equivalent(file, path, error);
    });
}

std::string recorded_template(const std::string& path) {
    std::error_code error;
    if (fs::exists(path, error)) return is_template(path) ? path : std::string();
    const fs::path wanted = path;
    if (wanted.parent_path().filename() != ContentsManager::DefaultFileName(ContentType::Templates)) return {};
    const std::vector<std::string> files = template_files();
    const auto found =
        std::ranges::find(files, wanted.filename(), [](const fs::path& file) { return file.filename(); });
    return found == files.end() ? std::string() : *found;
}

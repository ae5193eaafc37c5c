// Folders as zip archives, and folders that are there either whole or not at all.
#pragma once

#include <filesystem>
#include <functional>

struct Compression {
    // What is in the folder stands at the archive's top, but for one file: another takes its place. An older archive
    // stays when this fails.
    static bool Compress(const std::filesystem::path& source, const std::filesystem::path& archive,
                         const std::filesystem::path& in_place_of_same_name);
    // Refuses archives with links, with entries that lead out of the destination, and those that there is no room for.
    // The user can stop it.
    static bool Decompress(const std::filesystem::path& archive, const std::filesystem::path& destination);
};

// Has a new folder filled under a name that no workspace can have, and then renames it.
bool make_whole_folder(const std::filesystem::path& folder,
                       const std::function<bool(const std::filesystem::path&)>& fill);
bool remove_whole_folder(const std::filesystem::path& folder);

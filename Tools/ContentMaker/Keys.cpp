/*
 * Lists the shipped files and makes a PKEY record with a digest for each, under the key by which
 * the file is known. Layouts come first, then brush variants, then the loose files of the resource
 * folder, and last the patterns and nozzles. That order sets the ids and also decides how a file
 * is digested.
 */
#include "Tools/ContentMaker/Keys.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Digest.h"
#include "Source/Workspaces/ContentDigests.h"

#include <stdexcept>

std::vector<Record> key_records(const std::string& resources) {
    std::vector<KeyedFile> files = LayoutFiles(resources + "/Layouts");
    for (KeyedFile& variant : VariantFiles(resources + "/Brushes/Umbrane Brushes"))
        files.push_back(std::move(variant));
    std::vector<FolderEntry> libraries;
    ListFolder(resources, &libraries);
    // Folders are passed over, as are files of keys.
    for (const FolderEntry& library : libraries)
        if (!library.isFolder && !library.name.ends_with(".keys"))
            files.push_back({MacRomanFromUTF8(library.name), resources + '/' + library.name});

    // The files listed up to here get a stride of 0, the two after it kLibraryStride. Each pass
    // below adds one record, so records.size() is the index of the current file.
    const size_t whole_files = files.size();
    files.push_back({"Umbrane.patterns", resources + "/Patterns/Umbrane.patterns"});
    files.push_back({"Umbrane.nozzles", resources + "/Nozzles/Umbrane.nozzles"});

    std::vector<Record> records;
    for (const KeyedFile& file : files) {
        const OwnedHandle digest(
            create_key_from_file(file.path.c_str(), records.size() < whole_files ? 0 : kLibraryStride));
        if (!digest) throw std::runtime_error(file.path + ": cannot be read");
        const std::span<const uint8_t> bytes = HandleBytes(digest.get());
        const auto id = static_cast<int16_t>(records.size() + 1);
        records.push_back({'PKEY', id, file.key, {bytes.begin(), bytes.end()}});
    }
    return records;
}

/*
 * Packs the current workspace's folder into a zip archive and unpacks such archives as new
 * workspaces. A folder is filled, or removed, under a name set aside beside its place, so that a
 * rename makes it appear or vanish whole. Export packs a changed copy of the settings instead of
 * the user's own. Import picks a free name, unpacks, clears the places from the new settings and
 * rebuilds the menu; selecting the workspace is a separate step.
 */
#include "Source/Workspaces/WorkspaceArchive.h"

#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/FileDialogs.h"
#include "Source/Dialogs/Progress.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/FileIO/Backups.h"
#include "Source/FileIO/RememberedFolders.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/VuvudAzo/BLWindow.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/WorkspaceManager.h"

#include <fstream>
#include <sys/stat.h>
#include <zip.h>

namespace fs = std::filesystem;

namespace {

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;

constexpr OSType kArchiveType = 'UWS ';
constexpr int16_t kPrompts = 1005, kImportPrompt = 13, kExportPrompt = 14;

// Archives made on Unix keep the file mode in the upper 16 bits of the attributes.
bool is_link(zip_t* archive, zip_uint64_t index) {
    zip_uint8_t system = 0;
    zip_uint32_t attributes = 0;
    zip_file_get_external_attributes(archive, index, 0, &system, &attributes);
    return system == ZIP_OPSYS_UNIX && S_ISLNK(attributes >> 16);
}

// How much of an archive is unpacked. False when the user stops it, or when there is more than it says itself.
struct UnpackingProgress {
    uint64_t size = 0, done = 0;
    // If the archive states 100 bytes, blocks of 60 and 50 make 110 and end the unpacking. With a
    // size of 0 the first comparison fails already, so nothing is divided by 0.
    bool Add(zip_int64_t bytes) {
        done += static_cast<uint64_t>(bytes);
        return done <= size && !wk_fraction(static_cast<double>(done) / static_cast<double>(size), true);
    }
};

uint64_t unpacked_size(zip_t* archive) {
    uint64_t size = 0;
    for (zip_int64_t i = 0; i < zip_get_num_entries(archive, 0); ++i)
        if (zip_stat_t entry; zip_stat_index(archive, static_cast<zip_uint64_t>(i), 0, &entry) == 0) size += entry.size;
    return size;
}

// Refuses links, and names that would lead out of the destination. A name that ends in a slash has
// no file part, so just its folders are made.
bool extract(zip_t* archive, zip_uint64_t index, const fs::path& destination, UnpackingProgress& progress) {
    const char* stored = zip_get_name(archive, index, 0);
    if (!stored || is_link(archive, index)) return false;
    const fs::path name = stored;
    if (name.is_absolute() || std::find(name.begin(), name.end(), "..") != name.end()) return false;
    std::error_code error;
    fs::create_directories((destination / name).parent_path(), error);
    if (error || !name.has_filename()) return !error;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> entry(zip_fopen_index(archive, index, 0), zip_fclose);
    if (!entry) return false;
    std::ofstream out(destination / name, std::ios::binary);
    char block[1 << 16];
    zip_int64_t got = 0;
    while (out && (got = zip_fread(entry.get(), block, sizeof block)) > 0 && progress.Add(got))
        out.write(block, got);
    // A read error leaves -1 in got, and a stop by the progress leaves the size of the last block.
    // The flush brings out write errors that were still buffered.
    return got == 0 && out.flush();
}

// Empty. Its name begins with a blank, which that of a workspace never does. Not every disk takes one at the end.
fs::path place_aside(const fs::path& folder) {
    // It lies beside the folder so that a rename can move one to the other. Callers use it before
    // their work for an empty place, and after it to clear what is left.
    const fs::path aside = folder.parent_path() / " unfinished";
    std::error_code error;
    fs::remove_all(aside, error);
    return aside;
}

} // namespace

// Folders get entries of their own, so empty ones are kept. On a failure the archive is discarded
// unwritten.
bool Compression::Compress(const fs::path& source, const fs::path& path, const fs::path& in_place_of_same_name) {
    Archive archive(zip_open(path.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr), zip_discard);
    if (!archive) return false;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(source, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().lexically_relative(source);
        if (entry->is_directory(error)) {
            if (zip_dir_add(archive.get(), name.c_str(), ZIP_FL_ENC_GUESS) < 0) return false;
            continue;
        }
        // The name is relative to the source, so only a file at its top is replaced, not one of
        // the same name in a subfolder.
        const fs::path& from = name == in_place_of_same_name.filename() ? in_place_of_same_name : entry->path();
        zip_source_t* file = zip_source_file(archive.get(), from.c_str(), 0, 0);
        // The archive takes over the source only when the adding succeeds; otherwise it has to be
        // freed here.
        if (!file || zip_file_add(archive.get(), name.c_str(), file, ZIP_FL_ENC_GUESS) < 0)
            return zip_source_free(file), false;
    }
    // The files are read during the closing, so they must exist until then, the replacement among
    // them.
    if (error || zip_close(archive.get()) != 0) return false;
    static_cast<void>(archive.release()); // closing has freed it
    return true;
}

bool Compression::Decompress(const fs::path& path, const fs::path& destination) {
    constexpr int16_t kUnpacking = 846;
    const ProgressScope scope(kUnpacking);
    const Archive archive(zip_open(path.c_str(), ZIP_RDONLY, nullptr), zip_discard);
    if (!archive) return false;
    UnpackingProgress progress{unpacked_size(archive.get())};
    std::error_code error;
    // Tested before anything is written. When the disk does not tell its room, the unpacking is
    // tried all the same.
    const fs::space_info room = fs::space(destination, error);
    if (!error && room.capacity > 0 && room.available < progress.size) return false;
    for (zip_int64_t i = 0; i < zip_get_num_entries(archive.get(), 0); ++i)
        if (!extract(archive.get(), static_cast<zip_uint64_t>(i), destination, progress)) return false;
    return true;
}

// Does not touch a folder that exists. The rename comes only after fill has succeeded, so a
// half-filled folder never gets the final name; the last call clears it away.
bool make_whole_folder(const fs::path& folder, const std::function<bool(const fs::path&)>& fill) {
    const fs::path aside = place_aside(folder);
    std::error_code error;
    const bool filled = !fs::exists(folder, error) && fs::create_directory(aside, error) && fill(aside);
    if (filled) fs::rename(aside, folder, error);
    place_aside(folder);
    return filled && !error;
}

bool remove_whole_folder(const fs::path& folder) {
    std::error_code error;
    // If the rename fails, the folder stays complete under its name and the answer is false.
    fs::rename(folder, place_aside(folder), error);
    place_aside(folder);
    return !error;
}

void CWorkspaceManager::ExportWorkspace() {
    FSSpec file;
    if (!SerializeCurrentWorkspace() ||
        !PSaveFileDialog(&file, PStr(IndexedString(kPrompts, kExportPrompt)), PStr(std::string(current) + ".uws"),
                         DoUpdateEvent, nullptr, kArchiveType, &SavedSFState::GetInstance()->WorkspaceArchives))
        return;
    // The archive is for others, who need not know which pictures its painter has, and where.
    const std::string settings = ContentsManager::DefaultFileName(ContentType::Settings);
    // The copy keeps the settings' file name, by which Compress recognises the file to replace.
    const std::string folder = PathOf(current.UTF8()), shared = FolderPath(kTemporaryFolderType) + '/' + settings;
    const bool is_ready = CopyFile(folder + '/' + settings, shared) == noErr;
    if (is_ready) forget_places_of_settings(shared);
    const FileOfUser archive(PathFromSpec(file));
    if (!is_ready || !archive || !Compression::Compress(folder, PathFromSpec(file), shared))
        workspace_alert(WorkspaceMessage::NotExported);
    // Only now, as Compress reads the copy up to its end.
    DeleteFile(shared);
}

// Without an archive given, the user chooses one. The answer in name is the new folder's, which
// can differ from the archive's.
bool CWorkspaceManager::ImportWorkspace(std::string& name, const FSSpec* archive) {
    constexpr int kMostAlike = 998;
    FSSpec chosen;
    OSType type = 0;
    if (!archive && !POpenFileDialog(&chosen, type, PStr(IndexedString(kPrompts, kImportPrompt)), 1, &kArchiveType,
                                     DoUpdateEvent, nullptr, &SavedSFState::GetInstance()->WorkspaceArchives))
        return false;
    const fs::path path = PathFromSpec(archive ? *archive : chosen);
    std::string base = path.stem();
    // Signs that some systems forbid in file names become underscores: My:Set? turns into My_Set_.
    std::ranges::replace_if(
        base, [](char c) { return std::strchr("\\:*?\"<>|\r\n", c); }, '_');
    if (!TQzStringUTF8::FromUTF8(base).IsFolderNameCompliant()) base = '_' + base + '_';
    name = base;
    std::error_code error;
    // If Sketch exists, Sketch1 is tried, then Sketch2, up to 998. Should all be taken,
    // make_whole_folder refuses the last one.
    for (int number = 1; number <= kMostAlike && fs::exists(PathOf(name), error); ++number)
        name = base + std::to_string(number);
    if (!make_whole_folder(PathOf(name), [&](const fs::path& place) { return Compression::Decompress(path, place); })) {
        // A user who has stopped the unpacking himself gets no alert.
        if (!aborted) workspace_alert(WorkspaceMessage::NotImported);
        return false;
    }
    forget_places_of_settings(PathOf(name) + '/' + ContentsManager::DefaultFileName(ContentType::Settings));
    BuildMenu();
    return true;
}

void CWorkspaceManager::ImportWorkspace(const FSSpec* archive) {
    // The palettes that the brush creator has put away belong to the workspace that is left.
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    BLEventHandler* creator = area ? area->vuvudAzoHandler.get() : nullptr;
    if (creator) creator->deactivate_brush_lab_ui();
    std::string name;
    if (ImportWorkspace(name, archive) && SelectWorkspaceByName(name))
        remove_missing_files_from_recent_documents_list();
    // Runs after a cancelled or failed import as well, since the palettes were put away before the
    // outcome was known.
    if (creator) creator->activate_event(true, true);
}

void CWorkspaceManager::CMDImportWorkspace(const CMDParams&) { GetInstance()->ImportWorkspace(nullptr); }
void CWorkspaceManager::CMDExportWorkspace(const CMDParams&) { GetInstance()->ExportWorkspace(); }

/*
 * Keeps up to five recent documents in memory and mirrors them in a settings record and in the
 * File menu. add_recent_documents_list_to_menu comes first, because reading replaces whatever the
 * list holds. Later edits change `documents` and call Changed, which writes the record and
 * rebuilds the menu items. An item leads back to its document by its distance from first_item, so
 * the menu and the list must keep the same order. Folders are stored as volume name and number and
 * become paths only on demand.
 */
#include "Source/Shell/RecentDocuments.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/MenuNames.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Program/SharedMenus.h"

#include <filesystem>

int16_t current_recent_document = -1;

namespace {

constexpr size_t kMostDocuments = 5;

std::vector<RecentDocument> documents;
int16_t first_item = 0; // in the File menu, a line; 0 while the list is not shown

// --- The stored list, big-endian: how many, then the folders, then the names. A name that Mac Roman lacks letters for
// stands once more behind its short form, in UTF-8.

constexpr size_t kFolders = 2, kFolderSize = 36, kVolumeSize = 32, kNames = 182, kNameSize = 255, kListSize = 1458;

void ReadList() {
    documents.clear();
    const auto is_lost = [](const RecentDocument& document) {
        return PathOfNode(static_cast<uint32_t>(document.folder.folder)).empty();
    };
    const std::vector<uint8_t> record = LoadRecord(kRecentDocumentsType, kRecentDocumentsID, kListSize);
    const size_t count = record.empty() ? 0 : GetBig<uint16_t>(record.data());
    // A sixth name would reach past the end of the record, so a larger count leaves the list
    // empty.
    if (count > kMostDocuments) return;
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* folder = record.data() + kFolders + i * kFolderSize;
        const uint8_t* name = record.data() + kNames + i * kNameSize;
        // One impossible length spoils the whole list, not just its entry. 254 is the longest that
        // fits behind the length byte.
        if (name[0] == 0 || name[0] >= kNameSize) return documents.clear();
        RecentDocument& document = documents.emplace_back();
        SetPascal(document.folder.volumeName, TextOf(folder), kVolumeSize - 1);
        document.folder.folder = GetBig<int32_t>(folder + kVolumeSize);
        document.name = TextOf(name);
        const uint8_t* full_name = name + 1 + name[0];
        // What follows the short name counts as the full name only if it ends within the slot and
        // shortens to exactly that name. Otherwise the full name is made from the Mac Roman one.
        const bool has_full_name =
            full_name + *full_name < name + kNameSize && ShortFileName(TextOf(full_name)) == document.name;
        document.full_name = has_full_name ? TextOf(full_name) : UTF8FromMacRoman(document.name);
    }
    std::erase_if(documents, is_lost); // they lay in a temporary folder of an earlier run
}

void WriteList() {
    std::vector<uint8_t> record(kListSize);
    PutBig<uint16_t>(record.data(), static_cast<uint16_t>(documents.size()));
    for (size_t i = 0; i < documents.size(); ++i) {
        uint8_t* folder = record.data() + kFolders + i * kFolderSize;
        SetPascal(folder, TextOf(documents[i].folder.volumeName), kVolumeSize - 1);
        PutBig<int32_t>(folder + kVolumeSize, documents[i].folder.folder);
        uint8_t* name = record.data() + kNames + i * kNameSize;
        SetPascal(name, documents[i].name, kNameSize - 1);
        // For "harbour.rif", 11 letters, room is 255 - 1 - 11 = 243, and a full name of up to 242
        // bytes fits with its own length byte. A longer one is left out, not cut, since a cut name
        // might no longer shorten to the stored one.
        const size_t room = kNameSize - 1 - name[0];
        if (documents[i].full_name.size() < room && documents[i].full_name != UTF8FromMacRoman(documents[i].name))
            SetPascal(name + 1 + name[0], documents[i].full_name, room - 1);
    }
    WriteRecord(kRecentDocumentsType, kRecentDocumentsID, record, "Recent Documents");
}

// --- The menu

void ShowList() {
    constexpr int kBelow = 2; // a line and Quit
    const std::string openRecent = "7297CF69-9FFB-40D4-9E3B-5D5BC66B98C6";
    if (!file_menu) return;
    const auto end = [] { return static_cast<int16_t>(CountMenuItems(file_menu) - kBelow); };
    // Deletes from the bottom up to and including the list's own line. This relies on the list
    // standing directly above the last two items, and on no other items being added or removed
    // above it since it was shown.
    while (first_item && end() >= first_item)
        DeleteMenuItem(file_menu, end());
    first_item = 0;
    if (documents.empty()) return;
    InsertMenuItem(file_menu, PStr("(-"), end());
    // With 12 items before, end() was 10 and the line became item 11 of 13; end() now gives 11.
    // The documents follow from 12 on.
    first_item = end();
    for (const std::string& title : recent_document_titles()) {
        // InsertMenuItem reads characters such as "(" and "/" as instructions, so the item starts
        // blank and gets its title by a call that takes the text literally.
        InsertMenuItem(file_menu, PStr(" "), end());
        SetMenuItemTextWithCFString(file_menu, end(), TQzStringUTF8::FromUTF8(title).GetCFStringRef());
        SetMenuItemGuid(file_menu, end(), openRecent);
    }
}

void Changed() {
    WriteList();
    ShowList();
}

SavedDirectory SavedFolder(int16_t vRefNum, int32_t dirID) {
    // The volume number changes sign here, -1 to 1, and find_recent_document changes it back.
    const SFDirectory folder{dirID, static_cast<int16_t>(-vRefNum)};
    SavedDirectory saved;
    put_saved_directory(&folder, &saved);
    return saved;
}

bool SameFolder(const SavedDirectory& a, const SavedDirectory& b) {
    return a.folder == b.folder && TextOf(a.volumeName) == TextOf(b.volumeName);
}

} // namespace

const std::vector<RecentDocument>& recent_documents() { return documents; }

// A menu asks no disk: it may be a lost network folder.
static std::string PathOf(const RecentDocument& document) {
    const SavedDirectory& place = document.folder;
    std::string disk = UTF8FromMacRoman(TextOf(place.volumeName)), folder;
    if (disk.ends_with(':')) disk.pop_back();
    for (const Mount& mount : Mounts())
        if (VolumeName(mount.number) == disk)
            folder = place.folder == fsRtDirID ? mount.path : PathOfNode(static_cast<uint32_t>(place.folder));
    // A root folder "/" already ends in the slash, and without a folder the bare name must not
    // look like a path from the root.
    return folder + (folder.empty() || folder == "/" ? "" : "/") + document.full_name;
}

std::string recent_document_path(size_t index) {
    Mounts(true);
    // The index isn't checked; callers must keep it below the size of the list.
    return PathOf(documents[index]);
}

std::vector<std::string> recent_document_titles() {
    constexpr uint32_t kLongestName = 25;
    std::vector<std::string> paths, titles;
    Mounts(true); // a disk may have come or gone
    std::ranges::transform(documents, std::back_inserter(paths), PathOf);
    const std::vector<std::string> folders = folders_that_tell(paths);
    for (size_t i = 0; i < paths.size(); ++i) {
        // In a path without a slash, rfind gives npos, and npos + 1 is 0, so the whole text is the
        // name.
        TQzStringUTF8 name = TQzStringUTF8::FromUTF8(paths[i].substr(paths[i].rfind('/') + 1));
        shortenFileName(name, kLongestName);
        titles.push_back(name.UTF8() + folders[i]);
    }
    return titles;
}

bool find_recent_document(size_t index, FSSpec* file) {
    if (index >= documents.size()) return false;
    const RecentDocument& document = documents[index];
    SFDirectory folder;
    if (get_saved_directory(&folder, &document.folder) != noErr || !folder.volume) return false;
    const OSErr error = FSMakeFSSpec(static_cast<int16_t>(-folder.volume), folder.folder, PStr(document.name), file);
    // Only the file is missing, not its folder: the FSSpec is filled in by hand and the answer is
    // still true. Callers that need the file itself must check for it.
    if (error != fnfErr) return error == noErr;
    *file = {file->vRefNum, file->parID};
    SetPascal(file->name, document.name, sizeof file->name - 1);
    // copy writes no closing zero; it comes from the assignment above, which cleared the rest of
    // the FSSpec.
    document.full_name.copy(file->realName, sizeof file->realName - 1);
    return true;
}

int16_t recent_document_of_item(int16_t menuItem) {
    // With the line at item 11, item 12 gives 0, the newest document; the line itself gives -1 and
    // isn't listed.
    const int index = menuItem - first_item - 1;
    const bool listed = first_item && index >= 0 && static_cast<size_t>(index) < documents.size();
    return static_cast<int16_t>(listed ? index : -1);
}

void add_recent_documents_list_to_menu() {
    ReadList();
    ShowList();
}

void add_file_to_recent_documents_list(int16_t vRefNum, int32_t dirID, const unsigned char* name) {
    if (!name[0]) return;
    RecentDocument added{SavedFolder(vRefNum, dirID), std::string(TextOf(name).substr(0, kNameSize - 1))};
    FSSpec file;
    const bool exists = FSMakeFSSpec(vRefNum, dirID, name, &file) == noErr;
    added.full_name = exists ? file.realName : UTF8FromMacRoman(added.name);
    const auto isThis = [&](const RecentDocument& document) {
        return SameFolder(document.folder, added.folder) &&
               IdenticalString(PStr(document.name), PStr(added.name), nullptr) == 0;
    };
    // Already on top, so neither the record nor the menu needs to be written again.
    if (!documents.empty() && isThis(documents.front())) return;
    std::erase_if(documents, isThis);
    documents.insert(documents.begin(), added);
    if (documents.size() > kMostDocuments) documents.pop_back();
    Changed();
}

bool compare_filename_for_iterations(const unsigned char* stored, const unsigned char* name) {
    std::string_view rest = TextOf(stored);
    if (!rest.starts_with(TextOf(name))) return false;
    rest.remove_prefix(name[0]);
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    // For "harbour", "harbour_012.rif" matches, but "harbour2.rif" and "harbour_12.rif" don't.
    // Whatever follows the three digits isn't looked at.
    return rest.empty() || rest[0] == '.' ||
           (rest.size() >= 4 && rest[0] == '_' && std::ranges::all_of(rest.substr(1, 3), isDigit));
}

void remove_iterations_from_recent_documents_list(int16_t vRefNum, int32_t dirID, const unsigned char* name) {
    const SavedDirectory folder = SavedFolder(vRefNum, dirID);
    const auto found = std::ranges::find_if(documents, [&](const RecentDocument& document) {
        return SameFolder(document.folder, folder) && compare_filename_for_iterations(PStr(document.name), name);
    });
    if (found == documents.end()) return;
    documents.erase(found);
    Changed();
}

void remove_current_file_from_recent_documents_list() {
    if (current_recent_document < 0 || static_cast<size_t>(current_recent_document) >= documents.size()) return;
    // The index is a position, so the list must not have changed since it was set, or another
    // document would go.
    documents.erase(documents.begin() + current_recent_document);
    current_recent_document = -1;
    Changed();
}

void remove_missing_files_from_recent_documents_list() {
    // Backwards, so that erasing one doesn't move those still to be checked.
    for (size_t i = documents.size(); i-- > 0;) {
        FSSpec file;
        std::error_code error;
        // With an error code, exists returns false instead of throwing, so a file that can't be
        // examined goes as well.
        if (!find_recent_document(i, &file) || !std::filesystem::exists(PathFromSpec(file), error))
            documents.erase(documents.begin() + static_cast<std::ptrdiff_t>(i));
    }
    Changed();
}

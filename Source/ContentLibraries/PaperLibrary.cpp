/*
 * Keeps one library file of papers open, and replaces it, adds to it and marks it as changed.
 * Another library is looked into before it takes the place of the open one, so a file that can't
 * be opened or holds no papers changes nothing. Papers come in through store_paper, which also
 * leaves a marker record in the file. From that mark do_paper_library knows whether to ask the
 * user before the library gives way.
 */
#include "Source/ContentLibraries/PaperLibrary.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PreviousLibraries.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Workspaces/ContentsManager.h"

std::string grain_file_name;
bool grain_old_style = false;

namespace {

bool grain_modified = false; // the open library is no longer as it came

constexpr ResType kPaper = 'KVPG', kModified = 'MODI';
enum Message : int16_t { kNotOpened = 14, kNoPapers = 143, kNotAdded = 562 };

ResourceFile& library() { return *ContentsManager::GetInstance()->GetPaperTextures(); }

bool holds(int16_t file, ResType type) {
    // Count1Resources looks only into the current resource file, so this one is made current for
    // the call.
    const ResFileScope papers(file);
    return Count1Resources(type) > 0;
}

bool refuse(Message message, const std::string& name) {
    ParamText(nullptr, nullptr, nullptr, PStr(name));
    stop_alert(message);
    return false;
}

} // namespace

int16_t GetGrainRsrcid() { return library().GetFRefNum(); }

bool open_grain_file(const LibraryPlace& place) {
    const std::string standard = ContentsManager::DefaultFileName(ContentType::Papers);
    const int16_t file = open_library_rsrc_file(place);
    if (file == -1) return refuse(kNotOpened, place.name);
    // When the place is the library that is already open, its own reference number comes back. It
    // must then be neither closed nor copied over itself.
    const bool own = file == GetGrainRsrcid(), in_grey = holds(file, kPaper);
    const bool usable = in_grey || holds(file, kColouredPaper);
    if (!own) CloseResFile(file);
    if (!usable) return refuse(kNoPapers, place.name);
    if (!own && !replace_user_library(library(), standard, place)) return refuse(kNotOpened, place.name);
    // A library with both kinds of records counts as grey.
    grain_old_style = !in_grey;
    // The marker is in the file, so changes from before a restart still count. The reference
    // number is asked for anew, now that the library may have been replaced.
    grain_modified = holds(GetGrainRsrcid(), kModified);
    grain_file_name = place.name;
    changed_mask |= ChangedSetting::Paper;
    return true;
}

bool init_papers() {
    const std::string name = ContentsManager::DefaultFileName(ContentType::Papers);
    if (library().Open(PStr(name), ContentDomain::User) != noErr ||
        !open_grain_file({name, library().GetVolRefNum(), library().GetDirID()}))
        return false;
    update_library_selector(LibraryKind::Papers);
    return true;
}

void change_paper_lib() {
    build_library_icons(LibraryKind::Papers, GetGrainRsrcid());
    update_library_selector(LibraryKind::Papers);
}

bool store_paper(const std::string& name, std::span<const uint8_t> record) {
    if (!store_library_item(LibraryKind::Papers, GetGrainRsrcid(), name, record)) return false;
    const int32_t nothing = 0;
    int16_t id = 1;
    // The exchange sets the flag and tells what it was, so the marker is added with the first
    // change only.
    if (!std::exchange(grain_modified, true))
        add_resource(GetGrainRsrcid(), sizeof nothing, &nothing, kModified, id, PStr(""), true);
    return true;
}

bool append_papers(const LibraryPlace& from) {
    const int16_t file = open_library_rsrc_file(from);
    if (file == -1) return refuse(kNotOpened, from.name);
    // The open library has nothing to add to itself, and must stay open.
    if (file == GetGrainRsrcid()) return true;
    std::vector<std::pair<std::string, std::vector<uint8_t>>> papers;
    // Everything is read into memory before the file is closed. Only grey records are taken.
    for (const LibraryEntry& entry : library_entries(file, kPaper))
        papers.emplace_back(entry.name, library_record(file, kPaper, entry.name));
    CloseResFile(file);
    if (papers.empty()) return refuse(kNoPapers, from.name);
    for (const auto& [name, record] : papers) {
        std::string free = name;
        // When another Chalk is there, the new one tries Chalk 2, then Chalk 3. An equal record
        // under one of these names ends the search and is just stored again, so appending the same
        // library twice makes no doubles.
        for (int number = 2; has_library_record(GetGrainRsrcid(), kPaper, free); ++number) {
            if (library_record(GetGrainRsrcid(), kPaper, free) == record) break;
            free = name + ' ' + std::to_string(number);
        }
        if (!store_paper(free, record)) return refuse(kNotAdded, from.name);
    }
    change_paper_lib();
    return true;
}

bool do_paper_library() {
    constexpr int16_t kGivesWay = 547, kLibraryTexts = 1901, kPaperLibrary = 2;
    enum : int16_t { kOpen = 1, kAppend = 3 };
    // An unchanged library gives way without a question.
    int16_t answer = kOpen;
    if (grain_modified) {
        ParamText(PStr(IndexedString(kLibraryTexts, kPaperLibrary)), PStr(grain_file_name), nullptr, nullptr);
        answer = caution_alrt(kGivesWay);
        if (answer != kOpen && answer != kAppend) return false;
    }
    FSSpec file;
    if (!library_browser(LibraryKind::Papers, file)) return false;
    const LibraryPlace place = LibraryPlace::of(file);
    return answer == kAppend ? append_papers(place) : switch_library(LibraryKind::Papers, place);
}

bool paper_library_default_proc() {
    return switch_library(LibraryKind::Papers,
                          library_in(ContentDomain::Resources, ContentsManager::DefaultFileName(ContentType::Papers)));
}

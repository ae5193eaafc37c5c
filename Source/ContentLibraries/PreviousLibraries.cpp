/*
 * Puts another file in the place of a user's library and words the question that comes before a
 * return to the default one. Both paths rest on place_to_keep, which decides whether the present
 * file deserves a copy and under which free name. replace_user_library prepares everything beside
 * the target and swaps at the last moment, so that it can go back. may_restore_default_library
 * changes no file; it only gathers what would give way and asks.
 */
#include "Source/ContentLibraries/PreviousLibraries.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Workspaces/ContentsManager.h"

#include <filesystem>

namespace {

using enum LibraryKind;

enum LibraryText : int16_t { kPrevious = 1, kOwnLibraries = 7, kStays, kIsKept };
std::string library_text(LibraryText text) {
    constexpr int16_t kLibraryTexts = 1901;
    return IndexedString(kLibraryTexts, text);
}

constexpr struct {
    LibraryKind kind;
    uint32_t number;
} kOpenCommands[] = {{Papers, 228}, {Gradients, 226}, {Weaves, 239}, {Looks, 223}, {Patterns, 229}, {Nozzles, 227}};

// Gives an empty title for a kind that is not in the table.
std::string title_of_open_command(LibraryKind kind) {
    Str255 title = {};
    for (const auto& command : kOpenCommands)
        if (command.kind == kind) get_command_title(get_guid(command.number), title);
    return UTF8FromPascal(title);
}

ContentsManager& contents() { return *ContentsManager::GetInstance(); }

LibraryPlace users_own(const std::string& name) { return library_in(ContentDomain::User, name); }

// Where the user's own library is kept when another takes its place; an earlier one may hold the only copy of what the
// user made. No name when there is nothing to keep.
LibraryPlace place_to_keep(const LibraryPlace& own) {
    std::vector<uint8_t> now, shipped;
    if (ReadFile(own.path(), &now) != noErr) return {};
    ReadFile(contents().PathOf(ContentDomain::Resources, FileNameFromMacRoman(own.name)), &shipped);
    // A file with the very bytes of the shipped one can be had again at any time, so it needs no
    // copy.
    if (now == shipped) return {};
    // Without a dot rfind gives npos, which min turns into the length: the whole name is then the
    // stem and the extension is empty.
    const size_t dot = std::min(own.name.rfind('.'), own.name.size());
    const std::string previous = library_text(kPrevious) + ' ' + own.name.substr(0, dot),
                      extension = own.name.substr(dot);
    LibraryPlace kept = own.beside(previous + extension);
    // Takes the first free name, so earlier copies are not overwritten: after "Previous Silk.abc"
    // comes "Previous Silk 2.abc".
    for (int number = 2; kept.exists(); ++number)
        kept.name = previous + ' ' + std::to_string(number) + extension;
    return kept;
}

// The file that is in use in place of the default one. Papers are copied over that.
LibraryPlace library_elsewhere(LibraryKind kind) {
    if (kind == Papers) return {};
    if (kind == Looks) return chosen_brush_looks();
    const LibraryPlace current = current_library(kind);
    // Kinds with an item type have one current file, which counts as elsewhere unless it is the
    // user's own default.
    if (get_library_item_ostype(kind))
        return current == users_own(default_library_name(kind)) ? LibraryPlace{} : current;
    PortfolioFolder& pair = library_pair(kind);
    const LibraryPlace read = place_of(pair.GetApplicationPortfolioPort()),
                       users = place_of(pair.GetUserPortfolioPort());
    // The application's file goes first when it is not the shipped one. Otherwise the user's file
    // is named, unless it is the current library.
    return !read.is_shipped() ? read : users == current ? LibraryPlace{} : users;
}

std::string title_of_folder(const std::string& path) {
    // The user's folder goes by its own title; the slash is added because the path to compare with
    // ends in one. Other folders show the last part of their path.
    return path + '/' == contents().PathOf(ContentDomain::User, "") ? title_of_own_libraries()
                                                                    : path.substr(path.rfind('/') + 1);
}

} // namespace

std::string title_of_own_libraries() { return UTF8FromMacRoman(library_text(kOwnLibraries)); }

bool may_restore_default_library(LibraryKind kind) {
    constexpr int16_t kBackToDefault = 322;
    std::string gives_way;
    const auto tell = [&](LibraryText text, const LibraryPlace& file) {
        if (file.name.empty()) return;
        const std::filesystem::path path = file.path();
        gives_way +=
            filled_text(UTF8FromMacRoman(library_text(text)), {path.filename(), title_of_folder(path.parent_path())}) +
            ' ';
    };
    // Each call adds a sentence or, for a place without a name, nothing; with neither there is
    // nothing to ask about.
    tell(kStays, library_elsewhere(kind));
    tell(kIsKept, place_to_keep(users_own(default_library_name(kind))));
    if (gives_way.empty()) return true;
    ParamTextUTF8(0, gives_way);
    ParamTextUTF8(1, title_of_open_command(kind));
    return caution_alrt(kBackToDefault) == 1;
}

bool replace_user_library(ResourceFile& content, const std::string& name, const LibraryPlace& source) {
    const LibraryPlace own = users_own(name);
    // The backup's name is settled before anything is copied, since place_to_keep looks at the
    // file as it is now and at the names still free.
    const std::string target = own.path(), backup = place_to_keep(own).path();
    // The new copy lies in the target's own folder under a prefixed name, so the target stays
    // whole until the final move.
    const std::string fresh = std::string(target).insert(target.rfind('/') + 1, kReplacementPrefix);
    const auto open = [&] { return content.Open(PStr(name), ContentDomain::User) == noErr; };
    content.Close();
    // The order matters: each step runs only if the one before succeeded, and the user's file is
    // not touched until its backup exists.
    const bool replaced = CopyFile(source.path(), fresh) == noErr &&
                          (backup.empty() || CopyFile(target, backup) == noErr) && MoveFile(fresh, target) == noErr;
    if (replaced && open()) return true;
    DeleteFile(fresh);
    // The swap was made but the new file does not open. An empty backup means that there was no
    // file or only what ships, so deleting the target is enough; otherwise the old content is
    // copied back.
    if (replaced) backup.empty() ? DeleteFile(target) : CopyFile(backup, target);
    open(); // what ships, where there is no file
    return false;
}

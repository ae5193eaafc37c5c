/*
 * Switches the program to another brush library and lists the ones to choose from. A name is first
 * turned into a folder name, then prepare_library checks the folders on disk and makes the user's
 * own before brush_library_name and prefs.brush_library change together, so a refusal leaves both
 * as they were. The dialog, old scripts and the return to the preferred library all pass through
 * open_brush_library.
 */
#include "Source/BrushLibrary/LibraryOpening.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/OldLibraryImport.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/ListDialog.h"
#include "Source/Program/Preferences.h"

#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace {

enum Message : int16_t {
    kNone = 0,
    kNoBrushesFolder = 117,
    kNoCategory = 143,
    kNoUserFolder = 152,
    kNoLibrary = 198,
    kNoVariant = 628,
};

bool is_folder(const std::string& path) {
    std::error_code error;
    return !path.empty() && fs::is_directory(path, error);
}

// What keeps a library from being used. `detail` is named in the message.
Message prepare_library(const std::string& library, std::string& detail) {
    const std::string shipped = compute_library_path(library, ContentDomain::Resources);
    const std::string own = compute_library_path(library, ContentDomain::User);
    for (const ContentDomain domain : {ContentDomain::Resources, ContentDomain::User})
        if (const std::string folder = compute_brushes_path(domain); !is_folder(folder)) {
            // The message names the folder around the missing one: for "/a/b/c" that is "b".
            detail = fs::path(folder).parent_path().filename().string();
            return kNoBrushesFolder;
        }
    if (!is_folder(shipped) && !is_folder(own)) return kNoLibrary;
    std::error_code error;
    // The error is tested, not the result, which is also false when the folder is already there.
    // From here on a library that only ships has a user's folder too, and folders_in(own) can list
    // its categories.
    fs::create_directories(own, error);
    if (error || !CreateUserCategoryFolders(library)) return kNoUserFolder;

    const std::vector<std::string> categories = folders_in(own);
    if (categories.empty()) return kNoCategory;
    // One category with a variant is enough. When they are all empty, the message names the first.
    if (std::ranges::none_of(categories,
                             [&](const std::string& category) { return !get_variants(library, category).empty(); })) {
        detail = categories.front();
        return kNoVariant;
    }
    return kNone;
}

} // namespace

bool open_brush_library(const std::string& name, bool refresh, bool alerts) {
    const std::string library = convert_library_file_name_to_directory_name(name);
    std::string detail = name;
    if (const Message message = prepare_library(library, detail)) {
        if (alerts) {
            const PStr text(detail);
            ParamText(nullptr, text, nullptr, text);
            stop_alert(message);
        }
        return false;
    }
    update_brush_cache(); // of the library before
    brush_library_name = library;
    prefs.brush_library = library;
    if (refresh) update_brush_selector();
    return true;
}

bool select_library(const std::string& name, bool alert) {
    // Compared after conversion, so the name of an old file matches its folder. The selector isn't
    // updated in this case.
    if (convert_library_file_name_to_directory_name(name) == brush_library_name) return true;
    if (!open_brush_library(name, false, alert)) return false;
    update_brush_selector();
    return true;
}

std::vector<std::string> EnumerateBrushLibraries() {
    constexpr size_t kLongestName = 63;
    // The set drops a name found in both domains and sorts the rest. Length counts in UTF-8 bytes:
    // 40 letters "é" take 80, so that library is left out.
    std::set<std::string> libraries;
    for (const ContentDomain domain : kUsersThenShipped)
        for (std::string& library : folders_in(compute_brushes_path(domain)))
            if (UTF8FromMacRoman(library).size() <= kLongestName) libraries.insert(std::move(library));
    return {libraries.begin(), libraries.end()};
}

void do_brush_library() {
    constexpr int16_t kDialog = 541, kImport = 4;
    std::vector<std::string> libraries = EnumerateBrushLibraries();
    // When the current library isn't listed, this is the size of the list, one past its last
    // index.
    const auto current = std::ranges::find(libraries, brush_library_name) - libraries.begin();
    const int chosen = choose_from_list(kDialog, libraries, static_cast<int>(current), [&](int16_t item) {
        if (item != kImport || ImportBrushLibrary().empty()) return;
        update_brush_selector();
        libraries = EnumerateBrushLibraries();
    });
    // The index is looked up in the list as the last import left it. A negative one opens nothing.
    if (chosen >= 0) open_brush_library(libraries[static_cast<size_t>(chosen)], true, true);
}

bool is_legacy_variant(BrushKeys& brush) {
    // Opened without alerts. The library stays current even when the category or variant isn't
    // found below; `brush` then keeps its names.
    if (!is_folder(compute_library_path(brush.library, ContentDomain::Resources)) ||
        !select_library(brush.library, false))
        return false;
    const CBrushSelector& categories = *CBrushSelector::getInstance();
    const std::string category = categories.GetKey(categories.GetIndexByName(brush.category));
    if (category.empty()) return false;
    const CVariantSelector& variants = *CVariantSelector::getWorkspaceInstance(category);
    const std::string variant = variants.GetKey(variants.GetIndexByName(brush.variant));
    if (!variant.empty()) brush = {brush.library, category, variant};
    return !variant.empty();
}

void assure_umbrane6_brush_file() {
    // A failed opening leaves the preference as it is, so the next call tries again.
    if (!prefs.brush_library.empty() && prefs.brush_library != brush_library_name)
        open_brush_library(prefs.brush_library, true, true);
}

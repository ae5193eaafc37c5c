/*
 * Opens, switches and restores the content libraries, with one table entry for each of gradients,
 * weaves, patterns, nozzles and the portfolio; papers are handed to functions of their own. At the
 * start the default library of a kind is opened first, and then the file remembered in the
 * preferences goes on top of it. Gradients and weaves live in a single open resource file whose
 * number is kept in the table, while patterns and nozzles fill the two sides of a pair. The paths
 * that change a library open the new file before giving up the old one, and then refresh the
 * selector. init_libraries has to run again for another workspace, because it drops the numbers
 * left from the last.
 */
#include "Source/ContentLibraries/LibraryFiles.h"

#include "Platform/Basics/ResourceQueries.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/ContentLibraries/ChosenItems.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryBrowser.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/Nozzles.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/PreviousLibraries.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Workspaces/ContentDigests.h"
#include "Source/Workspaces/ContentsManager.h"

namespace {

using enum LibraryKind;

ContentsManager& contents() { return *ContentsManager::GetInstance(); }

// What is remembered of one kind between calls. The portfolio leaves place unused, since
// current_library asks its port instead.
struct Library {
    LibraryKind kind;
    std::string prefs_libs::*chosen; // where the path of another than the default one is remembered
    LibraryPlace place;
    // Set for gradients and weaves only; for the other kinds it stays -1, which is also what
    // library_rsrcid then answers.
    int16_t rsrcid = -1;

    std::string default_name() const { return default_library_name(kind); }
    LibraryPlace default_in(ContentDomain domain) const { return library_in(domain, default_name()); }
};
Library libraries[] = {
    {Gradients, &prefs_libs::gradients}, {Weaves, &prefs_libs::weaves},       {Patterns, &prefs_libs::patterns},
    {Nozzles, &prefs_libs::nozzles},     {Portfolio, &prefs_libs::portfolio},
};
// The result of the search is not tested, so the kind must be one of the five in the table.
// Callers deal with papers, looks and selections before they come here.
Library& library_of(LibraryKind kind) { return *std::ranges::find(libraries, kind, &Library::kind); }
bool is_pair(LibraryKind kind) { return kind == Patterns || kind == Nozzles; }

// Answers false so that a failing step can report and return in one expression.
bool refuse(LibraryMessage message) {
    library_alert(message);
    return false;
}

// The message comes up only when the path cannot be resolved or the key does not match, and its
// answer then becomes the result.
bool is_as_shipped(const LibraryPlace& file, int32_t stride) {
    FSRef ref;
    return (RefFromPath(file.path(), &ref) == noErr && CheckFileKey(PStr(file.name), &ref, stride)) ||
           say_content_damaged();
}

// --- Gradients and weaves

ResourceFile& user_copy(LibraryKind kind) {
    // Knows two kinds only: whatever is not Gradients gets the weaves.
    return kind == Gradients ? *contents().GetUmbraneGradients() : *contents().GetUmbraneWeaves();
}

// Files that stay open for another reason.
bool is_global_rsrcid(int16_t file) {
    for (const ResourceFile* standing :
         {contents().GetUmbraneGradients(), contents().GetUmbraneWeaves(), contents().GetPaperTextures(),
          contents().GetUmbraneLooks(), contents().GetUmbraneSettings(), contents().GetUmbranePresets()})
        if (file == standing->GetFRefNum()) return true;
    // The current gradients and weaves count too, so a caller that wants to close its own file
    // must first take the number out of the table.
    return file == GetRampRsrcid() || file == GetWeavingRsrcid();
}

bool open_resource_library(Library& library, const LibraryPlace& file) {
    constexpr int16_t kNoWeaves = 313, kNoGradients = 314;
    const int16_t opened = open_library_rsrc_file(file);
    // Nothing has been changed yet, so the library before stays current.
    if (opened == -1) {
        stop_alert(library.kind == Gradients ? kNoGradients : kNoWeaves);
        return false;
    }
    // The new number goes in before the old one is tested. If the same file is opened again and
    // both numbers are 12, is_global_rsrcid finds 12 as the current one and it is not closed under
    // the library that has just been opened.
    const int16_t previous = std::exchange(library.rsrcid, opened);
    library.place = file;
    if (previous != -1 && !is_global_rsrcid(previous)) CloseResFile(previous);
    return true;
}

// Of another workspace. Its file may have been closed, and the number given to another.
void let_go(Library& library) {
    // The number is cleared first, or is_global_rsrcid would recognise it as current and the file
    // would never be closed. The place is still the old one, and its path tells whether that file
    // is open at all.
    const int16_t file = std::exchange(library.rsrcid, int16_t{-1});
    if (file != -1 && IsResourceFileOpen(library.place.path()) && !is_global_rsrcid(file)) CloseResFile(file);
}

bool restore_resource_library(Library& library) {
    ResourceFile& own = user_copy(library.kind);
    // Has to be asked before the replacement, which can leave the user's copy with another number.
    const bool was_current = library.rsrcid == own.GetFRefNum();
    const bool replaced =
        replace_user_library(own, library.default_name(), library.default_in(ContentDomain::Resources));
    // Done even when the replacement failed, so that the table follows the user's copy and does
    // not keep a number from before.
    if (was_current) library.rsrcid = own.GetFRefNum();
    if (!replaced) return refuse(LibraryMessage::NotCreated);
    return open_resource_library(library, library.default_in(ContentDomain::User));
}

// --- Patterns and nozzles

// What the user adds goes into the user's side.
bool open_side(Library& library, const LibraryPlace& file, bool users) {
    // The new side is complete before the pair is touched; a file without a port leaves both sides
    // as they were.
    auto side = std::make_unique<portfolio_folder>(file, get_library_ostype(library.kind));
    if (!side->GetCurrentPort()) return refuse(LibraryMessage::DamagedLibrary);
    PortfolioFolder& pair = library_pair(library.kind);
    users ? pair.SetUserPortfolioFolder(std::move(side)) : pair.SetApplicationPortfolioFolder(std::move(side));
    return true;
}

// Sets the shipped side first and the user's side second. A failure at the user's side therefore
// leaves the shipped one already in place, which is why restore_default_library refreshes the
// selector in either case.
bool open_default_pair(Library& library) {
    const OSType type = get_library_ostype(library.kind);
    PortfolioFolder& pair = library_pair(library.kind);
    auto shipped = std::make_unique<portfolio_folder>(library.default_in(ContentDomain::Resources), type, "");
    // Taken from the port that was really opened; its name is used again for the user's side.
    const LibraryPlace shipped_file = place_of(shipped->GetCurrentPort());
    if (!is_as_shipped(shipped_file, kLibraryStride)) return false;
    pair.SetApplicationPortfolioFolder(std::move(shipped));
    pair.Open(PStr(library.default_name()), ContentDomain::User, type, true); // makes the user's folder
    auto users = std::make_unique<portfolio_folder>(library.default_in(ContentDomain::User), type, shipped_file.name);
    // Joins the user's folder with the name of the shipped file, so that the pair is known by one
    // name.
    library.place = place_of(users->GetCurrentPort()).beside(shipped_file.name);
    // Only ever adds to the flag: a lack noted for an earlier library must survive the success of
    // a later one.
    workspace_lacks_files |= !users->GetCurrentPort();
    if (!users->GetCurrentPort()) return false;
    pair.SetUserPortfolioFolder(std::move(users));
    return true;
}

// --- Any of them

bool open_chosen(Library& library, const LibraryPlace& file) {
    // Users make libraries of nozzles to fill them.
    if (is_pair(library.kind)) return open_side(library, file, library.kind == Nozzles && !file.is_shipped());
    // The portfolio keeps no number or place in the table, so opening its file is all there is to
    // do.
    if (library.kind == Portfolio) return open_portfolio(file) || refuse(LibraryMessage::DamagedLibrary);
    return open_resource_library(library, file);
}

// The shipped file is checked before the user's copy is opened. For the portfolio, a user's file
// that is missing gives a quiet false, and only one that exists but does not open is reported.
bool open_default(Library& library) {
    if (is_pair(library.kind)) return open_default_pair(library);
    const PStr name(library.default_name());
    if (!is_as_shipped(library.default_in(ContentDomain::Resources), 0)) return false;
    if (library.kind == Portfolio)
        return contents().GetImagePortfolio()->Open(name, ContentDomain::User) == noErr ||
               (library.default_in(ContentDomain::User).exists() && refuse(LibraryMessage::DamagedLibrary));
    return user_copy(library.kind).Open(name, ContentDomain::User) == noErr &&
           open_resource_library(library, library.default_in(ContentDomain::User));
}

// The result of the default is ignored on purpose of the second step: a chosen file is still tried
// when the default fails. With a chosen pattern library only the shipped side is replaced, and the
// user's side from the default remains.
void open_at_start(Library& library) {
    open_default(library);
    const std::string& chosen = prefs_libraries.*library.chosen;
    FSSpec file;
    // A remembered file that is gone is passed over without a message, and the preference is kept.
    if (!chosen.empty() && SpecFromPath(chosen, &file) == noErr && LibraryPlace::of(file).exists())
        open_chosen(library, LibraryPlace::of(file));
}

// A nozzle that was loaded from a file stays in the hose: the library may have been opened to take it.
bool is_nozzle_from_file() {
    // False when nothing is loaded, and also when the loaded nozzle is the library's current one.
    return structured_clone_source && structured_clone_source != GetCurrentNozzleFromLibrary();
}

void show_change(LibraryKind kind) {
    if (kind == Portfolio)
        rec_library_change(kind);
    else if (kind == Nozzles && is_nozzle_from_file())
        refill_library_selector(kind);
    else
        update_library_selector(kind);
}

// The selector is refilled whether or not a library was opened, so that it does not go on showing
// items of the one before.
void open_as_left(LibraryKind kind) {
    open_at_start(library_of(kind));
    if (kind == Portfolio) return;
    refill_library_selector(kind);
    if (kind != Nozzles || !is_nozzle_from_file()) recall_chosen_item(kind);
}

} // namespace

// Set by the first attempt, successful or not, so that a failing library is not reported again
// each time the weaves are shown.
static bool weaves_tried = false;

void init_libraries() {
    // Must be read before let_go sets the number to -1.
    const bool weaves_in_use = GetWeavingRsrcid() != -1;
    // Both numbers go before anything is opened: is_global_rsrcid looks at both, and a stale one
    // could equal the number of a new file.
    for (const LibraryKind kind : {Gradients, Weaves})
        let_go(library_of(kind));
    weaves_tried = false;
    // Taking an item also makes it the fill, which nobody has asked for yet.
    const int16_t fill = fill_with;
    for (const LibraryKind kind : {Gradients, Patterns, Nozzles, Portfolio})
        open_as_left(kind);
    // Weaves that were already showing cannot wait for their first display, so they are reopened
    // at once.
    if (weaves_in_use) init_weaves();
    update_short_dispatcher(UpdateCategory::FillWith, fill_with = fill, false);
}

void init_weaves() {
    // The flag is exchanged last, so a call that comes before the contents are ready does not use
    // up the one attempt.
    if (!contents().IsInitialized() || GetWeavingRsrcid() != -1 || std::exchange(weaves_tried, true)) return;
    open_as_left(Weaves);
}

LibraryPlace library_in(ContentDomain domain, const std::string& name) {
    return {name, contents().GetVolRefNum(domain), contents().GetDirID(domain)};
}

// Papers and the portfolio are asked where they are at this moment; the others answer from the
// table.
LibraryPlace current_library(LibraryKind kind) {
    if (kind == Papers) {
        const ResourceFile& papers = *contents().GetPaperTextures();
        return {grain_file_name, papers.GetVolRefNum(), papers.GetDirID()};
    }
    return kind == Portfolio ? place_of(GetImagePortfolioPort()) : library_of(kind).place;
}

std::string current_item_name(LibraryKind kind) {
    switch (kind) {
    case Papers:
        return cur_grain_name;
    case Gradients:
        return global_ramp_name;
    case Weaves:
        return global_weaving_name;
    case Patterns:
        return GetCurrentPatternName();
    case Nozzles:
        return GetCurrentNozzleName();
    default:
        return {};
    }
}

bool switch_library(LibraryKind kind, const LibraryPlace& file) {
    // A pair always gets the file on the user's side here, whereas open_chosen puts a pattern
    // library on the shipped side. The preference is not written, so the next start returns to
    // what the user chose.
    const bool opened = kind == Papers  ? open_grain_file(file)
                        : is_pair(kind) ? open_side(library_of(kind), file, true)
                                        : open_chosen(library_of(kind), file);
    if (opened) kind == Papers ? change_paper_lib() : show_change(kind);
    return opened;
}

// The first kind whose file type matches takes the file; types that belong to none of these six go
// on to the other libraries.
bool open_library_file(OSType type, const FSSpec& file) {
    for (const LibraryKind kind : {Papers, Gradients, Weaves, Patterns, Nozzles, Portfolio})
        if (type == get_library_ostype(kind)) return switch_library(kind, LibraryPlace::of(file));
    return open_other_library_file(type, file);
}

bool choose_library(LibraryKind kind) {
    if (kind == Papers) return do_paper_library();
    Library& library = library_of(kind);
    FSSpec file;
    if (!library_browser(kind, file) || !open_chosen(library, LibraryPlace::of(file))) return false;
    // Written only after the file has opened, so that a cancelled or failed choice does not
    // replace the remembered one.
    prefs_libraries.*library.chosen = PathFromSpec(file);
    show_change(kind);
    return true;
}

// Takes papers, gradients, weaves, patterns and nozzles. The portfolio must not be passed, since
// user_copy has no answer for it.
bool restore_default_library(LibraryKind kind) {
    if (kind == Papers) return paper_library_default_proc();
    Library& library = library_of(kind);
    const bool restored = is_pair(kind) ? open_default_pair(library) : restore_resource_library(library);
    if (restored) (prefs_libraries.*library.chosen).clear();
    // Also after a failure, because the file number or the shipped side may have changed before
    // it.
    show_change(kind);
    return restored;
}

// --- Resource files

int16_t GetRampRsrcid() { return library_of(Gradients).rsrcid; }
int16_t GetWeavingRsrcid() { return library_of(Weaves).rsrcid; }
int16_t library_rsrcid(LibraryKind kind) {
    return kind == Papers ? GetGrainRsrcid() : kind == Looks ? GetBrushLooksRsrcid() : library_of(kind).rsrcid;
}

std::vector<uint8_t> shipped_record(LibraryKind kind, const std::string& name) {
    const LibraryPlace place = library_in(ContentDomain::Resources, default_library_name(kind));
    // Asked before the file is opened, as afterwards the answer would be yes in any case. Only a
    // file that was closed before is closed again, so that other users of it keep their number.
    const bool was_open = IsResourceFileOpen(place.path());
    const int16_t file = open_library_rsrc_file(place);
    std::vector<uint8_t> record = library_record(file, get_library_item_ostype(kind), name);
    if (file != -1 && !was_open) CloseResFile(file);
    return record;
}

// --- Patterns and nozzles

PortfolioFolder& library_pair(LibraryKind kind) {
    return kind == Patterns ? *contents().GetPatterns() : *contents().GetNozzles();
}

// When both libraries hold the name, the first one searched wins: normally the shipped item, with
// users_first the user's.
StoredItem find_in_pair(LibraryKind kind, const std::string& name, bool users_first) {
    PortfolioFolder& pair = library_pair(kind);
    portfolio_port *first = pair.GetApplicationPortfolioPort(), *second = pair.GetUserPortfolioPort();
    if (users_first) std::swap(first, second);
    const StoredItem item = lookup_FLOT_resource(first, name);
    return item ? item : lookup_FLOT_resource(second, name);
}

portfolio_port* writable_user_port(LibraryKind kind) {
    portfolio_port* port = library_pair(kind).GetUserPortfolioPort();
    // A library that is open but read-only counts as none, so callers need only test for null.
    return port && !port->read_only ? port : nullptr;
}

// For patterns and nozzles only the user's side is listed. A name that exists just among the
// shipped items is therefore no duplicate to may_take_name, and no question is asked.
std::vector<std::string> users_items(LibraryKind kind) {
    if (kind == Selections) return frisket_library_items();
    std::vector<std::string> names;
    if (is_pair(kind) || kind == Portfolio) {
        for (StoredItem& item : portfolio_items(is_pair(kind) ? writable_user_port(kind) : GetImagePortfolioPort()))
            names.push_back(std::move(item.name));
    } else {
        for (LibraryEntry& item : library_entries(library_rsrcid(kind), get_library_item_ostype(kind)))
            names.push_back(std::move(item.name));
    }
    return names;
}

bool may_take_name(LibraryKind kind, const std::string& name, int16_t question) {
    // The alert appears only when the name is taken; button 1 is the consent to replace.
    return !std::ranges::count(users_items(kind), name) || caution_alrt(question) == 1;
}

// The set of workspaces: their menu, making, deleting and changing over, and what the current one does to the lists.
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/Mixer/MixerCommands.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Overlays/GridPalettes.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Framework/Controls/CategoryNames.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/ScriptSelector.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/MenuNames.h"
#include "Source/Program/PaletteSettings.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Shell/AppleEventHandlers.h"
#include "Source/Shell/Commands/CustomPalettes.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Shell/StartUp.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/Workspaces/NewWorkspaceDialog.h"
#include "Source/Workspaces/WorkspaceArchive.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/SavedStrokes.h"

#include <numeric>

namespace fs = std::filesystem;

namespace {

// Shared by all items of the menu, so CMDSelectWorkspace has to tell the workspaces apart by the
// item's position.
const std::string kSelectCommand = "5AFDDD68-00B1-40AC-8EBA-CA93C239A912";
const char* const kMainKeys = "79A807A4-CC19-4AE7-BC6D-02B74BD1F235";
// Starts with the separator because PathOf ends with the workspace's name and adds none.
const std::string kSettingsFile = "/Workspace.xml";

// To be asked before a name from outside reaches PathOf, which merely joins strings.
bool is_folder_name(const std::string& name) { return TQzStringUTF8::FromUTF8(name).IsFolderNameCompliant(); }
// Shows the alert and yields false, so that a caller can return it directly or put it behind an
// or.
bool fails(WorkspaceMessage message) { return workspace_alert(message), false; }

// What the palettes and the open pictures show of them.
void show_preferences() {
    update_bool_dispatcher(UpdateCategory::AutoSelectLayer, prefs.auto_select_layer, false);
    update_bool_dispatcher(UpdateCategory::PreserveTransparency, prefs.preserve_transparency, false);
    update_bool_dispatcher(UpdateCategory::PickUpUnderlyingColor, prefs.pick_up_underlying_color, false);
    CThumbListSettings::GetThumbListSettings()->Init();
    for (const int16_t list : {UpdateCategory::LayerList, UpdateCategory::MaskList})
        update_void_dispatcher(list, false);
    UpdateTracingOpacity();
    Tessary::Umbrane::Tools::CToolSelector::Instance()->ChangePaletteState(); // new shapes have the colour in hand
    PaletteModeTabHandler::instance().setPaletteMode(static_cast<int16_t>(prefs.palette_mode));
    apply_window_background();
    for (canvas* document : buffers)
        document->UpdateWindowTitle(); // it tells whether colours are managed
    inval_all_buffers();
}

// Rebuilds what depends on the workspace's files, so InitWorkspaceFiles and InitWorkspacePrefs
// must have succeeded. Papers and the default colour set are indispensable: without either this
// gives up at that point and Enter fails.
bool InitWorkspaceUI() {
    constexpr int16_t kLastLayout = 2;
    redo_max_undo_vector(load_undo_levels());
    if (!init_papers()) return false;
    init_brushes();
    reload_tracker_lists();
    init_libraries();
    forget_brush_looks_file();
    if (!open_default_color_set()) return false;
    init_fkeys();
    load_fkey_settings();
    add_recent_documents_list_to_menu();
    build_templates_menu();
    offer_managed_display();
    init_stroke_menu();
    InitUnderpaintingStyles();
    start_auto_painting();
    list_grid_presets();
    show_preferences();
    // A list of its own, so that deleting doesn't walk through the one that the palettes are
    // registered in. The palettes of the workspace being left have to go before the new one's are
    // restored, or both would stand side by side.
    std::vector<score_card_object*> left_behind = custom_palettes();
    Tessary::Umbrane::UI::Palettes::CustomPalettes::DeleteCustomPalettes(left_behind);
    restore_custom_palettes();
    // A workspace without a usable stored layout gets its palettes tidied up instead.
    if (!restore_palette_layout('PLOC', kLastLayout)) cleanup_palettes(0);
    rebuild_palette_layout_menu();
    insure_palettes_visibility();
    return true;
}

} // namespace

// The enumerators count up from 2 and serve directly as positions in the string list: NotSaved is
// 2, NotSwitched 3, NotImported 7. A new message must keep that order.
void workspace_alert(WorkspaceMessage message) { stop_alert(1006, static_cast<int16_t>(message), nullptr); }

// --- The lists

CWSMRootElement& CWorkspaceManager::getRootElement() {
    // Loads at the first request. The reference is good only until LoadCurrentWorkspaceSettings
    // puts another tree in place, so don't keep it across a change of workspace.
    if (!root) LoadCurrentWorkspaceSettings();
    return *root;
}

// The overrides are cleared before loading; otherwise names given in the previous workspace would
// stay in force in this one.
void CWorkspaceManager::LoadCurrentWorkspaceSettings() {
    CStringSubstitution::getInstance()->clearOverrides();
    CCategoryNameLookupTable::getInstance()->clearOverrides();
    root = std::make_shared<CWSMRootElement>();
    root->Load(PathOf(current.UTF8()) + kSettingsFile);
}

// Goes through getRootElement, so that saving before anything was loaded reads the file first and
// doesn't meet a null tree.
bool CWorkspaceManager::SaveCurrentWorkspaceSettings() {
    return getRootElement().Save(PathOf(current.UTF8()) + kSettingsFile) || fails(WorkspaceMessage::NotSaved);
}

// Sorts the indexes into shown, hidden and not mentioned. With keys A, B, C, D and a list of C
// visible, A hidden, X visible, B visible, the result is 2, 1, 3: C and B in the workspace's
// order, then D, which the list doesn't know.
std::vector<size_t> CWorkspaceManager::ApplyWorkspaceSettings(const std::vector<std::string>& keys,
                                                              const std::string& className,
                                                              const std::string& itemKey) {
    std::vector<size_t> rest(keys.size()), shown, hidden;
    std::iota(rest.begin(), rest.end(), 0);
    // Uses the tree only if it is there and doesn't load it. Without a tree or a matching list,
    // everything shows in the library's own order.
    const CWSMElement* list = root ? root->FindInTree(className, itemKey) : nullptr;
    if (!list) return rest;
    for (const auto& child : list->getStubChildren()) {
        const auto item = std::ranges::find_if(rest, [&](size_t i) { return keys[i] == child->getKey(); });
        // The workspace may mention items that the library no longer has. An index leaves rest
        // once it is matched, so an entry that occurs twice can't show the same item twice.
        if (item == rest.end()) continue;
        (child->isVisible() ? shown : hidden).push_back(*item);
        // The index was stored before this, because erasing makes the iterator unusable.
        rest.erase(item);
    }
    // Items added to the library since the list was saved appear at the end rather than vanish.
    shown.insert(shown.end(), rest.begin(), rest.end());
    // A library with items never comes out empty: if all of them are hidden, the first hidden one
    // in the workspace's order is shown after all.
    if (shown.empty() && !hidden.empty()) shown.push_back(hidden.front());
    return shown;
}

void CWorkspaceManager::ResetSelectors() {
    using enum LibraryKind;
    for (const LibraryKind kind : {Papers, Gradients, Patterns, Nozzles, Weaves})
        refill_library_selector(kind);
    update_looks_selector();
    CScriptSelector::ScriptsChanged();
    update_brush_selector();
    update_variant_selector();
    // Either tracker list may not exist yet, and is then passed over.
    for (const char* name : {"main", "favorites"})
        if (const auto& brushes = get_tracker_buddy(name)) brushes->NotifyUserInterface(true);
    redo_portfolio();
    if (CListBuddy* list = find_list_buddy(UpdateCategory::SelectionList)) list->ResetData();
    update_void_dispatcher(UpdateCategory::SelectionList, false);
}

// --- Workspaces

std::vector<std::string> CWorkspaceManager::GetWorkspaceNames() const {
    // Read from the disk at each call. Plain files and folders whose names don't comply are left
    // out, so what is listed can also be selected.
    std::vector<std::string> names;
    std::vector<FolderEntry> entries;
    ListFolder(folder.UTF8(), &entries);
    for (const FolderEntry& entry : entries)
        if (entry.isFolder && is_folder_name(entry.name)) names.push_back(entry.name);
    // Ignores case, so that "abstract" comes before "Brushes"; a plain comparison would put the
    // capital first.
    std::ranges::sort(names, [](auto& a, auto& b) { return strcasecmp(a.c_str(), b.c_str()) < 0; });
    return names;
}

bool CWorkspaceManager::SerializeCurrentWorkspace() {
    end_any_playback(); // or the script's settings would be kept
    return serialize_quit() && SaveCurrentWorkspaceSettings();
}

// Makes the folder and lists it in the menu, but doesn't select it. When the base is the current
// workspace, its state is written out first, since the copy is taken from the disk.
bool CWorkspaceManager::CreateNewWorkspace(const std::string& name, const std::string& base) {
    if (base == current.UTF8() && !SerializeCurrentWorkspace()) return false;
    // Puts the content into the place it is handed. With an empty base it copies nothing and
    // reports success; a failed copy yields false, which tells make_whole_folder that the content
    // is incomplete.
    const auto fill = [&](const fs::path& place) {
        std::error_code error;
        if (!base.empty()) fs::copy(PathOf(base), place, fs::copy_options::recursive, error);
        return !error;
    };
    if (!is_folder_name(name) || !make_whole_folder(PathOf(name), fill)) return fails(WorkspaceMessage::NotCreated);
    BuildMenu();
    return true;
}

bool CWorkspaceManager::DeleteWorkspace(const std::string& name) {
    // The order matters: the folder is removed only after the name has proved to be proper and not
    // the current one.
    if (!is_folder_name(name) || name == current.UTF8() || !remove_whole_folder(PathOf(name)))
        return fails(WorkspaceMessage::NotDeleted);
    BuildMenu();
    return true;
}

// Makes the named workspace current, in memory and on disk, and loads it step by step. It takes
// nothing back: on false, current already has the new name and some steps are done, so the caller
// has to enter another workspace.
bool CWorkspaceManager::Enter(const std::string& name) {
    // Comes first because the steps below build their paths from it, as
    // LoadCurrentWorkspaceSettings does.
    current = TQzStringUTF8::FromUTF8(name);
    if (!SaveSelectedWorkspaceName()) return false;
    SelectorDataCache::finalize();
    if (ContentsManager::GetInstance()->Reinitialize() != noErr) return false;
    LoadCurrentWorkspaceSettings();
    ResetColorMixer();
    if (!InitWorkspaceFiles() || !InitWorkspacePrefs()) return false;
    CSCKManager::SwitchTable(kMainKeys);
    if (!InitWorkspaceUI()) return false;
    // Last, since the lists are filled from the settings tree and from the libraries, which both
    // have to be the new ones by now.
    ResetSelectors();
    return true;
}

bool CWorkspaceManager::SelectWorkspaceByName(const std::string& name) {
    // A copy, because Enter overwrites current and the name is needed for the way back.
    const std::string previous = current.UTF8();
    if (name == previous || !is_folder_name(name)) return false;
    // Must precede Enter: the settings are saved under the current name, which would be the new
    // one afterwards.
    if (!SerializeCurrentWorkspace()) return false;
    terminate_scripts();
    kill_all_sessions();
    GetUmbraneCMM().Reset();
    // Both flags hold until the function ends, so they cover the way back as well, and then regain
    // their earlier values.
    const ScopedValue cloned(cloned_picture_stays, true);
    const ScopedValue tool(keep_current_tool, true);
    const bool switched = Enter(name);
    if (!switched) Enter(previous);
    // Done after success and failure alike, so that the check mark follows whatever is current
    // now.
    BuildMenu();
    return switched || fails(WorkspaceMessage::NotSwitched);
}

// --- The menu

void CWorkspaceManager::Initialize(MenuRef menu) {
    CWorkspaceManager& manager = *GetInstance();
    manager.menu = menu;
    if (menu) {
        // In Menu Manager notation this is a disabled dividing line. Its number becomes baseItem,
        // and the workspaces follow from baseItem + 1.
        AppendMenu(menu, PStr("(-"));
        manager.baseItem = CountMenuItems(menu);
    }
    manager.BuildMenu();
}

void CWorkspaceManager::BuildMenu() {
    if (!menu) return;
    // Removes from the end, so the numbers of the items before don't shift, and stops at the
    // dividing line.
    while (CountMenuItems(menu) > baseItem)
        DeleteMenuItem(menu, static_cast<int16_t>(CountMenuItems(menu)));
    // Kept in the menu's order, so that a choice is matched to the name the user saw even if the
    // folder has changed meanwhile.
    listed = GetWorkspaceNames();
    for (const std::string& name : listed) {
        const int16_t item = append_menu_name(menu, name);
        SetMenuItemGuid(menu, item, kSelectCommand);
        CheckMenuItem(menu, item, name == current.UTF8());
    }
}

void CWorkspaceManager::CMDSelectWorkspace(const CMDParams& params) {
    CWorkspaceManager& manager = *GetInstance();
    // With baseItem 5, item 7 gives index 1. An item at or above the dividing line gives a
    // negative number, which becomes huge as size_t and fails the test below.
    const auto index = static_cast<size_t>(params.menuItem - manager.baseItem - 1);
    // Passes a copy, because BuildMenu replaces listed before the call returns.
    if (index < manager.listed.size()) manager.SelectWorkspaceByName(std::string(manager.listed[index]));
}

void CWorkspaceManager::CMDNewWorkspace(const CMDParams&) {
    if (const auto name = ask_for_new_workspace()) GetInstance()->SelectWorkspaceByName(*name);
}

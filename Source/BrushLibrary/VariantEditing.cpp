/*
 * Keeps, copies, deletes and reverts brush variants by writing and removing files among the user's
 * content; shipped files are read but not changed. Saving, copying and deleting take the same
 * path: ask where something would be replaced or lost, note the stored size, change the files, let
 * the tracker lists follow, then refresh the selectors. The size has to be noted first, because
 * afterwards the old file can no longer be read. The brush in hand is the global bdef, with its
 * captured dab in penpic_body. When it is lent, the files under its keys are not its own, so each
 * entry point handles that case apart.
 */
#include "Source/BrushLibrary/VariantEditing.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/CategoryData.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantPictures.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/BrushLibrary/XmlMessages.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

enum Alert : int16_t { kReplace = 28, kDelete = 31, kRestoreAll = 85, kOnlyVariant = 559 };

PStr kind_of_item() { // as alerts call it
    constexpr int16_t kVariant = 129;
    return PStr(message_text(kVariant));
}

std::string user_file(const BrushKeys& brush, VariantFile file) {
    return compute_variant_path(brush, file, ContentDomain::User);
}

// True only when something was there and is gone now. A missing file and a failed removal both
// answer false, and the error code keeps either from throwing.
bool remove_file(const std::string& path) {
    std::error_code error;
    return !path.empty() && fs::remove(path, error);
}

// True when there is none or it may go.
bool may_replace(const BrushKeys& brush) {
    // One that ships is hidden by its namesake; changing the current brush means to do that, unless it is only lent.
    const BrushKeys current = CurrentBrushSelection::keys();
    // With the unchanged keys of a brush that is not lent, saving over a shipped variant asks
    // nothing. Saving "Pencil" under the name of a shipped "Ink" does ask, as "Ink" would
    // disappear behind it.
    const bool hides = (brush_is_lent() || brush.category != current.category || brush.variant != current.variant) &&
                       has_variant_file(brush, VariantFile::Definition, ContentDomain::Resources);
    // A copy of the user's own at that place leads to the question in every case, even when it is
    // the current brush.
    if (!hides && !has_variant_file(brush, VariantFile::Definition, ContentDomain::User)) return true;
    ParamText(kind_of_item(), nullptr, nullptr, nullptr);
    return caution_alrt(kReplace) == 1;
}

// Reads the file, not the brush in hand, so it must be called before the files change. A variant
// that can't be read counts with the size of a default definition.
int stored_size(const BrushKeys& brush) {
    return BLTrackerItem{.brush = open_base_variant_file(brush).value_or(BrushDefinition{})}.getSize();
}

// After the files of a variant have changed.
void let_lists_follow(const BrushKeys& brush, int size_before) {
    // Read anew from the disk, because what lies there now decides. When the user's copy was
    // deleted but a shipped variant has the same keys, the lists follow the shipped one; they
    // forget the variant only if neither can be read.
    const auto stored = open_base_variant_file(brush);
    BLTrackerItem item{brush.category, brush.variant, {}, stored.value_or(BrushDefinition{})};
    if (item.brush.dab_type == DabType::Captured)
        item.dab = std::make_shared<std::vector<uint8_t>>(stored_dab_file(brush));
    for (BLTrackerBuddy* list : tracker_lists())
        stored ? list->followVariant(item, size_before) : list->forgetVariant(brush.category, brush.variant);
    keep_tracker_lists();
}

// Also true when there is nothing to write: the brush doesn't paint with a captured dab, or no dab
// is in hand. A dab file already there then stays as it is.
bool store_dab_in_hand(const BrushKeys& brush) {
    return bdef.dab_type != DabType::Captured || !penpic_body ||
           ReplaceFileContents(user_file(brush, VariantFile::PenPicture), *captured_dab_file()) == noErr;
}

// As the user left it.
bool copy_files(const BrushKeys& source, const BrushKeys& copy) {
    const ContentDomain domain = GetBrushDomain(source);
    // The definition goes first. If it can't be copied, the function ends before the dab at the
    // copy's place is touched.
    for (const auto& [stored, changed] : {std::pair{VariantFile::Definition, VariantFile::Cached},
                                          {VariantFile::PenPicture, VariantFile::CachedPicture}}) {
        const VariantFile latest = has_variant_file(source, changed, ContentDomain::User) ? changed : stored;
        std::vector<uint8_t> bytes;
        // A variant need not have a dab file, but it must have a definition. Without a dab in the
        // source, one left at the copy's place is removed, or the copy would be stored beside the
        // dab of the variant it replaces.
        if (stored != VariantFile::Definition && !has_variant_file(source, latest, domain))
            remove_file(user_file(copy, stored));
        else if (ReadFile(compute_variant_path(source, latest, domain), &bytes) != noErr ||
                 ReplaceFileContents(user_file(copy, stored), bytes) != noErr)
            return false;
    }
    return true;
}

// In the place of one that a script or a look has brought: the user's own of that name, if there is one.
void take_own_brush() {
    const BrushKeys brush = CurrentBrushSelection::keys();
    goto_brush_by_key(brush.category, brush.variant);
}

} // namespace

// Goes by file names alone: "c_Pencil.xml" and "c_Pencil.jpg" are removed, "Pencil.xml" stays, and
// "Pencil.nib" goes only with the previews. As variants_in passes over names with "c_", no variant
// that it lists loses its definition here.
void restore_category(const std::string& folder, bool previews_too) {
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    for (const auto& [name, is_folder] : entries) {
        const fs::path ending = fs::path(name).extension();
        const bool cached = (ending == ".xml" || ending == ".jpg") && name.starts_with("c_");
        if (!is_folder && (cached || (previews_too && (ending == ".nib" || ending == ".stk"))))
            remove_file(fs::path(folder) / name);
    }
}

// The answer is about the definition. If the dab or the category data can't be written afterwards,
// the user is told, but the variant exists by then and the answer is true.
bool save_variant(const std::string& variant, bool with_colors, bool ask, bool under_own_name) {
    const BrushKeys brush{brush_library_name, CurrentBrushSelection::getCategoryKey(), variant};
    if (ask && !may_replace(brush)) return false;
    const int size_before = stored_size(brush);
    // Makes save_variant_file put the present colours into the definition. The flag is only ever
    // set here: without with_colors, a brush that has it already still keeps its colours.
    if (with_colors) bdef.pen_control_flags |= PenControlFlag::SaveColors;
    if (under_own_name) bdef.substitution_table = bdef.substitution_index = -1;
    {
        // A brush that still awaits its source is written as one that clones. The inner block
        // limits this to the writing, so that the brush in hand is not changed by being saved.
        const ScopedValue clones(bdef.clone_sample, bdef.clone_sample || brush_awaits_source());
        if (!save_variant_file(bdef, user_file(brush, VariantFile::Definition))) return say_file_not_saved(variant);
    }
    // Only after the definition was written; when that fails, the changes kept aside are still
    // there.
    forget_changes_of(brush);
    if (!store_dab_in_hand(brush) || !save_category_data_file(brush)) say_file_not_saved(variant);
    // The category is the current one anyway, so comparing the variant is enough. Saved under
    // another name, the current variant has not been stored, and its changes must not count as
    // kept.
    if (variant == CurrentBrushSelection::getVariantKey()) brush_is_taken();
    save_variant_pictures(brush);
    let_lists_follow(brush, size_before);
    CVariantSelector::VariantSetChanged(brush.category);
    return true;
}

std::string new_variant_key(const std::string& category, const std::string& name) {
    return new_key("brushcategory", name, get_variants(brush_library_name, category), category);
}

void copy_variant(const std::string& category) {
    const BrushKeys source = CurrentBrushSelection::keys();
    const BrushKeys copy{source.library, category, new_variant_key(category, source.variant)};
    if (source.variant.empty() || !may_replace(copy)) return;
    const int size_before = stored_size(copy);
    // copy_files works from files and prefers the changed ones, so what is in hand has to be in
    // the cache before it runs.
    update_brush_cache();
    // The copy is stored as the brush is now: saving another one from it, or restoring it, loses nothing.
    forget_changes_of(copy);
    // The files under a lent brush's keys belong to a namesake, or there are none. Such a copy is
    // therefore written from the definition and dab in hand.
    const bool copied =
        brush_is_lent() ? save_variant_file(bdef, user_file(copy, VariantFile::Definition)) && store_dab_in_hand(copy)
                        : copy_files(source, copy);
    // No return here: one of the files may have been written before the failure, so the lists and
    // the selector must still look at what is there now.
    if (!copied) say_file_not_saved(copy.variant);
    save_variant_pictures(copy);
    let_lists_follow(copy, size_before);
    CVariantSelector::VariantSetChanged(category);
}

// A category of the user's own goes with its last variant.
static bool remove_empty_category(const BrushKeys& brush) {
    if (!get_variants(brush.library, brush.category).empty()) return false;
    const std::string folder = compute_category_path(brush, ContentDomain::User);
    std::error_code error;
    // The folder stays when the category also ships, even with no variant left. An empty path ends
    // here, before anything is removed.
    if (folder.empty() || fs::exists(compute_category_path(brush, ContentDomain::Resources), error)) return false;
    // Takes along whatever else is left in the folder, such as the category data.
    fs::remove_all(folder, error);
    remove_file(compute_category_icon_path(brush, ContentDomain::User));
    forget_name_given_by_user("brushlibrary", brush.category);
    return true;
}

// The answer tells whether the user's definition was removed. For a variant that only ships it is
// false, yet the steps after it run all the same and the first variant is selected.
bool delete_current_variant(bool ask) {
    const BrushKeys brush = CurrentBrushSelection::keys();
    if (brush.variant.empty()) return false;
    if (ask && has_variant_file(brush, VariantFile::Definition, ContentDomain::User)) {
        enum : int16_t { kShippedTakesPlace = 225, kCategoryGoes };
        // Stays empty in the ordinary case. Otherwise it tells what follows: the shipped variant
        // appears again, or the category goes with its last variant.
        Str255 note = {};
        if (has_variant_file(brush, VariantFile::Definition, ContentDomain::Resources))
            GetIndString(note, kTextList, kShippedTakesPlace);
        else if (get_variants(brush.library, brush.category).size() == 1)
            GetIndString(note, kTextList, kCategoryGoes);
        ParamText(kind_of_item(), PStr(CurrentBrushSelection::getVariantDisplayName()),
                  PStr(CurrentBrushSelection::getCategoryDisplayName()), note);
        if (caution_alrt(kDelete) != 1) return false;
    }
    const int size_before = stored_size(brush);
    const bool deleted = remove_file(user_file(brush, VariantFile::Definition));
    for (const VariantFile file : {VariantFile::DabPreview, VariantFile::StrokePreview, VariantFile::PenPicture})
        remove_file(user_file(brush, file));
    let_lists_follow(brush, size_before);
    forget_changes_of(brush);
    // While a shipped variant still has this key, the name that the user gave it goes on applying.
    if (!has_variant_file(brush, VariantFile::Definition, ContentDomain::Resources))
        forget_name_given_by_user("brushcategory", brush.variant, brush.category);
    brush_is_taken(); // so that leaving it keeps nothing
    CVariantSelector& variants = *CVariantSelector::getInstance();
    // Comes before remove_empty_category counts what is left and before the selectors are filled
    // again.
    SelectorDataCache::finalize();
    // With the category gone, no variant of it can be selected, so the first category is chosen
    // instead; otherwise the first variant of the same one.
    if (remove_empty_category(brush)) {
        CBrushSelector& categories = *CBrushSelector::getInstance();
        categories.ResetData();
        categories.SelectByIndex(0);
        categories.OnSelectionChanged();
        return deleted;
    }
    variants.ResetData();
    set_brush_variant(0);
    return deleted;
}

void do_delete_variant() {
    // Nothing is deleted for a lent brush; it is merely put away. If it is still lent after that,
    // the user has no brush of that name, and the first variant takes over.
    if (brush_is_lent()) {
        take_own_brush();
        if (brush_is_lent()) set_brush_variant(0);
        return;
    }
    const BrushKeys brush = CurrentBrushSelection::keys();
    const bool shipped = has_variant_file(brush, VariantFile::Definition, ContentDomain::Resources);
    // This holds even if the user has a copy over the shipped variant. A sole variant of the
    // user's own passes, and its category is removed with it.
    if (shipped && get_variants(brush.library, brush.category).size() == 1)
        stop_alert(kOnlyVariant);
    else
        delete_current_variant(true);
}

void remove_user_variant(bool all) {
    BrushKeys brush = CurrentBrushSelection::keys();
    if (all) {
        if (caution_alrt(kRestoreAll) != 1) return;
        // Only cached files go: the false keeps the previews, and the user's stored variants
        // remain.
        for (const std::string& category : folders_in(compute_library_path(brush.library, ContentDomain::User)))
            restore_category(compute_category_path({brush.library, category, {}}, ContentDomain::User), false);
    } else if (!brush_is_lent()) {
        forget_changes_of(brush);
    }
    // The changes belong to a brush that isn't the user's, so there is nothing to restore, and
    // nothing is recorded for a script.
    if (brush_is_lent()) return take_own_brush();
    restore_current_variant();
    brush_is_taken();
    rec_current_variant_complete(); // where the script is played, another brush may have the name
}

// --- Choosing where a copy goes

namespace {

MenuRef category_menu(const CBrushSelector& categories) {
    constexpr int16_t kMenu = 186;
    const MenuRef menu = NewMenu(kMenu, PStr(""));
    // AppendMenuItemText takes names literally; AppendMenu would read characters such as ";" or
    // "(" in them as commands.
    for (int i = 0; i < categories.GetCellCount(); ++i)
        AppendMenuItemText(menu, PStr(categories.GetDisplayName(i)));
    // A copy beside the original is no use.
    DisableMenuItem(menu, static_cast<MenuItemIndex>(categories.GetSelectedIndex() + 1));
    InsertMenu(menu, kInsertHierarchicalMenu);
    return menu;
}

} // namespace

void do_copy_variant() {
    constexpr int16_t kDialog = 151, kOk = 1, kCancel = 2, kCategories = 4;
    const CBrushSelector& categories = *CBrushSelector::getInstance();
    // With a single category there is no other one to copy to.
    if (categories.GetCellCount() < 2) return;
    const DialogRef dialog = GetCenterDialogNoShow(kDialog);
    ControlRef choice = nullptr;
    if (!dialog || GetDialogItemAsControl(dialog, kCategories, &choice) != noErr) return;
    const MenuRef menu = category_menu(categories);
    SetControlPopupMenuHandle(choice, menu);
    SetControl32BitMaximum(choice, categories.GetCellCount());
    // Menu items count from 1, categories from 0. The start must not be the disabled item: with
    // the first category current, item 2 is set, which GetKey below gets as 1; with any other,
    // item 1.
    SetControl32BitValue(choice, categories.GetSelectedIndex() == 0 ? 2 : 1);
    ShowWindow(GetDialogWindow(dialog));

    int16_t item = 0;
    {
        const ModalMenus modal;
        while (item != kOk && item != kCancel)
            ModalDialog(draws_others, &item);
    }
    // Read before the dialog is disposed of, since its control goes with it.
    const std::string category = categories.GetKey(GetControl32BitValue(choice) - 1);
    DisposeDialog(dialog);
    // The menu has to leave the menu list before it is freed.
    DeleteMenu(GetMenuID(menu));
    DisposeMenu(menu);
    if (item == kOk) copy_variant(category);
}

/*
 * Fills the menus that depend on the open documents and carries out what is chosen from some of
 * them: the Window menu, the clone sources, the templates, and undo, redo and paste in the Edit
 * menu. Items are tied to their objects by position alone: windows_on_menu serves both the Window
 * menu and the clone sources, and template_paths the templates. So a list and its menu must be
 * rebuilt together. redo_windows_menu() does this for documents and passes the same titles to the
 * clone sources.
 */
#include "Source/Shell/DocumentMenus.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/ClipboardCommands.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/FileTokens.h"
#include "Source/FileIO/OpenAndSave.h"
#include "Source/Framework/StringTable.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/MenuTable.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/MenuNames.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/FileCommands.h"
#include "Source/Shell/MenuBar.h"
#include "Source/Text/TextTool.h"
#include "Source/Workspaces/Templates.h"

#include <algorithm>
#include <filesystem>

std::vector<UmbrEditArea*> windows_on_menu;

namespace {

const std::string kEditMenu = "3F5E197A-1049-471A-8E6E-85620BFB9D25";
const std::string kUseDocument = "547EED92-2BB8-4D13-9AD3-CDBBCC2B6DD3";

std::vector<std::string> template_paths; // in the order of the items

// The texts may have one for the file's name.
std::string template_title(const std::filesystem::path& file) {
    const std::wstring name(TQzStringUTF8::FromUTF8(file.filename().string()));
    // The table is asked with the file's name as key. If the key itself comes back there is no
    // text for it, and the name without its extension is used: "Plain.rif" shows as "Plain".
    const std::wstring title = Tessary::Umbrane::Framework::String::Table::instance()->getString(L"Templates", name);
    return title == name ? file.stem().string() : TQzStringUTF8(title).UTF8();
}

// As in the windows. Of pictures with one name, the folder tells which is which.
std::vector<std::string> document_titles() {
    std::vector<std::string> paths, titles;
    for (const UmbrEditArea* area : windows_on_menu) {
        const canvas& doc = *area->GetCanvas();
        // A document without a saved file has no path worth comparing, so its name stands in.
        paths.push_back((doc.save_state ? doc.getFullPathPOSIX() : doc.getNameOnDisk()).UTF8());
    }
    const std::vector<std::string> folders = folders_that_tell(paths);
    // Paths, folders and titles run parallel to windows_on_menu; the index must mean the same
    // document in each.
    for (size_t i = 0; i < paths.size(); ++i)
        titles.push_back(WindowTitle(windows_on_menu[i]->GetWindow()) + folders[i]);
    return titles;
}

void list_documents(MenuRef menu, const std::vector<std::string>& titles) {
    AppendMenu(menu, PStr("(-"));
    for (size_t i = 0; i < titles.size(); ++i) {
        const int16_t item = append_menu_name(menu, titles[i]);
        // All documents share one command, which tells them apart by the item's number.
        SetMenuItemGuid(menu, item, kUseDocument);
        CheckMenuItem(menu, item, windows_on_menu[i] == UmbrEditArea::GetCurrent());
    }
}

void list_clone_sources(MenuRef menu, const std::vector<std::string>& titles) {
    constexpr int16_t kCurrentPattern = 156;
    // The old records leave the table before the items go, and each item appended below gets a new
    // record.
    remove_menu_from_menu_table(GetMenuID(menu));
    while (CountMenuItems(menu))
        DeleteMenuItem(menu, 1);
    parse_a_menu(menu);
    const auto append = [menu](const std::string& text) {
        insert_menu_item_rec(GetMenuID(menu), append_menu_name(menu, text), "Set Clone Source");
    };
    // The pattern must come first: mark_clone_source() and choose_clone_source() take it as item 1
    // and the documents from item 2.
    append(UTF8FromMacRoman(IndexedString(kTextList, kCurrentPattern)));
    std::ranges::for_each(titles, append);
    mark_clone_source();
}

// --- Undo and redo

// Paired commands share a number; these are the names of the second of each pair.
int16_t step_name_index(const undo_stack_entry& step) {
    // For the second of a pair, token_float gives 7, for example. A command that isn't listed
    // keeps its own number, as does the first of each pair.
    constexpr int16_t second_names[][2] = {
        {token_float_group, 6}, {token_float, 7}, {token_float_forward_backward, 3}, {token_float_front_back, 4}};
    if (step.second_name)
        for (const auto& [command, name] : second_names)
            if (command == step.command) return name;
    return step.command;
}

void step_name(const undo_stack_entry& step, unsigned char* name) {
    // The step's own menu text comes first, then its other name; only without either is the name
    // looked up by command.
    if (!step.menu_name.empty())
        SetPascal(name, step.menu_name);
    else if (!step.meta_name.empty())
        TQzStringUTF8(step.meta_name).ToPPtr(name);
    else
        GetIndString(name, 17, step_name_index(step));
}

// The text of string list 1 alone, or the prefix with the step's name.
void show_step(MenuRef menu, int16_t item, const queue* steps, const undo_stack_entry* limit, int16_t prefix,
               int16_t nothing) {
    // The entry after the queue's head is the one that undo or redo would take next.
    const auto* step = steps && !emptyqueue(steps) ? static_cast<const undo_stack_entry*>(steps->next) : nullptr;
    // A step that is the limit counts as no step, so the item is disabled although the queue isn't
    // empty.
    if (step == limit) step = nullptr;
    Str255 text = {};
    GetIndString(text, kMessageList, step ? prefix : nothing);
    if (step) {
        Str255 name = {};
        step_name(*step, name);
        SetPascal(text, std::string(TextOf(text)) + " " + std::string(TextOf(name)));
    }
    SetMenuItemText(menu, item, text);
    step ? EnableMenuItem(menu, item) : DisableMenuItem(menu, item);
}

void enable_pasting(const canvas* doc) {
    const bool typing = is_typing();
    const bool something = clipboard_has_picture(); // text goes into text alone
    // Without a scrap_cruiser the picture on the clipboard counts as pixels; with one, it has to
    // have some.
    const bool pixels = something && (!scrap_cruiser || scrap_cruiser->has_pixels());
    disable_enable_menu_item_smart("Paste In New Image", !typing && pixels);
    // While text is typed, only text on the clipboard counts. Otherwise a picture is needed, and a
    // document to take it.
    disable_enable_menu_item_smart("Paste Normal", typing ? text_clipboard_has_text() : something && doc);
}

} // namespace

void mark_clone_source() {
    const MenuRef menu = GetMenuInfo(kCloneSourceMenu).menu;
    if (!menu || !CountMenuItems(menu)) return;
    const picture* pattern = GetCurrentPatternFromLibrary();
    pattern ? EnableMenuItem(menu, 1) : DisableMenuItem(menu, 1);
    // Without a pattern the tick is removed too, as the item can't be chosen then.
    CheckMenuItem(menu, 1, pattern && clone_source == pattern);
    int16_t item = 2;
    for (const UmbrEditArea* area : windows_on_menu)
        CheckMenuItem(menu, item++, clone_source == area->GetCanvas());
}

void redo_windows_menu() {
    const MenuRef menu = GetMenuInfo(kWindowMenu).menu;
    if (!menu) return;
    // Also removes the old separator, which list_documents() adds anew. If the first document is
    // item 9, items are deleted at 8 until 7 are left; the separator then becomes 8 and the first
    // document 9 again.
    while (CountMenuItems(menu) > static_cast<uint16_t>(first_window_on_menu - 2))
        DeleteMenuItem(menu, static_cast<int16_t>(first_window_on_menu - 1));
    if (windows_on_menu.empty()) return;
    const std::vector<std::string> titles = document_titles();
    list_documents(menu, titles);
    if (const MenuRef sources = GetMenuInfo(kCloneSourceMenu).menu) list_clone_sources(sources, titles);
}

void set_clone_source(canvas* document) {
    if (!document) return;
    use_as_clone_source(document);
    rec_clone_source();
    update_menu_category(MenuFact::CloneSource, 1);
    // While clone_tracing is on, the source may show in any window, so all are redrawn.
    if (!clone_tracing) return;
    for (UmbrEditArea* area : windows_on_menu)
        area->Invalidate();
}

void choose_clone_source(int16_t item) {
    // Item 1 without a pattern does nothing, as the test for documents begins at 2.
    if (picture* pattern = GetCurrentPatternFromLibrary(); item == 1 && pattern) {
        set_clone_to_pattern(pattern);
        brush_has_source();
        rec_library_item(LibraryKind::Patterns); // a script takes up its source by choosing it again
    }
    // The list may be shorter than the item suggests, so the index is checked first.
    if (item >= 2 && static_cast<size_t>(item - 2) < windows_on_menu.size())
        set_clone_source(windows_on_menu[item - 2]->GetCanvas());
}

void build_templates_menu() {
    const MenuRef menu = GetMenuInfo(kTemplatesMenu).menu;
    if (!menu) return;
    while (CountMenuItems(menu))
        DeleteMenuItem(menu, 1);
    // Read anew along with the items, so that item n stays path n - 1.
    template_paths = template_files();
    for (const std::string& file : template_paths)
        append_menu_name(menu, template_title(file));
}

void open_template_file_from_menu(int16_t item) {
    if (item >= 1 && static_cast<size_t>(item) <= template_paths.size())
        open_template_with_path(template_paths[item - 1].c_str());
}

bool open_template_with_path(const char* path) {
    FSSpec file;
    if (!path || SpecFromPath(path, &file) != noErr) return false;
    // Found among the recent documents it would be opened, and saved, as one of the user's pictures; so would the
    // template itself, where that is being painted.
    canvas* doc = read_file(&file, {.although_open = true, .add_to_recent = false});
    // Reading can fail, and so can showing; in either case the caller gets false and nothing is
    // renamed.
    if (!doc || !show_read_document(doc)) return false;
    Str255 name;
    const bool recorded = is_template(path) && filepath(file, name); // and not a picture that was dropped
    // Must come before the next line, which reuses the buffer for the untitled name.
    if (recorded) rec_open(name);
    get_untitled_name(name);
    doc->setFileName(name);
    doc->setPathPOSIX(TQzStringUTF8());
    // With the path empty and this at 0, document_titles() goes by the document's name and not by
    // a path.
    doc->save_state = 0;
    doc->dirty = false;
    doc->setTutorial();
    // The title follows the name, so it is renewed only once the name and state are set.
    doc->UpdateWindowTitle();
    // Recorded last, when the document already bears its untitled name.
    if (recorded) rec_document_name();
    return true;
}

void undo_paste_enables() {
    // May be null: the queues are then passed as null, and both items show their text for nothing
    // to do and are disabled.
    const canvas* doc = canvas::main_buffer;
    enable_pasting(doc);
    const MenuRef menu = GetMenuInfo(kEditMenu).menu;
    if (!menu) return;
    // Undo and redo must stay the first two items of the Edit menu, as they are set by number.
    show_step(menu, 1, doc ? &doc->undo_queue : nullptr, undo_plugin_limit, 68, 70);
    show_step(menu, 2, doc ? &doc->redo_queue : nullptr, redo_plugin_limit, 69, 392);
    update_menu_category(MenuFact::CanFade, get_update_cat_value(MenuFact::CanFade));
}

/*
 * Keeps strokes as named 'STRK' resources in the presets file and mirrors them in a menu. A
 * resource holds a 16-bit count followed by the points; saving writes the stored stroke in that
 * form, and choosing a menu item reads it back. The menu shows display names while the file is
 * searched by key, so rebuilding the menu also renews the lookup that leads from one to the other.
 * Saving and deleting therefore end with a rebuild, which drops the check mark too.
 */
#include "Source/strokes/SavedStrokes.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/strokes/StrokeLibrary.h"

#include <cstring>

MenuRef stroke_resource_menu = nullptr;
// Counted from 1, as menu items are; 0 means that none is checked.
int16_t last_checked_stroke_item = 0;

namespace {

constexpr ResType kStroke = 'STRK';
constexpr int16_t kCancel = 2;

Str255 stroke_name = {}; // of the one saved last

// Emptied and handed on for each resource while the menu is rebuilt, then asked by find_named for
// the key behind a shown name.
CReverseLookup strokeKeyLookup;

// In the current file.
Handle find_named(ResType type, const unsigned char* display_name) {
    // Get1NamedResource looks in the current resource file alone, so callers put a ResFileScope
    // around this.
    Str255 key;
    strokeKeyLookup.getKey(display_name, key);
    return Get1NamedResource(type, key);
}

} // namespace

void init_stroke_menu() {
    redo_stroke_menu();
    GetIndString(stroke_name, kMessageList, kUntitledMessage);
}

void redo_stroke_menu() {
    stroke_resource_menu = GetMenuInfo(kStrokesMenu).menu;
    if (!stroke_resource_menu) return;
    DeleteMenuItems(stroke_resource_menu, 1, CountMenuItems(stroke_resource_menu));
    strokeKeyLookup.clear();
    // The check mark went with the deleted items, and a number left here would later uncheck some
    // unrelated item.
    last_checked_stroke_item = 0;
    if (PresetsFile() != -1) {
        const ResFileScope presets(PresetsFile());
        // With loading off, the handles come without their data, which is enough to ask for the
        // names.
        const ResLoadScope names_only(false);
        for (int16_t i = 1; Handle resource = Get1IndResource(kStroke, i); ++i) {
            Str255 key, shown;
            GetResInfo(resource, nullptr, nullptr, key);
            // The name has been copied into key by now, so the handle is no longer needed.
            ReleaseResource(resource);
            CStringSubstitution::getInstance()->getDisplayString(key, shown, strokeKeyLookup);
            AppendMenuItemText(stroke_resource_menu, shown);
        }
    }
    show_auto_painting_state();
}

// Old records lack the rotation.
void set_stroke_array(Handle resource, int16_t* count, BrushSavePnt* points) {
    constexpr size_t kOldRecord = 28;
    int16_t stored = 0;
    if (!resource || !count || !points || GetHandleSize(resource) < static_cast<int32_t>(sizeof stored)) return;
    std::memcpy(&stored, *resource, sizeof stored);
    const size_t bytes = static_cast<size_t>(GetHandleSize(resource)) - sizeof stored;
    // The size tells the two layouts apart: three points in 84 bytes can only be the old 28-byte
    // kind if a BrushSavePnt is larger.
    const size_t record = bytes == stored * sizeof(BrushSavePnt) ? sizeof(BrushSavePnt) : kOldRecord;
    // Tested with the count as stored, before it is capped, so a record that claims more points
    // than it has bytes is refused whole.
    if (stored < 0 || stored * record > bytes) return;
    *count = std::min(stored, kMostStrokePoints);
    for (int i = 0; i < *count; ++i) {
        // Cleared first, so that what an old record doesn't cover is 0.
        points[i] = {};
        std::memcpy(static_cast<void*>(&points[i]), *resource + sizeof stored + i * record, record);
    }
}

void set_stroke(const unsigned char* display_name) {
    if (PresetsFile() == -1) return;
    const ResFileScope presets(PresetsFile());
    Handle resource = find_named(kStroke, display_name);
    if (!resource) return;
    // Reached once the resource is found; an unknown name leaves the stored stroke as it was.
    start_stroke();
    set_stroke_array(resource, &nstroke, stroke_array);
    ReleaseResource(resource);
    measure_stroke();
}

void open_stroke_resource(int16_t item, bool update) {
    if (!stroke_resource_menu || item < 1 || item > CountMenuItems(stroke_resource_menu)) return;
    Str255 name;
    GetMenuItemText(stroke_resource_menu, item, name);
    set_stroke(name);
    if (!update) return;
    // Unchecking comes first, so choosing the same item again leaves it checked.
    if (last_checked_stroke_item) CheckMenuItem(stroke_resource_menu, last_checked_stroke_item, false);
    CheckMenuItem(stroke_resource_menu, item, true);
    last_checked_stroke_item = item;
}

int16_t recheck_resource_menu(MenuRef menu, ResType type, const unsigned char* name) {
    int16_t checked = 0;
    // With 12 items and 10 resources, the last two items are left alone. Without a menu there is
    // nothing to do.
    const int items = menu ? std::min<int>(count_resources(PresetsFile(), type), CountMenuItems(menu)) : 0;
    for (int16_t item = 1; item <= items; ++item) {
        Str255 text;
        GetMenuItemText(menu, item, text);
        CheckMenuItem(menu, item, TextOf(text) == TextOf(name));
        if (TextOf(text) == TextOf(name)) checked = item;
    }
    return checked;
}

bool save_handle_to_resource(Handle data, int16_t file, ResType type, unsigned char* name, int16_t name_dialog,
                             int16_t replace_alert) {
    constexpr int16_t kLockedOrFull = 563;
    if (file == -1) return false;
    Str255 typed, key;
    Handle old = nullptr;
    SetPascal(typed, std::string(TextOf(name)));
    // A name that is taken leads to the alert, and cancelling that asks again with the typed name
    // proposed. Cancelling the name dialog gives up, with `name` unchanged.
    do { // until the name is a new one, or that of what may go
        NameDialog dialog(name_dialog, std::string(TextOf(typed)));
        if (!dialog.DoModal()) return false;
        SetPascal(typed, dialog.name);
        const ResFileScope scope(file);
        old = find_named(type, typed);
        ParamText(typed, nullptr, nullptr, nullptr);
    } while (old && caution_alrt(replace_alert) == kCancel);
    // A Pascal string begins with its length, so "Oak" takes four bytes.
    std::copy_n(typed, typed[0] + 1, name);
    strokeKeyLookup.getKey(name, key);
    // The scope inside the loop ended with each round, so the file is made current again for the
    // writing.
    const ResFileScope scope(file);

    int16_t id = -1; // a new one, or that of the old one, whose place in lists it keeps
    if (old) GetResInfo(old, &id, nullptr, nullptr);
    const bool written = add_resource(file, GetHandleSize(data), *data, type, id, key, true);
    if (!written) stop_alert(kLockedOrFull);
    UpdateResFile(file);
    return written;
}

void save_stroke_resource() {
    constexpr int16_t kNameDialog = 318, kReplaceAlert = 319;
    const size_t bytes = nstroke * sizeof(BrushSavePnt);
    Handle data = nstroke > 0 ? NewHandle(static_cast<int32_t>(sizeof nstroke + bytes)) : nullptr;
    if (!data) return;
    std::memcpy(*data, &nstroke, sizeof nstroke);
    std::memcpy(*data + sizeof nstroke, stroke_array, bytes);
    const bool saved = save_handle_to_resource(data, PresetsFile(), kStroke, stroke_name, kNameDialog, kReplaceAlert);
    // The resource was written from a copy of the bytes' address and size, so this handle is
    // disposed of whether or not saving succeeded.
    DisposeHandle(data);
    if (!saved) return;
    redo_stroke_menu();
    // The rebuild has reset the mark, and the new stroke's place is known only now, so it is
    // looked up by name.
    last_checked_stroke_item = recheck_resource_menu(stroke_resource_menu, kStroke, stroke_name);
}

void delete_stroke_resource(MenuRef menu, int16_t item) {
    constexpr int16_t kQuestions = 33, kDeleteQuestion = 6, kAlert = 529;
    Str255 name, question;
    GetMenuItemText(menu, item, name);
    SetPascal(question, filled_text(IndexedString(kQuestions, kDeleteQuestion), {std::string(TextOf(name))}));
    ParamText(question, nullptr, nullptr, nullptr);
    // The question has to be set with ParamText before the alert that shows it.
    if (PresetsFile() == -1 || caution_alrt(kAlert) == kCancel) return;
    {
        const ResFileScope presets(PresetsFile());
        if (Handle resource = find_named(kStroke, name)) DestroyResourceAndHandle(resource);
        UpdateResFile(PresetsFile());
    }
    redo_stroke_menu();
}

void CMDSaveStroke(const CMDParams&) { save_stroke_resource(); }
void CMDToggleUseStrokeData(const CMDParams&) { toggle_use_stroke_data(); }

/*
 * Lets the user edit the preferences page by page and puts them in force together.
 * activate_prefs_dialog makes working copies, and each page changes only those and names the page
 * to open next, so edits survive turning from one page to another. Cancelling drops the copies;
 * accepting stores them, merges the record into the live preferences and refreshes what depends on
 * it. The undo settings have a dialog of their own, which writes as soon as it is accepted.
 */
#include "Source/Shell/PreferenceDialogs.h"

#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/DocumentDialogs.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/PaletteSettings.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/PreferencePages.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

// --- The general page

namespace {

enum Item : int16_t {
    kTurn = 13,
    kPreview = 21,
    kBrushCursor = 26,
    kPixelCursor,
    kOutline,
    kStyle,
    kColour = 31,
    kUnits = 36,
    kTurnLabel = 38,
    kPages = 60,
    kToClonerTool = 64,
    kCloneColour,
    kFullOutline = 68,
    kWelcome = 70,
    kShortcutKey = 74,
    kSourceKey = 76,
};
constexpr int16_t kLines[] = {48, 49, 50, 61, 72};
// A pop-up's value is the index here plus one.
constexpr DesktopModifier kKeys[] = {desktopCtrl, desktopAlt, desktopSuper}; // as the pop-ups list them

// Check boxes: each stands for a field of the preferences, or for a bit of one.
struct Option {
    // Exactly one of `field` and `flags` is set in each entry. `bit` counts only with `flags`.
    int16_t item;
    bool prefs_record::*field = nullptr;
    uint8_t prefs_record::*flags = nullptr;
    uint8_t bit = 0;
    bool inverted = false;

    // `inverted` is for a box that says the opposite of its field: item 25 is checked while
    // commit_without_asking is false.
    bool Get(const prefs_record& p) const { return (field ? p.*field : (p.*flags & bit) != 0) != inverted; }
    // Needs no regard for `inverted`, as flipping what is stored flips what is shown either way.
    void Toggle(prefs_record& p) const {
        if (field)
            p.*field = !(p.*field);
        else
            p.*flags ^= bit;
    }
};
constexpr Option kOptions[] = {
    {.item = 22, .flags = &prefs_record::flags, .bit = prefs_record::kUpdateCloneSource},
    {.item = 23, .flags = &prefs_record::flags, .bit = prefs_record::kAreaAveraging},
    {.item = 24, .flags = &prefs_record::flags, .bit = prefs_record::kSpareOption},
    {.item = 25, .field = &prefs_record::commit_without_asking, .inverted = true},
    {.item = kOutline, .field = &prefs_record::brush_ghost},
    {.item = 62, .flags = &prefs_record::quick_clone_options, .bit = 1},
    {.item = 63, .flags = &prefs_record::quick_clone_options, .bit = 2},
    {.item = kToClonerTool, .flags = &prefs_record::quick_clone_options, .bit = 4},
    {.item = kCloneColour, .flags = &prefs_record::quick_clone_options, .bit = 8},
    {.item = kFullOutline, .field = &prefs_record::enhanced_brush_ghost},
    {.item = 69, .field = &prefs_record::keep_backup},
    {.item = kWelcome, .field = &prefs_record::show_welcome},
    {.item = 71, .field = &prefs_record::tracing_paper_on},
};

// The value 1 sits in the middle of the turns: cursor_index 0 is the first turn, 2 the second, 3
// the third. The two functions below step over it, so index 3 is turn 2 and turn 2 is index 3
// again. A single pixel counts as turn 0.
constexpr uint16_t kSinglePixel = 1; // among the cursors
int TurnOf(const prefs_record& p) { return p.cursor_index > kSinglePixel ? p.cursor_index - 1 : 0; }
uint16_t CursorOfTurn(int turn) { return static_cast<uint16_t>(turn > 0 ? turn + 1 : 0); }

// Lets the drawing callback, which gets only the dialog and item, reach the edited record. Null
// when no general page runs.
const prefs_record* shown = nullptr; // by the page that is open

void prefs_user_proc(DialogRef dialog, DialogItemIndex item) {
    const Rect area = ItemArea(dialog, item);
    if (item == kColour) return Look::colourField(area, shown->cursor_color, HasUserItemFocus(dialog, item));
    Look::fill(area, 0xFFFFFF); // as on paper
    const CCrsrHandle cursor =
        Tessary::Umbrane::CCursor::find_color_cursor(painting_cursor(shown->cursor_style, shown->cursor_index));
    // Without a cursor the white field alone remains.
    if (!cursor) return;
    // The cursor is tinted before its image is taken, so the preview shows the colour being
    // edited.
    Tessary::Umbrane::CCursor::colorize_cursor(cursor, shown->cursor_color);
    const HostCursor image = ImageOfCCursor(cursor);
    const int left = (area.left + area.right - image.width) / 2, top = (area.top + area.bottom - image.height) / 2;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            const uint32_t pixel = image.pixels[size_t(y) * image.width + x];
            const Rect dot{static_cast<int16_t>(top + y), static_cast<int16_t>(left + x),
                           static_cast<int16_t>(top + y + 1), static_cast<int16_t>(left + x + 1)};
            // The top byte is the opacity. Pixels with none are left out so the white shows
            // through; the others are drawn at full strength.
            if (pixel >> 24) Look::fill(dot, pixel & 0xFFFFFF);
        }
    }
}

// Changes the caller's record and key roles directly. That is harmless on cancelling, because the
// caller passes copies.
class GeneralPage {
public:
    GeneralPage(prefs_record& edited, KeyRoles& keys)
        : edited(edited), keys(keys), page(21, PreferencePage::general, kPages) {}

    PreferencePage Run() {
        if (!page.Dialog()) return PreferencePage::cancelled;
        // Must come before the drawing callbacks are set, as they read through it without a test.
        shown = &edited;
        for (const int16_t item : kLines)
            SetItemDrawing(page.Dialog(), item, draw_separator_line_proc);
        for (const int16_t item : {int16_t{kPreview}, int16_t{kColour}})
            SetItemDrawing(page.Dialog(), item, prefs_user_proc);
        TakeKeysInUserItem(page.Dialog(), kColour);
        SetControlValue(ItemControl(page.Dialog(), kStyle), static_cast<int16_t>(edited.cursor_style));
        SetControlValue(ItemControl(page.Dialog(), kUnits), static_cast<int16_t>(edited.units));
        // Only the box is hidden; the stored choice stays as it was.
        if (!welcome_screen_available()) HideDialogItem(page.Dialog(), kWelcome);
        Show();
        const PreferencePage next = page.Run([this](int16_t item, const EventRecord&) { Hit(item); });
        shown = nullptr;
        return next;
    }

private:
    prefs_record& edited;
    KeyRoles& keys;
    PageDialog page;

    void Enable(int16_t item, bool on) const {
        HiliteControl(ItemControl(page.Dialog(), item), on ? kControlNoPart : kControlInactivePart);
    }

    // Sets every control from the record, so the record alone decides what is shown and Hit never
    // has to adjust a control itself.
    void Show() const {
        for (const Option& option : kOptions)
            SetControlValue(ItemControl(page.Dialog(), option.item), option.Get(edited));
        Enable(kFullOutline, edited.brush_ghost);
        // This box can be used only while the one for kToClonerTool is off.
        Enable(kCloneColour, !(edited.quick_clone_options & 4));
        const bool brush = edited.cursor_index != kSinglePixel;
        SetControlValue(ItemControl(page.Dialog(), kBrushCursor), brush);
        SetControlValue(ItemControl(page.Dialog(), kPixelCursor), !brush);
        Enable(kStyle, brush);
        // Pop-ups count from 1: cursor_index 3 is turn 2 and so the third item.
        SetControlValue(ItemControl(page.Dialog(), kTurn), static_cast<int16_t>(TurnOf(edited) + 1));
        Enable(kTurn, brush);
        // Finds each role's place in kKeys, so desktopAlt shows the second item in either pop-up.
        for (const auto& [popup, key] : {std::pair(kShortcutKey, keys.command), {kSourceKey, keys.option}})
            SetControlValue(ItemControl(page.Dialog(), popup),
                            static_cast<int16_t>(std::ranges::find(kKeys, key) - kKeys + 1));
        RedrawItem(page.Dialog(), kPreview);
        RedrawItem(page.Dialog(), kColour);
    }

    // One key can't stand for both.
    void TakeKey(int16_t popup, DesktopModifier& role, DesktopModifier& other) const {
        // The role's old key goes to the other role when both would be the same. With Ctrl for the
        // one and Alt for the other, choosing Alt for the first leaves Ctrl for the second.
        const DesktopModifier before =
            std::exchange(role, kKeys[GetControlValue(ItemControl(page.Dialog(), popup)) - 1]);
        if (other == role) other = before;
    }

    void Hit(int16_t item) const {
        // Runs first, since the next step reads the field that has just been flipped.
        for (const Option& option : kOptions)
            if (option.item == item) option.Toggle(edited);
        // The full outline follows the plain one both ways; it can then be switched off alone, but
        // not on without the other.
        if (item == kOutline) edited.enhanced_brush_ghost = edited.brush_ghost;
        if (item == kTurn) edited.cursor_index = CursorOfTurn(GetControlValue(ItemControl(page.Dialog(), kTurn)) - 1);
        // Only a change from the single pixel goes to the first turn. Clicking the button when a
        // turn is already set keeps that turn.
        if (item == kBrushCursor && edited.cursor_index == kSinglePixel) edited.cursor_index = 0;
        if (item == kPixelCursor) edited.cursor_index = kSinglePixel;
        if (item == kStyle)
            edited.cursor_style = static_cast<uint16_t>(GetControlValue(ItemControl(page.Dialog(), kStyle)));
        if (item == kUnits) edited.units = static_cast<uint16_t>(GetControlValue(ItemControl(page.Dialog(), kUnits)));
        if (item == kShortcutKey) TakeKey(item, keys.command, keys.option);
        if (item == kSourceKey) TakeKey(item, keys.option, keys.command);
        if (item == kColour) choose_local_color(edited.cursor_color, edited.cursor_color, nullptr);
        // Repeats everything, because one click can alter several fields and what may be used.
        Show();
    }
};

} // namespace

PreferencePage prefs_dialog(prefs_record& edited, KeyRoles& keys) { return GeneralPage(edited, keys).Run(); }

// --- The memory page

// Those with room for the program's temporary files, which the menu lists too.
static std::vector<std::string> ListScratchVolumes(MenuRef menu) {
    // 20 megabytes, in bytes.
    constexpr uint64_t kRoomWanted = 20 << 20;
    std::vector<std::string> names;
    for (const VolumeInfo& volume : MountedVolumes()) {
        // Passed over in both the menu and the names, so that the two keep the same order: item n
        // is name n - 1.
        if (volume.readOnly || volume.network || volume.freeBytes < kRoomWanted) continue;
        names.push_back(MacRomanFromUTF8(volume.name));
        AppendMenuItemText(menu, PStr(names.back()));
    }
    return names;
}

PreferencePage do_memory_prefs(prefs_record& edited) {
    enum MemoryItem : int16_t { kVolume = 5, kBefore, kPercent, kBehind, kLine, kOtherPages, kInUse };
    constexpr int16_t kDialog = 12, kLeast = 5, kMost = 100;
    const MenuRef volumes = NewMenu(175, PStr("Scratch"));
    const std::vector<std::string> names = ListScratchVolumes(volumes);
    const auto current = std::ranges::find(names, edited.scratch_volume);
    // When the stored volume isn't listed, the first one is shown, and accepting then takes it.
    const auto chosen = static_cast<int16_t>(current == names.end() ? 1 : current - names.begin() + 1);
    PreferencePage next = PreferencePage::cancelled;
    {
        // The inner scope ends the page, and with it the pop-up that uses the menu, before the
        // menu is disposed of.
        PageDialog page(kDialog, PreferencePage::memory, kOtherPages);
        if (!page.Dialog()) return next;
        SetControlPopupMenuHandle(ItemControl(page.Dialog(), kVolume), volumes);
        SetControlValue(ItemControl(page.Dialog(), kVolume), chosen);
        SetItemDrawing(page.Dialog(), 3, draw_separator_line_proc);
        SetItemDrawing(page.Dialog(), kLine, draw_separator_line_proc);
        EditControlHelper arrows(page.Dialog());
        arrows.TrapUpDownArrow(kPercent, 0, kMost, 1);
        const Handle percent = ItemText(page.Dialog(), kPercent);
        PutShortIText(percent, static_cast<int16_t>(edited.memory_usage));
        SelectDialogItemText(page.Dialog(), kPercent, 0, 32767);
        next = page.Run(
            [&](int16_t item, const EventRecord& event) {
                // A click on the words around the number selects it for typing.
                if (item == kBefore || item == kBehind) SelectDialogItemText(page.Dialog(), kPercent, 0, 32767);
                if (item == kInUse) CMDConvertMemInfo(CMDParams(0, 0, true));
                arrows.HandleEvent(item, event);
            },
            [&] {
                int16_t value = 0;
                // Tested before anything is stored, so a number outside 5 to 100 leaves the record
                // untouched.
                if (!GetShortIText(percent, &value, kLeast, kMost)) return false;
                edited.memory_usage = static_cast<uint32_t>(value);
                const auto volume = static_cast<size_t>(GetControlValue(ItemControl(page.Dialog(), kVolume)) - 1);
                // With no volume listed the stored name stays.
                if (volume < names.size()) edited.scratch_volume = names[volume];
                return true;
            });
    }
    DisposeMenu(volumes);
    return next;
}

// --- All of them

// Settings may also have changed beside the dialog, even some that it shows.
static void TakeWhatWasChanged(const prefs_record& edited, const prefs_record& opened) {
    // A box is carried over only if the user changed it here and the live value doesn't agree yet.
    // If a setting was off at opening, is on here and was meanwhile switched on elsewhere, it
    // stays on, where a plain toggle would switch it off. One left alone here keeps whatever it
    // has become.
    for (const Option& option : kOptions)
        if (const bool on = option.Get(edited); on != option.Get(opened) && on != option.Get(prefs))
            option.Toggle(prefs);
    // These are taken as the dialog has them, whatever happened to them beside it.
    prefs.units = edited.units;
    prefs.cursor_index = edited.cursor_index;
    prefs.cursor_style = edited.cursor_style;
    prefs.cursor_color = edited.cursor_color;
    prefs.memory_usage = edited.memory_usage;
    prefs.scratch_volume = edited.scratch_volume;
}

static void Accept(const prefs_record& edited, const prefs_record& opened) {
    // Both comparisons must precede the merge, after which the old values are gone.
    const bool newOutline = edited.enhanced_brush_ghost != prefs.enhanced_brush_ghost;
    const bool newViews = ((edited.flags ^ prefs.flags) & prefs_record::kAreaAveraging) != 0;
    TakeWhatWasChanged(edited, opened);
    // Each acceptance clears the one flag and sets the other, whatever the pages said.
    prefs.flags = (prefs.flags & ~prefs_record::kKeepDirtyBuffers) | prefs_record::kSavedOnce;
    // Costly steps such as this and the redrawing of all views are taken only when their setting
    // has changed.
    if (newOutline) set_up_new_brushes();
    hand_prefs_to_raster_library();
    update_tracing_paper_state();
    if (newViews)
        for (const UmbrEditArea* area : windows_on_menu)
            area->GetCanvas()->Invalidate();
    // Written after the merge, so changes made beside the dialog are stored along with those made
    // in it.
    write_prefs_records();
    update_void_dispatcher(UpdateCategory::DocumentSize, false); // in the units chosen
}

void activate_prefs_dialog(int16_t page) {
    // Stays untouched as the record of how things stood at the start, which the merge compares
    // against.
    const prefs_record opened = prefs;
    prefs_record edited = opened;
    // Two copies, so that it can be told at the end whether the user altered anything.
    const BrushTracking tracked = read_brushtracking_settings();
    BrushTracking tracking = tracked;
    // No page shows these two; accepting stores them as they are.
    file_save_settings saving;
    read_filesave_settings(&saving);
    fkeys_settings keys;
    read_fkeys_settings(&keys);
    KeyRoles roles = UserKeys().Roles();
    auto next = static_cast<PreferencePage>(page);
    // Relies on the order of the enumeration: pages lie below `accepted`, and `cancelled` must
    // not, or the loop would open the memory page again.
    while (next < PreferencePage::accepted) {
        if (next == PreferencePage::general)
            next = prefs_dialog(edited, roles);
        else if (next == PreferencePage::brushTracking)
            next = set_scaling(tracking);
        else
            next = do_memory_prefs(edited);
    }
    // Cancelling leaves here, before the first write.
    if (next != PreferencePage::accepted) return;
    write_filesave_settings(&saving);
    if (!(tracking == tracked)) write_brushtracking_settings(tracking); // they may be those of a script that waits
    write_fkeys_settings(&keys);
    // The keys are set anew only when a role really differs.
    if (roles != UserKeys().Roles()) SetUserKeys(roles);
    Accept(edited, opened);
    write_palettes_settings(read_palettes_settings());
}

// The numbers in these three commands are cast to PreferencePage, so they must match its values.
void CMDGeneralPrefs(const CMDParams&) { activate_prefs_dialog(1); }
void CMDBrushTrackingPrefs(const CMDParams&) { activate_prefs_dialog(2); }
void CMDMemoryPrefs(const CMDParams&) { activate_prefs_dialog(3); }

void CMDUndoPrefs(const CMDParams&) {
    constexpr int16_t kDialog = 1310, kMostLevels = 32;
    int16_t levels = undo_levels();
    double size_step = prefs.brush_size_step * 2; // the radius grows by the one, the size shown by the other
    // zoom_step is a 16.16 factor, shown as the growth in percent: 1.5 is 98304, and (98304 -
    // 65536) * 100 / 65536 gives 50.
    double magnified = (prefs.zoom_step - kFixedOne) * 100.0 / kFixedOne; // percent
    FormDialog asking(kDialog);
    asking.AddNumber(3, levels, 1, kMostLevels);
    // Limits for the size as shown; the stored radius step thus runs from 0.1 to 100.
    asking.AddNumber(4, size_step, 0.2, 200, 1);
    asking.AddNumber(5, magnified, 1, 400);
    if (!asking.DoModal()) return;
    redo_max_undo_vector(levels);
    prefs.brush_size_step = static_cast<float>(size_step / 2);
    // The reverse of the sum above: 50 percent gives 65536 + 32768 = 98304. Rounding keeps a value
    // that was only looked at from creeping down.
    prefs.zoom_step = kFixedOne + RoundHalfUp(magnified * kFixedOne / 100);
    write_prefs_records();
}

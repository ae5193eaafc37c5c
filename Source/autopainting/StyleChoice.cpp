/*
 * Keeps the list of styles and the choice among them, and carries a style over into the settings
 * of the painter, the underpainting, the brush and the paper. It also works the other way:
 * change_style turns a user's change into custom_style, which then takes precedence over
 * chosen_style and stands first in the menu. AP_style_is_set is false while UpdateToCurrentAPStyle
 * applies a style, so the changes this causes aren't taken for the user's. start_auto_painting has
 * to fill the lists before the rest is of use.
 */
#include "Source/autopainting/StyleChoice.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/ChosenItems.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/MenuNames.h"
#include "Source/Program/Preferences.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Workspaces/ContentsManager.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/autopainting/ColourMatch.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/autopainting/UnderpaintingControls.h"

#include <filesystem>

namespace {

constexpr int16_t kToneItems = 14; // of the menu of colours
// 14 + 9 - 1 = 22 items, counted from 0 to 21; from 22 on come the open documents, in the order of
// windows_on_menu.
constexpr int16_t kFixedItems = kToneItems + kFirstDocumentScheme - 1;
constexpr ResType kLastStyle = 'SAPS';

std::vector<AutoPaintingStyle> styles;
std::vector<SmartStrokesStyle> smart_styles;
size_t chosen_style = 0; // the one that is chosen, or that the custom one was made from
std::optional<AutoPaintingStyle> custom_style;
int16_t color_item = 0;
bool AP_style_is_set = false; // changes count as the user's

std::string custom_style_path() {
    return ContentsManager::GetInstance()->PathOf(ContentDomain::User, ContentType::CustomStyle);
}

// Builds the menu anew, so it has to be called whenever custom_style appears or goes: that shifts
// the place of each style by one.
void list_styles() {
    constexpr int16_t kTexts = 176, kCustom = 5;
    const MenuRef menu = auto_painting_style_menu();
    while (CountMenuItems(menu))
        DeleteMenuItem(menu, 1);
    if (custom_style) AppendMenuItemText(menu, PStr(IndexedString(kTexts, kCustom)));
    for (const AutoPaintingStyle& style : styles)
        AppendMenuItemText(menu, PStr(style.name));
    show_auto_painting_state();
}

// Only the settings: the photograph is prepared anew by the caller, once.
void take_color(int16_t item) {
    color_item = item;
    Str255 name = {};
    // Items 1 to 13 pass on their name as the style of the underpainting, and the others an empty
    // one. Menus count from 1, hence the 1 added.
    if (item > 0 && item < kToneItems)
        GetMenuItemText(auto_painting_color_menu(), static_cast<int16_t>(item + 1), name);
    // Items below 14 give scheme 0, item 15 gives 2, and item 22 gives 9, the first open document.
    // Colours recorded from a closed document are dropped along with the old choice.
    g_underpaint.mColorScheme = static_cast<int16_t>(std::max(0, item + 1 - kToneItems));
    g_underpaint.mRecordedColours = {};
    SetUnderpaintingStyle(std::string(TextOf(name)), false);
}

// Leaves out the brush and the photograph, which UpdateToCurrentAPStyle sees to.
void take_settings(const AutoPaintingStyle& style) {
    g_underpaint.mStyle.smartBlur = style.smart_blur / double{kFixedOne};
    g_underpaint.mEdgeType = std::clamp<int16_t>(style.edge_effect, kNoEdge, kJaggedEdge);
    take_color(style.color_scheme);
    AutoPainting& painting = AutoPainting::instance();
    // Styles count from 1 here. A 0 wraps around to the largest size_t, fails the comparison and
    // so gets the built-in strokes, as does a number past the end.
    const size_t smart = style.smart_stroke_style - 1;
    painting.smart_style = smart < smart_styles.size() ? smart_styles[smart] : built_in_smart_strokes();
    painting.random = style.random;
    painting.speed = kFixedOne;
    use_stroke_mode(style.stroke_mode);
    set_library_item_by_index(LibraryKind::Papers, style.paper);
}

} // namespace

const AutoPaintingStyle& current_auto_painting_style() {
    // Stands in when no style could be read; static, because a reference to it is returned.
    static const AutoPaintingStyle plain{.paper = -1};
    return custom_style ? *custom_style : chosen_style < styles.size() ? styles[chosen_style] : plain;
}

SmartStrokesStyle smart_strokes_named(const std::string& name) {
    const auto found = std::ranges::find(smart_styles, name, &SmartStrokesStyle::name);
    return found != smart_styles.end() ? *found : built_in_smart_strokes();
}

MenuRef auto_painting_style_menu() {
    constexpr int16_t kStyles = 214;
    static const MenuRef menu = GetMenu(kStyles);
    return menu;
}

int16_t auto_painting_style_item() { return static_cast<int16_t>(custom_style ? 0 : chosen_style); }

// A mode out of range leaves the present one in force.
void use_stroke_mode(int16_t mode) {
    AutoPainting& painting = AutoPainting::instance();
    if (mode < kCopySource || mode > kRandomStrokes) return;
    painting.source_copy = mode == kCopySource;
    painting.smart_strokes = painting.smart_settings = mode == kSmartStrokes;
    painting.random_strokes = mode == kRandomStrokes;
    show_auto_painting_state();
}

void UpdateToCurrentAPStyle() {
    const AutoPaintingStyle style = current_auto_painting_style();
    AP_style_is_set = false;
    take_settings(style);
    canvas* doc = canvas::main_buffer;
    // A document whose embedded source is no longer valid switches to a new one and records the
    // underpainting; otherwise the photograph already there is prepared again. Either way the
    // settings must have been taken before.
    if (doc && doc->IsEmbeddedCloneSourceInvalid()) {
        doc->SwitchCloneSource(true);
        rec_underpainting();
    } else {
        AutoPainting::prepare_photograph();
    }
    use_brush_named(style.brush);
    AP_style_is_set = true;
}

void SetAutoPaintingStyle(int16_t item) {
    // Without a custom style, item 3 is styles[3]; with one it is styles[2], and the custom style
    // is given up. Item 0 then keeps it. The place is worked out before the reset, as it depends
    // on whether there is a custom style.
    if (!custom_style || item != 0) chosen_style = item - (custom_style ? 1 : 0), custom_style.reset();
    list_styles();
    UpdateToCurrentAPStyle();
}

// Tries the change on a copy and compares, so picking the value already in force makes no custom
// style. chosen_style stays as it was.
void change_style(const std::function<void(AutoPaintingStyle&)>& change) {
    if (!AP_style_is_set || AutoPainting::instance().isPlaying()) return;
    AutoPaintingStyle changed = current_auto_painting_style();
    change(changed);
    if (changed == current_auto_painting_style()) return;
    custom_style = changed;
    list_styles();
}

void auto_painting_follows_brush() {
    change_style([](AutoPaintingStyle& style) { style.brush = current_brush_name(); });
}

void auto_painting_follows_paper() {
    change_style([](AutoPaintingStyle& style) {
        style.paper = static_cast<int16_t>(library_selector(LibraryKind::Papers).GetSelectedIndex());
    });
}

// Each call brings the documents up to date: what follows the 22 fixed items is deleted and
// appended again.
MenuRef auto_painting_color_menu() {
    constexpr int16_t kColours = 213;
    static const MenuRef menu = GetMenu(kColours);
    while (CountMenuItems(menu) > kFixedItems)
        DeleteMenuItem(menu, kFixedItems + 1);
    for (const UmbrEditArea* area : windows_on_menu)
        append_menu_name(menu, area->GetCanvas()->getNameOnDisk().UTF8());
    return menu;
}

int16_t auto_painting_color_item() { return color_item; }

// The photograph is prepared last and once, with the new settings in place.
void SetAutoPaintingColor(int16_t item) {
    take_color(item);
    change_style([=](AutoPaintingStyle& style) { style.color_scheme = item; });
    AutoPainting::prepare_photograph();
}

// Finds the document's place in windows_on_menu, so the window must still be there. A choice of
// this document falls back to none, and choices of later ones move up. If the second of three
// documents closes, scheme 10 becomes 0 and scheme 11 becomes 10.
void auto_painting_loses(const UmbrEditArea* window) {
    const auto place = std::ranges::find(windows_on_menu, window) - windows_on_menu.begin();
    const auto follow = [place](int16_t& choice, int16_t first, int16_t none) {
        if (choice == first + place)
            choice = none;
        else if (choice > first + place)
            --choice;
    };
    CUnderpaintingMgr& photograph = g_underpaint;
    // Records the colours while the number still means this document, thus before follow changes
    // it. Colours recorded earlier are kept.
    if (photograph.mColorScheme == kFirstDocumentScheme + place && photograph.mRecordedColours == ColourStatistics())
        photograph.mRecordedColours = ColoursOfDocument(photograph.mColorScheme);
    follow(photograph.mColorScheme, kFirstDocumentScheme, 0);
    follow(color_item, kFixedItems, -1);
    update_void_dispatcher(UpdateCategory::AutoPaintingColor, false);
    // Shipped styles need no such care; the custom one can hold the item of a document, because
    // SetAutoPaintingColor puts it there.
    if (custom_style) follow(custom_style->color_scheme, kFixedItems, 0);
}

void start_auto_painting() {
    const ContentsManager& contents = *ContentsManager::GetInstance();
    styles = ReadAutoPaintingStyles(contents.PathOf(ContentDomain::Resources, ContentType::AutoPaintingStyles));
    smart_styles = ReadSmartStrokesStyles(contents.PathOf(ContentDomain::Resources, ContentType::SmartStrokeStyles));
    custom_style = ReadCustomStyle(custom_style_path());
    if (custom_style && custom_style->color_scheme >= kFixedItems) custom_style->color_scheme = 0; // a picture's
    int16_t item = 1;
    read_resource(SettingsFile(), sizeof item, &item, kLastStyle, 1);
    // Stored counting from 1. A number that no longer fits the list, such as 5 with three styles,
    // gives the first style.
    chosen_style = item >= 1 && item <= std::ssize(styles) ? item - 1 : 0;
    list_styles();
    // Takes the settings without painting anything. AP_style_is_set stays false until the first
    // UpdateToCurrentAPStyle, so up to then changes make no custom style.
    take_settings(current_auto_painting_style());
    recall_chosen_item(LibraryKind::Papers); // the style has only its place in the library
}

void save_auto_painting_style() {
    const auto item = static_cast<int16_t>(chosen_style + 1);
    int16_t id = 1;
    if (add_resource(SettingsFile(), sizeof item, &item, kLastStyle, id, PStr(""), true)) UpdateResFile(SettingsFile());
    std::error_code missing;
    // Without a custom style the file has to go, or the next start would bring the old one back.
    // With the error code, a file that isn't there throws nothing.
    custom_style ? WriteCustomStyle(custom_style_path(), *custom_style)
                 : std::filesystem::remove(custom_style_path(), missing);
}

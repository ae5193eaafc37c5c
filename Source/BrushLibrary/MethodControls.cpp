/*
 * Translates between the pen type in the current brush and the two popups that show it, one for
 * the category and one for the method within it. The pair methods_category and methods_subcategory
 * is the shared state: type_to_method fills it from a pen type, show_method brings the popups in
 * line with it, and apply_method turns it back into a pen type and records the choice. Code that
 * changes the pair must call methods_respond_proc for the brush to follow.
 */
#include "Source/BrushLibrary/MethodControls.h"

#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/TemporaryControls.h"
#include "Source/BrushLibrary/VariantTokens.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginBrushes.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/strokes/StrokeDriver.h"

#include <algorithm>
#include <span>

namespace {

int16_t methods_category = MethodCategory::Buildup;

// Pen types from here on belong to plug-ins: 103 is method 3 of the plug-in category.
constexpr int16_t kFirstPlugin = 100;
constexpr int16_t kFirstMenu = 2150; // each category has one; that of plug-ins is there once one adds a method
// A value is a pen type and its place is the subcategory, so reordering a list changes which type
// a choice gives. A type stands in one list only.
constexpr int16_t kBuildup[] = {3, 6, 21, 9, 10}, kCover[] = {1, 2, 4, 5, 7, 8}, kEraser[] = {15, 19, 20, 16, 34},
                  kDrip[] = {17, 26, 25, 27}, kMask[] = {29, 28, 30, 31, 32, 33}, kCloning[] = {13, 11, 14, 12, 18},
                  kWet[] = {22, 24, 23}, kDigitalWet[] = {35, 37, 36};
// Indexed by MethodCategory, so the order must follow that enum from Buildup to DigitalWet.
// Plugin, the next value, has no list here.
constexpr std::span<const int16_t> kMethods[] = {kBuildup, kCover, kEraser, kDrip, kMask, kCloning, kWet, kDigitalWet};
// Methods that paint on masks are chosen as the covering methods which they stand for.
constexpr int16_t kCoverOfMask[] = {0, 1, 5, 4, 3, 0};

void show_method() {
    const bool painted_dabs = !bdef.is_computed_brush() && bdef.stroke_type != StrokeType::ImageHose;
    const bool pattern = bdef.dab_type == DabType::Rendered && bdef.brush_source == BrushSource::PatternOpacity;
    // The methods' menu is replaced first, as the category may have changed since it was last
    // given.
    if (popup_object* popup = get_popup_object(UpdateCategory::BrushSubmethod)) stuff_methods_menu(&popup->record);
    // Menu items count from 1, so category 8 is item 9. It can be chosen only once the plug-ins'
    // menu has been inserted.
    if (const popup_object* popup = get_popup_object(UpdateCategory::BrushMethod); popup && popup->record.menu)
        (GetMenuHandle(kFirstMenu + MethodCategory::Plugin) ? EnableMenuItem : DisableMenuItem)(
            popup->record.menu, MethodCategory::Plugin + 1);
    update_short_dispatcher(UpdateCategory::BrushMethod, methods_category, false);
    update_short_dispatcher(UpdateCategory::BrushSubmethod, methods_subcategory, false);
    for (const int16_t category : {UpdateCategory::BrushMethod, UpdateCategory::BrushSubmethod})
        enable_disable_objects_in_updt_cat(painted_dabs || pattern, category, false);
}

void give_menu(popup_record* popup, int16_t id) {
    MenuRef menu = GetMenuHandle(id);
    // GetMenuHandle finds only inserted menus. One loaded from resources is inserted as a submenu,
    // so that the next call finds it and it stays out of the menu bar.
    if (!menu && (menu = GetMenu(id))) InsertMenu(menu, kInsertHierarchicalMenu);
    popup->menu = menu;
    popup->menu_id = id;
}

} // namespace

void stuff_methods_menu_2(popup_record* popup) {
    constexpr int16_t kCategories = 192;
    give_menu(popup, kCategories);
}

void stuff_methods_menu(popup_record* popup) {
    // Mask and None have no menu of their own here and show that of Cover, 2151.
    const bool covers = methods_category == MethodCategory::Mask || methods_category == MethodCategory::None;
    give_menu(popup, static_cast<int16_t>(kFirstMenu + (covers ? int16_t{MethodCategory::Cover} : methods_category)));
}

int16_t methods_subcategory = 0;

int16_t get_methods_category() { return methods_category; }

void type_to_method(int16_t pen_type) {
    if (pen_type >= kFirstPlugin) {
        methods_category = MethodCategory::Plugin;
        methods_subcategory = static_cast<int16_t>(pen_type - kFirstPlugin);
        return;
    }
    // A type that stands in no list leaves None, and apply_method then keeps the brush's pen type.
    methods_category = MethodCategory::None;
    methods_subcategory = 0;
    for (int16_t category = 0; category < static_cast<int16_t>(std::size(kMethods)); ++category) {
        const auto methods = kMethods[category];
        const auto method = std::ranges::find(methods, pen_type);
        if (method == methods.end()) continue;
        const auto index = static_cast<int16_t>(method - methods.begin());
        const bool mask = category == MethodCategory::Mask;
        methods_category = mask ? int16_t{MethodCategory::Cover} : category;
        // Type 30 is third in kMask, so it shows as place 5 of Cover. Applying that gives the
        // brush type 8.
        methods_subcategory = mask ? kCoverOfMask[index] : index;
    }
}

void show_brush_method() {
    // Only the popups follow; the brush keeps its pen type, even one for masks.
    type_to_method(bdef.pen_type);
    show_method();
}

static void apply_method() {
    const int16_t category =
        methods_category == MethodCategory::Mask ? int16_t{MethodCategory::Cover} : methods_category;
    if (category == MethodCategory::Plugin) {
        bdef.pen_type = static_cast<int16_t>(kFirstPlugin + methods_subcategory);
    } else if (category < MethodCategory::Plugin) {
        const auto methods = kMethods[category];
        // A subcategory beyond a shorter list takes its last method: 5 in kWet gives place 2, type
        // 23.
        bdef.pen_type =
            methods[static_cast<size_t>(std::clamp<int>(methods_subcategory, 0, static_cast<int>(methods.size()) - 1))];
    }
    set_pen_type();
    update_plugin_brushes(); // the recording names the plug-in
    rec_method();
    impasto_drawto_popup_check();
    dim_brush_controls();
    plugin_brush_variant_save(bdef);
    display_brush_caution_icon();
}

static void total_method_update() {
    show_method();
    apply_method();
}

void inval_method_popup() {
    type_to_method(bdef.pen_type);
    total_method_update();
}

void methods_respond_proc() {
    total_method_update();
    UpdateBrushPropBar();
}

void choose_method_category(int16_t category) {
    methods_category = category;
    // Place 1 is the second method, such as type 2 for Cover. Plug-ins start with their first,
    // since there may be no other.
    methods_subcategory = category == MethodCategory::Plugin ? 0 : 1;
    methods_respond_proc();
}

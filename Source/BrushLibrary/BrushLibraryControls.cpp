// What the controls and commands for choosing a brush do.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushPaletteState.h"
#include "Source/BrushLibrary/BrushPreview.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/BrushLibrary/NewBrush.h"
#include "Source/BrushLibrary/TemporaryControls.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shell/MenuBar.h"
#include "Source/strokes/StrokeDriver.h"

// The menu opens just below the icon. A choice of 0 means that the user let go without picking an
// item, so no command runs, but the click still counts as handled.
static bool brush_pal_menu_hit(quickdraw_rect_object* area, const EventRecord& event) {
    const Rect place = global_rect(area->window(), area->hit_rect);
    if (const int32_t choice = PopUpMenuSelect(brush_menu(), place.bottom + 1, place.left - 1, 0))
        do_menu(choice, static_cast<int16_t>(event.modifiers), nullptr);
    return true;
}

namespace {

// A sign in the property bar while the layer or its blend doesn't suit the brush.
class BrushCaution : public CPalettedBuddy {
public:
    bool OnHit(WindowRef, const Rect&, Point, uint32_t, uint16_t) override { return false; }
    void OnDraw(WindowRef, const Rect& area) override {
        if (show_brush_caution_icon) draw_icon("caution", area);
    }
    // The kind of layer is asked first: on a watercolour or liquid ink layer the text speaks of
    // that, whatever layer_needs_gel says. On other layers that flag decides between the two
    // remaining texts. Without the icon there is no text either, so both hang on the same flag.
    bool OnToolTip(const Rect&, Point, unsigned char* text) override {
        constexpr int16_t kHidesPaint = 269, kDoesNotDarken = 270, kOnWatercolour = 130, kOnLiquidInk = 627;
        if (!show_brush_caution_icon) return false;
        const int16_t kind = canvas::main_buffer->current_layer->kind;
        SetPascal(text, kind == CruiserKind::WaterColor ? IndexedString(kMessageList, kOnWatercolour)
                        : kind == CruiserKind::LiquidInk
                            ? IndexedString(kMessageList, kOnLiquidInk)
                            : IndexedString(kTextList, layer_needs_gel ? kDoesNotDarken : kHidesPaint));
        return true;
    }
};

} // namespace

// Ties the names of palette controls to the functions that draw, fill or answer them. The
// selectors are fetched inside the lambdas and not by this function itself.
void add_brush_library_controls(ControlTables& t) {
    t.buddy("Brush Caution Icon", [](quickdraw_rect_object*) { return std::make_unique<BrushCaution>(); });
    add_selector_rows(t, "Current Brush", []() -> CDropDownListControl* { return CBrushSelector::getInstance(); });
    add_selector_rows(t, "Current Variant", []() -> CDropDownListControl* { return CVariantSelector::getInstance(); });
    t.draw("Current Variant Label", [](quickdraw_rect_object* area, const Rect&) {
        CVariantLabel::getInstance()->OnDraw(area->window(), area->hit_rect, true);
    });

    t.compute("Brush Dab Preview", compute_brush_preview);
    t.programHit("Toggle Brush Dab Preview",
                 [](rect_program_object*, const EventRecord&) { return brush_preview_hit(); });

    t.draw("Brushes Palette Menu", [](quickdraw_rect_object* area, const Rect&) { draw_icon("menu", area->hit_rect); });
    t.areaHit("Brushes Palette Menu", brush_pal_menu_hit);

    // The two fillers are easily confused: the one ending in _2 belongs to the methods, the plain
    // one to the submethods.
    t.menu("Brush Method", stuff_methods_menu_2);
    t.menu("Brush Submethod", stuff_methods_menu);
    t.choice("Set Brush Method", choose_method_category);
    // The responder takes no argument and learns of the choice through methods_subcategory, so
    // that has to be set before the call.
    t.choice("Set Brush Submethod", [](int16_t method) {
        methods_subcategory = method;
        methods_respond_proc();
    });
    t.atStart(UpdateBrushPropBar);
}

// Changes only the shared state. The listener in BrushPaletteState.cpp is registered for it and
// switches the drawer's buttons.
void CMDToggleBrushDrawer(const CMDParams&) { drawerStateDS = !drawerStateDS.getValue(); }

// The mode is set on the class, not on one list such as "main" or "favorites".
void CMDTrackerListMode(const CMDParams&) { BLTrackerBuddy::set_list_mode(1); }
void CMDTrackerThumbMode(const CMDParams&) { BLTrackerBuddy::set_list_mode(2); }
void CMDTrackerStrokeMode(const CMDParams&) { BLTrackerBuddy::set_list_mode(3); }

// do_save_variant is not told which brush to save, so the entry selected in the recent list is
// selected once more before the call. With no list, or an empty one, nothing is saved.
void CMDTrackerSaveVariant(const CMDParams&) {
    const auto& recent = get_tracker_buddy("main");
    if (!recent || !recent->Count()) return;
    recent->SetSelected(recent->GetSelected()); // it becomes the current brush
    do_save_variant();
}

void CMDTrackerClearSelected(const CMDParams&) {
    if (const auto& recent = get_tracker_buddy("main")) recent->clearSelected();
}

// The interface is notified after the clearing, so that it doesn't redraw entries that are about
// to go.
void CMDTrackerClearAll(const CMDParams&) {
    const auto& recent = get_tracker_buddy("main");
    if (!recent) return;
    recent->clearAll(false);
    recent->NotifyUserInterface(false);
}

// Adds the current brush to the favourites, not an entry that is selected in a list. A substituted
// brush tool or a brush that is there already ends the command with a hint.
void CMDTrackerLockSelected(const CMDParams&) {
    constexpr int16_t kKeptAlready = 352, kOnlyBrushes = 353, kOldestGoes = 391;
    const auto& favourites = get_tracker_buddy("favorites");
    if (!favourites) return;
    if (Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool()->IsSubstitutedBrushTool())
        return show_hint(kOnlyBrushes);
    if (favourites->CheckForDuplicate(BLTrackerItem::ofCurrentBrush())) return show_hint(kKeptAlready);
    // A full list is no refusal: the hint appears and the brush is added all the same.
    if (favourites->Count() == BLTrackerBuddy::kMostItems) show_hint(kOldestGoes);
    favourites->addCurrentBrush();
    // Follows the adding, so that the new entry is among what is kept.
    keep_tracker_lists();
}

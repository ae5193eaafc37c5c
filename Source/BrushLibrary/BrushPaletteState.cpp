/*
 * Publishes the state of the brush palette, such as the drawer and the name, picture and kind of
 * the current variant, as data sources that controls can listen to. At the start init_brushes
 * opens a library and then selects a category in it, the one save_MRUB stored or else the standard
 * one. update_brush_datasources reads the current selection and bdef, so both must already
 * describe the new brush when it is called.
 */
#include "Source/BrushLibrary/BrushPaletteState.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/TrackerLists.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Shapes/ShapePanel.h"

using namespace Tessary::Umbrane::Framework::DataSourceNames;
using Tessary::Umbrane::Framework::DataSource;
using Tessary::Umbrane::Framework::IDataListener;
using Tessary::Umbrane::Framework::IDataSource;
using Tessary::Umbrane::Framework::NativePicture;

DataSource<int16_t> categoryDS("category", 0);
DataSource<bool> drawerStateDS("drawer-state", false);

namespace {

DataSource<NativePicture*> g_CurrentVariantPicture(kCurrentVariantPicture, nullptr);
DataSource<std::wstring> g_CurrentBrushToolTooltip(kCurrentVariantName, L"");
DataSource<bool> g_GrainBrush(kCurrentGrainBrush, false), g_NozzleBrush(kCurrentNozzleBrush, false),
    g_PatternBrush(kCurrentPatternBrush, false);
DataSource<bool> gDrawerOpenButtonVisible(kDrawerOpenButtonVisible, false),
    gDrawerCloseButtonVisible(kDrawerCloseButtonVisible, false),
    gDrawerActiveButtonVisible(kDrawerActiveButtonVisible, true);

// Hears of the drawer and, among the toolbox's controls, of the tool.
class DrawerButtonStateListener : public IDataListener, public palette_obj {
public:
    void init() {
        drawerStateDS.registerForChangeNotifications(this, true);
        update_table_manager(true, UpdateCategory::ToolboxChoice, this);
    }
    // The value passed is ignored; update asks for the current tool itself.
    void SetShort(int16_t, bool) override { update(); }
    void onSourceChanged(const IDataSource*) override {
        update();
        // Runs when the drawer has closed, not when it opens.
        if (!drawerStateDS) list_current_category();
    }

private:
    // Exactly one of the three buttons is visible: the closing one while the drawer is open,
    // otherwise the active one with the brush tool or the opening one with another tool.
    static void update() {
        const bool open = drawerStateDS,
                   brush = Tessary::Umbrane::Tools::CToolSelector::CurrentTool() == ToolNumber::Brush;
        gDrawerOpenButtonVisible = !open && !brush;
        gDrawerActiveButtonVisible = !open && brush;
        gDrawerCloseButtonVisible = open;
    }
};

void init_drawer_button() {
    // Never deleted, because the drawer's source and the update table hold on to it.
    static auto* listener = new DrawerButtonStateListener;
    listener->init();
}

// A record with the key of the category.
constexpr ResType kLastCategory = 'MRUB';
constexpr int16_t kLastCategoryID = 1;

void open_last_library() {
    const PStr folder(ContentsManager::DefaultFileName(ContentType::BrushesFolder));
    ContentsManager::GetInstance()->GetBrushesFolder()->Open(folder, ContentDomain::User, 0,
                                                             true); // makes the user's own
    // An empty preference or a library that fails to open leads to the default library.
    if (!prefs.brush_library.empty() && open_brush_library(prefs.brush_library, false, false)) return;
    open_brush_library(ContentsManager::DefaultFileName(ContentType::BrushLibrary), false, true);
}

} // namespace

std::string key_of(StandardBrush brush) {
    constexpr int16_t kStandardBrushes = 1004;
    // The enumerator's number is the place in the string list, so the two must be kept in the same
    // order.
    return IndexedString(kStandardBrushes, static_cast<int16_t>(brush));
}

void init_brushes() {
    // Holds until the function returns, and so covers the selections below.
    const ScopedValue lent(colours_are_lent, true); // the last ones stay
    open_last_library();
    SelectorDataCache::finalize();
    CBrushSelector& categories = *CBrushSelector::getInstance();
    categories.ResetData();
    Str255 last = {};
    const bool has_last = read_resource(SettingsFile(), sizeof last, last, kLastCategory, kLastCategoryID);
    // A missing record and a category that this library lacks both lead to the standard brush.
    if (has_last && categories.SelectByKey(std::string(TextOf(last)))) { // that of a lent brush may not be here
        categories.OnSelectionChanged();
    } else {
        categories.SelectByKey(key_of(StandardBrush::firstCategory));
        goto_brush_by_key(categories.GetSelectedKey(), key_of(StandardBrush::firstVariant));
    }
    // Comes after the selection, since the listener may list the current category.
    init_drawer_button();
}

void save_MRUB() {
    const PStr category(CurrentBrushSelection::getCategoryKey());
    const unsigned char* bytes = category;
    int16_t id = kLastCategoryID;
    // The record is the length byte and the text, so a key of four letters takes 5 bytes. An empty
    // key isn't written, and the record from before remains.
    if (bytes[0]) add_resource(SettingsFile(), bytes[0] + 1, bytes, kLastCategory, id, PStr("MRUB"), true);
}

void update_brush_datasources() {
    static std::unique_ptr<NativePicture> picture;
    // The old picture is held until the function ends. Without that it would be freed while the
    // data source still points to it.
    const auto previous = std::exchange(picture, GetBrushPreview(CurrentBrushSelection::keys()));
    g_CurrentVariantPicture = picture.get();
    update_void_dispatcher(UpdateCategory::OpenBrushesDrawer, false);
    const auto& texts = *Tessary::Umbrane::Framework::String::Table::instance();
    g_CurrentBrushToolTooltip = texts.getString(L"Toolbox Tooltips", L"Brush Tool Tooltip Prefix") +
                                mb_to_w(CurrentBrushSelection::getVariantDisplayName());
    // At most one of the three kinds is true: an image hose is never counted as a grain brush, and
    // a pattern brush is neither of them.
    const bool nozzle = bdef.stroke_type == StrokeType::ImageHose, grain = !nozzle && bdef.uses_grain();
    g_NozzleBrush = nozzle;
    g_GrainBrush = grain;
    g_PatternBrush =
        !nozzle && !grain && bdef.dab_type == DabType::Rendered && bdef.brush_source >= BrushSource::Pattern;
}

const NativePicture* picture_of_current_variant() { return g_CurrentVariantPicture.getValue(); }

// Needs an open library, as the keys are completed with its name. The list is read in pairs, 1
// with 2, then 3 with 4, up to the first empty category. A variant that can't be opened is passed
// over and the rest still follow.
void add_first_favorites(BLTrackerBuddy& favorites) {
    constexpr int16_t kFirstFavorites = 1010; // a category and its variant in turn
    for (int16_t entry = 1; !IndexedString(kFirstFavorites, entry).empty(); entry += 2) {
        const BrushKeys keys{brush_library_name, IndexedString(kFirstFavorites, entry),
                             IndexedString(kFirstFavorites, static_cast<int16_t>(entry + 1))};
        if (const auto brush = open_base_variant_file(keys))
            favorites.addTrackerItem({keys.category, keys.variant, keys.variant, *brush}, false, false, false);
    }
}

#include "Source/BrushLibrary/BrushPaletteState.h"

#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/LibraryOpening.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Shell/Preferences.h"

namespace {

// A record with the key of the category.
constexpr ResType kLastCategory = 'MRUB';
constexpr int16_t kLastCategoryID = 1;

void open_last_library() {
    const PStr folder(ContentsManager::DefaultFileName(ContentType::BrushesFolder));
    ContentsManager::GetInstance()->GetBrushesFolder()->Open(folder, ContentDomain::User, 0,
                                                             true); // makes the user's own
    if (!prefs.brush_library.empty() && open_brush_library(prefs.brush_library, false, false)) return;
    open_brush_library(ContentsManager::DefaultFileName(ContentType::BrushLibrary), false, true);
}

} // namespace

std::string key_of(StandardBrush brush) {
    constexpr int16_t kStandardBrushes = 1004;
    return IndexedString(kStandardBrushes, static_cast<int16_t>(brush));
}

void init_brushes() {
    open_last_library();
    CBrushSelector& categories = *CBrushSelector::getInstance();
    categories.ResetData();
    Str255 last = {};
    if (read_resource(SettingsFile(), sizeof last, last, kLastCategory, kLastCategoryID)) {
        categories.SelectByKey(std::string(TextOf(last)));
        categories.OnSelectionChanged();
    } else {
        categories.SelectByKey(key_of(StandardBrush::firstCategory));
        goto_brush_by_key(categories.GetSelectedKey(), key_of(StandardBrush::firstVariant));
    }
}

void save_MRUB() {
    const PStr category(CurrentBrushSelection::getCategoryKey());
    const unsigned char* bytes = category;
    int16_t id = kLastCategoryID;
    if (bytes[0]) add_resource(SettingsFile(), bytes[0] + 1, bytes, kLastCategory, id, PStr("MRUB"), true);
}

// Commands that show and arrange palettes and cards, and choose how their lists look.
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/Lists/ThumbnailLists.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SharedMenus.h"

void CMDTogglePalettes(const CMDParams&) { toggle_all_palettes(); }
void CMDToggleToolsPalette(const CMDParams&) { toggle_palette(CPaletteMgr::GetAt(PaletteNumber::Tools)); }
void CMDToggleBrushesPalette(const CMDParams&) { toggle_palette(CPaletteMgr::GetAt(PaletteNumber::Brushes)); }
void CMDToggleControlsPalette(const CMDParams&) { toggle_palette(CPaletteMgr::GetAt(PaletteNumber::Controls)); }

// The included list has one CARD_COMMAND line per card, and each becomes a function CMDToggle
// followed by the name. The fact argument is not used here. Undefining the macro afterwards lets
// the list be included again with another meaning.
#define CARD_COMMAND(name, fact, card)                                                                                 \
    void CMDToggle##name(const CMDParams&) { ToggleScoreCard(CardNumber::card); }
#include "Source/Program/Commands/CardCommands.inc"
#undef CARD_COMMAND

// Finds the card by counting, since the menu numbers existing cards without gaps. An item that
// matches no card does nothing.
void CMDToggleCustomPalette(const CMDParams& params) {
    int item = first_cust_pal_menu_id;
    // item goes up only when GetAt finds a card, because && stops before the ++ otherwise. With
    // cards in the first and third custom places and none in the second, the second menu item is
    // the third place.
    for (int16_t number = kFirstCustomCard; number < CScoreCardMgr::GetCount(); ++number)
        if (CScoreCardMgr::GetAt(number) && item++ == params.menuItem) return ToggleScoreCard(number);
}

void CMDCleanUpPalettes(const CMDParams& params) {
    // The distance from the first layout item is the layout's index, so the first item gives 0.
    // The items must have consecutive ids.
    cleanup_palettes(static_cast<int16_t>(params.menuItem - first_pal_layout_menu_id));
}

// Clears the whole layout field, which is the state fact 62 reports as yes.
void CMDStandardColors(const CMDParams&) { prefs.flags &= ~prefs_record::kColourLayout; }

void CMDCompactColors(const CMDParams&) {
    constexpr uint8_t kCompact = 0x20;
    // Acts only while no layout bit is set. The value is the one fact 63 compares with, so the two
    // must be changed together.
    if (!(prefs.flags & prefs_record::kColourLayout)) prefs.flags |= kCompact;
}

void CMDInfoRGBActual(const CMDParams&) { InfoPalSetRGBMode(InfoRGBMode::Values); }
void CMDInfoRGBPercentage(const CMDParams&) { InfoPalSetRGBMode(InfoRGBMode::Percent); }
void CMDInfoRGBHex(const CMDParams&) { InfoPalSetRGBMode(InfoRGBMode::Hexadecimal); }
void CMDInfoPreviewCanvas(const CMDParams&) { InfoPal_SetPreviewMode(InfoPreviewMode::Canvas); }
void CMDInfoPreviewLayout(const CMDParams&) { InfoPal_SetPreviewMode(InfoPreviewMode::Page); }

// Follows the pointer without a test, so the settings object must exist before any of these eight
// commands runs.
static CThumbListSettings& Thumbnails() { return *CThumbListSettings::GetThumbListSettings(); }
// The sizes run from 0 for no thumbnail to 3 for large, in the same way for floaters and masks.
void CMDFloatersToggleNoThumbnailMode(const CMDParams&) { Thumbnails().FloatersThumbnailModeChange(0); }
void CMDFloatersToggleSmallThumbnailMode(const CMDParams&) { Thumbnails().FloatersThumbnailModeChange(1); }
void CMDFloatersToggleMediumThumbnailMode(const CMDParams&) { Thumbnails().FloatersThumbnailModeChange(2); }
void CMDFloatersToggleLargeThumbnailMode(const CMDParams&) { Thumbnails().FloatersThumbnailModeChange(3); }
void CMDMasksMenuToggleNoThumbnailMode(const CMDParams&) { Thumbnails().MasksThumbnailModeChange(0); }
void CMDMasksMenuToggleSmallThumbnailMode(const CMDParams&) { Thumbnails().MasksThumbnailModeChange(1); }
void CMDMasksMenuToggleMediumThumbnailMode(const CMDParams&) { Thumbnails().MasksThumbnailModeChange(2); }
void CMDMasksMenuToggleLargeThumbnailMode(const CMDParams&) { Thumbnails().MasksThumbnailModeChange(3); }

static void SetListMode(int16_t category, int16_t mode) {
    // Does nothing when the category has no list at present. The update is sent only if ChangeMode
    // reports true.
    if (CListBuddy* list = find_list_buddy(category); list && list->ChangeMode(mode))
        update_void_dispatcher(category, false);
}
void CMDSelectionListMode(const CMDParams&) { SetListMode(UpdateCategory::SelectionList, ListMode::List); }
void CMDSelectionThumbMode(const CMDParams&) { SetListMode(UpdateCategory::SelectionList, ListMode::Grid); }
void CMDImageListMode(const CMDParams&) { SetListMode(UpdateCategory::ImageList, ListMode::List); }
void CMDImageThumbMode(const CMDParams&) { SetListMode(UpdateCategory::ImageList, ListMode::Grid); }

namespace {
void memory_info() {
    constexpr int16_t kFigures = 109;
    const RIPInfo info = RIP_instance()->GetRIPInfo();
    const auto text = [](int64_t number) { return PStr(std::to_string(number)); };
    // Whole units of 1048576, with the fraction dropped: 536870912 gives 512.
    const int64_t allowed = RIP_instance()->GetTotalMemForApp() / (1 << 20);
    // Must come before the alert, which shows these four texts. The temporary strings last until
    // this call returns.
    ParamText(text(info.tiles), text(info.locked), text(info.free), text(allowed));
    note_alrt(kFigures);
}
} // namespace

void CMDConvertMemInfo(const CMDParams& params) {
    // Without mayRun the command leaves the alert closed.
    if (params.mayRun) memory_info();
}

/*
 * Switches between the two docked palettes of cards and hides or shows them, with data sources as
 * the way in. A setter changes a source, and its notification reaches onSourceChanged, where the
 * windows are really shown or hidden. Setting the mode also turns visibility on, and the
 * visibility handler in turn asks the mode which palette is meant. Toggling goes further and takes
 * along every palette with cards in sight, using was_shown of the window objects as its memory.
 */
#include "Source/Palettes/PaletteMode.h"

#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/Framework/StringTable.h"
#include "Source/Palettes/PaletteLayout.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/WindowObjects.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/brushcontrols/ColourVariability.h"

using namespace Tessary::Umbrane::Framework;

namespace {

constexpr int32_t kAboveBin = 25, kDockedWidth = 216;

// Null when the program has no cards for it.
palette* PaletteOfMode(int16_t mode) {
    if (!mode) return CPaletteMgr::GetAt(PaletteNumber::FirstWithCards);
    const score_card_object* card = CScoreCardMgr::GetAt(CardNumber::SourceImage);
    return card ? card->owner : nullptr;
}

// The cards for photographs bring their source's colours along. The painter who had chosen these before, or who has a
// source to paint from, is told that they have gone with the cards.
void TakeColorsFromSource(bool photographs) {
    // Lasts between calls: noted on entering the photograph mode, it is consulted on leaving it.
    static bool chosen = false;
    if (photographs) chosen = bdef.clone_sample;
    // Must be worked out before set_clone_sample overwrites the setting it reads.
    const bool used = bdef.clone_sample && (chosen || can_use_tracing_paper(nullptr));
    set_clone_sample(photographs);
    if (!photographs && used) tell_color_source();
}

template <class T>
DataSource<T>* FindSource(const char* name) {
    return dynamic_cast<DataSource<T>*>(DataSourceRegistry::instance().find(name));
}

} // namespace

PaletteModeTabHandler& PaletteModeTabHandler::instance() {
    static PaletteModeTabHandler handler;
    return handler;
}

PaletteModeTabHandler::PaletteModeTabHandler() : source(DataSourceNames::kTabModeSource, kPainting) {
    source.registerForChangeNotifications(this, false);
}

// Falls back to painting when the mode has no palette. The value is written through its address
// and announced by hand, so listeners run even if it is unchanged.
void PaletteModeTabHandler::setPaletteMode(int16_t mode) {
    *source.address() = PaletteOfMode(mode) ? mode : int16_t{kPainting};
    source.notify();
}

void PaletteModeTabHandler::show(const palette* docked) {
    setPaletteMode(docked == PaletteOfMode(kPainting) ? kPainting : kAutoPainting);
}

// Changes the mode only when its own palette is hidden and the other is visible. With both or
// neither in sight it stays.
void PaletteModeTabHandler::follow_palettes() {
    const int16_t mode = source, other = !mode;
    if (!is_palette_visible(PaletteOfMode(mode)) && is_palette_visible(PaletteOfMode(other))) setPaletteMode(other);
}

void PaletteModeTabHandler::onSourceChanged(const IDataSource*) {
    const int16_t mode = source;
    ShowHidePaletteWindow(PaletteOfMode(!mode), false);
    ShowHidePaletteWindow(PaletteOfMode(mode), true);
    PaletteModeVisibilityHandler::instance().setVisible(true);
    // Stores the mode and compares the former one in a single step, so a repeated notification
    // shows the palette again but leaves colours and underpainting alone. As `applied` starts as
    // painting, so does a first notification of that mode.
    if (std::exchange(applied, mode) != mode) {
        TakeColorsFromSource(mode != kPainting);
        AutoPainting::instance().prepares_photograph = mode != kPainting;
        AutoPainting::prepare_photographs();
        rec_underpainting();
    }
    // Comes after the palette was shown, because a hidden one does not change the position.
    BinPosition::instance().update();
    prefs.palette_mode = static_cast<uint16_t>(mode);
}

bool palette_mode_wants_source() {
    return PaletteModeTabHandler::instance().getPaletteMode() == PaletteModeTabHandler::kAutoPainting &&
           !AutoPainting::currently_photopainting();
}

PaletteModeVisibilityHandler& PaletteModeVisibilityHandler::instance() {
    static PaletteModeVisibilityHandler handler;
    return handler;
}

PaletteModeVisibilityHandler::PaletteModeVisibilityHandler()
    : source(DataSourceNames::kPaletteModeVisibilitySource, true),
      tooltip(DataSourceNames::kPalettesOpenCloseButtonTooltip, {}) {
    source.registerForChangeNotifications(this, false);
}

void PaletteModeVisibilityHandler::updateTooltip() {
    // Names what a click would do, not the present state.
    const std::wstring section = L"Toolbox Tooltips", key = isVisible() ? L"Close Palettes" : L"Open Palettes";
    tooltip = String::Table::instance()->getString(section, key);
}

void PaletteModeVisibilityHandler::onSourceChanged(const IDataSource*) {
    const int16_t mode = PaletteModeTabHandler::instance().getPaletteMode();
    // The palette of the other mode is hidden whether cards are being shown or not, so the two
    // never stand together after this.
    ShowHidePaletteWindow(PaletteOfMode(!mode), false);
    ShowHidePaletteWindow(PaletteOfMode(mode), isVisible());
    // The docked width is 216 or nothing, and is set before windows are arranged anew. Sources
    // that are not registered are skipped.
    if (auto* width = FindSource<int32_t>(DataSourceNames::kDockedPalettesWidth))
        *width = isVisible() ? kDockedWidth : 0;
    updateTooltip();
    adjust_docking_windows();
    UmbrDocWindow::UpdateMaximizedWindows();
    if (const auto* background = FindSource<int16_t>(DataSourceNames::kBackgroundWindowSource)) background->notify();
}

static bool has_cards_in_sight(const palette* p) {
    return (p->flags & PaletteFlag::ScoreCards) && is_palette_visible(p);
}

bool any_cards_in_sight() { return std::ranges::any_of(all_palettes(), has_cards_in_sight); }

static void put_cards_away() {
    // Collected first, since setVisible hides the docked palette, which would then be missing from
    // the list.
    std::vector<palette*> shown = all_palettes();
    std::erase_if(shown, std::not_fn(has_cards_in_sight));
    PaletteModeVisibilityHandler::instance().setVisible(false);
    for (palette* p : shown) {
        ShowHidePaletteWindow(p, false);
        // After the call above, which clears this flag. bring_cards_back looks for it.
        FindPaletteWindowObj(p)->was_shown = true;
    }
}

static void bring_cards_back() {
    std::vector<palette*> away = all_palettes();
    std::erase_if(away, [](const palette* p) {
        return !(p->flags & PaletteFlag::ScoreCards) || !FindPaletteWindowObj(p)->was_shown;
    });
    // With nothing remembered, the docked palette is what comes back. Docked ones are shown here
    // by way of the mode, hence the loop skips them.
    if (away.empty() || std::ranges::any_of(away, is_docked)) PaletteModeVisibilityHandler::instance().setVisible(true);
    for (palette* p : away) {
        if (is_docked(p)) continue;
        if (lies_over_palette(p)) take_free_column(p, true); // of one that was opened meanwhile
        ShowHidePaletteWindow(p, true);
    }
    palettes_follow_screen(); // which may be narrower by now
}

// One palette with cards in sight is enough to put all of them away.
void toggle_all_palettes() { any_cards_in_sight() ? put_cards_away() : bring_cards_back(); }

BinPosition& BinPosition::instance() {
    static BinPosition position;
    return position;
}

BinPosition::BinPosition() : DataSource(DataSourceNames::kDockedPalettesHeight, kAboveBin) {}

// A palette 400 high gives 400 / 2 + 25 = 225. While it is hidden, the last value stays.
void BinPosition::update() {
    const palette* p = PaletteOfMode(PaletteModeTabHandler::instance().getPaletteMode());
    if (is_palette_visible(p)) setValue(p->height / 2 + kAboveBin);
}
